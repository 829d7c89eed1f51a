// Each test loses one kind of server call for a few seconds: its request or response is lost or late, or the server
// returns an error. What the player has asked for arrives soon afterwards, exactly once.
#include "events/LiveOpsEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/DailyBonusModel.h"
#include "model/DealsModel.h"
#include "model/EndGameLoopModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "net/Http.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/LocalServer.h"
#include "single/PlayerSummary.h"

#include <httplib.h>
#include <mutex>

namespace {

// Places a proxy between the game and a local game server and checks player actions while one
// named call fails. A test names the call with `lose`, triggers the action, lets game time pass,
// lifts the loss with `Loss::NONE` and waits again before it compares values. The proxy answers on
// server threads while the test thread changes its settings, so the two share state through a
// mutex and an atomic flag. The proxy forwards `LATE` like `NONE`, because the delay is set in the
// game's own `Http`.
enum class Loss { NONE, REQUEST, RESPONSE, LATE, ERROR };

/// A proxy in front of the game server, which can lose all calls of one kind.
class LossyProxy : public LocalServer {
public:
    // This `_port` is the game server's; the proxy's own port is the private one in `LocalServer`,
    // which `address` uses.
    explicit LossyProxy(const GameServer& server) : _port(server.port())
    {
        http.Post(".*", [this](const auto& request, auto& response, const httplib::ContentReader& read) {
            forward(request, response, read);
        });
        // Comes after the handler is registered, because it starts the listening thread, and
        // requests may arrive from then on.
        open();
    }
    ~LossyProxy() { close(); }

    // Replaces the previous loss, so one call is affected at a time, and resets `wasCalled` for
    // the new one.
    void lose(const std::string& call, Loss loss)
    {
        const std::lock_guard guard(_lock);
        _call = call;
        _loss = loss;
        _wasCalled = false;
    }
    bool wasCalled() const { return _wasCalled; }

private:
    const int _port;
    std::mutex _lock;
    std::string _call;
    // Until the first `lose`, `_call` is empty and every path ends with it, so calls match but
    // pass through with `NONE`.
    Loss _loss = Loss::NONE;
    std::atomic<bool> _wasCalled = false;

    Loss lossOf(const std::string& path, const std::string& form)
    {
        const std::lock_guard guard(_lock);
        // A call is recognised by the end of its path or by its name anywhere in the body, as when
        // several are sent in one batch. A match in the body loses the entire request, including
        // the other calls in it.
        if (!path.ends_with(_call) && form.find(_call) == std::string::npos)
            return Loss::NONE;
        _wasCalled = true;
        return _loss;
    }
    void forward(const httplib::Request& request, httplib::Response& response, const httplib::ContentReader& read)
    {
        std::string form;
        read([&form](const char* bytes, size_t size) {
            form.append(bytes, size);
            return true;
        });
        const Loss loss = lossOf(request.path, form);
        // Answered before the status becomes 504, so the game gets a successful HTTP status with
        // an error in the body, and the server never sees the call.
        if (loss == Loss::ERROR)
            return response.set_content(R"({"error": "maintenance"})", "application/json");
        // Stays in place for a lost request, a lost response and a server that does not answer;
        // only a delivered answer overwrites it.
        response.status = 504;
        if (loss == Loss::REQUEST)
            return;
        httplib::Headers headers;
        for (const char* name : {"USERID", "SIGNATURE", "MESSAGEID", "SECRET"})
            if (request.has_header(name))
                headers.emplace(name, request.get_header_value(name));
        constexpr int TIMEOUT = 60; // real seconds, since the test machine may be busy
        httplib::Client client("127.0.0.1", _port);
        client.set_read_timeout(TIMEOUT);
        const auto answer = client.Post(request.path, headers, form, request.get_header_value("Content-Type"));
        // A lost response is dropped only after the server has handled the call, so a repetition
        // by the game must not take effect twice.
        if (!answer || loss == Loss::RESPONSE)
            return;
        response.status = answer->status;
        response.set_content(answer->body, "application/json");
    }
};

// Members are destroyed in reverse order: the game run ends first, then the proxy, then the server
// that the proxy forwards to.
struct LostCallsTest : testing::TestWithParam<Loss>, Owner {
    TestFolder folder;
    GameServer server{optionsWithEvent("training")};
    LossyProxy proxy{server};
    std::unique_ptr<GameRun> run;

    /// The player is on the map and has coins to spend.
    void SetUp() override
    {
        run = std::make_unique<GameRun>(proxy.address() + "/api", folder);
        run->play(6);
        for (int level = 1; level <= 12; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 900, .stars = 3, .ttf = 60});
        UserModel::current().addCoins(2000);
        run->play(1);
        // The start screen's way to the map would join the live event.
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(6);
        run->loadPanelAssets();
        closeAll();
    }
    void closeAll()
    {
        // A second passes after each round, so that a panel which opens once others have closed is
        // closed in the next one.
        for (int greeting = 0; greeting < 5; ++greeting, run->play(1))
            PopUpManager::current().closeAllPanels();
    }

    // `result` reads a number that must grow by exactly `increase`. `start` may run twice if
    // `reportsFailure` is set.
    struct Action {
        const char *name, *call;
        std::function<void()> start;
        std::function<int64_t()> result;
        int64_t increase = 1;
        /// An alert reports a failure at once. The player then tries again unless the result comes by itself.
        bool reportsFailure = false;
    };
    // Reads the result first, then plays 5 seconds with the loss and 15 without. With an increase
    // of 1, a result of 0 must become 1: it stays 0 if the action is lost and becomes 2 if it is
    // applied twice.
    void expectResult(const Action& wish)
    {
        constexpr double OUTAGE_SECONDS = 5, SOON = 15;
        SCOPED_TRACE(std::string(wish.name) + ", " + wish.call);
        const int64_t expected = wish.result() + wish.increase;
        const bool isReport = std::string_view(wish.call) == "setEndGameExpire";
        proxy.lose(wish.call, GetParam());
        // The report travels inside a batch, so its delay is set for the batch endpoint, while the
        // proxy still finds its name in the body.
        if (GetParam() == Loss::LATE)
            Http::current().setResponseDelay(5s, isReport ? ServiceCaller::BATCH_ENDPOINT : wish.call);
        wish.start();
        run->play(OUTAGE_SECONDS);
        // Without this check, a test could pass although the game never sent the call.
        EXPECT_TRUE(proxy.wasCalled());
        proxy.lose("nothing", Loss::NONE);
        Http::current().setResponseDelay(0s);
        run->play(SOON);
        // Tries again only if the result is still missing, since another start after a late
        // success would apply the action twice.
        if (wish.reportsFailure && wish.result() != expected) {
            wish.start();
            run->play(SOON);
        }
        EXPECT_EQ(wish.result(), expected);
        // `result` reads only the game's side; this also requires the server's record to agree
        // with it.
        EXPECT_EQ(deviceSummary(), summarize(server.playerRecord(GameRun::userId())));
        closeAll();
    }
    static int64_t hoursOfLives()
    {
        // Rounds seconds to whole hours, so that time passing during the test does not matter:
        // 3580 seconds still count as 1.
        return std::lround(StorageManager::current().getUserData()["lives"]["freeLives"].number() / 3600);
    }
    static int64_t coins() { return UserModel::current().coins(); }
};

TEST_P(LostCallsTest, purchases_and_spins_arrive_after_a_lost_call)
{
    const auto buyLives = [] { LivesModel::current().buyLives("5002"); };
    expectResult({"lives for coins", "buyLives", buyLives, hoursOfLives, 1, true});
    const auto buyOffer = [] { ProductsModel::current().purchaseProduct("8001"); };
    const ProductVO::Award offer = ProductsModel::current().getProductById("8001")->award;
    // The same offer is bought twice, each time with a different call lost, and each purchase must
    // add the full award.
    for (const char* call : {"getLives", "verifyPayment"})
        expectResult({"lives for money", call, buyOffer, hoursOfLives, offer.interval});
    expectResult({"the daily spin", "sequentialDailyBonus",
                  [this] {
                      DailyBonusModel::current().spinSlots(
                          *this, [](const auto&) {}, [] {});
                  },
                  [] { return DailyBonusModel::current().freeSpin() ? 0 : 1; }, 1, true});
}

TEST_P(LostCallsTest, events_and_offers_arrive_after_a_lost_call)
{
    expectResult(
        {"an event", "liveOpsStartEvent", [] { Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS); },
         [] { return int64_t{LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING).front()->optin}; }});
    // Starts the set while calls still get through, and gives it two seconds before the loss
    // begins.
    CallsMap::current().startEndGame(7, 10);
    run->play(2);
    expectResult({"the end of an endless set", "setEndGameExpire",
                  [] { Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED); },
                  [] { return int64_t{EndGameLoopModel::current().expireTime() > 0}; }});
    // Switched off first, because the result is 0 or 1 and can only grow by 1 from 0.
    DealsModel::current().disableProgressiveSale();
    expectResult({"whether there is an offer", "getProgressiveSaleConfig",
                  [] { DealsModel::current().getProgressiveSale(); },
                  [] { return int64_t{DealsModel::PROGRESSIVE_SALE_ENABLED}; }});
    GameRun::setCoins(10);
    expectResult({"an offer for a day", "showProgressiveSale",
                  [] { Context::dispatcher().send(ProductEvent::PROGRESSIVE_SALE_ENABLE); },
                  [] {
                      DealsModel::current().getProgressiveSale(); // as after each level
                      return int64_t{ProfileModel::current().isProgressiveSale()};
                  }});
}

TEST_P(LostCallsTest, a_level_opens_after_lives_were_bought_for_it)
{
    const auto isOpen = [](std::string_view name) { return PopUpManager::current().getPanel(name) != nullptr; };
    for (int attempt = 0; attempt < 4; ++attempt)
        LivesModel::current().removeLife(1, false, 0, 0);
    LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    run->play(1);
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(2);
    // The loss starts only now, so the calls that led to the purchase panel are unaffected.
    proxy.lose("getLives", GetParam());
    EXPECT_TRUE(run->tap("buy3000"));
    run->play(3);
    EXPECT_FALSE(isOpen(OpenPanelEvent::PURCHASE_PANEL.name)) << "the response to the purchase contains the lives";
    proxy.lose("nothing", Loss::NONE);
    run->play(8);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
    EXPECT_EQ(LivesModel::current().fullLives(), 4);
}

std::string testName(const testing::TestParamInfo<Loss>& cell)
{
    // Indexed by the value of `Loss`, so the order must match the enum, and a new value needs a
    // name here.
    constexpr const char* NAMES[] = {"well", "request", "answer", "late", "error"};
    return NAMES[static_cast<size_t>(cell.param)];
}

// `NONE` is the control case: the same expectations must hold when no call is lost.
INSTANTIATE_TEST_SUITE_P(All, LostCallsTest,
                         testing::Values(Loss::NONE, Loss::REQUEST, Loss::RESPONSE, Loss::LATE, Loss::ERROR), testName);

} // namespace
