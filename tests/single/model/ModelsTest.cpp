/*
 * Tests several models that keep parts of the player's record: coins, language, sales, items, game
 * data for single players, and times of houses. The usual pattern is to change a model, play
 * briefly so that its server calls go out, and compare it with the server's record or with the
 * state after a restart. The last test looks at the stored file itself, to prove that a change and
 * its call are saved together.
 */
#include "codec/Amf3.h"
#include "codec/Json.h"
#include "events/ProfileEvent.h"
#include "files/Files.h"
#include "managers/LangManager.h"
#include "managers/StorageManager.h"
#include "model/CustomDataModel.h"
#include "model/FeaturesProfileModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/ProfileModel.h"
#include "service/ServiceCaller.h"
#include "single/GameTest.h"

namespace {

struct ModelsTest : GameTest {};

TEST_F(ModelsTest, players_cannot_spend_more_coins_than_they_have)
{
    UserModel& user = UserModel::current();
    ASSERT_EQ(user.coins(), 500);
    EXPECT_FALSE(user.pay(501));
    EXPECT_TRUE(user.pay(120));
    user.credit({});
    // The device goes from 500 to 380 and then to 300, but the server only hears of the first
    // payment and stays at 380. For the same reason, removeCoins is the last call below.
    EXPECT_TRUE(user.pay(80, UserModel::COINS_CURRENCY, true)); // `localOnly`: not reported to the server
    run->play(1);
    EXPECT_EQ(user.coins(), 300);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), 380);
    EXPECT_EQ(server.receivedCalls().back().endpoint, "removeCoins");
}

/// Coins that were won can be spent before their animation has reached the coins bar.
TEST_F(ModelsTest, the_coins_bar_never_shows_a_negative_amount)
{
    UserModel& user = UserModel::current();
    GameRun::setCoins(80);
    user.earnCoins(50);
    EXPECT_EQ(user.shownCoins(), 80);
    // The player has 130 coins, of which the bar shows 80. The payment takes these 80 and then 10
    // of the 50 that are still on their way.
    EXPECT_TRUE(user.pay(90));
    EXPECT_EQ(user.shownCoins(), 0);
    // All 50 coins of the animation land, but 10 of them are already spent, so the bar rises only
    // to 40.
    for (int piece = 0; piece < 5; ++piece)
        user.landCoins(10);
    EXPECT_EQ(user.shownCoins(), 40);
    user.earnCoins(10);
    EXPECT_TRUE(user.pay(30));
    EXPECT_EQ(user.shownCoins(), 10) << "a payment is first taken from the coins that the bar shows";
}

/// A delayed purchase was confirmed while the player signed in, so two panels will tell about new coins.
TEST_F(ModelsTest, coins_appear_on_the_bar_only_after_the_panel_that_tells_about_them)
{
    UserModel& user = UserModel::current();
    GameRun::setCoins(2000);
    // Each source hides its own amount: 2000 - 1200 - 200 = 600.
    user.hideCoinsUntilAnnounced(UserModel::PURCHASE, 1200);
    user.hideCoinsUntilAnnounced(UserModel::SIGN_IN_BONUS, 200);
    EXPECT_EQ(user.shownCoins(), 600);
    user.releaseAnnouncedCoins(UserModel::SIGN_IN_BONUS);
    // Lands only the 200 coins that were released. The 1200 of the purchase must wait for their
    // own panel, even though all coins are told to land.
    user.landAllCoins();
    EXPECT_EQ(user.shownCoins(), 800);
    user.releaseAnnouncedCoins(UserModel::PURCHASE);
    user.landAllCoins();
    EXPECT_EQ(user.shownCoins(), 2000);
}

TEST_F(ModelsTest, the_language_is_stored_on_server_and_device)
{
    UserModel::current().setLocale("de");
    run->play(1);
    EXPECT_EQ(LangManager::current().locale(), "de");
    EXPECT_EQ(storedRecord()["userData"]["locale"], "de");
    start();
    EXPECT_EQ(LangManager::current().locale(), "de");
}

TEST_F(ModelsTest, a_sale_ends_when_its_time_is_over)
{
    ProfileModel& profile = ProfileModel::current();
    profile.loadProfile(Json::read(R"({"specialSale": {"saleId": "7", "cooldown": 3}, "storyNo": 4})").value());
    std::string received;
    Context::dispatcher().addListener<ProfileEvent>(
        ProfileEvent::SALE_COOLDOWN_TICK, UserModel::current(),
        [&](const ProfileEvent& e) { received += std::to_string(e.cooldown); });
    run->play(5);
    // The ticks count 2, 1, 0. The game plays 5 seconds, so this also shows that no tick follows
    // after 0.
    EXPECT_EQ(received, "210");
    EXPECT_FALSE(profile.isDeal());
    // The record already has story 4, so setting it again reports no change.
    EXPECT_FALSE(profile.setStory(4));
    EXPECT_TRUE(profile.setStory(5));
    run->play(1);
    EXPECT_EQ(storedRecord()["profile"]["storyNo"].integer(), 5);
}

TEST_F(ModelsTest, items_store_the_levels_that_gave_them)
{
    ItemsModel& items = ItemsModel::current();
    items.addItem("item7", 1, "12");
    items.addItem("item7", 1, "12");
    items.addItem("item7", 1, "40");
    // An unknown name is ignored and must not create an item.
    items.addItem("no such item");
    // A level is listed once even if it gave the item twice, while the amount counts all three.
    EXPECT_EQ(items.getItem("item7")->info, "12,40,");
    EXPECT_EQ(items.getAmount("item7"), 3);
    EXPECT_TRUE(items.hasGotForLevel("item7", 12));
    // Levels must be compared as whole numbers: the digit 2 does occur in the stored text
    // "12,40,".
    EXPECT_FALSE(items.hasGotForLevel("item7", 2));
    run->play(1);
    start();
    EXPECT_EQ(ItemsModel::current().getAmount("item7"), 2) << "the server counts an item once for each level";
}

TEST_F(ModelsTest, several_items_can_be_bought_for_one_level)
{
    UserModel::current().addCoins(5000);
    // Unlike items that were won, bought items count each time, even for the same level: 3 times 2
    // gives 6.
    for (int times = 1; times <= 3; ++times) {
        EXPECT_TRUE(ItemsModel::current().buyItem("item7", "12", 2));
        run->play(1);
    }
    start();
    EXPECT_EQ(ItemsModel::current().getAmount("item7"), 6);
    EXPECT_TRUE(ItemsModel::current().hasGotForLevel("item7", 12));
}

/// `loadItems` creates `item1`, `item2` and so on by itself. The table of items may name one of them again.
TEST_F(ModelsTest, items_keep_their_amount_when_the_table_is_loaded_again)
{
    ItemsModel& items = ItemsModel::current();
    const Value table = Json::read(R"([["item7", 30, "coins"], ["key", 0, "coins"]])").value();
    items.loadItems(table);
    items.addItem("item7", 2, "12");
    items.loadItems(table);
    // The stored record already contains the 2 items. Loading it must set the amount and not add
    // to it.
    items.loadUserItems(StorageManager::current().getUserData()["items"]);
    EXPECT_EQ(items.getAmount("item7"), 2);
    EXPECT_TRUE(items.hasGotForLevel("item7", 12));
}

TEST_F(ModelsTest, a_level_that_gave_an_item_does_not_offer_it_again)
{
    const LevelsModel& levels = LevelsModel::current();
    ItemsModel& items = ItemsModel::current();
    const auto before = levels.getLevelsByItem(*items.getItem("item7"));
    ASSERT_GE(before.size(), 2u);
    items.addItem("item7", 1, std::to_string(before[0]));
    // Only the first level gave the item, so the rest of the list must stay in its old order.
    EXPECT_EQ(levels.getLevelsByItem(*items.getItem("item7")), std::vector(before.begin() + 1, before.end()));
    // The search for a single level doesn't skip levels that have already given the item.
    EXPECT_EQ(levels.getLevelByItem("item7"), before[0]);
    EXPECT_TRUE(levels.getLevelsByItem({.name = "no such item"}).empty());
}

/// The server can change the game data for some players. The next player on the device must get the usual data again.
TEST_F(ModelsTest, a_features_profile_changes_the_game_data_of_only_one_player)
{
    const Value data = Json::read(R"({"CONFIG": {"FREE_LIFE_TIME": 1200}, "LEVELS": [1], "TUTORIALS": [{"id": "a"}],
                                      "LOCALES": [{"id": "en", "keys": {"hi": "Hi"}}]})")
                           .value();
    // Keeps the data as text, since a later comparison must show that loadData has changed a copy
    // and not `data` itself.
    const std::string before = Json::write(data);
    const Value init = Json::read(R"({"userData": {"features_profile": {"CONFIG": {"FREE_LIFE_TIME": 900, "NEW": 1},
                                      "LEVELS": [2], "GHOST": 1, "TUTORIALS": [{"id": "a", "x": 1}],
                                      "LOCALES": {"en": {"hi": "Hello", "yo": "Yo"}, "xx": {"hi": "?"}}}}})")
                           .value();
    // Assigns the record to the current player, under whose id the profile is then stored.
    init["userData"].set("userId", run->userId());
    const FeaturesProfileModel& profiles = FeaturesProfileModel::current();
    const Value changed = profiles.loadData(data, init);
    // Known settings are replaced and the unknown ones, `NEW` and `GHOST`, are left out. The texts
    // of a language are merged, so "yo" is added to English, but the language "xx" isn't created
    // because the data doesn't have it.
    EXPECT_EQ(Json::write(changed), R"({"CONFIG":{"FREE_LIFE_TIME":900},"LEVELS":[2],"TUTORIALS":[{"id":"a","x":1}],)"
                                    R"("LOCALES":[{"id":"en","keys":{"hi":"Hello","yo":"Yo"}}]})");
    EXPECT_EQ(Json::write(data), before);
    EXPECT_EQ(profiles.loadData(data, "localCache")["LEVELS"][size_t{0}].integer(), 2)
        << "the profile is stored for starts without a server";
    // A record without a profile also deletes the stored one, so the next start from the cache
    // gives the usual data.
    init["userData"].remove("features_profile");
    profiles.loadData(data, init);
    EXPECT_EQ(Json::write(profiles.loadData(data, "localCache")), before);
}

TEST_F(ModelsTest, times_of_houses_are_sent_to_the_server)
{
    CustomDataModel& custom = CustomDataModel::current();
    // This is a copy. The model learns of the new time only through updatePoiTime.
    PoiTimeVO time = custom.getPoiTime(4);
    time.time = 77;
    custom.updatePoiTime(time);
    custom.setFinishedZoneTimestamp(5);
    // Setting the same value again must not cause another call, so customData appears only once in
    // the list below.
    custom.setFinishedZoneTimestamp(5);
    run->play(1);
    std::string received;
    for (const GameServer::Call& call : server.receivedCalls())
        received += call.endpoint + " ";
    EXPECT_EQ(received, "storePoiData customData ");

    start(); // loads the player record from the server
    // The old run must end first. Otherwise the new one would be created while the old one still
    // exists.
    run.reset();
    run = std::make_unique<GameRun>("http://127.0.0.1:1/api", folder); // no server runs at this address
    run->play(6);
    EXPECT_EQ(CustomDataModel::current().getPoiTime(4).time, 77);
    EXPECT_EQ(CustomDataModel::current().finishedZoneTimestamp(), 5);
}

/// The game can be killed at any moment. Then a change and the server call that reports it must both be stored, or
/// neither.
TEST_F(ModelsTest, a_change_is_never_stored_without_its_server_call)
{
    // Without a network, the calls stay in the stored queue, where the test can see them.
    run->command("network off");
    const auto expectStoredTogether = [&](const char* description, auto change, auto isChanged) {
        change();
        // Reads the file right after the change and twice more, 10 milliseconds apart. At each of
        // these moments, the file must contain both the change and its call, or neither.
        for (int i = 0; i < 3; ++i) {
            const Value store = Amf3::read(*Files::current().writableFolder.read(SetupMap::STORAGE_NAME)).value();
            const Value record = store["users"][run->userId()];
            EXPECT_EQ(record["callsQueue"].size() > 0, isChanged(record)) << description << " " << i;
            run->play(0.01);
        }
        // Sends the waiting call, so that the queue is empty before the next change is tested.
        run->command("network on");
        ServiceCaller::current().executePostCalls();
        run->play(1);
        run->command("network off");
    };
    UserModel& user = UserModel::current();
    expectStoredTogether(
        "coins", [&] { user.addCoins(70); },
        [](const Value& record) { return record["userData"]["coins"] == Value(570); });
    expectStoredTogether(
        "language", [&] { user.setLocale("de"); },
        [](const Value& record) { return record["userData"]["locale"] == "de"; });
    expectStoredTogether(
        "story", [&] { ProfileModel::current().setStory(9); },
        [](const Value& record) { return record["profile"]["storyNo"] == Value(9); });
    expectStoredTogether(
        "item", [&] { ItemsModel::current().addItem("item1"); },
        [](const Value& record) {
            return std::ranges::any_of(record["items"].items(),
                                       [](const Value& item) { return item["amount"].integer() == 1; });
        });
}

} // namespace
