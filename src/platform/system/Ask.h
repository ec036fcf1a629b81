#pragma once
#include <QStringList>
#include <vector>

// Messages and questions of rules that know no screen. The programs show boxes; tests answer.
struct Ask {
    enum Kind { Information, Warning, Error };
    virtual ~Ask() = default;
    virtual void Say(const QString& message, Kind kind = Information) = 0;
    virtual bool Yes(const QString& question) = 0;
    // As Yes, where that destroys, overwrites or discards something: the question names it, and Enter answers No.
    virtual bool MayLose(const QString& question) { return Yes(question); }
    // As the two before, where No does something as well. Closing the window is neither answer: it ends the step with an Abort.
    virtual bool YesOrNo(const QString& question, bool loses = false) { return loses ? MayLose(question) : Yes(question); }
    // A request with OK and Cancel.
    virtual bool GoesOn(const QString& request) { return Yes(request); }
    // The text typed, or a null text when cancelled.
    virtual QString Text(const QString& title, const QString& prompt, const QString& start) = 0;
    // The folder chosen, or a null text when cancelled.
    virtual QString Folder(const QString& title, const QString& start) { return Text(title, title, start); }
    // The file chosen, or an empty text. `kinds` is a filter of the file dialog.
    enum Purpose { ToRead, ToWrite };
    virtual QString FileName(const QString& title, const QString& start, const QString& /*kinds*/, Purpose) { return Text(title, title, start); }
    // A longer text to read, such as the steps of a calculation.
    virtual void Show(const QString& title, const QStringList& lines);
    // What speaks against a save, in brief and in full. True: the user saves all the same.
    struct Objection {
        QString brief, full;
    };
    virtual bool PassesOver(const std::vector<Objection>& objections);
    // Only Progress calls these two. False: the user has cancelled the work.
    virtual bool ShowProgress(const QString& /*text*/, int /*percent*/, bool /*cancellable*/) { return true; }
    virtual void EndProgress() {}
};

// Never null: until a program or a test puts its own here, messages go to the log and questions are answered No.
extern Ask* ask;
