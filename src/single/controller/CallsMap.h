#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "native/SocialLogin.h"
#include "service/ServiceCaller.h"

#include <functional>
#include <string>
#include <vector>

/// Every request that the game makes to its server, by name, and the player's way in and out: the login with the social
/// network, the merge of a guest's progress, the logout. What is only reported waits in a queue until the server has
/// it.
class CallsMap : public Owner, public Current<CallsMap> {
public:
    static constexpr size_t MAX_FRIENDS = 50; // that one gift reaches

    /// Which buttons the start screen shows on which platform; from the server.
    inline static Static<Value> THIRD_PARTY_LOGIN;

    using OnAnswer = std::function<void(const Value& answer)>;
    using OnError = std::function<void()>;

    explicit CallsMap(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// Amazon's devices have a platform of their own.
    static std::string platformId();

    // Start-up, account and profile.

    void initGame(const Owner& owner, OnAnswer onAnswer, OnError onError);
    void changeLocale(const std::string& locale) { report("changeLocale", {{"locale", locale}}); }
    void setTutorialStep(const std::string& id) { report("setTutorialStep", {{"tutorialStep", id}}); }
    void setStoryNo(int storyNo) { report("setStoryNo", {{"storyNo", storyNo}}); }
    void awardTrophy(int trophyId) { report("awardTrophy", {{"trophyId", trophyId}}); }
    void rateGame(const std::string& platform);
    void customData(const Value& data) { report("customData", {{"data", data}}); }
    void storePoiData(const Value& data) { report("storePoiData", {{"data", data}}); }
    void enableSpecialSale(const std::string& id) { report("enableSpecialSale", {{"saleId", Value(id).whole()}}); }
    void disableSpecialSale(const std::string& id) { report("disableSpecialSale", {{"saleId", Value(id).whole()}}); }

    // Balances.

    void addCoins(int coins) { report("addCoins", {{"amount", coins}}); }
    void removeCoins(int coins) { report("removeCoins", {{"amount", coins}}); }
    void removeCash(int cash) { report("removeCash", {{"amount", cash}}); }

    // Levels and items.

    struct LevelResult {
        int levelNo = 0;
        int score = 0;
        int stars = 0;
        bool isFails = false;
        bool isFuuu = false; // lost with few tiles left
        int boosters_used = 0;
        int difficulty = 0;
        int rigMode = 0;
        int ttf = 0; // seconds
    };
    void saveUserData(const LevelResult& result);
    void removeLife(int level, bool isEasyModeCandidate, int difficulty, int rigMode)
    {
        report(
            "single/removeLife",
            {{"level", level}, {"em", isEasyModeCandidate ? 1 : 0}, {"difficulty", difficulty}, {"rig_mode", rigMode}});
    }
    void addLife() { report("single/addLife", {}); }
    /// One that the player had was used.
    void useHelper(const std::string& helper) { report("removeHelper", {{"helper", helper}}); }
    void addHelpers(const std::string& helper, int amount)
    {
        report("addHelper", {{"helper", helper}, {"amount", amount}});
    }
    void addItem(const std::string& item, int amount, const std::string& info)
    {
        report("addItem", {{"item", item}, {"amount", amount}, {"info", info}});
    }
    void addItemList(const Value& items) { report("addItem", {{"item_list", items}}); }

    // Links.

    /// Leaves the game for a page.
    static void gotoURL(const std::string& url);
    /// A letter to us.
    static void contactUs(const std::string& userName, const std::string& userId);

    // The social network.

    void startFacebookAPI();
    static bool isFacebookAuthenticated();
    /// The player asks for it.
    void loginUser();
    void logoutUser();
    /// Takes over the login that the network still has from before. A guest who never asked for it stays one.
    void forcedLogin();
    /// The server was asked to take the guest over into an account, and its answer never came.
    static bool isMergeOpen();

private:
    EventSender& _dispatcher;
    bool _explicitLogin = false; // the player began a login or logout, which is still under way
    bool _isMerging = false;

    void report(const char* endpoint, std::initializer_list<std::pair<std::string_view, Value>> params);

    struct Login {
        std::string userId;
        std::string token;
    };
    void onLoggedIn(const SocialLogin::Event& event);
    void doLogin(const Login& login);
    void mergeGuestToFB(const std::string& guestId, const Login& login);
    void onMergeEnd(const std::string& guestId, const Login& login, const ServiceCaller::Answer& answer);
    static void takeOver(const std::string& guestId, const std::string& userId);
    void onMergeFailed();
    void finalizeLogin(bool reloadData = false);
    void onLoggedFailed();
    void onProfileChanged(const SocialLogin::Event& event);
    void onLoggedOut();
};
