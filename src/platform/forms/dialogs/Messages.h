/*
 * Declares the message boxes behind the Ask interface, so that callers can ask and report without
 * knowing of windows. MessageBoxes keeps a timer and a progress window from call to call, while
 * BusyCursor binds its effect to a scope.
 */
#pragma once
#include "platform/system/Ask.h"
#include "platform/system/Try.h"
#include <QElapsedTimer>
#include <QPointer>
class ProgressWindow;

// The program's messages and questions. Main functions put one into `ask`.
class MessageBoxes : public Ask {
public:
    void Say(const QString& message, Kind kind = Information) override;
    bool Yes(const QString& question) override;
    bool MayLose(const QString& question) override;
    bool YesOrNo(const QString& question, bool loses) override;
    bool GoesOn(const QString& request) override;
    QString Text(const QString& title, const QString& prompt, const QString& start) override;
    QString Folder(const QString& title, const QString& start) override;
    QString FileName(const QString& title, const QString& start, const QString& kinds, Purpose purpose) override;
    void Show(const QString& title, const QStringList& lines) override;
    bool PassesOver(const std::vector<Objection>& objections) override;
    bool ShowProgress(const QString& text, int percent, bool cancellable) override;
    void EndProgress() override;

private:
    // Invalid until started; elapsed() means nothing before that.
    QElapsedTimer working;
    // Turns null by itself when the window is destroyed. A ProgressWindow once cancelled stays so,
    // thus new work needs a new window.
    QPointer<ProgressWindow> progress;
};

// The busy cursor for as long as the result lives; they nest.
class BusyCursor {
public:
    BusyCursor();
    ~BusyCursor();
    // A copy would run the destructor twice for one constructor and upset the nesting.
    BusyCursor(const BusyCursor&) = delete;
    BusyCursor& operator=(const BusyCursor&) = delete;
};
