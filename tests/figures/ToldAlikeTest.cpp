/*
 * Collects what reports and presentations print about a policy, question by question, and fails
 * where two of them give different answers. Papers does the collecting: its Read methods walk
 * through blocks, tables and data sheets, find known captions and hand the texts to Hear, which
 * files them in told. So reading has to come first, and ExpectOneAnswer last. One suite reads the
 * papers of the sample book. The other builds a book of random policies in its constructor, lets
 * it live through several rounds, and then also compares yearly totals and planned premiums
 * between independent sources.
 */
#include "fixtures/SampleTest.h"
#include "ledger/RandomBook.h"
#include "presentations/family/CashFlow.h"
#include "presentations/family/Presentation.h"
#include "reports/Settings.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/AgencyYears.h"
#include "reports/sales/Reports.h"
#include "reports/sales/TargetFigures.h"

using namespace reports;

namespace {
// What papers tell of a policy, under the captions that they have for it.
const std::map<QString, QStringList> questions{{"commencement", {"Comm Date", "Comm. Date", "Date of Comm.", "Date Of Comm.", "D.O.C.", "D.O.C"}},
                                               {"plan", {"P/T/PT", "P/T/PPT", "Plan Det.", "Plan/Term/PPT", "Table Term PPT"}},
                                               {"mode", {"Mode", "Md"}},
                                               {"sum", {"Sum Assured", "SA/ NCO", "SA/NCO"}},
                                               {"accident cover", {"Accident Amount", "Accident S.A.", "Amt of Accident Benefit Taken"}},
                                               {"premium", {"Premium", "Premium*"}},
                                               {"first unpaid", {"FUP Date", "F.U.P", "Next Due", "Unpaid Since", "FUP"}},
                                               {"status", {"Status"}},
                                               {"maturity", {"Maturity Date"}},
                                               {"mobile", {"Mobile No", "Mobile"}},
                                               {"paid", {"Premium Paid", "Total Prem. Paid"}},
                                               {"cover", {"Risk Cover"}},
                                               {"bonus", {"Vested Bonus"}},
                                               {"surrender value", {"Surr. Value"}},
                                               {"loan", {"Loan Taken", "Balance Loan", "Bal. Loan"}},
                                               {"loan available", {"Loan Available", "Tot.Loan Available"}}};

// Money becomes a whole number before the column's format is looked at, so a list with paise and
// one without agree: 1234.50 and 1,235 both read "1235". Other values are compared as they would
// be printed.
QString Plain(const print::Cell& cell, const QString& format)
{
    const QVariant& value = cell.value;
    return value.typeId() == qMetaTypeId<Money>() ? QString::number(qRound64(value.value<Money>().ToDouble())) : print::ShownText(value, format);
}

// Reading and judging are kept apart. Reports of different kinds can be read one after the other
// into the same object, and a contradiction shows up only when ExpectOneAnswer looks at the sum of
// them.
class Papers {
public:
    explicit Papers(Database& db) : db(db) {}

    // With all that it can list between these days.
    void ReadReport(const Entity& report, QDate from, QDate to)
    {
        // The report's own form supplies the starting values, so settings that the list below
        // doesn't name keep what FormRefresh gave them.
        EntityModule settings(db, report);
        settings.FormRefresh();
        const Row row = settings.Set().Current();
        // One list of wishes serves all reports. A field is set only where the form has that
        // column, since the reports don't share one set of settings; without the test below, a
        // report that has no period, for instance, would be given one.
        for (const auto& [field, value] : std::initializer_list<std::pair<QString, QVariant>>{{"agencies", everything},
                                                                                              {"modes", "Y,H,Q,M,P,S,E"},
                                                                                              {"statuses", "I,L,R,E,F,M,C,S"},
                                                                                              {"fiveYears", false},
                                                                                              {"from", from},
                                                                                              {"to", to}})
            if (settings.Set().ColumnIndex(field) >= 0) row[field] = value;
        Read(report.name, report.report(row).body);
    }
    // Goes down into nested blocks first, then reads the block's own table, then its own fields. A
    // block may have several of these at once, so none of them ends the work on the others.
    void Read(const QString& paper, const print::Blocks& blocks)
    {
        for (const print::Block& block : blocks) {
            Read(paper, block.blocks);
            if (block.table) Read(paper, *block.table);
            // A data sheet has captions with their values.
            const auto number = std::ranges::find(block.fields, "Policy No :", [](const auto& field) { return field.first; });
            // Without a policy number the fields can't be filed under a policy. This skips the
            // fields alone; the table and the inner blocks have been read by now.
            if (number == block.fields.end()) continue;
            // Captions on a data sheet end in " :", which chopped(2) takes off: "Mode :" becomes
            // "Mode" and is then found among the captions of its question.
            for (const auto& [caption, cell] : block.fields)
                for (const auto& [question, captions] : questions)
                    if (captions.contains(caption.chopped(2))) Hear(paper, number->second.value.toString(), question, Plain(cell, {}));
        }
    }
    // The function passed as about turns a policy's number into a longer description for the
    // failure text. Without one the bare number is shown.
    void ExpectOneAnswer(const std::function<QString(const QString& policy)>& about = {}) const
    {
        for (const auto& [policy, asked] : told)
            for (const auto& [question, answers] : asked) {
                QStringList texts;
                for (const auto& [answer, papers] : answers) texts << answer + " (" + QStringList(papers.begin(), papers.end()).join(", ") + ')';
                // An entry is made only in Hear, together with an answer, so the size is at least
                // 1. A question on which a single paper speaks passes; two texts make two entries,
                // and the message names the papers behind each.
                EXPECT_EQ(answers.size(), 1u) << qPrintable(question + " of " + (about ? about(policy) : policy) + ": " + texts.join(", "));
            }
    }

    std::map<QString, std::map<QString, std::map<QString, QSet<QString>>>> told;    // Of each policy: question, answers, and who gives them.

private:
    void Read(const QString& paper, const print::Sheet& list)
    {
        // Gives the index of the first column with one of these captions, or the number of columns
        // if there is none. So a result has to be compared with that number before it is used as
        // an index. If a list has two columns for one question, the second is not heard.
        const auto columnOf = [&](const QStringList& captions) {
            return size_t(std::ranges::find_if(list.columns, [&](const auto& c) { return captions.contains(c.caption); }) - list.columns.begin());
        };
        const size_t number = columnOf({"Policy No", "PolicyNo"}), count = list.columns.size();
        if (number == count || columnOf({"Annuity"}) < count) return;    // An annuity has a mode of its own.
        // The first nine characters of the number cell are the key. Text that follows the number
        // in a list, as in "123456789 x", would otherwise make another policy of it, and its
        // answers would be compared with nobody's.
        for (const auto& row : list.rows)
            for (const auto& [question, captions] : questions)
                if (const size_t column = columnOf(captions); column < count)
                    Hear(paper, row[number].value.toString().left(9), question, Plain(row[column], list.columns[column].format));
    }
    // An empty cell or "---" says nothing and is not filed, so a paper that leaves a value out
    // contradicts no other. The answer comes by value because it is changed here.
    void Hear(const QString& paper, const QString& policy, const QString& question, QString answer)
    {
        // This comes before the test for emptiness: a cell with nothing but such a space would
        // otherwise count as an answer, and two equal figures with different padding would count
        // as a contradiction.
        answer.remove(QChar::Nbsp);
        if (!answer.isEmpty() && answer != "---") told[policy][question][answer] << paper;
    }

    Database& db;
};

class ToldAlike : public sample::SampleTest {};
INSTANTIATE_TEST_SUITE_P(, ToldAlike, testing::Values(Engine::BuiltIn));

// A book of random policies that belong to one family. The policies are kept in memory next to
// what is stored, so that a test can work out by plain means what the reports should say.
class ToldAlikeOfRandomPolicies : public RandomBook {
protected:
    ToldAlikeOfRandomPolicies()
    {
        // POLICIES changes the size of the book. It must come to at least 1, because a test takes
        // the first policy without asking; a text that is no number becomes 0.
        const int count = qEnvironmentVariable("POLICIES", "300").toInt();
        Put(*db, "Member", {{"MemberInternalNo", proposer}, {"Name", "Namdev"}, {"PrintName", "Namdev"}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Shah"}});
        // There is no condition: whoever is a member by now joins family 1, whose presentation is
        // the one that the tests read.
        db->Run("update Member set FamilyInternalNo = 1");
        // Seven rounds, ten days apart: 1, 11, 21 and 31 March, then 10, 20 and 30 April 2024. So
        // the book lives across the end of a financial year. The first round draws the policies,
        // the six others change them.
        for (int number = 0; number <= 6; ++number) {
            Round round{QDate(2024, 3, 1).addDays(10 * number), db->GetNextId("InsuranceTransaction", count)};
            if (!number)
                for (int i = 0; i < count; ++i) policies.push_back(Draw(round));
            else
                for (Policy& policy : policies) Live(round, policy);
            Save(round);
            Stored();
        }
    }

    // What policies had paid in this financial year when they were entered.
    Money PaidBeforeEntry(int year) const
    {
        int sum = 0;
        for (const Policy& policy : policies) {
            const plain::Terms& terms = policy.terms;
            const bool isSingle = terms.mode == 'P';
            // A single premium that has a deposit among its papers was paid after entry. The
            // deposit register counts it already, and here it would be counted twice.
            if (isSingle && std::ranges::count(policy.papers, Paper::Deposit, &Paper::kind)) continue;
            // A claim ends the policy from its own date on, except "SB", after which premiums go
            // on.
            const auto hasEnded = [&](QDate day) {
                return std::ranges::any_of(policy.papers, [&](const Paper& p) { return p.kind == Paper::Claim && p.claim != "SB" && p.date <= day; });
            };
            // The first day that no longer counts as paid. For a single premium that is the day
            // after the start, so that the loop finds just the start itself. For the others it is
            // the first unpaid due or the end of the term, whichever comes first.
            const QDate before = isSingle ? policy.begun.addDays(1) : std::min(policy.firstUnpaid, policy.begun.addYears(terms.years));
            // Months are added to the start, not to the due before: from 31 January that gives the
            // end of February and then 31 March, where stepping on would stay on the 28th or 29th.
            // Months() has to be at least 1, or the loop would not end.
            for (int i = 0; policy.begun.addMonths(i * terms.Months()) < before; ++i) {
                const QDate due = policy.begun.addMonths(i * terms.Months());
                // The year runs from 1 April up to, but without, the next 1 April: for 2023, a due
                // of 31 March 2024 counts and one of 1 April 2024 doesn't. A single premium counts
                // even if the policy ended on that day.
                if (due >= QDate(year, 4, 1) && due < QDate(year + 1, 4, 1) && (isSingle || !hasEnded(due))) sum += terms.On(due);
            }
        }
        return sum;
    }

    std::vector<Policy> policies;
};
INSTANTIATE_TEST_SUITE_P(, ToldAlikeOfRandomPolicies, testing::Values(Engine::BuiltIn));
}

TEST_P(ToldAlike, OfEveryPolicy)
{
    Papers papers(db);
    for (const Entity& report : {PolicyRegister(), PolicyStatus(), PremiumCalendar(), PolicyDataSheet(), ClientDataSheet()})
        papers.ReadReport(report, {}, {});
    // These ask for premiums that are open, so their period lies in the past and ends on the day
    // of the sample. The next group tells of payments to come, and looks mostly ahead.
    for (const Entity& report : {PremiumDue(), PremiumOutstanding(), PremiumReminder()}) papers.ReadReport(report, day.addYears(-10), day);
    for (const Entity& report : {LoanReminder(), MaturityRegister(), MaturityIntimation(), SurvivalBenefitRegister(), SurvivalBenefitIntimation()})
        papers.ReadReport(report, day.addYears(-1), day.addYears(4));
    // The query stands before its first record, so next() in the condition both moves to the first
    // family and ends the loop.
    for (QSqlQuery family = db.Run("select distinct FamilyInternalNo from Member join PolicyProposal on HolderInternalNo = MemberInternalNo");
         family.next();)
        papers.Read("Family", Make(family::PolicyPresentation(), {{"record", family.value(0)}}).body);
    // The same presentation as for the family, but by holder. Filed under a name of its own, it is
    // held against the family's.
    for (QSqlQuery holder = db.Run("select distinct HolderInternalNo from PolicyProposal"); holder.next();) {
        papers.Read("Holder", Make(family::PolicyPresentation(), {{"by", "H"}, {"holder", holder.value(0)}}).body);
        papers.Read("Annexure", Make(PolicyAnnexure(), {{"record", holder.value(0)}}).body);
    }

    // Guards against passing for nothing: if captions changed, little would be heard and there
    // would be nothing to contradict.
    EXPECT_GT(papers.told.size(), 200u);
    papers.ExpectOneAnswer();
}

// Converted at any time, paid or not, their papers still name the same terms. Lists of premiums are left out: each has an amount of its own.
TEST_P(ToldAlikeOfRandomPolicies, OnWhateverTermsTheyStand)
{
    // With one sum in the policy, its periods and its conversions, it makes no difference from
    // which of the three a paper takes it.
    for (const QString table : {"PolicyProposal", "PolicyPeriod", "ConversionHistory"}) db->Run("update " + table + " set SumAssured = 100000");

    Papers papers(*db);
    for (const Entity& report : {PolicyRegister(), PolicyStatus(), MaturityRegister(), MaturityIntimation()})
        papers.ReadReport(report, policies[0].begun.addYears(-50), Today().addYears(50));
    // Blocks are handed on one at a time, so that those with another name stay unheard.
    for (const print::Block& block : Make(family::PolicyPresentation(), {{"record", 1}}).body)
        if (block.name.startsWith("Policy Detail")) papers.Read("Family", {block});
    EXPECT_GT(papers.told.size(), policies.size() / 2);
    papers.ExpectOneAnswer([&](const QString& key) {
        // In this book the number on the papers is the policy's key, which leads back to the
        // policy in memory. If it isn't found there, the number alone has to do.
        const auto policy = std::ranges::find(policies, key.toInt(), &Policy::key);
        return policy == policies.end() ? key : key + ' ' + Described(*policy) + '\n';
    });

    // The family plans its unpaid premiums for the days on which they are posted.
    const std::vector<family::PolicyDetail> details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Family, 1}));
    std::map<int, QStringList> planned;
    // Dues count from the first unpaid one or from today, whichever is later. A policy without a
    // valid unpaid date has nothing to plan.
    for (const family::PremiumDue& due : family::BuildPremiumDue(details).dues)
        if (const QDate unpaid = due.detail->policy.unpaid; unpaid.isValid() && due.date >= std::max(unpaid, Today()))
            planned[due.detail->policy.key] << ::Shown(due.date);
    for (const Policy& policy : policies) {
        // A policy for which the family plans nothing is not compared. For the rest the dates must
        // agree in number and in order, today included on both sides.
        if (!planned.contains(policy.key)) continue;
        QStringList posted;
        for (const plain::Premium& premium : Reckon(policy).premiums)
            if (!premium.paidBy && premium.due >= Today()) posted << ::Shown(premium.due);
        EXPECT_EQ(planned[policy.key], posted) << qPrintable(Described(policy));
    }
}

// The sum of a column in all lists, without what is struck out.
static Money SumIn(const print::Blocks& blocks, const QString& caption)
{
    // The caption has to match exactly; a table without it adds nothing, and a renamed column
    // would quietly give 0. Strikes are looked at cell by cell, so one struck amount doesn't take
    // its row or column out.
    Money sum;
    for (const print::Block& block : blocks) {
        sum += SumIn(block.blocks, caption);
        for (size_t c = 0; block.table && c < block.table->columns.size(); ++c)
            for (const auto& row : block.table->rows)
                if (block.table->columns[c].caption == caption && !row[c].strike) sum += row[c].value.value<Money>();
    }
    return sum;
}

// Some cheques paid something besides, or came on a day that nobody has entered.
TEST_P(ToldAlikeOfRandomPolicies, WhatWasReceivedInAYear)
{
    const int agency = 7;
    Put(*db, "Agency", {{"AgencyInternalNo", agency}, {"AgencyName", "Kulkarni"}, {"InUse", 1}});
    // All policies go to this one agency, so that reports by agency and reports on the whole book
    // cover the same premiums.
    db->Run("update PolicyProposal set AgencyInternalNo = :agency", {{"agency", agency}});
    // Spreads the cases over the deposits by their keys: number 5 gets PaidWhenDue 1 and 100
    // besides, number 6 gets 0 and nothing. The premium is summed again from the dues that the
    // deposit pays, with 0 for a deposit that pays none.
    db->Run(
        "update PremiumDeposit set PaidWhenDue = PremiumDepositInternalNo % 2, OtherAmount = 50 * (PremiumDepositInternalNo % 3), PremiumAmount = "
        "coalesce((select sum(d.PremiumAmount) from PremiumDue as d where d.PremiumDepositInternalNo = PremiumDeposit.PremiumDepositInternalNo), 0)");
    for (int year = 2018; year <= 2024; ++year) {
        const Values chosen{{"agencies", everything}, {"modes", everything}, {"from", QDate(year, 4, 1)}, {"to", QDate(year + 1, 3, 31)}};
        const print::Blocks deposits = Make(PremiumDepositRegister(), chosen).body;
        const Money premiums = SumIn(deposits, "Total Premium");
        // If both sides were 0, the comparisons below would hold without proving anything.
        EXPECT_GT(premiums, 0) << year;
        // The certificate also counts the other amounts and what was paid before the policy was
        // entered, so both are added to the register's premiums. The two reports below count the
        // premiums alone.
        EXPECT_EQ(SumIn(Make(PremiumCertificate(), {{"year", year}}).body, "Premium Paid"),
                  premiums + SumIn(deposits, "Others") + PaidBeforeEntry(year))
            << year;
        EXPECT_EQ(SumIn(Make(CommissionOutstanding(), chosen).body, "Premium"), premiums) << year;
        EXPECT_EQ(SumIn(Make(TargetVsCompleted(), {{"year", year}}).body, "Premium|Completed"), premiums) << year;
    }
    // These also count what was paid before the agent took a policy over.
    TargetFigures figures(agency);
    // The year's name begins with its four digits, "2023-24" for instance, from which its first
    // and last day are made for the other source.
    for (const AgencyYear& told : spAgencyPerformance(*db, agency, true)) {
        const int year = told.YearNo.left(4).toInt();
        EXPECT_EQ(figures.GetAchievement("TPR", {{year, 4, 1}, {year + 1, 3, 31}}), told.TotalPremium) << year;
    }
}
