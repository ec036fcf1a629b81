/*
 * Runs the sample line of each plan, or of a few chosen plans, through Illustrate and checks the
 * resulting tables against each other and against the priced line. Most tests hold for any tariff
 * because they compare sums, yields and ages within one illustration, or between two that differ
 * in a single input. Those that need a different tariff open their own TestDatabase and call
 * plans::ForgetTariff both after the switch and at the end, so that rates read earlier do not leak
 * into either side.
 */
#include "fixtures/EveryLine.h"
#include "illustration/IllustrationTest.h"

namespace illustration {
namespace {

class EveryPlan : public IllustrationTest {};

TEST_F(EveryPlan, ItsTablesAgreeWithEachOtherAndWithTheQuotation)
{
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        SCOPED_TRACE(plan->traits.planNo);
        // A plan without a sample line fails here, but the loop goes on, so one run reports every
        // such plan.
        const std::optional<lines::PlanLine> line = sample::LineOf(*plan, start);
        EXPECT_TRUE(line);
        if (!line) continue;
        // An annuity is followed up to the age of 100, so an annuitant of 35 gets 65 years. Other
        // plans pass a null date.
        const Illustration figures =
            Illustrate({{*line}}, {.ReportUpto = plan->IsAnnuity() ? start.addYears(100 - line->Age()) : QDate(), .NCOForYield = false});
        const LineRow& row = figures.Lines[0];
        for (int year = 0; year < row.ShownPPT; ++year) EXPECT_GT(figures.Years[size_t(year)].AnnualPremium, Money()) << year;
        if (!plan->IsAnnuity() && line->Term > 0) {
            // Rows count from 0, so for a term of 20 this reads the 21st row, the one after the
            // last policy year.
            EXPECT_EQ(figures.Years[size_t(line->Term)].LicReturn, line->MaturityAmount);
        }

        // Net flows as the policyholder sees them: premiums negative, returns positive. Discounted
        // at the reported yield they must cancel out, with a tolerance that grows with the
        // premiums: 6,00,000 paid allows a remainder of 60.
        std::vector<Money> flows;
        for (const YearRow& year : figures.Years) flows.push_back(year.LicReturn - year.AnnualPremium);
        if (figures.YieldWithoutTaxBenefit) {
            EXPECT_NEAR(Discounted(flows, *figures.YieldWithoutTaxBenefit), 0, figures.TotalPremiumPaid.ToDouble() / 10'000);
        } else {
            // A missing yield is accepted only where less than half of the premiums comes back.
            EXPECT_LT(figures.TotalReturn, figures.TotalPremiumPaid / 2) << "a plan that pays back has a yield";
        }

        // The calendar and the breakup split the same total in two ways. The calendar must match
        // it exactly, while the breakup may be off by 2. A part that amounts to nothing must not
        // be listed.
        Money inCalendar, inBreakup;
        for (const CalendarRow& year : figures.ReturnCalender)
            for (const Money month : year.Months) inCalendar += month;
        for (const BreakupRow& part : figures.MaturityBreakup) {
            EXPECT_GT(part.Amount, Money()) << part.Label.toStdString();
            inBreakup += part.Amount;
        }
        EXPECT_EQ(inCalendar, figures.TotalReturn);
        EXPECT_NEAR(inBreakup.ToDouble(), figures.TotalReturn.ToDouble(), 2);
    }
}

// Plan 803 takes no sum assured at all.
TEST_F(EveryPlan, NamesThePensionOfAFundThatCoversNobody)
{
    for (const int plan : {172, 181, 191, 803}) {
        Line line = Unpriced(plan, 35, 20, 20, 0, "Y", {2010, 12, 1});
        // The premium is the given value here, so it has to be set before Priced works out the
        // annuity from it.
        line.Premium = 30'000;
        line.AnnualReturn = 8;
        line.AnnuityMode = "Y";
        line = Priced(line, lines::Given::Premium);
        EXPECT_GT(line.Annuity, 0) << plan;
        EXPECT_EQ(Illustrate({line}, {}).Lines[0].FullMaturityAmount, line.Annuity) << plan;
    }
}

// The tables of a group go on as long as its youngest is covered. That pays no older one a pension at 130.
TEST_F(EveryPlan, PaysNobodyBeyondHisLife)
{
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        const Line line{*sample::LineOf(*plan, start)};
        // Returns the sum paid and the last age with either a payment or risk cover. Both are
        // compared, so cover that runs on without paying anything is noticed too.
        const auto figures = [&](int years) {
            Money returns;
            int lastAge = 0;
            const Illustration result = Illustrate({line}, {.ReportUpto = start.addYears(years)});
            for (const LineYear& year : result.Lines[0].Years) {
                returns += year.LicReturn;
                if (year.LicReturn > 0 || year.NormalRiskCover > 0) lastAge = year.Age;
            }
            return std::pair(returns, lastAge);
        };
        // For someone of 35 this is 65 years, and the longer report runs 95 years, to the age of
        // 130. The 30 extra years may add neither money nor a later age.
        const int life = 100 - line.Age();
        EXPECT_EQ(figures(life + 30), figures(life)) << plan->traits.planNo;
    }
}

TEST_F(EveryPlan, BreakupNamesWhatThePlanPays)
{
    const std::pair<int, QString> cases[] = {{814, "S.A Bonus F.A.B"},
                                             {820, "S.A Bonus F.A.B"},
                                             {815, "S.A Bonus F.A.B SB.Amt"},
                                             {816, "Prem.Ret SB.Amt"},
                                             {826, "Maturity"},
                                             {835, "Unit Value"},
                                             {842, "S.A Annuity"},
                                             {822, ""}};
    for (const auto& [plan, labels] : cases) {
        // The labels are joined in the order of the breakup, so a changed order fails as well as a
        // changed name.
        QStringList found;
        for (const BreakupRow& part : Illustrate({{*sample::LineOf(*plans::FindPlan(plan), start)}}, {.IncludeLAInMaturity = false}).MaturityBreakup)
            found << part.Label;
        EXPECT_EQ(found.join(' '), labels) << plan;
    }
}

// The tariff may have rates of its own for the loyalty addition, which come first.
TEST_F(EveryPlan, NamesTheLoyaltyRateOnlyIfItCounts)
{
    for (const plans::TDMPlan* plan : sample::EveryPlan())
        for (const QString& basis : plan->traits.loyalty.basisCodes.split(',', Qt::SkipEmptyParts)) {
            Line line{*sample::LineOf(*plan, start)};
            line.LoyaltyBasis = basis.trimmed();
            // Changes the rate in the shared line, so each call replaces the rate of the one
            // before.
            const auto with = [&](int rate) {
                line.LoyaltyRate = rate;
                return Illustrate({line}, {.ReportUpto = start.addYears(100 - line.Age())});
            };
            const Illustration figures = with(20);
            const bool isNamed = !figures.PlanNotes.filter("Loyalty Rate is assumed").isEmpty();
            // Checked in one direction only: if the note names the rate, going from 20 to 60 must
            // change the total. A plan without the note may still depend on the rate.
            if (isNamed) {
                EXPECT_NE(figures.TotalReturn, with(60).TotalReturn) << plan->traits.planNo << basis.toStdString();
            }
            if (figures.Lines[0].LoyaltyAddition > 0) {
                EXPECT_TRUE(figures.PlanNotes.filter("does not include Loyalty", Qt::CaseInsensitive).isEmpty()) << plan->traits.planNo;
            }
        }
}

TEST_F(EveryPlan, SaysThatAPensionGoesOnForTheSpouse)
{
    Line line{*sample::LineOf(*plans::FindPlan(189), start)};
    // Each case holds the annuity option, the number of notes that mention the spouse, and the
    // number that speak of a payment when both have died.
    for (const auto& [option, notes, ofPrice] : {std::tuple(141, 0, 0), {148, 1, 0}, {158, 0, 0}, {159, 1, 1}}) {
        line.AnnuityOptionInternalNo = option;
        const QStringList told = Illustrate({line}, {}).PlanNotes;
        EXPECT_EQ(told.filter("spouse").size(), notes) << option;
        EXPECT_EQ(told.filter("when both have died").size(), ofPrice) << option;
    }
}

TEST_F(EveryPlan, SpeaksOfADeathAt100OnlyIfItsPaymentIsCounted)
{
    Line line{*sample::LineOf(*plans::FindPlan(815), start)};
    // When the report stops with the term, the total is just the maturity amount and the note is
    // absent. Otherwise the total differs and the note must explain it.
    for (const bool endsWithTerm : {false, true}) {
        const Illustration figures = Illustrate({line}, {.StopsAtReportUpto = endsWithTerm});
        EXPECT_EQ(figures.TotalReturn == line.MaturityAmount, endsWithTerm);
        EXPECT_EQ(figures.PlanNotes.filter("age of 100").isEmpty(), endsWithTerm);
    }
    // Surrender five years after the term, at 60 for an age of 35 and a term of 20, ends the cover
    // before 100, so the note must go.
    line.SurrenderAtAge = line.Age() + line.Term + 5;
    EXPECT_TRUE(Illustrate({line}, {}).PlanNotes.filter("age of 100").isEmpty());
}

// The tariff of a new database has no mortality rates.
TEST_F(EveryPlan, ThatIsAFundHasASurrenderValueWithoutThem)
{
    const Line fund = UnitLinked();
    TestDatabase own(Engine::BuiltIn);
    plans::ForgetTariff();
    const Illustration figures = Illustrate({fund}, {.PlanTables = true});
    plans::ForgetTariff();
    EXPECT_EQ(figures.PlanNotes.filter("no mortality rates").size(), 1);
    for (size_t year = 0; year < 15; ++year) {
        EXPECT_FALSE(figures.Years[year].LacksValues);
        // Row 4 is the fifth year, so rows 0 to 3 must show no surrender value.
        EXPECT_EQ(figures.Years[year].SurrenderValue > 0, year >= 4) << "it is locked in for five years";
        EXPECT_EQ(figures.Years[year].SurrenderValue, figures.Lines[0].Fund.Rows[year].SurrenderValue) << year;
    }
}

// A pension fund is paid out, or buys its annuity all the same.
TEST_F(EveryPlan, PaysAsMuchWhetherPremiumsWillStopOrHaveStopped)
{
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        SCOPED_TRACE(plan->traits.planNo);
        Line offer{*sample::LineOf(*plan, start)};
        // Premiums can only stop after seven years if the plan allows it and more than seven are
        // due.
        if (!plan->traits.stopPremium || offer.PremiumPayingTerm <= 7) continue;
        offer.AnnuityMode = "M";
        // Copied before the stop is set, so the record knows of it only through StoppedOn and FUP,
        // both seven years after the start.
        Line record = offer;
        offer.StopPremiumPayment = 7;
        const Money returned = Illustrate({offer}, {}).TotalReturn;
        EXPECT_EQ(returned > 0, plan->traits.planNo != 902) << "that covers hospital bills alone";
        record.IsPrevious = true;
        record.StoppedOn = record.FUP = start.addYears(7);
        // The offer is already worked out. Only the record is seen from two years after the stop,
        // and must still come to the same total.
        const ClockAt later{start.addYears(9)};
        EXPECT_EQ(Illustrate({record}, {}).TotalReturn, returned);
    }
}

// The fifth premium stays unpaid. Two months later the insurer takes the fund over, and the market's growth ends.
TEST_F(EveryPlan, ThatIsDiscontinuedEarnsNothingButItsOwnRate)
{
    for (const int plan : {802, 804, 811, 835}) {
        SCOPED_TRACE(plan);
        Line line{*sample::LineOf(*plans::FindPlan(plan), start)};
        line.Mode = "Y";
        line.Premium = 30'000;
        line.SumAssured = 1'00'000;    // The fund covers it, and pays little for the risk.
        line.StopPremiumPayment = 4;
        const Illustration figures = Illustrate({line}, {.PlanTables = true});
        const std::vector<FundRow>& fund = figures.Lines[0].Fund.Rows;
        // Four paid years and the one in which the fund is taken over. The assertion also guards
        // the indexes below.
        ASSERT_EQ(fund.size(), 5u);
        // Growth from the end of the fourth year to the payout: 1,04,000 out of 1,00,000 gives
        // 0.04, to be compared with the plan's percentage divided by 100.
        const double earned = (figures.TotalReturn / fund[3].UnitValue).ToDouble() - 1;
        EXPECT_NEAR(earned, figures.Lines[0].plan->traits.unit.frozenGrowth.ToDouble() / 100, 0.01) << "less the charges of two months";
        for (const Money told : {fund[4].UnitValue, fund[4].SurrenderValue}) EXPECT_EQ(RoundAmount(told), figures.TotalReturn);
    }
}

// Without the rates of a part, a plan pays less by just that part.
TEST_F(EveryPlan, PaysEachPartOfItsBreakup)
{
    TestDatabase own(Engine::BuiltIn);
    // The rates are deleted below, so the test fills a database of its own.
    sample::LoadTariffOfEveryPlan(*own);
    std::map<int, Line> lines;
    for (const plans::TDMPlan* plan : sample::EveryPlan())
        if (!plan->IsAnnuity() && !plan->traits.unitLinked) lines.emplace(plan->traits.planNo, Line{*sample::LineOf(*plan, start)});
    const auto illustrated = [&] {
        // Rates are removed by plain SQL, so what was read before has to be dropped for the
        // deletion to show.
        plans::ForgetTariff();
        std::map<int, Illustration> all;
        for (const auto& [plan, line] : lines) all.emplace(plan, Illustrate({line}, {}));
        return all;
    };
    std::map<int, Illustration> before = illustrated();
    // Pairs a rate table with the field of the row that depends on it.
    for (const auto& [rates, part] : {std::pair{"FinalAdditionalBonus", &LineRow::FAB}, {"Loyalty", &LineRow::LoyaltyAddition}}) {
        own->Run(QString("delete from ") + rates);
        std::map<int, Illustration> after = illustrated();
        for (const auto& [plan, full] : before) {
            const Illustration& less = after.at(plan);
            EXPECT_NEAR((full.Lines[0].*part - less.Lines[0].*part).ToDouble(), (full.TotalReturn - less.TotalReturn).ToDouble(), 2)
                << rates << " of plan " << plan;
        }
        // Deletions add up, so each round is compared with the one before. Measured against the
        // full tariff, the second round would also count the loss of the first part.
        before = std::move(after);
    }
    plans::ForgetTariff();
}

}
}
