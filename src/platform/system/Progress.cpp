/*
 * Shows nested work as one percentage. Each Progress links to the one alive before it through the
 * shared innermost pointer, so they must end in the reverse order of their making. Changes lead to
 * Tell, which walks this chain, updates status bar and window, and returns whether the work may go
 * on; At turns a false into Abort.
 */
#include "platform/system/Progress.h"
#include "platform/system/Ask.h"
#include "platform/system/Errors.h"
#include "platform/system/InScreenLanguage.h"
#include "platform/system/Signals.h"
#include <QDeadlineTimer>
#include <utility>

namespace {
constexpr int lookInterval = 50;    // The milliseconds between two looks at the Cancel button.

Progress* innermost = nullptr;
int toldPercent = -1;
bool cancelled = false;
QDeadlineTimer nextLook;
}

Progress::Progress(const QString& text, qint64 total, Kind kind) : text(text), total(total), kind(kind), outer(std::exchange(innermost, this))
{
    Tell(!outer);
}

Progress::~Progress()
{
    innermost = outer;
    if (outer) return;
    cancelled = false;
    ask->EndProgress();
    TSignalClient().Send(Signal::ShowProgress, {}, 100);
}

void Progress::At(qint64 doneSoFar)
{
    done = doneSoFar;
    if (!Tell(false)) throw Abort{};
}

void Progress::SetText(const QString& newText)
{
    text = newText;
    Tell(false);
}

void Progress::Show()
{
    if (innermost) innermost->Tell(false);
}

// False when the user has cancelled.
bool Progress::Tell(bool always)
{
    double share = 0;
    bool cancellable = true;
    QString question;
    for (const Progress* level = innermost; level; level = level->outer) {
        // From the inside out: an inner one at 5 of 10 gives 0.5, and an outer one at 2 of 4 makes
        // it (2 + 0.5) / 4, shown as 62 percent.
        if (level->total > 0) share = (double(level->done) + share) / double(level->total);
        cancellable &= level->kind == Cancellable;
        if (question.isEmpty()) question = level->questionBeforeCancel;
    }
    const int percent = int(std::clamp(share * 100, 0., 99.));
    if (always || percent != toldPercent || nextLook.hasExpired()) {
        toldPercent = percent;
        const InScreenLanguage speaking;
        const QString shown = Tr(innermost->text);
        TSignalClient().Send(Signal::ShowProgress, shown, percent);
        if (!ask->ShowProgress(shown, percent, cancellable) && !cancelled) {
            if (!question.isEmpty()) ask->EndProgress();    // The window would remember its Cancel. A new one opens if the work goes on.
            cancelled = question.isEmpty() || ask->MayLose(question);
        }
        nextLook.setRemainingTime(lookInterval);
    }
    // While any level runs ToTheEnd, a Cancel is only remembered; it takes effect at the first At
    // after that level is gone.
    return !cancelled || !cancellable;
}
