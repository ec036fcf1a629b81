/*
 * Takes the place of the current `ask` while it lives, and puts the former one back at its end.
 * Answers to yes-or-no questions are kept by the text of the question: when the typing is entered
 * anew, a kept answer is given without asking, and messages and lists are swallowed. Texts,
 * folders, file names, objections and progress go through to the user in either case, and nothing
 * of them is kept.
 */
#pragma once
#include "platform/system/Ask.h"
#include <QHash>
#include <utility>

// Stands between the rules and the user, and notes what he answers. While his typing is entered anew, rules get the same answers again, and
// he is told nothing twice.
class AskedBefore : public Ask {
public:
    using Answers = QHash<QString, bool>;
    // Objects of this class must end in the reverse order of their making, as each puts back what
    // it found. The caller owns `answers`, which must outlive this object.
    AskedBefore(Answers& answers, bool isAnew) : answers(answers), isAnew(isAnew), user(std::exchange(ask, this)) {}
    ~AskedBefore() override { ask = user; }

    void Say(const QString& message, Kind kind) override
    {
        if (!isAnew) user->Say(message, kind);
    }
    void Show(const QString& title, const QStringList& lines) override
    {
        if (!isAnew) user->Show(title, lines);
    }
    bool Yes(const QString& question) override { return Answer(question, &Ask::Yes); }
    bool MayLose(const QString& question) override { return Answer(question, &Ask::MayLose); }
    bool YesOrNo(const QString& question, bool loses) override
    {
        if (!isAnew || !answers.contains(question)) answers[question] = user->YesOrNo(question, loses);
        return answers[question];
    }
    bool GoesOn(const QString& request) override { return Answer(request, &Ask::GoesOn); }
    QString Text(const QString& title, const QString& prompt, const QString& start) override { return user->Text(title, prompt, start); }
    QString Folder(const QString& title, const QString& start) override { return user->Folder(title, start); }
    QString FileName(const QString& title, const QString& start, const QString& kinds, Purpose purpose) override
    {
        return user->FileName(title, start, kinds, purpose);
    }
    bool PassesOver(const std::vector<Objection>& objections) override { return user->PassesOver(objections); }
    bool ShowProgress(const QString& text, int percent, bool cancellable) override { return user->ShowProgress(text, percent, cancellable); }
    void EndProgress() override { user->EndProgress(); }

private:
    bool Answer(const QString& question, bool (Ask::*kind)(const QString&))
    {
        // The text alone is the key, so Yes and MayLose with the same words share one answer.
        if (!isAnew || !answers.contains(question)) answers[question] = (user->*kind)(question);
        return answers[question];
    }

    Answers& answers;
    const bool isAnew;
    Ask* const user;
};
