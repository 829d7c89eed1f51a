/*
 * Holds two pages, one with stacked panels and one with alerts. Both prepare shared data first and
 * create their windows afterwards: Panels stores a layout record under the name that FramePanel
 * asks for, and Alerts fills the common appearance that the alerts use. The order matters, because
 * the windows take their looks from this data rather than from arguments.
 */
#include "GameSample.h"
#include "display/Image.h"
#include "ui/GenericAlert.h"
#include "ui/Panel.h"
#include "utils/LayoutManager.h"

namespace {

/// An empty panel that only shows its frame.
struct FramePanel : Panel {
    std::string title;
    explicit FramePanel(std::string title) : title(std::move(title)) {}

    // The name must match the record that Panels stores in the layout data. With nothing more to
    // build, the content is announced as ready at once.
    void createChildren() override
    {
        createCommonChildren("SamplePanel", title);
        announceContentReady();
    }
};

/// Shows several panels on top of each other with their shared modal background. The back key closes them.
struct Panels : GameSample {
    Panels() : GameSample({"backgrounds/back1.jpg"}) {}

    void showContent() override
    {
        const Ref<Image> bay = make<Image>(picture("back1"));
        // The negative offset moves the picture's upper left part out of view, so that a part
        // further inside shows behind the panels.
        bay->setPosition(-544, -420);
        layers.addChild(bay, LayersManager::SCREENS_LAYER);
        const auto record = [](double x, double y, double width, double height) {
            return Value::record({{"x", x}, {"y", y}, {"width", width}, {"height", height}});
        };
        const Value support = record(0, 30, 560, 420);
        support.set("grid", record(92, 88, 72, 72));
        // Without the copy, the places set below would be written into the shared banner style and
        // reach its other users.
        const Value title = LayoutManager::ask("Styles.bannerTitle").copy();
        // The first entry names std::pair so that the type of the list can be deduced; the others
        // can then be plain braces. The same goes for the list of panels below.
        for (const auto& [key, place] : {std::pair{"x", 80.0}, {"y", 16.0}, {"width", 400.0}, {"height", 76.0}})
            title.set(key, place);
        // Must be stored before the panels are created, since their frame is built from it.
        LayoutManager::LAYOUT_DATA->set("SamplePanel", Value::record({{"support", support},
                                                                      {"header", Value::record({{"x", -5}, {"y", 0}})},
                                                                      {"closeButton", record(475, 0, 0, 0)},
                                                                      {"txtTitle", title}}));
        // The panels are created in this order and shifted by 130 across and 50 down from one to
        // the next, so the frames of the lower ones still peep out.
        for (const auto& [name, place] :
             {std::pair{"First", Point{-130, -50}}, {"Second", Point{0, 0}}, {"Third", Point{130, 50}}})
            popUps.createPanel(make<FramePanel>(name),
                               {.transition = PopUpManager::panelSlideBottom(), .offsets = place});
    }
};

/// Shows the general alert with each combination of buttons.
struct Alerts : GameSample {
    void showContent() override
    {
        GenericAlert::Appearance look;
        look.supportTexture = picture("panels/panelBack");
        look.supportGrid = LayoutManager::askRectangle("GenericAlert.support.grid");
        look.supportLayout = "GenericAlert.support";
        look.titleStyle = LayoutManager::askStyle("GenericAlert.titleStyle");
        look.messageStyle = LayoutManager::askStyle("GenericAlert.messageStyle");
        look.buttonTexture = picture("panels/okButton");
        look.buttonLabelStyle = LayoutManager::askStyle("GenericAlert.genericButton.label");
        look.okButton = texts.getLang("button_ok");
        look.cancelButton = texts.getLang("button_cancel");
        look.yesButton = texts.getLang("button_yes");
        look.noButton = texts.getLang("button_no");
        look.buttonsGap = LayoutManager::ask("GenericAlert.buttonsGap").number();
        look.buttonsOffset = LayoutManager::askPoint("GenericAlert.buttonsOffset");
        // The appearance is shared by all general alerts, so it has to be complete before the
        // first createAlert() below.
        GenericAlert::GENERIC_ALERT = look;
        // The buttons are requested as a sum of their codes, so no code may be added twice.
        const std::pair<int, const char*> cases[] = {{OAlert::OK, "OK"},
                                                     {OAlert::OK + OAlert::CANCEL, "OK and cancel"},
                                                     {OAlert::YES + OAlert::NO, "Yes and no"}};
        for (int i = 0; i < 3; ++i) {
            const Ref<OAlert> alert = GenericAlert::createAlert(
                "The bay is calm, the lanterns are lit. Shall we sail on?", cases[i].first, cases[i].second, Point{});
            alert->setScale(0.62);
            // Two alerts to a row, by remainder and integer division: (8, 8), (486, 8) and (8,
            // 323).
            alert->setPosition(i % 2 * 478 + 8, i / 2 * 315 + 8);
        }
    }
};

const Sample::Page panels("panels", "Panels over their shared background", make<Panels>, 2);
const Sample::Page alerts("alerts", "Alerts with each set of buttons", make<Alerts>, 1.5);

} // namespace
