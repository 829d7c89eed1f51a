/*
 * Decides whether a step of the player's progress is sent to the statistics, and remembers what
 * was sent. `funnel` first drops repeats, then asks `shouldReport`, which consults the
 * configuration and, at the lower level, `isMilestone`.
 */
#include "services/FunnelController.h"

#include "services/Context.h"
#include "services/StatsController.h"

#include <algorithm>

namespace {

constexpr int ALL_STEPS_VERBOSITY = 2, MILESTONES_VERBOSITY = 1;

bool isMilestone(const std::string& event)
{
    // The search is case-sensitive, hence both "tutorial" and "Tutorial" below.
    const auto has = [&event](const char* part) { return event.find(part) != std::string::npos; };
    const char* parts[] = {"tutorial",         "Tutorial",        "clickLevel",       "levelStarted",
                           "chestPanelSelect", "chestPanelClaim", "binProcessingEnd", "progressBarComplete",
                           "continuedAsGuest", "loggedWithFB",    "mergedGuestToFB",  "loadedFBUserData"};
    return (has("level") && has("Won")) || std::ranges::any_of(parts, has);
}

bool shouldReport(const std::string& event)
{
    const Value verbosity = Context::config()["FUNNEL_VERBOSITY"];
    // Without a setting all steps are sent; a value other than 1 or 2 sends none.
    const int64_t level = verbosity.isNone() ? ALL_STEPS_VERBOSITY : verbosity.integer();
    return level == ALL_STEPS_VERBOSITY || (level == MILESTONES_VERBOSITY && isMilestone(event));
}

} // namespace

bool FunnelController::funnel(const std::string& event)
{
    if (hasSentFunnel(event))
        return false;
    if (shouldReport(event)) {
        StatsController::current().sendFunnelEvent(event);
        // Only reported steps are recorded, so a filtered one returns true each time.
        funnelEventsSent.change().insert(event);
    }
    return true;
}
