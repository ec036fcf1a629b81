#include "fixtures/EveryPlan.h"
#include "transactions/DocumentBook.h"
#include "transactions/proposals/Proposals.h"
#include <random>

// Sum assured, premium and annuity of a pension: in its proposal, in the policy that this becomes, and in that policy's own dialog. SEED=5 begins
// elsewhere, ROUNDS=1000 goes on for longer.
class PensionFigures : public DocumentBook {
protected:
    const QStringList boxes{"SumAssured", "Premium", "Annuity"};
    std::mt19937 dice{uint(qEnvironmentVariableIntValue("SEED"))};

    int Throw(int sides) { return int(dice() % uint(sides)); }

    struct Slip {
        QString column;
        QVariant wrong, right;
        int until = 0;           // So many figures are typed before it is put right.
        bool isLater = false;    // The right value stood there first.
    };
    // The first figure is the one that the client names, and the others are taken over as they are suggested.
    Row Type(EntityModule& proposal, int plan, const Values& terms, const QStringList& order, int amount, const Slip* slip)
    {
        const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"FatherName", "A"}, {"PlanInternalNo", plan}});
        const auto type = [&](const QString& column, const QVariant& value) {
            p[column] = column == "AnnuityOptionInternalNo" ? proposal.Offered(p, column)->at(value.toInt()).second : value;
            if (column == "Term") p["PremiumPayingTerm"] = value;
        };
        for (const auto& [column, value] : terms) type(column, slip && !slip->isLater && column == slip->column ? slip->wrong : value);
        if (slip && slip->isLater) type(slip->column, slip->wrong);
        for (int typed = 0; typed <= 3; ++typed) {
            if (slip && slip->until == typed) {
                type(slip->column, slip->right);
                // The wrong option or term may not have offered it.
                const QVariant mode = std::ranges::find(terms, "AnnuityMode", &Values::value_type::first)->second;
                if (slip->column != "AnnuityMode" && p.Value("AnnuityMode") != mode) p["AnnuityMode"] = mode;
            }
            if (typed < 3) p[order[typed]] = typed ? p.Value("Suggested" + order[typed]) : QVariant(amount);
        }
        p["DepositDate"] = Today();
        return p;
    }
};
BOTH_ENGINES(PensionFigures);

TEST_P(PensionFigures, AreThoseOfTheRightTermsHoweverTheyWereTyped)
{
    sample::LoadTariffOfEveryPlan(*db);
    const auto proposal = MakeModule(*db, Proposal());
    const int rounds = std::max(60, qEnvironmentVariableIntValue("ROUNDS"));
    for (int round = 0; round < rounds; ++round) {
        const int plan = std::array{818, 812, 169, 148, 189, 810}[size_t(Throw(6))];
        const bool atOnce = plan == 189 || plan == 810;
        QStringList order = boxes;
        std::ranges::shuffle(order, dice);
        const int amount = order[0] == "SumAssured" ? 1'00'000 + Throw(60) * 20'000
                           : order[0] == "Premium"  ? 8'000 + Throw(400) * 50
                                                    : 20'000 + Throw(90) * 1'000;
        Values terms{{"AnnuityOptionInternalNo", Throw(3)}, {"AnnuityMode", Throw(2) ? "Y" : "M"}};
        if (!atOnce) terms.insert(terms.begin(), {{"Term", 18 + Throw(3)}, {"Mode", Throw(2) ? "Y" : "H"}});
        const auto& [column, right] = terms[size_t(Throw(int(terms.size())))];
        const Slip slip{column,
                        column == "Term"          ? QVariant(15)
                        : column == "Mode"        ? "Q"
                        : column == "AnnuityMode" ? QVariant("H")
                                                  : QVariant(3),
                        right, Throw(4), Throw(2) > 0};
        SCOPED_TRACE(QString("%1, round %2: %3 %4, slip in %5 until %6%7")
                         .arg(plan)
                         .arg(round)
                         .arg(order.join(' '))
                         .arg(amount)
                         .arg(column)
                         .arg(slip.until)
                         .arg(slip.isLater ? " later" : "")
                         .toStdString());
        const QString atFirst = Texts(Type(*proposal, plan, terms, order, amount, nullptr), boxes);
        const QString inTheEnd = Texts(Type(*proposal, plan, terms, order, amount, &slip), boxes);
        if (order[0] != "Premium" || inTheEnd == atFirst) {
            EXPECT_EQ(inTheEnd, atFirst);
            continue;
        }
        // No premium changes the sum assured. It goes along with that if it was what it costs, and else the save asks.
        const Row p = proposal->Set().Current();
        const bool isAsked = p.Value("Premium") != p.Value("SuggestedPremium");
        answers.said.clear();
        Save(*proposal);
        EXPECT_EQ(answers.said.join('\n').contains("Premium may be wrong"), isAsked) << qPrintable(inTheEnd + " for " + atFirst);
    }
}

// The premium of the other sum was taken over as suggested. What was typed before that sum was tried leads no more.
TEST_P(PensionFigures, ASumThatWasOnlyTriedLeavesThePremiumOfTheRightOne)
{
    sample::LoadTariffOfEveryPlan(*db);
    const auto proposal = MakeModule(*db, Proposal());
    for (const int plan : {818, 169, 148}) {
        const Values terms{{"Term", 19}, {"Mode", "Y"}, {"AnnuityOptionInternalNo", 0}, {"AnnuityMode", "Y"}};
        const Row p = Type(*proposal, plan, terms, boxes, 5'00'000, nullptr);
        const QString right = Texts(p, boxes);
        Fill(*proposal, {{"Premium", 15'000}, {"SumAssured", 6'00'000}});
        p["Premium"] = p.Value("SuggestedPremium");
        EXPECT_NE(Texts(p, boxes), right);
        p["SumAssured"] = 5'00'000;
        EXPECT_EQ(Texts(p, boxes), right) << plan;
    }
}

// The sum was found for the figure that is emptied, while another one had been tried before.
TEST_P(PensionFigures, TheSumStaysOnceTheFigureThatItWasFoundForIsEmptied)
{
    sample::LoadTariffOfEveryPlan(*db);
    const auto proposal = MakeModule(*db, Proposal());
    for (const int plan : {818, 169, 148})
        for (const auto& [tried, given] : {std::pair("Annuity", "Premium"), {"Premium", "Annuity"}}) {
            const Row p =
                Type(*proposal, plan, {{"Term", 19}, {"Mode", "Y"}, {"AnnuityOptionInternalNo", 0}, {"AnnuityMode", "Y"}}, boxes, 5'00'000, nullptr);
            Fill(*proposal, {{"SumAssured", {}}, {"Premium", {}}, {"Annuity", {}}, {tried, 30'000}, {given, 20'000}});
            p["SumAssured"] = p.Value("SuggestedSumAssured");
            const Money found = p.Amount("SumAssured");
            EXPECT_GT(found, 0);
            p[given] = QVariant();
            EXPECT_EQ(p.Amount("SumAssured"), found) << plan << ' ' << given;
        }
}

// An annuity that nobody has typed is filled in, and an extra premium buys no more of it.
TEST_P(PensionFigures, OfAProposalAreThoseOfItsPolicyAndOfTheDialogOfThat)
{
    sample::LoadTariffOfEveryPlan(*db);
    const auto proposal = MakeModule(*db, Proposal()), confirmation = MakeModule(*db, PolicyConfirmation());
    int number = 958'899'001;
    for (const int plan : {818, 812, 169, 148})
        for (const int price : {1'00'000, 3'00'000, 5'00'000})
            for (const bool isTyped : {false, true})
                for (const int extra : {0, 1'000}) {
                    SCOPED_TRACE(testing::Message() << plan << ' ' << price << (isTyped ? " annuity typed " : " ") << extra);
                    const Values terms{{"Term", 19}, {"Mode", "Y"}, {"AnnuityOptionInternalNo", 0}, {"AnnuityMode", "Y"}};
                    const Row p = Type(*proposal, plan, terms, boxes, price, nullptr);
                    const Money premium = p.Amount("Premium"), annuity = p.Amount("Annuity");
                    if (!isTyped) p["Annuity"] = QVariant();
                    if (extra) p["Premium"] = premium + extra;
                    EXPECT_EQ(p.Amount("Annuity"), isTyped ? annuity : Money());
                    ASSERT_EQ(Save(*proposal), "");
                    // Confirmed with a slip in the Comm. Date, which is put right later.
                    Begin(*confirmation,
                          {{"PolicyNo", QString::number(number++)}, {"FirstProposal", proposal->Key()}, {"Date", Today().addYears(-1)}});
                    ASSERT_EQ(Save(*confirmation), "");
                    confirmation->FormShowRecord(QVariant(confirmation->Key()));
                    Fill(*confirmation, {{"Date", Today()}});
                    ASSERT_EQ(Save(*confirmation), "");
                    EntityModule policy(*db, Policy());
                    policy.FormShowRecord(confirmation->Key());
                    const Row held = policy.Set().Current();
                    EXPECT_EQ(held.Amount("SumAssured"), price);
                    EXPECT_EQ(held.Amount("Premium"), premium + extra);
                    EXPECT_EQ(held.Amount("SuggestedPremium"), premium);
                    EXPECT_EQ(held.Amount("Annuity"), annuity);
                    EXPECT_EQ(held.Amount("SuggestedAnnuity"), annuity);
                }
}
