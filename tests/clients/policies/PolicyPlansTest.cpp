/*
 * Types policies field after field into the entry module and checks what an entry fills in, clears
 * or refuses, and what the save stores or asks. Begin types a policy up to its plan, the test
 * types the rest, and Save turns a refusal into text. Many tests then show the stored record
 * again, because a stored policy follows other rules than a new one. Rates go in through Load
 * before the policy is begun, as the plan consults them at once. Messages gather in answers.said
 * until a test clears them, and answers.yes decides whether a save that asks a question goes on.
 */
#include "clients/Masters.h"
#include "clients/policies/PolicyBook.h"
#include "clients/policies/PolicyRules.h"
#include "fixtures/EveryPlan.h"
#include "platform/entity/Screens.h"
#include "platform/system/Tr.h"
#include "support/Cells.h"
#include <QRegularExpression>

using namespace entity;

// Policies of plans that differ in what is entered. But for plan 814 the tariff is that of a new database: samples, or nothing.
class PolicyPlans : public PolicyBook {
protected:
    // Stands in for the windows. Nothing opens, Edit answers false, and Fill counts its calls, so
    // a test can tell whether a plan has asked for its window.
    struct NoScreens : Screens {
        void Show(const QString&) override {}
        void Open(const QString&, const QVariant&) override {}
        bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
        void Fill(const Entity&, bool, const Begin&) override { ++filled; }
        int filled = 0;
    };

    // Up to the plan, at the age of 30.
    Row Begin(int plan, int joint = 0)
    {
        // The order matters: date and life assured give the age, and the plan comes after them
        // because it looks at both. The client, born on 10/06/1986, is exactly 30 on 10/06/2016.
        // The number carries the plan, so 814 gives 900000814, and two policies of one plan share
        // a number.
        module.FormRefresh();
        const Row p = module.Set().Current();
        p["PolicyNo"] = QString::number(900'000'000 + plan);
        p.In("InsuranceTransaction")["Date"] = QDate(2016, 6, 10);
        p["HolderInternalNo"] = client;
        // A second life goes in before the plan, because a plan for two lives such as 89 isn't
        // offered without one.
        if (joint) p["JointHolderInternalNo"] = joint;
        p["PlanInternalNo"] = plan;
        return p;
    }
    QString Save()
    {
        // An empty text means that the policy was stored, and "stopped" that a question of the
        // save was answered with no.
        return RefusalOf([&] { module.FormSave(); });
    }
    void Load(const char* table, const QStringList& rows)
    {
        // The first row names the columns, and tabs separate the values. The tariff is forgotten
        // after the transaction, as rates that were read earlier would go on pricing.
        db->Transaction([&] { LoadRows(*db, table, rows, 2'000'000); });
        plans::ForgetTariff();
    }
    static void ChooseOption(Row p)
    {
        // A plan without options is left as it is, so a caller needn't ask first. Plans of cancer
        // cover keep the option in a column of their own.
        if (!PlanOf(p)->traits.options.empty())
            p[lines::IsCancerCover(*PlanOf(p)) ? "CancerCoverOption" : "SurvivalBenefitOption"] =
                QVariant::fromValue(PlanOf(p)->traits.defaultOption);
    }
    void AddRider(Row p, int rider)
    {
        // The values are assigned one at a time, as if typed, so the rules of the line run for
        // them. The sum comes last, when rider, life and terms are known.
        const Row line = p.Lines("PolicyProposalRider").Add();
        for (const auto& [column, value] : Values{{"HolderInternalNo", client}, {"RiderInternalNo", rider}, {"Term", 20}, {"PremiumPayingTerm", 20}})
            line[column] = value;
        line["SumAssured"] = Money(2'00'000);
    }

    // It costs three times as much from the sixth year on. The tariff knows the ages of 29 and 30.
    Row BeginWithALaterPremium()
    {
        // Two rows for each age: one from the start, one from year 6. At 30 the rate goes from 20
        // to 60, at 29 from 19 to 58. So an amount shows which age was priced, and an age such as
        // 26 has no rate at all.
        Load("BasicPremium", {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount",
                              "95\t30\t20\t20\t0\t1900-01-01\t0\t999999999\t20", "95\t30\t20\t20\t6\t1900-01-01\t0\t999999999\t60",
                              "95\t29\t20\t20\t0\t1900-01-01\t0\t999999999\t19", "95\t29\t20\t20\t6\t1900-01-01\t0\t999999999\t58"});
        const Row p = Begin(95);
        for (const auto& [column, value] :
             Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 1'00'000}, {"Mode", "Y"}, {"AgencyInternalNo", agency}})
            p[column] = value;
        return p;
    }

    // One module serves the whole test. Begin, Enter and FormShowRecord put another record into
    // it, so a test that goes on with the policy's row fetches it again afterwards.
    EntityModule module{*db, Policy()};
    NoScreens screens;
};
BOTH_ENGINES(PolicyPlans);

// Whoever has a policy in his hand can enter it, whatever the tariff lacks.
TEST_P(PolicyPlans, EveryPlanCanBeEnteredFromThePaper)
{
    RecordSet all(*db, "select PlanInternalNo, JointLife from InsurancePlan where CompanyShortName = 'LIC'");
    all.Open();
    // With an empty or short list of plans the loop below would prove little and still pass.
    ASSERT_GT(all.Count(), 190);
    for (const Row& plan : all.Rows()) {
        const int no = plan.Int("PlanInternalNo");
        const QString refusal = RefusalOf([&] {
            const Row p = Begin(no, plan.Bit("JointLife") ? wife : 0);
            // Fills what is still empty and open, and leaves alone what the plan has filled in or
            // settled. Where the module offers a list, its last entry is taken, since the given
            // value might not be in it.
            const auto type = [&](const char* column, const QVariant& value) {
                const Codes* offered = module.Offered(p, column);
                if (!p.Has(column) && !p.IsSettled(column)) p[column] = offered && !offered->empty() ? offered->back().second : value;
            };
            type("Term", 20);
            if (no != 803) p["SumAssured"] = Money(2'00'000);    // Its paper names none.
            type("PremiumPayiTerm", p.Has("Term") ? p.Value("Term") : 20);
            type("Mode", {});
            // Typed for each plan, so that a missing rate can't be the reason for a refusal.
            p["Premium"] = Money(12'000);
            if (lines::IsPension(*PlanOf(p))) {
                type("AnnuityOptionInternalNo", {});
                type("AnnuityMode", {});
            }
            if (PlanOf(p)->traits.unitLinked) type("FundInternalNo", {});
            ChooseOption(p);
            module.FormSave();
        });
        // Both checks let the loop go on and print the plan, so one run names all the plans that
        // fail. The second one reads the earliest due that the save has made, which has to follow
        // the typed premium and not the tariff.
        EXPECT_EQ(refusal, "") << no;
        EXPECT_EQ(
            db->Amount("select PremiumAmount from PremiumDue where PolicyPropInternalNo = :key order by DueDate limit 1", {{"key", module.Key()}}),
            Money(no == 187 ? 3'000 : 12'000))    // after its first year 187 costs a quarter
            << no;
    }
}

// Plan 89 must keep its second life, and plan 814 must not get one. Neither is refused while it is
// typed: the assignment passes and the save objects, so that the person or the plan can still be
// put right.
TEST_P(PolicyPlans, AreForAsManyLivesAsThePlan)
{
    Row p = Begin(89, wife);
    for (const auto& [column, value] : Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 10'000}})
        p[column] = value;
    module.FormSave();
    p = module.Set().Current();
    p["JointHolderInternalNo"] = QVariant();
    EXPECT_EQ(Save(), "Joint Live must have a value");
    p["JointHolderInternalNo"] = wife;
    EXPECT_EQ(Save(), "");

    p = Begin(814);
    for (const auto& [column, value] : Values{{"Term", 20}, {"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 10'000}}) p[column] = value;
    p["JointHolderInternalNo"] = wife;
    EXPECT_EQ(Save(), "Plan 814 covers one life. Please clear the Joint Live first");
}

// Sample rates cover few terms. Where one fits it may fill in the premium, but its absence must
// not close the box of the term or forbid a policy. Plan 836 therefore takes 16 years without a
// rate, and the save only insists that the premium be typed.
TEST_P(PolicyPlans, SampleRatesPriceButDoNotLimit)
{
    Row p = Begin(836);    // its one rate for this age is for 21 or 25 years
    EXPECT_TRUE(p.Value("Term").isNull());
    p["Term"] = 16;
    p["PremiumPayiTerm"] = 10;
    EXPECT_FALSE(p.Bit("LacksRate")) << "rates go by the sum";
    p["SumAssured"] = Money(2'00'000);
    EXPECT_TRUE(p.Bit("LacksRate"));
    EXPECT_FALSE(p.IsSettled("Term"));
    EXPECT_TRUE(p.Value("SuggestedPremium").isNull());
    EXPECT_EQ(Save(), "Premium must have a value");
    ShowPremiumWorking(p, screens);
    EXPECT_TRUE(answers.said.last().endsWith("The tariff has no rate for this plan, age and term. Please enter the premium from the policy."));

    answers.said.clear();
    p = Begin(820);
    EXPECT_TRUE(p.IsSettled("Term"));
    p["SumAssured"] = Money(1'00'000);
    p["PremiumPayiTerm"] = 15;
    // Accident cover would add its own price, so it is taken off before the premium is compared.
    p["AccidentAmount"] = Money();
    // 79.10 less 2 % is 77.518. For 100 thousands that makes 7'751.80, which is rounded to 7'752.
    EXPECT_EQ(p.Amount("Premium"), Money(7'752));    // 79.10 for a thousand, less 2 % for the year
    p["PremiumPayiTerm"] = 14;
    EXPECT_TRUE(p.Value("Premium").isNull()) << "it was the price of another policy";
    // A missing rate empties the premium silently while the policy is typed. The explanation is
    // given by the working of the premium, as checked above for plan 836.
    EXPECT_EQ(answers.said, QStringList());
}

// A birth year typed wrong closes the box of the term, where the paper has another one.
TEST_P(PolicyPlans, SayWhereTheAgeAloneLeavesOneTerm)
{
    sample::LoadTariffOfEveryPlan(*db);
    plans::ForgetTariff();
    const Fields& fields = module.entity.pages[0].fields;
    // The note is found by the end of its caption, and its condition is then asked for each
    // policy, which tells whether the form would show it.
    const auto note = std::ranges::find_if(fields, [](const Field& field) { return field.caption.endsWith("please check the birth date."); });
    ASSERT_NE(note, fields.end());
    // Born in 1960 the client is 56 at the commencement, and plan 836 leaves him one term. Born in
    // 1980 he is 36 and has a choice. Plan 845 settles the term at 36 too, but there the plan does
    // it, so the birth date isn't called into doubt.
    for (const auto& [plan, born, isOnlyByAge] : {std::tuple{836, 1960, true}, {836, 1980, false}, {845, 1980, false}}) {
        // Changed before Begin, which chooses the life assured anew and so works with the new
        // birth date.
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :client", {{"born", QDate(born, 6, 1)}, {"client", int(client)}});
        const Row p = Begin(plan);
        EXPECT_EQ(p.IsSettled("Term"), plan == 845 || isOnlyByAge) << plan;
        EXPECT_EQ(note->only->holds(p), isOnlyByAge) << plan << ' ' << born;
    }
}

// Both premiums are worked out as soon as the terms are typed. A policy that begins on 10/06/2016
// pays the dearer one from 10/06/2021, when its sixth year starts, and Premium2DOC has to hold
// that day.
TEST_P(PolicyPlans, TheDearerPremiumAfterFiveYearsIsKnownFromTheStart)
{
    Load("BasicPremium", {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount",
                          "95\t30\t20\t20\t0\t1900-01-01\t0\t999999999\t20", "95\t30\t20\t20\t6\t1900-01-01\t0\t999999999\t60"});
    const Row p = Begin(95);
    p["Term"] = 20;
    p["PremiumPayiTerm"] = 20;
    p["SumAssured"] = Money(1'00'000);
    p["Mode"] = "Y";
    EXPECT_EQ(p.Date("Premium2DOC"), QDate(2021, 6, 10));
    // The rates differ by 40 for a thousand and the sum is 100 thousands, so the difference is
    // 4'000, less 3 % for paying yearly: 3'880. What both premiums contain alike drops out of it.
    EXPECT_EQ(p.Amount("Premium2") - p.Amount("Premium"), 40 * 100 * 0.97) << "less the rebate for the year";
    // Plan 814 has one rate for the whole term, so neither the later amount nor its date may be
    // left over.
    p["PlanInternalNo"] = 814;
    EXPECT_TRUE(p.Value("Premium2").isNull() && p.Value("Premium2DOC").isNull());
}

// Their one annuity option and mode are filled in by themselves, and a file tells no annuity.
TEST_P(PolicyPlans, ThePensionOfAFileBeginsAnotherDayWithoutItsAnnuity)
{
    for (const int plan : {161, 828, 842}) {
        const Row p = Begin(plan);
        for (const auto& [column, value] :
             Values{{"Term", 10}, {"PremiumPayiTerm", 10}, {"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 12'000}, {"Annuity", 9'000}})
            if (!p.IsSettled(column)) p[column] = value;
        ASSERT_EQ(Save(), "") << plan;
        // Emptied in the table, the policy looks like one that came from a file. Moving its
        // commencement by a day must not make the save demand an annuity that nobody knows.
        db->Run("update PolicyProposal set Annuity = null, AnnuityOptionInternalNo = null, AnnuityMode = null");
        module.FormShowRecord(module.Key());
        module.Set("InsuranceTransaction").Current()["Date"] = QDate(2016, 6, 11);
        EXPECT_EQ(Save(), "") << plan;
    }
}

// Sold by the sum paid at maturity.
TEST_P(PolicyPlans, ATypedSumStaysWhenTheDateIsPutRight)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const int plan : {813, 837}) {
        const Row p = Begin(plan);
        p["MSA"] = 1'00'000;
        // Typed last, this sum is the user's own, and what the module works out afterwards must
        // not replace it.
        p["SumAssured"] = 2'50'000;
        const Row header = p.In("InsuranceTransaction");
        // A day later the client is still 30, so neither the price nor the sum has a reason to
        // change. The new date still sets off the rules that depend on it.
        header["Date"] = header.Date("Date").addDays(1);
        EXPECT_EQ(p.Amount("SumAssured"), 2'50'000) << plan;
    }
}

// The later premium has to depend on the terms as they stand in the end, not on the way there. A
// new policy reaches mode H directly and by way of Y, and both ways must give the same amount. A
// stored policy is then tried with a change from H to Q.
TEST_P(PolicyPlans, TheLaterPremiumIsThatOfTheModeAndSumWhateverWasTypedFirst)
{
    Load("BasicPremium", {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount",
                          "95\t30\t20\t20\t0\t1900-01-01\t0\t999999999\t20", "95\t30\t20\t20\t6\t1900-01-01\t0\t999999999\t60"});
    const auto begin = [&](const char* mode) {
        const Row p = Begin(95);
        p["Term"] = 20;
        p["PremiumPayiTerm"] = 20;
        p["SumAssured"] = Money(1'00'000);
        p["Mode"] = mode;
        return p;
    };
    Row p = begin("H");
    const Money first = p.Amount("Premium"), later = p.Amount("Premium2");
    p = begin("Y");
    p["Premium"] = first;    // from the paper, before the mode is put right
    p["Mode"] = "H";
    EXPECT_EQ(p.Amount("Premium"), first);
    EXPECT_EQ(p.Amount("Premium2"), later) << "new";

    p = begin("H");
    p["AgencyInternalNo"] = agency;
    ASSERT_EQ(Save(), "");
    module.FormShowRecord(module.Key());
    p = module.Set().Current();
    // The premium is typed before the mode, as in the first half, so the mode finds an amount that
    // came from the paper.
    p["Premium"] = first / 2;
    p["Mode"] = "Q";
    // A quarterly premium is about half of a half-yearly one. The factor 0.6 leaves room for
    // rebates and rounding, yet an amount that had stayed half-yearly would fail.
    EXPECT_LT(p.Amount("Premium2"), later * 0.6) << "stored";
}

// The dearer premium isn't on the screen. It is that of the right age, unless the tariff lacks that or a conversion has set it.
TEST_P(PolicyPlans, TheLaterPremiumGoesWithTheCommencementOfAPaidPolicy)
{
    const Row p = BeginWithALaterPremium();
    const Money first = p.Amount("Premium"), later = p.Amount("Premium2");
    ASSERT_EQ(Save(), "");
    // A deposit makes this a paid policy. It has the key 900 of its transaction, which is written
    // before it.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PDP"}, {"No", "1"}});
    Put(*db, "PremiumDeposit", {{"PremiumDepositInternalNo", 900}, {"PolicyPropInternalNo", module.Key()}, {"NoOfInstallment", 1}});
    // Shows the stored policy, moves its commencement and saves. On any day tried here the change
    // has to fall five years after the new date, and the first premium, already paid, has to stay.
    // The later premium is handed back, since that is what differs from case to case.
    const auto begins = [&](QDate day) {
        module.FormShowRecord(module.Key());
        module.Set("InsuranceTransaction").Current()["Date"] = day;
        EXPECT_EQ(Save(), "");
        EXPECT_EQ(db->Date("select Premium2DOC from PolicyProposal"), day.addYears(5));
        EXPECT_EQ(db->Amount("select Premium from PolicyProposal"), first);
        return db->Amount("select Premium2 from PolicyProposal");
    };
    // On 25/09/2016 the client is still 30 and the amount stays. On 10/06/2015 he is 29, so rate
    // 58 takes the place of 60. On 10/06/2012 he is 26, for whom the tariff has nothing, and the
    // last known amount is kept rather than emptied.
    EXPECT_EQ(begins({2016, 9, 25}), later);
    const Money atTheAgeBefore = begins({2015, 6, 10});
    EXPECT_LT(atTheAgeBefore, later);
    EXPECT_EQ(begins({2012, 6, 10}), atTheAgeBefore) << "there is no rate";
    // An amount that was never known isn't invented when the date changes, even at an age that has
    // a rate.
    db->Run("update PolicyProposal set Premium2 = null");
    EXPECT_EQ(begins({2015, 6, 10}), Money()) << "a file tells only the premium of its day";
    db->Run("update PolicyProposal set Premium2 = :before", {{"before", QVariant::fromValue(atTheAgeBefore)}});
    // At this date the age of 30 would bring back the dearer amount. The conversion has to prevent
    // that.
    Put(*db, "Conversion", {{"ConversionInternalNo", 900}, {"PolicyPropInternalNo", module.Key()}, {"SumAssured", 50'000}});
    EXPECT_EQ(begins({2016, 9, 25}), atTheAgeBefore) << "converted";
}

// A typed premium belongs to the years that are still unpaid. If the policy is paid beyond the
// change, it is the later premium, and the dues carry nothing else. If it is paid only to a day
// before the change, the typed amount holds until then and the tariff's later one afterwards.
TEST_P(PolicyPlans, APremiumThatHasChangedIsThatOfThePaper)
{
    // Types the values, saves, and gives the different amounts among the dues, lowest first and
    // joined by blanks. The record is then shown again, so each call starts from a stored policy.
    const auto asked = [&](const Values& typed) {
        for (const auto& [column, value] : typed) module.Set().Current()[column] = value;
        EXPECT_EQ(Save(), "");
        const QString dues = RowsOf(*db, "select distinct PremiumAmount from PremiumDue order by 1").join(' ');
        module.FormShowRecord(module.Key());
        return dues;
    };
    // With a commencement in 2016 the premium changes in June 2021. The first day lies two years
    // before that, the second one a year after it.
    const QDate before(2019, 6, 10), since(2022, 6, 10);
    const QString later = BeginWithALaterPremium().Amount("Premium2").ToText();
    EXPECT_EQ(asked({{"Premium", 7'000}, {"LastUnPaidPremium", since}}), "7000");
    EXPECT_EQ(asked({{"AccidentAmount", 50'000}}), "7000") << "another field";
    EXPECT_EQ(asked({{"Premium", 7'100}}), "7100") << "put right";
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2016, 6, 11);
    EXPECT_EQ(asked({}), "7100") << "another commencement";
    // Unpaid since 2019, the policy has dues on both sides of the change, hence two amounts.
    EXPECT_EQ(asked({{"Premium", 2'500}, {"AccidentAmount", 1'00'000}, {"LastUnPaidPremium", before}}), "2500 " + later)
        << "entered before the change";
    // The day moves past the change, so the dues at 2'500 go and those at the later premium
    // remain.
    EXPECT_EQ(asked({{"LastUnPaidPremium", since}}), later) << "paid since";
}

// It isn't on the screen. Since the policy was entered, the premiums of the first years were paid. Accident cover costs 100 of it.
TEST_P(PolicyPlans, TheLaterPremiumOutlastsWhatIsPutRightInAPaidPolicy)
{
    const Row p = BeginWithALaterPremium();
    const Money later = p.Amount("Premium2");
    p["Premium"] = 2'500;
    ASSERT_EQ(Save(), "");
    // Paying on changes no term of the policy, so the 7'000 of the file stays. Taking away the
    // accident cover does change the price: the amount is worked out anew from the tariff, less
    // the 100 that the cover cost.
    for (const auto& [column, value, expected] :
         {std::tuple("LastUnPaidPremium", QVariant(QDate(2023, 6, 10)), Money(7'000)), {"AccidentAmount", 0, later - 100}}) {
        // Written again in each round, because the round before may have replaced the amount.
        db->Run("update PolicyProposal set Premium2 = 7000, LastUnPaidPremium = :day", {{"day", QDate(2022, 6, 10)}});    // from a file
        module.FormShowRecord(QVariant(module.Key()));
        module.Set().Current()[column] = value;
        EXPECT_EQ(Save(), "");
        EXPECT_EQ(db->Amount("select Premium2 from PolicyProposal"), expected) << column;
    }
}

// A corrected birth date has to reach the policies already stored for that person. The first
// premium stands on the paper and stays, while the later one, which the form doesn't show, moves
// to the rate of the right age.
TEST_P(PolicyPlans, TheLaterPremiumGoesWithTheBirthDateOfAStoredPolicy)
{
    const Row p = BeginWithALaterPremium();
    const Money first = p.Amount("Premium"), later = p.Amount("Premium2");
    const QVariant holder = p.Value("HolderInternalNo");
    ASSERT_EQ(Save(), "");
    const auto laterWhenBorn = [&](int years) {
        // The member is changed through a record set and not by plain SQL, so that what depends on
        // a member is brought up to date within the same transaction. No policy form takes part.
        RecordSet member(*db, "select * from Member where MemberInternalNo = :key", "Member");
        member.Open({{"key", holder}});
        member.At(0)["BirthDate"] = member.At(0).Date("BirthDate").addYears(years);
        db->ApplyUpdatesInTransaction({&member});
        EXPECT_EQ(db->Amount("select Premium from PolicyProposal"), first) << "it stands on the paper";
        return db->Amount("select Premium2 from PolicyProposal");
    };
    // A year younger, the client was 29 at the commencement: the later rate is 58 instead of 60,
    // still well above the 20 of the first years. The change back must restore the first amount
    // exactly.
    const Money younger = laterWhenBorn(1);
    EXPECT_LT(younger, later);
    EXPECT_GT(younger, first);
    EXPECT_EQ(laterWhenBorn(-1), later);
    // This isn't the amount that the tariff gives for the stored terms, so a new birth date must
    // leave it alone.
    db->Run("update PolicyProposal set Premium2 = 7000");
    EXPECT_EQ(laterWhenBorn(1), Money(7'000)) << "from a file";
}

// The list of plans depends on the commencement and on the number of lives, and both are changed
// here on one unsaved policy. Plan 826 is still offered for 29/11/2015 and no longer for the day
// after, so the two dates stand on either side of the limit.
TEST_P(PolicyPlans, OffersWhatWasSoldForSoManyLives)
{
    module.FormRefresh();
    const Row p = module.Set().Current();
    // Plan 826 was withdrawn on 29 November 2014, and plan 89 covers two lives.
    for (const auto& [plan, doc, isJoint, isOffered] : {std::tuple(826, QDate(2014, 6, 1), false, true),
                                                        {826, {2015, 11, 29}, false, true},
                                                        {826, {2015, 11, 30}, false, false},
                                                        {826, {2014, 6, 1}, true, false},
                                                        {89, {2005, 6, 1}, true, true},
                                                        {89, {2005, 6, 1}, false, false}}) {
        p.In("InsuranceTransaction")["Date"] = doc;
        p["JointHolderInternalNo"] = isJoint ? QVariant(wife) : QVariant();
        const Codes& offered = *module.Offered(p, "PlanInternalNo");
        // The count is compared with a bool, so an offered plan has to be in the list exactly
        // once.
        EXPECT_EQ(std::ranges::count(offered, QVariant(plan), &Codes::value_type::second), isOffered) << plan << qPrintable(doc.toString());
    }
}

// The rates exist but start in 2020, while the policy begins in 2016. The message has to come as
// soon as the plan is typed, before any term or sum, and has to name the day for which rates are
// missing.
TEST_P(PolicyPlans, TellsThatTheRatesBeginLater)
{
    db->Run("update BasicPremium set StartDate = :later", {{"later", QDate(2020, 1, 1)}});
    plans::ForgetTariff();
    Begin(814);
    EXPECT_EQ(answers.said, QStringList("The tariff has no rates of plan 814 for policies that begin on 10/06/2016"));
}

// Goes from the mildest answer to the strictest: a remark while typing, a reason why a plan isn't
// in the list, a refusal of the entry itself, and a question at the save. Each has to name the
// field that can put the matter right.
TEST_P(PolicyPlans, TellsWhatDoesNotFit)
{
    AddMember(13, "Old Patil", {1940, 1, 1});
    module.FormRefresh();
    Row p = module.Set().Current();
    p.In("InsuranceTransaction")["Date"] = Today();
    p["HolderInternalNo"] = 13;
    p["PlanInternalNo"] = 814;
    // Born on 01/01/1940, he is six days short of 87 on 26/12/2026. The message counts the nearest
    // birthday, not the last one.
    EXPECT_EQ(answers.said, QStringList("Plan 814 is not applicable for members of age 87"));

    EXPECT_EQ(WhyPlanIsNotOffered(p, "89"), "Plan 89 covers two lives. Please enter the Joint Live first");
    EXPECT_EQ(WhyPlanIsNotOffered(p, "826"), "Plan 826 was withdrawn on 29/11/2014. Please check the Comm. Date");
    // A number that belongs to no plan gets an empty text, as there is no reason to give.
    EXPECT_EQ(WhyPlanIsNotOffered(p, "999"), "");
    p["JointHolderInternalNo"] = wife;
    EXPECT_EQ(WhyPlanIsNotOffered(p, "820"), "Plan 820 covers one life. Please clear the Joint Live first");
    // These two are refused at the assignment, not at the save.
    EXPECT_EQ(RefusalOf([&] { p["HolderInternalNo"] = wife; }), "Joint Live must be another person than the Life Assured");
    EXPECT_EQ(RefusalOf([&] { p["Term"] = 3'00'000; }), "Term must be between 0 and 120 years");

    // A term that the plan hasn't is worth one warning.
    Enter(module, "958999001", {2016, 12, 26});
    p = module.Set().Current();
    // The rates are for 15 and 20 years. With 21 the tariff has no price, so the premium has to be
    // typed for the save to pass.
    p["Term"] = 21;
    p["Premium"] = Money(9'000);
    answers.said.clear();
    EXPECT_EQ(Save(), "");
    ASSERT_EQ(answers.said.size(), 1);
    EXPECT_TRUE(answers.said[0].contains("Term not offered"));
    module.FormShowRecord(module.Key());
    // The unusual term is stored by now. A save that changes something else must not warn again,
    // and as the messages weren't cleared, the count has to stay at 1.
    module.Set().Current()["Nominee"] = "Sunita Patil";
    EXPECT_EQ(Save(), "");
    EXPECT_EQ(answers.said.size(), 1);
    // Five days after the commencement of 26/12/2016. The form is saved again without any entry,
    // so the check has to read the birth date anew and not rely on what was shown.
    db->Run("update Member set BirthDate = :born where MemberInternalNo = 11", {{"born", QDate(2017, 1, 1)}});
    EXPECT_EQ(Save(), "");
    EXPECT_TRUE(answers.said.last().contains("Born after the Comm. Date"));
}

// Five fields are filled in for plan 818, and none of them may outlive the change to 814. What
// stayed behind would be saved with a plan to which it doesn't belong.
TEST_P(PolicyPlans, AnotherPlanLeavesNothingOfTheOneBefore)
{
    const Row p = Begin(818);
    p["CashOption"] = true;
    p["AnnuityOptionInternalNo"] = module.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
    p["AnnuityMode"] = "Y";
    p["Annuity"] = Money(9'000);
    p["SurvivalBenefitOption"] = Money(2);
    p["PlanInternalNo"] = 814;
    for (const char* column : {"CashOption", "AnnuityOptionInternalNo", "AnnuityMode", "Annuity", "SurvivalBenefitOption"})
        EXPECT_FALSE(p.Has(column)) << column;
}

// As a sum, an option or a premium of the right plan it would be wrong, and look as if somebody had typed it.
TEST_P(PolicyPlans, WhatOnlyAWrongPlanHasFilledInGoesWithIt)
{
    sample::LoadTariffOfEveryPlan(*db);
    // With rates, plan 186 might fill in a later premium of its own, and the last case couldn't
    // tell it from what plan 95 had left.
    db->Run("delete from BasicPremium where PlanInternalNo = 186");
    plans::ForgetTariff();
    // In each case one figure is typed under the wrong plan and the module fills in another: a sum
    // from the premium, the one annuity option of plan 161, or the dearer premium of plan 95. The
    // right plan has to drop it.
    const struct {
        int wrong;
        const char* typed;
        int amount, right;
        const char* filledIn;
    } cases[] = {{818, "Premium", 14'300, 814, "SumAssured"},
                 {161, "SumAssured", 5'00'000, 189, "AnnuityOptionInternalNo"},
                 {95, "SumAssured", 1'00'000, 186, "Premium2"}};
    for (const auto& [wrong, typed, amount, right, filledIn] : cases) {
        SCOPED_TRACE(filledIn);
        const Row p = Begin(wrong);
        for (const auto& [column, value] : Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"AnnuityMode", "Y"}, {typed, amount}})
            if (!p.IsSettled(column)) p[column] = value;
        // Shows that the wrong plan has really filled the field in. Otherwise the check after the
        // change would pass for nothing.
        ASSERT_TRUE(p.Has(filledIn));
        p["PlanInternalNo"] = right;
        EXPECT_FALSE(p.Has(filledIn));
    }
}

// Each plan has rows of its own for the same options.
TEST_P(PolicyPlans, TheAnnuityOptionStaysTheSameInAnotherPlan)
{
    const auto option = [&](const char* name, int plan) {
        return db->Int("select AnnuityOptionInternalNo from AnnuityOption where Name = :name and PlanInternalNo = :plan",
                       {{"name", name}, {"plan", plan}});
    };
    const char *priceBack = "Annuity for life, purchase price back on death", *allToSpouse = "Annuity for life, then all of it to the spouse";
    // The stored round has to come last, for it leaves the loop by break and its policy stays in
    // the book.
    for (const bool isStored : {false, true}) {
        Row p = Begin(189);
        for (const auto& [column, value] :
             Values{{"SumAssured", 5'00'000}, {"AnnuityOptionInternalNo", option(priceBack, 810)}, {"AnnuityMode", "Y"}, {"Annuity", 35'900}})
            p[column] = value;
        if (isStored) {
            ASSERT_EQ(Save(), "");
            module.FormShowRecord(module.Key());
            p = module.Set().Current();
        }
        p["PlanInternalNo"] = 183;
        // The option is carried over by its name: the key changes to the row that plan 183 has for
        // it.
        EXPECT_EQ(p.Int("AnnuityOptionInternalNo"), option(priceBack, 183));
        if (isStored) {    // Other documents rest on it. The wrong plan can be put right all the same.
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PLN"}, {"No", "1"}});
            Put(*db, "Loan", {{"LoanInternalNo", 900}, {"PolicyPropInternalNo", module.Key()}});
            EXPECT_EQ(Save(), "");
            break;
        }
        p["AnnuityOptionInternalNo"] = option(allToSpouse, 183);
        p["PlanInternalNo"] = 170;
        EXPECT_FALSE(p.Has("AnnuityOptionInternalNo")) << "it has none that pays all to the spouse";
        p["Annuity"] = 35'900;
        answers.said.clear();
        EXPECT_EQ(Save(), "");
        EXPECT_TRUE(answers.said.join('\n').contains("No annuity option"));
        // Both rounds use the number 900000189, so the first policy goes before the second is
        // saved.
        module.FormDelete();
    }
}

// Those that were typed from the insurer's paper stay without a word.
TEST_P(PolicyPlans, TheSaveAsksAboutPremiumAndAnnuityOfAPensionsFormerTerms)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const int plan : {818, 812, 169})
        for (const auto& [column, right, asked] : {std::tuple("Mode", QVariant("H"), "Premium"),
                                                   {"SumAssured", 10'00'000, "Premium Annuity"},
                                                   {"Term", 15, "Premium Annuity"},
                                                   {"AnnuityMode", "M", "Annuity"},
                                                   {"Nominee", "Sunita Patil", ""}})
            for (const bool isOfPaper : {false, true}) {
                SCOPED_TRACE(testing::Message() << plan << ' ' << column << (isOfPaper ? " of the paper" : ""));
                Row p = Begin(plan);
                for (const auto& [term, value] : Values{{"Term", 19}, {"PremiumPayiTerm", 19}, {"Mode", "Y"}, {"SumAssured", 5'00'000}})
                    p[term] = value;
                p["AnnuityOptionInternalNo"] = module.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
                p["AnnuityMode"] = "Y";
                // Fifty more than the tariff gives marks a figure as typed. The save compares with
                // the tariff, so such a figure must raise no doubt, even after the terms have
                // changed.
                if (isOfPaper)
                    for (const char* figure : {"Premium", "Annuity"}) p[figure] = p.Amount(figure) + 50;
                ASSERT_EQ(Save(), "");
                module.FormShowRecord(module.Key());
                p = module.Set().Current();
                p[column] = right;
                // Where the new term has emptied the paying term, it is typed again, so that the
                // save isn't refused for another reason than the one tested.
                if (!p.Has("PremiumPayiTerm")) p["PremiumPayiTerm"] = 15;
                answers.said.clear();
                EXPECT_EQ(Save(), "");
                QStringList told;
                // Looked for in the order used in the table above, so the joined words can be
                // compared as one text.
                for (const char* figure : {"Premium", "Annuity"})
                    if (answers.said.join('\n').contains(QString(figure) + " may be wrong")) told << figure;
                EXPECT_EQ(told.join(' '), isOfPaper ? "" : asked);
                module.FormDelete();
            }
}

// The question of the pensions, asked of plan 814, whose price depends on more than its own
// fields. Mode, sum, plan, commencement, life and rider each make the premium doubtful if it came
// from the tariff. One that was typed stays without a question.
TEST_P(PolicyPlans, TheSaveAsksAboutThePremiumOfFormerTermsWhateverWasPutRight)
{
    sample::LoadTariffOfEveryPlan(*db);
    AddMember(13, "Anil Patil", {1971, 6, 10});
    const auto putRight = [this](const char* column, const QVariant& value) {
        // Column and value are copied into the function, because it is called long after putRight
        // has returned. The date belongs to the transaction's set, the other columns to the
        // policy's row.
        return [=, this](Row p) { (QString(column) == "Date" ? module.Set("InsuranceTransaction").Current() : p)[column] = value; };
    };
    // The empty label marks the change on which no price depends. The check reads its first
    // character, which is then zero and so false.
    const std::pair<const char*, std::function<void(Row)>> cases[] = {
        {"mode", putRight("Mode", "H")},
        {"sum", putRight("SumAssured", 3'00'000)},
        {"plan", putRight("PlanInternalNo", 815)},
        {"commencement", putRight("Date", QDate(2014, 6, 10))},
        {"life assured", putRight("HolderInternalNo", 13)},
        {"rider", [this](Row) { module.Set("PolicyProposalRider").Remove(module.Set("PolicyProposalRider").At(0)); }},
        {"", putRight("Nominee", "Sunita Patil")},
    };
    for (const auto& [what, change] : cases)
        for (const bool isOfPaper : {false, true}) {
            SCOPED_TRACE(testing::Message() << what << (isOfPaper ? ", of the paper" : ""));
            const Row p = Begin(814);
            for (const auto& [term, value] : Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"SumAssured", 5'00'000}}) p[term] = value;
            // The rider is part of the premium in all cases, so that removing it in one of them
            // leaves the stored premium too high.
            AddRider(p, plans::termRider);
            if (isOfPaper) p["Premium"] = p.Amount("Premium") + 50;
            ASSERT_EQ(Save(), "");
            module.FormShowRecord(module.Key());
            answers.said.clear();
            change(module.Set().Current());
            EXPECT_EQ(Save(), "");
            EXPECT_EQ(answers.said.join('\n').contains("Premium may be wrong"), *what && !isOfPaper);
            module.FormDelete();
        }
}

// For plan 818 the premium can be worked out from the sum, and the sum from the premium. The first
// policy gives a premium together with the price of its cover. Typed into a second one with the
// same cover, that premium has to lead back to the sum of 5'00'000.
TEST_P(PolicyPlans, TheAccidentCoverOfAPensionBuysNoPrice)
{
    sample::LoadTariffOfEveryPlan(*db);
    const auto begin = [&] {
        const Row p = Begin(818);
        p["Term"] = 20;
        p["Mode"] = "M";
        p["AnnuityOptionInternalNo"] = module.Offered(p, "AnnuityOptionInternalNo")->at(0).second;
        p["AnnuityMode"] = "Y";
        return p;
    };
    const Row known = begin();
    known["SumAssured"] = 5'00'000;
    // Copied out now, since the next begin puts a new policy into the module.
    const Money premium = known.Amount("Premium"), cover = known.Amount("AccidentAmount");
    ASSERT_GT(cover, 0);
    const Row p = begin();
    p["Premium"] = premium;
    // The mode is changed there and back. On the way the module must not fill in a cover by
    // itself, as the premium was typed and would then have to pay for it.
    p["Mode"] = "Y";
    EXPECT_EQ(p.Amount("AccidentAmount"), 0) << "nobody has asked for it";
    p["Mode"] = "M";
    p["AccidentAmount"] = cover;
    EXPECT_EQ(p.Amount("SumAssured"), 5'00'000);
}

// It was chosen in a window, for a plan that was typed by mistake.
TEST_P(PolicyPlans, AnOptionGoesWithTheWrongPlan)
{
    const Row p = Begin(814);
    p["SumAssured"] = Money(1'00'000);
    p["PlanInternalNo"] = 834;
    ChooseOption(p);
    // Another entry lies between the choice and the correction, so the option has to go because of
    // the plan and not because it was the last thing done.
    p["HolderInternalNo"] = wife;
    p["PlanInternalNo"] = 814;
    EXPECT_FALSE(p.Has("SurvivalBenefitOption"));
}

// Plan 181 fills in a cover as high as the sum. When the sum is emptied the cover has to fall to 0
// with it, in a new policy as in a stored one. A cover typed after that is refused at the save,
// because its limit follows the sum.
TEST_P(PolicyPlans, AccidentCoverGoesWithTheSum)
{
    for (const bool isStored : {false, true}) {
        Row p = Begin(181);
        for (const auto& [column, value] : Values{{"Term", 20}, {"SumAssured", 1'00'000}, {"Premium", 20'000}}) p[column] = value;
        ASSERT_EQ(p.Amount("AccidentAmount"), 1'00'000);
        if (isStored) {
            // The plan keeps units, so the policy needs a fund before it can be stored. The
            // unsaved round does without.
            p["FundInternalNo"] = db->Int("select min(FundInternalNo) from PlanNAVReturn where PlanInternalNo = 181");
            ASSERT_EQ(Save(), "");
            module.FormShowRecord(module.Key());
            p = module.Set().Current();
        }
        p["SumAssured"] = Money();
        EXPECT_EQ(p.Amount("AccidentAmount"), 0);
        p["AccidentAmount"] = Money(50'000);
        EXPECT_TRUE(Save().startsWith("With this sum assured the plan covers accidents for 0 at most"));
    }
}

// A single premium would become a yearly one, and others would fall due.
TEST_P(PolicyPlans, ATypedPayingTermComesBackWithTheRightPlan)
{
    sample::LoadTariffOfEveryPlan(*db);
    const Row p = Begin(43);
    // The paying term of 1 is typed under the wrong plan. Once the right plan has its term it has
    // to be there again, and the mode has to be P to match. The check joins both fields, hence
    // "1P".
    p["PremiumPayiTerm"] = 1;
    p["PlanInternalNo"] = 164;
    p["Term"] = 12;
    EXPECT_EQ(p.Text("PremiumPayiTerm") + p.Text("Mode"), "1P");
}

// The most that a life may have of a rider counts its other policies only.
TEST_P(PolicyPlans, AStoredRiderStaysWhenTheModeIsCorrected)
{
    // On 10/06/2017 the client is 31, so one row at that age is enough to price the rider.
    Load("RiderPremium", {"RiderInternalNo\tPlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tApplicableFrom\tApplicableTo",
                          "11\t814\t31\t20\t20\t3\t3\t1900-01-01\t9999-12-31"});
    Enter(module, "958999001", {2017, 6, 10});
    module.Set().Current()["SumAssured"] = Money(25'00'000);
    AddRider(module.Set().Current(), 11);
    module.Set("PolicyProposalRider").At(0)["SumAssured"] = Money(15'00'000);
    ASSERT_EQ(Save(), "");
    module.FormShowRecord(QVariant(module.Key()));
    // The new mode makes the module look at the rider again. If the stored rider counted against
    // its own limit, its 15'00'000 would be reckoned twice and the sum could be cut.
    module.Set().Current()["Mode"] = "H";
    EXPECT_EQ(module.Set("PolicyProposalRider").At(0).Amount("SumAssured"), Money(15'00'000));
}

// One that ends before its policy was chosen so.
TEST_P(PolicyPlans, AStoredRiderLastsAsLongAsItsPolicyWhenTheTermIsPutRight)
{
    // A rider of 20 years lasts as long as its policy, so it follows the policy to 15. One of 12
    // years was meant to be shorter and stays. The premium of 600 was typed and holds in both
    // cases.
    for (const auto& [years, expected] : {std::pair(20, "15 15 600"), {12, "12 12 600"}}) {
        Enter(module, "9589990" + QString::number(years), {2017, 6, 10});
        AddRider(module.Set().Current(), plans::newTermRider);
        for (const auto& [column, value] : Values{{"Term", years}, {"PremiumPayingTerm", years}, {"Premium", 600}})
            module.Set("PolicyProposalRider").At(0)[column] = value;
        ASSERT_EQ(Save(), "");
        module.FormShowRecord(QVariant(module.Key()));
        // The term is typed twice, and 25 is the slip. It must leave no trace in the rider once 15
        // is there.
        for (const int term : {25, 15}) module.Set().Current()["Term"] = term;
        const Row rider = module.Set("PolicyProposalRider").At(0);
        EXPECT_EQ(rider.Text("Term") + ' ' + rider.Text("PremiumPayingTerm") + ' ' + rider.Amount("Premium").ToText(), expected);
    }
}

// Before 2003 the term rider was sold up to the age of 60.
TEST_P(PolicyPlans, AStoredRiderEndsAtTheSameAgeWhenCommDateOrLifeOrBirthDateIsPutRight)
{
    AddMember(13, "Anil Patil", {1957, 6, 10});
    AddMember(14, "Sunil Patil", {1956, 6, 10});
    const auto dateIsRight = [&] { module.Set("InsuranceTransaction").Current()["Date"] = QDate(2001, 6, 10); };
    const auto lifeIsRight = [&] { module.Set().Current()["HolderInternalNo"] = 14; };
    // The member has a form and a save of its own. The policy is shown again afterwards, as the
    // one still in the module was read before the change.
    const auto birthDateIsRight = [&] {
        EntityModule member(*db, Member());
        member.FormShowRecord(13);
        member.Set().Current()["BirthDate"] = QDate(1955, 6, 10);
        member.FormSave();
        module.FormShowRecord(QVariant(module.Key()));
    };
    // Begun on 10/06/2002 at the age of 45, a rider of 15 years ends at 60. A year earlier he was
    // 44, which leaves 16 years. The other life is 46, which leaves 14, and the corrected birth
    // date makes him 47, which leaves 13. Riders of 10, 11 and 12 years end before that age, so
    // they were chosen shorter and stay.
    const struct {
        int years;
        std::function<void()> putRight;
        const char* expected;
    } cases[]{{15, dateIsRight, "16 16"}, {10, dateIsRight, "10 10"},      {15, lifeIsRight, "14 14"},
              {11, lifeIsRight, "11 11"}, {15, birthDateIsRight, "13 13"}, {12, birthDateIsRight, "12 12"}};
    for (int number = 958'999'000; const auto& [years, putRight, expected] : cases) {
        // The last two cases change the birth date, so each round sets it back first. The policies
        // remain in the book, which is why each gets a number of its own.
        db->Run("update Member set BirthDate = '1957-06-10' where MemberInternalNo = 13");
        const Row p = Begin(14);
        // Begin has set a day in 2016. The rider of this test needs one before 2003, and it has to
        // be there before the life assured is typed.
        module.Set("InsuranceTransaction").Current()["Date"] = QDate(2002, 6, 10);
        for (const auto& [column, value] : Values{{"PolicyNo", QString::number(++number)},
                                                  {"HolderInternalNo", 13},
                                                  {"Term", 20},
                                                  {"PremiumPayiTerm", 20},
                                                  {"SumAssured", 2'00'000},
                                                  {"Mode", "Y"},
                                                  {"Premium", 12'000}})
            p[column] = value;
        AddRider(p, plans::termRider);
        for (const auto& [column, value] : Values{{"HolderInternalNo", 13}, {"Term", years}, {"PremiumPayingTerm", years}, {"Premium", 600}})
            module.Set("PolicyProposalRider").At(0)[column] = value;
        ASSERT_EQ(Save(), "");
        module.FormShowRecord(QVariant(module.Key()));
        putRight();
        const Row rider = module.Set("PolicyProposalRider").At(0);
        EXPECT_EQ(rider.Text("Term") + ' ' + rider.Text("PremiumPayingTerm"), expected);
    }
}

// The tariff doesn't have its rate, so its premium was typed from the paper.
TEST_P(PolicyPlans, AStoredRiderCostsAsMuchAYearInAnotherMode)
{
    // Without rates the module can't price the rider anew. The 600 of a year is all it has to go
    // by.
    db->Run("delete from RiderPremium");
    plans::ForgetTariff();
    const Row entered = Begin(48);
    for (const auto& [column, value] : Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"SumAssured", 2'00'000}, {"Premium", 12'000}})
        entered[column] = value;
    AddRider(entered, plans::newTermRider);
    module.Set("PolicyProposalRider").At(0)["Premium"] = Money(600);
    ASSERT_EQ(Save(), "");
    // 600 a year makes 300 for a half-year and 50 for a month, and in mode P nothing is left to
    // pay. Each round shows the stored policy again, so it starts from 600 and not from the result
    // of the round before.
    for (const auto& [mode, premium] : {std::pair{"H", 300}, {"M", 50}, {"P", 0}}) {
        module.FormShowRecord(QVariant(module.Key()));
        module.Set().Current()["Mode"] = mode;
        EXPECT_EQ(module.Set("PolicyProposalRider").At(0).Amount("Premium"), Money(premium)) << mode;
    }
}

// One new policy goes through three changes. The mode divides the premium of the rider, a larger
// sum must not bring back an accident cover that a rider already gives, and another life assured
// takes the riders along as far as the plan offers them to that person.
TEST_P(PolicyPlans, RidersFollowTheModeAndTheLifeAssured)
{
    Load("RiderPremium", {"RiderInternalNo\tPlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tApplicableFrom\tApplicableTo",
                          "11\t814\t31\t20\t20\t3\t3\t1900-01-01\t9999-12-31"});
    Enter(module, "958999001", {2017, 6, 10});
    const Row p = module.Set().Current();
    RecordSet& riders = p.Lines("PolicyProposalRider");
    AddRider(p, 11);
    p["Mode"] = "Q";
    // 3 for each of 200 thousands is 600 a year, and a quarter of that is 150.
    EXPECT_EQ(riders.At(0).Amount("Premium"), Money(150));    // 3 for a thousand, four times a year

    p["AccidentAmount"] = Money();
    AddRider(p, 6);
    p["SumAssured"] = Money(3'00'000);
    EXPECT_EQ(p.Amount("AccidentAmount"), Money()) << "the rider covers accidents";

    p["HolderInternalNo"] = wife;
    ASSERT_EQ(riders.Count(), 1) << "the plan doesn't offer the other one";
    EXPECT_EQ(riders.At(0).Int("HolderInternalNo"), wife);
    // The rider that was dropped for the other person has to come back with the first one, so the
    // module may not lose it at the change.
    p["HolderInternalNo"] = client;
    EXPECT_EQ(riders.Count(), 2) << "she was chosen by mistake";
}

// By the date typed first, the life assured is a minor, who has no accident cover.
TEST_P(PolicyPlans, AccidentCoverFollowsTheDate)
{
    const Row p = Begin(117, wife);
    // Types a commencement and gives the cover that results. The wife, born on 01/02/1988, is 15
    // on the day in 2003 and 28 on the day in 2016, when the cover equals the sum of 90'000.
    const auto coverOn = [&](QDate day) {
        p.In("InsuranceTransaction")["Date"] = day;
        return p.Amount("AccidentAmount");
    };
    p["Term"] = p["PremiumPayiTerm"] = 20;
    p["Mode"] = "Y";
    p["SumAssured"] = Money(90'000);
    EXPECT_EQ(coverOn({2003, 6, 10}), 0);
    EXPECT_EQ(coverOn({2016, 6, 10}), 90'000);
    // Less than the sum, so it is a wish. The module has to keep it through dates at which no
    // cover is possible, and not fall back to 90'000 later.
    p["AccidentAmount"] = Money(30'000);
    EXPECT_EQ(coverOn({2017, 6, 10}), 30'000) << "the client wanted less";
    EXPECT_EQ(coverOn({2003, 6, 10}), 0);
    EXPECT_EQ(coverOn({2017, 6, 10}), 30'000) << "and still does";
    coverOn({});
    EXPECT_EQ(coverOn({2018, 6, 10}), 30'000) << "the date was only emptied to type another one";
    coverOn({});
    // Another field is typed while there is no date. That must not make the module forget the
    // 30'000 either.
    p["Nominee"] = "Asha Rao";
    EXPECT_EQ(coverOn({2017, 6, 10}), 30'000);
}

// A rider shrinks with its policy and grows back with it, but never beyond what was chosen. What
// the tariff gave for one term must not remain at another, while a premium or a term that was
// typed outlasts the changes.
TEST_P(PolicyPlans, ARiderHasNothingOfTermsThatWereCorrected)
{
    Load("RiderPremium", {"RiderInternalNo\tPlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tApplicableFrom\tApplicableTo",
                          "11\t814\t31\t20\t20\t3\t3\t1900-01-01\t9999-12-31"});
    Enter(module, "958999001", {2017, 6, 10});
    const Row p = module.Set().Current();
    AddRider(p, 11);
    const Row rider = p.Lines("PolicyProposalRider").At(0);
    // Types a new length for the policy and reads the rider as term, paying term, sum and premium.
    // The assignment runs from right to left, so the paying term is typed before the term.
    const auto with = [&](int term) {
        p["Term"] = p["PremiumPayiTerm"] = term;
        return QString("%1/%2 %3 %4")
            .arg(rider.Int("Term"))
            .arg(rider.Int("PremiumPayingTerm"))
            .arg(rider.Amount("SumAssured").ToText(), rider.Amount("Premium").ToText());
    };
    // 200 thousands at 3 make 600, and 2 % less is 588.
    EXPECT_EQ(with(20), "20/20 200000 588");    // 3 for a thousand, less 2 % for the year
    EXPECT_EQ(with(16), "16/16 200000 0") << "the tariff has no rate for it";
    EXPECT_EQ(with(3), "3/3 200000 0") << "the plan refuses it, but none outlasts its policy";
    EXPECT_EQ(with(16), "16/16 200000 0");
    rider["Premium"] = Money(500);    // from the paper
    EXPECT_EQ(with(15), "15/15 200000 500");
    // From here on 12 years and 1'00'000 are the choice. The smaller policy cuts the rider to 10
    // years and 50'000. When the policy grows to 20 years and 2'00'000, the rider returns to its
    // own figures and not to those of the policy.
    rider["Term"] = rider["PremiumPayingTerm"] = 12;
    rider["SumAssured"] = Money(1'00'000);
    p["SumAssured"] = Money(50'000);
    EXPECT_EQ(with(10), "10/10 50000 500");
    p["SumAssured"] = Money(2'00'000);
    EXPECT_EQ(with(20), "12/12 100000 500") << "less was wanted";
}

// A rider that breaks a rule of the plan is remarked upon, but the policy is still stored, as the
// empty result of Save shows. For a stored policy the remark comes only if the change at hand has
// to do with it.
TEST_P(PolicyPlans, TheSaveTellsWhatThePlanHasAgainstARider)
{
    int policies = 0;
    const auto objections = [&](int riderSum) {
        // Each call enters a further policy under the next number. The premium of the rider is
        // typed, so that a missing rate adds no message to those compared.
        Enter(module, QString::number(++policies), {2016, 6, 10});
        const Row p = module.Set().Current();
        AddRider(p, 11);
        const Row rider = p.Lines("PolicyProposalRider").At(0);
        rider["SumAssured"] = Money(riderSum);
        rider["Premium"] = Money(250);
        answers.said.clear();
        EXPECT_EQ(Save(), "");
        return answers.said.join('\n');
    };
    EXPECT_EQ(objections(10'000), "Term Rider too low");
    EXPECT_EQ(objections(2'00'000), "");
    // The sum of a stored policy is put right, and its rider covers more than that.
    for (const auto& [column, typed, count] : {std::tuple("Nominee", QVariant("Sunita Patil"), 0), {"SumAssured", QVariant(1'00'000), 1}}) {
        // The last policy stored has a rider of 2'00'000 on a sum of the same size. Another
        // nominee raises nothing. A sum of 1'00'000 leaves the rider larger than its policy, which
        // is worth one message.
        module.FormShowRecord(QVariant(module.Key()));
        module.Set().Current().Set(column, typed);
        EXPECT_EQ(Save(), "");
        EXPECT_EQ(answers.said.size(), count) << qPrintable(answers.said.join('\n'));
    }
}

// A file may bring a policy with both. Whatever else is put right in it raises no question.
TEST_P(PolicyPlans, AccidentsAreCoveredOnceByAmountOrByRider)
{
    Enter(module, "1", {2016, 6, 10});
    AddRider(module.Set().Current(), plans::accidentRider);
    // Types one value, saves, and tells whether the double cover was remarked upon. The record is
    // shown again before returning, so the next call works on what was stored.
    const auto objectionsTo = [&](const char* column, const QVariant& typed) {
        module.Set().Current().Set(column, typed);
        answers.said.clear();
        EXPECT_EQ(Save(), "");
        module.FormShowRecord(QVariant(module.Key()));
        return answers.said.join('\n').contains("Accident benefit entered twice");
    };
    EXPECT_TRUE(objectionsTo("AccidentAmount", 2'00'000));
    // The policy still has both covers at this point, but this entry touches neither. The next one
    // changes the amount and has to raise the question again.
    EXPECT_FALSE(objectionsTo("Nominee", "Sunita Patil"));
    EXPECT_TRUE(objectionsTo("AccidentAmount", 1'00'000));
    EXPECT_FALSE(objectionsTo("AccidentAmount", 0));
}

// A plan with options asks for them, and so for its riders, before the sum assured is typed.
TEST_P(PolicyPlans, AWaiverFollowsThePremiumThatItWaives)
{
    AddMember(13, "Little Patil", {2014, 6, 1});
    // On 10/06/2016 the child is 2 and the client, who proposes, is 30. The row is priced by both
    // ages.
    Load("ChildRiderPremium", {"RiderInternalNo\tPlanInternalNo\tAge\tProposerAge\tDefermentPeriod\tRate\tApplicableFrom\tApplicableTo",
                               "2\t832\t2\t30\t20\t5\t1900-01-01\t9999-12-31"});
    const Row p = Begin(834);
    p["HolderInternalNo"] = 13;
    p["ProposerInternalNo"] = client;
    p["SurvivalBenefitOption"] = Money(4);
    p["Term"] = 23;
    p["PremiumPayiTerm"] = 18;
    AddRider(p, 2);
    const Row waiver = p.Lines("PolicyProposalRider").At(0);
    waiver["HolderInternalNo"] = 13;
    // Emptied, because the sum of a waiver isn't chosen: it has to be the premium that would be
    // waived.
    waiver["SumAssured"] = Money();
    for (const int sum : {1'00'000, 3'00'000}) {
        p["SumAssured"] = Money(sum);
        // The sum gives the bare premium, which becomes the sum of the waiver. That gives the
        // waiver's own premium, and both together are the premium of the policy. A second sum
        // shows that the whole chain runs again. The lower limits rule out zeros, with which the
        // equalities would hold for nothing.
        const Money bare = PlanOf(p)->CalcPremiumWithoutRiders(PolicyInput(p));
        ASSERT_GT(bare, Money(sum / 30));
        EXPECT_EQ(waiver.Amount("SumAssured"), bare);
        EXPECT_GT(waiver.Amount("Premium"), bare / 25);
        EXPECT_EQ(p.Amount("Premium"), bare + waiver.Amount("Premium"));
    }
}

// The sum typed for the policy and the sum in the principal's line are one figure, and typing it
// creates that line. The other members have sums of their own. When another member becomes the
// life assured, the persons change places while the sums stay with the roles.
TEST_P(PolicyPlans, TheSumOfAHealthPolicyIsThePrincipals)
{
    const Row p = Begin(904);
    RecordSet& members = p.Lines("PolicyProposalHolder");
    p["SumAssured"] = Money(2'00'000);
    ASSERT_EQ(members.Count(), 1);
    EXPECT_EQ(members.At(0).Text("Relationship"), "P");
    EXPECT_EQ(members.At(0).Amount("SumAssured"), Money(2'00'000));

    members.Add({{"HolderInternalNo", int(wife)}, {"Relationship", "S"}, {"SumAssured", QVariant::fromValue(Money(1'00'000))}});
    // Reads like "P12 200000": role, member, sum. The texts are sorted, so the order of the lines
    // doesn't matter.
    const auto lives = [&] {
        QStringList all;
        for (const Row& m : members.Rows()) all << m.Text("Relationship") + m.Text("HolderInternalNo") + ' ' + m.Amount("SumAssured").ToText();
        all.sort();
        return all.join(", ");
    };
    const QString entered = lives();
    // The wife becomes P and takes over 200000, and the client moves to S with her 100000.
    // Choosing him again has to undo both.
    p["HolderInternalNo"] = wife;
    EXPECT_EQ(lives(), "P12 200000, S11 100000");
    p["HolderInternalNo"] = client;
    EXPECT_EQ(lives(), entered) << "it was a slip";
    EXPECT_EQ(PolicyInput(p).Members[0].Relationship, "P") << "the others are measured by him";
    // Plan 814 insures no list of members, so the lines have to go with the health plan.
    p["PlanInternalNo"] = 814;
    EXPECT_EQ(members.Count(), 0);
}

// The child was born in 2021, five years after the policy began. For the life assured such a birth
// date is an objection, but a member may join later, so the save has to pass without any message.
TEST_P(PolicyPlans, AChildThatJoinedAHealthPolicyLaterIsNoObjection)
{
    AddMember(13, "Amit Patil", {2021, 9, 5});
    const Row p = Begin(904);
    for (const auto& [column, value] : Values{{"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 5'000}, {"AgencyInternalNo", agency}})
        p[column] = value;
    const Row child = p.Lines("PolicyProposalHolder").Add({{"Relationship", "C"}, {"SumAssured", QVariant::fromValue(Money(1'00'000))}});
    child["HolderInternalNo"] = 13;    // Untouched, the row would go at the save.
    EXPECT_EQ(Save(), "");
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(Db().Int("select HolderInternalNo from PolicyProposalHolder where Relationship = 'C'"), 13);
}

// Follows one policy with units from its first fund to a switch. Choosing a fund creates the first
// line, later lines take the fund over, and the save checks that no more is withdrawn than was
// bought. Once the policy is stored, another fund needs a sale and a purchase, and what a deposit
// bought can no longer be changed here.
TEST_P(PolicyPlans, UnitsAreKeptInTheFundChosen)
{
    Row p = Begin(835);
    p["FundInternalNo"] = module.Offered(p, "FundInternalNo")->back().second;
    p["PlanInternalNo"] = 814;
    EXPECT_EQ(p.Lines("PolicyProposalUnit").Count(), 0) << "it was the wrong plan";

    p = Begin(835);
    p["Term"] = 15;
    p["SumAssured"] = Money(3'00'000);
    EXPECT_EQ(p.Int("PremiumPayiTerm"), 15);
    p["Premium"] = Money(30'000);
    // For this plan the premium is the client's choice, so the tariff has none to suggest.
    EXPECT_TRUE(p.Value("SuggestedPremium").isNull());
    RecordSet& units = p.Lines("PolicyProposalUnit");
    units.Add();    // as the grid does for whoever passes through it
    // The empty line doesn't count as fund details. It also leaves no second line behind when the
    // fund is chosen below.
    EXPECT_EQ(Save(), "For Unit Linked Plans, Fund Details must be entered");

    const QVariant fund = module.Offered(p, "FundInternalNo")->back().second;
    p["FundInternalNo"] = fund;
    ASSERT_EQ(units.Count(), 1);
    // The first line is dated by the commencement and has to follow it both ways.
    for (const QDate begins : {QDate(2016, 6, 11), QDate(2016, 6, 10)}) {
        module.Set("InsuranceTransaction").Current()["Date"] = begins;
        EXPECT_EQ(units.At(0).Date("Date"), begins);
    }
    units.At(0)["Purchase"] = Money(100);
    for (const auto& [column, count] : {std::pair{"Sale", 30}, {"Purchase", 50}}) {
        const Row unit = units.Add();
        unit["Date"] = QDate(2017, 6, 10);
        unit[column] = Money(count);
        EXPECT_EQ(unit.Value("FundInternalNo"), fund);
    }
    EXPECT_EQ(RefusalOf([&] { units.At(1)["Sale"] = Money(-30); }), "Units can't be less than 0");
    // The purchases of 100 and 50 can't cover 180. Unlike the negative count, this shows only when
    // all lines are taken together, so it is left to the save.
    units.At(1)["Sale"] = Money(180);
    EXPECT_EQ(Save(), "More units are withdrawn than the policy holds");
    units.At(1)["Sale"] = Money(30);
    EXPECT_EQ(Save(), "");
    module.FormShowRecord(module.Key());
    QStringList balances;
    for (const Row& unit : units.Rows()) balances << unit.Amount("OpeningBalance").ToText() + '>' + unit.Amount("ClosingBalance").ToText();
    // Each line opens with what the one before left: 100 bought, 30 sold leaves 70, 50 bought
    // makes 120.
    EXPECT_EQ(balances.join(' '), "0>100 100>70 70>120");
    // The later line goes first, so that index 0 still means the first one. What remains is the
    // sale of 30, with nothing to take it from.
    for (const int bought : {2, 0}) units.Remove(units.At(bought));
    EXPECT_EQ(Save(), "More units are withdrawn than the policy holds");
    module.FormShowRecord(module.Key());

    // In a stored policy another fund is a switch, whose units have to be told.
    p = module.Set().Current();
    p["FundInternalNo"] = module.Offered(p, "FundInternalNo")->front().second;
    answers.said.clear();
    answers.yes = false;
    EXPECT_EQ(Save(), "stopped");
    EXPECT_EQ(answers.said.join(' ').count("Units of another fund"), 1);
    answers.yes = true;
    // The policy holds 120 units. All of them leave the former fund and as many come into the new
    // one, which answers the question, so the next save no longer asks it.
    for (const auto& [column, ofFund] : {std::pair("Sale", fund), {"Purchase", p.Value("FundInternalNo")}}) {
        const Row unit = units.Add();
        unit["Date"] = QDate(2018, 6, 10);
        unit["FundInternalNo"] = ofFund;
        unit[column] = Money(120);
    }
    answers.said.clear();
    EXPECT_EQ(Save(), "");
    EXPECT_EQ(answers.said.join(' ').count("Units of another fund"), 0);

    // What a deposit bought is the deposit's.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PDP"}, {"No", "1"}});
    Put(*db, "PremiumDeposit", {{"PremiumDepositInternalNo", 900}, {"PolicyPropInternalNo", module.Key()}});
    // The first purchase now belongs to the deposit. It can't be typed over, and another plan,
    // which would delete the lines, is refused as well. All five lines have to be there
    // afterwards.
    db->Run("update PolicyProposalUnit set PremiumDepositInternalNo = 900 where Purchase = 100");
    module.FormShowRecord(module.Key());
    p = module.Set().Current();
    EXPECT_TRUE(RefusalOf([&] { units.At(0)["Purchase"] = Money(1); }).contains("can be changed by through Premium Deposit only"));
    EXPECT_TRUE(RefusalOf([&] { p["PlanInternalNo"] = 814; }).contains("can be deleted by deleting Premium Deposit entry"));
    EXPECT_EQ(units.Count(), 5);
}

// Premiums paid until then would not count.
TEST_P(PolicyPlans, UnitsOfADayAheadAreAskedAbout)
{
    Row p = Begin(835);
    for (const auto& [column, value] : Values{{"Term", 15}, {"SumAssured", 3'00'000}, {"Premium", 30'000}}) p[column] = value;
    p["FundInternalNo"] = module.Offered(p, "FundInternalNo")->back().second;
    const Row unit = p.Lines("PolicyProposalUnit").At(0);
    unit["Purchase"] = 100;
    // Measured against the fixed day of 26/12/2026, the first date lies ahead and the second
    // doesn't.
    for (const QDate day : {QDate(2046, 6, 10), QDate(2016, 6, 10)}) {
        unit["Date"] = day;
        answers.said.clear();
        answers.yes = false;
        // The result is left aside, since only the question is tested. The answer is no, so the
        // first round doesn't store its policy.
        Save();
        EXPECT_EQ(answers.said.join(' ').contains("The date 10/06/2046 lies ahead"), day.year() == 2046);
    }
}

// In a new policy another plan or fund is a correction, so the typed line moves along and keeps
// its 100 units. In a stored policy another fund is a switch, and units entered before it stay in
// the fund in which they were bought.
TEST_P(PolicyPlans, TypedUnitsStayWhenThePlanOrTheFundIsPutRight)
{
    const Row p = Begin(181);
    RecordSet& units = p.Lines("PolicyProposalUnit");
    const auto with = [&](const char* column, int choice) {
        p[column] = choice;
        // Gives fund and units of the one line. A line that was lost or doubled shows as "none".
        return units.Count() == 1 ? units.At(0).Text("FundInternalNo") + ' ' + units.At(0).Amount("Purchase").ToText() : QString("none");
    };
    p["FundInternalNo"] = 1;
    units.At(0)["Purchase"] = Money(100);
    EXPECT_EQ(with("PlanInternalNo", 835), "1 100");
    EXPECT_EQ(with("FundInternalNo", 2), "2 100");

    for (const auto& [column, value] : {std::pair{"Term", 15}, {"SumAssured", 3'00'000}, {"Premium", 30'000}}) p[column] = value;
    ASSERT_EQ(Save(), "");
    module.FormShowRecord(QVariant(module.Key()));
    const Row later = units.Add();
    later["Date"] = QDate(2017, 6, 10);
    later["Purchase"] = Money(50);
    module.Set().Current()["FundInternalNo"] = 4;
    EXPECT_EQ(later.Int("FundInternalNo"), 2) << "A stored policy has changed its fund, and these were bought before.";
}

// The policy was stored with a plan that has no funds.
TEST_P(PolicyPlans, TypedUnitsStayWhenTheFirstFundOfAStoredPolicyWasWrong)
{
    const Row entered = Begin(814);
    for (const auto& [column, value] : {std::pair{"Term", 20}, {"SumAssured", 3'00'000}, {"Premium", 30'000}}) entered[column] = value;
    entered["Mode"] = "Y";
    ASSERT_EQ(Save(), "");
    module.FormShowRecord(QVariant(module.Key()));
    const Row p = module.Set().Current();
    p["PlanInternalNo"] = 835;
    RecordSet& units = p.Lines("PolicyProposalUnit");
    // The policy is stored, but without any fund. So the change from 1 to 2 isn't a switch, and
    // the line with its 100 units has to follow.
    p["FundInternalNo"] = 1;
    units.At(0)["Purchase"] = Money(100);
    p["FundInternalNo"] = 2;
    ASSERT_EQ(units.Count(), 1);
    EXPECT_EQ(units.At(0).Text("FundInternalNo") + ' ' + units.At(0).Amount("Purchase").ToText(), "2 100");
}

// As the insurer's statement tells a switch: all units go, and others come.
TEST_P(PolicyPlans, ASwitchAmongTheUnitsTakesThePolicyAlong)
{
    Row p = Begin(835);
    for (const auto& [column, value] : Values{{"Term", 15}, {"SumAssured", 3'00'000}, {"Premium", 30'000}}) p[column] = value;
    const QVariant former = module.Offered(p, "FundInternalNo")->back().second, next = module.Offered(p, "FundInternalNo")->front().second;
    p["FundInternalNo"] = former;
    RecordSet& units = p.Lines("PolicyProposalUnit");
    units.At(0)["Purchase"] = Money(100);
    ASSERT_EQ(Save(), "");
    module.FormShowRecord(module.Key());
    p = module.Set().Current();
    // The usual day lies in June 2026, after the other units and before the fixed today. So a
    // purchase entered this way is the latest one.
    const auto enter = [&](const QVariant& fund, const char* column, int count, QDate day = {2026, 6, 15}) {
        const Row unit = units.Add();
        unit["Date"] = day;
        unit["FundInternalNo"] = fund;
        unit[column] = Money(count);
        return unit;
    };
    // Dated before the first units of 2016, so it can't tell in which fund the policy is now.
    enter(next, "Purchase", 5, {2015, 1, 1});
    EXPECT_EQ(p.Value("FundInternalNo"), former) << "later units were bought in it";
    units.Remove(units.At(1));

    // As the latest purchase it takes the fund of the policy along. The 100 units of the former
    // fund are still there, so the save asks about them.
    const Row bought = enter(next, "Purchase", 70);
    EXPECT_EQ(p.Value("FundInternalNo"), next);
    answers.said.clear();
    answers.yes = false;
    EXPECT_EQ(Save(), "stopped");
    EXPECT_EQ(answers.said.join(' ').count("Units of another fund"), 1) << "the former ones have to go";
    answers.yes = true;
    bought["FundInternalNo"] = former;
    EXPECT_EQ(p.Value("FundInternalNo"), former) << "it was a slip";
    bought["FundInternalNo"] = next;
    // The former fund is sold out, which completes the switch, and the question has to stay away.
    enter(former, "Sale", 100);
    answers.said.clear();
    EXPECT_EQ(Save(), "");
    EXPECT_EQ(answers.said.join(' ').count("Units of another fund"), 0);
    const auto fund = [&] { return db->Int("select FundInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", module.Key()}}); };
    EXPECT_EQ(fund(), next.toInt());

    // Whoever has chosen a fund apart from the units keeps it, and hears of them.
    db->Run("update PolicyProposal set FundInternalNo = :fund where PolicyPropInternalNo = :key", {{"fund", former}, {"key", module.Key()}});
    module.FormShowRecord(module.Key());
    p = module.Set().Current();
    // The fund was set in the table and differs from that of the latest units. A further purchase
    // in the other fund must not overrule it, so the save stores it and only asks.
    enter(next, "Purchase", 10);
    EXPECT_EQ(Save(), "");
    EXPECT_EQ(answers.said.join(' ').count("Units of another fund"), 1);
    EXPECT_EQ(fund(), former.toInt());
}

// Plan 806 has a fund of its own, which the save enters.
TEST_P(PolicyPlans, ARefusedSaveLeavesNoUnits)
{
    const Row p = Begin(806);
    for (const auto& [column, value] : {std::pair{"Term", 10}, {"SumAssured", 1'000}, {"Premium", 12'000}}) p[column] = value;
    // The small sum makes the save ask. Answered with no, it has to take back the line that it
    // entered itself, or the form would show units that nobody typed. Answered with yes, exactly
    // one line stays.
    for (const bool yes : {false, true}) {    // The plan sells no sum that small.
        answers.yes = yes;
        EXPECT_EQ(Save(), yes ? "" : "stopped");
        EXPECT_EQ(module.Set("PolicyProposalUnit").Count(), yes);
    }
}

// An import brings no units, and the first premium paid since has brought its own.
TEST_P(PolicyPlans, APensionIsBoughtFromTheWholeFund)
{
    QStringList rates{"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate\tApplicableDate"};
    const int option = db->Int("select min(AnnuityOptionInternalNo) from AnnuityOption where PlanInternalNo = 189");
    // Rates for the ages of 30 to 80, so that an annuity can be priced whatever the age at which
    // the pension begins.
    for (int age = 30; age <= 80; ++age) rates << QString("189\t%1\t%2\tY\t0\t99\t70\t1900-01-01").arg(age).arg(option);
    Load("BasicPremiumAnnuity", rates);
    Row p = Begin(172);
    for (const auto& [column, value] : Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 24'000}})
        p[column] = value;
    p["FundInternalNo"] = module.Offered(p, "FundInternalNo")->front().second;
    p["AnnuityOptionInternalNo"] = option;
    p["AnnuityMode"] = "Y";
    p["Annuity"] = Money(50'000);
    // With premiums unpaid only since June 2027, eleven yearly ones have been paid from 2016 to
    // 2026. The one line of units is much less than that.
    p["LastUnPaidPremium"] = QDate(2027, 6, 10);
    p.Lines("PolicyProposalUnit").At(0)["Purchase"] = Money(1'500);
    ASSERT_EQ(Save(), "");
    // Marks the line as bought by the given deposit, or by none, and shows the policy again, so
    // that the suggestion is worked out from what is stored.
    const auto suggested = [&](const QVariant& deposit) {
        db->Run("update PolicyProposalUnit set PremiumDepositInternalNo = :deposit, Date = :day",
                {{"deposit", deposit}, {"day", QDate(2026, 6, 10)}});
        module.FormShowRecord(module.Key());
        return module.Set().Current().Amount("SuggestedAnnuity");
    };
    const Money ofKnownUnits = suggested({});
    EXPECT_GT(ofKnownUnits, 0);
    // Without a deposit the line is taken for the whole fund. With one it is only what that
    // deposit bought, so the fund must be larger, and the annuity more than double.
    EXPECT_GT(suggested(900), ofKnownUnits * 2);
}

// Some plans ask for a figure that has no box among the main fields. The answer comes from
// answers.text. It is checked at once, and a plan that can't do without it refuses to go on.
TEST_P(PolicyPlans, AsksForTheChildsAgeAndTheMaturitySum)
{
    Row p = Begin(114);
    EXPECT_EQ(RefusalOf([&] { AskPlanOptions(p, screens); }), "This plan needs the Child Age. Please enter it under Riders");
    // Zero is an age, for a child in its first year, and must not be taken for a missing answer.
    answers.text = "0";
    AskPlanOptions(p, screens);
    EXPECT_EQ(p.Value("HandicapChildAge"), 0);
    p = Begin(194);
    answers.text = "18";
    EXPECT_EQ(RefusalOf([&] { AskPlanOptions(p, screens); }), "Invalid Child Age. Allowed Child Age is less than or equal to 17 years Last birthday\n"
                                                              "This plan needs the Child Age. Please enter it under Riders");

    QStringList rates{"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount"};
    for (int age = 20; age <= 40; ++age) rates << QString("826\t%1\t12\t1\t0\t1900-01-01\t0\t999999999\t500").arg(age);
    Load("BasicPremium", rates);
    p = Begin(826);
    answers.text = "60,000";
    AskPlanOptions(p, screens);
    // The answer is the sum at maturity, and its comma is accepted. At 500 for a thousand, 60'000
    // costs 30'000, and ten times that is 3'00'000.
    EXPECT_EQ(p.Amount("SumAssured"), Money(3'00'000));    // ten times what it costs
    // A null text is a cancelled question, which leaves the sum as it was. A text that is no whole
    // number is refused below, and there the sum is emptied.
    answers.text = QString();
    AskPlanOptions(p, screens);
    EXPECT_EQ(p.Amount("SumAssured"), Money(3'00'000));
    answers.text = "2500.50";
    EXPECT_EQ(RefusalOf([&] { AskPlanOptions(p, screens); }), "\"2500.50\" is not a whole number");
    EXPECT_TRUE(p.Value("SumAssured").isNull());
    p["SumAssured"] = Money(1'000);
    p["Premium"] = Money(500);
    answers.yes = false;
    EXPECT_EQ(Save(), "stopped");
    EXPECT_EQ(answers.said.last(), "Maturity sum assured too low") << "no lowest sum on death is told, since nobody chooses it";
}

// Plan 814 has nothing to ask, 834 asks for its option and 904 for its members. Without a life
// assured 904 waits, as its list begins with him. The count is compared with a bool, so a plan
// that asks must do so exactly once.
TEST_P(PolicyPlans, ThePlanAsksAtOnceForItsOptionAndItsMembers)
{
    for (const auto& [plan, hasHolder, asks] : {std::tuple{814, true, false}, {904, true, true}, {904, false, false}, {834, true, true}}) {
        const Row p = Begin(plan);
        if (!hasHolder) p["HolderInternalNo"] = QVariant();
        screens.filled = 0;
        AskPlanOptions(p, screens);
        EXPECT_EQ(screens.filled, asks) << plan << hasHolder;
    }
}

// What it pays rests on the option. The window that asks for it may have been cancelled.
TEST_P(PolicyPlans, TheSaveAsksForThePlansOption)
{
    const QString asked = "Please choose the option of the plan under Riders first.";
    // Tells whether the main page would show a note with this text for the policy. A note that
    // doesn't exist counts as not shown.
    const auto isTold = [&](Row p, const QString& text) {
        const Fields& main = module.entity.pages[0].fields;
        const auto note = std::ranges::find_if(main, [&](const Field& field) { return field.caption.contains(text); });
        return note != main.end() && note->only->holds(p);
    };
    for (const int plan : {834, 905}) {
        SCOPED_TRACE(plan);
        Row p = Begin(plan);
        for (const auto& [column, value] : Values{{"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 9'000}})
            p[column] = value;
        EXPECT_TRUE(isTold(p, asked));
        // Before the option is known nobody can say which rate applies, so a missing one mustn't
        // be blamed yet.
        EXPECT_FALSE(isTold(p, "The tariff has no rate"));
        EXPECT_EQ(Save(), asked);
        ChooseOption(p);
        EXPECT_FALSE(isTold(p, asked));
        EXPECT_EQ(Save(), "");

        // An older book may lack it, which keeps nothing else from being saved.
        const QVariant key = module.Key();
        // Both columns are emptied, whichever of them the plan uses. The save may then not insist
        // on the option, as long as the plan itself isn't changed.
        db->Run("update PolicyProposal set SurvivalBenefitOption = null, CancerCoverOption = null");
        module.FormShowRecord(key);
        module.Set().Current()["Nominee"] = "Sunita Patil";
        EXPECT_EQ(Save(), "");

        // Entered as another plan by mistake, it is put right.
        db->Run("update PolicyProposal set PlanInternalNo = 814 where PolicyPropInternalNo = :key", {{"key", key}});
        module.FormShowRecord(key);
        p = module.Set().Current();
        // The plan is changed to one with options, so the save has to ask as it does for a new
        // policy, although this one is stored.
        for (const auto& [column, value] : Values{{"PlanInternalNo", plan}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 2'00'000}})
            p[column] = value;
        EXPECT_EQ(Save(), asked);
    }
}

// Gathers the texts that a user may meet: captions of pages and fields, names of annuity options
// and remarks of underwriting. A small Latin letter left in a translation shows that part of it is
// still English. Capitals pass, so abbreviations may stay.
TEST_P(PolicyPlans, SpeaksTheAgentsLanguage)
{
    QStringList texts;
    // Fields can contain fields, so the function calls itself, which needs a std::function rather
    // than auto. Captions are split at the bar because their parts are translated one by one.
    const std::function<void(const Fields&)> add = [&](const Fields& fields) {
        for (const Field& field : fields) {
            texts << field.caption.split('|');
            add(field.fields);
        }
    };
    for (const Page& page : module.entity.pages) {
        texts << page.caption;
        add(page.fields);
    }
    for (QSqlQuery options = db->Run("select distinct Name from AnnuityOption"); options.next();) texts << options.value(0).toString();
    for (QSqlQuery remarks = db->Run("select ShortRemark, LongRemark from Underwritting"); remarks.next();)
        texts << remarks.value(0).toString() << remarks.value(1).toString();
    for (const char* language : {"MAR", "GUJ", "HIN"}) {
        const InLanguage speaking(language);
        for (const QString& text : texts) EXPECT_FALSE(Tr(text).contains(QRegularExpression("[a-z]"))) << Tr(text).toStdString();
    }
}

// The second agency has no codes of its own, so choosing it has to empty both fields. A code typed
// after that belongs to this policy, and must be neither refused by the save nor replaced when the
// record is shown again.
TEST_P(PolicyPlans, AnOutsideAgentHasCodesOfHisOwn)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "OTHERS"}});
    Enter(module, "958999001", {2016, 12, 26});
    Row p = module.Set().Current();
    p["AgencyInternalNo"] = 2;
    EXPECT_EQ(p.Text("AgencyCode") + p.Text("DOCode"), "");
    p["AgencyCode"] = "77X";
    EXPECT_EQ(Save(), "");
    module.FormShowRecord(module.Key());
    p = module.Set().Current();
    EXPECT_TRUE(p.Bit("IsOutsideAgent"));
    EXPECT_EQ(p.Text("AgencyCode"), "77X");
}

// Plan 845 runs to the age of 100, so the years of commencement and birth decide on the term.
TEST_P(PolicyPlans, ATermThatFollowsFromTheAgeFollowsACorrectedCommencementOrBirthDate)
{
    QStringList rates{"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount"};
    // At 29 the one term is 71 years, at 30 it is 70. So the term tells which age was used.
    for (const int age : {29, 30}) rates << QString("845\t%1\t%2\t20\t0\t1900-01-01\t0\t999999999\t50").arg(age).arg(100 - age);
    Load("BasicPremium", rates);
    const Row p = Begin(845);
    for (const auto& [column, value] : Values{{"PremiumPayiTerm", 20}, {"SumAssured", 2'00'000}, {"Mode", "Y"}, {"Premium", 12'000}})
        p[column] = value;
    ASSERT_EQ(Save(), "");
    const int term = module.Set().Current().Int("Term");
    // A deposit makes it a paid policy, whose term has to be corrected all the same.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PDP"}, {"No", "1"}});
    Put(*db, "PremiumDeposit", {{"PremiumDepositInternalNo", 900}, {"PolicyPropInternalNo", module.Key()}, {"NoOfInstallment", 1}});
    module.FormShowRecord(module.Key());
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2015, 6, 10);
    EXPECT_EQ(Save(), "");
    // A year earlier the client was 29, so 70 becomes 71.
    EXPECT_EQ(module.Set().Current().Int("Term"), term + 1);

    Enter(module, "958999001", {2016, 6, 10});    // A term that was chosen stays.
    ASSERT_EQ(Save(), "");
    // Corrects the birth date in the member's own form and reads term, paying term and premium of
    // both policies from the table, oldest policy first.
    const auto isBorn = [&](QDate born) {
        EntityModule member(*db, Member());
        member.FormShowRecord(client);
        member.Set().Current()["BirthDate"] = born;
        member.FormSave();
        return RowsOf(*db, "select Term, PremiumPayiTerm, Premium from PolicyProposal order by PolicyPropInternalNo");
    };
    // The first policy now begins in 2015. Born in 1986 the client is 29 and has 71 years, born in
    // 1985 he is 30 and has 70 again.
    const QStringList right = isBorn({1986, 6, 10}), older = isBorn({1985, 6, 10});
    // Only the first figure of the first policy may differ. Its paying term and premium stay, and
    // so does the whole second policy, whose 20 years were chosen.
    EXPECT_EQ(older, QStringList({QString::number(term) + '|' + right[0].section('|', 1), right[1]}));
    EXPECT_EQ(isBorn({1986, 6, 10}), right);
}
