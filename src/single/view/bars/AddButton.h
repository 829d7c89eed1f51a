#pragma once

#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "ui/Parts.h"

/// The plus at the end of a bar that leads to more of what the bar counts. The whole bar is the button's face, so that
/// a tap anywhere on it counts. While nothing can be added only the plus is gone, and the bar is read as before.
struct AddButton {
    /// The first part lies below the plus, the others above.
    static Ref<Button> create(const Parts& parts, const std::string& name,
                              std::initializer_list<Ref<DisplayObject>> face, Button::Action action)
    {
        const Ref<Button> button = parts.button(name, "bars/addButton", "", std::move(action));
        ButtonEffects effects = Button::DEFAULT_EFFECT;
        effects.disabled.reset();
        button->setEffects(effects);
        for (const Ref<DisplayObject>& part : face)
            button->container().adopt(*part);
        button->container().moveChild(**face.begin(), 0);
        return button;
    }
    /// What it leads to; or that the player has all that he has room for.
    static void assignToolTip(Button& button, const char* text, bool (*isFull)())
    {
        const auto read = [own = Weak<const Button>(&button), text, isFull] {
            const bool isForMore = (own && own->isEnabled()) || !isFull();
            return LangManager::current().getLang(isForMore ? text : "tooltip_maxReached");
        };
        ToolTipManager::current().assignToolTip(ToolTip::Text(read), button, {}, {.offset = Point{0, 80}});
    }
    static void setEnabled(Button& button, bool isEnabled)
    {
        button.setEnabled(isEnabled);
        button.support()->setVisible(isEnabled);
    }
};
