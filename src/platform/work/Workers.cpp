#include "work/Workers.h"

Workers::Workers(int threads)
{
    for (int i = 0; i < threads; ++i)
        _threads.emplace_back(&Workers::runJobs, this);
}

Workers::~Workers()
{
    {
        const std::lock_guard lock(_mutex);
        _isShuttingDown = true;
    }
    _jobAdded.notify_all();
    for (std::thread& thread : _threads)
        thread.join();
}

void Workers::add(std::unique_ptr<Job> job)
{
    if (job->owner.hasEnded())
        return;
    {
        const std::lock_guard lock(_mutex);
        _waitingJobs.push_back(job.get());
    }
    _allJobs.push_back(std::move(job));
    _jobAdded.notify_one();
}

void Workers::update()
{
    // Only the jobs that are in the list now: a job that one of the `end` functions adds waits for the next frame.
    for (size_t left = _allJobs.size(); left > 0 && _allJobs.front()->isDone; --left) {
        const std::unique_ptr<Job> job = std::move(_allJobs.front());
        _allJobs.pop_front();
        if (!job->owner.hasEnded())
            job->end();
    }
}

void Workers::runJobs()
{
    std::unique_lock lock(_mutex);
    while (true) {
        _jobAdded.wait(lock, [this] { return _isShuttingDown || !_waitingJobs.empty(); });
        if (_isShuttingDown)
            return;
        Job* job = _waitingJobs.front();
        _waitingJobs.pop_front();
        lock.unlock();
        job->work();
        job->isDone = true; // the main thread may destroy the job from now on
        lock.lock();
    }
}
