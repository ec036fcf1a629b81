/*
 * Lets made-up policies live in two places at once, in a plain model in memory and in the ledger's
 * database. Draw and Live change the model and note in a Round what has to be written, and Save
 * stores the round. Expected and Stored then put both sides into the same wording, so that they
 * can be compared as text. A round has to be saved before Stored is read, or the two are bound to
 * differ. What dialogs and ledger would refuse is kept out by checks on the model, mainly IsHeld,
 * IsBound and IsRepaidLater.
 */
#pragma once
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "ledger/PlainAccount.h"
#include "ledger/Removal.h"
#include "ledger/TermsHeld.h"
#include <random>

// Policies with documents at random, as the screens allow them: dated today, back and ahead, entered in any order, corrected and deleted in the
// middle. POLICIES=100000 tries that many, and SEED others.
class RandomBook : public LedgerTest {
protected:
    using Paper = plain::Paper;
    // Adds to the model's policy what the database side needs. Functions that take a plain::Policy
    // see neither the key nor the slipped date.
    struct Policy : plain::Policy {
        int key = 0;
        QDate slippedFrom{};    // The commencement date, while a wrong one stands in its place.
    };
    // What all policies get in one save, and what is deleted after it.
    struct Round {
        QDate day;
        // Papers of all kinds draw from this one series in the order of entry, so a higher key
        // means entered later. IsHeld and IsRepaidLater compare keys on this ground.
        int nextKey = 0;
        std::map<QString, std::vector<Values>> added;
        // By table, then by key, the new values of the columns. A second change of the same row in
        // one round replaces the first.
        std::map<QString, std::map<int, Values>> changed;
        std::map<QString, QVariantList> deleted;
    };

    // Gives 0 to n - 1, so n must not be 0. Each call moves the dice on: one more or one fewer
    // changes everything that is drawn after it from the same SEED.
    int Below(int n) { return int(dice() % unsigned(n)); }
    char AnyMode() { return "YHQM"[Below(4)]; }
    // Half of the days are the round's own. The others lie between 750 days before it and 749
    // after.
    QDate AnyDay(const Round& round) { return Below(2) ? round.day : round.day.addDays(Below(1'500) - 750); }

    Policy Draw(Round& round)
    {
        Policy policy;
        policy.key = round.nextKey++;
        policy.begun = QDate(2010 + Below(13), 1 + Below(12), 1 + Below(28));
        // One in ten begins on the 31st of January, March, May or July, which all have that day,
        // so that later dues must cope with shorter months.
        if (!Below(10)) policy.begun = QDate(policy.begun.year(), 1 + 2 * Below(4), 31);
        plain::Terms& terms = policy.terms;
        terms = {.mode = Below(20) ? AnyMode() : 'P', .term = 5 + Below(15), .premium = 1'000 + Below(100)};
        // At most 5 paying years stand against a term of at least 5, so premiums don't outlast the
        // policy.
        terms.years = terms.mode == 'P' ? 1 : 2 + Below(4);
        // The first unpaid premium may be any due or the step after the last. Half-yearly for 3
        // years makes 36 / 6 = 6 premiums and 0 to 6 steps, where 6 means that all are paid.
        if (terms.mode != 'P') policy.firstUnpaid = policy.begun.addMonths(terms.Months() * Below(terms.years * 12 / terms.Months() + 1));
        if (terms.mode != 'P' && !Below(4)) {
            terms.later = 2'000 + Below(100);
            // This has to be an anniversary, since Recommence carries it over by whole years. The
            // latest choice is the end of the paying years, when none is due unless a conversion
            // adds some.
            terms.laterFrom = policy.begun.addYears(1 + Below(terms.years));
        }
        // Each has a holder of its own: a death claim ends what he had to pay on all his policies.
        const int holder = 1'000'000 + policy.key;
        round.added["Member"].push_back(
            WithRequired("Member", {{"MemberInternalNo", holder},
                                    {"Name", "Asha"},
                                    {"PrintName", "Asha"},
                                    {"BirthDate", D("1.1.1980")},
                                    {"FamilyInternalNo", db->Value("select FamilyInternalNo from Member where MemberInternalNo = 1")}}));
        Enter(round, "PolicyProposal", "POL", policy.key, policy.begun,
              {{"PolicyNo", QString::number(policy.key)},
               {"HolderInternalNo", holder},
               {"ProposerInternalNo", proposer},
               {"PlanInternalNo", 14},
               {"Term", terms.term},
               {"PremiumPayiTerm", terms.years},
               {"Mode", QString(terms.mode)},
               {"Premium", terms.premium},
               {"Premium2", terms.later ? QVariant(terms.later) : QVariant()},
               {"Premium2DOC", terms.laterFrom},
               {"LastUnPaidPremium", policy.firstUnpaid}});
        round.added["PolicyProposalRider"].push_back(WithRequired("PolicyProposalRider", {{"PolicyPropInternalNo", policy.key},
                                                                                          {"PolicyProposalRiderInternalNo", policy.key},
                                                                                          {"RiderInternalNo", 2},
                                                                                          {"HolderInternalNo", holder},
                                                                                          {"Term", HasWaiver(policy) ? terms.years : 0}}));
        return policy;
    }

    static void Enter(Round& round, const QString& table, const QString& type, int key, QDate date, Values values)
    {
        // A paper and its document share one number. Only the first key column is filled here, so
        // detail numbers have to come with the values.
        values.emplace_back(Schema::Get().Find(table)->Keys()[0]->name, key);
        round.added["InsuranceTransaction"].push_back({{"TransactionInternalNo", key}, {"Date", date}, {"No", QString::number(key)}, {"Type", type}});
        round.added[table].push_back(WithRequired(table, values));
    }

    void PayPremiums(Round& round, Policy& policy)
    {
        // A day ahead is cut back to the round's own. Two in three pay 1 to 4 instalments and the
        // others up to 30, more than a yearly policy has, so that deposits with something left
        // over occur too.
        Paper paper{
            .kind = Paper::Deposit, .key = round.nextKey++, .date = std::min(round.day, AnyDay(round)), .instalments = 1 + Below(Below(3) ? 4 : 30)};
        Enter(round, "PremiumDeposit", "PDP", paper.key, paper.date,
              {{"PremiumDepositDetailInternalNo", paper.key}, {"PolicyPropInternalNo", policy.key}, {"NoOfInstallment", paper.instalments}});
        policy.papers.push_back(paper);
    }

    // On one of the days that the dialog accepts: see the rules of conversions.
    void Convert(Round& round, Policy& policy)
    {
        plain::Account account = Reckon(policy);
        const plain::Terms now = account.Now();
        // A single premium leaves nothing to convert, whether it holds now or comes with the
        // latest conversion.
        if (now.mode == 'P' || account.latest.mode == 'P') return;
        Paper paper{.kind = Paper::Conversion};
        // 0 to 2 draw a mode, 2 to 4 paying years, 3 also a term and 4 also a premium. A new mode
        // brings its own premium. A mode that holds already is dropped, and with 0 or 1 this
        // leaves a conversion that changes nothing.
        const int what = Below(5);
        if (what < 3) paper.mode = Below(8) ? AnyMode() : 'P';
        if (paper.mode == account.latest.mode) paper.mode = 0;
        if (what >= 2) paper.years = 1 + Below(6);
        if (what == 3) paper.term = paper.years + Below(10);
        if (paper.mode || what == 4) paper.premium = paper.mode == 'P' ? 20'000 : 3'000 + Below(100);
        const int step = paper.mode ? plain::Terms{.mode = paper.mode}.Months() : now.Months();
        const QDate unpaid = account.Unpaid().isValid() ? account.Unpaid() : policy.begun.addYears(now.years);
        // From one present step before the first unpaid due to one new step later, or to that due
        // if it is later. With 15.6.2024 unpaid in quarterly mode, a change to half-yearly gives
        // 15.3.2024 to 15.9.2024, and one to monthly 15.3.2024 to 15.6.2024.
        const QDate from = unpaid.addMonths(-now.Months()), to = std::max(from.addMonths(step), unpaid);
        QDate latest;
        for (const Paper& other : policy.papers)
            if (other.kind == Paper::Conversion) latest = other.date;
        std::vector<QDate> days;
        for (QDate day = policy.begun; day <= to; day = policy.begun.addMonths(step * int(days.size() + 1))) days.push_back(day);
        // A conversion may share the day of the latest one but not precede it. Without any, latest
        // is an invalid date, which sorts before the others and so removes nothing.
        std::erase_if(days, [&](QDate day) { return day < from || day < latest; });
        if (days.empty()) return;
        paper.date = days[size_t(Below(int(days.size())))];
        paper.key = round.nextKey++;
        Enter(round, "Conversion", "CON", paper.key, paper.date,
              Or({{"PolicyPropInternalNo", policy.key}, {"ApplicableFrom", paper.date}}, Changes(paper)));
        policy.papers.push_back(paper);
    }
    static Values Changes(const Paper& paper)
    {
        // In the model 0 means unchanged, which the database has as null.
        const auto given = [](int value) { return value ? QVariant(value) : QVariant(); };
        return {{"Mode", paper.mode ? QVariant(QString(paper.mode)) : QVariant()},
                {"Term", given(paper.term)},
                {"PremiumPayingTerm", given(paper.years)},
                {"Premium", given(paper.premium)}};
    }

    // As the dialog has it, or on a day of the insurer's paper.
    QDate FirstInterest(const Policy& policy, const Paper& paper)
    {
        // Drawn before the choice, so that the dice move equally far whichever day is taken.
        const QDate day = paper.date.addMonths(1 + Below(6));
        return Below(3) ? plain::FirstInterest(policy.papers, policy.begun, paper) : day;
    }

    void Lend(Round& round, Policy& policy)
    {
        // The counter moves on only when the loan is accepted, so a refused one leaves no gap in
        // the numbers. The key is needed before that, to tell papers of one day apart.
        Paper paper{.kind = Paper::Loan, .key = round.nextKey, .date = AnyDay(round), .amount = 1'000 * (1 + Below(50))};
        if (IsRepaidLater(policy, paper)) return;
        ++round.nextKey;
        paper.firstInterest = FirstInterest(policy, paper);
        Enter(round, "Loan", "PLN", paper.key, paper.date,
              {{"PolicyPropInternalNo", policy.key},
               {"Amount", paper.amount},
               {"FirstUnpaidLoanInstallmentDate", paper.firstInterest},
               {"ToDate", policy.begun}});
        policy.papers.push_back(paper);
    }
    // As long as the policy runs, on the terms that hold now.
    static QDate EndOfLoans(const Policy& policy) { return policy.begun.addYears(Reckon(policy).Now().term); }

    // Whoever repays a part of a loan has reckoned with all that came before.
    static bool IsRepaidLater(const Policy& policy, const Paper& paper)
    {
        return std::ranges::any_of(policy.papers, [&](const Paper& other) {
            // Pairs compare by date and then by key, so a repayment of the same day counts as
            // later only if it was entered later. One of interest alone has no amount and doesn't
            // count.
            return other.kind == Paper::Repayment && other.amount && std::pair(other.date, other.key) > std::pair(paper.date, paper.key);
        });
    }

    // The first dues, up to two months ahead, and perhaps some of the loan.
    void Repay(Round& round, Policy& policy)
    {
        Paper paper{.kind = Paper::Repayment, .key = round.nextKey, .date = AnyDay(round)};
        const int owed = Owed(policy, paper.date.addDays(1));
        if (!owed || IsRepaidLater(policy, paper)) return;
        ++round.nextKey;
        // Tried on a copy: PayInterest finds the dues that the new paper would cover, and those
        // more than two months ahead are cut off. The instalments become the number that is left,
        // so 2 drawn with one due in reach turn into 1.
        plain::Policy paid = policy;
        paper.instalments = Below(3);
        paid.papers.push_back(paper);
        PayInterest(paid, EndOfLoans(policy));
        paper.interest = paid.papers.back().interest;
        std::erase_if(paper.interest, [&](QDate due) { return due > paper.date.addMonths(2); });
        paper.instalments = int(paper.interest.size());
        // Without interest the paper has to repay some of the loan, or it would be empty. With
        // interest, half of them do so as well. One in three of these repays all that is owed.
        if (paper.interest.empty() || !Below(2)) paper.amount = Below(3) ? 1 + Below(owed) : owed;
        paper.firstInterest = FirstInterest(policy, paper);
        Enter(round, "InterestPayment", "PLD", paper.key, paper.date,
              {{"InterestPaymentDetailInternalNo", paper.key},
               {"PolicyPropInternalNo", policy.key},
               {"NoOfInstallment", paper.instalments},
               {"Principal", paper.amount},
               {"FirstUnpaidLoanInstallmentDate", paper.firstInterest}});
        policy.papers.push_back(paper);
    }

    void ClaimOn(Round& round, Policy& policy)
    {
        static constexpr std::array types{"SB", "SU", "DT", "AD", "MA"};
        Paper paper{.kind = Paper::Claim, .key = round.nextKey++, .date = AnyDay(round), .claim = types[size_t(Below(5))]};
        Enter(round, "Maturity", "CLA", paper.key, paper.date, {{"PolicyPropInternalNo", policy.key}, {"MaturityType", paper.claim}});
        policy.papers.push_back(paper);
    }

    static std::vector<Paper> After(const Policy& policy, size_t at) { return {policy.papers.begin() + qsizetype(at) + 1, policy.papers.end()}; }

    // Later papers were reckoned from it: premiums paid on the terms of a conversion or in the years it added, or in another mode than those of a
    // deposit, and what was repaid of a loan. No save may change it any more.
    static bool IsHeld(const Policy& policy, size_t at)
    {
        const Paper& paper = policy.papers[at];
        if (paper.kind == Paper::Conversion) {
            int years = policy.terms.years;    // Without the conversion, premiums end with them.
            for (size_t before = 0; before < at; ++before)
                if (policy.papers[before].years) years = policy.papers[before].years;
            // New modes and premiums bind from the conversion's date, added years only from where
            // premiums would have ended. With 3 years from 1.4.2015, a conversion to 5 is held by
            // premiums from 1.4.2018 on.
            const QDate first = paper.mode || paper.premium ? paper.date : policy.begun.addYears(years);
            return std::ranges::any_of(Reckon(policy).premiums, [&](const plain::Premium& p) {
                // A payer above the key is a deposit entered after the conversion. Earlier
                // deposits did not rest on it.
                return (paper.mode || paper.premium || paper.years) && p.paidBy > paper.key && (p.due >= first || plain::IsOneMonth(p.due, first));
            });
        }
        if (paper.kind == Paper::Deposit) {
            const std::vector<Paper> later = After(policy, at);
            // Both have to follow in this order, first a change of mode and then a deposit that
            // was not returned. A deposit before the change holds nothing.
            const auto changed = std::ranges::find_if(later, &Paper::mode);
            return std::any_of(changed, later.end(), [](const Paper& p) { return p.kind == Paper::Deposit && !p.isReturned; });
        }
        return paper.amount && IsRepaidLater(policy, paper);
    }
    // Depends on the key alone, so it stays the same for the policy's whole life. Keys that 3
    // divides have none: 9 has no waiver, 10 and 11 have one.
    static bool HasWaiver(const Policy& policy) { return policy.key % 3; }
    // Besides, the dialogs change only the latest conversion, and no loan once interest on it was paid. While a rider waives the premiums before a
    // conversion, later deposits pay those on its terms.
    static bool IsBound(const Policy& policy, size_t at)
    {
        const Paper& paper = policy.papers[at];
        const std::vector<Paper> later = After(policy, at);
        if (paper.kind == Paper::Conversion && HasWaiver(policy) && std::ranges::count(later, Paper::Deposit, &Paper::kind)) return true;
        // Interest due on or after the loan's first interest day counts as paid on this loan,
        // whichever paper paid it.
        const auto isOnIt = [&](QDate interest) { return paper.kind == Paper::Loan && interest >= paper.firstInterest; };
        return IsHeld(policy, at) || (paper.kind == Paper::Conversion && std::ranges::count(later, Paper::Conversion, &Paper::kind)) ||
               std::ranges::any_of(policy.papers, [&](const Paper& p) { return std::ranges::any_of(p.interest, isOnIt); });
    }

    static QString TableOf(const Paper& paper)
    {
        static const std::map<Paper::Kind, QString> tables{{Paper::Deposit, "PremiumDeposit"},
                                                           {Paper::Conversion, "Conversion"},
                                                           {Paper::Loan, "Loan"},
                                                           {Paper::Repayment, "InterestPayment"},
                                                           {Paper::Claim, "Maturity"}};
        // at() throws for a kind without a table, so a new kind of paper has to be entered above.
        return tables.at(paper.kind);
    }

    // The premiums of all policies that the proposer has paid in his life.
    QStringList PaidBefore(QDate death)
    {
        QStringList paid;
        // The inner join leaves out dues that no document has paid. A deposit dated on the day of
        // death still counts.
        QSqlQuery row = db->Run("select PolicyPropInternalNo, DueDate, PremiumDepositInternalNo from PremiumDue join InsuranceTransaction "
                                "on TransactionInternalNo = PremiumDepositInternalNo where Date <= :death order by 1, 2",
                                {{"death", death}});
        while (row.next()) paid << row.value(0).toString() + ' ' + row.value(1).toString() + ' ' + row.value(2).toString();
        return paid;
    }

    // "7 conversion 1.3.2024": the first paper that could be deleted although others rest on it.
    QString WronglyFree(const Policy& policy)
    {
        for (size_t at = 0; at < policy.papers.size(); ++at) {
            const Paper& paper = policy.papers[at];
            if (paper.isReturned || !IsHeld(policy, at)) continue;    // A returned cheque has paid nothing.
            Round attempt;
            attempt.deleted[TableOf(paper)] << paper.key;
            // "done" means that nothing was refused. The paper is then really gone from the
            // database while the model still has it, so the two can't be compared any more for
            // this policy.
            if (Refused([&] { Save(attempt); }) == "done") return QString::number(paper.key) + ' ' + TableOf(paper) + ' ' + ::Shown(paper.date);
        }
        return {};
    }

    // A slip in the commencement date, and the way back. Premiums keep to their days as near as they can.
    void Recommence(Round& round, Policy& policy)
    {
        if (policy.terms.mode == 'P' || std::ranges::count(policy.papers, Paper::Conversion, &Paper::kind)) return;
        const QDate slip = policy.begun.addYears(-Below(15)).addMonths(Below(12) - 6).addDays(Below(40) - 20);
        // Halfway between two of the new days, a premium or the interest on a loan is as near to both.
        const int months = policy.terms.Months();
        // With half-yearly steps a day is at most some 91 days from the nearest new one, and more
        // than 15 * 6 - 4 = 86 counts as halfway. There, model and ledger could choose different
        // neighbours. Loans are tested with 6 whatever the mode is.
        const auto isHalfway = [&](int step) { return std::abs(plain::Nearest(policy.begun, slip, step).daysTo(policy.begun)) > 15 * step - 4; };
        // The way back passes in either case, since it returns to the kept date and makes no use
        // of the slip.
        if ((isHalfway(months) || isHalfway(6)) && !policy.slippedFrom.isValid()) return;
        const QDate before = policy.begun;
        // One call serves both ways. A kept date is taken out and restored; without one, the
        // present date is kept and the slip takes its place. So each call that gets here undoes
        // the one before or begins a new slip.
        const QDate right = std::exchange(policy.slippedFrom, policy.slippedFrom.isValid() ? QDate() : policy.begun);
        policy.begun = right.isValid() ? right : slip;
        // Only the date is written. The model moves the unpaid premium, the later premium and the
        // interest by itself below, and the ledger has to reach the same from the date alone.
        round.changed["InsuranceTransaction"][policy.key] = {{"Date", policy.begun}};
        if (policy.firstUnpaid.isValid()) policy.firstUnpaid = plain::Nearest(policy.firstUnpaid, policy.begun, months);
        // Keeps its anniversary: a change in 2017 on a policy of 2015 comes two years after the
        // new beginning too.
        if (QDate& day = policy.terms.laterFrom; day.isValid()) day = policy.begun.addYears(day.year() - before.year());
        plain::MoveInterest(policy, before);
    }

    void Correct(Round& round, Policy& policy)
    {
        if (policy.papers.empty()) return;
        const size_t at = size_t(Below(int(policy.papers.size())));
        Paper& paper = policy.papers[at];
        if (IsBound(policy, at)) return;
        if (!Below(3)) {
            // The key has to be noted before the erasure, since paper refers to the element that
            // goes.
            round.deleted[TableOf(paper)] << paper.key;
            policy.papers.erase(policy.papers.begin() + qsizetype(at));
        } else if (paper.kind == Paper::Deposit && Below(2)) {
            // A returned deposit stays in the list with its mark, as a later round may make it
            // good again. Both branches for deposits come before the one that moves dates, so a
            // deposit keeps its day.
            paper.isReturned = !paper.isReturned;
            round.changed["PremiumDeposit"][paper.key] = {{"BounceDate", paper.isReturned ? QVariant(round.day) : QVariant()}};
        } else if (paper.kind == Paper::Deposit) {
            paper.instalments = 1 + Below(5);
            round.changed["PremiumDeposit"][paper.key] = {{"NoOfInstallment", paper.instalments}};
        } else if (paper.kind == Paper::Conversion && paper.premium) {
            // 4000 to 4099 lies apart from what Convert draws, 3000 to 3099 or 20000, so the
            // correction is a real change.
            paper.premium = 4'000 + Below(100);
            round.changed["Conversion"][paper.key] = {{"Premium", paper.premium}};
        } else if (paper.kind != Paper::Conversion && Below(2)) {
            Paper moved = paper;
            moved.date = AnyDay(round);
            if (paper.amount && IsRepaidLater(policy, moved)) return;
            if (paper.kind == Paper::Repayment && !Owed(policy, moved.date)) return;    // There was no loan yet.
            // The model is changed first, because only the whole list shows whether the repayments
            // still fit. If they don't, the old paper returns before the round has noted anything.
            const Paper before = std::exchange(paper, moved);
            if (Owed(policy, QDate(9999, 1, 1)) < 0) {    // More would be repaid than is owed on that day.
                paper = before;
                return;
            }
            round.changed["InsuranceTransaction"][paper.key] = {{"Date", paper.date}};
        } else if (paper.kind == Paper::Claim) {
            paper.claim = paper.claim == "SU" ? "SB" : "SU";
            round.changed["Maturity"][paper.key] = {{"MaturityType", paper.claim}};
        }
    }

    void Save(Round& round)
    {
        std::vector<std::unique_ptr<RecordSet>> sets;
        std::vector<RecordSet*> all;
        // The sets are held by pointer, so that the references returned here and the entries in
        // all stay valid while the vector grows.
        const auto open = [&](const QString& table, const QString& condition, const Values& values = {}) -> RecordSet& {
            sets.push_back(std::make_unique<RecordSet>(*db, "select * from " + table + " where " + condition, table));
            sets.back()->Open(values);
            all.push_back(sets.back().get());
            return *sets.back();
        };
        for (const auto& [table, rows] : round.added) {
            RecordSet& set = open(table, "1 = 0");
            set.writesUntouched = true;
            for (const Values& row : rows) set.Add(row);
        }
        for (const auto& [table, rows] : round.changed) {
            const QString key = Schema::Get().Find(table)->Keys()[0]->name;
            QVariantList keys;
            for (const auto& row : rows) keys << row.first;
            // These rows are read before anything of this round is written, so a paper entered in
            // the same round would not be found. Live therefore either enters or corrects, not
            // both.
            for (const Row& row : open(table, key + " in (:keys)", {{"keys", keys}}).Rows())
                for (const auto& [column, value] : rows.at(row.Int(key))) row[column] = value;
        }
        // Documents go to the front, because the papers refer to them by number. The others keep
        // their order by name, which among added rows puts Member before PolicyProposal and that
        // before its riders.
        std::ranges::stable_partition(all, [](const RecordSet* set) { return set->Table() == "InsuranceTransaction"; });
        db->ApplyUpdatesInTransaction(all);
        // Deletions have a transaction of their own. If one is refused, what was added and changed
        // above has been saved already.
        db->Transaction([&] {
            ledger::Removal removal(*db);
            for (const auto& [table, keys] : round.deleted)
                if (table != "Loan") removal.Take(table, Schema::Get().Find(table)->Keys()[0]->name, keys);
            removal.Finish();
            // The brackets add an empty entry when no loan is to go, so the round can't be const.
            for (const QVariant& loan : round.deleted["Loan"]) ledger::spdLoan(*db, loan);
        });
    }

    // What happens to a policy until the next save.
    void Live(Round& round, Policy& policy)
    {
        // Of 15 chances, 4 pay premiums, 3 convert and 4 correct; lending, repaying and
        // recommencing have one each. The last one makes a claim once in three times.
        const int what = Below(15);
        if (what < 4)
            PayPremiums(round, policy);
        else if (what < 7)
            Convert(round, policy);
        else if (what < 11)
            Correct(round, policy);
        else if (what < 12)
            Lend(round, policy);
        else if (what < 13)
            Repay(round, policy);
        else if (what < 14)
            Recommence(round, policy);
        else if (!Below(3))
            ClaimOn(round, policy);
        // Each of these steps can shift what a repayment covers, so the interest is worked out
        // again for the whole policy, even if nothing was done.
        PayInterest(policy, EndOfLoans(policy));
    }

    // Both sides end in this wording, so a change here can't make them differ. Within the class
    // the name hides the global function for dates, which therefore needs its leading colons.
    static QString Shown(const QString& what, const QStringList& premiums, const QString& loan)
    {
        return what + ": " + premiums.join(", ") + "; loan " + loan;
    }
    static QString Stands(const plain::Terms& terms, QDate unpaid, const QString& status)
    {
        return QString("%1 %2/%3, unpaid %4, %5").arg(QChar(terms.mode)).arg(terms.term).arg(terms.years).arg(::Shown(unpaid), status);
    }
    static QString Expected(const Policy& policy)
    {
        plain::Account account = Reckon(policy);
        QStringList premiums;
        // A payer of 0 means unpaid. A negative one means settled without a deposit and is shown
        // as "by 0", just as Stored reads a missing deposit number.
        for (const plain::Premium& p : account.premiums)
            premiums << ::Shown(p.due) + ' ' + QString::number(p.amount) + (p.paidBy ? " by " + QString::number(std::max(0, p.paidBy)) : QString());
        return Shown(Stands(account.Now(), account.Unpaid(), plain::Status(policy, Today())), premiums, Loan(policy, EndOfLoans(policy)));
    }
    // The same as the database has it, for all policies.
    std::map<int, QString> Stored()
    {
        const auto date = [](const QSqlQuery& row, int column) { return Normal(Type::Date, row.value(column)).toDate(); };
        std::map<int, QStringList> premiums, interestDues;
        std::map<int, QDate> unpaid;
        QSqlQuery row = db->Run("select PolicyPropInternalNo, DueDate, PremiumAmount, AdjustAmount, PremiumDepositInternalNo from PremiumDue "
                                "order by PolicyPropInternalNo, PremiumDueInternalNo");
        while (row.next()) {
            const int policy = row.value(0).toInt();
            const bool isPaid = row.value(3).toDouble() > 0;
            premiums[policy] << ::Shown(date(row, 1)) + ' ' + QString::number(row.value(2).toDouble()) +
                                    (isPaid ? " by " + QString::number(row.value(4).toInt()) : QString());
            // The rows come in the order of their numbers and try_emplace keeps the first, so this
            // is the earliest open due. A policy that has paid everything gets an invalid date
            // from the map later.
            if (!isPaid) unpaid.try_emplace(policy, date(row, 1));
        }
        row = db->Run("select l.PolicyPropInternalNo, d.DueDate from LoanInterestDue d "
                      "join Loan l on l.LoanInternalNo = d.LoanInternalNo where d.InterestPaymentInternalNo is null order by d.DueDate");
        while (row.next()) interestDues[row.value(0).toInt()] << ::Shown(date(row, 1));
        std::map<int, QString> loans, all;
        row = db->Run("select PolicyPropInternalNo, Amount from Loan where InterestPaymentInternalNo is null");
        while (row.next())
            loans[row.value(0).toInt()] = QString::number(row.value(1).toDouble()) + ", interest due " + interestDues[row.value(0).toInt()].join(' ');
        row = db->Run("select PolicyPropInternalNo, Mode, Term, PremiumPayiTerm, LastUnPaidPremium, PolicyStatus from PolicyProposal");
        while (row.next()) {
            const int policy = row.value(0).toInt();
            // The columns have to stand in the order of the members: mode, term, paying years. The
            // mode must not be empty, since its first character is read.
            const plain::Terms terms{row.value(1).toString()[0].toLatin1(), row.value(2).toInt(), row.value(3).toInt()};
            all[policy] =
                Shown(Stands(terms, unpaid[policy], row.value(5).toString()), premiums[policy], loans.contains(policy) ? loans[policy] : "none");
        }
        return all;
    }
    // Where the terms that are told of a day differ from those on which its premium fell due. They hold until the next one does, or for
    // the time that it pays for: new terms without a premium may follow.
    static QString WrongTerms(const Policy& policy, const ledger::TermsHeld& held)
    {
        const std::vector<plain::Premium> premiums = Reckon(policy).premiums;
        for (size_t i = 0; i < premiums.size(); ++i) {
            const plain::Premium& p = premiums[i];
            // The terms are tested on the due day and on the last day before the next: for a
            // quarterly premium of 15.3., on 15.3. and 14.6. If the next premium is further off
            // than one period, the period sets the end. The last premium is tested on its own day
            // alone.
            const QDate next = i + 1 < premiums.size() ? std::min(premiums[i + 1].due, p.due.addMonths(p.terms.Months())) : QDate();
            for (const QDate day : {p.due, next.isValid() ? next.addDays(-1) : p.due})
                if (const ledger::Terms& terms = held.On(day); terms.mode != QString(p.terms.mode) || terms.term != p.terms.term ||
                                                               terms.payingYears != p.terms.Sold() || terms.PremiumOn(p.due) != p.amount)
                    return "on " + ::Shown(day) + ' ' + terms.mode + ' ' + terms.PremiumOn(p.due).ToText();
        }
        return {};
    }
    static QString Described(const Policy& policy)
    {
        const plain::Terms& t = policy.terms;
        QString text = QString("begun %1, %2 %3/%4, %5, later %6 from %7, unpaid %8")
                           .arg(::Shown(policy.begun), QChar(t.mode))
                           .arg(t.term)
                           .arg(t.years)
                           .arg(t.premium)
                           .arg(t.later)
                           .arg(::Shown(t.laterFrom), ::Shown(policy.firstUnpaid));
        // Read by the value of the enumeration, so the names have to keep the order of
        // Paper::Kind.
        static const QStringList kinds{"deposit", "conversion", "loan", "repayment", "claim"};
        for (const Paper& p : policy.papers) {
            text += "\n  " + QString::number(p.key) + ' ' + kinds[p.kind] + ' ' + ::Shown(p.date);
            if (p.kind == Paper::Deposit) text += QString(", %1 instalments").arg(p.instalments) + (p.isReturned ? ", returned" : "");
            if (p.kind == Paper::Conversion)
                text += QString(", %1 %2/%3 %4").arg(QChar(p.mode ? p.mode : '-')).arg(p.term).arg(p.years).arg(p.premium);
            if (p.amount) text += QString(", %1").arg(p.amount);
            if (p.firstInterest.isValid()) text += ", interest from " + ::Shown(p.firstInterest);
            for (const QDate due : p.interest) text += ", paid " + ::Shown(due);
            text += p.claim;
        }
        return text;
    }

    // One person proposes all the policies, so a single death can reach many of them.
    static constexpr int proposer = 2;
    // googletest builds a fixture for each test, so each begins with the same dice. A SEED that is
    // no number counts as 0.
    std::mt19937 dice{qEnvironmentVariable("SEED", "20240610").toUInt()};
};
