#pragma once

#include "ui/Group.h"
#include "ui/Panel.h"
#include "utils/TextStyle.h"

/// Base of every alert: a plate with icon, title, message and a row of buttons. A class of its own fills in the fields
/// and then calls `createChildren`; what it has made itself is left as it is.
class OAlert : public Panel {
public:
    static constexpr int OK = 1, CANCEL = 2, YES = 4, NO = 8; // to be added up

    void createChildren() override;
    void setButtons(const std::vector<Ref<Button>>& buttons, double gap = 0, Point offset = {},
                    const std::string& layout = Group::HORIZONTAL_LAYOUT,
                    std::string_view align = AlignUtil::ALIGN_NONE);

protected:
    Ref<Texture> supportTexture;
    std::optional<Rect> supportGrid;
    std::string supportLayout;
    std::string title;
    std::optional<TextStyle> titleStyle;
    std::string message;
    std::optional<TextStyle> messageStyle;
    std::vector<Ref<Button>> buttons;
    double buttonsGap = 0;
    Point buttonsOffset; // from the middle of the plate's lower edge
    std::string buttonsLayout = Group::HORIZONTAL_LAYOUT;
    std::string buttonsAlign{AlignUtil::ALIGN_NONE};
    Ref<Texture> icon;
    std::optional<Point> iconPosition;
    std::optional<Point> closeButtonOffset; // from the plate's upper right corner

    Ref<TextField> txtBody;
    Ref<Group> buttonsContainer;
    Ref<Image> iconImage;

    virtual void alignButtons(Point offset = {});
    /// The rectangle around all that lies on the plate.
    Rect contentRect() const;

private:
    Ref<TextField> write(const std::string& text, const std::optional<TextStyle>& style);
};
