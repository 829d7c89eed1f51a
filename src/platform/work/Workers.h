#pragma once

#include "base/Current.h"
#include "base/Owner.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <type_traits>
#include <vector>

/// Runs slow work, such as decoding a picture, on other threads, and passes the result to the main thread in a later
/// frame:
///
///     Workers::current().run(*this, [bytes] { return decode(bytes); }, [this](Pixels&& pixels) { show(pixels); });
/// The work function needs copies of its data: it must not use `this`, a `Ref` or a service, which belong to the main
/// thread. It must not throw. Results arrive in the order in which the jobs were added, so that tests are repeatable.
class Workers : public Current<Workers> {
public:
    explicit Workers(int threads = 3);
    /// Waits for the jobs that are running and drops the others.
    ~Workers();

    /// `end` gets what `work` returns. It is not called if the owner no longer exists.
    template <class Work, class End>
    void run(const Owner& owner, Work work, End end)
    {
        add(std::make_unique<TypedJob<Work, End>>(owner.lifetime(), std::move(work), std::move(end)));
    }

    /// Passes on finished results. The main loop calls it once in each frame.
    void update();
    bool isBusy() const { return !_allJobs.empty(); }

private:
    struct Job {
        explicit Job(const Lifetime& owner) : owner(owner) {}
        virtual ~Job() = default;
        virtual void work() = 0;
        virtual void end() = 0;

        Lifetime owner;
        std::atomic<bool> isDone = false;
    };

    template <class Work, class End>
    struct TypedJob : Job {
        using Result = std::invoke_result_t<Work&>;
        static constexpr bool HAS_RESULT = !std::is_void_v<Result>;

        TypedJob(const Lifetime& owner, Work&& work, End&& end)
            : Job(owner), doWork(std::move(work)), doEnd(std::move(end))
        {
        }
        void work() override
        {
            if constexpr (HAS_RESULT)
                result.emplace(doWork());
            else
                doWork();
        }
        void end() override
        {
            if constexpr (HAS_RESULT)
                doEnd(std::move(*result));
            else
                doEnd();
        }

        Work doWork;
        End doEnd;
        std::optional<std::conditional_t<HAS_RESULT, Result, bool>> result;
    };

    void add(std::unique_ptr<Job> job);
    void runJobs();

    std::deque<std::unique_ptr<Job>> _allJobs; // only used by the main thread, which also destroys the jobs

    std::mutex _mutex; // guards `_waitingJobs` and `_isShuttingDown`
    std::deque<Job*> _waitingJobs;
    bool _isShuttingDown = false;

    std::condition_variable _jobAdded;
    std::vector<std::thread> _threads;
};
