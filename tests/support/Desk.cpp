/*
 * Runs a piece of work in a forked process and reports through its exit code whether it succeeded.
 * The parent keeps the process id and either waits for the end or kills it; both reset the id, so
 * the process is collected once.
 */
#include "support/Desk.h"
#include "platform/system/Errors.h"
#include <csignal>
#include <cstdio>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

Desk::Desk(const std::function<void()>& work) : id(fork())
{
    if (id) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);    // never outlives the test
    try {
        work();
        // Leaves without running the exit handlers and static destructors copied from the test.
        _exit(0);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "A desk failed: %s\n", error.what());
    } catch (const Abort&) {
        std::fprintf(stderr, "A desk stopped\n");
    }
    _exit(1);
}

bool Desk::Finished()
{
    // Stays 1 when there is no process to wait for, which then counts as failed.
    int result = 1;
    if (id > 0) waitpid(id, &result, 0);
    id = 0;
    return result == 0;
}

void Desk::Kill()
{
    if (id > 0) kill(id, SIGKILL);
    if (id > 0) waitpid(id, nullptr, 0);
    id = 0;
}
