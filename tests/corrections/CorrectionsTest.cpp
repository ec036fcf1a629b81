#include "corrections/Documents.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/SampleTest.h"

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

    // Values that stand in place of others, where an empty box would be seen.
    static QStringList Replaced(const QStringList& differences)
    {
        QStringList replaced;
        for (const QString& one : differences)
            if (const QString column = one.section(" = ", 0, 0).mid(9);
                one.startsWith("stayed") && !differences.filter("lost     " + column + " = ").isEmpty())
                replaced << one;
        return replaced;
    }

    ClockAt clock{{2026, 12, 26}};
    TestDatabase db{Engine::BuiltIn};
};

// A value is typed wrong and put right at once, while the record is entered and again at its end. Or it is put right only at the end, where at most
// boxes are left empty.
TEST_F(SlipsInAnyPlan, LeaveNoTrace)
{
    const std::vector<Document> documents{Policies(), Proposals(), Quotations()};
    const std::vector<const plans::TDMPlan*> plans = sample::EveryPlan();
    int compared = 0;
    TryEach(60, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const Document& usual = documents[size_t(seed) % documents.size()];
        const plans::TDMPlan& plan = *plans[size_t(seed) * 7 / documents.size() % plans.size()];
        const Document document = Of(usual, plan);
        std::map<size_t, QVariant> paper;
        for (int attempt = 0; attempt < 20 && paper.empty(); ++attempt) {    // Not everybody may have each plan.
            story = {document.name + " of plan " + plan.Row().PlanNo};
            Entry right(document, story);
            right.TypeAll(dice);
            if (!story.filter("refused").isEmpty() || story.filter("Term = ").isEmpty()) continue;
            const Row line = document.name == "Quotation" ? right.module->Set("QuotationDetail").Current() : right.module->Set().Current();
            const Codes* terms = right.module->Offered(line, "Term");
            if (!terms || !lines::IsOffered(*terms, line.Value("Term"))) continue;
            for (const size_t field : right.typed) paper[field] = right.Read(document.inputs[field]);
        }
        if (paper.empty()) return std::pair(document.name, QStringList());    // It isn't quoted any more.
        ++compared;
        Entry right(document, story);
        for (const auto& [field, value] : paper) right.Type(field, value);
        const QStringList wanted = right.Stored();
        QStringList all;
        const auto compare = [&](const QString& when, size_t field, Entry& entry, bool isLate = false) {
            const QStringList differences = Differences(wanted, entry.Stored());
            for (const QString& one : isLate ? Replaced(differences) : differences) all << when + ' ' + document.inputs[field].name + ": " + one;
        };
        for (const auto& [wrong, value] : paper) {
            story << "put right at once: " + document.inputs[wrong].name;
            Entry entry(document, story);
            for (const auto& [field, right] : paper) {
                if (field == wrong) Mistype(entry, field, right, usual.inputs[field], dice);
                entry.Type(field, right);
            }
            compare("at once", wrong, entry);
            if (Mistype(entry, wrong, value, usual.inputs[wrong], dice)) entry.Type(wrong, value);
            compare("afterwards", wrong, entry);

            if (!qEnvironmentVariableIsSet("LATE")) continue;
            story << "put right at the end: " + document.inputs[wrong].name;
            Entry late(document, story);
            for (const auto& [field, right] : paper)
                if (field != wrong || !Mistype(late, field, right, usual.inputs[field], dice)) late.Type(field, right);
            late.Type(wrong, value);
            compare("at the end", wrong, late, true);
        }
        return std::pair(document.name, all);
    });
    EXPECT_GT(compared, 0);
}
