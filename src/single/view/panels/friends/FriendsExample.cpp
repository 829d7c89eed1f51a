/*
 * Turns a small table into the records that the friends and gifts models take, and loads them for
 * an example player. Friends with a score become game friends and each of them sends one gift,
 * while those with a score of 0 can only be invited. The sign-in and the token come first, then
 * the gifts, then the two lists of friends.
 */
#include "view/panels/friends/FriendsExample.h"

#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "native/DebugCommands.h"

namespace {

struct ExampleFriend {
    // The name is also used as the user ID and as the ID of the gift, so it must be unique in the
    // table.
    const char *name, *photo;
    int score; // 0 if the friend doesn't play the game
    const char* gift;
};
constexpr ExampleFriend EXAMPLE_FRIENDS[] = {{"Eleni", "fenna", 3120, "shuffle"},
                                             {"Jonas", "tavi", 2260, "life"},
                                             {"Sofia", "petra", 1840, "bomb"},
                                             {"Κωνσταντίνος Παπαδημητρακόπουλος", "", 1520, "life"},
                                             {"Çağla Işıl Büyükşahin-Özdemir", "dot", 1210, "lamp"},
                                             {"Mehmet", "oona", 0, ""},
                                             {"Luca", "rafa", 0, ""},
                                             {"Ingrid", "bo", 0, ""}};

} // namespace

void FriendsExample::signIn()
{
    const Value friends = Value::list(), others = Value::list(), gifts = Value::list();
    for (const auto& [name, bird, score, gift] : EXAMPLE_FRIENDS) {
        const Value one = Value::record({{"userId", name},
                                         {"username", name},
                                         {"photoPath", "./assets/graphics/friends/" + std::string(bird) + ".png"},
                                         {"levelNums", Value::list()},
                                         {"highScores", Value::list()}});
        // A friend has the same score in all 30 levels, for example 30 times 3120. With a score of
        // 0 the loop doesn't run and both lists stay empty.
        for (int level = 1; score > 0 && level <= 30; ++level) {
            one["levelNums"].add(level);
            one["highScores"].add(score);
        }
        (score > 0 ? friends : others).add(one);
        if (score > 0)
            gifts.add(Value::record({{"id", name},
                                     {"from", Value::record({{"id", name}, {"name", name}})},
                                     {"data", Value::record({{"gift", gift}, {"qty", 1}})}}));
    }
    DebugCommands::current().run("login known");
    UserModel::current().setToken("example");
    HelpersModel::ENABLE_LIFE_GIFT = true;
    HelpersModel::current().registerMessages(gifts);
    // The gift and the sender must match a row of the table, and its message has to be registered
    // before.
    HelpersModel::current().acceptGift("bomb", "Sofia");
    FriendsModel::current().loadGameFriends(friends);
    FriendsModel::current().loadInvitableFriends(others);
    // This is a user ID, so it must be changed together with the name in the table.
    FriendsModel::current().sendLifeCooldown({"Jonas"});
}
