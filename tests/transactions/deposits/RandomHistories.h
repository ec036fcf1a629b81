#pragma once
#include "transactions/DocumentBook.h"
#include <random>

// Histories of one policy after the other, made up at random. POLICIES=2000 tries that many, and SEED others.
class RandomHistories : public DocumentBook {
protected:
    int Below(int n) { return int(dice() % unsigned(n)); }
    void SetDay(QDate day)
    {
        clock.reset();
        clock = std::make_unique<ClockAt>(day);
    }
    void Tell(const QString& step) { story << FormatDate(Today()) + ' ' + step; }

    // Takes a step of the story. False: the program refuses it, which leaves all as it was.
    bool Done(const QString& step, const std::function<void()>& work)
    {
        const QString refusal = RefusalOf(work);
        Tell(step + (refusal.isEmpty() ? "" : ": " + refusal));
        ++steps;
        refused += !refusal.isEmpty();
        return refusal.isEmpty();
    }
    // One that nothing speaks against.
    void Do(const QString& step, const std::function<void()>& work)
    {
        if (!Done(step, work)) Fail("refused");
    }
    // Types values into a stored record and saves it.
    std::function<void()> Putting(const Entity& entity, int key, const Values& values)
    {
        return [=, this] {
            EntityModule module(*db, entity);
            module.FormShowRecord(key);
            Fill(module, values);
            if (module.Key() != key) throw Abort{};    // Another one has opened.
            module.FormSave();
        };
    }
    std::function<void()> Deleting(const Entity& entity, int key)
    {
        return [=, this] {
            EntityModule module(*db, entity);
            module.FormShowRecord(key);
            module.FormDelete();
        };
    }

    void Expect(const QString& what, const QString& told, const QString& expected)
    {
        if (told != expected) Fail(what + "\ntold     " + told + "\nexpected " + expected);
    }
    // "7 10000, 9 8000": each deposit with the premium that its receipt tells.
    QString Receipts(const QString& table, const QString& condition)
    {
        return Stored(QString("select %1InternalNo, PremiumAmount from %1 where %2 order by 1").arg(table, condition)).join(", ");
    }

    // Each ends where it has gone wrong.
    void Play(int count, const std::function<void()>& begin, const std::function<void()>& goOn)
    {
        count = qEnvironmentVariable("POLICIES", QString::number(count)).toInt();
        int wrong = 0;
        for (int i = 0; i < count; ++i) {
            story.clear();
            fault.clear();
            begin();
            for (int step = 0; step < 10 && fault.isEmpty(); ++step) goOn();
            if (!fault.isEmpty() && ++wrong <= 5) ADD_FAILURE() << qPrintable(fault) << "\n  " << qPrintable(story.join("\n  "));
        }
        EXPECT_EQ(wrong, 0) << "policies of " << count;
        EXPECT_LT(refused, steps / 5) << "of " << steps << " steps";
    }

    bool isUnchecked = false;    // While a slip stands that the expected figures don't know.

private:
    void Fail(const QString& what)
    {
        if (fault.isEmpty() && !isUnchecked) fault = what;
    }

    std::mt19937 dice{qEnvironmentVariable("SEED", "20261226").toUInt()};
    std::unique_ptr<ClockAt> clock;
    QStringList story;
    QString fault;
    int steps = 0, refused = 0;
};
