/*
 * Checks that Workers runs jobs on other threads and hands their results back on the thread that
 * calls update. A job's return value is passed to its callback, which runs only during update and
 * only while its owner is alive. The fixture's finish keeps calling update until nothing is
 * outstanding, so the results are checked after it returns. The callbacks change test variables
 * without a lock because they run on the main thread alone.
 */
#include "work/Workers.h"

#include "codec/Amf3.h"
#include "codec/Json.h"
#include "codec/Value.h"

#include <gtest/gtest.h>
#include <string>

namespace {

struct WorkersTest : testing::Test {
    Workers workers;
    Owner owner;
    std::string results;

    // A callback can start another job, so isBusy is asked again after each update instead of
    // counting the results.
    void finish()
    {
        while (workers.isBusy()) {
            workers.update();
            std::this_thread::yield();
        }
    }
};

TEST_F(WorkersTest, deliver_results_on_the_main_thread_in_the_order_of_the_jobs)
{
    const auto gameThread = std::this_thread::get_id();
    std::atomic<bool> isSecondDone = false;
    workers.run(
        owner,
        [&] {
            // Holds the first job back until the second has done its work, so that delivery in
            // order of completion would give "21". Both jobs must be able to run at once, or the
            // first would wait forever.
            isSecondDone.wait(false);
            return std::make_unique<std::thread::id>(std::this_thread::get_id());
        },
        [&](std::unique_ptr<std::thread::id> worker) {
            EXPECT_NE(*worker, gameThread);
            EXPECT_EQ(std::this_thread::get_id(), gameThread);
            results += "1";
            workers.run(
                owner, [] {}, [&] { results += "3"; });
        });
    workers.run(
        owner,
        [&] {
            isSecondDone = true;
            isSecondDone.notify_all();
        },
        [&] { results += "2"; });
    // Nothing may arrive before the first update, even if a job has already ended.
    EXPECT_EQ(results, "");
    finish();
    EXPECT_EQ(results, "123");
}

TEST_F(WorkersTest, do_not_call_deleted_owners)
{
    auto view = std::make_unique<Owner>();
    workers.run(
        *view, [] { return 1; }, [&](int) { results += "view"; });
    workers.run(
        owner, [] { return 2; }, [&](int) { results += "owner"; });
    // The owner goes before any update, so the result must be dropped whether or not its job has
    // run.
    view.reset();
    finish();
    EXPECT_EQ(results, "owner");
}

TEST(Workers, can_be_deleted_while_jobs_are_running)
{
    std::atomic<int> done = 0;
    Owner owner;
    {
        Workers workers(2);
        for (int i = 0; i < 100; ++i)
            workers.run(
                owner, [&] { ++done; },
                [] { FAIL() << "results are only delivered by `update`, which was not called"; });
    }
    // The jobs refer to a local variable, so none may run once the destructor has returned. A job
    // that still did could raise the count after this copy.
    const int atTheEnd = done;
    std::this_thread::yield();
    EXPECT_EQ(done, atTheEnd);
}

/// The reference count of a `Value` is not thread-safe. The thread sanitizer reports it if two threads use the same
/// value.
TEST_F(WorkersTest, values_decoded_by_a_worker_are_not_shared_between_threads)
{
    const std::string json = R"({"levels": [1, 2, {"name": "bay"}], "name": "bay"})";
    const std::string packed = Amf3::write(Json::read(json).value());
    std::vector<Value> kept;
    for (int i = 0; i < 200; ++i)
        workers.run(
            owner, [=] { return i % 2 == 0 ? *Json::read(json) : *Amf3::read(packed); },
            [&](Value&& value) {
                // Changing, storing and erasing the value all touch its reference counts on the
                // main thread, while workers are still decoding others.
                value.set("copy", value["levels"].copy());
                kept.push_back(value);
                if (kept.size() > 10)
                    kept.erase(kept.begin());
            });
    finish();
    EXPECT_EQ(kept.back()["copy"][2]["name"], "bay");
}

} // namespace
