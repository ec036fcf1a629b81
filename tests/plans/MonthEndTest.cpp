#include "fixtures/EveryPlan.h"
#include "plans/PlanTest.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

// What a policy pays on some of its anniversaries, with its premiums paid up to each of them.
QStringList Benefits(const TDMPlan& plan, BenefitArgs args, QDate doc)
{
    args.DOC = args.AsOnDate = args.FUP = doc;
    args.CashOption = true;
    args.Premium = plan.CalcPremiumWithWorking(args);
    QStringList figures;
    for (const int year : {3, 5, 7, 15, args.Term}) {
        args.AsOnDate = doc.addYears(year);
        args.FUP = doc.addYears(args.PremiumPayingTerm ? std::min(year, args.PremiumPayingTerm) : year);
        figures << QString("year %1: %2 premiums, maturity %3, payouts %4, death %5, paid-up %6")
                       .arg(year)
                       .arg(GetNoofPremiumPaid(args.Mode, doc, args.FUP))
                       .arg(plan.CalcMaturityValue(args).ToText(), plan.CalcSurvivalBenefit(args).ToText(), plan.CalcDeathClaimValue(args).ToText(),
                            plan.CalcPaidUpValue(args).ToText());
    }
    return figures;
}

class MonthEnd : public PlanTest {
    const ClockAt clock{QDate(2026, 12, 26)};
};

// Unit-linked plans are left out: their funds grow by the day.
TEST_F(MonthEnd, PoliciesOfALastDayPayAsThoseOfTheFifteenth)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const TDMPlan* plan : sample::EveryPlan())
        for (const QDate last : {QDate(2016, 2, 29), QDate(2015, 1, 31)}) {
            const QDate middle(last.year(), last.month(), 15);
            int age = 30;
            while (age != 29 && sample::TermsFor(*plan, middle, age).empty()) age = (age + 1) % 100;
            const std::vector<int> terms = sample::TermsFor(*plan, middle, age);
            if (terms.empty() || plan->traits.unitLinked) continue;
            for (BenefitArgs proposal : sample::ProposalsFor(*plan, middle, age, terms[terms.size() / 2])) {
                if (proposal.Mode == "H" || proposal.Mode == "S") continue;
                proposal.HolderBirthDate = middle.addYears(-age).addDays(-10);
                const QStringList usual = Benefits(*plan, proposal, middle), figures = Benefits(*plan, proposal, last);
                const auto [left, right] = std::ranges::mismatch(usual, figures);
                if (left == usual.end()) continue;
                ADD_FAILURE() << "Plan " << plan->traits.planNo << ", " << proposal << ", from " << qPrintable(last.toString(Qt::ISODate)) << ": "
                              << qPrintable(*right) << " against " << qPrintable(*left);
                break;
            }
        }
}

}
}
