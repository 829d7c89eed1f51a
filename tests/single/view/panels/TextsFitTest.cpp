/*
 * Opens the example states of the panels with the longest translation of each text, and reports
 * what PanelFaults finds in the topmost one. The texts are gathered from all locales into one
 * artificial language, which must be set before the first panel opens. The whole test runs once
 * upright and once sideways.
 */
#include "LevelPlayer.h"
#include "PanelFaults.h"
#include "managers/LangManager.h"
#include "model/ProductsModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "ui/Panel.h"

namespace {

size_t countLetters(std::string_view text)
{
    // Bytes of the form 10xxxxxx continue a UTF-8 character and are skipped, so "é" (C3 A9) counts
    // as one letter, not two.
    return static_cast<size_t>(std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

/// Removes the number from the keys of houses and gates ("poi12" becomes "poi"), since their names are shown in the
/// same places.
std::string_view keyGroup(std::string_view key)
{
    // If the key has only digits, npos + 1 wraps to 0; the kind is then empty and the key is
    // returned whole.
    const std::string_view kind = key.substr(0, key.find_last_not_of("0123456789") + 1);
    return kind == "poi" || kind == "lock" ? kind : key;
}

/// Sets a language that contains the longest translation of each text.
void setLanguageWithLongestTexts()
{
    const Value locales = LoadController::current().gameData()["LOCALES"];
    // The map's keys are views that own no text, so the strings given to keyGroup must outlive it.
    // Of equally long translations the first one stays.
    std::map<std::string_view, std::string> longest;
    for (const Value& locale : locales.items())
        for (const auto& [key, text] : locale["keys"].members())
            if (std::string& known = longest[keyGroup(key)]; countLetters(text.view()) > countLetters(known))
                known = text.text();
    // Only keys of the first locale are taken over. All keys of one group get the same text:
    // "poi1" and "poi12" both show the longest name of any "poi".
    const Value texts = Value::record({});
    for (const auto& [key, text] : locales[0]["keys"].members())
        texts.set(key, longest[keyGroup(key)]);
    LangManager::current().loadLangObject(texts, "longest");
    LangManager::current().setLocale("longest");
}

struct TextsFitTest : testing::TestWithParam<Device> {};

} // namespace

TEST_P(TextsFitTest, all_panels_have_enough_space_for_their_texts)
{
    const TestFolder folder;
    GameServer server(SERVER_OPTIONS);
    GameRun run(server.address(), folder, GetParam());
    GameRun::command("price 1.234,56 kr.");
    run.play(6);
    run.loadPanelAssets();
    setLanguageWithLongestTexts();
    // Without this long price in the model, the panels would be measured with a different one.
    ASSERT_EQ(ProductsModel::current().subscriptionProducts().front()->priceDisplay, "1.234,56 kr.");
    LevelPlayer player([&run](double seconds) { run.play(seconds); });
    ASSERT_TRUE(player.openLevel(3)); // some panels need a running level
    const auto checkPanel = [&run](std::string_view name, const EventsMap::ExampleInfo& state) {
        EventsMap::current().open(name, state.name);
        run.play(state.screenshotDelay);
        if (const Panel* panel = PopUpManager::current().getTopPanel<Panel>())
            for (const std::string& fault : PanelFaults::find(*panel))
                ADD_FAILURE() << name << " " << state.name << ": " << fault;
        // A panel left open could be taken for the topmost one in the next check.
        PopUpManager::current().closeAllPanels();
        run.play(1);
    };
    for (const std::string_view panelName : // first without friends, because some examples sign in
         {OpenPanelEvent::LEVEL_START_PANEL.name, OpenPanelEvent::LEVEL_END_PANEL.name})
        checkPanel(panelName, EventsMap::panelExamples(panelName).front());
    for (const std::string_view name : EventsMap::panelNames())
        for (const EventsMap::ExampleInfo& state : EventsMap::panelExamples(name))
            checkPanel(name, state);
}

INSTANTIATE_TEST_SUITE_P(devices, TextsFitTest, testing::Values(Device{720, 1560}, Device{1560, 720}),
                         [](const auto& device) {
                             // Test names must differ within a suite: 720 < 1560 gives "upright",
                             // the swapped size "sideways".
                             return device.param.width < device.param.height ? "upright" : "sideways";
                         });
