/*
 * Checks which unpaid premiums are found, what is owed on them and how lists, letters and SMS
 * recipients show it. Some tests read the rows of FindDues directly through Rows; others build the
 * whole report through Report and read its printed columns. Both use June to December 2026 unless
 * told otherwise, so their results can be compared. Tests that need a special case add a policy
 * numbered from 105 or change the database before they search.
 */
#include "reports/premiums/Dues.h"
#include "ledger/Ledger.h"
#include "platform/entity/Entity.h"
#include "platform/print/Table.h"
#include "reports/premiums/DueBook.h"
#include "reports/premiums/Reports.h"
#include <gmock/gmock.h>
using testing::ElementsAre;

class Dues : public DueBook {
protected:
    static print::Report Report(const QString& order, Values more = {})
    {
        // The defaults go in front because a later value of the same name wins: a case that passes
        // its own "from" replaces 1 June.
        more.insert(more.begin(), {{"order", order}, {"from", QDate(2026, 6, 1)}, {"to", QDate(2026, 12, 31)}});
        return Make(reports::PremiumDue(), more);
    }
    static QStringList Policies(const QString& order, const Values& more = {}) { return Printed(Report(order, more).body[0], "Policy No"); }
    // Skips the report and its printing, so that sums can be compared as Money and dates as QDate.
    std::vector<reports::DueRow> Rows(const QString& order, QDate from = {2026, 6, 1}, QDate to = {2026, 12, 31})
    {
        return reports::FindDues(query, {.from = from, .to = to, .order = order});
    }

    // Built after the base class, when the book is already filled and the clock is set.
    reports::Query query;
};
// Googletest runs a TEST_P only for a suite that has been instantiated.
BOTH_ENGINES(Dues);

TEST_P(Dues, WhatIsOwedToday)
{
    const auto rows = Rows("F");
    // Families go by name, so Patil comes before Shah. The indexes into rows below rely on this
    // order.
    ASSERT_EQ(Policies("F"), QStringList({"104", "101", "102", "103"}));

    // One yearly premium, four months late at 9.5 % a year: 12,000 x 4 x 9.5 / 1200 = 380; 2.25 % of 12,000 is 270.
    const reports::DueRow& yearly = rows[1];
    EXPECT_EQ(yearly.owed.Count, 1);
    EXPECT_EQ(yearly.owed.LateFee, Money(380));
    EXPECT_EQ(yearly.owed.LateFeeServiceTax, Money(0)) << "It ended in September 2025.";
    EXPECT_EQ(yearly.owed.ServiceTax, Money(270));
    EXPECT_EQ(yearly.owed.Total(), Money(12'650));
    EXPECT_EQ(yearly.owed.ValidUpto, QDate(2027, 1, 14)) << "44 days after 1 December";
    EXPECT_EQ(reports::PlanText(yearly), "826/20/15");
    EXPECT_EQ(reports::BranchAgencyText(yearly), "962/0417");
    EXPECT_EQ(yearly.Text("Mobile"), "5822000001");

    // FUP is the first unpaid due and DueDate the last one counted. Two premiums of 5,000 make
    // 10,000, and 2.25 % of that is 225.
    const reports::DueRow& halfYearly = rows[2];
    EXPECT_EQ(halfYearly.Date("FUP"), QDate(2026, 6, 10));
    EXPECT_EQ(halfYearly.Date("DueDate"), QDate(2026, 12, 10));
    EXPECT_EQ(halfYearly.owed.Count, 2);
    EXPECT_EQ(halfYearly.owed.Premiums, Money(10'000));
    EXPECT_EQ(halfYearly.owed.ServiceTax, Money(225));

    // Policy 103 has a blank agency code and belongs to the agency "Others". Its premium is six
    // days late, which costs no fee yet, so the sum has no last day of validity.
    EXPECT_EQ(reports::BranchAgencyText(rows[3]), "962/OTHERS");
    EXPECT_EQ(rows[3].owed.LateFee, Money(0));
    EXPECT_FALSE(rows[3].owed.ValidUpto.isValid());
    EXPECT_EQ(rows[0].premium, Money(9'000)) << "the new premium holds from this due on";
    EXPECT_EQ(rows[0].owed.Premiums, Money(9'000));
}

TEST_P(Dues, ASinglePremiumIsOwedWhereAConversionLeftIt)
{
    AddPolicy(105, 3, "P", 50'000, {{2026, 12, 1}});
    // Order "P" goes by policy number, so the policy just added is the last row.
    const auto rows = Rows("P");
    EXPECT_EQ(rows.back().owed.Count, 1);
    EXPECT_EQ(rows.back().owed.Premiums, Money(50'000));
    EXPECT_EQ(rows.back().owed.ServiceTax, Money(1'125));
}

TEST_P(Dues, OrdersAndChoices)
{
    // Order "D" has a row for each unpaid premium, which is why 102 appears twice there. Both ends
    // of the range count: up to 1 September still finds 101, due that very day. Without a start
    // date the range also covers the premiums of 2025, but those are paid and stay out.
    const struct {
        const char* order;
        Values chosen;
        const char* policies;
    } cases[] = {{"H", {}, "101 102 103 104"},
                 {"P", {}, "101 102 103 104"},
                 {"A", {}, "101 102 103 104"},
                 {"D", {}, "102 101 102 103 104"},
                 {"A", {{"policies", ""}}, ""},
                 {"F", {{"policies", ""}, {"modes", ""}, {"statuses", ""}}, "104 101 102 103"},
                 {"F", {{"agencies", "1"}}, "104 101 102"},
                 {"F", {{"policies", "103,101"}}, "101 103"},
                 {"F", {{"modes", "H"}}, "102"},
                 {"F", {{"statuses", "L"}}, "104"},
                 {"F", {{"from", QDate(2026, 12, 21)}}, "104"},
                 {"F", {{"from", QDate(2027, 1, 1)}}, ""},
                 {"D", {{"from", {}}, {"to", QDate(2026, 9, 1)}}, "102 101"}};
    for (const auto& c : cases) EXPECT_EQ(Policies(c.order, c.chosen).join(' '), c.policies) << "case " << &c - cases;

    // Five years after 1 September 2026 is 1 September 2031, so on the next day 101 has just
    // passed the limit, and 102, due since June, passed it earlier. Those of December 2026 are
    // still within it.
    const ClockAt later(QDate(2031, 9, 2));
    EXPECT_THAT(Policies("F"), ElementsAre("104", "103")) << "pending for more than five years";
    EXPECT_EQ(Policies("F", {{"fiveYears", false}}).size(), 4);
    const ClockAt muchLater(QDate(2033, 1, 2));
    EXPECT_EQ(Policies("F", {{"fiveYears", false}}).size(), 4) << "nor can they be revived any more";
}

TEST_P(Dues, AreasAreWhereClientsGetLetters)
{
    const auto areas = [] { return Printed(Report("A", {{"layout", "S"}}).body[0], "Area"); };
    // Policies 101 and 102 go to the family's address in Nashik, 103 to an office in Pune and 104
    // to the shared address 2.
    EXPECT_THAT(areas(), ElementsAre("Nashik", "Nashik", "Pune", "Unknown"));
    EXPECT_THAT(Printed(Report("A").body[0], "Agency"), ElementsAre("0417", "0417", "OTHERS", "0417"));

    // Address 12 is the office of the second holder, so only policy 103 moves.
    db->Run("update Address set City = 'nashik' where AddressInternalNo = 12");
    EXPECT_THAT(areas(), ElementsAre("Nashik", "Nashik", "nashik", "Unknown"));
    // Rows 0 to 2 form one group, although each keeps its own spelling in print.
    EXPECT_EQ(ListIn(Report("A").body[0]).groups[0].last, 2) << "one town, however it was typed";

    db->Run("update Client set CommunicateAt = 'R'");    // Both holders of the first family get their letters at home now.
    std::vector<bool> hasAddress;
    const print::Report report = Report("A", {{"address", true}});
    for (const auto& row : ListIn(report.body[0]).rows) hasAddress.push_back(!row[0].under.isEmpty());
    // The third row is that of the second holder, whose letters now go to the same house as those
    // of the first.
    EXPECT_THAT(hasAddress, ElementsAre(true, true, false, true)) << "a common address stands below the first of them";
}

TEST_P(Dues, EachUnpaidPremiumInTheOrderOfDates)
{
    const print::Report report = Report("D", {{"address", true}});
    EXPECT_THAT(Printed(report.body[0], "Due Date"), ElementsAre("Jun 10", "Sep 01", "Dec 10", "Dec 20", "Dec 24"));
    // Each row counts the premiums of its policy up to its own date: 102 has one pending in June
    // and two in December.
    EXPECT_THAT(Printed(report.body[0], "Prem Pend"), ElementsAre("1", "1", "2", "1", "1"));
    const auto owed = [](const print::Report& made) { return Printed(made.body[0], "Due Amount"); };
    // Both premiums of 102 would come to more than 10,000, so a sum below 6,000 can hold only one
    // with its fee and tax.
    EXPECT_LT(owed(report)[0].remove(',').toDouble(), 6'000) << "the premium of June alone";
    EXPECT_EQ(owed(report).last(), owed(Report("H")).last()) << "each policy counts with all that it owes";
    for (const print::Cell& cell : ListIn(report.body[0]).rows[0]) EXPECT_EQ(cell.under, "") << "this order has no addresses";
}

TEST_P(Dues, RemindersBySmsGoOutOnceForEachPolicy)
{
    for (const QString order : {"H", "D"}) {
        QMap<QString, QVariantMap> holders;
        const QVariantList recipients = Report(order).recipients();
        for (const QVariant& holder : recipients) holders[holder.toMap()["PolicyNo"].toString()] = holder.toMap();
        // The map keeps one entry for each policy number and would hide a policy listed twice, so
        // the count is taken from the list itself.
        ASSERT_EQ(recipients.size(), 4);
        EXPECT_EQ(holders["101"]["NetAmount"].value<Money>(), Money(12'650));
        EXPECT_EQ(holders["101"]["TotalGST"].value<Money>(), Money(270));
        EXPECT_EQ(holders["101"]["MobileNo"].toString(), "5822000001");
        EXPECT_EQ(holders["102"]["ServiceTax"].value<Money>(), Money(225)) << "of both premiums";
        EXPECT_EQ(holders["102"]["DueDate"].toDate(), QDate(2026, 12, 10)) << "the last that the sum counts";
        EXPECT_EQ(holders["104"]["Premium"].value<Money>(), Money(9'000));
    }
    // The case has no else, so address 11, the office of the first holder, loses its number, while
    // address 2 gets one. Policies 101 and 102 then share 5822000009, which leaves three numbers
    // for four policies.
    db->Run("update Address set Cellular = case AddressInternalNo when 2 then '5822000009' end where AddressInternalNo in (2, 11)");
    QSet<QString> mobiles;
    for (const QVariant& holder : Report("P").recipients()) mobiles << holder.toMap()["MobileNo"].toString();
    EXPECT_EQ(mobiles, (QSet<QString>{"5822000002", "5822000003", "5822000009"})) << "who has none at the office is reached at home";

    // The report is made before the payment and asked for its recipients after it, so they must be
    // looked up at that moment and not kept from the printing.
    const print::Report printed = Report("H");
    db->Run("update PremiumDue set AdjustAmount = PremiumAmount where PolicyPropInternalNo in (select PolicyPropInternalNo from PolicyProposal "
            "where PolicyNo = '102')");
    EXPECT_EQ(printed.recipients().size(), 3) << "one has paid since the list was made";
}

TEST_P(Dues, LettersTaxAllThatTheyAskFor)
{
    // A letter on the June premium also asks for that of December: 2.25 % of both.
    const print::Report letters = Make(reports::PremiumReminder(), {{"agencies", "1"}, {"from", QDate(2026, 6, 1)}, {"to", QDate(2026, 6, 30)}});
    // Tax on the June premium alone would be 112.50. Policy 101 also belongs to agency 1 but is
    // due in September, so it gets no letter here.
    EXPECT_THAT(Printed(letters.body.at(0), "G.S.T.|Prem."), ElementsAre("225"));
}

TEST_P(Dues, ASecondPremiumHoldsFromItsDayOn)
{
    // The change for 105 comes a year after its due, and 106 has a day of change but no new
    // amount, so both keep 8,000. Policy 104 has reached its day and owes 9,000.
    AddPolicy(105, 3, "Y", 8'000, {{2026, 12, 24}}, {{"Premium2", 9'000}, {"Premium2DOC", QDate(2027, 12, 24)}});
    AddPolicy(106, 3, "Y", 8'000, {{2026, 12, 24}}, {{"Premium2DOC", QDate(2026, 12, 24)}});
    for (const auto& row : Rows("P")) EXPECT_EQ(row.premium == 8'000, row.Int("PolicyPropInternalNo") > 104) << qPrintable(row.Text("PolicyNo"));
}

// At 9.5 % a year, 4,000 are five months late and 9,000 two.
TEST_P(Dues, EachPremiumHasItsOwnLateFee)
{
    AddPolicy(105, 3, "Q", 4'000, {{2026, 8, 1}, {2026, 11, 1}}, {{"Premium2", 9'000}, {"Premium2DOC", QDate(2026, 11, 1)}});
    // 4,000 x 5 x 9.5 / 1200 is 158.33 and 9,000 x 2 x 9.5 / 1200 is 142.50, together 301 when
    // rounded. The old premium for both would give about 222, the new one about 499.
    EXPECT_EQ(Rows("P").back().owed.LateFee, Money(301));
}

// The book has no dues after December 2026, so the later end may add no rows. The day after 31
// December 9999 would need a year of five digits.
TEST_P(Dues, AreListedUpToAnyDay) { EXPECT_EQ(Rows("P", {2026, 1, 1}, {9999, 12, 31}).size(), Rows("P", {2026, 1, 1}, {2027, 12, 31}).size()); }

TEST_P(Dues, PremiumsEndWithTheirTerm)
{
    // The last of 15 yearly premiums was due in September 2021: letters of today ask for that one only.
    AddPolicy(105, 3, "Y", 1'000, {{2021, 9, 1}});
    // AddPolicy has set the start to 2020, one year before the unpaid premium. From 2007 on, the
    // due of 2021 is the fifteenth.
    db->Run("update InsuranceTransaction set Date = :start where TransactionInternalNo = 105", {{"start", QDate(2007, 9, 1)}});
    const auto rows = Rows("H", {2021, 1, 1}, {2021, 12, 31});
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows[0].owed.Premiums, Money(1'000));
}

TEST_P(Dues, EndOnceTheFundHasBoughtAPension)
{
    // The insurer holds the fund of such a policy until it is five years old.
    AddPolicy(105, 3, "Y", 20'000, {{2025, 12, 1}, {2026, 12, 1}},
              {{"PlanInternalNo", 803}, {"PolicyStatus", "R"}, {"LastUnPaidPremium", QDate(2025, 12, 1)}});
    // Begun in 2022 the policy is four years old today and still owes; begun in 2019 it is seven
    // years old and owes nothing.
    for (const auto& [begun, owed] : {std::pair(QDate(2022, 12, 1), 1), {QDate(2019, 12, 1), 0}}) {
        db->Run("update InsuranceTransaction set Date = :start where TransactionInternalNo = 105", {{"start", begun}});
        // Must follow the change of the start date, so that the status is set for the new age of
        // the policy.
        ledger::SetStatus(*db, {105});
        EXPECT_EQ(std::ranges::count(Rows("P"), 105, [](const reports::DueRow& row) { return row.Int("PolicyPropInternalNo"); }), owed);
        // The SQL condition must agree with FindDues. It relies on the aliases p and t and on the
        // parameter today, so this query has to supply all three.
        EXPECT_EQ(db->Int("select count(*) from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = "
                          "p.PolicyPropInternalNo where p.PolicyPropInternalNo = 105 and " +
                              plans::OwesPremiums(),
                          {{"today", Today()}}),
                  owed);
    }
}

TEST_P(Dues, TotalsOfTheReport)
{
    const auto sheet = [](const QString& order, const QString& layout) { return Report(order, {{"layout", layout}}).body[0].table; };
    const auto families = sheet("F", "D");
    const auto total = [](const QVariantList& totals, int column) { return totals[column].value<Money>(); };
    constexpr int amount = 14;
    // The column is read by its position, so a column moved in the layout fails here first and not
    // in the sums below.
    EXPECT_EQ(families->columns[amount].caption.simplified(), "Due Amount");
    Money sum;
    for (const auto& row : families->rows) sum += row[amount].value.value<Money>();
    EXPECT_EQ(total(families->totals, amount), sum);
    // Only a family with more than one holder needs a subtotal. Holders are told apart by key: by
    // name the Shah family would seem to have just one.
    for (const auto& group : families->groups)
        if (group.name == "Shah Family") {
            EXPECT_TRUE(group.hasFoot) << "two holders, though of one name";
        } else if (group.level == 0) {
            EXPECT_FALSE(group.hasFoot);
        }
    // A policy with two unpaid premiums counts once, with all that is owed on it.
    EXPECT_EQ(total(sheet("D", "D")->totals, amount), sum);
    for (const char* order : {"F", "H", "P", "A", "D"})
        for (const char* layout : {"D", "S"}) EXPECT_FALSE(sheet(order, layout)->rows.empty()) << order << layout;
}
