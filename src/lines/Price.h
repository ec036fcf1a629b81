#pragma once
#include "lines/PlanLine.h"

// What a plan line costs and what it yields. All these need a line with a plan.
namespace lines {

// The figure that the client has named; the others follow from it.
enum class Given { Sum, Premium, Annuity, Maturity };

// The line with premium, second premium, tax and maturity amount; of a pension also purchase price and annuity. None: the tariff has no rate.
//   Sum       Accident cover, riders and bonus rates stay as they are. In a unit-linked plan the premium stays too.
//   Premium   Finds the largest sum that costs no more, and sets it with SetSum and RaiseRiders. Refuses if the least sum costs more.
//             The pension of a proposal gets the price on sale that is nearest to what its premium buys.
//   Maturity  Finds the least sum on sale that yields MaturityAmount. Refuses if none does. For a pension, that is the annuity.
std::optional<PlanLine> Price(PlanLine line, Given given = Given::Sum);
// The same, but a line without a price is refused with NoPrice.
PlanLine Priced(const PlanLine& line, Given given = Given::Sum);
// In most unit-linked plans. Plan 140 and a family's cover for treatment have a price, though a fund pays for them.
bool ClientChoosesPremium(const plans::TDMPlan& plan);
QString NoRate(const PlanLine& line);     // The message, which names plan, age and term.
QString NoPrice(const PlanLine& line);    // The same, or what the plan has against the sum assured.
// Explains a fund that is too large, since the tariff lacks the plan's mortality rates. Empty if it has them or the plan needs none.
QString NoCharges(const plans::TDMPlan& plan);
// The steps by which the line's premium comes about, and those of the annuity that it buys.
QStringList PremiumWorking(const PlanLine& line);
QStringList AnnuityWorking(const PlanLine& line);

// Sets the sum assured and what follows from it before pricing: the most accident cover, and the declared bonus rates.
void SetSum(PlanLine& line, Money sum);
void SetBonusRates(plans::BenefitArgs& policy);
// What the plan sells in place of this sum: another one where only the sums that a maturity sum gives are sold.
Money SoldSum(const plans::TPolicyDetail& policy, Money sum);
// The first sum that the plan sells, from the policy's own on upwards, or downwards by a step below 0.
std::optional<Money> NextSold(const plans::TDMPlan& plan, plans::TPolicyDetail policy, Money step);
// The most accident cover that the line may have, beside the holder's policies and the other lines.
Money AccidentLimit(const PlanLine& line);
Money FirstYearTax(const PlanLine& line);    // On one instalment, in whole rupees.

// What is paid at the end of the term when all premiums were, or those until they stop; of a pension, the first instalment of the annuity.
Money MaturityOf(const PlanLine& line);
// The line with the Units and the NAV that its fund has on a date, at a yearly growth in percent. Other lines come back as they are.
plans::BenefitArgs WithFundOn(const PlanLine& line, QDate date, Money growth);

// What the client pays into a fund is his choice, and an annuity that begins at once costs its sum assured. Other pensions have a price.
bool HasTariff(const plans::TDMPlan& pension);
// Sets the purchase price of a pension (NCO): the sum assured if that is given, else what the premium buys, else what the annuity costs.
void FindPurchasePrice(const plans::TDMPlan& plan, plans::BenefitArgs& pension, bool sumIsGiven);
// The tariff prices the plan itself, since accident cover and riders alone are no premium, and each of its riders, since none is free.
bool HasRate(const plans::TDMPlan& plan, const plans::TPolicyDetail& policy);
// What a policy or a proposal costs by the tariff. A rider without a rate costs what the user has typed for it. None: there is no rate.
std::optional<Money> SuggestedPremium(const plans::TDMPlan& plan, plans::TPolicyDetail policy, plans::Working& working = plans::NoWorking);

}
