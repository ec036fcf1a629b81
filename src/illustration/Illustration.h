#pragma once
#include "illustration/Rows.h"
#include "ledger/TermsHeld.h"
#include "ledger/Waivers.h"
#include "lines/PlanLine.h"
#include <map>
#include <memory>

struct PolicyOverTime;

// The year-by-year figures of plan lines, for every presentation:
//
//     const Illustration figures = Illustrate({{line, 30}}, {.IncludeTaxBenefit = true});
//     for (const YearRow& year : figures.Years) ...
//
// Each line is valued on its own anniversaries, and the years of all lines are added up on one day of the year.
namespace illustration {

// A priced line whose lives are loaded. Its top-ups, withdrawals, postponed payouts and instalments are those of the plan line.
struct Line : lines::PlanLine {
    Money IncomeTaxSlab{};    // Of who pays the premium. His highest slab counts for all his lines.
    int SurrenderAtAge = 0;
    QString GoalName{};           // Stands beside the line's returns.
    bool IsPrevious = false;      // A policy that the holder has already.
    ledger::TermsHeld Terms{};    // On which that has stood, year by year.
    QString Status{};             // Of it, today.
    QDate StoppedOn{};            // Its first unpaid premium, if it is paid up for less.
    ledger::Waived Waived{};      // Its premiums that nobody pays.
    bool CostsNothing = false;    // Its last premium is paid, or they are waived today.
    Money LoanTaken{};            // On it, and not repaid yet.

    std::shared_ptr<const PolicyOverTime> Stored{};    // Its record, which tells what its fund is worth.
};

struct Options {
    // The tables go on to this date, and further while a line runs or covers. With StopsAtReportUpto only its term counts, not its cover.
    QDate ReportUpto{};
    bool StopsAtReportUpto = false;

    // Tax is saved on premiums of 1,50,000 a year at most. An employer has no such limit, nor has a company that insures its key person,
    // whose returns are taxed as well.
    bool IncludeTaxBenefit = false, EmployerEmployeeIncomeTaxRule = false, KeyManMode = false;
    Money CorporateIncomeTaxSlab{};
    bool ExcludeServiceTax = false;

    bool IncludePreviousPolicy = false, IncludeLAInMaturity = true;
    bool MaturityInstallment = false;    // Lines with an InstallmentPeriod pay their maturity in instalments.
    bool NCOForYield = true;             // A pension yields its amount at vesting, not its annuities.
    int BenefitStartAge = 0;

    Money ReturnReinvestmentRate{}, LoanReinvestmentRate{};    // 0: nothing is reinvested.
    bool ReturnsSec88 = false;                                 // Reinvested returns save tax.

    // The break-even analysis pays premiums from returns, from their interest and from loans. It runs if one of these three is on.
    bool Survival = false, SurvivalInterest = false, Loan = false;
    bool TakeLoanWhenAvailable = false;    // Else only when the loan covers all that is due.
    int BreakEvenFromYear = 0;

    std::vector<int> EarlyDeathYears{};    // Up to three; the first is also the year in which an illness is found.
    int DisabilityPeriod = 0;

    // The further tables that are wanted.
    bool EarlyDeath = false, Disability = false, YieldOnDeath = false, OtherPremiums = false, CommissionDetail = false, BackDating = false;
    bool MedicalReport = false, BenefitIllustration = false;
    bool PlanTables = false;    // Those that only some plans have: funds, annuity options, health cover, options side by side.
};

// A line with all that was worked out for it.
struct LineRow : Line {
    const plans::TDMPlan* plan = nullptr;
    int SNo = 0;
    QString HolderName{};
    int EntryAge = 0;
    // The years that are shown: a line for life gets a term, and a surrender or a stop of premiums shortens them.
    int ShownTerm = 0, ShownPPT = 0;
    Money GARate{}, FullMaturityAmount{};

    std::vector<LineYear> Years{};
    int FirstRow = 0;           // The row of Illustration::Years in which they begin.
    bool LacksRates = false;    // What it pays is missing or too low, since the tariff lacks rates of the plan.

    // What its returns consist of.
    Money SAForBreakup{}, Bonus{}, FAB{}, GAAmount{}, LoyaltyAddition{}, TotalPremiumReturn{}, SBAmount{}, AdditionalBenefit{}, UnitValue{};
    Money InstalmentInterest{};      // By how much the instalments of its maturity exceed that.
    Money VestingAmount{};           // Of a pension.
    Figure MaturityInstallment{};    // Where the maturity is paid in instalments: the first one.

    std::map<QString, ModePremium> OtherModes{};    // By the letters Y, H, Q, S and P.
    Figure PerDayPremium{};
    std::vector<Figure> MemberPremiums{};    // In the order of Members.
    CommissionRow Commission{};
    std::optional<BackDatingRow> BackDating{};

    FundProjection Fund{};
    std::vector<FundProjection> FundOptions{};    // At the other rates of growth.
    std::vector<ChargeRow> Charges{};
    std::vector<AnnuityRow> AnnuityOptions{};
    bool HasOtherRates = false;    // Its own bonus or loyalty rates aren't the declared ones, by which the annuity options are compared.
    std::vector<HealthRow> HealthCover{};
    std::optional<DependantRow> Dependant{};
    bool HasBenefitIllustration = false;

    QDate MaturityDate() const { return DOC.addYears(ShownTerm); }
};

// A proposer who pays premiums, with the years of his lines alone.
struct Payer {
    int ProposerInternalNo;
    Money IncomeTaxSlab{};
    std::vector<YearRow> Years{};
};

struct Illustration {
    std::vector<LineRow> Lines;
    QDate StartDate, ReportUpto;
    int HolderInternalNo = 0;    // The oldest holder: the ages in the tables are his.
    QDate HolderBirthDate;
    std::vector<Payer> Payers;
    bool IsGroup = false;    // The lines have several holders or proposers.

    std::vector<YearRow> Years;
    std::vector<HolderYear> HolderYears;    // Of a group.

    Money MaxNormalRiskCover, MaxAccidentRiskCover, TotalPremiumPaid, TotalReturn, TotalVestingAmount;
    Money TotalTaxSaved;                                   // On the premiums.
    Figure YieldWithoutTaxBenefit, YieldWithTaxBenefit;    // In KeyManMode the first is after all taxes, and there is no second.
    std::vector<BreakupRow> MaturityBreakup;
    std::vector<CalendarRow> ReturnCalender;
    std::vector<SettlementRow> Settlements;

    std::vector<ReturnReinvestmentRow> ReturnReinvestment;
    std::vector<LoanReinvestmentRow> LoanReinvestment;
    std::vector<BreakEvenRow> BreakEven;
    Money ReinvestmentInterest, LoanRecyclingGain, BreakEvenInvestment;
    Money ReturnsSpent;    // They have bought an annuity, or were paid before the presentation.
    Money GetTotalReturn() const { return TotalReturn - ReturnsSpent + ReinvestmentInterest; }

    // The cases are: the years of death; the plan's options; an early and a late stage; a disease in the years 5, 10, 15 and 20; bonus at
    // 4 %, at 8 % and as declared. A group has only the last table.
    std::vector<ScenarioRow> EarlyDeath, PlanOptions, IllnessStages, DiseaseYears, BenefitIllustration;
    std::vector<YearRow> Disability;
    std::vector<MedicalRow> MedicalReport;

    QStringList PlanNotes;
    QString LoanRateText;    // "@ 9.50% (Plan 814), @ 9.00% (Plan 820)"; plans without loans aren't named
};

// Refuses a line without a plan or without a premium. Texts are in the language of the moment.
Illustration Illustrate(std::vector<Line> lines, const Options& options);

// The line goes on as long as its holder lives, so that the report says where it ends.
bool IsLifelong(const Line& line);
// The day on which the years of these lines begin: the latest commencement in the earliest calendar year.
QDate GetPresentationStartDate(const std::vector<Line>& lines);
// The line of the oldest holder.
const Line& OldestOf(const std::vector<Line>& lines);
// The years of a group with a row of its own for each holder's return, which bears his name.
std::vector<YearRow> YearsByBeneficiary(const Illustration& group);
// The yield of one case of a table.
Figure YieldOf(const std::vector<ScenarioRow>& rows, int scenario);

}
