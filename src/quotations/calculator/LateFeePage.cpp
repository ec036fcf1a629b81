/*
 * Shows what an unpaid policy owes on the calculation date: instalments due, late fee, the day up
 * to which that fee holds, the taxes and the total. A change on the page runs ShowLateFee, which
 * reads the inputs into a plan line, lets PolicyOf take the stored dues or build equal ones, and
 * writes the results back. Calculate only demands the inputs, and Load fills the page from a
 * stored policy.
 */
#include "core/Modes.h"
#include "platform/system/Today.h"
#include "quotations/calculator/Inputs.h"
#include "worth/Worth.h"

using namespace entity;

namespace calculator {
namespace {

// Premium is left out, because the number of instalments due can be shown without it. Calculate
// adds it to a copy of this list.
const Needs ofDues{{"CommencementDate", "Date Of Comm."}, {"CalculationDate", "Calculation Dt"},      {"FUP", "FUP"},
                   {"PlanInternalNo", "Plan No"},         {"PremiumPayiTerm", "Premium Paying Term"}, {"Mode", "Mode"}};
constexpr int mostInstalments = 1'200;

// A stored policy has its own premiums until something else is typed over what they follow from.
plans::UnpaidPolicy PolicyOf(Row page, const lines::PlanLine& line)
{
    // The stored instalment is compared with the page's Premium, since Load puts exactly that
    // amount there. One difference in these six values is enough to give up the stored dues.
    const auto terms = [](const plans::TPolicyDetail& p, Money premium) {
        return std::tuple(p.PlanInternalNo, p.DOC, p.PremiumPayingTerm, p.Mode, premium, p.FUP);
    };
    const TdmPolicy stored(page.Int("PolicyPropInternalNo"));
    plans::UnpaidPolicy policy = stored;
    if (terms(stored, stored.Instalment) != terms(line, line.Premium)) {
        // This replaces the whole stored policy, so IsTaxed and Dues have to be set after it.
        policy = {line};
        policy.IsTaxed = true;
        policy.Dues = plans::EqualDues(line, GetInstalmentsInYears(line.Mode, line.PremiumPayingTerm));
        // With Mode "P" no due later than DOC stays. With other modes the dues after the last
        // premium go.
        std::erase_if(policy.Dues, [&](const plans::Flow& due) {
            return line.Mode == "P" ? due.Date > line.DOC : IsAfterLastPremium(line.PremiumPayingTerm, line.Mode, line.DOC, due.Date);
        });
    }
    policy.AsOnDate = line.AsOnDate;
    return policy;
}

void ShowLateFee(Row page)
{
    Refuse(page.Int("InstallmentsPaid") < 0 || page.Int("InstallmentsPaid") > mostInstalments, "Invalid No of Installment", "InstallmentsPaid");
    RefuseNegative(page, {"Premium"});
    const lines::PlanLine line = LineOf(page);
    // Nobody pays for a policy that was surrendered or ended by a claim, or that a death has left to claim.
    const std::optional<Worth> stored =
        page.Has("PolicyPropInternalNo") ? std::optional(Worth::Of(page.Int("PolicyPropInternalNo"), Today())) : std::nullopt;
    const bool complete = HasAll(page, ofDues) && (!stored || stored->state == Worth::Open);
    const plans::UnpaidPolicy policy = complete ? PolicyOf(page, line) : plans::UnpaidPolicy();
    // Only a count that was just entered is refused. An older one that has become too large is
    // replaced by the number due a few lines below.
    Refuse(complete && page.Woke("InstallmentsPaid") && page.Int("InstallmentsPaid") > int(policy.Dues.size()), "Invalid No of Installment",
           "InstallmentsPaid");    // So many are not left to pay.
    // Empty means that the inputs don't allow an answer, while 0 means that nothing is due any
    // more.
    page["InstallmentsDue"] = !complete ? QVariant() : policy.IsOver(line.AsOnDate) ? 0 : plans::GetArrears(policy, line.AsOnDate).Count;
    if (!page.Woke("InstallmentsPaid")) page["InstallmentsPaid"] = page.Value("InstallmentsDue");
    const plans::Arrears owed = line.Premium > 0 ? plans::GetPrice(policy, page.Int("InstallmentsPaid")) : plans::Arrears();
    page["LateFee"] = owed.LateFee;
    page["LateFeeUpto"] = owed.ValidUpto;
    page["ServiceTax"] = owed.ServiceTax;
    page["LateFeeServiceTax"] = owed.LateFeeServiceTax;
    page["TotalDue"] = owed.Total();
}

void Load(Row page, const TdmPolicy& policy)
{
    // LoadPolicy goes first, so that Premium ends up as the instalment that PolicyOf compares
    // with.
    LoadPolicy(page, policy);
    page["Premium"] = policy.Instalment;
}

void Calculate(Row page)
{
    Needs needs = ofDues;
    needs.push_back({"Premium", "Premium"});
    Require(page, needs);
}
}

Page LateFeePage()
{
    const Format rupees{"#,0"};
    return {"&Late Fee",
            {.name = "tsLateFee",
             .caption = "LateFee",
             .newRow = [](Row page) { page["CalculationDate"] = Today(); },
             .rules = {TermsRule(), AnyChange(ShowLateFee)},
             .save = Calculate,
             .pages = {{"General",
                        {PolicyField(),
                         {"Date Of Comm :", "CommencementDate", NoDate()},
                         PlanField(),
                         {"PP Term :", "PremiumPayiTerm", NoNumber()},
                         Choice("Mode :", "Mode", {}),
                         {"Premium :", "Premium", NoAmount()},
                         {"FUP :", "FUP", NoDate()},
                         {"Calculation Dt :", "CalculationDate", NoDate()},
                         {"Installments Paid :", "InstallmentsPaid", NoNumber()},
                         {"Installments Due :", "InstallmentsDue", ReadOnly, NoNumber()},
                         {"", ""},
                         Result("Late Fee :", "LateFee"),
                         {"Late Fee Upto :", "LateFeeUpto", ReadOnly, NoDate()},
                         {"GST (Premium) :", "ServiceTax", ReadOnly, NoAmount(), rupees},
                         {"GST (Late Fee) :", "LateFeeServiceTax", ReadOnly, NoAmount(), rupees},
                         Result("Total Due :", "TotalDue")}}}},
            Load};
}

}
