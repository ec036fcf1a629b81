/*
 * Plays a year and more of an agency day by day and checks that the book ends where the insurer
 * does. Twelve random policies are paid, bounced and converted in LiveADay, which changes the
 * insurer's line first and sometimes has the agent type the same. The insurer's lines are written
 * to a file at each month's end, and Import reads it on the 5th of the next month. At the end
 * Stored must show the insurer's next due and premium, and PaidTooEarly must find no payment dated
 * to a day when the due was known to be open. The story of each policy is printed with a failure.
 */
#include "clients/policies/PolicyBook.h"
#include "core/PaidPremiums.h"
#include "import/Import.h"
#include "support/Cells.h"
#include "support/DataFile.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/PremiumDeposit.h"
#include <random>

using namespace importing;

namespace {
// Clients pay, cheques come back, and policies are converted at random. The agent enters some of it, and hears of the rest by a file each month. Now
// and then he takes an old one by mistake.
class YearOfFiles : public PolicyBook {
protected:
    struct Insured {
        DataLine line;                          // as the insurer knows it
        QDate lastPaid{};                       // the due that the last payment has paid
        bool typed = false;                     // The agent has entered that payment.
        std::map<QString, QDate> unpaidOn{};    // By the months of dues, the last day on which both the book and a file had them among the unpaid.
        QStringList story{};
    };
    struct File {
        QDate day;
        QStringList lines;
        std::vector<QDate> unpaidSince{};    // of each line
    };

    bool Chance(int percent) { return int(random() % 100) < percent; }
    int KeyOf(const Insured& one)
    {
        return db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", QString(one.line.policyNo)}});
    }
    // Gives the earliest open due with its full premium, such as 2027-03-10|1200, or an empty text
    // if nothing is open.
    QString Stored(const Insured& one)
    {
        return RowsOf(*db, "select DueDate, PremiumAmount from PremiumDue join PolicyProposal using (PolicyPropInternalNo) where PremiumAmount > "
                           "AdjustAmount and PolicyNo = '" +
                               one.line.policyNo + "' order by DueDate limit 1")
            .join("");
    }

    Insured Begin(int number)
    {
        Insured one{{.policyNo = QString::number(number), .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .plan = 814}};
        one.line.modeMonths = std::array{1, 3, 6, 12}[random() % 4];
        one.line.paise = (1000 + 10 * int(random() % 50)) * 100;
        // Days stop at 28, so adding months never shortens a date and all dues keep the day of
        // commencement.
        one.line.commencement = QDate(2015 + int(random() % 8), 1 + int(random() % 12), 1 + int(random() % 28));
        one.line.fup = one.line.commencement.addMonths(one.line.modeMonths);
        while (one.line.fup < QDate(2026, 1, 1)) one.line.fup = one.line.fup.addMonths(one.line.modeMonths);
        return one;
    }

    void Note(Insured& one, const QString& text) { one.story << Today().toString("d.M.yy ") + text; }
    // Enters a new document if the key is null, else changes the one with that key. A refusal by
    // the book is no failure of the test: it goes into the story, and false tells the caller that
    // the book doesn't have the document.
    bool Type(Insured& one, const Entity& document, const QVariant& key, const Values& values)
    {
        EntityModule module(*db, document);
        const QString refusal = RefusalOf([&] {
            key.isNull() ? module.FormRefresh() : module.FormShowRecord(key);
            for (const auto& [column, value] : values) module.Set(column == "Date" ? "InsuranceTransaction" : "").Current()[column] = value;
            module.FormSave();
        });
        Note(one, document.name + (refusal.isEmpty() ? " entered" : " refused: " + refusal));
        return refusal.isEmpty();
    }

    // The premiums that count as paid on a day on which the book had known them to be unpaid.
    QStringList PaidTooEarly(const Insured& one)
    {
        QStringList wrong;
        QSqlQuery paid = db->Run("select DueDate, " + PaymentDay("due") +
                                     " from PremiumDue as due where PolicyPropInternalNo = :policy and PremiumDepositInternalNo in "
                                     "(select PremiumDepositInternalNo from PremiumDeposit where PaidWhenDue = 1)",
                                 {{"policy", KeyOf(one)}});
        while (paid.next()) {
            // If a file of 31 March still had the due of 2026-03 open, a payment that counts on 10
            // March contradicts it, while one on 1 April doesn't.
            const auto known = one.unpaidOn.find(paid.value(0).toString().left(7));
            if (known != one.unpaidOn.end() && Normal(Type::Date, paid.value(1)).toDate() <= known->second)
                wrong << known->first + " counts on " + paid.value(1).toString() + ", but was unpaid on " + known->second.toString(Qt::ISODate);
        }
        return wrong;
    }

    void LiveADay(Insured& one)
    {
        DataLine& line = one.line;
        if (line.fup <= Today().addDays(10) && Chance(4)) {
            // The inner exchange stores the new date and hands back the old one: a quarterly due
            // of 10 February becomes lastPaid, and 10 May is next.
            one.lastPaid = std::exchange(line.fup, line.fup.addMonths(line.modeMonths));
            Note(one, "paid until " + line.fup.toString("M.yy"));
            // A refused entry leaves typed false, so that a later return of this cheque isn't
            // typed either and comes by file.
            one.typed = Chance(50) && Type(one, PremiumDeposit(), {}, {{"Date", Today()}, {"PolicyPropInternalNo", KeyOf(one)}});
        } else if (one.lastPaid.isValid() && Chance(2)) {
            // Emptying lastPaid lets a payment bounce once at most. Until the next payment there
            // is nothing to return.
            line.fup = std::exchange(one.lastPaid, QDate());
            Note(one, "cheque returned, unpaid since " + line.fup.toString("M.yy"));
            const QVariant deposit = db->Value("select max(PremiumDepositInternalNo) from PremiumDeposit where BounceDate is null and "
                                               "PolicyPropInternalNo = :policy",
                                               {{"policy", KeyOf(one)}});
            if (one.typed && !deposit.isNull() && Chance(60)) Type(one, PremiumDeposit(), deposit, {{"IsReturned", true}, {"BounceDate", Today()}});
        } else if (Chance(1) && Chance(30)) {
            // A cheque from before the conversion may no longer bounce, since going back would
            // need the former premium, which the line has lost.
            one.lastPaid = {};
            line.paise += 200'00;
            line.sumAssured += 10'000;
            Note(one, "converted to " + QString::number(line.paise / 100));
            if (Chance(60))
                Type(one, Conversion(), {}, {{"PolicyPropInternalNo", KeyOf(one)}, {"SumAssured", line.sumAssured}, {"Premium", line.paise / 100}});
        }
    }

    void Import(const File& file, std::vector<Insured>& book, bool isOld)
    {
        // An old file would take dates back, which the agent declines. If SaveImport gives up with
        // Abort, the day simply goes on.
        answers.yes = !isOld;    // to going back to its dates
        const WorkBook read = Analyse(file.lines, Layout::BuiltIn(), {.savedOn = file.day});
        EXPECT_EQ(read.errors, QStringList());
        try {
            SaveImport(read);
        } catch (const Abort&) {
        }
        answers.yes = true;
        for (size_t i = 0; i < book.size() && !isOld; ++i) {
            if (book[i].line.modeMonths == 1) continue;    // Employers pay later than they deduct.
            // A due counts as known to be unpaid if it is open in the book after the import and
            // the file, too, has it unpaid, from its own next due up to its day. Files come in
            // order, so a later day replaces an earlier one.
            QSqlQuery open = db->Run("select DueDate from PremiumDue where PolicyPropInternalNo = :policy and PremiumAmount > AdjustAmount "
                                     "and DueDate between :since and :day",
                                     {{"policy", KeyOf(book[i])}, {"since", file.unpaidSince[i]}, {"day", file.day}});
            while (open.next()) book[i].unpaidOn[open.value(0).toString().left(7)] = file.day;
        }
        for (Insured& one : book) Note(one, (isOld ? "old file of " : "file of ") + file.day.toString("d.M.yy") + ": " + Stored(one));
    }

    std::mt19937 random;
};
}
BOTH_ENGINES(YearOfFiles);

TEST_P(YearOfFiles, EndsWithWhatTheInsurerKnows)
{
    if (GetParam() != Engine::BuiltIn) GTEST_SKIP() << "the rules are the same";
    RaiseKeyCounters(*db);
    const int first = std::max(1, qEnvironmentVariableIntValue("SEED")), years = std::max(1, qEnvironmentVariableIntValue("YEARS"));
    for (int seed = first; seed < first + years; ++seed) {
        random.seed(unsigned(seed));
        std::vector<Insured> book;
        // All years of a run share one database, so the numbers must differ between seeds: seed 1
        // has 100 to 111, seed 2 has 200 to 211.
        for (int i = 0; i < 12; ++i) book.push_back(Begin(seed * 100 + i));
        std::vector<File> files;
        // Nothing happens from February 2027 on, while files are still read until 5 May.
        const QDate begin(2026, 1, 10), quiet(2027, 2, 1), end(2027, 6, 1);    // By the end the files know all.
        for (QDate day = begin; day < end; day = day.addDays(1)) {
            const ClockAt now{day};
            if (day > begin && day < quiet)
                for (Insured& one : book) LiveADay(one);
            if (day == begin || day.day() == day.daysInMonth()) {
                files.push_back({day, {}});
                for (const Insured& one : book) {
                    files.back().lines << one.line.Text();
                    // Import finds these dates by the position of the policy in the book, so the
                    // order of the book may not change.
                    files.back().unpaidSince.push_back(one.line.fup);
                }
            }
            // The file is some days old by then: what the agent typed from the 1st to the 5th is
            // missing in it and must survive.
            if (day == begin || day.day() == 5) Import(files.back(), book, false);
            // With five files or more the index lies at least at 1 and at most one before the
            // newest, so an old file is never the current one.
            if (day.day() == 20 && files.size() > 4 && Chance(25)) Import(files[files.size() - 2 - random() % 3], book, true);
        }
        for (const Insured& one : book) {
            EXPECT_EQ(PaidTooEarly(one), QStringList()) << "SEED=" << seed << '\n' << one.story.join('\n').toStdString();
            // Only month and premium are compared: removing three characters turns 2027-03-10|1200
            // into 2027-03|1200.
            EXPECT_EQ(Stored(one).remove(7, 3), one.line.fup.toString("yyyy-MM|") + QString::number(one.line.paise / 100))
                << "SEED=" << seed << ", every " << one.line.modeMonths << " months\n"
                << one.story.join('\n').toStdString();
        }
    }
}
