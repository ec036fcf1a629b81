/*
 * Plays the user of the plan options dialog without a window. A test builds a PlanLine, puts a
 * lambda into desk.user and calls EditPlanOptions, or goes through a policy's row, and Desk::Fill
 * then opens the form, runs the lambda on it and saves when it returns true. What the lambda
 * expects is checked while the dialog is open; what is expected after the call is what came back
 * into the line or the policy. The last test but one leaves the dialog out and works on
 * AdvanceInstalments directly. Since desk keeps the last lambda, it has to be set before the
 * dialog is opened.
 */
#include "lines/options/PlanOptions.h"
#include "clients/policies/PolicyBook.h"
#include "clients/policies/PolicyRules.h"
#include "fixtures/Tariff.h"
#include "lines/Offers.h"
#include "lines/options/AdvanceInstalments.h"

using namespace lines;

using namespace entity;

namespace {
// Stands for the dialog: what the user does in it, and OK.
struct Desk : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    // The module lives just for this call, so a lambda must not keep rows or record sets beyond
    // it. FormRefresh comes first because the lambda expects a current record. A refusal in
    // FormSave leaves through here, which is why some tests wrap the whole of EditPlanOptions in
    // RefusalOf.
    void Fill(const Entity& entity, bool, const Begin&) override
    {
        EntityModule module(Db(), entity);
        module.FormRefresh();
        if (user(module)) module.FormSave();
    }
    // Calling it while empty throws std::bad_function_call. The lambdas mostly capture locals by
    // reference, so one that was set inside a loop is stale after that round and must be replaced
    // before the dialog opens again.
    std::function<bool(EntityModule&)> user;    // false: Cancel
};
}

// GoogleTest makes a new fixture for each test, so desk starts without a user and no lambda passes
// from one test to the next.
class Options : public PolicyBook {
protected:
    // Plan 14 of 2004 has the Term Rider and the one for critical illness.
    PlanLine Line(int plan = 14)
    {
        // Designated initialisers have to follow the order in which the fields are declared.
        // Digits are grouped the Indian way: 5'00'000 is 500000. Holder and proposer are the same
        // person here, and the line isn't marked as an offer; tests that need something else
        // change the copy they get.
        return {{plans::TPolicyDetail{.PlanInternalNo = plan,
                                      .HolderInternalNo = client,
                                      .ProposerInternalNo = client,
                                      .DOC = {2014, 4, 1},
                                      .AsOnDate = {2014, 4, 1},
                                      .Term = 20,
                                      .PremiumPayingTerm = 20,
                                      .Mode = "Y",
                                      .SumAssured = 5'00'000},
                 {}}};
    }
    static Row Rider(EntityModule& module, int life, int no)
    {
        // It takes both numbers to find the row, as several lives can have the same rider. Without
        // a match the row converts to false, which tests use to see that a rider isn't listed.
        return module.Set("Rider").Find({{"HolderInternalNo", life}, {"RiderInternalNo", no}});
    }
    Desk desk;
};
BOTH_ENGINES(Options);

// A child must be three months old by then.
TEST_P(Options, AChildThatWasBornAndAWifeWhoGrewUpLaterJoinThePolicy)
{
    constexpr int life = 13;
    AddMember(life, "Asha Patil", {});
    const int health = 904, ofCouple = 197;    // The couple's policy insures both from the first day.
    // The policy starts on 1 April 2014. A child born in 2021 can join the policy but not an
    // offer, which counts from the start. The wife born in 2001 is 13 at the start: she may join
    // health plan 904 later, but not the couple's plan, where the one born in 1990 is 24 and
    // passes.
    for (const auto& [plan, born, relation, isOffer, joins] : {std::tuple(health, QDate(2021, 9, 5), "C", false, true),
                                                               {health, {2014, 3, 1}, "C", false, true},
                                                               {health, {2026, 11, 1}, "C", false, false},
                                                               {health, {2021, 9, 5}, "C", true, false},
                                                               {health, {2001, 1, 1}, "S", false, true},
                                                               {health, {2001, 1, 1}, "S", true, false},
                                                               {ofCouple, {1990, 1, 1}, "S", false, true},
                                                               {ofCouple, {2001, 1, 1}, "S", false, false}}) {
        // The member was added without a birth date. It is written straight to the table before
        // the dialog opens, so that the check meets the date of this round.
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :life", {{"born", born}, {"life", life}});
        PlanLine line = Line(plan);
        line.IsQuoted = isOffer;
        line.Members = {{.HolderInternalNo = client, .Relationship = "P", .SumAssured = 2'00'000}};
        desk.user = [&](EntityModule& module) {
            RecordSet& members = module.Set("Member");
            const Row other = members.Add();
            other["SumAssured"] = Money(1'00'000);
            other["HolderInternalNo"] = life;
            other["Relationship"] = relation;
            // Posting the line is what triggers the check, and an empty refusal means that the
            // life was accepted. The lambda then cancels, so nothing of this round is saved.
            EXPECT_EQ(RefusalOf([&] { members.Post(other); }).isEmpty(), joins) << plan << qPrintable(born.toString()) << relation << isOffer;
            return false;
        };
        EditPlanOptions(line, desk);
    }
}

// Only some plans for several lives have a daily benefit.
TEST_P(Options, EveryPlanForSeveralLivesShowsThem)
{
    for (const int plan : {197, 901, 904}) {
        PlanLine line = Line(plan);
        line.Members = {{.HolderInternalNo = client, .Relationship = "P", .SumAssured = 5'00'000}};
        // Starts at 0 so that a dialog that never ran the lambda fails the count below as well.
        int shown = 0;
        desk.user = [&](EntityModule& module) {
            RecordSet& members = module.Set("Member");
            shown = members.Count();
            const Row begun = members.Add();
            // The second value is a null QVariant, which is a name taken back. The line has been
            // written to twice by then and must still count as untouched.
            for (const QVariant& life : {QVariant(11), QVariant()}) begun["HolderInternalNo"] = life;
            EXPECT_TRUE(begun.IsUntouched()) << plan << ": a line whose name was taken back asks for none.";
            return false;
        };
        EXPECT_EQ(RefusalOf([&] { EditPlanOptions(line, desk); }), "") << plan;
        EXPECT_EQ(shown, 1) << plan;
    }
}

TEST_P(Options, RidersAreTickedPricedAndChecked)
{
    PlanLine line = Line();
    desk.user = [&](EntityModule& module) {
        const Row rider = Rider(module, client, 1);
        EXPECT_TRUE(rider);
        // Before the tick the row shows the highest sum possible, here the 5'00'000 of the policy.
        // Ticking it empties the sum, so that the user has to enter one, and takes the term of 20
        // from the line.
        EXPECT_EQ(rider.Amount("SumAssured"), Money(5'00'000)) << "the most there can be";
        rider["Selected"] = true;
        EXPECT_EQ(rider.Int("Term"), 20);
        EXPECT_EQ(rider.Amount("SumAssured"), Money());
        // The answer decides how far the save gets. With no, it stops at the question of
        // underwriting; with yes, it goes on to the check for a missing sum, which no answer can
        // get past.
        answers.yes = false;
        EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "stopped") << "no sum: underwriting objects";
        answers.yes = true;
        EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Sum Assured must have a value") << "whatever underwriting says";
        // A shorter term takes the premium paying term along, from 20 to 15. Both are then put
        // back by hand, so the rider is saved with 20 and 20.
        rider["Term"] = 15;
        EXPECT_EQ(rider.Int("PremiumPayingTerm"), 15);
        rider["Term"] = 20;
        rider["PremiumPayingTerm"] = 20;
        // A negative sum isn't refused but turned into nil.
        rider["SumAssured"] = Money(-5);
        EXPECT_EQ(rider.Amount("SumAssured"), Money());
        rider["SumAssured"] = Money(3'00'000);
        // Forgets the questions that were provoked above. The save that Fill makes after this
        // lambda has to pass without a new one.
        answers.said.clear();
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_EQ(answers.said, QStringList());
    // Stops the test here when the rider is missing, since the next line reads the first element.
    ASSERT_EQ(line.Riders.size(), 1u);
    EXPECT_EQ(line.Riders[0].RiderSumAssured, Money(3'00'000));

    // It stands there the next time, and goes when it is unticked. Cancel changes nothing.
    for (const bool ok : {false, true}) {
        // Cancel has to come first: it leaves the rider in the line, so the second round finds it
        // ticked again. The other way round there would be no ticked rider left for Cancel to
        // keep.
        desk.user = [&](EntityModule& module) {
            const Row rider = Rider(module, client, 1);
            EXPECT_TRUE(rider.Bit("Selected"));
            rider["Selected"] = false;
            EXPECT_EQ(rider.Amount("SumAssured"), Money());
            return ok;
        };
        EXPECT_EQ(EditPlanOptions(line, desk), ok);
        EXPECT_EQ(line.Riders.size(), ok ? 0u : 1u);
    }
}

TEST_P(Options, AnEmptyListOfRidersSaysWhatItWaitsFor)
{
    constexpr int child = 13;
    AddMember(child, "Asha Patil", {2009, 4, 1});
    // Takes the line by value, so that opening the dialog can't change the one the test goes on
    // with.
    const auto told = [&](PlanLine line) {
        QStringList notes;
        desk.user = [&](EntityModule& module) {
            // A note is a field with a caption but no column, shown while its condition holds for
            // the current record. The condition is looked at last, so it is read just for fields
            // that passed the other two tests. Two notes at once would come out joined by a slash
            // and fail the comparison.
            for (const Page& page : module.entity.pages)
                for (const Field& field : page.fields)
                    if (field.caption.contains("rider", Qt::CaseInsensitive) && field.column.isEmpty() && field.only->holds(module.Set().Current()))
                        notes << field.caption;
            return false;
        };
        EditPlanOptions(line, desk);
        return notes.join('/');
    };
    PlanLine line = Line(820);
    EXPECT_EQ(told(line), "") << "riders are listed";
    line.IsQuoted = true;    // An offer needs their prices.
    line.PremiumPayingTerm = 0;
    EXPECT_EQ(told(line), "Riders can be chosen once the PPT is entered");
    // The premium paying term is still 0 here. Both values are missing, yet just the note about
    // the sum may appear.
    line.SumAssured = 0;
    EXPECT_EQ(told(line), "Riders can be chosen once the sum assured is entered");

    PlanLine ofChild = Line(832);
    ofChild.HolderInternalNo = child;
    // The child is five at the start of the policy and has no proposer yet, so the riders wait for
    // one.
    ofChild.ProposerInternalNo = 0;
    EXPECT_EQ(told(ofChild), "The riders of a child can be chosen once the proposer is entered");
    ofChild.ProposerInternalNo = client;
    // Rules out just the note about the proposer; whether another one is shown is left open.
    EXPECT_FALSE(told(ofChild).contains("proposer"));
}

TEST_P(Options, ARiderThatNobodyTouchesIsntChecked)
{
    PlanLine line = Line();
    line.Riders = {{.HolderInternalNo = client, .RiderInternalNo = 1, .RiderTerm = 20, .RiderPremiumPayingTerm = 20, .RiderSumAssured = 1'234}};
    // The rider's sum of 1'234 is left alone in the first round and must be saved without a
    // refusal or a question. In the second round it becomes 1'235, and then one of the two has to
    // come.
    for (const bool changes : {false, true}) {
        desk.user = [&](EntityModule& module) {
            if (changes) Rider(module, client, 1)["SumAssured"] = 1'235;
            return true;
        };
        EXPECT_EQ(RefusalOf([&] { EditPlanOptions(line, desk); }).isEmpty() && answers.said.isEmpty(), !changes)
            << answers.said.join('/').toStdString();
    }
}

TEST_P(Options, ARiderThatIsNoLongerOfferedCanStillBeSeenAndDropped)
{
    PlanLine line = Line(845);
    line.DOC = {2018, 4, 1};
    line.AccidentAmount = 1'00'000;    // in place of the accident rider
    desk.user = [&](EntityModule& module) {
        const Row rider = Rider(module, client, 6);
        // The lambda sees the line as it is at each call. The first time it has no riders and
        // rider 6 must not be listed; the second time the line holds it, so it must be there to be
        // unticked.
        EXPECT_EQ(bool(rider), !line.Riders.empty());
        if (rider) rider["Selected"] = false;
        return true;
    };
    EditPlanOptions(line, desk);
    line.Riders = {{.HolderInternalNo = client, .RiderInternalNo = 6, .RiderSumAssured = 1'00'000}};
    EditPlanOptions(line, desk);
    EXPECT_TRUE(line.Riders.empty());
}

TEST_P(Options, EachPlanShowsWhatItKnows)
{
    // The page is compared as well as the column, because the same column can stand on differently
    // named pages: Fund is on Fund Details for plan 802 and on Growth Details for 805.
    struct Case {
        int plan;
        bool isQuoted;
        QString mode, page, column;
        bool isThere;
    };
    // Several cases come in pairs that differ in one thing. Plan 814 shows ClassType in an offer
    // but not in a policy, and plan 805 shows the advance instalments for mode H but not for Q.
    const Case cases[] = {{834, false, "Y", "General", "SurvivalBenefitOption", true},
                          {905, false, "Y", "General", "CancerCoverOption", true},
                          {845, false, "Y", "General", "BonusRateAfterPPT", true},
                          {814, false, "Y", "General", "BonusRateAfterPPT", false},
                          {814, false, "Y", "General", "ClassType", false},
                          {814, true, "Y", "General", "ClassType", true},
                          {814, true, "Y", "General", "ProposerInternalNo", false},
                          {818, true, "Y", "General", "AnnuityMode", true},
                          {197, true, "Y", "Holder Details", "Member", true},
                          {802, true, "Y", "Fund Details", "Fund", true},
                          {805, true, "Y", "Growth Details", "Fund", true},
                          {805, true, "H", "Advance Installment", "AdvanceInstallment", true},
                          {805, true, "Q", "Advance Installment", "AdvanceInstallment", false},
                          {814, true, "Y", "Advance Installment", "AdvanceInstallment", false},
                          {832, true, "Y", "S.B. Postpone", "SBPostpone", true}};
    for (const Case& c : cases) {
        PlanLine line = Line(c.plan);
        line.IsQuoted = c.isQuoted;
        line.Mode = c.mode;
        bool isThere = false;
        desk.user = [&](EntityModule& module) {
            // The result is gathered with |= over all the fields, so a match isn't lost when later
            // fields differ.
            for (const Page& page : module.entity.pages)
                for (const Field& field : page.fields) isThere |= page.caption == c.page && field.column == c.column;
            return false;
        };
        EditPlanOptions(line, desk);
        EXPECT_EQ(isThere, c.isThere) << c.plan << ' ' << c.column.toStdString();
    }
}

TEST_P(Options, ChoicesGoBackIntoTheLine)
{
    PlanLine line = Line(834);
    EXPECT_TRUE(HasOptions(line));
    // Lacks names columns that the document can't keep. For a policy of plan 834 this one was the
    // last option left, so HasOptions turns false. It is emptied again below because the dialog
    // has to show the column.
    line.Lacks = {"SurvivalBenefitOption"};
    EXPECT_FALSE(HasOptions(line)) << "a document that keeps no option doesn't ask for it";
    line.Lacks = {};
    line.IsQuoted = true;
    line.People = {{"Ramesh Patil", client}, {"Sunita Patil", wife}};
    desk.user = [&](EntityModule& module) {
        const Row o = module.Set().Current();
        EXPECT_EQ(o.Int("ProposerInternalNo"), client);
        // The line set no survival benefit option, so 4 is what the dialog proposes. The class
        // type gets no such proposal and stays null until the user chooses.
        EXPECT_EQ(o.Amount("SurvivalBenefitOption"), Money(4));
        EXPECT_TRUE(o.Value("ClassType").isNull());
        o["ProposerInternalNo"] = wife;
        o["SurvivalBenefitOption"] = 2;
        o["ClassType"] = 3;
        o["ExtraPremium"] = Money(120);
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_EQ(std::tuple(line.ProposerInternalNo, line.SurvivalBenefitOption, line.ClassType, line.ExtraPremium),
              std::tuple(int(wife), Money(2), 3, Money(120)));
}

// A minor begins without a proposer.
TEST_P(Options, AWaiverIsOfferedAndPricedForTheProposerChosenBesideIt)
{
    sample::LoadTariff(*db);
    AddMember(13, "Anu Patil", {2014, 1, 1});
    AddMember(14, "Baba Patil", {1962, 1, 1});
    PlanLine line = Line(832);
    line.IsQuoted = true;
    // The child is three months old at the start, and 0 stands for no proposer. The two entries in
    // People are the ones to choose from; Baba Patil is 52 at the start.
    line.HolderInternalNo = 13;
    line.ProposerInternalNo = 0;
    line.Term = line.PremiumPayingTerm = 25;
    line.People = {{"Ramesh Patil", client}, {"Baba Patil", 14}};
    desk.user = [&](EntityModule& module) {
        const Row o = module.Set().Current();
        // Without a proposer there is no row for the waiver. It appears once one is chosen, which
        // is why it is looked up again after each change instead of being kept.
        EXPECT_FALSE(Rider(module, 13, plans::premiumWaiver));
        o["ProposerInternalNo"] = client;
        Rider(module, 13, plans::premiumWaiver)["Selected"] = true;
        const Money young = Rider(module, 13, plans::premiumWaiver).Amount("Premium");
        EXPECT_GT(young, 0);
        o["ProposerInternalNo"] = 14;
        // The waiver is priced for the proposer, so the older one makes it dearer while the tick
        // stays.
        EXPECT_GT(Rider(module, 13, plans::premiumWaiver).Amount("Premium"), young);
        o["ProposerInternalNo"] = client;
        // After going back to the first proposer, unticking and ticking works the price out again.
        // It must equal the first one, so nothing of the other proposer may linger.
        Rider(module, 13, plans::premiumWaiver)["Selected"] = false;
        Rider(module, 13, plans::premiumWaiver)["Selected"] = true;
        EXPECT_EQ(Rider(module, 13, plans::premiumWaiver).Amount("Premium"), young) << "the other one was a slip";
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_EQ(line.Riders.size(), 1u);
}

TEST_P(Options, AWaiverCoversThePremiumOfTheOptionChosenBesideIt)
{
    sample::LoadTariff(*db);
    AddMember(13, "Anu Patil", {2014, 1, 1});
    PlanLine line = Line(834);
    line.HolderInternalNo = 13;
    line.DOC = {2024, 4, 1};
    line.Term = 15;
    line.PremiumPayingTerm = 10;
    line.SurvivalBenefitOption = 1;
    const Money ofPaper = 40'000;
    line.Riders = {{.HolderInternalNo = 13, .RiderInternalNo = plans::premiumWaiver, .RiderTerm = 8, .RiderSumAssured = ofPaper}};
    desk.user = [&](EntityModule& module) {
        const Row o = module.Set().Current(), waiver = Rider(module, 13, plans::premiumWaiver);
        // Goes through the options twice. Option 1 must show the 40'000 that the paper gives, also
        // after option 4 has replaced it by another sum, so the sum from the paper has to be
        // remembered.
        for (const int option : {1, 4, 1, 4}) {
            o["SurvivalBenefitOption"] = option;
            EXPECT_EQ(waiver.Amount("SumAssured") == ofPaper, option == 1);
        }
        const Money covered = waiver.Amount("SumAssured");
        // An ordinary rider loses its sum when it is ticked, but a waiver gets back the sum that
        // it covers under the option chosen, here option 4.
        for (const bool ticked : {false, true}) waiver["Selected"] = ticked;
        EXPECT_EQ(waiver.Amount("SumAssured"), covered);
        return false;
    };
    EditPlanOptions(line, desk);
}

TEST_P(Options, AnnuityModesAreThoseOfTheOptionChosen)
{
    const int monthly = db->Int("select min(AnnuityOptionInternalNo) from AnnuityOption where PlanInternalNo = 810"),
              yearly = db->Int("select max(AnnuityOptionInternalNo) from AnnuityOption where PlanInternalNo = 810");
    QStringList rates{"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate\tApplicableDate"};
    // Gives one option rates for M and Q and the other for Y alone, for ages 30 to 50: 3 times 21
    // rows. The fields of a row must stand in the order of the tab-separated heading.
    for (const auto& [option, mode] : {std::pair{monthly, "M"}, {monthly, "Q"}, {yearly, "Y"}})
        for (int age = 30; age <= 50; ++age) rates << QString("810\t%1\t%2\t%3\t0\t99\t70\t1900-01-01").arg(age).arg(option).arg(mode);
    // Takes out the rates that were there, so that the modes offered follow from the rows above.
    // ForgetTariff comes after the loading, so that rates read earlier aren't used in place of the
    // new ones.
    db->Run("delete from BasicPremiumAnnuity");
    db->Transaction([&] { LoadRows(*db, "BasicPremiumAnnuity", rates, 1'000'000); });
    plans::ForgetTariff();

    PlanLine line = Line(810);
    line.IsQuoted = true;
    line.DOC = {2026, 4, 1};
    line.Term = 0;
    line.AnnuityOptionInternalNo = monthly;
    line.AnnuityMode = "M";
    desk.user = [&](EntityModule& module) {
        const Row o = module.Set().Current();
        EXPECT_EQ(module.Offered(o, "AnnuityMode")->size(), 2u);
        // The line came with mode M, for which the new option has no rate. The mode isn't touched
        // here; it has to move by itself to Y, the one that is left.
        o["AnnuityOptionInternalNo"] = yearly;
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_EQ(line.AnnuityOptionInternalNo, yearly);
    EXPECT_EQ(line.AnnuityMode, "Y");
}

// The tariff never has rates for an annuity that the plan itself fixes, and a new book lacks those of the others.
TEST_P(Options, AnnuityOptionsAreOfferedWithoutRates)
{
    db->Run("delete from BasicPremiumAnnuity");
    plans::ForgetTariff();
    for (const int plan : {842, 810}) {
        PlanLine line = Line(plan);
        line.IsQuoted = true;
        line.AnnuityOptionInternalNo = line.Plan()->GetDefaultAnnuityOption();
        desk.user = [&](EntityModule& module) {
            // Expects the annuity option on the last page of the form. The comparison with end
            // comes first, so a missing field fails the test instead of being read.
            const Fields& fields = module.entity.pages.back().fields;
            const auto option = std::ranges::find(fields, "AnnuityOptionInternalNo", &Field::column);
            EXPECT_TRUE(option != fields.end() && IsOffered(option->codes, line.AnnuityOptionInternalNo)) << plan;
            EXPECT_TRUE(IsOffered(*module.Offered(module.Set().Current(), "AnnuityMode"), "Y")) << plan;
            return false;
        };
        EditPlanOptions(line, desk);
    }
}

TEST_P(Options, OneFundIsChosen)
{
    PlanLine line = Line(802);
    line.IsQuoted = true;
    line.Funds = {{.FundInternalNo = 1, .FundName = "Bond"}, {.FundInternalNo = 2, .FundName = "Growth"}};
    desk.user = [&](EntityModule& module) {
        EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Fund Name must be selected");
        // Ticks both funds in turn. The second tick has to take away the first, so fund 2 is what
        // comes back.
        for (const Row& fund : module.Set("Fund").Rows()) fund["Selected"] = true;
        module.Set("Fund").At(1)["AnnualReturn2"] = Money(8);
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_EQ(line.FundInternalNo, 2);
    EXPECT_FALSE(line.Funds[0].Selected);
    EXPECT_EQ(line.Funds[1].AnnualReturn2, Money(8));
}

TEST_P(Options, ASurvivalBenefitIsTakenLater)
{
    // Five years old at the start: the first benefit falls due at 18, the policy ends at 25.
    AddMember(13, "Anu Patil", {2010, 1, 1});
    PlanLine line = Line(832);
    line.IsQuoted = true;
    line.HolderInternalNo = 13;
    line.DOC = {2015, 4, 1};
    desk.user = [&](EntityModule& module) {
        RecordSet& benefits = module.Set("SBPostpone");
        const Row first = benefits.At(0);
        // Both ends are refused: 18 is the age at which the benefit falls due anyway, and 26 lies
        // after the end of the policy. The row stays usable after a refusal and is put right
        // below.
        for (const int age : {18, 26}) {
            first["ReceiveAtAge"] = age;
            EXPECT_EQ(RefusalOf([&] { benefits.Post(first); }), "Max allowed value is between 19 and 25");
        }
        first["ReceiveAtAge"] = 25;
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    ASSERT_EQ(line.SBPostpones.size(), 1u);
    // The date kept is the one on which the benefit was due, 13 years after the start in 2015.
    // Taking it at 25 instead of 18 makes 7 years later.
    EXPECT_EQ(line.SBPostpones[0].Date, QDate(2028, 4, 1));
    EXPECT_EQ(line.SBPostpones[0].YearsLater, 7);
}

TEST_P(Options, LivesThatAreCoveredTogether)
{
    PlanLine line = Line(904);
    line.Members = {{.HolderInternalNo = client, .Relationship = "P"}};
    desk.user = [&](EntityModule& module) {
        RecordSet& members = module.Set("Member");
        EXPECT_EQ(RefusalOf([&] { members.Remove(members.At(0)); }), "Principal Insured Can't be deleted");
        // For plan 904 the sum is a hundred times the IDB, and each follows the other: 2'000 gives
        // 2'00'000 here, and 1'00'000 gives 1'000 for the line added below.
        members.At(0)["IDB"] = Money(2'000);
        EXPECT_EQ(members.At(0).Amount("SumAssured"), Money(2'00'000));
        const Row other = members.Add();
        other["SumAssured"] = Money(1'00'000);
        EXPECT_EQ(other.Amount("IDB"), Money(1'000));
        other["HolderInternalNo"] = client;
        EXPECT_EQ(RefusalOf([&] { members.Post(other); }), "Duplicate Holder");
        other["HolderInternalNo"] = wife;
        other["Relationship"] = "P";
        EXPECT_EQ(RefusalOf([&] { members.Post(other); }), "Only one holder can be Principle Holder");
        other["Relationship"] = "C";
        other["IDB"] = Money(3'000);
        // The IDB of 3'000 is above the principal's 2'000, and so is the sum that follows from it.
        // The count makes sure that the refusal says so once and not for both.
        EXPECT_EQ(RefusalOf([&] { members.Post(other); }).count("not more than that of the principal insured"), 1);
        other["IDB"] = Money(1'000);
        other["Relationship"] = "S";
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    ASSERT_EQ(line.Members.size(), 2u);
    EXPECT_EQ(line.Members[1].Relationship, "S");

    // Who leaves the policy takes his riders along.
    line.Riders = {{.HolderInternalNo = wife, .RiderInternalNo = 11, .RiderSumAssured = 1'00'000}};
    desk.user = [&](EntityModule& module) {
        // The line still holds the two members from the dialog before, and the wife is the second
        // of them.
        module.Set("Member").Remove(module.Set("Member").At(1));
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_TRUE(line.Riders.empty());
}

// The sum of an old policy may lie outside what the plan takes today. A rider may be one that the plan no longer has, or be on another life.
TEST_P(Options, ARiderGoesWhateverElseIsWrong)
{
    for (const auto& [plan, life, no] : {std::tuple(903, client, 1), {904, client, 11}, {14, client, 11}, {14, wife, 1}}) {
        PlanLine line = Line(plan);
        line.SumAssured = 9'00'000;
        // Reads the sum that was set just above, so the order of these two lines matters: the
        // principal gets 9'00'000 as well.
        line.Members = {{.HolderInternalNo = client, .Relationship = "P", .SumAssured = line.SumAssured}};
        line.Riders = {{.HolderInternalNo = life, .RiderInternalNo = no, .RiderTerm = 10, .RiderSumAssured = 1'00'000}};
        desk.user = [&](EntityModule& module) {
            // The row has to be listed even where the plan has no such rider or the life isn't on
            // the policy, otherwise there would be nothing to untick.
            Rider(module, life, no)["Selected"] = false;
            return true;
        };
        EXPECT_EQ(RefusalOf([&] { EditPlanOptions(line, desk); }), "") << plan;
        EXPECT_TRUE(line.Riders.empty()) << plan;
    }
}

TEST_P(Options, APolicyTakesThemOver)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26});
    const Row p = module.Set().Current();
    const Money before = p.Amount("Premium");
    const Field* riders = nullptr;
    // The button belongs to the field's description, so the field is looked for by its column. The
    // pointer leads into the module's own entity and is good as long as the module is.
    for (const Field& f : module.entity.pages[0].fields)
        if (f.column == "OptionDetail") riders = &f;
    ASSERT_TRUE(riders);
    desk.user = [&](EntityModule& options) {
        RecordSet& offered = options.Set("Rider");
        EXPECT_GT(offered.Count(), 0);
        offered.At(0)["Selected"] = true;
        offered.At(0)["SumAssured"] = Money(1'00'000);
        // The premium is typed in because the tariff has none for this rider. The policy's premium
        // must then rise by just these 250.
        offered.At(0)["Premium"] = Money(250);
        return true;
    };
    riders->press->run(p, desk);
    EXPECT_TRUE(p.Text("OptionDetail").contains("100000)")) << p.Text("OptionDetail").toStdString();
    EXPECT_EQ(p.Amount("Premium"), before + 250) << "the tariff has no rate for the rider";
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from PolicyProposalRider where SumAssured = 100000"), 1);
    // Reads the saved policy back. Showing the riders again must not count as a change by the
    // user.
    module.FormShowRecord(module.Key());
    EXPECT_FALSE(module.Changed());
}

// What the user had typed comes back.
TEST_P(Options, TheMembersOfAWrongPlanTakeTheirSumAlong)
{
    EntityModule module(*db, Policy());
    desk.user = [](EntityModule& options) {
        options.Set("Member").At(0)["IDB"] = Money(1'000);
        return true;
    };
    for (const bool isStored : {false, true})
        for (const bool hasTypedSum : {true, false})
            for (const int right : {814, 815}) {
                // Leaves out a stored policy without a sum, so six of the eight combinations are
                // run.
                if (isStored && !hasTypedSum) continue;
                SCOPED_TRACE(testing::Message() << isStored << hasTypedSum << ' ' << right);
                Enter(module, "958999001", {2016, 12, 26});
                if (!hasTypedSum) module.Set().Current()["SumAssured"] = QVariant();
                // Saves and reads the policy back, so that the sum to return to comes from the
                // record and not from what was typed just before.
                if (isStored) module.FormSave(), module.FormShowRecord(module.Key());
                const Row p = module.Set().Current();
                p["PlanInternalNo"] = 904;
                EditRiders(p, desk);
                EXPECT_EQ(p.Amount("SumAssured"), 1'00'000);
                p["PlanInternalNo"] = right;
                // The members of plan 904 had set the sum to 1'00'000, a hundred times 1'000. With
                // the right plan the earlier 2'00'000 returns, and a sum that was empty is empty
                // again and not 0.
                EXPECT_EQ(p.Value("SumAssured"), hasTypedSum ? QVariant::fromValue(Money(2'00'000)) : QVariant());
                EXPECT_EQ(p.Lines("PolicyProposalHolder").Count(), 0);
                // The next round enters the same policy number, so the stored one has to go first.
                if (isStored) module.FormDelete();
            }
}

// The price of a pension that begins at once is its sum and its premium.
TEST_P(Options, TheMembersOfAWrongPlanLeaveAnAnnuityOnePrice)
{
    EntityModule module(*db, Policy());
    desk.user = [](EntityModule& options) {
        options.Set("Member").At(0)["IDB"] = Money(2'000);
        return true;
    };
    module.FormRefresh();
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2016, 12, 26);
    const Row p = module.Set().Current();
    // The pairs are entered in this order: the sum is typed before the plan that replaces it by
    // that of its members.
    for (const auto& [column, value] : {std::pair{"HolderInternalNo", int(client)}, {"SumAssured", 2'50'000}, {"PlanInternalNo", 901}})
        p[column] = value;
    EditRiders(p, desk);
    // Plan 901 counts two hundred times the IDB, so 2'000 makes 4'00'000. Plan 189 then has to
    // bring back the typed 2'50'000, as the sum and as the premium.
    EXPECT_EQ(p.Amount("SumAssured"), 4'00'000);
    p["PlanInternalNo"] = 189;
    EXPECT_EQ(p.Amount("SumAssured"), 2'50'000);
    EXPECT_EQ(p.Amount("Premium"), 2'50'000);
}

TEST_P(Options, PremiumsPaidAheadBySlipAreNotStored)
{
    PlanLine line = Line(806);
    line.IsQuoted = true;
    line.PremiumPayingTerm = line.Term = 10;
    line.Premium = 1'000;
    line.Funds.resize(1);
    line.Funds[0].FundInternalNo = 1;
    desk.user = [](EntityModule& module) {
        module.Set("Fund").At(0)["Selected"] = true;
        // Three instalments are entered and then taken back to one. The ten yearly premiums must
        // again stand as one each, with no 0 left from the slip.
        for (const int slip : {3, 1}) module.Set("AdvanceInstallment").At(0)["NoOfInstallment"] = slip;
        return true;
    };
    ASSERT_TRUE(EditPlanOptions(line, desk));
    EXPECT_EQ(line.AdvanceInstallment, "1,1,1,1,1,1,1,1,1,1");
}

TEST_P(Options, PremiumsPaidAhead)
{
    const plans::TDMPlan& plan = *plans::FindPlan(806);
    plans::BenefitArgs line = Line(806);
    line.PremiumPayingTerm = line.Term = 10;
    line.Premium = 1'000;
    plans::LoadLives(line);

    // The row counts from 0, and count is the number of instalments paid at that row. The message
    // is what Pay answers, and the list is the whole schedule afterwards.
    struct Case {
        QString mode;
        int row, count;
        QString message, list;
    };
    // Ten years give 10 rows for Y and 20 for H. Paying 3 at row 0 sets the next two rows to 0. A
    // count outside the limits is reported and moved to the nearest one: 7 becomes 6, and 2
    // becomes 3 for H. In the last row just one instalment is left to pay, and a count of 0
    // becomes 1 without a message.
    const std::vector<Case> cases{
        {"Y", 0, 3, "", "3,0,0,1,1,1,1,1,1,1"},
        {"Y", 0, 7, "Max Installment Allowed is 6", "6,0,0,0,0,0,1,1,1,1"},
        {"Y", 9, 2, "Max Installment Allowed is 1", "1,1,1,1,1,1,1,1,1,1"},
        {"Y", 4, 0, "", "1,1,1,1,1,1,1,1,1,1"},
        {"H", 0, 2, "Min Installment Allowed is 3", "3,0,0,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1"},
        {"H", 0, 12, "Max Installment Allowed is 11", "11,0,0,0,0,0,0,0,0,0,0,1,1,1,1,1,1,1,1,1"},
        {"H", 19, 3, "Max Installment Allowed is 1", "1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1"},
    };
    for (const Case& c : cases) {
        line.Mode = c.mode;
        AdvanceInstalments schedule(plan, line, {});
        EXPECT_EQ(schedule.Pay(c.row, c.count), c.message);
        EXPECT_EQ(schedule.List(), c.list) << c.count;
    }
    line.Mode = "Y";
    EXPECT_EQ(AdvanceInstalments(plan, line, "1,3,0,0,1,1,1,1,1,1").List(), "1,3,0,0,1,1,1,1,1,1");
    // A part that can't be read must not upset the dates: row 4 is still four years after the
    // start in 2014.
    EXPECT_EQ(AdvanceInstalments(plan, line, "1,3,x").DateOf(4), QDate(2018, 4, 1));
    const AdvanceInstalments ahead(plan, line, "1,3");
    // Each row costs its count times the premium of 1'000. Row 2 costs nothing because row 1 has
    // paid for it.
    EXPECT_EQ(std::tuple(ahead.Price(0), ahead.Price(1), ahead.Price(2)), std::tuple(Money(1'000), Money(3'000), Money()));
    EXPECT_EQ(ahead.Saving(1), Money()) << "the late fee of a premium that isn't due yet is 0";
    line.Mode = "Q";
    EXPECT_EQ(AdvanceInstalments(plan, line, {}).Count(), 0);
}

// A family asks for another benefit: each line is left before the next one can follow it.
TEST_P(Options, TheSumsOfAFamilyChangeOneAfterTheOther)
{
    constexpr int son = 13, daughter = 14;
    AddMember(son, "Anu Patil", {2004, 1, 1});
    AddMember(daughter, "Asha Patil", {2006, 1, 1});
    // Each sum is tried in a policy and in an offer, once raised from 2'00'000 and once lowered.
    for (const bool isOffer : {false, true})
        for (const int sum : {3'00'000, 1'00'000}) {
            PlanLine line = Line(904);
            line.IsQuoted = isOffer;
            line.SumAssured = 2'00'000;
            for (const auto& [life, relation] : {std::pair(client, "P"), {son, "C"}, {daughter, "C"}})
                line.Members.push_back({.HolderInternalNo = life, .Relationship = relation, .SumAssured = 2'00'000});
            desk.user = [&](EntityModule& module) {
                RecordSet& members = module.Set("Member");
                // The principal comes first. When the sums go down to 1'00'000, the children still
                // have 2'00'000 at that moment, more than the principal, and posting his line must
                // not be refused for that.
                for (const Row& member : members.Rows()) {
                    member["SumAssured"] = Money(sum);
                    EXPECT_EQ(RefusalOf([&] { members.Post(member); }), "") << isOffer << ' ' << sum;
                }
                return true;
            };
            EXPECT_TRUE(EditPlanOptions(line, desk));
            for (const auto& member : line.Members) EXPECT_EQ(member.SumAssured, sum);
        }
}
