/*
 * Checks how texts are looked up by key and how languages are loaded. The first test hands over a
 * list of languages, chooses one and then reads texts with placeholders; the second loads JSON
 * from files and from bytes. A file takes effect when the clock moves, while bytes are used at
 * once, and both switch to the language they bring.
 */
#include "managers/LangManager.h"

#include "TestFolder.h"
#include "app/Application.h"
#include "base/Missing.h"
#include "files/Folder.h"
#include "managers/AssetsManager.h"
#include "utils/LayoutManager.h"

#include <gtest/gtest.h>

namespace {

TEST(LangManager, inserts_arguments_and_returns_the_key_of_a_missing_text)
{
    const ProgramRun run;
    LangManager texts;
    texts.loadLangObjects(Value::list({Value::record({{"id", "en"},
                                                      {"keys", Value::record({{"level", "Level %0 of %1"},
                                                                              {"many", "%10 and %1"},
                                                                              {"lines", "Line%nnext"},
                                                                              {"here", "|c here, |C there"},
                                                                              {"empty", ""},
                                                                              {"tap_key", "tap"},
                                                                              {"Tap_key", "Tap"}})}})}));
    EXPECT_EQ(texts.getLang("level", 3, 12), "level") << "no language is set yet";
    texts.setLocale("en");
    // Decides that "|c" and "|C" are replaced by the texts of "tap_key" and "Tap_key".
    texts.chooseTapOrClickWord(true);
    EXPECT_EQ(texts.getLang("level", 3, 12), "Level 3 of 12");
    // A placeholder without an argument stays as it is.
    EXPECT_EQ(texts.getLang("level", 3), "Level 3 of %1");
    // Counting from 0, "ten" is argument 10. Replacing "%1" before "%10" would wrongly give "10
    // and 1".
    EXPECT_EQ(texts.getLang("many", 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, "ten"), "ten and 1");
    EXPECT_EQ(texts.getLang("lines"), "Line\nnext");
    EXPECT_EQ(texts.getLang("here"), "tap here, Tap there");
    // An empty text is treated like a missing one, so the key comes back.
    EXPECT_EQ(texts.getLang("empty"), "empty");
    EXPECT_EQ(texts.getLang("panel_locales_title"), "panel_locales_title");
    // The failed lookup above has also recorded the language and the key.
    EXPECT_TRUE(Missing::all().contains("text en panel_locales_title"));
    texts.setLocale("cn");
    EXPECT_TRUE(LayoutManager::USE_CHINESE);
}

TEST(LangManager, loads_texts_from_a_json_file)
{
    const TestFolder folder;
    Application application{{.isClockHeld = true, .packagedFolder = folder.path()}};
    AssetsManager assets;
    LangManager texts("en");
    ASSERT_TRUE(Folder(folder.path()).write("sv.json", R"({"button_yes": "Ja"})"));
    ASSERT_TRUE(Folder(folder.path()).write("broken.json", "{"));
    int loaded = 0;
    texts.loadLangJSON(texts, "broken.json", "nb", [&loaded] { ++loaded; });
    texts.loadLangJSON(texts, "sv.json", "sv", [&loaded] { ++loaded; });
    // The clock has not moved yet, so neither file has changed the language.
    EXPECT_EQ(texts.locale(), "en");
    application.play(0.1);
    // The broken file doesn't call its callback and doesn't hold up the next one.
    EXPECT_EQ(loaded, 1);
    EXPECT_EQ(texts.getLang("button_yes"), "Ja");
    texts.loadLangJSON(texts, Value::bytes(R"({"button_yes": "Sí"})"), "es");
    EXPECT_EQ(texts.getLang("button_yes"), "Sí");
}

} // namespace
