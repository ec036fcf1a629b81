#pragma once
#include <functional>
#include <sys/types.h>

// Another program at work beside the test: a process of its own that ends with what it was given to do. Close the test's
// databases before it starts.
class Desk {
public:
    explicit Desk(const std::function<void()>& work);
    ~Desk() { Kill(); }
    Desk(const Desk&) = delete;
    bool Finished();    // waits for it; false when it failed or was killed
    void Kill();

private:
    pid_t id;
};
