#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <array>
#include <optional>
#include <vector>

// The rows of an illustration's tables. Rates and yields are in percent; a figure that could not be found is empty.
namespace illustration {

using Figure = std::optional<Money>;

// One year. Premiums are paid during the year that begins on its date, returns are received on that date.
struct YearRow {
    QDate Date{};
    int Year = 0, Age = 0;    // The first year is 1.
    Money NormalRiskCover{}, AccidentRiskCover{};
    Money AnnualPremium{};          // What is paid, with tax and top-ups.
    Money ServiceTax{};             // The tax in it.
    Money ActualAnnualPremium{};    // What falls due in the year, without tax: income tax is saved on this.
    Money BoughtWithReturns{};      // What of it buys an annuity with that year's returns, which are not in hand then.
    Money TaxSaved{}, NetPremium{};
    Money TotalNetPremium{};            // What has been paid by then, less the tax saved.
    Money LicReturn{}, YlyAnnuity{};    // The annuity is part of the return.
    Money LumpSumAmount{};              // What a plan offers in place of its returns.
    Money SurrenderValue{}, SurrenderValueAfterTax{}, NewLoanAvailable{}, TotalLoanAvailable{};
    bool LacksValues = false;    // These four can't be worked out, since the tariff lacks the rates of a plan.
    Money JointCoverPrimary{}, JointCoverSpouse{}, JointCoverPrimaryThenSpouse{}, JointCoverSpouseThenPrimary{}, JointCoverBoth{};
    Money CashInHand{}, NetPremiumPaid{};    // Return less premium, and premium less return; neither is below 0.
    Money NetCashInHand{};                   // The cash in hand from the age at which benefits start.
    Figure YieldOnRiskCover{};               // If the holder dies in this year.
    QString GoalName{};                      // Whom or what the return is for.

    // The agent may type these into the table.
    QString ShortRemark{};
    std::optional<int> ChildAge{};
};

// A year of one plan line, on its own anniversary.
struct LineYear : YearRow {
    Money BenefitDue{};    // The return before a maturity is spread over instalments.
    Money PaidAhead{};     // The premiums in the cover that were paid in advance: they come back with a claim.
    Money LoanInterestRate{};
};

struct HolderYear : YearRow {
    int HolderInternalNo = 0;
    QString HolderName{};
};

struct BreakupRow {
    QString TypeOfReturn, Label;
    Money Amount;
};

struct ReturnReinvestmentRow {
    QDate Date;
    Money AmountInvested{}, TaxSaved{}, InterestEarned{}, NetValue{}, InvestmentGrowth{};
};

struct LoanReinvestmentRow {
    QDate Date;
    Money LoanInHand{}, InterestPayable{}, InterestEarned{}, TaxOnInterest{}, NetGain{}, NetGainCompoundValue{}, EffectiveRiskCover{};
};

struct BreakEvenRow {
    QDate Date;
    Money AnnualPremium{}, InterestOnPrevLoan{}, NetPremium{}, TotalLiability{}, NetLicReturn{}, InterestEarned{};
    Money LoanRequired{}, LoanAvailable{}, LoanTaken{}, PaymentSelf{}, Surplus{}, CompoundValue{}, NetLicReturnSaving{};
};

// A financial year, with what is received in each month from April on.
struct CalendarRow {
    int FirstYear;
    std::array<Money, 12> Months{};
};

// What maturities of one date pay if they are taken in instalments over 2 to 10 years.
struct SettlementRow {
    QDate Date;
    QString Mode;
    Money Amount{};    // The maturities; it stands in one row of the date only.
    std::array<Money, 9> Instalments{};
};

// A year of a table that compares up to four cases: years of death, options of a plan, stages of an illness.
struct ScenarioRow {
    struct Case {
        Money Premium{}, Return{}, RiskCover{}, Surrender{};
    };
    QDate Date{};
    int Year = 0, Age = 0;
    std::array<Case, 4> Cases{};
};

// An instalment period of a unit account.
struct FundRow {
    QDate Date;
    Money NAV{}, Premium{}, Topup{}, Withdrawl{};
    Money UnitPurchase{}, AmountPurchase{}, UnitDeducted{}, AmountDeducted{};
    Money TotalUnit{}, UnitValue{}, SurrenderValue{};    // At its end.
};
struct FundProjection {
    Money AnnualReturn{};
    std::vector<FundRow> Rows{};
    Figure Yield{};
};

// The charges of a unit account in one policy year.
struct ChargeRow {
    QDate Date;
    int Age = 0;
    Money Premium{}, AllocationCharge{}, NetAllocation{};
    Money TermRider{}, AccidentRider{}, CriticalIllness{}, HCB{}, MSB{}, ServiceTax{}, FlatFee{}, AdminCharge{}, PolicyCharge{}, GuaranteeCharge{};
    Money FMC{}, Total{};
};

// What one annuity option of a pension pays.
struct AnnuityRow {
    int AnnuityOptionInternalNo;
    QString Description;
    Figure AnnuityYly{}, AnnuityHly{}, AnnuityQly{}, AnnuityMly{};
    Figure CommutationAmount{}, CommutationAnnuity{}, Interest{};
};

// What a disabled dependant gets at maturity.
struct DependantRow {
    int Age;
    Money MaturityAmount, Lumpsum;
    std::array<Figure, 4> Annuities{};    // Yearly, half-yearly, quarterly and monthly.
};

// The limits of one insured member in one policy year.
struct HealthRow {
    QDate Date;
    QString Name;
    int Age;
    Money NonICUIDB{}, NonICUMaximumAmount{}, ICUIDB{}, ICUMaximumAmount{}, DCPB{}, DCPBMaximumAmount{}, OSB{}, OSBMaximumAmount{};
    Money GroupA{}, GroupB{}, GroupC{};
};

struct MedicalRow {
    QString HolderName, Type;
    Money SUC;    // The sum under consideration.
    QString OtherReport, NMSReport, NMPReport;
};

// The instalment of a line in another mode, with tax.
struct ModePremium {
    Figure FirstYear{}, SecondYear{};    // The second is empty where no tax is due.
    Figure WithoutClassExtra{};          // The first, if the holder's work were no danger. Empty if it is none.
};

struct CommissionRow {
    Figure Commission1YearPerc{}, Commission1Year{}, CommissionBonus{}, Commission1YearTotal{};
    Figure Commission2YearPerc{}, Commission2Year{}, CommissionRemainingYearPerc{}, CommissionRemainingYear{};
    Money CommissionTotal{};
};

struct BackDatingRow {
    QDate SuggestedDOC;
    int SuggestedTerm;
    Figure NewPremium{}, BackDatingInterest{}, BackDatingSaving{};
    bool IsRecommended() const { return BackDatingSaving > Money(); }
};

}
