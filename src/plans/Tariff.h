#pragma once
#include "plans/When.h"
#include <QString>
#include <algorithm>
#include <optional>
#include <span>
#include <tuple>

class PlanTariff;

namespace plans {

// The insurer's tariff in memory. Rows<Table>(owner) are all rows of one plan (or of one code, where the table is kept by code), read
// once and sorted by their Key; Rows<Table>(owner, key...) finds those whose Key begins so. They are read anew after a save has
// written their table; whoever changes it in another way calls ForgetTariff.
//
// Rows bear the names of their tables and columns. A range whose end is empty in the table has none.
namespace tariff {

// Whose rows a table keeps.
struct OfPlan {
    using Owner = int;
};
struct OfCode {
    using Owner = QString;
};

struct InsurancePlan : OfPlan {
    int PlanInternalNo = 0;
    QString PlanNo{}, PlanName{}, PlanType{};    // type A: annuity plan
    bool WithProfit = false, NearBirthday = false, JointLife = false, InBuiltAccident = false;
    int MinimumTerm = 0, MaximumTerm = 0;        // 0: no limit
    int MinVestingAge = 0, MaxVestingAge = 0;    // 0: no limit
    Money MinSA{}, MaxSA{}, MultipleOf{};
    QDate StartDate{};
    Money GuranteedAddition{}, NormalDeathBenefit{}, AccidentDeathBenefit{};
    QString BonusType{}, FinalAdditionalBonusType{}, LoyaltyAdditionType{}, SurrenderTable{};
    bool TermRider = false, ChildTermRider = false, PremiumWaiver = false, FemaleIllness = false, CongenitalDisability = false;
    bool CashOption = false, LoanGeneral = false, LoanHousing = false, DeductLoanFromReturn = false;
    bool NonMedicalGeneral = false, NonMedicalSpecial = false;
    bool ApplicableMale = true, ApplicableFemale = true;
    auto Key() const { return std::tie(PlanInternalNo); }
};
struct Mode : OfPlan {
    QString Letter{};
    auto Key() const { return std::tie(Letter); }
};
struct BasicPremium : OfPlan {
    int Term, PremiumPayingTerm, Age, ApplicableFromYear;
    Dates Start_End;
    Range<Money> SumAssured;
    Money Amount;
    std::optional<Money> Class1;    // none: the tariff doesn't tell what an occupation costs
    Years DependantAge = Any;       // in plans priced on two lives
    auto Key() const { return std::tie(Term, PremiumPayingTerm, Age, ApplicableFromYear, Start_End.from, SumAssured.from); }
};
struct CancerCoverPremium : OfPlan {
    int CancerCoverOption, Term, Age;
    Money Rate, FemaleRate;
    auto Key() const { return std::tie(CancerCoverOption, Term, Age); }
};
struct BasicPremiumAnnuity : OfPlan {
    int Age, AnnuityOptionInternalNo;
    QString Mode;
    Years DefermentPeriod;
    QDate ApplicableDate;
    Money Rate;
    auto Key() const { return std::tie(Age, AnnuityOptionInternalNo, Mode, DefermentPeriod.from, ApplicableDate); }
};
struct AnnuityOption : OfPlan {
    int AnnuityOptionInternalNo;
    QString Name;
    bool DefaultOption;
    auto Key() const { return std::tie(AnnuityOptionInternalNo); }
};
struct AnnuityCashOption : OfPlan {
    QString Mode;
    int DefermentPeriod, Age;
    Range<Money> CashOptionGroup;
    Money Rate;
    auto Key() const { return std::tie(Mode, DefermentPeriod, CashOptionGroup.from); }
};
struct Bonus : OfCode {    // BonusType
    int Revision;          // 0 declared, 1 revisionary
    QDate ValuationOn;
    Years Term;
    Range<Money> SumAssured;
    Dates Doc;    // to 9999: the rate in force
    Money Rate;
    auto Key() const { return std::tie(Revision, ValuationOn); }
};
struct FinalAdditionalBonus : OfCode {    // FinalAdditionalBonusType
    Years PremiumPaid;
    Range<Money> SumAssured;
    Money Rate;
    auto Key() const { return std::tie(PremiumPaid.from); }
};
struct IllustrationBonus : OfPlan {
    Years Term;
    Range<Money> Sa;
    Money Option4Percent, Option8Percent;
    auto Key() const { return std::tie(Term.from, Sa.from); }
};
struct Loyalty : OfPlan {
    Range<Money> SumAssured;
    Years Age, Year, Term;
    Money Rate;
    auto Key() const { return std::tie(Year.from); }
};
struct PlanDefaultValue : OfPlan {
    Money LoyaltyAmount;
    QString LoyaltyBasedOn;
    bool BonusAsPerIllustration;
    int AnnuityOptionInternalNo;
    auto Key() const { return std::tie(LoyaltyBasedOn); }
};
struct RiderPremium : OfPlan {    // 0: for every plan
    int RiderInternalNo, Term, PremiumPayingTerm, Age;
    Dates Applicable;
    Money Rate, FemaleRate;
    QString Relationship;
    auto Key() const { return std::tie(RiderInternalNo, Age, Term, PremiumPayingTerm, Applicable.from); }
};
struct TermRider : OfPlan {    // on the proposer's life
    int Term;
    Years Age;
    Money TermRiderRate;
    auto Key() const { return std::tie(Term, Age.from); }
};
struct ChildRiderPremium : OfPlan {    // 0: for every other plan
    int RiderInternalNo, DefermentPeriod, ProposerAge, Age;
    Dates Applicable;
    Money Rate;
    auto Key() const { return std::tie(RiderInternalNo, DefermentPeriod, ProposerAge, Age); }
};
struct Surrender : OfCode {    // FactorTable
    int PolicyTerm;
    Money Duration, SurrenderFactor;
    auto Key() const { return std::tie(PolicyTerm, Duration); }
};
struct SurrenderGsv : OfPlan {
    int Term, Year;
    Money Rate;
    auto Key() const { return std::tie(Term, Year); }
};
struct SurrenderGsvBonus : SurrenderGsv {};
struct SurvivalBenefit : OfPlan {
    int Term, PremiumPayingTerm, Month;    // 0: every term
    auto Key() const { return std::tie(Term, PremiumPayingTerm, Month); }
};
struct Mortality : OfPlan {
    int Age;
    Money YlyPremium, HlyPremium;
    auto Key() const { return std::tie(Age); }
};
struct Expense : OfPlan {    // of plan 140, for each premium
    QString Mode;
    Money SumAssured, TotalCharge;
    auto Key() const { return std::tie(Mode, SumAssured); }
};
struct PlanNAVReturn : OfPlan {
    int FundInternalNo = 0;
    Money NAV{}, AnnualReturn{};
    bool DefaultFund = false;
    auto Key() const { return std::tie(FundInternalNo); }
};
struct Company : OfCode {    // CompanyShortName
    QDate BonusVestedUpto;
    auto Key() const { return std::tie(BonusVestedUpto); }
};
struct Revival : OfCode {    // Mode
    int ExtraMonth;
    Money Percent6, Percent75;
    auto Key() const { return std::tie(ExtraMonth); }
};

}

template<class Rate> const std::vector<Rate>& Rows(const typename Rate::Owner& owner);

template<class Rate, class Wanted> struct KeyOrder {    // by as many leading values as are wanted
    template<size_t... I> static auto Leading(std::index_sequence<I...>, const auto& key) { return std::tie(std::get<I>(key)...); }
    static auto Of(const Rate& row) { return Leading(std::make_index_sequence<std::tuple_size_v<Wanted>>(), row.Key()); }
    bool operator()(const Rate& row, const Wanted& wanted) const { return Of(row) < wanted; }
    bool operator()(const Wanted& wanted, const Rate& row) const { return wanted < Of(row); }
};
template<class Rate, class First, class... More>
std::span<const Rate> Rows(const typename Rate::Owner& owner, const First& first, const More&... more)
{
    using Wanted = std::tuple<const First&, const More&...>;
    const auto& all = Rows<Rate>(owner);
    const auto [from, to] = std::equal_range(all.begin(), all.end(), Wanted(first, more...), KeyOrder<Rate, Wanted>());
    return {from, to};
}

// The plan's master row; one with PlanInternalNo 0 when it is missing.
const tariff::InsurancePlan& PlanRow(int plan);
const PlanTariff& TaxOf(int plan);    // on its premiums

void ForgetTariff();
int TariffReads();    // SQL statements run for it so far

}
