#pragma once

#include "display/Container.h"
#include "utils/AlignUtil.h"

#include <string>

/// Arranges its children in a column, a row or a grid, again whenever a child is added or removed or a setting changes.
class Group : public Container {
public:
    static constexpr const char* VERTICAL_LAYOUT = "verticalLayout";
    static constexpr const char* HORIZONTAL_LAYOUT = "horizontalLayout";
    static constexpr const char* TILE_LAYOUT = "tileLayout";

    /// `align` is one of the single words of `AlignUtil` and aligns the children to each other. In a grid only
    /// "alignCenter" has an effect: it centres the rows that are not full.
    explicit Group(const std::string& layout, double gap = 0, std::string_view align = AlignUtil::ALIGN_NONE);

    const std::string& layout() const { return _layout; }
    void setLayout(const std::string& layout);
    /// The grid is filled column by column, with `rows` children in each column.
    void setRequestedRows(int rows);
    /// The grid is filled row by row, with `columns` children in each row.
    void setRequestedColumns(int columns);
    void setHorizontalGap(double gap) { setAndUpdateLayout(_horizontalGap, gap); }
    void setVerticalGap(double gap) { setAndUpdateLayout(_verticalGap, gap); }
    /// Arranges the children as if each had this size; 0 uses their own sizes.
    void setStandardWidth(double width) { setAndUpdateLayout(_standardWidth, width); }
    void setStandardHeight(double height) { setAndUpdateLayout(_standardHeight, height); }

    /// While this is true, the children stay where they are.
    bool isUpdateBlocked = false;
    /// Arranges the children again in the next frame. Needed when a child has changed its size.
    void invalidate();
    void move(double x, double y);
    /// Reverses the drawing order without moving the children: the first child is then drawn above all others.
    void makeInversion();
    /// Bends a row into a curve. A child's height follows the sine of an angle in degrees, which goes from `startAngle`
    /// in the middle of the row to `startAngle` + `angle` at its ends; `radius` is the sine's amplitude.
    void makeParabolaAlign(double offset, double radius, double angle, double startAngle = 0);

    void dispose() override;

protected:
    void onChildrenChanged() override { updateLayout(); }

private:
    std::string _layout;
    std::string _align;
    bool _fillsColumns = false;
    int _childrenPerLine = 3;
    double _horizontalGap = 0, _verticalGap = 0, _standardWidth = 0, _standardHeight = 0;

    void setAndUpdateLayout(double& setting, double value);
    void updateLayout();
    void arrangeInLine(bool isVertical);
    void arrangeInGrid();
    void centerShortRows();
    double widthOf(const DisplayObject& child) const;
    double heightOf(const DisplayObject& child) const;
};
