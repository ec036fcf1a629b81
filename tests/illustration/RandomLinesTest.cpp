/*
 * Draws random insurance lines, runs them through Illustrate and checks that the tables of the
 * result agree with one another and with related runs. AnyLine picks a plan, an age and terms and
 * has the line priced, and Plan may add events such as a surrender, a withdrawal or a top-up. The
 * tests then compare totals, or compare the line with a changed twin: another birthday, mode,
 * start day, place in the group, or the same line stored as a policy. The draws share one
 * generator, so an extra or missing draw changes the lines that follow it in the same test.
 */
#include "core/Modes.h"
#include "fixtures/EveryLine.h"
#include "illustration/IllustrationTest.h"
#include "lines/Riders.h"
#include "worth/PaidToHeirs.h"
#include "worth/Worth.h"
#include <random>

// Lines of every plan in all its modes and terms, with what an agent can plan for them. LINES=5000 tries more of them, SEED=17 the same again.
namespace illustration {
namespace {

// Googletest builds a new fixture object for each test, so the generator starts again from the
// same seed there. A test therefore gets the same lines whether it runs alone or after others.
class RandomLines : public IllustrationTest {
protected:
    // Without SEED, or with one that is no number, Qt gives 0, so the default run is repeatable
    // too.
    std::mt19937 random{unsigned(qEnvironmentVariableIntValue("SEED"))};
    // LINES can raise the number but not lower it below 400. Tests with costlier rounds take a
    // fraction of it: at 400 there are 40 groups and 50 pairs.
    const int count = std::max(400, qEnvironmentVariableIntValue("LINES"));

    // Gives 0 to end - 1. An end of 0 or less counts as 1 and gives 0, so callers may pass
    // differences such as Term - 1 unchecked. A number is drawn even then.
    int Below(int end) { return int(random() % unsigned(std::max(end, 1))); }
    // True for one in four draws on average. Where it stands first in a condition the draw happens
    // whatever the plan allows; where it stands last, it depends on what comes before.
    bool Rarely() { return Below(4) == 0; }
    // The list must have an element: for an empty one Below gives 0 and the index would be out of
    // range. That is why AnyLine checks terms and proposals first.
    template<class List> auto AnyOf(const List& list) { return list[size_t(Below(int(list.size())))]; }

    // Settles on one plan, then makes up to ten attempts with new ages and terms until one can be
    // priced. The result is empty when none succeeds, so callers have to skip the round or draw
    // again.
    std::optional<Line> AnyLine(QDate doc)
    {
        static const auto all = sample::EveryPlan();
        const plans::TDMPlan& plan = *AnyOf(all);
        for (int round = 0; round < 10; ++round) {
            // Half of the attempts take an age from the short list, the others take 0 to 69
            // evenly.
            const int age = Below(2) ? AnyOf(std::vector{35, 10, 62, 45, 20, 28, 50, 1}) : Below(70);
            const std::vector<int> terms = sample::TermsFor(plan, doc, age);
            if (terms.empty()) continue;
            auto proposals = sample::ProposalsFor(plan, doc, age, AnyOf(terms));
            if (plan.traits.planNo == 109)    // It pays its bonus after the premiums have ended.
                std::erase_if(proposals, [](const plans::BenefitArgs& proposal) { return proposal.Term == proposal.PremiumPayingTerm; });
            if (proposals.empty()) continue;
            Line line{lines::PlanLine{AnyOf(proposals)}};
            line.Units = 0;
            line.AnnualReturn = 8;
            line.IncomeTaxSlab = 30;
            line.WantsAccident = Below(2) > 0;
            if (Rarely() && plan.Row().ApplicableFemale) line.HolderSex = "F";
            // Puts the birthday exactly on the day the line starts, the edge at which an age
            // changes.
            if (Rarely()) line.HolderBirthDate = doc.addYears(-age);
            // Larger sums are tried at 2, 5 or 50 times the proposed one, cut to the plan's
            // maximum if it has one. With a maximum of 10 lakh, 5 times 3 lakh becomes 10 lakh.
            // The new sum is kept only if CheckSumAssured has no objection; otherwise the proposed
            // one stays.
            if (Rarely() && !plan.traits.unitLinked && !plan.IsAnnuity()) {
                plans::BenefitArgs other = line;
                other.SumAssured *= AnyOf(std::vector{2, 5, 50});
                if (plan.Row().MaxSA > 0) other.SumAssured = std::min(other.SumAssured, plan.Row().MaxSA);
                if (!plan.CheckSumAssured(other)) line.SumAssured = other.SumAssured;
            }
            // Has to follow the choice of the sum above, and come before pricing, so that what
            // SetSum derives belongs to the final sum.
            if (line.SumAssured > 0) lines::SetSum(line, line.SumAssured);
            lines::SetBonusRates(line);
            // Unit-linked plans are priced from the premium, the others from the sum. The same
            // choice must be made for both pricings below.
            const lines::Given given = plan.traits.unitLinked ? lines::Given::Premium : lines::Given::Sum;
            if (const auto priced = lines::Price(line, given)) {
                // The assignment through the base replaces the PlanLine part alone; what Line adds
                // to it stays as drawn.
                static_cast<lines::PlanLine&>(line) = *priced;
                lines::PlanLine withRiders = line;
                // Riders go into a copy, one after the other, so LargestRider sees those already
                // added when it sizes the next. About one in four is asked for, and one for which
                // it gives nothing is left out.
                for (const int rider : lines::RidersOfPlan(plan.traits.planNo))
                    if (const auto largest = Rarely() ? lines::LargestRider(withRiders, line.HolderInternalNo, rider) : std::nullopt)
                        withRiders.Riders.push_back(*largest);
                // The riders change the premium, so the line is priced again. If that fails, the
                // line keeps its first price and goes without riders.
                if (const auto dearer = lines::Price(withRiders, given)) static_cast<lines::PlanLine&>(line) = *dearer;
                return line;
            }
        }
        return {};
    }

    // What the windows of a presentation let an agent plan.
    void Plan(Line& line)
    {
        const plans::PlanTraits& traits = line.Plan()->traits;
        // The surrender falls between one year after the start and the end of the term. At age 30
        // with a term of 20 that is age 31 to 50. A line without a term gets 30 years to choose
        // from.
        if (Rarely()) line.SurrenderAtAge = line.Age() + 1 + Below(line.Term ? line.Term : 30);
        // Gives 2 up to the plan's limit: for a limit of 15, Below(14) adds 0 to 13, which makes 2
        // to 15.
        if (Rarely() && traits.benefitInstalments >= 2) line.InstallmentPeriod = 2 + Below(traits.benefitInstalments - 1);
        // The withdrawal comes 4 to Term - 1 years after the start, for a term of 20 in years 4 to
        // 19. The amount is asked for as on that day, with FUP moved to it as well, and the whole
        // of it is taken. If nothing can be withdrawn, no entry is made.
        if (Rarely() && traits.withdrawal && line.Term > 5) {
            plans::BenefitArgs then = line;
            then.AsOnDate = then.FUP = line.DOC.addYears(4 + Below(line.Term - 4));
            const Money most = line.Plan()->GetWithdrawableAmount(then, {line.AnnualReturn, line.DOC, then.AsOnDate}).value_or(0);
            if (most > 0) line.Withdrawals.push_back({then.AsOnDate, most});
        }
        // The number of paid years runs from 1 to the full paying term, so the case of stopping
        // when nothing more is due is included.
        if (Rarely() && traits.stopPremium && line.PremiumPayingTerm > 1) line.StopPremiumPayment = 1 + Below(line.PremiumPayingTerm);
        if (Rarely() && line.BonusRate > 0) line.BonusRate += 12;
        // Months are turned into whole years, and a benefit due at the end of the term or later
        // isn't moved. The delay ends with the term at the latest: with a term of 20 and a benefit
        // in month 60, year is 5 and the delay 1 to 15 years.
        if (traits.switches.FAllowsSBPostpone)
            for (const int month : line.Plan()->FillSurvivalBenefitMonths(line))
                if (const int year = month / 12; Rarely() && year < line.Term)
                    line.SBPostpones.push_back({line.DOC.addYears(year), year, 1 + Below(line.Term - year)});
        // The top-up equals one premium and comes at least a year after the start. With a term of
        // 1, Below(0) gives 0 and it falls on the last day of the term.
        if (Rarely() && traits.topUp && line.Term) line.TopUps.push_back({line.DOC.addYears(1 + Below(line.Term - 1)), line.Premium});
    }

    // The line as a policy whose premiums are paid up to a day. It takes the place of the one before.
    static int Store(Database& book, const Line& line, QDate unpaid)
    {
        // One fixed key serves every policy, which works because the tables are emptied first.
        // Only the policy stored last can be looked up.
        constexpr int key = 900'000;
        for (const char* table : {"Member", "InsuranceTransaction", "PolicyProposal", "PolicyProposalRider", "PolicyProposalHolder", "PremiumDue"})
            book.Run(QString("delete from ") + table);
        // Adds a member and returns its number. Without a valid birth date it adds none and
        // returns an empty value, so a line with no joint holder leaves that column empty.
        const auto live = [&](int no, QDate born, const QString& sex) {
            if (!born.isValid()) return QVariant();
            Put(book, "Member", {{"MemberInternalNo", no}, {"BirthDate", born}, {"Sex", sex}});
            return QVariant(no);
        };
        const auto amount = [](Money money) { return QVariant::fromValue(money); };
        Put(book, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", line.DOC}, {"Type", "POL"}});
        // The calls of live are arguments of this Put, so the members are in their table before
        // the proposal that names them is written.
        Put(book, "PolicyProposal",
            {{"PolicyPropInternalNo", key},
             {"PolicyStatus", "I"},
             {"HolderInternalNo", live(key, line.HolderBirthDate, line.HolderSex)},
             {"JointHolderInternalNo", live(key + 1, line.JointHolderBirthDate, "F")},
             {"ProposerInternalNo", live(key + 2, line.ProposerBirthDate, "M")},
             {"PlanInternalNo", line.PlanInternalNo},
             {"Term", line.Term},
             {"PremiumPayiTerm", line.PremiumPayingTerm},
             {"Mode", line.Mode},
             {"SumAssured", amount(line.SumAssured)},
             {"AccidentAmount", amount(line.AccidentAmount)},
             {"Premium", amount(line.Premium)},
             {"CancerCoverOption", line.CancerCoverOption},
             {"SurvivalBenefitOption", amount(line.SurvivalBenefitOption)},
             {"AgeOfNominee", line.NomineeAge},
             {"AnnuityMode", line.AnnuityMode},
             {"Annuity", amount(line.Annuity)},
             {"AnnuityOptionInternalNo", line.AnnuityOptionInternalNo},
             {"CashOption", line.CashOption}});
        // The number is raised while the row is built, so riders count from 1. They all belong to
        // the holder's own life, whose member number is the key.
        for (int i = 0; const plans::TRider& rider : line.Riders)
            Put(book, "PolicyProposalRider",
                {{"PolicyPropInternalNo", key},
                 {"PolicyProposalRiderInternalNo", ++i},
                 {"RiderInternalNo", rider.RiderInternalNo},
                 {"HolderInternalNo", key},
                 {"SumAssured", amount(rider.RiderSumAssured)},
                 {"Term", rider.RiderTerm},
                 {"PremiumPayingTerm", rider.RiderPremiumPayingTerm},
                 {"Premium", amount(rider.RiderPremium)}});
        for (int i = 0; const plans::THolderDetail& member : line.Members)
            Put(book, "PolicyProposalHolder",
                {{"PolicyPropInternalNo", key},
                 {"PolicyProposalHolderInternalNo", ++i},
                 {"HolderInternalNo", key},
                 {"Relationship", member.Relationship},
                 {"SumAssured", amount(member.SumAssured)}});
        // A due row exists only while a premium is still to come. With 15 paying years from 26
        // December 2020, an unpaid day of 26 December 2035 writes none, as 15 premiums have been
        // paid. Mode P gets none at all.
        if (line.Mode != "P" && unpaid < line.DOC.addYears(line.PremiumPayingTerm))
            Put(book, "PremiumDue",
                {{"PolicyPropInternalNo", key}, {"PremiumDueInternalNo", key}, {"DueDate", unpaid}, {"PremiumAmount", amount(line.Premium)}});
        return key;
    }

    // Names the line in the trace of a failure. It holds the main terms but not withdrawals,
    // top-ups or riders, so the failing line is best had again by running with the same SEED and
    // LINES.
    static std::string Text(const Line& line)
    {
        // All nine values go in by one call of arg, which fills the markers in a single pass. In a
        // chain of calls, a percent sign inside one value could be taken for the next marker.
        return QString("plan %1 age %2 term %3/%4 %5 from %6 surrendered at %7 stopped after %8 instalments over %9")
            .arg(QString::number(line.PlanInternalNo), QString::number(line.Age()), QString::number(line.Term),
                 QString::number(line.PremiumPayingTerm), line.Mode, line.DOC.toString(Qt::ISODate), QString::number(line.SurrenderAtAge),
                 QString::number(line.StopPremiumPayment), QString::number(line.InstallmentPeriod))
            .toStdString();
    }
};

// Pointers to members let the tests loop over the figures that two runs must share. Rows of a line
// and of a whole illustration can both be read through them.
constexpr Money YearRow::*mainFigures[] = {&YearRow::LicReturn,         &YearRow::AnnualPremium,  &YearRow::NormalRiskCover,
                                           &YearRow::AccidentRiskCover, &YearRow::SurrenderValue, &YearRow::TotalLoanAvailable};

Money SumOf(const std::vector<LineYear>& years, Money YearRow::*figure)
{
    Money sum;
    for (const LineYear& year : years) sum += year.*figure;
    return sum;
}

TEST_F(RandomLines, TellOneStoryInAllTables)
{
    for (int i = 0; i < count; ++i) {
        // Besides an ordinary day these are the last of January, a leap day and a day close to the
        // end of a year, where adding months or years is most likely to slip.
        const QDate doc = AnyOf(std::vector{start, QDate(2021, 1, 31), QDate(2024, 2, 29), QDate(2026, 12, 29)});
        std::optional<Line> line = AnyLine(doc);
        if (!line) continue;
        Plan(*line);
        // Without a drawn end the date is left invalid, which the break-even check below reads as
        // a report that isn't cut short. The year of death lies within the term, and is 1 for a
        // line without a term.
        const Options options{.ReportUpto = Rarely() ? doc.addYears(5 + Below(60)) : QDate(),
                              .IncludeLAInMaturity = !Rarely(),
                              .MaturityInstallment = line->InstallmentPeriod > 0,
                              .NCOForYield = false,
                              .ReturnReinvestmentRate = 7,
                              .Survival = true,
                              .Loan = !line->InstallmentPeriod,    // What repays a loan is paid in no instalments, and earns no interest.
                              .EarlyDeathYears = {1 + Below(std::max(1, line->Term))},
                              .EarlyDeath = true,
                              .PlanTables = true};
        SCOPED_TRACE(Text(*line));
        const Illustration figures = Illustrate({*line}, options);
        const LineRow& row = figures.Lines[0];
        const plans::TDMPlan& plan = *row.plan;

        EXPECT_EQ(figures.TotalReturn, SumOf(row.Years, &YearRow::LicReturn));
        EXPECT_EQ(figures.TotalPremiumPaid, SumOf(row.Years, &YearRow::AnnualPremium));
        // The same returns are added up by calendar month and by their kind. These sums may be off
        // by 1 and 5, while the totals by year above must match exactly.
        Money inCalendar, inBreakup;
        for (const CalendarRow& year : figures.ReturnCalender)
            for (const Money month : year.Months) inCalendar += month;
        for (const BreakupRow& part : figures.MaturityBreakup) {
            EXPECT_GT(part.Amount, Money()) << part.Label.toStdString();
            inBreakup += part.Amount;
        }
        EXPECT_NEAR(inCalendar.ToDouble(), figures.TotalReturn.ToDouble(), 1);
        EXPECT_NEAR(inBreakup.ToDouble(), figures.TotalReturn.ToDouble(), 5);

        // A yield is right if it makes the flows worth nothing: 100 paid at first and 110 received
        // a year later give 10 %, as 110 / 1.1 - 100 = 0. Yields of -50 % and less are left out
        // because the divisor shrinks below one half: at -50 % a flow after 20 years counts about
        // a million times, and so does its rounding.
        if (const Figure yield = figures.YieldWithoutTaxBenefit; yield && *yield > -50) {
            std::vector<Money> flows;
            for (const YearRow& year : figures.Years) flows.push_back(year.LicReturn - year.AnnualPremium);
            EXPECT_NEAR(Discounted(flows, *yield), 0, figures.TotalPremiumPaid.ToDouble() / 1'000) << yield->ToDouble();
        }
        Money reinvested, whileAlive, onDeath;
        for (const ReturnReinvestmentRow& then : figures.ReturnReinvestment) reinvested += then.AmountInvested;
        EXPECT_EQ(reinvested, figures.TotalReturn);
        // What the holder and the insurer pay goes into premiums, into the interest of loans, or into the holder's hand.
        Money paid = figures.TotalReturn, spent = figures.BreakEvenInvestment;
        // If a year's premium is 100 and the line returns 30, the holder adds 70, and 30 + 70
        // meets the 100. Returns beyond the premiums and the interest show up in
        // BreakEvenInvestment, which is why spent starts with it.
        for (const BreakEvenRow& year : figures.BreakEven) paid += year.PaymentSelf, spent += year.AnnualPremium + year.InterestOnPrevLoan;
        if (!figures.BreakEven.empty() && !options.ReportUpto.isValid()) {    // Else the tables may end before a loan is repaid.
            EXPECT_NEAR(paid.ToDouble(), spent.ToDouble(), 20);
        }
        // Rows count from 0, so with a term of 20 the row at index 20 is the day the term ends.
        // The size is checked since a drawn end of the report may cut that row off.
        if (!plan.IsAnnuity() && line->Term && !options.MaturityInstallment && size_t(row.ShownTerm) < row.Years.size()) {
            EXPECT_EQ(RoundAmount(row.FullMaturityAmount), RoundAmount(row.Years[size_t(row.ShownTerm)].BenefitDue));
        }
        // Who dies early has received what he would have received until then, and his heirs get the cover of that year. Plan 807 covers its sum
        // alone, as its note says.
        const size_t death = size_t(options.EarlyDeathYears[0]);
        // Sold at 35 by someone who was 30, the line has five years of cover: a death in year 5
        // still counts, one in year 6 comes after the sale.
        const bool isSold = line->SurrenderAtAge > 0 && int(death) > line->SurrenderAtAge - line->Age();
        // A fund that is paid out since premiums have stopped goes to him or to them.
        const bool isPaidOut = plan.traits.unitLinked && death <= row.Years.size() && row.Years[death - 1].LicReturn > 0 &&
                               row.Years[death - 1].LicReturn == row.Years[death - 1].SurrenderValue;
        if (!figures.EarlyDeath.empty() && death <= row.Years.size() && !isSold && !isPaidOut && line->PlanInternalNo != 807) {
            // For a death in year 3 this adds the returns of rows 0, 1 and 2, then the cover of
            // row 2. The scenario's own returns must come to that within 1 %. Cases[0] belongs to
            // the one year of death that was asked for.
            for (size_t year = 0; year < death; ++year) whileAlive += row.Years[year].LicReturn;
            for (const ScenarioRow& then : figures.EarlyDeath) onDeath += then.Cases[0].Return;
            const double expected = (whileAlive + row.Years[death - 1].NormalRiskCover).ToDouble();
            EXPECT_NEAR(onDeath.ToDouble(), expected, expected / 100) << "death in year " << death;
        }

        // The options of a pension are compared at the declared rates. Its own one is the same there as everywhere else, unless a note explains it.
        const auto own = std::ranges::find(row.AnnuityOptions, row.AnnuityOptionInternalNo, &AnnuityRow::AnnuityOptionInternalNo);
        // Lines without annuity options end here. For the others the annuity is picked by the mode
        // of payment, and a mode outside the four makes at throw and fails the test. HasOtherRates
        // must be set exactly when the two amounts are more than 2 apart.
        if (own != row.AnnuityOptions.end()) {
            const std::map<QString, Figure> inMode{{"Y", own->AnnuityYly}, {"H", own->AnnuityHly}, {"Q", own->AnnuityQly}, {"M", own->AnnuityMly}};
            const double paid = row.FullMaturityAmount.ToDouble(), told = inMode.at(row.AnnuityMode).value_or(0).ToDouble();
            EXPECT_EQ(row.HasOtherRates, std::abs(told - paid) > 2) << told << " and " << paid;
        }

        // Nobody pays after the end of the paying term, of the line, or after he has stopped.
        for (const LineYear& year : row.Years) {
            // A top-up may fall after the paying term, so lines with one are left out.
            if (year.Year > row.ShownPPT && line->TopUps.empty()) {
                EXPECT_EQ(year.AnnualPremium, Money()) << year.Year;
            }
            EXPECT_GE(year.SurrenderValue, Money()) << year.Year;
            // Of a fund of 80, a withdrawal of 40 leaves 40: return and surrender value are equal
            // though the line goes on and may still have a loan. Equality means that all was paid
            // out only when no withdrawal has this amount.
            const bool isPartly = std::ranges::count(line->Withdrawals, year.LicReturn, &plans::Flow::Amount) > 0;    // As much may be left.
            if (year.LicReturn > 0 && year.LicReturn == year.SurrenderValue && !isPartly) {
                EXPECT_EQ(year.TotalLoanAvailable, Money()) << "nothing is left in year " << year.Year;
            }
            EXPECT_GE(year.LicReturn, Money()) << year.Year;
        }
        if (plan.traits.unitLinked && !row.Fund.Rows.empty()) {
            // The fund's statement has one row per instalment, the line has one per year. With 12
            // instalments, the year at index 0 ends in row 11 and that at index 1 in row 23.
            const int perYear = row.Mode == "P" ? 1 : GetInstalmentsInYears(row.Mode, 1);
            for (size_t year = 0; year < row.Years.size() && (year + 1) * size_t(perYear) <= row.Fund.Rows.size(); ++year) {
                // The last year is left out, as are years marked as lacking values.
                if (year + 1 < row.Years.size() && !row.Years[year].LacksValues) {
                    EXPECT_NEAR(row.Years[year].SurrenderValue.ToDouble(), row.Fund.Rows[(year + 1) * size_t(perYear) - 1].SurrenderValue.ToDouble(),
                                1)
                        << "year " << year + 1;
                }
            }
            // What is paid in a year can't exceed the fund at the end of the year before plus the
            // premium of this one. The loop starts at 1 because the first year has no fund before
            // it; with 4 instalments, year 1 looks at row 3.
            for (size_t year = 1; year < row.Years.size() && year * size_t(perYear) <= row.Fund.Rows.size() && !plan.IsAnnuity(); ++year) {
                const Money held = row.Fund.Rows[year * size_t(perYear) - 1].UnitValue, paid = row.Years[year].LicReturn;
                if (row.InstallmentPeriod == 0 && row.PlanInternalNo != 140) {    // That one adds 5 % of the sum.
                    EXPECT_LE(paid.ToDouble(), held.ToDouble() + row.Years[year].AnnualPremium.ToDouble() + 1) << "held, year " << year + 1;
                }
            }
            EXPECT_LE(row.Fund.Rows.back().Date, row.Years.back().Date) << "the fund's statement ends with the line";
        }
    }
}

// What the holders and the payers of a group have together is what the group has.
TEST_F(RandomLines, OfAGroupAddUp)
{
    for (int i = 0; i < count / 10; ++i) {
        std::vector<Line> lines;
        // Asks for two to four lines. A draw that fails still uses up its turn, so a group may end
        // up smaller or even empty.
        for (int n = 2 + Below(3); n > 0; --n) {
            std::optional<Line> line = AnyLine(AnyOf(std::vector{start, start.addMonths(2), start.addYears(1), QDate(2024, 2, 29)}));
            if (!line) continue;
            Plan(*line);
            // Three holders and two payers for up to four lines make it likely that some share a
            // person, so that their years have to be merged.
            line->HolderInternalNo = 1 + Below(3);
            line->ProposerInternalNo = 1 + Below(2);
            lines.push_back(*line);
        }
        if (lines.empty()) continue;
        SCOPED_TRACE(Text(lines.front()) + " and " + Text(lines.back()));
        const Illustration figures = Illustrate(lines, {.IncludeTaxBenefit = true, .MaturityInstallment = true});
        Money byLine, ofPayers, ofHolders, named, paidByLine;
        for (const LineRow& line : figures.Lines)
            byLine += SumOf(line.Years, &YearRow::LicReturn), paidByLine += SumOf(line.Years, &YearRow::AnnualPremium);
        // Adds the same money by payer, by holder and by beneficiary. Someone missed or counted
        // twice in any of these would break an exact equality.
        for (const Payer& payer : figures.Payers)
            for (const YearRow& year : payer.Years) ofPayers += year.AnnualPremium;
        for (const HolderYear& year : figures.HolderYears) ofHolders += year.LicReturn;
        for (const YearRow& year : YearsByBeneficiary(figures)) named += year.LicReturn;
        EXPECT_EQ(byLine, figures.TotalReturn);
        EXPECT_EQ(paidByLine, figures.TotalPremiumPaid);
        EXPECT_EQ(ofPayers, figures.TotalPremiumPaid);
        EXPECT_EQ(named, figures.TotalReturn);
        if (figures.IsGroup) {
            EXPECT_EQ(ofHolders, figures.TotalReturn);
        }
    }
}

// Policies that begin on the last days of a month pay and return the same as those of the 28th.
TEST_F(RandomLines, DontMindTheEndOfAMonth)
{
    for (int i = 0; i < count / 2; ++i) {
        std::optional<Line> line = AnyLine(QDate(2021, 1, 28));
        if (!line) continue;
        Plan(*line);
        // These entries carry dates worked out from the 28th, which wouldn't move with the start
        // of the copy below.
        line->TopUps.clear();
        line->Withdrawals.clear();
        line->SBPostpones.clear();
        const Options options{.ReportUpto = QDate(2110, 1, 1), .ExcludeServiceTax = true, .MaturityInstallment = true, .PlanTables = true};
        // Moves the start and the valid birth dates by the same number of days, 3 for the 31st.
        // Moving the start alone could carry it past a birthday and change the age, and with it
        // the figures.
        const auto from = [&](int day) {
            Line moved = *line;
            const int later = day - 28;
            moved.DOC = moved.AsOnDate = line->DOC.addDays(later);
            for (QDate Line::*birth : {&Line::HolderBirthDate, &Line::ProposerBirthDate, &Line::JointHolderBirthDate})
                if ((moved.*birth).isValid()) moved.*birth = (moved.*birth).addDays(later);
            return Illustrate({moved}, options);
        };
        SCOPED_TRACE(Text(*line));
        const Illustration usual = from(28), last = from(31);
        EXPECT_EQ(usual.TotalPremiumPaid, last.TotalPremiumPaid);
        // A ratio near 1 is wanted when something is returned: 1'00'500 to 1'00'000 gives 1.005,
        // within the 0.01 allowed. If both return nothing, the divisor is raised to 1, the ratio
        // is 0 and the condition counts as 0 too.
        EXPECT_NEAR(usual.TotalReturn.ToDouble() / std::max(1., last.TotalReturn.ToDouble()), usual.TotalReturn > 0, 0.01);
        EXPECT_EQ(usual.Years.size(), last.Years.size());
        EXPECT_EQ(usual.Lines[0].Fund.Rows.size(), last.Lines[0].Fund.Rows.size());
        // A failed EXPECT lets the test go on, so the loop must stop at the shorter table even
        // after the sizes were found to differ.
        for (size_t year = 0; year < std::min(usual.Years.size(), last.Years.size()); ++year) {
            EXPECT_EQ(usual.Years[year].AnnualPremium, last.Years[year].AnnualPremium) << year + 1;
            const double worth = usual.Years[year].SurrenderValue.ToDouble(), cover = usual.Years[year].NormalRiskCover.ToDouble();
            EXPECT_NEAR(last.Years[year].SurrenderValue.ToDouble(), worth, 2 + worth / 100) << year + 1;
            EXPECT_NEAR(last.Years[year].NormalRiskCover.ToDouble(), cover, 2 + cover / 100) << year + 1;
        }
    }
}

// Whoever pays by the month pays a little more in the year, and so never has less of it.
TEST_F(RandomLines, AreWorthAsMuchByTheMonthAsByTheYear)
{
    for (int i = 0; i < count; ++i) {
        std::optional<Line> line = AnyLine(start);
        if (!line || line->Mode == "P" || line->Mode == "Y" || line->Plan()->IsAnnuity()) continue;
        const bool isFund = line->Plan()->traits.unitLinked;
        Line yearly = *line;
        yearly.Mode = "Y";
        // A fund is compared at the same outlay in the year, so 5'000 a month becomes 60'000 a
        // year. The others keep their sum, and pricing finds the yearly premium.
        if (isFund) yearly.Premium = GetAnnualisedAmount(line->Mode, line->Premium);
        const auto priced = lines::Price(yearly, isFund ? lines::Given::Premium : lines::Given::Sum);
        // If pricing has changed the sum, the two lines no longer insure the same and can't be
        // compared.
        if (!priced || (!isFund && priced->SumAssured != line->SumAssured)) continue;
        static_cast<lines::PlanLine&>(yearly) = *priced;
        // Both get their surrender age from one draw; separate ones would end them in different
        // years.
        if (Rarely()) yearly.SurrenderAtAge = line->SurrenderAtAge = line->Age() + 1 + Below(line->Term ? line->Term : 30);
        SCOPED_TRACE(Text(*line));
        const LineRow by = Illustrate({*line}, {}).Lines[0], whole = Illustrate({yearly}, {}).Lines[0];
        EXPECT_EQ(by.Years.size(), whole.Years.size());
        for (size_t year = 0; year < std::min(by.Years.size(), whole.Years.size()); ++year) {
            // The check goes one way: paying more often may bring more, but not much less. For a
            // yearly figure of 1'00'000 at least 99'498 is needed, for a fund 89'998. Loans have a
            // further margin of 1'000.
            const double share = isFund ? 0.9 : 0.995;
            EXPECT_GE(by.Years[year].SurrenderValue.ToDouble(), whole.Years[year].SurrenderValue.ToDouble() * share - 2) << year + 1;
            EXPECT_GE(by.Years[year].TotalLoanAvailable.ToDouble(), whole.Years[year].TotalLoanAvailable.ToDouble() * share - 1000) << year + 1;
            EXPECT_GE(by.Years[year].LicReturn.ToDouble(), whole.Years[year].LicReturn.ToDouble() * share - 2) << year + 1;
            if (isFund) continue;    // On the first day of the year its cover is the fund of one instalment.
            EXPECT_GE(by.Years[year].NormalRiskCover.ToDouble(), whole.Years[year].NormalRiskCover.ToDouble() * share - 2) << year + 1;
        }
    }
}

// Two clients of one age have the same figures, whenever their birthdays are. Annuities go by the last one, and so does the cover of a child.
TEST_F(RandomLines, GoByTheAgeNotByTheBirthday)
{
    for (int i = 0; i < count / 2; ++i) {
        std::optional<Line> line = AnyLine(AnyOf(std::vector{start, QDate(2021, 1, 31), QDate(2025, 8, 31)}));
        if (!line || line->Plan()->IsAnnuity() || line->Age() < 25) continue;
        Plan(*line);
        Line other = *line;
        // Shifts the birthday by -300 to 299 days until the age is the same as before. A shift of
        // 0 is among the draws and keeps the age, so a fitting date can always turn up.
        do other.HolderBirthDate = line->HolderBirthDate.addDays(Below(600) - 300);
        while (other.Age() != line->Age());
        SCOPED_TRACE(Text(*line) + " born " + other.HolderBirthDate.toString(Qt::ISODate).toStdString());
        const Options options{.ReportUpto = QDate(2110, 1, 1), .MaturityInstallment = true};
        const Illustration one = Illustrate({*line}, options), two = Illustrate({other}, options);
        // Stops the test if the sizes differ, since the loop reads both tables up to the size of
        // the first.
        ASSERT_EQ(one.Years.size(), two.Years.size());
        for (size_t year = 0; year < one.Years.size(); ++year) {
            EXPECT_EQ(two.Years[year].Age, line->Age() + int(year));
            for (const auto figure : mainFigures) EXPECT_EQ(one.Years[year].*figure, two.Years[year].*figure) << year + 1;
        }
    }
}

// Who surrenders gets what the table names for the end of that year, but for the charges of its last days.
TEST_F(RandomLines, PayTheSurrenderValueThatTheyName)
{
    for (int i = 0; i < count; ++i) {
        std::optional<Line> line = AnyLine(AnyOf(std::vector{start, QDate(2021, 1, 31), QDate(2024, 2, 29)}));
        if (!line) continue;
        // The line is sold after 1 to Term - 1 full years, before its regular end. Plan isn't
        // called here, so no withdrawal or other planned event blurs the comparison.
        const size_t years = size_t(1 + Below(line->Term > 1 ? line->Term - 1 : 30));
        Line sold = *line;
        sold.SurrenderAtAge = line->Age() + int(years);
        SCOPED_TRACE(Text(sold));
        const Options options{.ReportUpto = QDate(2110, 1, 1)};
        const LineRow kept = Illustrate({*line}, options).Lines[0], ended = Illustrate({sold}, options).Lines[0];
        // Up to the sale both must show the same returns, premiums and cover. Surrender values
        // aren't among the figures compared.
        for (size_t year = 0; year < std::min(kept.Years.size(), years); ++year)
            for (const auto figure : {&YearRow::LicReturn, &YearRow::AnnualPremium, &YearRow::NormalRiskCover})
                EXPECT_EQ(kept.Years[year].*figure, ended.Years[year].*figure) << year + 1;
        if (years >= ended.Years.size()) continue;
        EXPECT_EQ(ended.Years.size(), years + 1);
        // The flag counts as 1 for unit-linked plans. Their row holds the value at the end of its
        // year, so a sale after 5 years is found at index 4; for the others it is read at index 5,
        // the row of the sale itself.
        const double named = kept.Years[years - size_t(line->Plan()->traits.unitLinked)].SurrenderValue.ToDouble();
        // What the kept line pays in that year anyway is taken off first, so that only the
        // proceeds of the sale are compared. For a value of 3'00'000 the margin is 1'000 + 10'000.
        EXPECT_NEAR((ended.Years[years].LicReturn - kept.Years[years].LicReturn).ToDouble(), named, 1'000 + named / 30);
    }
}

// A line has the same years alone and in company, wherever it stands and whatever else is worked out.
TEST_F(RandomLines, AreTheSameInCompany)
{
    // Both sets agree on the end of the report and on paying in instalments. The second asks for
    // many more tables, which must leave the years of the lines untouched.
    const Options plain{.ReportUpto = QDate(2110, 1, 1), .MaturityInstallment = true}, all{.ReportUpto = QDate(2110, 1, 1),
                                                                                           .IncludeTaxBenefit = true,
                                                                                           .MaturityInstallment = true,
                                                                                           .ReturnReinvestmentRate = 7,
                                                                                           .LoanReinvestmentRate = 12,
                                                                                           .Survival = true,
                                                                                           .Loan = true,
                                                                                           .EarlyDeathYears = {5},
                                                                                           .DisabilityPeriod = 5,
                                                                                           .EarlyDeath = true,
                                                                                           .Disability = true,
                                                                                           .YieldOnDeath = true,
                                                                                           .OtherPremiums = true,
                                                                                           .CommissionDetail = true,
                                                                                           .BackDating = true,
                                                                                           .BenefitIllustration = true,
                                                                                           .PlanTables = true};
    for (int i = 0; i < count / 8; ++i) {
        std::vector<Line> lines;
        // A failed draw is repeated here rather than skipped, because the test needs exactly two
        // lines.
        while (lines.size() < 2)
            if (std::optional<Line> line = AnyLine(AnyOf(std::vector{start, start.addMonths(2), start.addYears(1), QDate(2024, 2, 29)}))) {
                Plan(*line);
                lines.push_back(*line);
            }
        SCOPED_TRACE(Text(lines[0]) + " and " + Text(lines[1]));
        // The second run has the lines in reverse, so line n of the first stands at 1 - n in it.
        const Illustration both = Illustrate(lines, plain), turned = Illustrate({lines[1], lines[0]}, all);
        EXPECT_EQ(both.TotalPremiumPaid, turned.TotalPremiumPaid);
        EXPECT_EQ(both.TotalReturn, turned.TotalReturn);
        EXPECT_EQ(both.YieldWithoutTaxBenefit, turned.YieldWithoutTaxBenefit);
        for (const size_t n : {0, 1}) {
            const std::vector<LineYear> alone = Illustrate({lines[n]}, plain).Lines[0].Years;
            for (const std::vector<LineYear>& years : {both.Lines[n].Years, turned.Lines[1 - n].Years}) {
                ASSERT_GE(years.size() + 1, alone.size());    // The end of the report may fall into the year before.
                for (size_t year = 0; year < std::min(alone.size(), years.size()); ++year)
                    for (const auto figure : mainFigures) EXPECT_EQ(alone[year].*figure, years[year].*figure) << year + 1;
            }
        }
    }
}

// In the break-even analysis, what the holder doesn't pay himself comes from what the line returns.
TEST_F(RandomLines, ArePaidByTheHolderOrByTheirReturns)
{
    for (int i = 0; i < count / 4; ++i) {
        std::optional<Line> line = AnyLine(AnyOf(std::vector{start, QDate(2021, 1, 31), QDate(2024, 2, 29)}));
        if (!line) continue;
        Plan(*line);
        // The instalments of a fund go on growing. What is surrendered isn't paid in any.
        if (line->Plan()->traits.unitLinked || line->SurrenderAtAge) line->InstallmentPeriod = 0;
        SCOPED_TRACE(Text(*line));
        const Illustration figures = Illustrate({*line}, {.MaturityInstallment = true, .Survival = true});
        Money premiums, paid, returned;
        for (const BreakEvenRow& year : figures.BreakEven) premiums += year.AnnualPremium, paid += year.PaymentSelf, returned += year.NetLicReturn;
        EXPECT_EQ(premiums, figures.TotalPremiumPaid);
        EXPECT_NEAR(returned.ToDouble(), figures.TotalReturn.ToDouble(), 20);
        // Whatever isn't needed for premiums has to be left as BreakEvenInvestment: 70 paid by the
        // holder and 50 returned against premiums of 100 leave 20, and 70 + 50 - 20 = 100.
        EXPECT_EQ(paid + returned - figures.BreakEvenInvestment, premiums);
    }
}

// The premium that is named for another mode is the one that a line in that mode pays.
TEST_F(RandomLines, CostInOtherModesWhatTheyName)
{
    for (int i = 0; i < count / 2; ++i) {
        std::optional<Line> line = AnyLine(start);
        if (!line) continue;
        SCOPED_TRACE(Text(*line));
        const bool isFund = line->Plan()->traits.unitLinked;
        const LineRow row = Illustrate({*line}, {.OtherPremiums = true}).Lines[0];
        for (const auto& [mode, premium] : row.OtherModes) {
            Line other = *line;
            other.Mode = mode;
            if (mode == "P") other.PremiumPayingTerm = 1;
            const int perYear = mode == "P" ? 1 : GetInstalmentsInYears(mode, 1);
            // The yearly outlay is kept and split anew: 60'000 a year makes 15'000 for each of
            // four instalments. In mode P it stays in one piece.
            if (isFund) other.Premium = RoundAmount(GetAnnualisedAmount(line->Mode, line->Premium) / perYear);
            const auto priced = lines::Price(other, isFund ? lines::Given::Premium : lines::Given::Sum);
            // Another mode may be refused or lead to another sum, and then its premium says
            // nothing about the one named.
            if (!priced || priced->SumAssured != line->SumAssured) continue;
            static_cast<lines::PlanLine&>(other) = *priced;
            // The named premium is that of one instalment, so the first year's total is divided by
            // the number of instalments.
            EXPECT_NEAR(premium.FirstYear->ToDouble(), Illustrate({other}, {}).Years[0].AnnualPremium.ToDouble() / perYear, 2) << mode.toStdString();
        }
    }
}

// Whoever is disabled by an accident pays no more than before and loses nothing. Until then all goes on as usual.
TEST_F(RandomLines, LoseNothingByADisability)
{
    // Counts the lines that got a disability table. The check at the end keeps the test from
    // passing when none did.
    int shown = 0;
    for (int i = 0; i < count; ++i) {
        std::optional<Line> line = AnyLine(start);
        if (!line || line->AccidentAmount == 0) continue;
        Plan(*line);
        const int years = 1 + Below(std::max(1, line->Term));
        SCOPED_TRACE(Text(*line) + " disabled in year " + std::to_string(years));
        const Options options{.ReportUpto = QDate(2110, 1, 1), .ExcludeServiceTax = true, .DisabilityPeriod = years, .Disability = true};
        const Illustration figures = Illustrate({*line}, options);
        if (figures.Disability.empty()) continue;
        ++shown;
        Money received;
        for (const YearRow& then : figures.Disability) {
            // Years count from 1, the table from 0. The disability table may go on longer than the
            // usual one; past its end an empty row stands in, so hardly any premium may be due
            // there.
            const YearRow healthy = size_t(then.Year) <= figures.Years.size() ? figures.Years[size_t(then.Year) - 1] : YearRow();
            received += then.LicReturn;
            if (const bool isSold = line->SurrenderAtAge > 0 && then.Year > line->SurrenderAtAge - line->Age(); !isSold) {
                EXPECT_LE(then.AnnualPremium.ToDouble(), healthy.AnnualPremium.ToDouble() * 1.01 + 2) << then.Year;
            }
            // From the year of the disability on the figures may differ, so just the years before
            // it are held to the usual ones.
            if (then.Year >= years) continue;
            for (const auto figure : {&YearRow::AnnualPremium, &YearRow::LicReturn, &YearRow::NormalRiskCover})
                EXPECT_NEAR((then.*figure).ToDouble(), (healthy.*figure).ToDouble(), 2) << then.Year;
        }
        // Compares the whole sums, not the years, since benefits may come at other times than
        // without the disability.
        EXPECT_GE(received, figures.TotalReturn - 2);
    }
    EXPECT_GT(shown, 0);
}

// Once a line is bought and some of its years are paid, the policy covers, is worth and pays what the offer has told of that year.
TEST_F(RandomLines, KeepTheirWordAsPolicies)
{
    // A database of its own, because the test changes the company's row and empties the policy
    // tables before each policy. The shared one stays as the other tests expect it.
    TestDatabase own(Engine::BuiltIn);
    sample::LoadTariffOfEveryPlan(*own);
    own->Run("update Company set BonusVestedUpto = :day", {{"day", QDate(2150, 3, 31)}});    // The offer expects a bonus for each year.
    // Has to come after the update above, so that nothing remembered from before is used. It is
    // called again at the end, when this database goes.
    plans::ForgetTariff();
    int compared = 0;
    for (int i = 0; i < count; ++i) {
        std::optional<Line> line = AnyLine(AnyOf(std::vector{start, QDate(2021, 1, 31), QDate(2024, 2, 29), start.addYears(-12)}));
        if (!line || line->Plan()->traits.unitLinked) continue;
        // The bonus of some children's plans rises with the years since vesting. Of plan 122 the sample tariff lacks a part of the rates.
        if (line->Plan()->traits.bonus.band == plans::Bonus::FromVesting || line->PlanInternalNo == 122) continue;
        const bool stops = Rarely() && line->Plan()->traits.stopPremium && line->PremiumPayingTerm > 1;
        if (stops) line->StopPremiumPayment = 1 + Below(line->PremiumPayingTerm);
        const std::vector<LineYear> years = Illustrate({*line}, {.ReportUpto = QDate(2110, 1, 1)}).Lines[0].Years;
        const int year = Below(int(years.size()));
        const LineYear& told = years[size_t(year)];
        SCOPED_TRACE(Text(*line) + " in year " + std::to_string(year + 1));
        // Sets the day to that of the drawn row until the round ends. It must stand before the
        // calls of Today below.
        const ClockAt then(told.Date);
        // The row at index year begins the year after, and its premium counts as paid, so the next
        // one is due at year + 1. For someone who stops after 3 premiums the day stays at 3 years,
        // whichever later row was drawn.
        const int policy = Store(*own, *line, line->DOC.addYears(stops ? std::min(year + 1, line->StopPremiumPayment) : year + 1));
        const Worth worth = Worth::Of(policy, Today());
        const auto expect = [&](const char* what, const ::Figure& figure, Money offered) {
            // An empty figure counts as -1, which is within 2 of an offer of 0. So having no value
            // agrees with an offer of nothing, but not with any larger one.
            EXPECT_NEAR(figure.value_or(-1).ToDouble(), offered.ToDouble(), 2) << what;
            ++compared;
        };
        if (year != line->Term && told.Age < 100) {    // Then it pays for the last time.
            // The offer's cover includes premiums paid ahead, and they are taken off before it is
            // compared with the policy's.
            expect("cover", worth.RiskCover(), told.NormalRiskCover - told.PaidAhead);
            expect("surrender value", worth.SurrenderValue(), told.SurrenderValue);
            expect("loan", worth.Loan(), told.TotalLoanAvailable);
        }
        if (!worth.plan->IsAnnuity()) expect("benefit", PaidOn(policy, Today()), told.BenefitDue);
    }
    // A round compares up to four figures and many rounds are skipped. More comparisons than
    // rounds are demanded, so that the skips can't quietly empty the test.
    EXPECT_GT(compared, count);
    plans::ForgetTariff();
}

}
}
