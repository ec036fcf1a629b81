#pragma once
#include <QString>

// Long work shows how far it has come, and lets the user cancel it, by keeping one of these alive:
//
//     Progress progress("Writing the letters", letters.size());
//     for (const Letter& letter : letters) { Write(letter); progress.Step(); }
//
// The status bar follows at once. Work that lasts gets a window with a Cancel button; after Cancel the next Step or At throws Abort, so the
// work must be safe to leave there (a transaction, ReplaceFile). Both are cheap enough to call for every row.
// One that is made while another lives fills that one's current step, so a function may show its progress whoever calls it.
class Progress {
public:
    enum Kind { Cancellable, ToTheEnd };
    // Without a total the bar shows only what inner ones report.
    explicit Progress(const QString& text, qint64 total = 0, Kind kind = Cancellable);
    ~Progress();
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    void Step(qint64 steps = 1) { At(done + steps); }
    void At(qint64 doneSoFar);
    void SetText(const QString& newText);
    // Shows the work during a step that takes long and must not be left. A Cancel counts after it.
    static void Show();

    QString questionBeforeCancel;    // If there is one, a Cancel ends the work only after a Yes.

private:
    bool Tell(bool always);

    QString text;
    qint64 total, done = 0;
    Kind kind;
    Progress* outer;
};
