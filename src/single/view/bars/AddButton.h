#pragma once

#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "ui/LayoutParts.h"

/// The button of a currency bar that leads to more coins, lives or energy. The whole bar belongs to the button, so that
/// a tap anywhere on it counts. While the button is disabled, only its plus sign is hidden.
struct AddButton {
    /// `barParts` are the views of the bar that become part of the button. The first is drawn below the plus sign, the
    /// others above it.
    static Ref<Button> create(const LayoutParts& parts, const std::string& name,
                              std::initializer_list<Ref<DisplayObject>> barParts, Button::Action action)
    {
        const Ref<Button> button = parts.button(name, "bars/addButton", "", std::move(action));
        ButtonEffects effects = Button::DEFAULT_EFFECT;
        effects.disabled.reset();
        button->setEffects(effects);
        for (const Ref<DisplayObject>& part : barParts)
            button->container().addChildKeepingPosition(*part);
        button->container().moveChild(**barParts.begin(), 0);
        return button;
    }
    /// Gives the button a tooltip with the text whose key is `text`. While the button is disabled and `isFull` returns
    /// true, the tooltip says instead that the player has the maximum.
    static void assignToolTip(Button& button, const char* text, bool (*isFull)())
    {
        const auto getText = [own = Weak<const Button>(&button), text, isFull] {
            const bool canGetMore = (own && own->isEnabled()) || !isFull();
            return LangManager::current().getLang(canGetMore ? text : "tooltip_maxReached");
        };
        ToolTipManager::current().assignToolTip(ToolTip::Text(getText), button, {}, {.offset = Point{0, 80}});
    }
    static void setEnabled(Button& button, bool isEnabled)
    {
        button.setEnabled(isEnabled);
        button.support()->setVisible(isEnabled);
    }
};
