#include "core/Amounts.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "quotations/calculator/Inputs.h"

using namespace entity;

namespace calculator {
namespace {

const Needs ofDues{{"CommencementDate", "Date Of Comm."}, {"CalculationDate", "Calculation Dt"},      {"FUP", "FUP"},
                   {"PlanInternalNo", "Plan No"},         {"PremiumPayiTerm", "Premium Paying Term"}, {"Mode", "Mode"}};
constexpr int mostInstalments = 1'200;

// Each instalment is taxed by its policy year, at the rates of the day of payment.
Money TaxOnPremiums(const lines::PlanLine& line, int count)
{
    if (!line.Plan()->IsServiceTaxApplicable(line.DOC)) return {};
    Money tax;
    for (int i = 0; i < count; ++i) {
        const int year = WholeYearsApart(DateAddMonths(i * GetModeMonths(line.Mode), line.FUP), line.DOC) + 1;
        tax += Percent(line.Premium, plans::TaxOf(line.PlanInternalNo).On({line.PlanInternalNo, year, line.PremiumPayingTerm, line.AsOnDate}));
    }
    return RoundAmount(tax);
}

void ShowLateFee(Row page)
{
    Refuse(page.Int("InstallmentsPaid") < 0 || page.Int("InstallmentsPaid") > mostInstalments, "Invalid No of Installment", "InstallmentsPaid");
    RefuseNegative(page, {"Premium"});
    const lines::PlanLine line = LineOf(page);
    const bool complete = HasAll(page, ofDues);
    const QDate lastDue = complete ? std::min(line.AsOnDate, plans::LastDue(line)) : QDate();
    page["InstallmentsDue"] = complete ? GetDueInstalmentCount(line.Mode, line.FUP, lastDue) : QVariant();
    if (!page.Woke("InstallmentsPaid")) page["InstallmentsPaid"] = page.Value("InstallmentsDue");

    plans::Arrears owed;
    if (const int count = page.Int("InstallmentsPaid"); complete && line.Premium > 0 && count > 0)
        owed = {.Premiums = line.Premium * count,
                .LateFee = line.Plan()->CalcRevivalLateFee(line, count),
                .ServiceTax = TaxOnPremiums(line, count),
                .LateFeeServiceTax = line.Plan()->CalcLateFeeWithTax(line, count)};
    page["LateFee"] = owed.LateFee;
    page["LateFeeUpto"] = owed.LateFee != 0 ? plans::GetLateFeeValidity(line.FUP, line.AsOnDate) : QDate();
    page["ServiceTax"] = owed.ServiceTax;
    page["LateFeeServiceTax"] = owed.LateFeeServiceTax;
    page["TotalDue"] = owed.Total();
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
            LoadPolicy};
}

}
