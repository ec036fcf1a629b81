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

struct InsurancePlan {
    using Owner = int;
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
struct Mode {
    using Owner = int;
    QString Letter{};
    auto Key() const { return std::tie(Letter); }
};
struct BasicPremium {
    using Owner = int;
    int Term, PremiumPayingTerm, Age, ApplicableFromYear;
    Dates Start_End;
    Range<Money> SumAssured;
    Money Amount;
    std::optional<Money> Class1;    // none: the tariff doesn't tell what an occupation costs
    Years DependantAge = Any;       // in plans priced on two lives
    auto Key() const { return std::tie(Term, PremiumPayingTerm, Age, ApplicableFromYear, Start_End.from, SumAssured.from); }
};
struct CancerCoverPremium {
    using Owner = int;
    int CancerCoverOption, Term, Age;
    Money Rate, FemaleRate;
    auto Key() const { return std::tie(CancerCoverOption, Term, Age); }
};
struct BasicPremiumAnnuity {
    using Owner = int;
    int Age, AnnuityOptionInternalNo;
    QString Mode;
    Years DefermentPeriod;
    QDate ApplicableDate;
    Money Rate;
    auto Key() const { return std::tie(Age, AnnuityOptionInternalNo, Mode, DefermentPeriod.from, ApplicableDate); }
};
struct AnnuityOption {
    using Owner = int;
    int AnnuityOptionInternalNo;
    QString Name;
    bool DefaultOption;
    auto Key() const { return std::tie(AnnuityOptionInternalNo); }
};
struct AnnuityCashOption {
    using Owner = int;
    QString Mode;
    int DefermentPeriod, Age;
    Range<Money> CashOptionGroup;
    Money Rate;
    auto Key() const { return std::tie(Mode, DefermentPeriod, CashOptionGroup.from); }
};
struct Bonus {
    using Owner = QString;    // BonusType
    int Revision;             // 0 declared, 1 revisionary
    QDate ValuationOn;
    Years Term;
    Range<Money> SumAssured;
    Dates Doc;    // to 9999: the rate in force
    Money Rate;
    auto Key() const { return std::tie(Revision, ValuationOn); }
};
struct FinalAdditionalBonus {
    using Owner = QString;    // FinalAdditionalBonusType
    Years PremiumPaid;
    Range<Money> SumAssured;
    Money Rate;
    auto Key() const { return std::tie(PremiumPaid.from); }
};
struct IllustrationBonus {
    using Owner = int;
    Years Term;
    Range<Money> Sa;
    Money Option4Percent, Option8Percent;
    auto Key() const { return std::tie(Term.from, Sa.from); }
};
struct Loyalty {
    using Owner = int;
    Range<Money> SumAssured;
    Years Age, Year, Term;
    Money Rate;
    auto Key() const { return std::tie(Year.from); }
};
struct PlanDefaultValue {
    using Owner = int;
    Money LoyaltyAmount;
    QString LoyaltyBasedOn;
    bool BonusAsPerIllustration;
    int AnnuityOptionInternalNo;
    auto Key() const { return std::tie(LoyaltyBasedOn); }
};
struct RiderPremium {
    using Owner = int;    // 0: for every plan
    int RiderInternalNo, Term, PremiumPayingTerm, Age;
    Dates Applicable;
    Money Rate, FemaleRate;
    QString Relationship;
    auto Key() const { return std::tie(RiderInternalNo, Age, Term, PremiumPayingTerm, Applicable.from); }
};
struct TermRider {    // on the proposer's life
    using Owner = int;
    int Term;
    Years Age;
    Money TermRiderRate;
    auto Key() const { return std::tie(Term, Age.from); }
};
struct ChildRiderPremium {
    using Owner = int;    // 0: for every other plan
    int RiderInternalNo, DefermentPeriod, ProposerAge, Age;
    Dates Applicable;
    Money Rate;
    auto Key() const { return std::tie(RiderInternalNo, DefermentPeriod, ProposerAge, Age); }
};
struct Surrender {
    using Owner = QString;    // FactorTable
    int PolicyTerm;
    Money Duration, SurrenderFactor;
    auto Key() const { return std::tie(PolicyTerm, Duration); }
};
struct SurrenderGsv {
    using Owner = int;
    int Term, Year;
    Money Rate;
    auto Key() const { return std::tie(Term, Year); }
};
struct SurrenderGsvBonus : SurrenderGsv {};
struct SurvivalBenefit {
    using Owner = int;
    int Term, PremiumPayingTerm, Month;    // 0: every term
    auto Key() const { return std::tie(Term, PremiumPayingTerm, Month); }
};
struct Mortality {
    using Owner = int;
    int Age;
    Money YlyPremium, HlyPremium;
    auto Key() const { return std::tie(Age); }
};
struct Expense {    // of plan 140, for each premium
    using Owner = int;
    QString Mode;
    Money SumAssured, TotalCharge;
    auto Key() const { return std::tie(Mode, SumAssured); }
};
struct PlanNAVReturn {
    using Owner = int;
    int FundInternalNo = 0;
    Money NAV{}, AnnualReturn{};
    bool DefaultFund = false;
    auto Key() const { return std::tie(FundInternalNo); }
};
struct Company {
    using Owner = QString;    // CompanyShortName
    QDate BonusVestedUpto;
    auto Key() const { return std::tie(BonusVestedUpto); }
};
struct Revival {
    using Owner = QString;    // Mode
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
