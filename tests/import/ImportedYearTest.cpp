/*
 * Checks in which financial year a premium counts when news of its payment comes only after 31
 * March. PayWith puts a policy into the book in January 2026 and, on 20 April, moves its next due
 * date by a year, through a second file or through typed dates. Two tests then look for the
 * premium of 10 February 2026 in certificates, agency figures, pending commission and the deposit
 * register. The last one returns cheques, newest first, and watches the unpaid date and the mode
 * go back.
 */
#include "clients/policies/PolicyBook.h"
#include "import/Import.h"
#include "reports/Settings.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/AgencyYears.h"
#include "reports/sales/Reports.h"
#include "reports/sales/TargetFigures.h"
#include "support/Cells.h"
#include "support/DataFile.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/deposits/FupUpdates.h"
#include "transactions/deposits/PremiumDeposit.h"
#include "transactions/deposits/PremiumDepositRegister.h"

using testing::ElementsAre;

// Premiums that a bank or an employer paid, and of which the agent hears in the next financial year: by a new file, or as he types the new dates.
class ImportedYear : public PolicyBook {
protected:
    void PayWith(bool file)
    {
        RaiseKeyCounters(*db);
        DataLine line{.policyNo = "1", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 2, 10}, .fup = {2026, 2, 1}};
        line.plan = 814;
        line.paise = 10'000'00;
        const auto import = [&] { importing::SaveImport(importing::Analyse(TextOf({line}), importing::Layout::BuiltIn())); };
        {
            // The clock of this inner scope stands in for the fixture's later one, so the first
            // import meets February's premium before it is due. After the closing brace it is 20
            // April again.
            const ClockAt before{QDate(2026, 1, 5)};
            import();
        }
        // From February 2026 to February 2027 lies one yearly due, so the file and the typed date
        // both pay 10,000 once.
        line.fup = {2027, 2, 1};
        policy = db->Int("select PolicyPropInternalNo from PolicyProposal");
        if (file)
            import();
        else
            EXPECT_EQ(SaveFupUpdates({{policy, {2027, 2, 10}}}), QStringList());
    }
    QStringList Certified(int year)
    {
        const print::Report report = Make(reports::PremiumCertificate(), {{"year", year}});
        return report.body.empty() ? QStringList() : Printed(report.body[0], "Premium Paid");
    }

    int policy = 0;
    const ClockAt heard{QDate(2026, 4, 20)};
};
BOTH_ENGINES(ImportedYear);

TEST_P(ImportedYear, HasThePremiumsThatFellDueInIt)
{
    PayWith(true);
    EXPECT_THAT(Certified(2025), ElementsAre("10,000.00"));
    EXPECT_EQ(Certified(2026), QStringList());

    // Years are compared as text: 2018-19 sorts before 2019 and 2019-20 after it. So 10,000 is
    // expected from 2019-20, the year of the first premium, up to 2025-26, and nothing outside.
    for (const reports::AgencyYear& year : reports::spAgencyPerformance(*db, agency, true))
        EXPECT_EQ(year.TotalPremium, Money(year.YearNo < "2019" || year.YearNo > "2025-26" ? 0 : 10'000)) << qPrintable(year.YearNo);
    const auto paidIn = [&](int year) { return reports::TargetFigures(agency).GetAchievement("TPR", {{year, 4, 1}, {year + 1, 3, 31}}); };
    EXPECT_EQ(paidIn(2025), Money(10'000));
    EXPECT_EQ(paidIn(2026), Money(0));
    const auto completed = [&](int year) {
        const print::Report report = Make(reports::TargetVsCompleted(), {{"year", year}});
        return report.body.empty() ? QStringList() : Printed(report.body[0], "Premium|Completed");
    };
    EXPECT_THAT(completed(2025), testing::Contains("10,000"));
    EXPECT_THAT(completed(2026), testing::Not(testing::Contains("10,000")));

    RecordSet pending(*db, pendingCommissionSql);
    pending.Open({{"agency", agency}, {"upTo", QDate(2026, 2, 28)}, {"bill", 0}});
    EXPECT_EQ(pending.Count(), 1) << "the bill of February has it";
}

TEST_P(ImportedYear, HasNoLateFeeForWhatTheBankPaidInTime)
{
    PayWith(false);
    // The deposit itself bears the day on which the agent heard of it, 69 days after the due date,
    // and still has neither late fee nor tax.
    EXPECT_EQ(RowsOf(*db, "select Date, PremiumAmount, LateFee, LateFeeServiceTax from PremiumDeposit join InsuranceTransaction on "
                          "TransactionInternalNo = PremiumDepositInternalNo"),
              QStringList("2026-04-20|10000|0|0"));
    EXPECT_THAT(Certified(2025), ElementsAre("10,000.00"));
    RecordSet listed(*db, PremiumDepositRegister().sql);
    listed.Open({{"dtprmStartDate", QDate(2026, 4, 1)}, {"dtprmEndDate", QDate(2026, 4, 30)}});
    EXPECT_EQ(listed.Current().Date("Date"), QDate(2026, 2, 10)) << "which the message names";

    // The agent finds the receipt.
    EntityModule deposit(*db, PremiumDeposit());
    // A date that the agent sets himself wins over the due date: with 2 April the 10,000 leave the
    // certificate of 2025 and appear in that of 2026.
    deposit.FormShowRecord(db->Int("select PremiumDepositInternalNo from PremiumDeposit"));
    deposit.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 4, 2);
    deposit.FormSave();
    EXPECT_EQ(Certified(2025), QStringList());
    EXPECT_THAT(Certified(2026), ElementsAre("10,000.00"));
}

// A quarterly policy has become a yearly one. The file's new date pays the last quarter and the first year.
TEST_P(ImportedYear, AReturnedChequeHasPaidNothingOfTheTermsBefore)
{
    const ClockAt now{QDate(2026, 12, 26)};
    RaiseKeyCounters(*db);
    DataLine line{
        .policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 1, 10}, .modeMonths = 3, .paise = 1'000'00};
    const auto import = [&](QDate fup) {
        line.fup = fup;
        importing::SaveImport(importing::Analyse(TextOf({line}), importing::Layout::BuiltIn()));
    };
    import({2025, 7, 1});
    import({2025, 10, 1});
    line.modeMonths = 12;
    // The import below pays two dues on different terms: 1,000 for the quarter from 10 October
    // 2025 and 4,000 for the year from 10 January 2026.
    line.paise = 4'000'00;
    import({2027, 1, 1});
    for (const char* unpaid : {"2026-01-10|Y", "2025-10-10|Q"}) {
        EntityModule deposit(*db, PremiumDeposit());
        // A returned deposit has a BounceDate and drops out of this query, so the second round
        // takes the one before it. The yearly due opens first, then the quarterly one with its
        // former mode.
        deposit.FormShowRecord(db->Int("select max(PremiumDepositInternalNo) from PremiumDeposit where BounceDate is null"));
        deposit.Set().Current()["IsReturned"] = true;
        deposit.Set().Current()["BounceDate"] = Today();
        deposit.FormSave();
        EXPECT_EQ(RowsOf(*db, "select LastUnPaidPremium, Mode from PolicyProposal"), QStringList(unpaid));
    }
}
