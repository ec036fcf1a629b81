/*
 * Chains the live watches of a thread, so that a miss marks the innermost, whose destructor hands
 * it on to the next one out.
 */
#include "plans/RateWatch.h"
#include <utility>

namespace plans {
namespace {
thread_local RateWatch* watching = nullptr;
}

RateWatch::RateWatch() : outer(std::exchange(watching, this)) {}

RateWatch::~RateWatch()
{
    watching = outer;
    if (lacks) Miss();
    if (lacksAddition) MissAddition();
}

void RateWatch::Miss()
{
    if (watching) watching->lacks = true;
}

void RateWatch::MissAddition()
{
    if (watching) watching->lacksAddition = true;
}

}
