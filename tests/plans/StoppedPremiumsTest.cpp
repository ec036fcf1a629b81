#include "core/Modes.h"
#include "fixtures/EveryPlan.h"
#include "plans/PlanTest.h"
#include "plans/Timeline.h"
#include "plans/benefits/CoverInAll.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <set>

// Whoever stops paying gets no more than one who pays on, and each premium is worth something. Every plan is tried with its shortest and its
// longest term, after each number of premiums and on many days.
namespace plans {
namespace {

const QDate doc(2014, 6, 1);

// A policy that was paid for so many months, until its holder would be 100.
class Life {
public:
    Life(const TDMPlan& plan, const BenefitArgs& sold, int monthsPaid) : plan(&plan), sold(sold), monthsPaid(monthsPaid)
    {
        const int years = std::max(sold.Term, 100 - GetAgeOnDate(false, sold.HolderBirthDate, doc));
        for (int year = 1; year <= years; ++year) received.push_back(received.back() + plan.CalcMaturityValue(After(12 * year)));
    }
    BenefitArgs After(int months) const { return After(sold, monthsPaid, months); }
    static BenefitArgs After(const BenefitArgs& sold, int monthsPaid, int months)
    {
        BenefitArgs then = sold;
        then.FUP = doc.addMonths(monthsPaid);
        then.AsOnDate = doc.addMonths(months);
        return then;
    }
    Money Received(int months) const { return received.at(months / 12); }
    Money InAll() const { return received.back(); }
    Money IfSurrendered(int months) const { return Received(months) + plan->CalcSurrenderValue(After(months)); }

private:
    const TDMPlan* plan;
    BenefitArgs sold;
    int monthsPaid;
    std::vector<Money> received{0};
};

// As it is sold to the youngest and to a man of 30.
std::vector<BenefitArgs> Trials(const TDMPlan& plan)
{
    std::vector<BenefitArgs> trials;
    std::set<int> terms;
    for (const int age : {0, 8, 12, 18, 30}) {
        std::vector<int> offered = sample::TermsFor(plan, doc, age);
        if (const auto& only = plan.traits.maturity.onlyTerms; !only.empty())
            std::erase_if(offered, [&](int term) { return !std::ranges::count(only, term); });
        if (offered.empty() || (!trials.empty() && age < 30)) continue;
        const auto [shortest, longest] = std::ranges::minmax(offered);
        for (const int term : {shortest, longest})
            for (BenefitArgs sold : sample::ProposalsFor(plan, doc, age, term)) {
                if (sold.Mode != (age == 30 ? "H" : "Y") || !terms.insert(2 * sold.Term + (age == 30)).second) continue;
                if (plan.traits.planNo == 109) sold.PremiumPayingTerm = sold.Term - 5;    // It pays its sum when premiums end.
                sold.BonusRate = 40;
                sold.HasLoyaltyAddition = false;
                sold.Premium = plan.CalcPremiumWithWorking(sold);
                trials.push_back(sold);
            }
    }
    return trials;
}

class StoppedPremiums : public PlanTest {
protected:
    const ClockAt clock{QDate(2026, 12, 26)};

    void Check(const TDMPlan& plan, const BenefitArgs& sold)
    {
        const int step = GetModeMonths(sold.Mode), all = 12 * sold.PremiumPayingTerm;
        const Life full(plan, sold, all);
        if (full.InAll() == 0) return;
        // By some tables a premium more, which brings the next payout, leaves less than that payout.
        const bool byTable = plan.traits.paidUp.form == PaidUp::Shares || !plan.traits.paidUp.monthly.empty();
        // Some bonus comes later: on the premiums paid, by another rate, or once a child's risk has begun. Plan 109 pays its sum before.
        const bool earnsMore = std::set{41, 50, 101, 102, 109, 186}.contains(plan.traits.planNo);
        const bool takesInterest = plan.traits.planNo == 113;    // on a payout, when it is taken off
        const bool keepsPayouts = !plan.traits.payouts.empty() && plan.traits.paidUp.form == PaidUp::Proportion && !plan.traits.paidUp.lessBenefits;
        const char* advice = keepsPayouts ? "\nIts payouts aren't taken off paid-up values: see paidUp.lessBenefits" : "";
        Life before(plan, sold, 0);
        for (int paid = step; paid <= all; paid += step) {
            const Life life(plan, sold, paid);
            const auto expect = [&](bool holds, const char* what, int month, Money value, Money limit) {
                if (!holds && failed.insert({plan.traits.planNo, what}).second)
                    ADD_FAILURE() << "plan " << plan.traits.planNo << ", " << sold << ", " << paid << " months paid, after " << month << ": " << what
                                  << ", " << value << " and " << limit << advice;
            };
            expect(life.InAll() <= full.InAll(), "more than of a full policy", 12 * sold.Term, life.InAll(), full.InAll());
            expect(byTable || life.InAll() >= before.InAll(), "less for a premium more", 12 * sold.Term, life.InAll(), before.InAll());
            for (int month = paid - step; month < 12 * sold.Term; month += 6) {
                const BenefitArgs then = life.After(month);
                const Money surrender = life.IfSurrendered(month), earlier = before.IfSurrendered(month);
                expect(byTable || takesInterest || surrender >= earlier, "a lower surrender value for a premium more", month, surrender, earlier);
                if (Timeline(then, plan.traits).status != "R") continue;
                const Money value = plan.CalcSurrenderValue(then), paidUp = plan.CalcPaidUpValue(then), loan = plan.CalcLoanAmount(then);
                const bool hasPaidSince = life.Received(month) > life.Received(paid);
                expect(!hasPaidSince || value <= paidUp, "a surrender value above what its payouts have left", month, value, paidUp);
                expect(loan <= value, "a loan above the surrender value", month, loan, value);
                const Money received = life.Received(month), toCome = life.InAll() - received;
                expect(paidUp <= toCome + 1, "a paid-up value above what it still pays", month, paidUp, toCome);
                expect(earnsMore || paidUp >= toCome - 1, "a paid-up value below what it still pays", month, paidUp, toCome);
                if (!plan.traits.paidUp.lessBenefits || plan.traits.paidUp.form != PaidUp::Proportion || then.FUP <= plan.GetBonusCalcDate(then))
                    continue;
                const Money cover = received + plan.CalcDeathClaimValue(then), share = PaidShare(then, then.SumAssured);
                expect(cover >= share, "a cover below the share paid for", month, cover, share);
            }
            before = life;
        }
    }

private:
    std::set<std::pair<int, std::string>> failed;
};

TEST_F(StoppedPremiums, BringNoMoreThanAFullPolicyAndNoLessThanWasPaidFor)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const TDMPlan* plan : sample::EveryPlan()) {
        // The values of three plans follow tables of the insurer that the sample tariff lacks.
        if (plan->traits.unitLinked || plan->IsAnnuity() || std::set{165, 271, 272}.contains(plan->traits.planNo)) continue;
        for (const BenefitArgs& sold : Trials(*plan)) Check(*plan, sold);
    }
}

// Whoever pays on keeps the bonus that he has. Who gets his last premiums' worth of it paid out before the end has none then.
TEST_F(StoppedPremiums, AloneTakeBonusAway)
{
    sample::LoadTariffOfEveryPlan(*db);
    int grown = 0;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (plan->traits.unitLinked || plan->traits.bonus.stopsBeforeEnd) continue;
        for (const BenefitArgs& sold : Trials(*plan)) {
            Money before;
            for (int month = 6; month < 12 * sold.Term; month += 6) {
                const Money bonus = plan->CalcVestedBonus(Life::After(sold, 12 * std::min(month / 12 + 1, sold.PremiumPayingTerm), month));
                grown += bonus > before;
                EXPECT_GE(bonus, before) << "plan " << plan->traits.planNo << ", " << sold << ", after " << month << " months";
                before = bonus;
            }
        }
    }
    EXPECT_GT(grown, 1'000);
}

// Time alone takes nothing from a surrender value, but on anniversaries, when benefits are paid out and additions change.
TEST_F(StoppedPremiums, LoseNoSurrenderValueOvernight)
{
    sample::LoadTariffOfEveryPlan(*db);
    int valued = 0;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        // Plans 113 and 159 take off what they have paid out with its interest. The bonus of 41 and 50 vests by the month, from another rate.
        if (plan->traits.unitLinked || std::set{41, 50, 113, 159}.contains(plan->traits.planNo)) continue;
        for (const BenefitArgs& sold : Trials(*plan))
            for (int month = 37; month < 12 * sold.Term; month += 5) {
                if (month % 12 == 0) continue;
                BenefitArgs then = Life::After(sold, std::max(3, sold.PremiumPayingTerm / 2) * 12, month);
                const Money today = plan->CalcSurrenderValue(then);
                then.AsOnDate = then.AsOnDate.addDays(-1);
                const Money yesterday = plan->CalcSurrenderValue(then);
                valued += today > 0;
                if (today >= yesterday) continue;
                ADD_FAILURE() << "plan " << plan->traits.planNo << ", " << sold << ", after " << month << " months: " << today << " for "
                              << yesterday;
                break;
            }
    }
    EXPECT_GT(valued, 2'000);
}

// One premium more lowers no value, whether it was paid on its day or late. Only the tables of some plans, which go by full years, take more off for
// a payout than it pays: who has paid for all of its year then has less left. That of plan 129 also falls before.
TEST_F(StoppedPremiums, WouldHaveLoweredNoValue)
{
    sample::LoadTariffOfEveryPlan(*db);
    std::set<int> valued, lessByTable;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        const int no = plan->traits.planNo;
        const std::vector<int> terms = sample::TermsFor(*plan, doc, 30);
        // The bonus of plans 41 and 50 vests by the month, from another rate. Plans 271 and 272 become another plan on the way.
        if (plan->traits.unitLinked || std::set{41, 50, 271, 272}.contains(no) || terms.empty()) continue;
        std::set<QString> modes;
        for (BenefitArgs sold : sample::ProposalsFor(*plan, doc, 30, terms[terms.size() / 2])) {
            const int step = GetModeMonths(sold.Mode);
            if (!QString("YHQM").contains(sold.Mode) || !modes.insert(sold.Mode).second) continue;
            sold.HasLoyaltyAddition = false;
            sold.Premium = plan->CalcPremiumWithWorking(sold);
            const auto falls = [&](int paid, int month) {
                const BenefitArgs before = Life::After(sold, paid, month), after = Life::After(sold, paid + step, month);
                const Money surrender = plan->CalcSurrenderValue(after), paidUp = plan->CalcPaidUpValue(after);
                if (surrender > 0) valued.insert(no);
                const Money less = std::max(plan->CalcSurrenderValue(before) - surrender, plan->CalcPaidUpValue(before) - paidUp);
                if (less <= 0 || less <= plan->CalcSurvivalBenefit(after) - plan->CalcSurvivalBenefit(before)) return false;
                const bool endsYear = (paid + step) % 12 == 0, isPaidOut = month >= paid + step;
                const bool byTable =
                    endsYear && (no == 129 || (isPaidOut && plan->CalcMaturityValue(Life::After(sold, paid + step, paid + step)) > 0));
                if (byTable) lessByTable.insert(no);
                return !byTable;
            };
            bool fell = false;
            for (int paid = step; !fell && paid < 12 * sold.PremiumPayingTerm; paid += step)
                for (const int month : {paid, paid + step}) {
                    if (month >= 12 * sold.Term || !falls(paid, month)) continue;
                    fell = true;
                    ADD_FAILURE() << "plan " << no << ", " << sold << ", after " << month << " months: less for " << paid + step
                                  << " months paid than for " << paid;
                }
        }
    }
    EXPECT_GT(valued.size(), 80u);
    EXPECT_THAT(lessByTable, testing::ElementsAre(73, 74, 75, 93, 106, 107, 108, 123, 124, 125, 126, 128, 129, 131, 154, 155, 156, 157, 160));
}

// On the day of maturity that is paid, and no surrender value beside it. Some plans go on covering the life, but not one whose policy has lapsed.
TEST_F(StoppedPremiums, EndWithTheTerm)
{
    sample::LoadTariffOfEveryPlan(*db);
    int coveredLater = 0;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (plan->IsAnnuity()) continue;
        for (const BenefitArgs& sold : Trials(*plan)) {
            BenefitArgs then = Life::After(sold, sold.PremiumPayingTerm / 2 * 12, 12 * sold.Term);
            const bool isOver = !plan->traits.unitLinked && !plan->traits.surrenderToAge;
            EXPECT_TRUE(!isOver || plan->CalcSurrenderValue(then) == 0) << plan->traits.planNo;
            then = Life::After(sold, 12, 12 * sold.Term + 6);
            if (Timeline(then, plan->traits).status != "L" || !plan->GetExtendedCoverYears(then)) continue;
            EXPECT_EQ(CalcCoverInAll(*plan, then), 0) << plan->traits.planNo;
            ++coveredLater;
        }
    }
    EXPECT_GT(coveredLater, 10);
}

// Nor do the heirs of a lapsed policy get a loyalty addition for years that nobody paid.
TEST_F(StoppedPremiums, EarnNoLoyaltyAdditionAfterALapse)
{
    sample::LoadTariffOfEveryPlan(*db);
    int lapsed = 0;
    for (const TDMPlan* plan : sample::EveryPlan())
        for (const BenefitArgs& sold : Trials(*plan)) {
            BenefitArgs then = Life::After(sold, 12, 12 * sold.Term - 6);
            if (Timeline(then, plan->traits).status != "L") continue;
            const Money cover = CalcCoverInAll(*plan, then);
            then.HasLoyaltyAddition = true;
            EXPECT_EQ(CalcCoverInAll(*plan, then), cover) << "plan " << plan->traits.planNo << ", " << sold;
            ++lapsed;
        }
    EXPECT_GT(lapsed, 100);
}

// Who has paid for five years is covered in full for a year. In its second half that is called an extended claim.
TEST_F(StoppedPremiums, AnExtendedClaimIsPaidInFull)
{
    sample::LoadTariffOfEveryPlan(*db);
    int extended = 0;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (plan->traits.unitLinked || plan->IsAnnuity()) continue;
        for (const BenefitArgs& sold : Trials(*plan)) {
            const Life life(*plan, sold, 84);
            if (sold.PremiumPayingTerm < 9 || Timeline(life.After(94), plan->traits).status != "E") continue;
            ++extended;
            EXPECT_EQ(CalcCoverInAll(*plan, life.After(94)), CalcCoverInAll(*plan, life.After(89))) << "plan " << plan->traits.planNo << ", " << sold;
        }
    }
    EXPECT_GT(extended, 100);
}

// Whatever becomes of a pension when it vests stays so: the holder has his cash, or an annuity and for his heirs the price.
TEST_F(StoppedPremiums, APensionVestsInCashOrAsAnAnnuity)
{
    sample::LoadTariffOfEveryPlan(*db);
    std::set<int> tried;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (plan->traits.vesting.form != Vesting::EndOfTerm) continue;
        const std::vector<int> terms = sample::TermsFor(*plan, doc, 40);
        if (terms.empty()) continue;
        for (BenefitArgs sold : sample::ProposalsFor(*plan, doc, 40, terms[terms.size() / 2])) {
            if (sold.Mode != "H" || sold.PremiumPayingTerm < 8 || !tried.insert(plan->traits.planNo).second) continue;
            sold.Premium = plan->CalcPremiumWithWorking(sold);
            sold.Units = 10'000;
            sold.NAV = 20;
            for (const auto& [option, name] : plan->FillAnnuityOptionList(sold.MaturityAge))
                if (Among(plan->traits.priceBack, option)) sold.AnnuityOptionInternalNo = option;
            for (const bool wantsCash : {false, true})
                for (const int missed : {0, 1, 2, 8, 2 * sold.PremiumPayingTerm - 2}) {
                    if (missed && plan->traits.planNo == 803) continue;    // A fund that is held for years buys an annuity of its own.
                    BenefitArgs then = sold;
                    then.CashOption = wantsCash;
                    then.FUP = doc.addMonths(12 * sold.PremiumPayingTerm - 6 * missed);
                    then.AsOnDate = doc.addYears(sold.Term);
                    const Money cash = plan->CalcMaturityValue(then);
                    then.AsOnDate = doc.addYears(sold.Term + 2);
                    const Money annuity = plan->CalcMaturityValue(then), onDeath = plan->CalcDeathClaimValue(then);
                    const std::string trial = "plan " + std::to_string(plan->traits.planNo) + ", " + std::to_string(missed) + " premiums missed" +
                                              (wantsCash ? ", cash option" : "");
                    EXPECT_FALSE(cash > 0 && (annuity > 0 || onDeath > 0)) << trial << ": " << cash << ", " << annuity << ", " << onDeath;
                    EXPECT_TRUE(cash > 0 || annuity > 0 || missed > 8) << trial << ": nothing";
                    EXPECT_TRUE(annuity > 0 || onDeath == 0) << trial << ": " << onDeath << " for the heirs";
                    const bool isInForce = !missed || (missed == 1 && sold.PremiumPayingTerm == sold.Term);
                    EXPECT_TRUE(!isInForce || (cash > 0) == wantsCash) << trial << ": " << cash;
                }
        }
    }
    EXPECT_GT(tried.size(), 10u);
}

}
}
