#pragma once

#include "display/Container.h"
#include "utils/AlignUtil.h"

#include <string>

/// Places its children in a column, a row or a grid, anew whenever one comes or goes or a setting changes.
class Group : public Container {
public:
    static constexpr const char* VERTICAL_LAYOUT = "verticalLayout";
    static constexpr const char* HORIZONTAL_LAYOUT = "horizontalLayout";
    static constexpr const char* TILE_LAYOUT = "tileLayout";

    /// The align word lines the children up with each other; in a grid "alignCenter" centres short rows.
    explicit Group(const std::string& layout, double gap = 0, std::string_view align = AlignUtil::ALIGN_NONE);

    const std::string& layout() const { return _layout; }
    void setLayout(const std::string& layout);
    /// Fills a grid column by column, so many in each; or row by row.
    void setRequestedRows(int rows);
    void setRequestedColumns(int columns);
    void setHorizontalGap(double gap) { change(_horizontalGap, gap); }
    void setVerticalGap(double gap) { change(_verticalGap, gap); }
    /// Counts as every child's size instead of its own, when it is not 0.
    void setStandardWidth(double width) { change(_standardWidth, width); }
    void setStandardHeight(double height) { change(_standardHeight, height); }

    /// While it is true nothing moves.
    bool isUpdateBlocked = false;
    /// Lays out at the next frame.
    void invalidate();
    void move(double x, double y);
    /// Turns the order of depth round: earlier children lie above later ones. They stay where they are.
    void makeInversion();
    /// Bends a row: the angle, in degrees, is reached at its ends.
    void makeParabolaAlign(double offset, double radius, double angle, double startAngle = 0);

    void dispose() override;

protected:
    void onChildrenChanged() override { layOut(); }

private:
    std::string _layout;
    std::string _align;
    bool _fillsColumns = false;
    int _perLine = 3;
    double _horizontalGap = 0, _verticalGap = 0, _standardWidth = 0, _standardHeight = 0;

    void change(double& setting, double value);
    void layOut();
    void layOutLine(bool isVertical);
    void layOutGrid();
    void centerShortRows();
    double widthOf(const DisplayObject& child) const;
    double heightOf(const DisplayObject& child) const;
};
