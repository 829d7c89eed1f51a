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

/// Does slow work, such as decoding a picture, on other threads, and hands its result over in a later turn of the
/// main loop:
///
///     Workers::current().run(*this, [bytes] { return decode(bytes); }, [this](Picture&& picture) { show(picture); });
///
/// The work holds copies of all that it needs: no `this`, no Ref and no service, since these belong to the game's
/// thread. It throws nothing. Results arrive in the order in which the work was given, so that a game with a held
/// clock comes out the same each time.
class Workers : public Current<Workers> {
public:
    explicit Workers(int threads = 3);
    /// Waits for the work that has begun and drops the rest.
    ~Workers();

    /// `end` takes what `work` returns. It is not called once the owner has ended.
    template <class Work, class End>
    void run(const Owner& owner, Work work, End end)
    {
        add(std::make_unique<JobOf<Work, End>>(owner.lifetime(), std::move(work), std::move(end)));
    }

    /// Hands over what is done; called once in each turn of the main loop.
    void update();
    bool isBusy() const { return !_jobs.empty(); }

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
    struct JobOf : Job {
        using Result = std::invoke_result_t<Work&>;
        static constexpr bool HAS_RESULT = !std::is_void_v<Result>;

        JobOf(const Lifetime& owner, Work&& work, End&& end)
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
    void workUntilTheEnd();

    std::deque<std::unique_ptr<Job>> _jobs; // touched by the game's thread only, which also destroys them

    std::mutex _mutex; // guards the two below
    std::deque<Job*> _waiting;
    bool _isEnding = false;

    std::condition_variable _wake;
    std::vector<std::thread> _threads;
};
