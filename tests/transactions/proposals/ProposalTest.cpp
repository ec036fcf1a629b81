/*
 * Drives the dialogs of proposals and of their confirmation as a user would, typing values column
 * by column, saving and reopening, and compares what the dialogs fill in, refuse or ask with what
 * is expected. Most of the checks turn on one distinction: a value that the program filled in
 * follows a later correction, while one that was typed stays. The fixture holds one proposal
 * module and one confirmation module. Propose stores a proposal whose key a test then confirms,
 * converts, deposits on or deletes. Questions and notices gather in answers.said, which has to be
 * cleared before the step whose messages matter.
 */
#include "clients/Masters.h"
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "core/PaidPremiums.h"
#include "fixtures/EveryPlan.h"
#include "lines/Offers.h"
#include "plans/RiderNo.h"
#include "platform/entity/Declined.h"
#include "platform/system/Tr.h"
#include "support/Claims.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"
#include "transactions/proposals/ProposalRules.h"
#include "transactions/proposals/Proposals.h"
#include "worth/PaidToHeirs.h"
#include "worth/Worth.h"

// Plan 814 costs 50 for a thousand, less rebates, with 1 for a thousand of accident cover.
class Proposals : public DocumentBook {
protected:
    // Born on 1 January 2012, so he is 14 on 26 December 2026, the day on which these tests run.
    // That makes him the minor wherever one is needed, as nominee with an appointee or as life
    // assured without accident cover.
    static constexpr int son = 13;
    // Completes the family that the tests share: the client gets an income, a height and a blood
    // group that a proposal can copy, and the wife is marked as female, so that proposals for her
    // have a row in ProposalFemale. The income ends in .4 and is shown as 600000, so amounts of
    // this kind appear rounded in the texts that are compared.
    Proposals()
    {
        AddMember(son, "Amit Patil", {2012, 1, 1});
        db->Run("update Member set AnnualIncome = 600000.4 where MemberInternalNo = :client", {{"client", client}});
        db->Run("update Member set Sex = 'F' where MemberInternalNo = :wife", {{"wife", wife}});
        db->Run("update Client set Height = 172, BloodGroup = 'B+' where MemberInternalNo = :client", {{"client", client}});
    }
    // The values are typed in this order, and the order counts: the person comes before the plan,
    // and the plan before its term and sum, because choosing a plan or a life can replace terms
    // that stand there already. The relation is the first entry, and one test overwrites it by
    // that place. The holder isn't named, since with the relation S he follows from the proposer.
    static Values Usual(int holder = client)
    {
        return {
            {"RelationWithHolder", "S"}, {"ProposerInternalNo", holder},      {"FatherName", "Shivaji Patil"}, {"PlanInternalNo", 814}, {"Term", 20},
            {"SumAssured", 2'00'000},    {"DepositDate", QDate(2026, 12, 26)}};
    }
    // Stores a usual proposal with the changes in more and returns its key. It saves through
    // FormSave and not through the helper Save, so a refusal reaches the test as an exception.
    // Messages of the entry are cleared at the end, so that a test which goes on with the key sees
    // just those of its own steps.
    int Propose(const Values& more = {}, int holder = client)
    {
        Begin(proposal, Usual(holder));
        Fill(proposal, more);
        proposal.FormSave();
        answers.said.clear();
        return proposal.Key().toInt();
    }
    // Of a parent for a child or an adult. The tariff has no rates for their ages, so the premium is typed.
    Row ProposeFor(int child, QDate begins = Today())
    {
        // The premium is the last entry on purpose. A typed premium gives way to the next
        // calculation, so if term, mode or sum came after it, the 9,000 would be lost, and without
        // a rate there would be nothing in its place.
        return Begin(proposal, {{"RelationWithHolder", "C"},
                                {"ProposerInternalNo", int(wife)},
                                {"HolderInternalNo", child},
                                {"FatherName", "A"},
                                {"BackDating", begins},
                                {"PlanInternalNo", 814},
                                {"Term", 20},
                                {"PremiumPayingTerm", 20},
                                {"Mode", "Y"},
                                {"SumAssured", 2'00'000},
                                {"DepositDate", Today()},
                                {"Premium", 9'000}});
    }
    // Writes the rider straight into the table, past the dialog. The stored premium of the
    // proposal therefore doesn't rise by the 250, which is why a confirmed half-yearly proposal
    // still costs 4,850 with this rider. It has the fixed key 1, so a test can add one such rider
    // and no second.
    void AddRider(int proposalKey)
    {
        Put(*db, "ProposalRider",
            {{"ProposalRiderInternalNo", 1},
             {"ProposalInternalNo", proposalKey},
             {"HolderInternalNo", client},
             {"RiderInternalNo", 1},
             {"Term", 20},
             {"PremiumPayingTerm", 20},
             {"SumAssured", 1'00'000},
             {"Premium", 250}});
    }
    // No plan for two lives has rates here, so the stored proposal is made a joint one.
    int ProposeJointly(int holder, int other)
    {
        // Calling this once with (client, wife) and once with (wife, client) gives the two
        // mirrored proposals that a confirmation for two lives takes together. The dialog would
        // refuse the relation J for plan 814, so it is set by SQL after the save, and none of the
        // dialog's checks or calculations run on it.
        const int key = Propose({}, holder);
        db->Run("update Proposal set RelationWithHolder = 'J', JointHolderInternalNo = :other where ProposalInternalNo = :key",
                {{"other", other}, {"key", key}});
        return key;
    }

    EntityModule proposal{*db, Proposal()}, confirmation{*db, PolicyConfirmation()};
};
BOTH_ENGINES(Proposals);

// Follows one proposal through its price. A sum of 2,00,000 at 50 for a thousand is 10,000;
// rebates take off 600 and the accident cover adds 1 for a thousand, or 200, which makes 9,600.
// With the cover set to 0 it is 9,400. The steps build on each other: the cover of 50,000 typed
// later has to outlive a wrong date and a higher sum, until it is emptied.
TEST_P(Proposals, FollowTheProposerAndThePlan)
{
    const Row p = Begin(proposal, Usual());
    EXPECT_EQ(Texts(p, {"HolderInternalNo", "AnnualIncome", "ProposerAnnualIncome", "Height", "BloodGroup", "BackDating", "AgencyInternalNo"}),
              "11 600000 600000 172 B+ 26/12/2026 1");
    EXPECT_EQ(Choices(proposal, p, "Mode").value(0), "Yearly") << "as the proposal form has it";
    const QStringList price{"PremiumPayingTerm", "Mode", "AccidentAmount", "Premium", "SuggestedPremium", "AmountDeposited"};
    EXPECT_EQ(Texts(p, price), "20 Y 200000 9600 9600 9600");
    p["Premium"] = 9'000;
    p["AccidentAmount"] = 0;
    EXPECT_EQ(Texts(p, price), "20 Y 0 9400 9400 9400") << "a typed premium gives way to the next calculation";
    p["AccidentAmount"] = 50'000;
    // The first date puts the commencement into the client's childhood, when he can have no
    // accident cover, and the second takes it back. The cover has to return as the 50,000 that was
    // typed, and not as the full sum of 2,00,000.
    for (const QDate day : {QDate(1995, 1, 1), Today()}) p["BackDating"] = day;
    EXPECT_EQ(p.Amount("AccidentAmount"), 50'000) << "less was wanted, and the date at which he was a minor was a slip";

    p["SumAssured"] = 40'00'00'000;
    EXPECT_EQ(p.Amount("AccidentAmount"), 50'000);
    // Emptying the box withdraws the smaller amount that was typed. From then on the cover follows
    // the sum again, up to its limit: a sum of 50 crore brings no more than 1 crore.
    p["AccidentAmount"] = QVariant();
    p["SumAssured"] = 50'00'00'000;
    EXPECT_EQ(p.Amount("AccidentAmount"), 1'00'00'000) << "all the accident cover that a life can have";

    p["Term"] = 25;
    p["PremiumPayingTerm"] = 25;
    // Texts joins the values with a space, so two empty ones give a single space. The same holds
    // for the other expected texts that consist of spaces or begin with them: the number of spaces
    // tells how many columns are empty.
    EXPECT_EQ(Texts(p, {"Premium", "SuggestedPremium"}), " ") << "no rate is no price, and not the price of the terms before";
    EXPECT_EQ(Save(proposal), "Invalid Premium Amount\nThe tariff has no rate for plan 814 at age 41 and term 25");
}

// The full cover is the sum cut down to what the plan's steps allow, here 2,70,000 for a sum of
// 2,75,000. That cut must not make the program take a cover for a smaller one that was typed, or
// the reverse: the 1,00,000 typed next stays when the sum goes up to 2,95,000.
TEST_P(Proposals, CoverAccidentsInTheStepsOfThePlan)
{
    const Row p = Begin(proposal, Usual());
    Fill(proposal, {{"PlanInternalNo", 846}, {"SumAssured", 2'75'000}});
    EXPECT_EQ(p.Amount("AccidentAmount"), 2'70'000) << "as it is quoted";
    p["AccidentAmount"] = 1'00'000;
    p["SumAssured"] = 2'95'000;
    EXPECT_EQ(p.Amount("AccidentAmount"), 1'00'000);
}

// The tariff prices the plan here, and none of its riders.
TEST_P(Proposals, NoRiderIsFree)
{
    // One rider without a rate leaves the whole proposal without a price, since a total that left
    // it out would look like a complete one. The save names the missing rate. A typed 10,400
    // stands for plan and rider together, so the save accepts it, and reopening doesn't put a
    // calculation in its place.
    const Row p = Begin(proposal, Usual());
    const Row rider = proposal.Set("ProposalRider").Add();
    const Values illness{{"HolderInternalNo", client}, {"RiderInternalNo", 12}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 2'00'000}};
    for (const auto& [column, value] : illness) rider[column] = value;
    EXPECT_EQ(Texts(p, {"Premium", "SuggestedPremium", "AmountDeposited"}), "  ");
    EXPECT_THAT(Save(proposal).toStdString(), testing::HasSubstr("The tariff has no rate for the rider "));
    p["Premium"] = 10'400;
    EXPECT_EQ(Save(proposal), "");
    proposal.FormShowRecord(proposal.Key());
    EXPECT_EQ(proposal.Set().Current().Amount("Premium"), 10'400);
}

// The rider and the amount are two ways to the same cover. Having the rider with an amount of 0
// raises no question, and with 1,00,000 it does. Both saves go through, because the message is one
// that the user can answer with yes and no refusal.
TEST_P(Proposals, CoverAccidentsOnceByAmountOrByRider)
{
    Begin(proposal, Usual());
    const Row rider = proposal.Set("ProposalRider").Add();
    for (const auto& [column, value] : Values{{"HolderInternalNo", client},
                                              {"RiderInternalNo", plans::accidentRider},
                                              {"Term", 20},
                                              {"PremiumPayingTerm", 20},
                                              {"SumAssured", 2'00'000}})
        rider[column] = value;
    for (const int amount : {0, 1'00'000}) {
        // The premium follows the amount, as another accident amount calculates anew and this
        // rider has no rate. Typed the other way round, the 10,000 would be gone before the save.
        Fill(proposal, {{"AccidentAmount", amount}, {"Premium", 10'000}});
        answers.said.clear();
        EXPECT_EQ(Save(proposal), "");
        EXPECT_EQ(answers.said.join('\n').contains("Accident benefit entered twice"), amount > 0) << qPrintable(answers.said.join('\n'));
    }
}

// Types the same terms and the same figure into a proposal and into the policy's own dialog and
// expects equal results. The two show them differently: the policy writes the sum it has found
// into SumAssured itself, while the proposal offers it in SuggestedSumAssured and leaves the
// choice to the user. So one column is compared with the other.
TEST_P(Proposals, OfAPensionBuyWhatItsPolicyDoes)
{
    sample::LoadTariffOfEveryPlan(*db);
    EntityModule policy(*db, Policy());
    for (const int plan : {818, 812, 169})
        for (const auto& [given, amount] : {std::pair("Premium", 14'300), {"Premium", 14'400}, {"Premium", 20'100}, {"SumAssured", 2'00'000}}) {
            SCOPED_TRACE(testing::Message() << plan << ' ' << amount);
            const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", plan}, {"Term", 19}});
            Fill(proposal, {{"PremiumPayingTerm", 19}, {"Mode", "Y"}});
            // What is offered depends on the plan and the terms typed so far, so the option is
            // looked up after them. Each entry is a pair of text and value, and second is the
            // value that the column stores. The policy below gets the same option, or the
            // comparison would be between different annuities.
            const QVariant option = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
            Fill(proposal, {{"AnnuityOptionInternalNo", option}, {"AnnuityMode", "Y"}, {given, amount}});
            const Row held = Begin(policy, {{"Date", Today()}, {"HolderInternalNo", client}, {"PlanInternalNo", plan}, {"Term", 19}});
            Fill(policy, {{"PremiumPayiTerm", 19}, {"Mode", "Y"}, {"AnnuityOptionInternalNo", option}, {"AnnuityMode", "Y"}, {given, amount}});
            EXPECT_GT(p.Amount("SuggestedSumAssured"), 0);
            EXPECT_EQ(p.Amount("SuggestedSumAssured"), held.Amount("SumAssured"));
            EXPECT_EQ(Texts(p, {"SuggestedPremium", "SuggestedAnnuity"}), Texts(held, {"SuggestedPremium", "SuggestedAnnuity"}));
            // For a given premium the sum is still empty and counts as 0, and so does the cover.
            // For a given sum of 2,00,000 the cover is the full 2,00,000. One comparison serves
            // both.
            EXPECT_EQ(p.Amount("AccidentAmount"), p.Amount("SumAssured"));
        }
}

// The accident cover of the sum that was tried costs no more than that of the sum that is bought, which is then typed.
TEST_P(Proposals, OfAPensionSpendTheWholePremiumWhateverSumWasTriedBefore)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QStringList suggested{"SuggestedSumAssured", "SuggestedPremium", "SuggestedAnnuity"};
    for (const int plan : {818, 812, 169})
        for (const int premium : {5'000, 14'300, 60'000}) {
            // Collects four texts for each premium: two sums tried, and for each of them the
            // suggestions before and after the suggested sum is typed. When duplicates are
            // removed, one must remain. Two would mean that the sum tried first, or the taking
            // over of a suggestion, had left a trace in the result.
            QStringList results;
            for (const int tried : {50'00'000, 80'00'000}) {
                const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", plan}, {"Term", 19}});
                Fill(proposal, {{"PremiumPayingTerm", 19}, {"Mode", "Y"}, {"AnnuityMode", "Y"}});
                p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
                Fill(proposal, {{"SumAssured", tried}, {"Premium", premium}});
                results << Texts(p, suggested);
                // The sum is found in steps, so its price doesn't meet the premium exactly. A
                // difference of up to 300 is let pass; more would mean that a part of the premium
                // went into cover for the sum that was tried.
                EXPECT_NEAR(p.Amount("SuggestedPremium").ToDouble(), premium, 300) << plan;
                p["SumAssured"] = p.Value("SuggestedSumAssured");
                results << Texts(p, suggested);
            }
            results.removeDuplicates();
            EXPECT_EQ(results.size(), 1) << plan << ' ' << premium << ": " << qPrintable(results.join(", "));
        }
}

// The sum that is found for a premium brings no accident cover by itself, in another mode neither. One that is typed does.
TEST_P(Proposals, OfAPensionCostWhatTheClientCanPay)
{
    sample::LoadTariffOfEveryPlan(*db);
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", 818}, {"Term", 19}});
    Fill(proposal, {{"PremiumPayingTerm", 19}, {"Mode", "Y"}, {"AnnuityMode", "Y"}, {"Premium", 50'000}});
    p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
    // Taking over the suggested sum must not count as typing a sum of one's own. If it did, the
    // full accident cover would come with it and lift the price above the 50,000 that the client
    // can pay. The change of mode below calculates anew and must not bring the cover in either.
    // The sum of 5,00,000 at the end isn't the suggested one, and brings a cover of 5,00,000.
    p["SumAssured"] = p.Value("SuggestedSumAssured");
    EXPECT_EQ(p.Amount("AccidentAmount"), 0);
    EXPECT_LE(p.Amount("SuggestedPremium"), 50'000);
    p["Mode"] = "H";
    EXPECT_EQ(p.Amount("AccidentAmount"), 0);
    p["SumAssured"] = 5'00'000;
    EXPECT_EQ(p.Amount("AccidentAmount"), 5'00'000);
}

// It stands in two boxes.
TEST_P(Proposals, AnAnnuityThatBeginsAtOnceHasOnePriceAsItsPolicyHas)
{
    AddMember(31, "Old Patil", {1954, 6, 10});
    EntityModule policy(*db, Policy());
    for (EntityModule* module : {&proposal, &policy})
        for (const auto& [first, second] : {std::pair("SumAssured", "Premium"), {"Premium", "SumAssured"}}) {
            Begin(*module, {{"Date", QDate(2019, 9, 1)}, {"HolderInternalNo", 31}, {"PlanInternalNo", 842}, {"AnnuityMode", "M"}});
            const Row p = Fill(*module, {{first, 6'00'000}, {second, 5'00'000}});
            EXPECT_EQ(Texts(p, {"SumAssured", "Premium"}), "500000 500000") << qPrintable(module->entity.name) << ", first the " << first;
        }
    // A price that was only worked out goes with the annuity that it was worked out from; one that was typed stays.
    const auto typed = [&](const Values& figures) {
        Begin(policy, {{"Date", QDate(2019, 9, 1)}, {"HolderInternalNo", 31}, {"PlanInternalNo", 842}, {"AnnuityMode", "M"}});
        return Texts(Fill(policy, figures), {"SumAssured", "Premium", "Annuity"});
    };
    // An annuity of 4,000 a month first works out one price, and 3,000 then has to replace it:
    // 36,000 a year for 4,50,000. The nominee typed in between is there to show that an unrelated
    // entry doesn't turn the calculated price into a typed one. In the next line the price itself
    // was typed, so neither another annuity nor another mode moves it.
    EXPECT_EQ(typed({{"Annuity", 4'000}, {"Nominee", "Asha"}, {"Annuity", 3'000}}), "450000 450000 3000");
    EXPECT_EQ(typed({{"Premium", 4'50'000}, {"Annuity", 3'010}, {"AnnuityMode", "Q"}}), "450000 450000 3010");
}

// A pension has three figures that can each be worked out from another, so the suggestions could
// drift once all boxes are filled. The test takes over what the sum suggests and expects no
// movement, then empties the sum and expects it to be suggested from the premium. At last a
// premium of 14,300 beside the sum gives suggestions that must be the same after a save, although
// a reopened record no longer knows in which order it was typed.
TEST_P(Proposals, APensionIsSuggestedAlikeOnceItsFiguresAreTypedAndWhenItIsReopened)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QStringList suggested{"SuggestedSumAssured", "SuggestedPremium", "SuggestedAnnuity"};
    for (const int plan : {136, 189, 818}) {
        SCOPED_TRACE(plan);
        Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"FatherName", "A"}, {"PlanInternalNo", plan}});
        // Plan 189 is an annuity that begins at once and is left without term and mode here. The
        // other two plans have no price until these are typed.
        if (plan != 189) Fill(proposal, {{"Term", 19}, {"PremiumPayingTerm", 19}, {"Mode", "Y"}});
        const Row p = Fill(proposal, {{"AnnuityMode", "M"}, {"SumAssured", 5'00'000}});
        p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
        const QString ofSum = Texts(p, suggested);
        Fill(proposal, {{"Premium", p.Value("SuggestedPremium")}, {"Annuity", p.Value("SuggestedAnnuity")}});
        EXPECT_EQ(Texts(p, suggested), ofSum);
        Fill(proposal, {{"SumAssured", {}}});
        EXPECT_TRUE(p.Has("SuggestedSumAssured")) << "from the premium";
        Fill(proposal, {{"SumAssured", 5'00'000}, {"Annuity", {}}, {"Premium", 14'300}});
        const QString ofPremium = Texts(p, suggested);
        EXPECT_NE(ofPremium, ofSum);
        ASSERT_EQ(Save(proposal), "");
        proposal.FormShowRecord(proposal.Key());
        EXPECT_EQ(Texts(proposal.Set().Current(), suggested), ofPremium);
    }
}

// Who types what is suggested wants what the terms ask in the end. An amount of his own stays, and the save tells what they ask.
TEST_P(Proposals, OfAPensionCostAndPayWhatTheirTermsDo)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QStringList figures{"Premium", "Annuity"}, suggested{"SuggestedPremium", "SuggestedAnnuity"};
    for (const int plan : {818, 812, 169})
        for (const auto& [column, other] :
             {std::pair("Mode", QVariant("M")), {"SumAssured", 10'00'000}, {"Term", 15}, {"AccidentAmount", 0}, {"AnnuityMode", "M"}})
            for (const bool isStored : {false, true}) {
                SCOPED_TRACE(testing::Message() << plan << ' ' << column << (isStored ? " stored" : ""));
                Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"FatherName", "A"}, {"PlanInternalNo", plan}});
                Fill(proposal, {{"Term", 19}, {"PremiumPayingTerm", 19}, {"Mode", "Y"}, {"SumAssured", 5'00'000}});
                p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
                p["AnnuityMode"] = "Y";
                Fill(proposal, {{"Premium", p.Value("SuggestedPremium")}, {"Annuity", p.Value("SuggestedAnnuity")}});
                const QString before = Texts(p, figures);
                if (isStored) {
                    ASSERT_EQ(Save(proposal), "");
                    proposal.FormShowRecord(proposal.Key());
                }
                // Read after the save and the reopening, from the row that is current then. It is
                // what the column goes back to when the change is undone.
                const QVariant right = proposal.Set().Current().Value(column);
                const auto change = [&] {
                    p = Fill(proposal, {{column, other}});
                    // Another term can leave the paying term empty, and without one there is no
                    // price to compare. The 15 fits the one case in which the term is changed.
                    if (!p.Has("PremiumPayingTerm")) p["PremiumPayingTerm"] = 15;
                };
                change();
                EXPECT_NE(Texts(p, figures), before);
                // The figures were taken over as suggested, so after the change they have to be
                // what the new terms suggest, in a fresh proposal and in a stored one alike.
                EXPECT_EQ(Texts(p, figures), Texts(p, suggested));
                // In a fresh proposal the deposit goes along with the premium. In a stored one it
                // has been paid, so it stays at the premium before the change, which is the first
                // number in before.
                EXPECT_EQ(p.Amount("AmountDeposited"), isStored ? Money(before.section(' ', 0, 0).toInt()) : p.Amount("Premium"));
                Fill(proposal, {{column, right}});
                EXPECT_EQ(Texts(p, figures), before);

                // Now the premium is one of the client's own, which no suggestion explains. It has
                // to outlive the same change, and instead of replacing it the save asks whether it
                // is right. The exception is a stored proposal where just the mode of the annuity
                // changes: there the save doesn't bring up the premium again.
                p["Premium"] = 15'000;
                if (isStored) {
                    ASSERT_EQ(Save(proposal), "");
                }
                answers.said.clear();
                change();
                EXPECT_EQ(p.Amount("Premium"), 15'000);
                EXPECT_EQ(Save(proposal), "");
                EXPECT_EQ(answers.said.join('\n').contains("Premium may be wrong"), !isStored || QString(column) != "AnnuityMode");
            }
}

TEST_P(Proposals, OfAPensionTakeOverWhatIsSuggestedOnceASlipIsPutRight)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const auto& [column, slip, right] : {std::tuple("Mode", "M", "Y"), {"AnnuityMode", "Q", "Y"}}) {
        const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", 818}, {"Term", 19}});
        Fill(proposal, {{"PremiumPayingTerm", 19}, {"Mode", "Y"}, {"AnnuityMode", "Y"}, {"SumAssured", 5'00'000}});
        p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
        // Noted while the right terms still stand, before the slip. The figures are then taken
        // over under the wrong mode, so they hold the wrong suggestions and count as taken over.
        // Once the mode is put right, they have to arrive at this text without being typed again.
        const QString asked = Texts(p, {"SuggestedPremium", "SuggestedAnnuity"});
        p[column] = slip;
        for (const char* figure : {"Premium", "Annuity"}) p[figure] = p.Value(QString("Suggested") + figure);
        p[column] = right;
        EXPECT_EQ(Texts(p, {"Premium", "Annuity"}), asked) << column;
    }
}

// Nobody types it where it is suggested.
TEST_P(Proposals, APensionIsJudgedByTheAnnuityThatItsPriceBuys)
{
    sample::LoadTariffOfEveryPlan(*db);
    AddMember(14, "Vasant Patil", {1958, 5, 1});
    for (const auto& [price, objection] : {std::pair(1'00'000, "Pension too low"), {3'00'000, ""}, {30'00'000, "Pension too high"}}) {
        Begin(proposal, {{"Date", QDate(2020, 1, 1)}, {"RelationWithHolder", "S"}, {"ProposerInternalNo", 14}, {"FatherName", "A"}});
        // The annuity is left empty on purpose. The save has to judge the one that the price buys,
        // so 1,00,000 brings the objection that it is too low, 30,00,000 that it is too high, and
        // 3,00,000 none.
        Fill(proposal, {{"PlanInternalNo", 842}, {"AnnuityMode", "Y"}, {"SumAssured", price}, {"Premium", price}});
        answers.said.clear();
        ASSERT_EQ(Save(proposal), "");
        // A message can have several lines. They are split, and those about the pension picked
        // out, so that other remarks of the save don't disturb the comparison. When nothing is
        // left, the text is empty, as expected for the middle price.
        EXPECT_EQ(answers.said.join('\n').split('\n').filter("Pension").join(""), objection);
    }
    Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"FatherName", "A"}, {"PlanInternalNo", 191}, {"Term", 20}});
    const Row fund = Fill(proposal, {{"PremiumPayingTerm", 20}, {"Mode", "Y"}, {"SumAssured", 1'00'000}, {"Premium", 20'000}, {"AnnuityMode", "Y"}});
    fund["AnnuityOptionInternalNo"] = proposal.Offered(fund, "AnnuityOptionInternalNo")->at(0).second;
    answers.said.clear();
    ASSERT_EQ(Save(proposal), "");
    EXPECT_EQ(answers.said.join("").count("Pension"), 0) << "nobody knows what the fund will buy";
}

// Where a plan offers no annuity options, the check may ask for the mode of the annuity and not
// for an option. Otherwise plan 96 could not be saved at all. The confirmation has the same need,
// so the stored proposal is confirmed too, still without an option.
TEST_P(Proposals, APensionWithoutOptionsNeedsNone)
{
    sample::LoadTariffOfEveryPlan(*db);
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"FatherName", "A"}, {"PlanInternalNo", 96}});
    Fill(proposal, {{"Term", 20}, {"PremiumPayingTerm", 19}, {"Mode", "Y"}, {"SumAssured", 2'00'000}, {"Premium", 8'000}, {"DepositDate", Today()}});
    EXPECT_EQ(Save(proposal), "Annuity details should be entered ");
    p["AnnuityMode"] = "Y";
    EXPECT_EQ(Save(proposal), "");
    EXPECT_EQ(Refused(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", proposal.Key()}}), "");
}

// Follows the premium across three plans. That of plan 814 goes with the change to a pension. The
// 14,300 typed there stays for the next pension, since it is what the client wants to pay. Back at
// the plan under which the proposal was stored, the stored premium returns and displaces the
// 14,300.
TEST_P(Proposals, APensionDoesNotKeepThePremiumOfThePlanThatWasProposedFirst)
{
    proposal.FormShowRecord(Propose());
    const Row p = proposal.Set().Current();
    const QVariant former = p.Value("Premium");
    p["PlanInternalNo"] = 818;
    EXPECT_FALSE(p.Has("Premium"));
    p["Premium"] = 14'300;
    p["PlanInternalNo"] = 812;
    EXPECT_EQ(p.Amount("Premium"), 14'300) << "typed for a pension";
    p["PlanInternalNo"] = 814;
    EXPECT_EQ(p.Value("Premium"), former);
}

// A cover typed for a plan without one is refused at the save and not dropped in silence, since
// the client may believe that he has it. An amount of 0 passes. Plan 904 is refused in the same
// way, because it offers accident cover as a rider and has no use for the amount.
TEST_P(Proposals, HaveNoAccidentCoverThatThePlanDoesNotKnow)
{
    sample::LoadTariffOfEveryPlan(*db);
    Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", 823}, {"FatherName", "Namdev Patil"}});
    Fill(proposal, {{"Term", 20}, {"SumAssured", 25'00'000}, {"Mode", "Y"}, {"DepositDate", Today()}});
    const Row p = Fill(proposal, {{"AccidentAmount", 25'00'000}});
    EXPECT_EQ(Save(proposal), "This plan has no accident cover");
    p["AccidentAmount"] = 0;
    EXPECT_EQ(Save(proposal), "");
    Fill(proposal, {{"PlanInternalNo", 904}, {"SumAssured", 4'00'000}, {"AccidentAmount", 1'00'000}});
    EXPECT_EQ(Save(proposal), "This plan has no accident cover") << "but a rider";
}

// The client may have wanted less than there could be. Plan 823 has none.
TEST_P(Proposals, KeepASmallerAccidentCoverWhenPlanOrSumArePutRight)
{
    // Each case stores a proposal with a wrong plan or a wrong sum and puts it right to plan 814
    // with 2,00,000. A stored 50,000 was less than there could be, so it stays. So does a 0 under
    // plan 815, but not under 823, where no other amount was possible. A full cover follows the
    // sum, down from 3,00,000 or up from 1,00,000.
    const struct {
        int wrongPlan, wrongSum, stored, right;
    } cases[] = {{815, 2'00'000, 50'000, 50'000}, {814, 3'00'000, 50'000, 50'000},     {815, 2'00'000, 0, 0},
                 {823, 2'00'000, 0, 2'00'000},    {814, 3'00'000, 3'00'000, 2'00'000}, {814, 1'00'000, 1'00'000, 2'00'000}};
    EntityModule policy(*db, Policy());
    for (const auto& [module, table, key] : {std::tuple(&proposal, "Proposal", Propose()), {&policy, "PolicyProposal", AddPolicy()}})
        for (const auto& [wrongPlan, wrongSum, stored, right] : cases) {
            // There is one record in each of the tables, so no where clause is needed. Writing by
            // SQL keeps the dialog from adjusting the cover while the wrong plan and sum go in.
            db->Run(QString("update %1 set PlanInternalNo = %2, SumAssured = %3, AccidentAmount = %4")
                        .arg(table)
                        .arg(wrongPlan)
                        .arg(wrongSum)
                        .arg(stored));
            module->FormShowRecord(key);
            // The plan tells which of the two was wrong. If it is 814 already, the sum is
            // corrected, otherwise the plan.
            const Row p = Fill(*module, {{wrongPlan == 814 ? "SumAssured" : "PlanInternalNo", wrongPlan == 814 ? 2'00'000 : 814}});
            EXPECT_EQ(p.Amount("AccidentAmount"), right) << table << ' ' << wrongPlan << ' ' << wrongSum << ' ' << stored;
        }
}

// Plan 834 fills in the option 4 by itself. As nobody chose it, it must not stay behind under plan
// 814, which has none. The same goes for a calculated premium: it is above 0 under plan 814 and
// empty as soon as a pension is chosen.
TEST_P(Proposals, HaveThePlansUsualOptionUntilAnotherIsChosen)
{
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", 834}});
    EXPECT_EQ(p.Amount("SurvivalBenefitOption"), 4);
    p["PlanInternalNo"] = 814;
    EXPECT_FALSE(p.Has("SurvivalBenefitOption"));
    Fill(proposal, {{"Term", 20}, {"SumAssured", 2'00'000}});
    ASSERT_GT(p.Amount("Premium"), 0);
    p["PlanInternalNo"] = 818;
    EXPECT_FALSE(p.Has("Premium")) << "a pension doesn't cost what the plan before did";
}

// Plan 75 takes salary savings only from who insures himself, and premiums up to the age of 70.
TEST_P(Proposals, FollowWhatThePlanHasAgainstModeAndTerm)
{
    const QString mode = "SSS can be allowed only if both proposer and holder are same",
                  term = "This plan does not allow Premium ceasing Age more than 70";
    AddMember(14, "Vasant Patil", {1970, 8, 1});
    const Values chosen{{"PlanInternalNo", 75}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 2'00'000}, {"Mode", "S"}, {"Premium", 1'150}};
    // Typing goes in three steps: first the people, then what belongs to them, then the plan with
    // its terms. The premium is the last entry in chosen, so that no later entry calculates it
    // away.
    const auto propose = [&](const char* relation, int holder) {
        Begin(proposal, {{"RelationWithHolder", relation}, {"ProposerInternalNo", client}, {"HolderInternalNo", holder}});
        Fill(proposal, {{"FatherName", "Shivaji Patil"}, {"DepositDate", QDate(2026, 12, 26)}});
        return Fill(proposal, chosen);
    };
    // The life was born in 1970 and is 56, so a paying term of 20 years ends at 76 and breaks the
    // limit of 70. The mode S breaks another rule, as proposer and holder differ. The save reports
    // one objection at a time, so the mode has to be put right before that of the term shows. The
    // wife is 38 and pays until 58.
    propose("P", 14);
    EXPECT_EQ(Save(proposal), mode);
    Fill(proposal, {{"Mode", "Y"}, {"Premium", 1'150}});
    EXPECT_EQ(Save(proposal), term);
    Fill(proposal, {{"HolderInternalNo", wife}, {"FatherName", "Shivaji Patil"}, {"Premium", 1'150}});
    EXPECT_EQ(Save(proposal), "");

    // A mode chosen for another plan goes. The term is the only one that this plan has, so it comes back with the list.
    const Row p = Begin(proposal, {{"RelationWithHolder", "P"}, {"ProposerInternalNo", client}, {"HolderInternalNo", 14}});
    Fill(proposal, {{"PlanInternalNo", 14}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"Mode", "S"}});
    answers.said.clear();
    p["PlanInternalNo"] = 75;
    // Here the objections come at the moment when the plan is chosen, both at once and as notices,
    // not as a refusal: the plan is taken, and the mode gives way to Y.
    EXPECT_EQ(answers.said, QStringList({mode, term}));
    EXPECT_EQ(p.Text("Mode"), "Y");
}

// Plan 821 is sold for 25 years only, plan 841 to a man of 62 only for 16, and plan 817 only for a single premium.
TEST_P(Proposals, KeepNoTermsThatOnlyAWrongPlanOrLifeHasFilledIn)
{
    sample::LoadTariffOfEveryPlan(*db);
    constexpr int elder = 14;
    AddMember(elder, "Vasant Patil", Today().addYears(-62));
    const std::pair<QString, QVariant> sum{"SumAssured", 5'00'000}, wrongPlan{"PlanInternalNo", 821}, rightPlan{"PlanInternalNo", 814};
    for (const Entity& entity : {Proposal(), Policy()})
        for (const auto& [entered, terms] : {std::pair{Values{wrongPlan, sum, rightPlan}, "  Y"},
                                             {Values{rightPlan, {"Term", 25}, sum, wrongPlan, {"Mode", "H"}, rightPlan}, "25 25 H"},
                                             {Values{{"HolderInternalNo", elder}, {"PlanInternalNo", 841}, sum, {"HolderInternalNo", client}}, "  Y"},
                                             {Values{{"PlanInternalNo", 817}, {"Term", 20}, sum, {"PlanInternalNo", 818}}, "20 20 Y"}}) {
            EntityModule module(*db, entity);
            Begin(module, {{"Date", Today()}, {"HolderInternalNo", client}});
            // Proposal and policy name the paying term differently, so the column is chosen by the
            // entity. The rest of the test is the same for both.
            const QString payingTerm = entity.name == "Proposal" ? "PremiumPayingTerm" : "PremiumPayiTerm";
            EXPECT_EQ(Texts(Fill(module, entered), {"Term", payingTerm, "Mode"}), QString(terms)) << qPrintable(entity.name);
        }
}

// Plan 807 is chosen before the child's age is asked, which may turn out to be another one.
TEST_P(Proposals, HaveATermThatTheChildsAgeAllows)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const Entity& entity : {Proposal(), Policy()})
        for (const std::vector<int>& ages : {std::vector{10}, {1, 10}}) {
            EntityModule module(*db, entity);
            const Row p = Begin(module, {{"Date", Today()}, {"HolderInternalNo", client}, {"PlanInternalNo", 807}});
            EXPECT_FALSE(p.Has("Term"));
            // With one age the list is simply asked for. With 1 and then 10, a term is chosen from
            // the list for the younger child first, and that list doesn't hold for the older one.
            // The term left at the end has to be on the list for the last age. It is typed anew
            // just where the change has emptied it.
            for (const int age : ages) {
                p["HandicapChildAge"] = age;
                const Codes* terms = module.Offered(p, "Term");
                ASSERT_TRUE(terms && !terms->empty()) << qPrintable(entity.name) << ' ' << age;
                if (!p.Has("Term")) p["Term"] = terms->back().second;
            }
            EXPECT_TRUE(lines::IsOffered(*module.Offered(p, "Term"), p.Value("Term"))) << qPrintable(entity.name) << ' ' << p.Int("Term");
        }
}

// The father was chosen in place of his daughter, and that was noticed later.
TEST_P(Proposals, KeepTheProposerWhenTheLifeWasWrong)
{
    AddMember(14, "Asha Patil", {1999, 8, 1});
    const Row p = Begin(proposal, {{"RelationWithHolder", "C"}, {"ProposerInternalNo", client}, {"HolderInternalNo", client}});
    // Whoever insures himself is no child of his own, so C turns into S when both are the same
    // person. That is the program's doing and has to be undone: once the daughter is the holder,
    // the relation is C again. The proposer must not follow her, as he would under a relation S
    // that the user had chosen.
    EXPECT_EQ(p.Text("RelationWithHolder"), "S");
    Fill(proposal, {{"PlanInternalNo", 814}, {"Term", 20}, {"HolderInternalNo", 14}});
    EXPECT_EQ(Texts(p, {"RelationWithHolder", "ProposerInternalNo", "HolderInternalNo", "Term"}), QString("C %1 14 20").arg(client));
}

// The employment stands in two columns which mean the same person here, so each has to be copied
// to the other, and the copying must work in both directions. If one of them led, an entry in the
// other would be lost or leave two different answers for one man.
TEST_P(Proposals, HaveOneEmploymentForWhoProposesHimself)
{
    const Row p = Begin(proposal, Usual());
    const QStringList both{"ProposerEmploymentType", "HolderEmploymentType"};
    p["ProposerEmploymentType"] = "SEL";
    EXPECT_EQ(Texts(p, both), "SEL SEL");
    p["ProposerEmploymentType"] = "OTH";
    EXPECT_EQ(Texts(p, both), "OTH OTH") << "what is typed last holds";
    p["HolderEmploymentType"] = "EMG";
    EXPECT_EQ(Texts(p, both), "EMG EMG");
}

// A stored record must not be calculated anew when it is shown: the typed 9,000 stays beside the
// suggested 9,600, and nothing counts as changed. The deposit of 9,100 is typed before the premium
// and has to survive it, although an untouched deposit would follow the premium. The husband
// proposes for himself and is of age, so neither of the rows for women and minors may be stored.
TEST_P(Proposals, ReopenAsTheyWereSaved)
{
    const int key = Propose({{"AmountDeposited", 9'100}, {"Premium", 9'000}});
    proposal.FormShowRecord(key);
    EXPECT_EQ(Texts(proposal.Set().Current(), {"Premium", "SuggestedPremium", "AmountDeposited"}), "9000 9600 9100");
    EXPECT_FALSE(proposal.Changed());
    EXPECT_EQ(db->Int("select count(*) from ProposalFemale") + db->Int("select count(*) from ProposalMinor"), 0);
}

// The code is written by SQL, as older records have it. The list offered for this record has to
// contain it, or the box would appear empty and the next save might lose it. Showing it must not
// change the record.
TEST_P(Proposals, ShowAnOlderCodeOfTheAgeProof)
{
    const int key = Propose();
    db->Run("update Proposal set AgeProof = 'MCM'");
    proposal.FormShowRecord(key);
    EXPECT_EQ(codes::Text(*proposal.Offered(proposal.Set().Current(), "AgeProof"), "MCM"), "Marriage Cert.(Muslim)");
    EXPECT_FALSE(proposal.Changed());
}

// The number shown at the beginning is a forecast: both desks see 1. The proposal that is saved
// first takes it, and the other gets 2, although 77 was typed there. Taking the number at the save
// keeps two open dialogs from storing the same one.
TEST_P(Proposals, TakeTheirNumberWhenSaved)
{
    EntityModule other(*db, Proposal());
    EXPECT_EQ(Begin(other, Usual()).Int("ProposalNo"), 1);
    Propose();
    Fill(other, {{"ProposalNo", 77}});
    other.FormSave();
    EXPECT_EQ(Stored("select ProposalNo, No from Proposal join InsuranceTransaction on TransactionInternalNo = ProposalInternalNo order by 1"),
              QStringList({"1 1", "2 2"}));
}

TEST_P(Proposals, CarryAnswersForward)
{
    Put(*db, "CompanyPACode", {{"CompanyPACodeInternalNo", 5}, {"PACode", "R17"}, {"CompanyName", "Railways"}});
    // An earlier proposal of the wife is stored with all that can be carried over. The next one
    // names just the proposer, the nominee and the appointee, and the rest has to come from the
    // earlier answers, as the name of the employer and the relations do. Ages aren't carried but
    // reckoned for the date of the new proposal.
    Begin(proposal, Usual(wife));
    Fill(proposal, {{"CompanyPACodeInternalNo", 5},
                    {"ServiceLength", 7},
                    {"Nominee", "Amit Patil"},
                    {"NomineeRelationWithHolder", "Son"},
                    {"Appointee", "Ramesh Patil"},
                    {"AppointeeRelationWithNominee", "Father"}});
    proposal.Set("ProposalFemale").Current()["HusbandInternalNo"] = client;
    proposal.FormSave();

    const Row p =
        Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", wife}, {"Nominee", "Amit Patil"}, {"Appointee", "Ramesh Patil"}});
    EXPECT_EQ(Texts(p, {"FatherName", "NameOfEmployer", "ServiceLength", "NomineeAge", "NomineeRelationWithHolder", "ApointeeAge",
                        "AppointeeRelationWithNominee"}),
              "Shivaji Patil Railways 7 14 Son 40 Father");
    // A year earlier the appointee is 39 and not 40. The age follows the date of the proposal, so
    // it has to be reckoned again whenever that date changes.
    Fill(proposal, {{"Date", Today().addYears(-1)}});
    EXPECT_EQ(p.Int("ApointeeAge"), 39);
    EXPECT_EQ(Texts(p.In("ProposalFemale"), {"HusbandInternalNo", "HusbandAnnualIncome"}), "11 600000");
    // Another proposer takes with him what came from her earlier proposal: father, employer,
    // length of service and husband. The appointee goes for a different reason, since the new
    // nominee is of age and needs none.
    Fill(proposal, {{"Nominee", "Sunita Patil"}, {"ProposerInternalNo", client}});
    EXPECT_EQ(Texts(p, {"Appointee", "FatherName", "NameOfEmployer", "ServiceLength"}), "   0");
    EXPECT_FALSE(p.In("ProposalFemale").Has("HusbandInternalNo"));
}

// The next proposal needn't name the employer again.
TEST_P(Proposals, KeepAServiceNumberUntilAnotherEmployerIsChosen)
{
    const Values soldier{{"HolderEmploymentType", "EMG"}, {"SRNo", "JC-77"}, {"LastMedical", QDate(2026, 12, 20)}};
    // Changes one column of a stored proposal and saves it again, so that the test can show what a
    // later edit does to the carried number and date.
    const auto change = [&](int key, const char* column, const QVariant& value) {
        proposal.FormShowRecord(key);
        proposal.Set().Current()[column] = value;
        proposal.FormSave();
    };
    // Traces five proposals. The second carries number and medical date over and keeps them
    // through an edit. The third is dated 1 December, before the medical of the 20th, so it takes
    // the number alone. The fourth names another employment and takes neither. The first loses its
    // own when its employment is emptied, while the copies stay. The fifth has a slip to SEL,
    // after which nothing is left.
    const int first = Propose(soldier);
    change(Propose(), "FatherName", "Shivaji");
    Propose({{"Date", QDate(2026, 12, 1)}});
    Propose({{"HolderEmploymentType", "SEL"}});
    change(first, "HolderEmploymentType", {});
    Values slips = soldier;
    for (const QVariant& employer : {QVariant("SEL"), QVariant()}) slips.push_back({"HolderEmploymentType", employer});
    Propose(slips, wife);
    EXPECT_EQ(Stored("select SRNo, LastMedical from Proposal order by ProposalInternalNo"),
              QStringList({" ", "JC-77 20/12/2026", "JC-77 ", " ", " "}));
}

// The husband has named his wife. To their son she is the mother.
TEST_P(Proposals, ARelationIsThatToTheHolder)
{
    AddMember(14, "Rohan Patil", {2004, 1, 1});
    Propose({{"Nominee", "Sunita Patil"}, {"NomineeRelationWithHolder", "Wife"}});
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", 14}, {"Nominee", "Sunita Patil"}});
    // The relation was stored for the husband as holder and can't be taken over for another life,
    // so it stays empty. It belongs to the pair of nominee and holder, which is why it returns
    // with the husband and goes again with the son.
    EXPECT_EQ(p.Text("NomineeRelationWithHolder"), "");
    p["ProposerInternalNo"] = client;
    EXPECT_EQ(p.Text("NomineeRelationWithHolder"), "Wife");
    p["ProposerInternalNo"] = 14;
    EXPECT_EQ(p.Text("NomineeRelationWithHolder"), "");

    Fill(proposal,
         {{"Nominee", "Amit Patil"}, {"Appointee", "Sunita Patil"}, {"AppointeeRelationWithNominee", "Mother"}, {"Appointee", "Ramesh Patil"}});
    EXPECT_EQ(p.Text("AppointeeRelationWithNominee"), "") << "he is another person";
}

// Correcting a letter in a name must not cost the relation typed for it. Neither spelling is that
// of a family member here. That sets it apart from ARelationIsThatToTheHolder, where the appointee
// changes from one known person to another and the relation goes.
TEST_P(Proposals, AnAppointeeWhoseNameIsPutRightStaysTheNomineesUncle)
{
    const Row p = Begin(proposal, Usual());
    Fill(proposal, {{"Nominee", "Amit Patil"}, {"Appointee", "Kiran Jshi"}, {"AppointeeRelationWithNominee", "Uncle"}, {"Appointee", "Kiran Joshi"}});
    EXPECT_EQ(p.Text("AppointeeRelationWithNominee"), "Uncle");
}

// The husband's duties come from the wife's earlier proposal, as they are in no record of his own.
// They belong to the husband who was named then. With another one in his place the carried text
// has to go, or it would be said of the wrong man.
TEST_P(Proposals, AnotherHusbandHasAnotherOccupation)
{
    Begin(proposal, Usual(wife));
    const Row earlier = proposal.Set("ProposalFemale").Current();
    earlier["HusbandInternalNo"] = client;
    earlier["HusbandNatureOfDuty"] = "Army officer";
    proposal.FormSave();
    AddMember(14, "Kiran Joshi", {1980, 1, 1});
    Begin(proposal, Usual(wife));
    const Row female = proposal.Set("ProposalFemale").Current();
    EXPECT_EQ(female.Text("HusbandNatureOfDuty"), "Army officer");
    female["HusbandInternalNo"] = 14;
    EXPECT_EQ(female.Text("HusbandNatureOfDuty"), "");
}

// Without the claim the second proposal would take the husband over from the first. The claim of
// the type DT on a policy of his life is what tells that he has died. Then not even the columns
// that could be read from his own record may be filled.
TEST_P(Proposals, OfAWidowNameNoHusband)
{
    Begin(proposal, Usual(wife));
    proposal.Set("ProposalFemale").Current()["HusbandInternalNo"] = client;
    proposal.Set("ProposalFemale").Current()["HusbandNatureOfDuty"] = "Army officer";
    proposal.FormSave();
    const int own = 900'001, claim = 900'002;
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", own}, {"Type", "POL"}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", own}, {"HolderInternalNo", client}, {"PolicyStatus", "C"}});
    PutClaim(*db, claim, own, "DT", Today());
    Begin(proposal, Usual(wife));
    const Row female = proposal.Set("ProposalFemale").Current();
    for (const char* column : {"HusbandInternalNo", "HusbandAnnualIncome", "HusbandNatureOfDuty"}) EXPECT_FALSE(female.Has(column)) << column;
}

TEST_P(Proposals, TakeNothingForTrueThatWasSoOnAnEarlierDay)
{
    // Carried answers age with the time between the two proposals. After 28 days, 12 weeks have
    // become 16. After 800 days the pregnancy is over, the dates of delivery and menstruation are
    // out of date and stay empty, and 7 years of service have become 9, since two full years have
    // passed. Moving the earlier proposal by SQL spares the test from waiting.
    Begin(proposal, Usual(wife));
    Fill(proposal, {{"ServiceLength", 7}});
    const Row then = proposal.Set("ProposalFemale").Current();
    then["IsPregnant"] = true;
    then["WeekPregnant"] = 12;
    then["LastDelivery"] = QDate(2020, 1, 1);
    then["LastMenstruation"] = QDate(2021, 1, 1);
    proposal.FormSave();
    const QVariant earlier = proposal.Key();
    for (const auto& [days, now] : {std::pair(0, "12 01/01/2020 01/01/2021 7"), {28, "16 01/01/2020 01/01/2021 7"}, {800, "0   9"}}) {
        db->Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = :earlier",
                {{"day", Today().addDays(-days)}, {"earlier", earlier}});
        const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", wife}});
        EXPECT_EQ(Texts(p.In("ProposalFemale"), {"WeekPregnant", "LastDelivery", "LastMenstruation"}) + ' ' + Texts(p, {"ServiceLength"}), now);
    }
    // Only now it is dated back.
    const auto told = [&](QDate day) {
        Fill(proposal, {{"Date", day}});
        return Texts(proposal.Set("ProposalFemale").Current(), {"IsPregnant", "WeekPregnant", "LastDelivery", "LastMenstruation"}) + ' ' +
               Texts(proposal.Set().Current(), {"ServiceLength", "FatherName"});
    };
    Fill(proposal, {{"FatherName", "Baban Joshi"}});
    EXPECT_EQ(told(Today().addDays(-772)), "true 16 01/01/2020 01/01/2021 7 Baban Joshi");

    Begin(proposal, {{"Date", Today().addDays(-772)}, {"RelationWithHolder", "S"}, {"ProposerInternalNo", wife}});
    // From here on the answers are hers and not carried ones. The date moves by another week,
    // which would make 17 weeks of the earlier answer. Still her no and the emptied delivery must
    // stand, while the date that she left alone remains.
    const Row now = proposal.Set("ProposalFemale").Current();
    now["IsPregnant"] = false;
    now["LastDelivery"] = QVariant();
    EXPECT_EQ(told(Today().addDays(-765)), "false 0  01/01/2021 7 Shivaji Patil") << "what she says now holds";
}

// Whichever window corrects them: the link of a party, the Go menu or another dialog.
TEST_P(Proposals, FollowTheRecordsOfTheirPeople)
{
    const std::unique_ptr<EntityModule> open = MakeModule(*db, Proposal());
    EntityModule member(*db, Member());
    // Saves a correction in the member's own dialog while the proposal is open. The column may
    // have the name of its record set in front, as in Client.Height: SetOf finds the set by it,
    // and ColumnOf gives the bare name.
    const auto correct = [&](int who, const QString& column, const QVariant& value) {
        member.FormShowRecord(who);
        member.SetOf(column).Current()[EntityModule::ColumnOf(column)] = value;
        member.Set("Client").Current()["Married"] = false;    // an adult is asked
        member.FormSave();
    };
    const Row p = Begin(*open, Usual());
    Fill(*open, {{"Premium", 9'500}, {"Nominee", "Amit Patil"}, {"Appointee", "Sunita Patil"}});
    const Row female = p.In("ProposalFemale");
    female["HusbandInternalNo"] = client;
    correct(client, "AnnualIncome", 7'00'000);
    correct(client, "Client.Height", 175);
    // Income and height have no part in the price, so the typed 9,500 stays when they change. The
    // income is shown in three places, for the proposer, the life assured and the husband, and has
    // to follow in all of them.
    EXPECT_EQ(Texts(p, {"ProposerAnnualIncome", "AnnualIncome", "Height", "Premium"}), "700000 700000 175 9500");
    EXPECT_EQ(female.Amount("HusbandAnnualIncome"), 7'00'000);
    db->Run("update BasicPremium set Amount = 60 where PlanInternalNo = 814 and Age = 50");
    // The tariff is kept in memory once it has been read. After a rate is changed by SQL it has to
    // be dropped, or the calculation would go on with the former one.
    plans::ForgetTariff();
    const Row wholeLife = open->Set("PendingApplications").Add();
    wholeLife["PlanInternalNo"] = 173;
    // Born in December 1976 he is 50, and the rate is 60 for a thousand: 12,000, less rebates of
    // 640, with 200 for accidents, is 11,560. The typed 9,500 was meant for another age, so here
    // it gives way. The line for plan 173 is reckoned from the same birth date, and its term
    // becomes 100 less 50.
    correct(client, "BirthDate", QDate(1976, 12, 1));
    EXPECT_EQ(Texts(p, {"Premium", "SuggestedPremium"}), "11560 11560");
    EXPECT_EQ(wholeLife.Int("Term"), 50) << "up to the age of 100";
    wholeLife.In().Remove(wholeLife);
    correct(son, "BirthDate", QDate(2001, 1, 1));
    EXPECT_EQ(Texts(p, {"NomineeAge", "Appointee"}), "25 ") << "he is no minor";

    Fill(*open, {{"Height", 180}});
    open->FormSave();
    open->FormShowRecord(open->Key());
    correct(client, "Client.Weight", 70);
    // The height was typed in the proposal and differs from the 175 of the record, so it isn't
    // taken from there again when the record changes. The weight was left alone and follows.
    EXPECT_EQ(Texts(open->Set().Current(), {"Height", "Weight"}), "180 70") << "what the holder had told stays";
    Fill(*open, {{"ProposerInternalNo", int(wife)}, {"Premium", 9'500}});
    // The typed premium came after the change of proposer. A correction that touches no birth date
    // must not set off a new calculation, or it would be lost.
    correct(son, "AnnualIncome", 1'000);
    EXPECT_EQ(Texts(open->Set().Current(), {"Premium"}), "9500") << "Another life was chosen, and nobody's birth date was put right.";
}

TEST_P(Proposals, ANomineeIsOneOfTheFamilyBeforeHisNamesakes)
{
    AddMember(14, "Ravi Patil", {1968, 1, 1});
    AddMember(15, "Ravi Patil", {2017, 5, 20});
    // Two people have the same name, and the elder is moved to another family. The child of the
    // client's own family is taken, 9 years old, and his age counts as known. Once he is renamed,
    // the stranger is the one left. His 58 years are then a suggestion, which the user can
    // overwrite with 12.
    db->Run("update Member set FamilyInternalNo = 2 where MemberInternalNo = 14");
    Row p = Begin(proposal, Usual());
    p["Nominee"] = "Ravi Patil";
    EXPECT_EQ(Texts(p, {"NomineeAge", "IsNomineeAgeKnown"}), "9 true");
    db->Run("update Member set Name = 'Ravi R. Patil' where MemberInternalNo = 15");
    p = Begin(proposal, Usual());
    p["Nominee"] = "Ravi Patil";
    EXPECT_EQ(Texts(p, {"NomineeAge", "IsNomineeAgeKnown"}), "58 false") << "he may be somebody else";
    p["NomineeAge"] = 12;
    EXPECT_EQ(p.Int("NomineeAge"), 12);
}

// On the day of the proposal he is nearer to his 15th birthday.
TEST_P(Proposals, ANomineeIsAsOldWhenHeIsEnteredAsWhenHeIsChosen)
{
    // Stands in for the dialog in which a user enters a new member: it stores one under the key
    // 14, reports the key in saved and returns true, as if he had saved. The storing goes through
    // a function that is set below, as a local struct has no way to the fixture's AddMember by
    // itself.
    struct : Dialogs {
        bool Edit(const QString&, const QVariant&, const QString& name, const Screens::Begin&) override
        {
            add(saved = 14, name);
            return true;
        }
        std::function<void(const QVariant&, const QString&)> add;
    } memberDialog;
    memberDialog.add = [&](const QVariant& key, const QString& name) { AddMember(key.toInt(), name, {2012, 2, 1}); };
    const Row p = Begin(proposal, Usual());
    p["Nominee"] = "Kiran Patil";
    proposal::OfferNewMember("Nominee", "NomineeAge").run(p, memberDialog);
    EXPECT_EQ(Texts(p, {"Nominee", "NomineeAge", "IsNomineeAgeKnown"}), "Kiran Patil 14 true");
    // Emptying and typing the name again takes the usual way, where the person is found by his
    // name. It has to give the same 14 as the way through the dialog. If one of them rounded to
    // the nearer birthday, the result would be 15.
    p["Nominee"] = QVariant();
    p["Nominee"] = "Kiran Patil";
    EXPECT_EQ(p.Int("NomineeAge"), 14);
    // The relation belongs to the nominee for whom it was typed. It doesn't pass to another member
    // who takes his place.
    p["NomineeRelationWithHolder"] = "Nephew";
    p["Nominee"] = "Sunita Patil";
    EXPECT_FALSE(p.Has("NomineeRelationWithHolder"));
}

TEST_P(Proposals, AreCheckedBeforeTheSave)
{
    // Each case departs from the usual proposal in a few columns and names the one refusal that
    // must follow, or an empty text if the save goes through. Some lie right at a limit: a nominee
    // of 18 needs no appointee, and a medical of the day of the proposal is in time. It is
    // measured by that day and not by an earlier commencement, as the case with the back date
    // shows.
    const std::pair<Values, const char*> cases[] = {
        {{{"PlanInternalNo", QVariant()}}, "Please select plan no"},
        {{{"RelationWithHolder", "J"}}, "Proposal For must not be Joint for the Selected Plan"},
        {{{"Nominee", "Amit Patil"}, {"Appointee", "Somebody"}, {"AppointeeRelationWithNominee", "Uncle"}},
         "Appointee Name, Age and Relation with the Nominee should be entered for an minor Nominee"},
        {{{"Nominee", "Somebody"}, {"NomineeAge", 18}}, ""},
        {{{"HolderEmploymentType", "EMG"}, {"LastMedical", QDate(2026, 12, 27)}}, "Date of Last Medical Report can't be greater than proposal date"},
        {{{"HolderEmploymentType", "EMG"}, {"LastMedical", QDate(2026, 12, 26)}}, ""},
        {{{"HolderEmploymentType", "EMG"}, {"LastMedical", QDate(2026, 12, 26)}, {"BackDating", QDate(2026, 12, 1)}}, ""},
        {{{"HolderEmploymentType", "OTH"}, {"LastMedical", QDate(2026, 12, 27)}}, ""},    // Only the forces are asked for it.
        {{{"ProposerInternalNo", int(son)}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"Mode", "Y"}, {"Premium", 9'000}}, "Proposer can't be a minor"},
        {{{"ServiceLength", QVariant()}}, "Service Length cannot be blank"},
        {{{"FatherName", QVariant()}}, "Father Name must have a value"},
        {{{"RelationWithHolder", "J"}, {"PlanInternalNo", 89}, {"JointHolderInternalNo", client}},
         "Joint Live must be another person than the Life Assured"},
    };
    for (const auto& [typed, message] : cases) {
        Begin(proposal, Usual());
        Fill(proposal, typed);
        EXPECT_EQ(Save(proposal), message);
    }
    // With the relation S the user can't type the life assured, who follows from the proposer. The
    // message therefore has to point to the proposer's box there and to the holder's for a child.
    // The text after the @ is the column that gets the focus.
    for (const auto& [relation, field] : {std::pair{"S", "ProposerInternalNo"}, {"C", "HolderInternalNo"}}) {
        Begin(proposal, {{"RelationWithHolder", relation}});
        EXPECT_EQ(RefusalWithField([&] { proposal.FormSave(); }), QString("Life Assured must be entered @") + field) << "which can be typed in";
    }
    // This refusal comes while the values are typed and not at the save, so the whole entry stands
    // inside RefusalOf. The tariff has to be forgotten first, as it holds the plan's former
    // setting.
    db->Run("update InsurancePlan set ApplicableFemale = 0 where PlanInternalNo = 814");
    plans::ForgetTariff();
    EXPECT_EQ(RefusalOf([&] { Begin(proposal, Usual(wife)); }), "This Plan is not applicable for female");
}

// A wrong year would price another age, and the policy that is made of it would have lapsed, or not have begun.
TEST_P(Proposals, AskWhetherABackDatingYearsOffIsASlip)
{
    sample::LoadTariffOfEveryPlan(*db);
    // The question is recognised by the date in it, so that its wording can change. The save
    // returns an empty text in all cases, since the answer is yes: what is tested is whether it
    // asks.
    const auto isAskedAbout = [&](QDate day) { return answers.said.join('\n').contains(FormatDate(day)); };
    // A commencement ten years back or nearly a year ahead is asked about, and one of April in the
    // same year isn't. The confirmation has a date of its own that can be mistyped too, so it is
    // tried below with one of 2016.
    for (const auto& [day, isSlip] : {std::pair(QDate(2016, 12, 1), true), {QDate(2027, 12, 1), true}, {QDate(2026, 4, 1), false}}) {
        SCOPED_TRACE(FormatDate(day).toStdString());
        Begin(proposal, Usual());
        Fill(proposal, {{"BackDating", day}});
        answers.said.clear();
        EXPECT_EQ(Save(proposal), "");
        EXPECT_EQ(isAskedAbout(day), isSlip) << qPrintable(answers.said.join('\n'));
    }
    Begin(confirmation, {{"PolicyNo", "958111222"}, {"FirstProposal", proposal.Key()}, {"Date", QDate(2016, 4, 1)}});
    answers.said.clear();
    EXPECT_EQ(Save(confirmation), "");
    EXPECT_TRUE(isAskedAbout({2016, 4, 1})) << qPrintable(answers.said.join('\n'));
}

TEST_P(Proposals, TheWorkingOfAPensionIsLeftOutOnlyWhereThePremiumWasTyped)
{
    sample::LoadTariffOfEveryPlan(*db);
    Dialogs screens;
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"},
                                   {"ProposerInternalNo", client},
                                   {"PlanInternalNo", 810},
                                   {"AnnuityOptionInternalNo", 150},
                                   {"AnnuityMode", "Y"},
                                   {"SumAssured", 5'00'000}});
    // The working appears as a message, so the last entry in said is read after each call. With a
    // calculated premium it is something other than the note on a manual entry, and with 5,20,000
    // typed it is that note. In plan 191 nothing was typed and nothing can be worked out either,
    // so a third text is needed.
    proposal::ShowPremiumWorking(p, screens);
    EXPECT_NE(answers.said.last(), "Entered Manually");
    p["Premium"] = 5'20'000;
    proposal::ShowPremiumWorking(p, screens);
    EXPECT_EQ(answers.said.last(), "Entered Manually");
    Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", 191}, {"Term", 20}});
    proposal::ShowPremiumWorking(Fill(proposal, {{"PremiumPayingTerm", 20}, {"Mode", "Y"}, {"SumAssured", 1'00'000}}), screens);
    EXPECT_EQ(answers.said.last(), "In this plan the client chooses the premium.");
}

// Premium and annuity rest on different tables of the tariff. Without the rates for the premium
// its suggestion is empty, but that must not stop the calculation before it reaches the annuity.
// The rates of all plans are deleted, and the tariff is forgotten so that this takes effect.
TEST_P(Proposals, SuggestAnAnnuityAlsoWithoutAPremiumRate)
{
    sample::LoadTariffOfEveryPlan(*db);
    db->Run("delete from AnnuityCashOption");    // What the annuity costs.
    plans::ForgetTariff();
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"PlanInternalNo", 818}, {"Term", 15}});
    p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
    Fill(proposal, {{"AnnuityMode", "Y"}, {"SumAssured", 5'00'000}});
    EXPECT_FALSE(p.Has("SuggestedPremium"));
    EXPECT_GT(p.Amount("SuggestedAnnuity"), 0);
}

// A question is stored if it is ticked, and it can come to that in three ways: the plan demands
// it, a remark is typed, or the user ticks it himself. The first can't be unticked and needs a
// remark before the save. The second goes again when the remark is emptied. The third stays
// without one, which gives the stored row with the empty remark.
TEST_P(Proposals, KeepTheAnswersOfTickedQuestions)
{
    db->Run("update PersonalHistory set Compulsory = 1 where PersonalHistoryInternalNo = 1");
    Begin(proposal, Usual());
    // Held by reference while the proposal is saved and shown again several times. So Set has to
    // go on giving the same object, whose rows are replaced, and the rows are fetched with At each
    // time instead of being kept.
    RecordSet& questions = proposal.Set("Questions");
    questions.At(0)["Selected"] = false;
    EXPECT_TRUE(questions.At(0).Bit("Selected"));
    EXPECT_EQ(Save(proposal), "Some Compulsory Medical details should be entered ");
    questions.At(0)["Remark"] = "Yes";
    questions.At(1)["Remark"] = "Malaria";
    questions.At(2)["Selected"] = true;
    proposal.FormSave();
    proposal.FormShowRecord(proposal.Key());
    EXPECT_FALSE(proposal.Changed());
    questions.At(1)["Remark"] = "";
    proposal.FormSave();
    EXPECT_EQ(Stored("select PersonalHistoryInternalNo, Remark from ProposalPersonalHistory order by 1"), QStringList({"1 Yes", "3 "}));

    proposal.FormShowRecord(proposal.Key());
    // For a child other questions are asked, so the list is exchanged and the answers for the
    // adult go. Nothing of them may remain in the set that is stored. After FormRefresh nobody is
    // chosen, and a missing birth date must not be taken for that of a minor.
    const Row p = Fill(proposal, {{"RelationWithHolder", "C"}, {"HolderInternalNo", son}});
    EXPECT_TRUE(p.Bit("IsMinor"));
    EXPECT_EQ(questions.At(0).Text("Description"), "Is the child in good health today?");
    EXPECT_EQ(proposal.Set("ProposalPersonalHistory").Count(), 0);
    proposal.FormRefresh();
    EXPECT_FALSE(proposal.Set().Current().Bit("IsMinor")) << "nobody is chosen yet";
}

TEST_P(Proposals, KnowTheHoldersPolicies)
{
    AddPolicy();
    int key = 0;
    for (const auto& [member, relative] : {std::pair{wife, "Mother"}, {client, "Father"}})
        Put(*db, "FamilyHistory", {{"FamilyHistoryInternalNo", ++key}, {"MemberInternalNo", member}, {"Relationship", relative}, {"Age", 60}});
    // The ages were told on 1 December 2019, seven full years before the proposal. The father has
    // gone from 60 to 67. The mother would be 65, but died at 61, so her age stays empty. The row
    // of the wife's family must not appear among those of the client.
    Put(*db, "FamilyHistory",
        {{"FamilyHistoryInternalNo", ++key}, {"MemberInternalNo", client}, {"Relationship", "Mother"}, {"Age", 58}, {"DeathAge", 61}});
    db->Run("update Client set RelativeAgeAsOnDate = :day", {{"day", QDate(2019, 12, 1)}});
    Begin(proposal, Usual());
    EXPECT_EQ(Texts(proposal.Set("PreviousPolicies"), {"PolicyNo", "Date", "PlanNo", "SumAssured"}), QStringList("958999001 15/03/2016 814 200000"));
    EXPECT_EQ(Texts(proposal.Set("HolderFamilyHistory"), {"Relationship", "Age"}), QStringList({"Father 67", "Mother "})) << "she has died since";
    const Row decided = proposal.Set("DecidedApplications").Add();
    // The number is that of a policy in the book, so the line fills in its branch, year, sum, plan
    // and term by itself. The kind of application can't be known from it and is demanded at the
    // save.
    decided["No"] = "958999001";
    EXPECT_EQ(Texts(decided, {"PolicyProposal", "BranchInternalNo", "Year", "SumAssured", "PlanInternalNo", "Term"}), "P 1 2016 200000 814 20");
    EXPECT_EQ(Save(proposal), "Type Of Application must have a value");
    decided["TypeOfApplication"] = "E";
    proposal.FormSave();
    proposal.FormShowRecord(proposal.Key());
    // Both counts are put into one number, 10 for each decided line and 1 for each pending one. So
    // 10 means that the line came back in the set where it was entered and not in the other.
    EXPECT_EQ(proposal.Set("DecidedApplications").Count() * 10 + proposal.Set("PendingApplications").Count(), 10);
}

TEST_P(Proposals, WhatWasAnsweredForOneLifeIsNotSaidOfAnother)
{
    AddPolicy();
    const Row p = Begin(proposal, {{"RelationWithHolder", "S"}, {"ProposerInternalNo", client}, {"Nominee", "Sunita Patil"}});
    proposal.Set("PendingApplications").Add()["No"] = "958999001";
    proposal.Set("Questions").At(0)["Remark"] = "Fever in June";
    // Counts the pending lines and the medical answers together: one of each makes 2. The change
    // of life asks before it removes them. On a no it throws Declined, and everything has to stand
    // as before, the proposer and the nominee included.
    const auto entered = [&] { return proposal.Set("PendingApplications").Count() + proposal.Set("ProposalPersonalHistory").Count(); };
    EXPECT_EQ(entered(), 2);
    answers.yes = false;
    EXPECT_THROW(p["ProposerInternalNo"] = wife, Declined);
    EXPECT_EQ(Texts(p, {"HolderInternalNo", "ProposerInternalNo", "Nominee"}), "11 11 Sunita Patil");
    EXPECT_EQ(entered(), 2);
    answers.yes = true;
    p["ProposerInternalNo"] = wife;
    EXPECT_EQ(entered(), 0);
    EXPECT_FALSE(proposal.Set("Questions").At(0).Has("Remark"));
    EXPECT_FALSE(p.Has("Nominee")) << "nobody is the nominee of his own life";
    // Proposer and holder are the same person at this moment. A relation of parent and child can't
    // hold between them, so the holder is emptied and has to be chosen again.
    p["RelationWithHolder"] = "C";
    EXPECT_FALSE(p.Has("HolderInternalNo")) << "nobody is his own child";
}

// Another relation can mean another life or other questions, which would cost the answers given so
// far. It has to ask first, even though nobody has touched the holder. After a no the remark
// stands in the list, and its row is still in the set that is stored.
TEST_P(Proposals, AWrongRelationTakesNoMedicalAnswerUnasked)
{
    Begin(proposal, {{"RelationWithHolder", "W"}, {"ProposerInternalNo", client}, {"HolderInternalNo", wife}});
    proposal.Set("Questions").At(1)["Remark"] = "Malaria in 2019";
    answers.yes = false;
    EXPECT_THROW(Fill(proposal, {{"RelationWithHolder", "C"}}), Declined);
    EXPECT_EQ(proposal.Set("Questions").At(1).Text("Remark"), "Malaria in 2019");
    EXPECT_EQ(proposal.Set("ProposalPersonalHistory").Count(), 1);
}

// In an earlier proposal's line, another number is another policy.
TEST_P(Proposals, AnotherNumberBringsNothingOfThePolicyBefore)
{
    AddPolicy();
    Begin(proposal, Usual());
    const Row other = proposal.Set("PendingApplications").Add();
    // The first number fills the line from the policy. The second is that of no policy here, so
    // all that was filled in must go. Trimming leaves an empty text if each of the five columns is
    // empty.
    other["No"] = "958999001";
    other["No"] = "77";
    EXPECT_EQ(Texts(other, {"BranchInternalNo", "Year", "SumAssured", "PlanInternalNo", "Term"}).trimmed(), "");
    // Goes through the plans until one fills in a term by itself, which a plan with a single term
    // does. A plan that is refused on the way is passed over, as RefusalOf catches that. Then the
    // number is changed once more, and the term has to stay because it came from the plan.
    for (QSqlQuery plan = db->Run("select PlanInternalNo from InsurancePlan order by 1"); !other.Has("Term") && plan.next();)
        RefusalOf([&] { other["PlanInternalNo"] = plan.value(0); });
    ASSERT_TRUE(other.Has("Term")) << "some plan has a single one";
    other["No"] = "78";
    EXPECT_TRUE(other.Has("Term")) << "it is that of the plan, not of the number";

    sample::LoadTariffOfEveryPlan(*db);
    // No life is chosen yet, so the term of the line is reckoned for age 0. Choosing the client,
    // who is 41, takes away the basis for the 25 years, and they have to go.
    Begin(proposal, {});
    const Row ofChild = proposal.Set("PendingApplications").Add();
    ofChild["PlanInternalNo"] = 834;
    EXPECT_EQ(ofChild.Text("Term"), "25") << "for a child just born";
    Fill(proposal, {{"HolderInternalNo", client}});
    EXPECT_EQ(ofChild.Text("Term"), "");

    const Row early = proposal.Set("DecidedApplications").Add();
    // At 41 there are 59 years left to 100. The typed 70 tells of an application made at another
    // age, so a new date of the proposal must not calculate it away.
    early["PlanInternalNo"] = 173;
    EXPECT_EQ(early.Text("Term"), "59") << "up to the age of 100";
    early["Term"] = 70;
    Fill(proposal, {{"Date", Today().addYears(-1)}});
    EXPECT_EQ(early.Text("Term"), "70") << "as it was then";
}

// Whoever puts a choice right keeps what he has typed himself, but not beside a record that says it otherwise.
TEST_P(Proposals, WhatIsTypedForAWrongChoiceIsNotSaidOfTheRightOne)
{
    AddPolicy();
    AddPolicy({2018, 3, 15});
    for (const int code : {1, 2})
        Put(*db, "CompanyPACode",
            {{"CompanyPACodeInternalNo", code}, {"PACode", QString("R%1").arg(code)}, {"CompanyName", QString("Mill %1").arg(code)}});
    const QString own = "958999001", other = "958999002";
    // In each case stored is typed and saved first, where there is any, and then typed follows
    // column by column. The text in expected is the result. With shown empty the case is about a
    // line of applications and compares its five usual columns, otherwise about the columns named
    // there.
    const struct {
        QString set;
        Values stored, typed;
        QStringList shown;
        QString expected;
    } cases[] = {
        {"PendingApplications", {}, {{"No", "77"}, {"Year", 2024}, {"SumAssured", 5'00'000}, {"No", own}}, {}, own + " 2016 200000 814 20"},
        {"DecidedApplications", {}, {{"No", other}, {"Year", 2024}, {"No", own}}, {}, own + " 2016 200000 814 20"},
        {"PendingApplications", {}, {{"No", own}, {"No", "77"}, {"Year", 2024}, {"No", own}}, {}, own + " 2016 200000 814 20"},
        {"PendingApplications", {}, {{"No", "77"}, {"Year", 2024}, {"SumAssured", 5'00'000}, {"No", "78"}}, {}, "78 2024 500000  "},
        {"PendingApplications", {{"No", own}}, {{"No", "77"}}, {}, "77    "},
        {"PendingApplications", {{"No", own}}, {{"No", "77"}, {"Year", 2024}, {"No", own}}, {}, own + " 2016 200000 814 20"},
        {"PendingApplications", {{"No", own}, {"Year", 2015}}, {{"No", "77"}, {"No", own}}, {}, own + " 2015 200000 814 20"},
        {"PendingApplications",
         {{"No", "77"}, {"BranchInternalNo", 1}, {"Year", 2023}, {"SumAssured", 5'00'000}, {"PlanInternalNo", 814}, {"Term", 25}},
         {{"No", own}, {"No", "78"}, {"Year", 2024}, {"No", "77"}},
         {},
         "77 2024 500000 814 25"},
        {"Proposal",
         {},
         {{"CompanyPACodeInternalNo", 1}, {"NameOfEmployer", "Mill 1, Unit 3"}, {"CompanyPACodeInternalNo", 2}},
         {"NameOfEmployer"},
         "Mill 2"},
        {"Proposal",
         {{"CompanyPACodeInternalNo", 2}},
         {{"CompanyPACodeInternalNo", 1}, {"NameOfEmployer", "Mill 1, Unit 3"}, {"CompanyPACodeInternalNo", 2}},
         {"NameOfEmployer"},
         "Mill 2"},
        {"Proposal",
         {},
         {{"CompanyPACodeInternalNo", 1}, {"NameOfEmployer", "Patil & Sons"}, {"CompanyPACodeInternalNo", QVariant()}},
         {"NameOfEmployer"},
         "Patil & Sons"},
        {"PendingApplications", {}, {{"No", "77"}, {"No", own}, {"Year", 2024}, {"No", "77"}}, {}, "77 2024   "},
        {"ProposalFemale",
         {},
         {{"HusbandInternalNo", son}, {"HusbandAnnualIncome", 1'23'456}, {"HusbandInternalNo", client}},
         {"HusbandAnnualIncome"},
         "600000"},
    };
    // Each case without stored values runs twice, on a fresh proposal and on one that was saved
    // and reopened, and both have to end alike. Those with stored values make no sense without the
    // save and are skipped in the first round.
    for (const bool isStored : {false, true})
        for (const auto& c : cases) {
            if (!isStored && !c.stored.empty()) continue;
            Begin(proposal, Usual());
            const bool isLine = c.shown.isEmpty();
            const auto type = [&](const Values& values) {
                RecordSet& set = proposal.Set(c.set);
                // A case about lines adds one if there is none yet and otherwise goes on with the
                // current one, so that the values typed after the reopening reach the stored line.
                // The other sets have their row from the beginning.
                const Row row = !isLine || set.Count() ? set.Current() : set.Add();
                // A decided line can't be saved without a kind of application, so one is put in
                // before the values of the case.
                if (c.set.startsWith("Decided")) row["TypeOfApplication"] = "W";
                for (const auto& [column, value] : values) row[column] = value;
                return Texts(row, isLine ? QStringList{"No", "Year", "SumAssured", "PlanInternalNo", "Term"} : c.shown);
            };
            if (!c.stored.empty()) type(c.stored);
            if (isStored) {
                ASSERT_EQ(Save(proposal), "");
                proposal.FormShowRecord(proposal.Key());
            }
            EXPECT_EQ(type(c.typed), c.expected) << isStored << ' ' << &c - cases;
        }
}

TEST_P(Proposals, RidersFollowTheTermsOfTheProposal)
{
    // Follows one rider through changes of the proposal. With 20 years and the full 10,00,000 it
    // goes down to 15 years and 2,00,000 together with the proposal. A typed 1,00,000 lies below
    // what is possible, so a higher sum doesn't lift it again.
    const Row p = Begin(proposal, Usual());
    Fill(proposal, {{"SumAssured", 10'00'000}});
    const Row rider = proposal.Set("ProposalRider").Add();
    for (const auto& [column, value] :
         Values{{"HolderInternalNo", client}, {"RiderInternalNo", 11}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 10'00'000}})
        rider[column] = value;
    const QStringList terms{"Term", "PremiumPayingTerm", "SumAssured"};
    Fill(proposal, {{"Term", 15}, {"SumAssured", 2'00'000}});
    EXPECT_EQ(Texts(rider, terms), "15 15 200000");
    rider["SumAssured"] = 1'00'000;
    Fill(proposal, {{"SumAssured", 5'00'000}});
    EXPECT_EQ(Texts(rider, terms), "15 15 100000") << "the client wanted less";
    rider["SumAssured"] = 10'000;
    rider["Premium"] = 200;
    // The rider has no rate, so its typed premium is a part of the total. Raising it from 200 to
    // 250 has to raise the total by 50, not by 250, and not leave it unchanged. The sum of 10,000
    // is below what the plan wants; the save tells that first and still goes through.
    const Money premium = p.Amount("Premium");
    EXPECT_GT(premium, 0);
    rider["Premium"] = 250;
    EXPECT_EQ(p.Amount("Premium"), premium + 50) << "the tariff has no rate for the rider";
    answers.said.clear();
    EXPECT_EQ(Save(proposal), "");
    EXPECT_EQ(answers.said.value(0), "Term Rider too low");
}

// In plan 904 a rider runs until its life is 60, and has no rate for other years.
TEST_P(Proposals, AStoredRiderRunsAsLongAsItCanOnAnotherCommencement)
{
    sample::LoadTariffOfEveryPlan(*db);
    const Row p = Begin(proposal, Usual());
    Fill(proposal, {{"PlanInternalNo", 904}, {"Mode", "Y"}, {"SumAssured", 2'00'000}});
    const Row rider = proposal.Set("ProposalRider").Add();
    for (const auto& [column, value] :
         Values{{"HolderInternalNo", client}, {"RiderInternalNo", 11}, {"Term", 19}, {"PremiumPayingTerm", 19}, {"SumAssured", 1'00'000}})
        rider[column] = value;
    ASSERT_EQ(Save(proposal), "");
    // The client is 41 on the day of the tests and 38 in October 2024, so the rider runs for 19 or
    // for 22 years until he is 60. Each round saves, and the next begins with the stored result. A
    // rider that had kept the 22 years would have no rate after the return to today.
    for (const auto& [day, years] : {std::pair(QDate(2024, 10, 20), "22"), {Today(), "19"}}) {
        proposal.FormShowRecord(proposal.Key());
        Fill(proposal, {{"BackDating", day}});
        EXPECT_EQ(Texts(proposal.Set("ProposalRider"), {"Term"}), QStringList(years));
        EXPECT_EQ(Save(proposal), "");
    }
}

// Another life would usually take the answers for the former one along. The rider was chosen for
// the life assured, whoever that is, so it passes to the right person with its sum. Term and
// paying term are typed again after the change, before the rider is looked at.
TEST_P(Proposals, TheRidersChosenStayWhenTheLifeAssuredIsPutRight)
{
    Begin(proposal, Usual(wife));
    const Row rider = proposal.Set("ProposalRider").Add();
    for (const auto& [column, value] :
         Values{{"HolderInternalNo", wife}, {"RiderInternalNo", 11}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 1'00'000}})
        rider[column] = value;
    Fill(proposal, {{"ProposerInternalNo", client}, {"Term", 20}, {"PremiumPayingTerm", 20}});
    ASSERT_EQ(proposal.Set("ProposalRider").Count(), 1);
    EXPECT_EQ(Texts(proposal.Set("ProposalRider").At(0), {"HolderInternalNo", "SumAssured"}), QString::number(client) + " 100000");
}

TEST_P(Proposals, InsuredLivesAreRelatedToTheLifeAssured)
{
    constexpr int daughter = 14, mother = 15;
    AddMember(daughter, "Nita Patil", {2007, 1, 1});
    AddMember(mother, "Lata Patil", {1955, 1, 1});
    const Row p = Begin(proposal, Usual());
    p["PlanInternalNo"] = 904;
    // Adds one insured life with the relation to the client. The client himself isn't added here:
    // he comes with the plan and has the code P for the life assured.
    const auto insure = [&](int life, const char* relationship) {
        const Row row = proposal.Set("ProposalHolder").Add();
        for (const auto& [column, value] : Values{{"HolderInternalNo", life}, {"Relationship", relationship}, {"SumAssured", 1'00'000}})
            row[column] = value;
    };
    insure(wife, "S");
    insure(daughter, "C");
    insure(mother, "L");
    // Makes another person the life assured and lists all the lives with their relations, sorted,
    // because the order of the rows isn't what is tested.
    const auto lives = [&](int lifeAssured) {
        p["HolderInternalNo"] = lifeAssured;
        QStringList texts = Texts(proposal.Set("ProposalHolder"), {"HolderInternalNo", "Relationship"});
        texts.sort();
        return texts.join(", ");
    };
    const QString before = "11 P, 12 S, 14 C, 15 L";
    // With the daughter as life assured both her parents become L, and so does the grandmother.
    // From that alone nobody could tell that the wife had been S, so the relations first entered
    // have to be remembered. That is why the test returns to the client after each change and
    // expects the first text again.
    EXPECT_EQ(lives(client), before);
    EXPECT_EQ(lives(daughter), "11 L, 12 L, 14 P, 15 L");
    EXPECT_EQ(lives(client), before);
    EXPECT_EQ(lives(wife), "11 S, 12 P, 14 C, 15 L");
    EXPECT_EQ(lives(client), before);
}

// Plan 901 covers each of the family for a sum of his own.
TEST_P(Proposals, AWrongPlanForAFamilyTakesItsSumAlong)
{
    for (const Entity& entity : {Proposal(), Policy()})
        for (const auto& [typed, right] : {std::pair{0, 814}, {2'50'000, 814}, {2'50'000, 189}}) {
            SCOPED_TRACE(testing::Message() << qPrintable(entity.name) << ' ' << typed << ' ' << right);
            EntityModule module(*db, entity);
            const Row p = Begin(module, {{"Date", Today()}, {"HolderInternalNo", client}});
            if (typed) p["SumAssured"] = typed;
            p["PlanInternalNo"] = 901;
            RecordSet& lives = module.Set(entity.name == "Proposal" ? "ProposalHolder" : "PolicyProposalHolder");
            // The first life is there already, as the plan puts in the life assured by itself. He
            // just gets his sum, while the wife needs a line of her own.
            lives.At(0)["SumAssured"] = 2'00'000;
            const Row other = lives.Add();
            for (const auto& [column, value] : Values{{"HolderInternalNo", wife}, {"Relationship", "S"}, {"SumAssured", 1'00'000}})
                other[column] = value;
            ASSERT_EQ(p.Amount("SumAssured"), 3'00'000);
            p["PlanInternalNo"] = right;
            EXPECT_EQ(p.Amount("SumAssured"), typed);
        }
}

// The rider was typed with 12,00,000, which is more than the 10,00,000 of the proposal. Another
// mode is no reason to touch it. The save raises the matter instead, and with no as the answer it
// stops. When the sum of the proposal itself changes to 5,00,000, the rider is cut to that.
TEST_P(Proposals, ATypedRiderSumIsCutOnlyByAnotherSumOfTheProposal)
{
    const Row p = Begin(proposal, Usual());
    Fill(proposal, {{"SumAssured", 10'00'000}});
    const Row rider = proposal.Set("ProposalRider").Add();
    for (const auto& [column, value] :
         Values{{"HolderInternalNo", client}, {"RiderInternalNo", 11}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 12'00'000}})
        rider[column] = value;
    EXPECT_EQ(rider.Amount("SumAssured"), 12'00'000);
    p["Mode"] = "H";
    EXPECT_EQ(rider.Amount("SumAssured"), 12'00'000);
    answers.said.clear();
    answers.yes = false;
    rider["Premium"] = 900;
    EXPECT_EQ(Save(proposal), "stopped");
    EXPECT_THAT(answers.said.join('/').toStdString(), testing::HasSubstr("Rider")) << "the save tells what the plan has against it";
    Fill(proposal, {{"SumAssured", 5'00'000}});
    EXPECT_EQ(rider.Amount("SumAssured"), 5'00'000);
}

// In plan 901 the client chooses the premium. Until he does, it is the least one of the mode.
TEST_P(Proposals, ALeastPremiumFollowsTheModeAndAChosenOneStays)
{
    const Row p = Begin(proposal, Usual());
    const auto inMode = [&](const char* mode) {
        p["Mode"] = mode;
        return Texts(p, {"Premium", "SuggestedPremium"});
    };
    Fill(proposal, {{"PlanInternalNo", 901}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 2'00'000}});
    // Until an amount is typed, the premium follows the least one of each mode, 3,000 for a
    // half-year and 500 for a month. After 4,000 was typed the suggestion goes on following the
    // mode, and the premium doesn't.
    EXPECT_EQ(inMode("H"), "3000 3000");
    EXPECT_EQ(inMode("M"), "500 500");
    p["Premium"] = 4'000;
    EXPECT_EQ(inMode("H"), "4000 3000");
}

// The sum of plan 901 is that of all its lives.
TEST_P(Proposals, InsureNobodyForMoreThanTheyAreFor)
{
    const Row p = Begin(proposal, Usual());
    Fill(proposal, {{"PlanInternalNo", 901}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"Mode", "Y"}, {"SumAssured", 2'00'000}, {"Premium", 9'000}});
    const Row other = proposal.Set("ProposalHolder").Add();
    for (const auto& [column, value] : Values{{"HolderInternalNo", wife}, {"Relationship", "S"}, {"SumAssured", 1'00'000}}) other[column] = value;
    // The two lives are insured for 2,00,000 and 1,00,000, so a sum of 1,00,000 for the whole
    // would leave a part of them uncovered. The save refuses it and names 3,00,000 as the least,
    // and exactly that amount passes.
    p["SumAssured"] = 1'00'000;
    EXPECT_EQ(Save(proposal), "Invalid Sum Assured. Minimum sum assured must be greater than or equal to 300000.00");
    p["SumAssured"] = 3'00'000;
    EXPECT_EQ(Save(proposal), "");
}

// Naming the husband brings his policies into a list of their own. The rest of the test is about
// answers that depend on each other: a pregnancy needs its weeks, and taking it back sets them to
// 0, so that no number stays behind a no. A delivery on the day after the proposal is refused.
TEST_P(Proposals, OfAWifeKnowHerHusbandsPolicies)
{
    AddPolicy();
    Begin(proposal, Usual(wife));
    const Row female = proposal.Set("ProposalFemale").Current();
    female["HusbandInternalNo"] = client;
    EXPECT_EQ(Texts(proposal.Set("HusbandPolicies"), {"PolicyNo"}), QStringList("958999001"));
    female["IsPregnant"] = true;
    EXPECT_EQ(Save(proposal), "No Of Weeks must have a value") << "it would be stored as No";
    female["WeekPregnant"] = 20;
    female["IsPregnant"] = false;
    EXPECT_EQ(female.Int("WeekPregnant"), 0);
    female["LastDelivery"] = QDate(2026, 12, 27);
    EXPECT_EQ(Save(proposal), "Holder Last Delivery date can't be greater than proposal date");
}

TEST_P(Proposals, BecomeAPolicyWithAllTheirValues)
{
    // The policy begins on the back date of 15 November, not on the day of the proposal. The first
    // half-yearly premium was paid with it, so the first unpaid one is six months later, on 15 May
    // 2027. The nominee's age, the agency and the branch come along, and the rider with its own
    // premium.
    const int key = Propose({{"BackDating", QDate(2026, 11, 15)}, {"Mode", "H"}, {"Nominee", "Sunita Patil"}, {"NomineeRelationWithHolder", "Wife"}});
    AddRider(key);
    const int policy = Add(PolicyConfirmation(), {{"PolicyNo", "958111222"}, {"FirstProposal", key}});
    EXPECT_EQ(Stored("select PolicyNo, Date, Mode, SumAssured, Premium, Nominee, AgeOfNominee, RelationWithNominee, AgencyCode, BranchInternalNo, "
                     "LastUnPaidPremium, PolicyStatus, CompletionDate from PolicyProposal join InsuranceTransaction on TransactionInternalNo = "
                     "PolicyPropInternalNo"),
              QStringList("958111222 15/11/2026 H 200000 4850 Sunita Patil 38 Wife 0123A 1 15/05/2027 I 15/11/2026"));
    EXPECT_EQ(Stored("select RiderInternalNo, SumAssured, Premium from PolicyProposalRider"), QStringList("1 100000 250"));

    RecordSet listed(*db, Proposal().list.sql);
    listed.Open({{"sprmName", "%"}});
    EXPECT_EQ(Texts(listed, {"PolicyNo", "TermRider", "PremiumWaiver"}), QStringList("958111222 true false"));

    proposal.FormShowRecord(key);
    // Once it is confirmed, the proposal finds a policy on the same life, its own, and must not
    // list that among the previous ones. It is also locked against changes and no longer offered
    // for another confirmation.
    EXPECT_EQ(proposal.Set("PreviousPolicies").Count(), 0) << "it isn't its own predecessor";
    EXPECT_EQ(Save(proposal), "Proposal has already been confirmed. To make any changes please remove the confirmation entry");
    EXPECT_EQ(Choices(confirmation, Begin(confirmation, {}), "FirstProposal"), QStringList());

    // The rider's sum now differs between policy and proposal. A new date in the confirmation must
    // not copy the riders from the proposal again, or the 1,50,000 would fall back to 1,00,000.
    // The dues do move along, from 15 to 20 May.
    db->Run("update PolicyProposalRider set SumAssured = 150000");
    confirmation.FormShowRecord(policy);
    EXPECT_FALSE(confirmation.Changed());
    Fill(confirmation, {{"Date", QDate(2026, 11, 20)}});
    confirmation.FormSave();
    EXPECT_EQ(Stored("select SumAssured from PolicyProposalRider") + Stored("select min(DueDate) as DueDate from PremiumDue"),
              QStringList({"150000", "20/05/2027"}));

    db->Run("update Proposal set Term = 0");    // That of an annuity for life, which no register calls one of 0 years.
    for (const Entity& entity : {Proposal(), PolicyConfirmation()}) {
        RecordSet annuities(*db, entity.list.sql);
        annuities.Open({{"sprmName", "%"}});
        EXPECT_EQ(Texts(annuities, {"Term"}), QStringList("")) << qPrintable(entity.name);
    }
}

// A confirmation takes its date from the chosen proposal, and takes it anew if another one is
// chosen. That holds after a save too, since a stored date that equals the proposal's is no typed
// one. In the last part 5 December was typed, and then the choice of a proposal leaves it alone.
TEST_P(Proposals, ATypedCommencementStaysWhenTheProposalIsChosen)
{
    const int first = Propose({{"BackDating", QDate(2026, 11, 15)}}), second = Propose({{"BackDating", QDate(2026, 11, 20)}}, wife);
    Begin(confirmation, {{"FirstProposal", first}});
    const auto begun = [&] { return confirmation.Set("InsuranceTransaction").Current().Date("Date"); };
    EXPECT_EQ(begun(), QDate(2026, 11, 15));
    Fill(confirmation, {{"FirstProposal", second}});
    EXPECT_EQ(begun(), QDate(2026, 11, 20));
    Fill(confirmation, {{"PolicyNo", "1"}});
    confirmation.FormSave();
    confirmation.FormShowRecord(confirmation.Key());
    Fill(confirmation, {{"FirstProposal", first}});
    EXPECT_EQ(begun(), QDate(2026, 11, 15)) << "nobody has typed the other one's";

    Begin(confirmation, {{"FirstProposal", second}});
    Fill(confirmation, {{"Date", QDate(2026, 12, 5)}, {"FirstProposal", first}});
    EXPECT_EQ(begun(), QDate(2026, 12, 5));
}

// The insurer takes all that have fallen due since a back-dated commencement. Without their deposit the new policy is a lapsed one.
TEST_P(Proposals, PremiumsDepositedBesidesTheFirstAreAskedFor)
{
    const struct {
        const char* mode;
        QDate begun;
        int deposited;
        const char* asked;
    } cases[] = {{"Q", {2026, 4, 1}, 4'000, "01/07/2026"},
                 {"Q", {2026, 10, 1}, 4'500, ""},
                 {"M", {2026, 12, 1}, 8'000, "01/01/2027"},
                 {"P", {2026, 4, 1}, 4'000, ""}};
    for (const auto& [mode, begun, deposited, asked] : cases) {
        const int key = Propose({{"BackDating", begun}, {"Mode", mode}, {"Premium", 4'000}, {"AmountDeposited", deposited}});
        Begin(confirmation, {{"PolicyNo", mode + begun.toString()}, {"FirstProposal", key}});
        confirmation.FormSave();
        // The question isn't part of the save but of what follows it, so the test calls saved
        // itself. Propose has emptied said, so the size counts from there. If nothing is expected,
        // asked is empty and contained in any text, and the size alone decides.
        confirmation.entity.saved(confirmation.Set().Current());
        EXPECT_EQ(answers.said.size(), *asked ? 1 : 0);
        EXPECT_TRUE(answers.said.join("").contains(asked));
    }
}

// The mode tells how the premium is collected: E and S set the mark ECS, M doesn't. The mode
// serves as policy number too, which keeps the three confirmations apart.
TEST_P(Proposals, CollectedPremiumsAreMarked)
{
    for (const auto& [mode, isCollected] : {std::pair{"E", 1}, {"M", 0}, {"S", 1}}) {
        const int policy = Add(PolicyConfirmation(), {{"PolicyNo", mode}, {"FirstProposal", Propose({{"Mode", mode}, {"Premium", 900}})}});
        EXPECT_EQ(db->Int("select ECS from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}), isCollected) << mode;
    }
}

// In plan 187 the first premium of 12,000 is followed by ones of 3,000. The policy keeps the later
// amount in a column of its own, and the dues have to be posted with it. If they took the premium
// of the proposal, the client would be asked for four times too much.
TEST_P(Proposals, APremiumThatChangesLaterDoesSoInThePolicy)
{
    const int policy = Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", Propose({{"PlanInternalNo", 187}, {"Premium", 12'000}})}});
    EXPECT_EQ(db->Amount("select Premium2 from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}), 3'000);
    EXPECT_EQ(db->Amount("select min(PremiumAmount) from PremiumDue where PolicyPropInternalNo = :policy", {{"policy", policy}}), 3'000);
}

TEST_P(Proposals, OfAPensionBecomeThePolicyThatItsPremiumBuys)
{
    sample::LoadTariffOfEveryPlan(*db);
    AddMember(14, "Vasant Patil", {1958, 5, 1});
    const struct {
        int plan, holder, term, ppt;
        const char* mode;
        int premium;
    } cases[] = {{842, 14, 10, 1, "P", 3'00'000}, {189, 14, 0, 1, "P", 3'00'000}, {147, client, 19, 19, "Y", 14'300}};
    EntityModule policy(*db, Policy());
    const QDate proposed(2020, 6, 1);
    // Creates the same policy twice, once through proposal and confirmation and once in the
    // policy's own dialog, and compares sum, annuity and what is paid at the end. The type of the
    // cases has no name, so the parameter is auto. The numbers are made of plan and year with C or
    // P in front, so that no two policies share one.
    const auto confirm = [&](const auto& sold, QDate doc) {
        const auto& [plan, holder, term, ppt, mode, premium] = sold;
        SCOPED_TRACE(plan);
        const QString number = QString::number(plan) + doc.toString("yy");
        Begin(proposal,
              {{"Date", proposed}, {"RelationWithHolder", "S"}, {"ProposerInternalNo", holder}, {"FatherName", "A"}, {"DepositDate", Today()}});
        const Row p = Fill(proposal, {{"PlanInternalNo", plan}, {"Term", term}, {"PremiumPayingTerm", ppt}, {"Mode", mode}});
        const QVariant option = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
        Fill(proposal, {{"AnnuityOptionInternalNo", option}, {"AnnuityMode", "Y"}, {"Premium", premium}});
        ASSERT_EQ(Save(proposal), "");
        const int confirmed = Add(PolicyConfirmation(), {{"PolicyNo", "C" + number}, {"FirstProposal", proposal.Key()}, {"Date", doc}});
        Begin(policy, {{"PolicyNo", "P" + number}, {"Date", doc}, {"HolderInternalNo", holder}, {"PlanInternalNo", plan}, {"Term", term}});
        Fill(policy, {{"PremiumPayiTerm", ppt}, {"Mode", mode}, {"AnnuityOptionInternalNo", option}, {"AnnuityMode", "Y"}, {"Premium", premium}});
        // The confirmation knows that the first premium was paid with the proposal. In the
        // policy's own dialog this has to be typed, or the yearly policy would owe its first one
        // and be worth less at the end.
        if (*mode == 'Y') Fill(policy, {{"LastUnPaidPremium", doc.addYears(1)}});
        ASSERT_EQ(Save(policy), "");
        const auto stored = [&](int key) {
            return Stored("select SumAssured, Annuity from PolicyProposal where PolicyPropInternalNo = " + QString::number(key)).join("");
        };
        EXPECT_EQ(stored(confirmed), stored(policy.Key().toInt()));
        const auto atTheEnd = [&](int key) { return PaidOn(key, doc.addYears(term)); };
        EXPECT_EQ(atTheEnd(confirmed), atTheEnd(policy.Key().toInt()));
    };
    for (const auto& sold : cases)
        for (const int years : {0, 1}) confirm(sold, proposed.addYears(years));
}

TEST_P(Proposals, ABirthDatePutRightIsNoOtherUser)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate day(2026, 6, 1);
    // The child is 5 years and 20 days old. The 20 days keep it well away from a birthday, so that
    // the age is the same by either way of counting. The term follows from the end at 25: 20 years
    // at 5, 17 at 8 and 19 at 6.
    AddMember(14, "Kiran Patil", day.addYears(-5).addDays(-20));
    Begin(proposal, {{"Date", day}, {"RelationWithHolder", "C"}, {"ProposerInternalNo", client}, {"HolderInternalNo", 14}, {"FatherName", "A"}});
    const Row p = Fill(proposal, {{"DepositDate", day}, {"PlanInternalNo", 832}, {"SumAssured", 3'00'000}, {"Mode", "Y"}});
    ASSERT_EQ(p.Int("Term"), 20) << "the plan ends at 25";
    ASSERT_EQ(Save(proposal), "");
    // Changes the birth date by SQL and then tells the open dialogs, as the member's own dialog
    // would do after its save. Without Tell, the open confirmation would not learn of it.
    const auto correct = [&](int age) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = 14", {{"born", day.addYears(-age).addDays(-20)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {14}}});
    };
    correct(8);
    const auto open = MakeModule(*db, PolicyConfirmation());
    const Row policy = Begin(*open, {{"PolicyNo", "1"}, {"FirstProposal", proposal.Key()}});
    EXPECT_EQ(policy.Int("Term"), 17);
    correct(6);
    EXPECT_EQ(policy.Int("Term"), 19);
    // Read before the save and compared with what the stored policy suggests for itself. If just
    // the term had followed the birth date, the premium would still be that of 17 or 20 years.
    const Money premium = policy.Amount("Premium");
    EXPECT_EQ(Save(*open), "");
    EXPECT_EQ(db->Int("select Term from PolicyProposal"), 19);
    EntityModule stored(*db, Policy());
    stored.FormShowRecord(open->Key());
    EXPECT_EQ(premium, stored.Set().Current().Amount("SuggestedPremium")) << "that of 19 years";
}

// What was paid with it stays.
TEST_P(Proposals, ArePricedAnewWhenABirthDateWasPutRightSinceTheyWereSaved)
{
    db->Run("update BasicPremium set Amount = 60 where PlanInternalNo = 814 and Age = 50");
    plans::ForgetTariff();
    // Unlike other tests this one tells no open dialog of the change. The correction has happened
    // since the save, so proposal and confirmation have to notice it by themselves when they are
    // opened.
    const auto correct = [&](int year) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", QDate(year, 12, 1)}, {"key", int(client)}});
    };
    const std::unique_ptr<EntityModule> saved = MakeModule(*db, Proposal()), open = MakeModule(*db, Proposal());
    const auto confirm = [&] { return Begin(confirmation, {{"PolicyNo", "1"}, {"FirstProposal", saved->Key()}}).Amount("Premium"); };
    for (const int typed : {0, 9'999}) {
        SCOPED_TRACE(typed);
        correct(1986);
        Begin(*saved, Usual());
        if (typed) Fill(*saved, {{"Premium", typed}});
        ASSERT_EQ(Save(*saved), "");
        const Money deposited = saved->Set().Current().Amount("AmountDeposited");
        correct(1976);
        answers.said.clear();
        // At 50 the rate gives 11,560, whether the stored premium was calculated or typed as
        // 9,999, since both were meant for another age. The confirmation and the reopened proposal
        // each tell of it once. The deposit is money that was paid and stays as it was.
        EXPECT_EQ(confirm(), 11'560);
        EXPECT_EQ(answers.said.size(), 1);
        open->FormShowRecord(saved->Key());
        EXPECT_EQ(answers.said.mid(1), QStringList(putRightSinceSaved));
        const Row p = open->Set().Current();
        EXPECT_EQ(std::tuple(p.Amount("Premium"), p.Amount("AmountDeposited")), std::tuple(11'560, deposited));
        // Typed again with the right birth date in view, the amount is a decision and holds. After
        // this save the proposal fits the birth date, so neither reopening nor confirming may
        // bring the message once more.
        if (typed) p["Premium"] = typed;
        ASSERT_EQ(Save(*open), "");
        answers.said.clear();
        open->FormShowRecord(saved->Key());
        EXPECT_EQ(confirm(), typed ? typed : 11'560);
        EXPECT_EQ(answers.said, QStringList());
    }
}

// A new book has samples of the tariff.
TEST_P(Proposals, ThePremiumOfAWrongBirthDateGoesWhereTheRightOneHasNoRate)
{
    db->Run("delete from BasicPremium where PlanInternalNo = 814 and Age not in (40, 50)");
    plans::ForgetTariff();
    const auto correct = [&](int year) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", QDate(year, 12, 1)}, {"key", int(client)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
    };
    // The correction reaches the proposal in two ways: while it is open, or between its save and
    // its reopening. Born in 1995 he is 31, and rates are left for 40 and 50 alone. In both cases
    // premium and suggestion must be empty rather than show the price of the wrong age.
    for (const bool isOpen : {true, false}) {
        SCOPED_TRACE(isOpen);
        correct(1986);
        const std::unique_ptr<EntityModule> module = MakeModule(*db, Proposal());
        Begin(*module, Usual());
        ASSERT_GT(Fill(*module, {{"PremiumPayingTerm", 20}, {"Mode", "Y"}}).Amount("Premium"), 0);
        if (!isOpen) {
            ASSERT_EQ(Save(*module), "");
            const QVariant key = module->Key();
            // Empties the dialog before the correction. Otherwise it would still hold the proposal
            // and follow the message at once, which is the other case.
            module->FormRefresh();
            correct(1995);
            module->FormShowRecord(key);
        } else {
            correct(1995);
        }
        EXPECT_EQ(Texts(module->Set().Current(), {"Premium", "SuggestedPremium"}), " ");
    }
}

// A minor has no accident cover. Nobody has chosen that.
TEST_P(Proposals, AStoredOneGetsAccidentCoverWithABirthDateThatMakesTheLifeAssuredAnAdult)
{
    const auto correct = [&](int years) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", Today().addYears(-years)}, {"key", int(client)}});
    };
    for (const bool isMinor : {true, false}) {
        correct(isMinor ? 17 : 30);
        const std::unique_ptr<EntityModule> saved = MakeModule(*db, Proposal());
        Values byHisWife = Usual(wife);
        // The relation is the first entry of Usual. With O the wife proposes for another person,
        // whom the holder below names.
        byHisWife[0].second = "O";
        Begin(*saved, byHisWife);
        // The tariff has no rates for these ages.
        Fill(*saved,
             {{"HolderInternalNo", int(client)}, {"FatherName", "A"}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"Mode", "Y"}, {"Premium", 9'000}});
        // The 0 in the accident box has two possible reasons: a minor can't have the cover, or an
        // adult has declined it. The stored amount is the same for both, so the age at the time of
        // the save has to tell them apart. Just the first may turn into the full 2,00,000 at 18.
        if (!isMinor) Fill(*saved, {{"AccidentAmount", 0}});
        ASSERT_EQ(saved->Set().Current().Amount("AccidentAmount"), 0);
        ASSERT_EQ(Save(*saved), "");
        const QVariant key = saved->Key();
        correct(18);
        saved->FormShowRecord(key);
        EXPECT_EQ(saved->Set().Current().Amount("AccidentAmount"), isMinor ? 2'00'000 : 0) << "The adult wanted none.";
    }
}

// As with a corrected birth date, but here the life itself is exchanged. The son had no cover
// because of his age, so the client in his place gets the full one. The other wrong life is an
// adult for whom 0 was typed, and that decision stays with the proposal.
TEST_P(Proposals, AStoredOneGetsAccidentCoverWithAnAdultInPlaceOfAMinor)
{
    AddMember(14, "Asha Patil", {2004, 1, 1});
    for (const int wrong : {int(son), 14}) {
        const Row p = ProposeFor(wrong);
        if (wrong != son) p["AccidentAmount"] = 0;
        ASSERT_EQ(Save(proposal), "");
        proposal.FormShowRecord(proposal.Key());
        ASSERT_EQ(proposal.Set().Current().Amount("AccidentAmount"), 0);
        Fill(proposal, {{"HolderInternalNo", int(client)}});
        EXPECT_EQ(proposal.Set().Current().Amount("AccidentAmount"), wrong == son ? 2'00'000 : 0) << "The adult wanted none.";
    }
}

// A year later the life is a year older. What the insurer has asked for otherwise was typed, and stays.
TEST_P(Proposals, ThePremiumIsThatOfTheCommencement)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate proposed(2025, 12, 1);
    for (const int typed : {0, 9'999}) {
        Begin(proposal, Usual());
        const Row p = Fill(proposal, {{"BackDating", proposed}, {"Mode", "Y"}});
        if (typed) p["Premium"] = typed;
        const Money agreed = p.Amount("Premium");
        ASSERT_EQ(Save(proposal), "");
        const Row policy = Begin(confirmation, {{"PolicyNo", QString::number(typed)}, {"FirstProposal", proposal.Key()}});
        EXPECT_EQ(policy.Amount("Premium"), agreed);
        Fill(confirmation, {{"Date", proposed.addYears(1)}});
        // A year later the calculated premium is higher and the typed one the same, so the
        // comparison must come out true for the first and false for the second. Back at the
        // proposed date both are as agreed, without a trace of the detour.
        EXPECT_EQ(policy.Amount("Premium") > agreed, !typed);
        Fill(confirmation, {{"Date", proposed}});
        EXPECT_EQ(policy.Amount("Premium"), agreed);
        // Seven months on, the nearest birthday is another one. The policy is saved with the
        // premium for that day, and the stored policy has to suggest the same for itself.
        Fill(confirmation, {{"Date", proposed.addMonths(7)}});
        const Money premium = policy.Amount("Premium");
        ASSERT_EQ(Save(confirmation), "");
        EntityModule stored(*db, Policy());
        stored.FormShowRecord(confirmation.Key());
        EXPECT_EQ(premium, typed ? Money(typed) : stored.Set().Current().Amount("SuggestedPremium"));

        const auto firstPaid = [&] {
            return db->Amount("select PremiumAmount from " + PaidPremiums() + " as paid where PolicyPropInternalNo = :policy",
                              {{"policy", confirmation.Key()}});
        };
        EXPECT_EQ(firstPaid(), premium) << "that of the policy, not of the proposal";
        // The conversion changes mode and premium from now on. What was paid first lies before it
        // and must not be rewritten to 4,850.
        Add(Conversion(), {{policyKey, confirmation.Key()}, {"Mode", "H"}, {"Premium", 4'850}});
        EXPECT_EQ(firstPaid(), premium);
    }
}

// The policy was confirmed from the wrong proposal, for another day than proposed.
TEST_P(Proposals, TheRightProposalIsPricedAsIfItHadBeenChosenAtOnce)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate day = Today().addYears(-2);
    const int wrong = Propose({}, wife), right = Propose();
    // The date is typed after the proposal, so it differs from the one proposed and the premium is
    // calculated for it. The amount is noted once from a confirmation that never had the wrong
    // proposal.
    const Values typed{{"PolicyNo", "1"}, {"FirstProposal", right}, {"Date", day}};
    const Money premium = Begin(confirmation, typed).Amount("Premium");
    // Makes sure that the case tells something: if the premium for that day were the stored one, a
    // plain copy from the proposal would pass as well.
    EXPECT_NE(premium, db->Amount("select Premium from Proposal where ProposalInternalNo = :right", {{"right", right}}));
    confirmation.FormShowRecord(Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", wrong}, {"Date", day}}));
    EXPECT_EQ(Fill(confirmation, {{"FirstProposal", right}}).Amount("Premium"), premium);
}

// The client wanted less than he could have, or the insurer has granted more. The tariff has no rate for the rider.
TEST_P(Proposals, RidersStayAsProposedOnAnotherCommencement)
{
    for (const int sum : {1'00'000, 4'00'000}) {
        Begin(proposal, Usual());
        const Row rider = proposal.Set("ProposalRider").Add();
        for (const auto& [column, value] : Values{{"HolderInternalNo", client},
                                                  {"RiderInternalNo", 11},
                                                  {"Term", 15},
                                                  {"PremiumPayingTerm", 15},
                                                  {"SumAssured", sum},
                                                  {"Premium", 250}})
            rider[column] = value;
        ASSERT_EQ(Save(proposal), "");
        const std::pair<QString, QVariant> chosen{"FirstProposal", proposal.Key()}, earlier{"Date", Today().addDays(-1)};
        // Types date and proposal in both orders, as the riders are taken over at one step and a
        // new date calculates at the other. Each way has to end with 15 years, the proposed sum
        // and 250. The total is 9,600 for the plan and 250 for the rider.
        for (const Values& typed : {Values{chosen, earlier}, {earlier, chosen}}) {
            EXPECT_EQ(Begin(confirmation, typed).Amount("Premium"), 9'850);
            EXPECT_EQ(Texts(confirmation.Set("PolicyProposalRider"), {"Term", "PremiumPayingTerm", "SumAssured", "Premium"}),
                      QStringList(QString("15 15 %1 250").arg(sum)));
        }
    }
}

// The tariff asks for 7 less.
TEST_P(Proposals, TheTypedPremiumOfARiderIsThatOfThePolicy)
{
    sample::LoadTariffOfEveryPlan(*db);
    Begin(proposal, Usual());
    const Row rider = proposal.Set("ProposalRider").Add();
    for (const auto& [column, value] :
         Values{{"HolderInternalNo", client}, {"RiderInternalNo", 11}, {"Term", 20}, {"PremiumPayingTerm", 20}, {"SumAssured", 1'00'000}})
        rider[column] = value;
    ASSERT_GT(rider.Amount("Premium"), 0);
    // Seven more than the tariff is enough to tell a typed premium from a calculated one. The
    // confirmation has to take over both the rider's amount and the total that includes it,
    // instead of asking the tariff again.
    const Money typed = rider.Amount("Premium") + 7;
    rider["Premium"] = QVariant::fromValue(typed);
    const Money premium = proposal.Set().Current().Amount("Premium");
    ASSERT_EQ(Save(proposal), "");
    EXPECT_EQ(Begin(confirmation, {{"FirstProposal", proposal.Key()}}).Amount("Premium"), premium);
    EXPECT_EQ(confirmation.Set("PolicyProposalRider").At(0).Amount("Premium"), typed);
}

// Two years later the life assured is too old for it.
TEST_P(Proposals, TheTermProposedComesBackWithTheRightCommencement)
{
    sample::LoadTariffOfEveryPlan(*db);
    AddMember(14, "Vasant Patil", Today().addYears(-54));
    Begin(proposal, Usual(14));
    // The life is 54, so 21 years end at 75. Two years later he is 56, and the term goes down to
    // 16. If the confirmation forgot what was proposed, it would keep the 16 after the date is put
    // right. The term of the proposal has to be taken up again when the age allows it.
    Fill(proposal, {{"PlanInternalNo", 836}, {"Term", 21}, {"PremiumPayingTerm", 15}, {"Mode", "Y"}, {"SumAssured", 2'00'000}, {"Premium", 15'000}});
    ASSERT_EQ(Save(proposal), "");
    const Row policy = Begin(confirmation, {{"FirstProposal", proposal.Key()}});
    const auto termFrom = [&](QDate day) {
        Fill(confirmation, {{"Date", day}, {"PolicyNo", day.toString("yyMMdd")}});
        return policy.Int("Term");
    };
    EXPECT_EQ(termFrom(Today().addYears(2)), 16);
    EXPECT_EQ(termFrom(Today().addDays(-5)), 21);
}

// Moves two commencements by a day. The first policy is paid up to 2027, and its dues since 2019
// are posted before the change. The second was converted to half-yearly after its first yearly
// premium. In both the next due has to move by that day and no further, and the policy stays in
// force.
TEST_P(Proposals, ACorrectedCommencementKeepsWhatWasPaid)
{
    const int paid = Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", Propose({{"Date", QDate(2019, 6, 1)}})}}),
              converted = Add(PolicyConfirmation(), {{"PolicyNo", "2"}, {"FirstProposal", Propose({{"Date", QDate(2026, 6, 1)}})}});
    db->Run("update PolicyProposal set LastUnPaidPremium = :day where PolicyPropInternalNo = :policy",
            {{"day", QDate(2027, 6, 1)}, {"policy", paid}});
    // The unpaid date was set by SQL, so the dues have to be posted again to agree with it.
    // Otherwise the correction would begin from a state that no dialog produces.
    ledger::spPostPremiumDue(*db, {paid});
    Add(Conversion(), {{policyKey, converted}, {"Mode", "H"}, {"Premium", 4'850}});
    for (const auto& [policy, day] : {std::pair(paid, QDate(2019, 6, 2)), {converted, QDate(2026, 6, 2)}}) {
        confirmation.FormShowRecord(policy);
        Fill(confirmation, {{"Date", day}});
        EXPECT_EQ(Save(confirmation), "");
        EXPECT_EQ(Stored("select LastUnPaidPremium, PolicyStatus from PolicyProposal where PolicyPropInternalNo = " + QString::number(policy)),
                  QStringList("02/06/2027 I"));
    }
}

// The first went with the proposal, whatever year was typed by a slip. The policy's own dialog shows the F. U. P., so that what is typed there stays.
TEST_P(Proposals, ACorrectedCommencementOwesTheSecondPremium)
{
    EntityModule own(*db, Policy());
    const QDate thisYear(2026, 12, 20), lastYear(2025, 12, 20);
    struct Case {
        EntityModule* dialog;
        QDate slip;
        Values typed;
        const char *unpaid, *converted = nullptr;
    };
    // All policies are quarterly, so the second premium is due three months after the right
    // commencement: 20 March 2027, or 20 March 2026 with a policy that has lapsed since. A
    // conversion to monthly doesn't shorten that first quarter. In the last case the unpaid date
    // was typed together with the commencement and wins over the calculation.
    const Case cases[] = {
        {&confirmation, lastYear, {{"Date", thisYear}}, "20/03/2027 I"},
        {&confirmation, lastYear, {{"Date", thisYear}}, "20/03/2027 I", "M"},
        {&own, lastYear, {{"Date", thisYear}}, "20/03/2027 I", "M"},
        {&confirmation, thisYear, {{"Date", lastYear}}, "20/03/2026 L"},
        {&own, lastYear, {{"Date", thisYear}}, "20/03/2027 I"},
        {&own, thisYear, {{"Date", lastYear}, {"LastUnPaidPremium", QDate(2027, 3, 20)}}, "20/03/2027 I"},
    };
    for (int number = 0; const auto& [dialog, slip, typed, unpaid, converted] : cases) {
        const int policy =
            Add(PolicyConfirmation(), {{"PolicyNo", QString::number(++number)}, {"FirstProposal", Propose({{"Date", slip}, {"Mode", "Q"}})}});
        if (converted) Add(Conversion(), {{policyKey, policy}, {"Mode", converted}, {"Premium", 850}});
        dialog->FormShowRecord(policy);
        Fill(*dialog, typed);
        EXPECT_EQ(Save(*dialog), "");
        EXPECT_EQ(Stored("select LastUnPaidPremium, PolicyStatus from PolicyProposal where PolicyPropInternalNo = " + QString::number(policy)),
                  QStringList(unpaid));
    }
}

// A year ago the life was a year younger. A premium that was typed stays, and so does one that was paid again.
TEST_P(Proposals, ThePremiumOfAWrongCommencementIsPutRightWithIt)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate day(2026, 12, 20), slip = day.addYears(-1);
    const QString premium = "select Premium from PolicyProposal where PolicyPropInternalNo = :policy";
    for (const Entity& dialog : {PolicyConfirmation(), Policy()})
        for (const char* story : {"", "typed", "deposit", "rises"}) {
            SCOPED_TRACE(dialog.name.toStdString() + ' ' + story);
            const bool isTyped = story == std::string("typed"), hasDeposit = story == std::string("deposit");
            // In the four stories the premium is calculated, typed as 9,999, followed by a
            // deposit, or that of plan 95. Just the typed one is the same at the wrong date as in
            // the proposal, which is checked first so that the cases are what they claim to be.
            const int proposed = Propose({{"Date", day}, {"PlanInternalNo", story == std::string("rises") ? 95 : 814}});
            if (isTyped) db->Run("update Proposal set Premium = 9999 where ProposalInternalNo = :proposed", {{"proposed", proposed}});
            const int policy = Add(PolicyConfirmation(), {{"PolicyNo", dialog.name.left(7) + story}, {"FirstProposal", proposed}, {"Date", slip}});
            const Money asked = db->Amount("select Premium from Proposal where ProposalInternalNo = :proposal", {{"proposal", proposed}}),
                        wrong = db->Amount(premium, {{"policy", policy}});
            EXPECT_EQ(wrong == asked, isTyped);
            if (hasDeposit) Add(PremiumDeposit(), {{policyKey, policy}});
            EntityModule module(*db, dialog);
            module.FormShowRecord(policy);
            // A detour through a third date, with another entry made on it. After that the right
            // date can't just bring back the record as it was read, and the premium has to be
            // worked out for it.
            const Row row = Fill(module, {{"Date", day.addYears(-3)}});
            row.In().Quietly([&] { row["AgeProof"] = "PASS"; });    // A window fills in something, so that the record doesn't go back.
            // With a deposit the date goes a further year back, so that the deposit stays after
            // the commencement. The premium was paid again at the wrong amount and is kept. The
            // confirmation then mentions the suggested one, while the policy's own dialog shows it
            // in a box.
            Fill(module, {{"Date", hasDeposit ? slip.addYears(-1) : day}});
            answers.said.clear();
            EXPECT_EQ(Save(module), "");
            EXPECT_EQ(db->Amount(premium, {{"policy", policy}}), hasDeposit ? wrong : asked);
            EXPECT_EQ(answers.said.join(' ').contains("Suggested Premium : "), hasDeposit && dialog.name == "PolicyConfirmation");
        }
}

// The price of this annuity is given, so a wrong date shows in what it pays and not in what it
// costs. The confirmation is saved two years too early with an annuity for a younger life. Putting
// the date right has to bring back the first amount, both in the confirmation and in the policy's
// own dialog.
TEST_P(Proposals, TheAnnuityOfAWrongCommencementIsPutRightWithIt)
{
    sample::LoadTariffOfEveryPlan(*db);
    AddMember(14, "Vasant Patil", {1958, 5, 1});
    const QDate day(2020, 6, 1);
    for (const Entity& dialog : {PolicyConfirmation(), Policy()}) {
        Begin(proposal, {{"Date", day}, {"RelationWithHolder", "S"}, {"ProposerInternalNo", 14}, {"FatherName", "A"}, {"DepositDate", Today()}});
        const Row p = Fill(proposal, {{"PlanInternalNo", 189}, {"AnnuityMode", "Y"}, {"Premium", 3'00'000}});
        p["AnnuityOptionInternalNo"] = proposal.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
        ASSERT_EQ(Save(proposal), "");
        const Values typed{{"PolicyNo", dialog.name.left(9)}, {"FirstProposal", proposal.Key()}};
        const Money annuity = Begin(confirmation, typed).Amount("Annuity"),
                    wrong = Fill(confirmation, {{"Date", day.addYears(-2)}}).Amount("Annuity");
        EXPECT_NE(wrong, annuity);
        ASSERT_EQ(Save(confirmation), "");
        EntityModule module(*db, dialog);
        module.FormShowRecord(confirmation.Key());
        EXPECT_EQ(Fill(module, {{"Date", day}}).Amount("Annuity"), annuity) << qPrintable(dialog.name);
        EXPECT_EQ(Save(module), "");
    }
}

TEST_P(Proposals, TheDuesOfAConfirmedPolicyMoveWithItsCommencementUnderDeposits)
{
    const int policy = Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", Propose({{"Date", QDate(2025, 6, 1)}})}});
    // This deposit pays the second yearly due. After a move to 10 June 2025 it still lies behind
    // the commencement, and nothing is asked. After a move to 10 June 2026 it lies five days
    // before it, so the save asks, and on a yes the due remains paid.
    Add(PremiumDeposit(), {{"Date", QDate(2026, 6, 5)}, {policyKey, policy}});
    for (const auto& [day, question] : {std::pair{QDate(2025, 6, 10), ""}, {QDate(2026, 6, 10), "Documents before the Comm. Date"}}) {
        answers.said.clear();
        confirmation.FormShowRecord(policy);
        confirmation.Set("InsuranceTransaction").Current()["Date"] = day;
        EXPECT_EQ(Save(confirmation), "");
        EXPECT_EQ(answers.said.join(' ').contains("Documents before the Comm. Date"), *question != 0) << answers.said.join(' ').toStdString();
        EXPECT_EQ(db->Int("select count(*) from PremiumDue where AdjustAmount > 0"), 1) << "it stays paid";
    }
    confirmation.FormShowRecord(policy);
    // By this date even the due that the deposit has paid would lie before the commencement. There
    // is no due left to which the money could belong, so this is a refusal and not a question.
    Fill(confirmation, {{"Date", QDate(2027, 6, 20)}});
    EXPECT_EQ(Save(confirmation), "Premiums from before this Comm. Date were paid. Please delete their Premium Deposit first");
}

// One was paid with the proposal and four or one by the deposit, on whatever day the insurer has begun the policy.
TEST_P(Proposals, ACorrectedCommencementLosesAndAddsNoPremiumThatWasPaid)
{
    const QDate proposed(2026, 8, 12);
    const struct {
        const char* mode;
        QDate begun;
        int paid;
        const char* unpaid;
    } cases[] = {{"M", {2026, 8, 28}, 5, "28/01/2027"}, {"M", {2026, 7, 20}, 5, "20/12/2026"}, {"Q", {2026, 10, 5}, 2, "05/04/2027"}};
    for (int number = 0; const auto& [mode, begun, paid, unpaid] : cases) {
        SCOPED_TRACE(testing::Message() << mode << ' ' << unpaid);
        const int key = Propose({{"BackDating", proposed}, {"Mode", mode}}),
                  policy = Add(PolicyConfirmation(), {{"PolicyNo", QString::number(++number)}, {"FirstProposal", key}});
        Add(PremiumDeposit(), {{"Date", QDate(2026, 12, 20)}, {policyKey, policy}});
        const QString ofPolicy = " where PolicyPropInternalNo = " + QString::number(policy);
        const auto unpaidNow = [&] { return Stored("select LastUnPaidPremium from PolicyProposal" + ofPolicy).value(0); };
        const QString before = unpaidNow();
        // The second round goes back to the proposed date and expects the unpaid date from before
        // the first. A correction that lost or added a premium would show here at the latest.
        for (const auto& [day, next] : {std::pair(begun, QString(unpaid)), {proposed, before}}) {
            confirmation.FormShowRecord(policy);
            Fill(confirmation, {{"Date", day}});
            EXPECT_EQ(Save(confirmation), "");
            EXPECT_EQ(unpaidNow(), next);
            EXPECT_EQ(db->Int("select count(*) from " + PaidPremiums() + " as d" + ofPolicy), paid);
        }
    }
}

TEST_P(Proposals, ConfirmationsAreChecked)
{
    AddPolicy();
    // The proposals get the numbers 1 to 5 in the order of these calls, and the expected messages
    // and the list of confirmed ones refer to them. The twin covers the same two lives in the same
    // roles as the first joint one, while a second proposal needs them exchanged.
    const int unpaid = Propose({{"DepositDate", QVariant()}}), his = ProposeJointly(client, wife), hers = ProposeJointly(wife, client),
              twin = ProposeJointly(client, wife), shorter = Propose({{"Term", 15}}, wife);
    const std::pair<Values, const char*> cases[] = {
        {{{"PolicyNo", "958999001"}}, "This Policy No is already entered through Policy Register"},
        {{}, "Atleast one Proposal must be selected for confirmation"},
        {{{"FirstProposal", unpaid}},
         "Payment Deposit Date must be entered for Proposal No 1. Open the Proposal No. 1 in the Proposal Data entry form & enter Deposit Date."},
        {{{"FirstProposal", his}, {"SecondProposal", shorter}},
         "Policy Type, PremiumPayingTerm, Term Of this Proposal doesnot matches with the Proposal already selected"},
        {{{"FirstProposal", his}, {"SecondProposal", twin}}, "Live Assured and Joint Live Assured cannot be same member"},
        {{{"FirstProposal", hers}, {"SecondProposal", his}}, ""},
    };
    {
        const InLanguage hindi("HIN");
        Begin(confirmation, {{"PolicyNo", "958111222"}});
        // The message is put together from the names of the columns that differ, so it can't be
        // translated as one fixed sentence. Tr has to recognise the pattern and translate each
        // name in it.
        const QString message = RefusalOf([&] { Fill(confirmation, {{"FirstProposal", his}, {"SecondProposal", shorter}}); });
        EXPECT_EQ(Tr(message), "पहले चुने गए प्रस्ताव से मेल नहीं खाता: पॉलिसी का प्रकार, प्रीमियम भुगतान अवधि, अवधि");
    }
    for (const auto& [typed, message] : cases) {
        Begin(confirmation, {{"PolicyNo", "958111222"}});
        // Some refusals come while a proposal is chosen and others at the save, so both steps run
        // inside one RefusalOf. The last case goes through, and its policy is used below.
        EXPECT_EQ(RefusalOf([&, &typed = typed] { Fill(confirmation, typed), confirmation.FormSave(); }), message);
    }
    const auto confirmed = [&] { return Stored("select ProposalNo from Proposal where PolicyPropInternalNo is not null order by 1"); };
    EXPECT_EQ(confirmed(), QStringList({"2", "3"}));
    confirmation.FormShowRecord(confirmation.Key());
    // The roles of the two are stored, not their order: the one chosen first comes back as the
    // first, although its number is the higher. Emptying the second sets just that proposal free
    // again.
    EXPECT_EQ(confirmation.Set().Current().Int("FirstProposal"), hers);
    Fill(confirmation, {{"SecondProposal", QVariant()}});
    confirmation.FormSave();
    EXPECT_EQ(confirmed(), QStringList("3"));
    answers.yes = false;
    confirmation.FormShowRecord(confirmation.Key());
    for (const auto& [day, question] : {std::pair{QDate(1926, 12, 26), "Born after the Comm. Date"}, {QDate(2062, 12, 26), "lies ahead"}}) {
        // The date is written into its set directly. One lies before the client's birth and the
        // other decades ahead. Both are questions and not refusals, and with the answer no the
        // save stops.
        confirmation.Set("InsuranceTransaction").Current()["Date"] = day;
        EXPECT_EQ(RefusalOf([&] { confirmation.FormSave(); }), "stopped");
        EXPECT_TRUE(answers.said.join(' ').contains(question)) << question;
    }
}

// Files of the insurer bring policies before their proposals are confirmed. What they tell stays.
TEST_P(Proposals, AreConfirmedWithThePolicyThatAFileHasBrought)
{
    const int key = Propose({{"BackDating", QDate(2025, 11, 15)}, {"Nominee", "Sunita Patil"}, {"NomineeRelationWithHolder", "Wife"}});
    Propose({{"SumAssured", 3'00'000}});
    AddRider(key);
    // The file's policy began on 28 November, while the proposal asked for the 15th. The deposit
    // has paid the due of November 2026, so the next one is that of 2027. These figures have to
    // survive the confirmation.
    const int policy = AddPolicy({2025, 11, 28}, {2026, 11, 28});
    db->Run("update PolicyProposal set Nominee = 'Sunita Pat'");
    Add(PremiumDeposit(), {{"Date", QDate(2026, 12, 1)}, {policyKey, policy}});

    Begin(confirmation, {{"PolicyNo", "958999001"}});
    // Typing the number of a policy that is in the book opens it, so the confirmation completes
    // that record instead of making a second. The proposals offered are those that fit it.
    EXPECT_EQ(confirmation.Key(), policy);
    EXPECT_EQ(Choices(confirmation, confirmation.Set().Current(), "FirstProposal"), QStringList("1   Ramesh Patil")) << "the other one is for more";
    Fill(confirmation, {{"FirstProposal", key}});
    confirmation.FormSave();
    // Date, premium and unpaid date are those of the file. The nominee, whose name the file had
    // cut short, comes from the proposal with age and relation, and so does the rider.
    EXPECT_EQ(Stored("select Date, Premium, LastUnPaidPremium, Nominee, AgeOfNominee, RelationWithNominee from PolicyProposal join "
                     "InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo"),
              QStringList("28/11/2025 10000 28/11/2027 Sunita Patil 38 Wife"));
    EXPECT_EQ(Stored("select SumAssured, Premium from PolicyProposalRider"), QStringList("100000 250"));
    EXPECT_EQ(db->Int("select PolicyPropInternalNo from Proposal where ProposalInternalNo = :key", {{"key", key}}), policy);
    confirmation.FormShowRecord(policy);
    EXPECT_FALSE(confirmation.Changed());
}

// The agent may have linked the wrong proposal to a policy that he had typed or imported before.
TEST_P(Proposals, LeaveAPolicyThatWasThereBeforeThem)
{
    const int policy = AddPolicy({2025, 11, 28}, {2026, 11, 28});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 12, 1)}, {policyKey, policy}});
    const int key = Propose({{"BackDating", QDate(2025, 11, 15)}});
    const QString linked = "select PolicyPropInternalNo from Proposal where PolicyPropInternalNo is not null";
    // The same link is undone twice, once by deleting the confirmation and once by deleting the
    // proposal. Both take away the link and leave the policy with its deposit. As nothing else
    // goes, there is nothing to ask. Between the rounds the proposal can be edited again, which a
    // confirmed one can't.
    for (const auto& [entity, record] : {std::pair{PolicyConfirmation(), policy}, {Proposal(), key}}) {
        Begin(confirmation, {{"PolicyNo", "958999001"}, {"FirstProposal", key}});
        confirmation.FormSave();
        ASSERT_EQ(Stored(linked), QStringList(QString::number(policy)));
        answers.said.clear();
        EXPECT_EQ(Delete(entity, record), "");
        EXPECT_EQ(answers.said, QStringList()) << "nothing else goes";
        EXPECT_EQ(Stored(linked), QStringList());
        EXPECT_EQ(Stored("select count(*) from PremiumDeposit join PolicyProposal using (PolicyPropInternalNo)"), QStringList("1"));
        if (entity.name == "PolicyConfirmation") {    // The proposal can be put right again.
            proposal.FormShowRecord(key);
            Fill(proposal, {{"Nominee", "Sunita Patil"}});
            EXPECT_EQ(Save(proposal), "");
        }
    }
    EXPECT_EQ(db->Int("select count(*) from Proposal"), 0);
}

// A client takes two alike, and the insurer's file has brought both policies. The agent may take the wrong one for the other.
TEST_P(Proposals, AreExchangedInAPolicyThatAFileHasBrought)
{
    const auto propose = [&](const QString& nominee, int rider) {
        // The two proposals agree in plan, sum and terms, so both fit the policy. They differ in
        // nominee, employee code and rider, and these show which of them the policy was filled
        // from. The code is made of the first five letters of the nominee's name.
        const int key = Propose(
            {{"BackDating", QDate(2025, 11, 15)}, {"Nominee", nominee}, {"NomineeAge", 40}, {"Premium", 9'600}, {"EmployeeCode", nominee.first(5)}});
        Put(*db, "ProposalRider",
            {{"ProposalRiderInternalNo", key},
             {"ProposalInternalNo", key},
             {"HolderInternalNo", client},
             {"RiderInternalNo", 1},
             {"SumAssured", rider}});
        return key;
    };
    const int right = propose("Sunita Patil", 1'00'000), wrong = propose("Gopal Patil", 2'00'000), policy = AddPolicy({2025, 11, 28}, {2026, 11, 28});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 12, 1)}, {policyKey, policy}});
    const QString confirmed = "select Date, p.Premium, LastUnPaidPremium, Nominee, EmployeeCode, r.SumAssured from PolicyProposal p "
                              "join InsuranceTransaction on TransactionInternalNo = p.PolicyPropInternalNo "
                              "join PolicyProposalRider r on r.PolicyPropInternalNo = p.PolicyPropInternalNo";
    // Links the wrong proposal first and then the right one. At the exchange all that came from
    // the first has to go, its rider included, or the join would give two rows. Date, premium and
    // unpaid date belong to the file and are the same after both rounds.
    for (const auto& [key, nominee] : {std::pair(wrong, "Gopal Patil Gopal 200000"), {right, "Sunita Patil Sunit 100000"}}) {
        confirmation.FormShowRecord(policy);
        Fill(confirmation, {{"FirstProposal", key}});
        confirmation.FormSave();
        EXPECT_EQ(Stored(confirmed), QStringList(QString("28/11/2025 10000 28/11/2027 ") + nominee));
        EXPECT_EQ(Stored("select ProposalInternalNo from Proposal where PolicyPropInternalNo is not null"), QStringList(QString::number(key)));
    }
}

// Both desks have the dialog filled in before either saves.
TEST_P(Proposals, TwoDesksConfirmAProposalOnce)
{
    const int key = Propose(), other = Propose({}, wife);
    EntityModule sameNumber(*db, PolicyConfirmation());
    // Both dialogs are filled in before the third one saves. So what they checked on entry no
    // longer holds, and the save has to look again: one of them names a proposal that is confirmed
    // by then, the other a number that is taken.
    Begin(confirmation, {{"PolicyNo", "2"}, {"FirstProposal", key}});
    Begin(sameNumber, {{"PolicyNo", "1"}, {"FirstProposal", other}});
    Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", key}});
    EXPECT_EQ(Save(confirmation), "Another user has confirmed Proposal No 1");
    EXPECT_EQ(Save(sameNumber), "Another user has just saved this Policy");

    // A free number settles the first conflict. Then the proposal itself is changed under the open
    // dialog, which would store a policy for the old sum. After three refusals there is still the
    // one policy of the third desk.
    Fill(sameNumber, {{"PolicyNo", "3"}});
    proposal.FormShowRecord(other);
    Fill(proposal, {{"SumAssured", 3'00'000}});
    proposal.FormSave();
    EXPECT_EQ(Save(sameNumber), "Another user has changed Proposal No 2. Please check the policy.");
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal"), 1);
}

// None of these changes the columns that the policy takes from its first proposal.
TEST_P(Proposals, AreConfirmedAsTheyStand)
{
    // Two mirrored proposals make one policy for two lives. Each change is made after the dialog
    // was filled in and is found at the save. They concern the second proposal or the riders,
    // where a check of the first proposal's own columns would see nothing.
    const int his = ProposeJointly(client, wife), hers = ProposeJointly(wife, client);
    const Values key{{"key", hers}};
    const std::pair<std::function<void()>, const char*> changes[]{
        {[&] { db->Run("update Proposal set HolderInternalNo = 13 where ProposalInternalNo = :key", key); },
         "Another user has changed Proposal No 2"},
        {[&] { db->Run("update Proposal set SumAssured = 300000 where ProposalInternalNo = :key", key); }, "Sum Assured Of this Proposal doesnot"},
        {[&] {
             Put(*db, "ProposalRider",
                 {{"ProposalRiderInternalNo", 900},
                  {"ProposalInternalNo", his},
                  {"HolderInternalNo", client},
                  {"RiderInternalNo", 11},
                  {"Term", 20}});
         },
         "Another user has changed Proposal No 1"}};
    for (const auto& [change, message] : changes) {
        // Takes back the change of the sum from the round before, as the two proposals must agree
        // to be chosen together. The other holder stays changed, and shows in the policy at the
        // end.
        db->Run("update Proposal set SumAssured = 200000 where ProposalInternalNo = :key", key);
        Begin(confirmation, {{"PolicyNo", "1"}, {"FirstProposal", his}, {"SecondProposal", hers}});
        change();
        EXPECT_EQ(Save(confirmation).left(int(strlen(message))), message);
    }
    // The refusal has brought the dialog up to date, so saving once more stores what stands in the
    // proposals now: 13 as joint holder, who is the holder of the second proposal, and the rider
    // 11 that was added last.
    EXPECT_EQ(Save(confirmation), "") << "once he has seen it";
    EXPECT_EQ(Stored("select JointHolderInternalNo, RiderInternalNo from PolicyProposal join PolicyProposalRider using (PolicyPropInternalNo)"),
              QStringList("13 11"));
}

TEST_P(Proposals, GoWithTheirPolicyOnlyAfterTheQuestion)
{
    const int key = Propose({{"Date", QDate(2025, 6, 1)}}), other = Propose({}, wife),
              policy = Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", key}});
    Add(PremiumDeposit(), {{policyKey, policy}});
    Put(*db, "CommissionDetail", {{"CommissionDetailInternalNo", 1}, {"PolicyPropInternalNo", policy}});
    confirmation.FormShowRecord(policy);
    // With a deposit on it the policy can't pass to another proposal, since what was paid would
    // then belong to other terms.
    EXPECT_EQ(RefusalOf([&] { Fill(confirmation, {{"FirstProposal", other}}); }), "Policy can't be Saved. To Edit the policy, Use Policy Conversion");
    answers.yes = false;
    answers.said.clear();
    EXPECT_EQ(Delete(PolicyConfirmation(), policy), "stopped");
    EXPECT_EQ(db->Int("select count(*) from PremiumDeposit"), 1);
    EXPECT_EQ(Delete(Proposal(), key), "stopped");
    const QString question =
        "Policy, Premium Deposit, Policy Confirmation, Commission Receipt,\ndetails for this Policy exists.\nContinuing deletion "
        "will delete all the related records also.\nDo you want to Continue deletion ?\n1, Ramesh Patil";
    // Proposal and policy hang together, so deleting either asks the same question and names all
    // that would go. After a no everything is still there. After a yes policy, deposit and
    // commission are gone with the proposal, and of the transactions just the other proposal is
    // left.
    EXPECT_EQ(answers.said, QStringList({question, question}));
    answers.yes = true;
    EXPECT_EQ(Delete(Proposal(), key), "");
    EXPECT_EQ(Stored("select Type, No from InsuranceTransaction"), QStringList("PRO 2"));
}

// Another desk works on while a question stands open.
TEST_P(Proposals, TakeNothingAlongThatNobodyWasAskedAbout)
{
    struct : Answers {
        // Lets another desk act at the moment when the question is open, and then answers it. The
        // action is taken out of the member before it runs, so it happens once, even if it raises
        // a question of its own.
        bool Yes(const QString& question) override
        {
            if (meanwhile) std::exchange(meanwhile, {})();
            return Answers::Yes(question);
        }
        std::function<void()> meanwhile;
    } user;
    const int key = Propose({{"Date", QDate(2025, 6, 1)}}), policy = Add(PolicyConfirmation(), {{"PolicyNo", "1"}, {"FirstProposal", key}});
    const struct {
        Entity entity;
        int key;
        std::function<void()> meanwhile;
    } deletes[] = {{Proposal(), key,
                    [&] {
                        Add(PremiumDeposit(), {{policyKey, policy}});
                    }},
                   {PolicyConfirmation(), policy,
                    [&] {
                        Put(*db, "CommissionDetail", {{"CommissionDetailInternalNo", 1}, {"PolicyPropInternalNo", policy}});
                    }},
                   {Family(), 1, [&] {
                        AddMember(14, "Anil Patil", {2015, 1, 1});
                    }}};
    // In each case something is added that the question didn't name: a deposit, a commission or a
    // member of the family. The yes was given without knowing of it, so the delete has to compare
    // again after the answer and refuse.
    for (const auto& [entity, record, meanwhile] : deletes) {
        user.meanwhile = meanwhile;
        EXPECT_EQ(Delete(entity, record), "Another user has just changed what belongs to this record. Please look at it again.");
    }
}

// The life turns 18 on 1 June 2026, between the two dates. On 10 May he is a minor without cover,
// and that 0 was nobody's choice, so 10 June brings the full 2,00,000. It works the other way too:
// with the earlier date the stored cover has to go.
TEST_P(Proposals, AStoredOneGetsAccidentCoverWithTheDateThatMakesItsLifeAnAdult)
{
    AddMember(14, "Anil Patil", {2008, 6, 1});
    ProposeFor(14, {2026, 5, 10});
    ASSERT_EQ(Save(proposal), "");
    proposal.FormShowRecord(QVariant(proposal.Key()));
    const Row p = proposal.Set().Current();
    EXPECT_EQ(p.Amount("AccidentAmount"), 0);
    p["BackDating"] = QDate(2026, 6, 10);
    EXPECT_EQ(p.Amount("AccidentAmount"), 2'00'000);
    // There is no rate for his age, and the new cover has emptied or recalculated the price, so it
    // is typed again before the save.
    p["Premium"] = 9'000;
    ASSERT_EQ(Save(proposal), "");
    proposal.FormShowRecord(QVariant(proposal.Key()));
    proposal.Set().Current()["BackDating"] = QDate(2026, 5, 10);
    EXPECT_EQ(proposal.Set().Current().Amount("AccidentAmount"), 0);
}

// A life can have 1 crore of accident cover in all. The other man holds 99,00,000 or all of it, so
// his proposal gets 1,00,000 or nothing. That was a limit of his and no wish for less, so the
// client, who has no other policy here, gets the full 2,00,000 and the usual price.
TEST_P(Proposals, AStoredOneGetsItsAccidentCoverOnceItIsForTheRightLife)
{
    AddMember(15, "Shivaji Patil", {1982, 1, 1});
    AddPolicy();
    for (const int held : {99'00'000, 1'00'00'000}) {
        // There is one policy in the book. Each round gives it to the other man with the amount of
        // the case, so nothing is held on the client's life.
        db->Run("update PolicyProposal set HolderInternalNo = 15, SumAssured = :held, AccidentAmount = :held", {{"held", held}});
        Begin(proposal, Usual(15));
        ASSERT_EQ(Save(proposal), "");
        proposal.FormShowRecord(proposal.Key());
        EXPECT_EQ(proposal.Set().Current().Amount("AccidentAmount"), 1'00'00'000 - held) << "what his other policy leaves";
        const Row p = Fill(proposal, {{"ProposerInternalNo", int(client)}});
        EXPECT_EQ(Texts(p, {"HolderInternalNo", "AccidentAmount", "Premium"}), "11 200000 9600");
        proposal.FormRefresh();
    }
}
