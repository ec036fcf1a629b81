#pragma once
#include "figures/SoldPlans.h"
#include "presentations/family/PolicyDetail.h"
#include "quotations/Keyman.h"
#include "quotations/Quotation.h"
#include "quotations/calculator/Calculator.h"
#include "reports/Settings.h"
#include "reports/policies/Reports.h"

// The places in which a client sees a figure. Each goes the way of the program: what the user would type, choose or print.
namespace places {

enum Question { Premium, Maturity, OnTheWay, SurrenderValue, Loan, Yield };
inline const QStringList questions{"premium", "maturity", "benefits on the way", "surrender value", "loan", "yield"};

using Figures = std::map<Question, Money>;
struct Place {
    QString name;
    std::function<std::optional<Figures>(const Sale&)> ask;    // none: it doesn't offer the plan, and says so
};

inline QVariant JointHolder(const Sale& sale) { return sale.plan->Row().JointLife ? QVariant(12) : QVariant(); }

// A figure as it is printed. "n/a" is none.
inline Money Read(const QString& printed) { return Money::FromText(QString(printed).remove(',')); }

inline std::optional<Figures> AskQuotation(const Sale& sale)
{
    EntityModule quotation(Db(), Quotation());
    quotation.FormRefresh();
    Type(quotation.Set().Current(), {{"HolderInternalNo", sale.wish.HolderInternalNo}, {"JointHolderInternalNo", JointHolder(sale)}});
    const Row line = quotation.Set("QuotationDetail").Add();
    TypePlan(line, sale);
    return Figures{{Premium, line.Amount("Premium")}, {Maturity, line.Amount("MaturityAmount")}};
}

inline std::optional<Figures> AskPolicy(const Sale& sale)
{
    if (sale.plan->traits.unitLinked) return {};    // The client chooses the premium, and the policy suggests none.
    EntityModule policy(Db(), Policy());
    policy.FormShowRecord(sale.policy);
    return Figures{{Premium, policy.Set().Current().Amount("SuggestedPremium")}};
}

inline std::optional<Figures> AskCalculator(const Sale& sale)
{
    calculator::Calculator pages(Db());
    pages.Refresh();
    const Row page = pages.Module(pages.IndexOf("tsPremium")).Set().Current();
    page["BirthDate"] = sale.wish.HolderBirthDate;
    if (sale.plan->Row().JointLife) page["JointBirthDate"] = QDate(1993, 11, 1);
    TypePlan(page, sale);
    return Figures{{Premium, page.Amount("Premium")}, {Maturity, page.Amount(lines::IsPension(*sale.plan) ? "Annuity" : "MaturityAmount")}};
}

inline std::optional<Figures> AskCalculatorOfValues(const Sale& sale)
{
    calculator::Calculator pages(Db());
    pages.Refresh();
    pages.ShowPolicy(sale.policy);
    const Row page = pages.Module(pages.IndexOf("tsSurrenderValue")).Set().Current();
    return Figures{{SurrenderValue, page.Amount("SurrenderValue")}, {Loan, page.Amount("LoanAvailable")}};
}

inline std::optional<Figures> AskKeyman(const Sale& sale)
{
    EntityModule keyman(Db(), Keyman());
    keyman.FormRefresh();
    const Fields& fields = keyman.entity.pages[0].fields.back().fields;
    if (!lines::IsOffered(std::ranges::find(fields, QString("PlanInternalNo"), &Field::column)->codes, sale.wish.PlanInternalNo)) return {};
    const Row k = keyman.Set().Current();
    k["HolderInternalNo"] = sale.wish.HolderInternalNo;
    TypePlan(k, sale);
    return Figures{{Premium, k.Amount("Premium")}};
}

inline std::optional<Figures> AskStatusReport(const Sale& sale)
{
    const print::Report report = Make(reports::PolicyStatus(), {{"policies", sale.policy}, {"address", false}});
    return Figures{{SurrenderValue, Read(Printed(report.body[0], "Surr. Value").value(0))},
                   {Loan, Read(Printed(report.body[0], "Tot.Loan Available").value(0))}};
}

inline std::optional<Figures> AskSurrenderLetter(const Sale& sale)
{
    const print::Report letter = Make(reports::SurrenderValueLetter(), {{"record", sale.policy}});
    return Figures{{SurrenderValue, Read(After(letter.body, "Surrender Value :").value(0))},
                   {Loan, Read(After(letter.body, "Total Loan Available :").value(0))}};
}

inline std::optional<Figures> AskFamily(const Sale& sale)
{
    const family::PolicyDetail detail = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, sale.policy})).at(0);
    Figures figures{{Premium, detail.instalment},
                    {Maturity, lines::IsPension(*sale.plan) ? detail.annuity : detail.maturityAmount},
                    {OnTheWay, detail.survivalAmount},
                    {SurrenderValue, detail.surrenderValue.value_or(0)},
                    {Loan, detail.loanAvailable.value_or(0)}};
    // A fund goes on from the units that it has, which no quotation could know.
    if (sale.plan->traits.unitLinked) figures.erase(Maturity);
    return figures;
}

}
