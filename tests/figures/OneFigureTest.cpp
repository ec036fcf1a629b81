/*
 * Asks many places of the program for figures on the same sales and fails wherever two of them
 * differ. The lists at the top name the places. Ask runs them over the sales and keeps in
 * `answered` the first amount for a plan and question; later amounts are held against it, so the
 * order of the calls decides who sets the measure. Between the calls the test changes the
 * circumstances, and takes out of `answered` what may change with them. Complain looks a
 * difference up in `known` and notes in `seen` which entries it met; the test ends by asking
 * whether all were.
 */
#include "core/Amounts.h"
#include "figures/Places.h"

using namespace places;

namespace {

const std::vector<Place> offers{{"quotation", AskQuotation},
                                {"calculator", AskCalculator},
                                {"keyman", AskKeyman},
                                {"goals", AskGoals},
                                {"newsletter", AskNewsletter},
                                {"product returns", AskProductReturns},
                                {"plan returns", AskPlanReturns},
                                {"ready reckoner", AskReadyReckoner}};
const std::vector<Place> ofAQuotation{
    {"quotation with typed rates", AskQuotationWithTypedRates}, {"newsletter", AskNewsletter}, {"product returns", AskProductReturns}};
// These find their client in the book, who may be known by his age alone.
const std::vector<Place> ofAClient{
    {"summarised reckoner", AskSummarisedReckoner}, {"best suitable plan", AskBestSuitablePlan}, {"revival letter", AskRevivalLetter}};
const std::vector<Place> ofAPolicy{{"family at a glance", AskFamily},
                                   {"status report", AskStatusReport},
                                   {"surrender letter", AskSurrenderLetter},
                                   {"calculator of values", AskCalculatorOfValues}};

// The same places once more, where another circumstance must not change the figures, but for one.
std::vector<Place> Again(const std::vector<Place>& places, const QString& circumstance, std::optional<Question> butFor = {})
{
    std::vector<Place> again;
    for (const Place& place : places)
        again.push_back({place.name + ", " + circumstance, [=](Sale& sale) {
                             // The capture by value copies the place and the exception, so the new
                             // list doesn't depend on the one it was made from.
                             std::optional<Figures> figures = place.ask(sale);
                             // The place is still asked and may still refuse; just this one figure
                             // is kept from the comparison.
                             if (figures && butFor) figures->erase(*butFor);
                             return figures;
                         }});
    return again;
}

// What is known to be wrong. Whoever mends it takes its entry out: the test fails when one agrees with the other places again.
struct Disagreement {
    QString place;    // a part of its name, where several share the fault
    int plan;         // 0: several
    Question question;
    const char* reason;
};
// While this is empty, every complaint fails the test and the loop at its end has nothing to
// check.
const std::vector<Disagreement> known{};

}

class OneFigure : public SoldPlans {
protected:
    // Compares with the first place that answered.
    void Ask(const std::vector<Place>& places)
    {
        // What is remembered bears the plan and not the sale, so two sales of one plan would be
        // held to the same amount.
        for (const Place& place : places)
            for (Sale& sale : sales) {
                const int plan = sale.plan->traits.planNo;
                std::optional<Figures> figures;
                // An empty text means that the place didn't refuse. After a refusal `figures` is
                // still unset.
                const QString refusal = RefusalOf([&] { figures = place.ask(sale); });
                // The wording must match exactly: another text counts as a fault of the place.
                if (refusal == "This plan has no table of premiums by age and term") continue;
                if (!refusal.isEmpty()) {
                    Complain(place, plan, Premium, "refuses: " + refusal);
                    continue;
                }
                // The other figures of such a place are dropped too, so that they don't become the
                // measure for the places after it.
                if (figures && figures->contains(Premium) && figures->at(Premium) <= 0) {
                    Complain(place, plan, Premium, "there is none");
                    continue;
                }
                // Makes the parts comparable with a place that tells just their sum: 100,000 at
                // maturity and 40,000 on the way give 140,000. It is added before the rounding
                // below.
                if (figures && figures->contains(Maturity) && figures->contains(OnTheWay))
                    (*figures)[AllReturns] = figures->at(Maturity) + figures->at(OnTheWay);
                for (const auto& [question, figure] : figures.value_or(Figures())) {
                    // Relies on the order of the questions: those before Yield are rounded, Yield
                    // and those after it are compared as they are.
                    const Money amount = question < Yield ? RoundAmount(figure) : figure;    // some papers show paise
                    // Inserts only where the plan has no answer to the question yet, and gives the
                    // stored pair in both cases. The first place is thus compared with itself and
                    // passes.
                    const auto& [first, right] = answered.try_emplace({plan, question}, place.name, amount).first->second;
                    if (amount != right) Complain(place, plan, question, amount.ToText() + ", but " + first + ' ' + right.ToText());
                }
            }
    }
    // Many unit-linked policies are entered without their fund and its units.
    void AskWithoutUnits()
    {
        const auto isLinked = [](const Sale& sale) { return sale.plan->traits.unitLinked; };
        // Moves the linked sales to the front; `others` begins at the first that isn't linked, so
        // the erase below keeps the linked ones.
        const auto others = std::ranges::stable_partition(sales, isLinked);
        // Copied before the erase, to be put back at the end. The units aren't put back: later
        // questions meet these policies without them.
        const std::vector<Sale> all(sales);
        sales.erase(others.begin(), others.end());
        ASSERT_FALSE(sales.empty());
        std::map<int, Money> offered;
        for (const Sale& sale : sales) {
            // Must be read before the erase below takes the maturity out of `answered`. The
            // premium stays there, as it doesn't depend on the units.
            offered[sale.plan->traits.planNo] = answered[{sale.plan->traits.planNo, Maturity}].second;
            db->Run("update PolicyProposal set Unit = 0, FundInternalNo = null where PolicyPropInternalNo = :policy", {{"policy", sale.policy}});
            std::erase_if(answered,
                          [&](const auto& answer) { return answer.first.first == sale.plan->traits.planNo && answer.first.second != Premium; });
        }
        Ask(Again(ofAPolicy, "without units"));
        for (const Sale& sale : sales) {
            const int plan = sale.plan->traits.planNo;
            EXPECT_GT((answered[{plan, RiskCover}].second), 0) << plan;
            EXPECT_EQ(family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, sale.policy})).at(0).maturityAmount, (offered[plan]))
                << plan << ": the account grows as in the quotation";
        }
        sales = all;
    }
    // A change of mode can leave the dues there.
    void AskBetweenAnniversaries()
    {
        const auto before = answered;
        const auto move = [&](int months) {
            // Moves yearly dues alone. Three months on, they stand between two anniversaries.
            for (const Sale& sale : sales)
                if (sale.wish.Mode == "Y")
                    db->Run("update PremiumDue set DueDate = AddMonths(DueDate, :months) where PolicyPropInternalNo = :policy",
                            {{"months", months}, {"policy", sale.policy}});
        };
        // The first place asked below sets new measures for all but the premium, which the move
        // mustn't change.
        std::erase_if(answered, [](const auto& answer) { return answer.first.second != Premium; });
        move(3);
        Ask(Again(ofAPolicy, "due between anniversaries"));
        move(-3);
        // What was told with moved dues mustn't be the measure for the questions that follow.
        answered = before;
    }
    // An entry matches by a part of the place's name, so "quotation" would also cover "quotation,
    // by age". The loop goes on after a match, so that overlapping entries are all marked as seen.
    void Complain(const Place& place, int plan, Question question, const QString& how)
    {
        bool isKnown = false;
        for (size_t i = 0; i < known.size(); ++i)
            if (place.name.contains(known[i].place) && known[i].question == question && (!known[i].plan || known[i].plan == plan)) {
                isKnown = true;
                seen.insert(i);
            }
        if (!isKnown) ADD_FAILURE() << qPrintable(QString("%1, plan %2, %3: %4").arg(place.name).arg(plan).arg(questions[question], how));
    }

    // By plan and question: the place that answered first, and its amount.
    std::map<std::pair<int, Question>, std::pair<QString, Money>> answered;
    // Indexes into `known`.
    std::set<size_t> seen;
};

TEST_F(OneFigure, StandsInAllPlaces)
{
    // Comes first, so the quotation is the measure wherever it answers.
    Ask(offers);
    Ask(ofAClient);
    // `firstClient` keeps the change to the clients from that number on; the loop below gives the
    // holders their birth dates back.
    db->Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null where MemberInternalNo >= :first", {{"first", firstClient}});
    Ask(Again(offers, "by age"));
    Ask(Again(ofAClient, "by age"));
    for (const Sale& sale : sales)
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key",
                {{"born", sale.wish.HolderBirthDate}, {"key", sale.wish.HolderInternalNo}});

    // Set aside, as figures without declared additions must agree among themselves but not with
    // the usual ones.
    const auto usual = std::exchange(answered, {});
    db->Run("delete from Loyalty");    // Where the insurer has declared none, the typed rate counts.
    // Goes with each change of the rate table, so that places don't go on with rates read before.
    plans::ForgetTariff();
    Ask(ofAQuotation);
    db->Transaction([&] { LoadRows(*db, "Loyalty", sample::TariffLines("Loyalty")); });
    plans::ForgetTariff();
    answered = usual;

    // Stays in force to the end of the test.
    const ClockAt later{sixthPremium};
    Ask({{"policy", AskPolicy}});
    // What follows changes the book by the key of the sale's policy, so sales that have none after
    // AskPolicy are dropped.
    std::erase_if(sales, [](const Sale& sale) { return !sale.policy; });
    Ask(ofAPolicy);
    AskWithoutUnits();
    AskBetweenAnniversaries();
    // The condition has an effect: it adds the rider to each sale and drops those for which that
    // fails.
    std::erase_if(sales, [&](const Sale& sale) { return !AddTermRider(sale); });
    std::erase_if(answered, [](const auto& answer) { return answer.first.second == RiskCover; });    // It grows by the rider.
    Ask(Again(ofAPolicy, "with a rider", Premium));

    for (size_t i = 0; i < known.size(); ++i)
        EXPECT_TRUE(seen.contains(i)) << "Agrees again, so take out its entry: " << qPrintable(known[i].place) << ", " << known[i].plan << ", "
                                      << qPrintable(questions[known[i].question]);
}
