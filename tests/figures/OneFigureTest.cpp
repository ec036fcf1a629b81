#include "figures/Places.h"

using namespace places;

namespace {

const std::vector<Place> offers{{"quotation", AskQuotation}, {"calculator", AskCalculator}, {"keyman", AskKeyman}};
const std::vector<Place> ofPolicies{{"policy", AskPolicy},
                                    {"family at a glance", AskFamily},
                                    {"status report", AskStatusReport},
                                    {"surrender letter", AskSurrenderLetter},
                                    {"calculator of values", AskCalculatorOfValues}};
// What a policy is worth doesn't change with a rider.
std::vector<Place> WithRider()
{
    std::vector<Place> places;
    for (const Place& place : ofPolicies)
        places.push_back({place.name + ", with a rider", [ask = place.ask](const Sale& sale) {
                              std::optional<Figures> figures = ask(sale);
                              if (figures) figures->erase(Premium);
                              return figures;
                          }});
    return places;
}

// What is known to be wrong. Whoever mends it takes its entry out: the test fails when one agrees with the other places again.
struct Disagreement {
    QString place;    // a part of its name, where several share the fault
    int plan;         // 0: several
    Question question;
    const char* reason;
};
const std::vector<Disagreement> known{
    {"calculator", 818, Premium, "it leaves out the accident cover, which the quotation adds by itself"},
};

}

class OneFigure : public SoldPlans {
protected:
    // Compares with the first place that answered.
    void Ask(const std::vector<Place>& places, const std::vector<Sale>& sales)
    {
        for (const Place& place : places)
            for (const Sale& sale : sales) {
                const int plan = sale.plan->traits.planNo;
                std::optional<Figures> figures;
                const QString refusal = RefusalOf([&] { figures = place.ask(sale); });
                if (!refusal.isEmpty()) {
                    Complain(place, plan, Premium, "refuses: " + refusal);
                    continue;
                }
                if (figures && figures->contains(Premium) && figures->at(Premium) <= 0) {
                    Complain(place, plan, Premium, "there is none");
                    continue;
                }
                for (const auto& [question, amount] : figures.value_or(Figures())) {
                    const auto& [first, right] = answered.try_emplace({plan, question}, place.name, amount).first->second;
                    if (amount != right) Complain(place, plan, question, amount.ToText() + ", but " + first + ' ' + right.ToText());
                }
            }
    }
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

    std::map<std::pair<int, Question>, std::pair<QString, Money>> answered;
    std::set<size_t> seen;
};

TEST_F(OneFigure, StandsInAllPlaces)
{
    Ask(offers, sales);
    const ClockAt later{sixYearsLater};
    for (Sale& sale : sales) {
        const QString refusal = RefusalOf([&] { Store(sale); });
        if (!refusal.isEmpty()) ADD_FAILURE() << "Plan " << sale.plan->traits.planNo << " can't be entered as a policy: " << qPrintable(refusal);
    }
    Ask(ofPolicies, sales);
    std::erase_if(sales, [&](const Sale& sale) { return !AddTermRider(sale); });
    Ask(WithRider(), sales);
    for (size_t i = 0; i < known.size(); ++i)
        EXPECT_TRUE(seen.contains(i)) << "Agrees again, so take out its entry: " << qPrintable(known[i].place) << ", " << known[i].plan << ", "
                                      << qPrintable(questions[known[i].question]);
}
