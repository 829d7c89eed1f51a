#pragma once

#include "ui/Group.h"
#include "ui/Panel.h"
#include "utils/TextStyle.h"

/// Base of all alerts: a background (`support`) with icon, title, message and a row of buttons. A derived class fills
/// in the fields, from which `createChildren` builds the alert. Children that the derived class has already created are
/// kept.
class OAlert : public Panel {
public:
    static constexpr int OK = 1, CANCEL = 2, YES = 4, NO = 8; // flags for the buttons of an alert, which can be added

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
    Point buttonsOffset; // from the middle of the background's lower edge
    std::string buttonsLayout = Group::HORIZONTAL_LAYOUT;
    std::string buttonsAlign{AlignUtil::ALIGN_NONE};
    Ref<Texture> icon;
    std::optional<Point> iconPosition;
    std::optional<Point> closeButtonOffset; // relative to the background's upper right corner

    Ref<TextField> txtBody;
    Ref<Group> buttonsContainer;
    Ref<Image> iconImage;

    virtual void alignButtons(Point offset = {});
    /// The bounds of all children except the background.
    Rect contentRect() const;

private:
    Ref<TextField> createText(const std::string& text, const std::optional<TextStyle>& style);
};
