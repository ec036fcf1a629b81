#include "corrections/Documents.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// Slips that an agent puts right before he saves.

using namespace corrections;

class Corrections : public sample::SampleTest {
protected:
    // RATES=0 tries a tariff without premium rates.
    Corrections()
    {
        if (qEnvironmentVariable("RATES") != "0") return;
        db.Run("delete from BasicPremium");
        plans::ForgetTariff();
    }
};
BOTH_ENGINES(Corrections);

TEST_P(Corrections, OfAPolicy) { Try({Policies()}, 30); }
TEST_P(Corrections, OfAProposal) { Try({Proposals()}, 30); }
TEST_P(Corrections, OfACommissionBill) { Try({Bills()}, 10); }
TEST_P(Corrections, OfAQuotation) { Try({Quotations()}, 30); }
TEST_P(Corrections, OfAGroupPresentation) { Try({GroupPresentations()}, 30); }
TEST_P(Corrections, OfAnOptara) { Try({Optaras()}, 20); }
TEST_P(Corrections, OfAGoal) { Try(Goals(), 36); }
TEST_P(Corrections, OfAPlanner) { Try({Planners(), PlannerOffers()}, 60); }

// Any plan that was ever sold, on one of its last days.
class SlipsInAnyPlan : public testing::Test {
protected:
    SlipsInAnyPlan()
    {
        sample::FillSampleBook(*db, 20);
        sample::LoadTariffOfEveryPlan(*db);
        AddMainScreens(screens);
    }
    ~SlipsInAnyPlan() override { plans::ForgetTariff(); }

    static Document Of(Document document, const plans::TDMPlan& plan)
    {
        const QDate end = Db().Date("select ExpiryDate from InsurancePlan where PlanInternalNo = :plan", {{"plan", plan.traits.planNo}});
        const QVariant sold = end.isValid() && end <= Today() ? end.addDays(-40) : Today();
        for (Input& input : document.inputs) {
            if (input.name.endsWith("PlanInternalNo")) input.pick = AnyOf({plan.traits.planNo});
            if (input.name.endsWith("Date")) {
                input.pick = AnyOf({sold});
                input.often = 100;
            }
        }
        return document;
    }

    // False: there is no other value.
    static bool Mistype(Entry& entry, size_t field, const QVariant& right, const Input& usual, Dice& dice)
    {
        for (int attempt = 0; attempt < 10; ++attempt) {
            const QVariant wrong = usual.pick(*entry.module, dice);
            if (wrong.isNull() || wrong == right) continue;
            entry.Type(field, wrong);
            return true;
        }
        return false;
    }

    using Paper = std::map<size_t, QVariant>;    // What is typed into which field.

    // Of annuities he chooses what the plan lists, while years can be typed.
    static bool CanType(EntityModule& module, const Input& input, const QVariant& value)
    {
        const Codes* offered = input.name.startsWith("Annuity") ? module.Offered(module.Set().Current(), input.name) : nullptr;
        return !offered || value.isNull() || lines::IsOffered(*offered, value);
    }

    // He mistypes a field when he comes to it, and notices that at the end. Then he types what he couldn't type before, or didn't need to, what is
    // missing now, and the premium, which follows the terms. All else must have stayed.
    static bool TypeWithLateSlip(Entry& entry, const Paper& paper, size_t slip, const Input& usual, Dice& dice)
    {
        std::set<size_t> left;
        for (const auto& [field, right] : paper) {
            if (field == slip) {
                if (!Mistype(entry, field, right, usual, dice)) return false;
                continue;
            }
            const Input& input = entry.of.inputs[field];
            const bool canType = CanType(*entry.module, input, right);
            if (!canType || entry.Read(input) == right) left.insert(field);
            if (canType) entry.Type(field, right);
            if (!entry.typed.contains(field)) left.insert(field);
        }
        entry.Type(slip, paper.at(slip));
        for (const auto& [field, right] : paper)    // Of a line that went he misses all.
            if (const Input& input = entry.of.inputs[field]; !input.read && !entry.module->SetOf(input.name).Current()) left.insert(field);
        const auto isEmpty = [](const QVariant& v) { return v.isNull() || v == QVariant(QString()); };
        for (int round = 0; round < 2; ++round)
            for (const auto& [field, right] : paper) {
                const QVariant is = entry.Read(entry.of.inputs[field]);
                if (is != right && (left.contains(field) || isEmpty(is) || entry.of.inputs[field].name == "Premium")) entry.Type(field, right);
            }
        return true;
    }

    ClockAt clock{{2026, 12, 26}};
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
};

// A value is typed wrong and put right at once, while the record is entered and again at its end. Or it is put right only at the end, in any field of
// a policy, and with LATE=1 also of the others.
TEST_F(SlipsInAnyPlan, LeaveNoTrace)
{
    const std::vector<Document> documents{WholePolicies(screens), Proposals(), Quotations()};
    const std::vector<const plans::TDMPlan*> plans = sample::EveryPlan();
    int compared = 0;
    TryEach(60, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const Document& usual = documents[size_t(seed) % documents.size()];
        const plans::TDMPlan& plan = *plans[size_t(seed) * 7 / documents.size() % plans.size()];
        const Document document = Of(usual, plan);
        Paper paper;
        for (int attempt = 0; attempt < 20 && paper.empty(); ++attempt) {    // Not everybody may have each plan.
            story = {document.name + " of plan " + plan.Row().PlanNo};
            Entry right(document, story);
            right.TypeAll(dice);
            const bool hasTerms =
                std::ranges::any_of(document.inputs, [&](const Input& input) { return input.name.endsWith("Term") && !right.Read(input).isNull(); });
            if (!story.filter("refused").isEmpty() || !hasTerms) continue;
            const Row line = document.name == "Quotation" ? right.module->Set("QuotationDetail").Current() : right.module->Set().Current();
            const Codes* terms = right.module->Offered(line, "Term");
            if (terms && !lines::IsOffered(*terms, line.Value("Term"))) continue;
            for (const size_t field : right.typed) paper[field] = right.Read(document.inputs[field]);
        }
        if (paper.empty()) return std::pair(document.name, QStringList());    // It isn't quoted any more.
        ++compared;
        Entry right(document, story);
        for (const auto& [field, value] : paper) right.Type(field, value);
        const QStringList wanted = right.Stored();
        QStringList all;
        const auto compare = [&](const QString& when, size_t field, Entry& entry) {
            for (const QString& one : Differences(wanted, entry.Stored())) all << when + ' ' + document.inputs[field].name + ": " + one;
        };
        for (const auto& [wrong, value] : paper) {
            story << "put right at once: " + document.inputs[wrong].name;
            Entry entry(document, story);
            for (const auto& [field, right] : paper) {
                if (field == wrong) Mistype(entry, field, right, usual.inputs[field], dice);
                entry.Type(field, right);
            }
            compare("at once", wrong, entry);
            const bool isWindow = bool(document.inputs[wrong].type);    // The record doesn't go back past what a window fills in.
            if (!isWindow && Mistype(entry, wrong, value, usual.inputs[wrong], dice)) entry.Type(wrong, value);
            compare("afterwards", wrong, entry);

            if (&usual != &documents.front() && !qEnvironmentVariableIsSet("LATE")) continue;
            story << "put right at the end: " + document.inputs[wrong].name;
            Entry late(document, story);
            if (TypeWithLateSlip(late, paper, wrong, usual.inputs[wrong], dice)) compare("at the end", wrong, late);
        }
        return std::pair(document.name, all);
    });
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}

// Nor does the order in which they are typed.
TEST_F(SlipsInAnyPlan, NorDoesTheOrder)
{
    const std::vector<const plans::TDMPlan*> plans = sample::EveryPlan();
    const Document usual = WholePolicies(screens);
    TryEach(20, [&](int seed, QStringList& story) {
        const plans::TDMPlan& plan = *plans[size_t(seed) * 37 % plans.size()];
        const Document document = Of(usual, plan);
        story << "plan " + plan.Row().PlanNo;
        return std::pair(document.name, DifferencesInAnotherOrder(document, unsigned(seed), story));
    });
}
