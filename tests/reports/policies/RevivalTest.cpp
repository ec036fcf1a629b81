/*
 * Checks the revival letter and the surrender value letter against a sample database. A test adds
 * policies, or types the fields of one into a form row, then reads what the form derives from them
 * and picks figures out of the printed letter by their labels. Setting up has an order: factors or
 * rates are written first, the tariff is forgotten next, and the form is refreshed before its row
 * is taken. That row keeps its state from step to step, so the order of assignments within a test
 * matters. Where a test sets no date, the expected figures are those of 10 June 2024.
 */
#include "reports/policies/Revival.h"
#include "fixtures/Tariff.h"
#include "plans/Tariff.h"
#include "reports/ReportBook.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include <gmock/gmock.h>

using namespace reports;
using testing::ElementsAre;

// With special surrender factors of 0, policies are worth what the plan guarantees.
class GuaranteedValues : public ReportBook {
protected:
    GuaranteedValues()
    {
        // The factors go in before the tariff is forgotten, so that what is calculated next starts
        // from these rows and not from those of an earlier test.
        sample::LoadZeroFactors(*db);
        plans::ForgetTariff();
    }
};

// Holds one revival form for the length of a test. The base constructor has run before module is
// initialised, so the zero factors are in the database by the time the module is made.
class RevivalForm : public GuaranteedValues {
protected:
    RevivalForm()
    {
        // The refresh comes first, because Current() is to give the row that it has set up.
        module.FormRefresh();
        form = module.Set().Current();
    }
    // Gives the schemes whose bit is set, in the fixed order of the list below, so that a test can
    // compare them as one string. An empty string means that none is set. A scheme that a test has
    // switched off itself is left out as well.
    QString Possible() const
    {
        QStringList schemes;
        for (const char* scheme : {"ordinary", "special", "loan", "survival", "instalment"})
            if (form.Bit(scheme)) schemes << scheme;
        return schemes.join(' ');
    }
    // Prints from the row as it stands at the moment of the call. A policy that can't be revived
    // makes this throw, which is why the tests wrap it in Refused to read the message.
    print::Report Letter() { return module.entity.report(form); }
    // Of plan 14, by the age: 48 for a thousand at 38.
    void AddRates()
    {
        // The rate rises by 1 for a thousand with each year of age, so for a sum of 100,000 one
        // more year costs 100 more before any rebate. The tests of special revival count on that
        // step, and on there being no rate below 30 or above 43.
        for (int age = 30; age < 44; ++age)
            Put(*db, "BasicPremium",
                {{"BasicPremiumInternalNo", 900'000 + age},
                 {"PlanInternalNo", 14},
                 {"Age", age},
                 {"Term", 20},
                 {"PremiumPayingTerm", 20},
                 {"Amount", age + 10},
                 {"StartDate", D("1.1.2000")},
                 {"FromSumAssured", 0},
                 {"ToSumAssured", 9'999'999},
                 {"ApplicableFromYear", 0}});
        // Has to follow the loop: a tariff read before these rows were there would not know them.
        plans::ForgetTariff();
    }

    // Declared before form, since the constructor takes form from this module.
    EntityModule module{*db, PolicyRevival()};
    Row form;
};
BOTH_ENGINES(RevivalForm);

TEST(SpecialRevival, MovesTheCommencementByLessThanTwoYears)
{
    EXPECT_EQ(GetNewCommencementDate(D("15.1.2020"), 12, D("10.2.2023")), D("10.2.2022"));
    // Twelve months before these two days are 15.1.2022 and 20.1.2022, on or past the second
    // anniversary of 15.1.2020. The day before that anniversary is expected instead.
    for (const char* revival : {"15.1.2023", "20.1.2023"}) EXPECT_EQ(GetNewCommencementDate(D("15.1.2020"), 12, D(revival)), D("14.1.2022"));
    // With 0 months to go back, the day of revival itself is past the second anniversary, so the
    // same limit holds.
    EXPECT_EQ(GetNewCommencementDate(D("15.1.2020"), 0, D("1.3.2022")), D("14.1.2022"));
}

TEST_P(RevivalForm, AsksWhatTheReminderAsks)
{
    const Values taxed{{"PlanInternalNo", 814}};
    Add("2", "Q", "5.3.2021", 20, 9'000, "5.3.2023", Or({{"HolderInternalNo", 2}}, taxed));    // Her letter comes after his.
    form["record"] = Add("1", "Q", "5.3.2021", 20, 1'000, "5.3.2023", taxed);
    // Quarters from 5.3.2023 to 5.6.2024 make 6 unpaid, those from 5.3.2021 to 5.12.2022 make 8
    // paid, and 15 full months lie between 5.3.2023 and 10.6.2024.
    EXPECT_EQ(form.Text("unpaid") + ", " + form.Text("paid") + ", " + form.Text("lapsed"), "6, 8, 15 Month(s)");
    EXPECT_EQ(form.Date("valid"), D("19.6.2024"));
    // The reminder is the yardstick here: the amount it asks for up to the same day has to turn up
    // unchanged in the letter, so the two can't drift apart in fees or tax.
    const Money owed = Total(Print(PremiumReminder(), "1.1.2023", "10.6.2024", {{"order", "H"}}), "Due Amount");
    const QString amount = print::ShownText(QVariant::fromValue(owed), {});
    EXPECT_GT(owed, 6'000);
    // Six premiums of 1,000 are 6,000, and 2.25 % of that is 135.
    EXPECT_THAT(After(Letter().body, "G.S.T."), ElementsAre("135.00")) << "2.25 % of six premiums";
    EXPECT_THAT(After(Letter().body, "Total Amount For Revival:"), ElementsAre(amount));

    form["ordinary"] = false;
    EXPECT_FALSE(Says(Letter().body, "Ordinary Revival"));
    // Without the ordinary scheme its section goes, but the sections that remain still have to
    // name the same amount. Contains is needed beside Each, which an empty list would satisfy.
    EXPECT_THAT(After(Letter().body, "Revival Amount To Pay :"), testing::AllOf(testing::Contains(amount), testing::Each(amount)));
    // Two quarterly premiums of 1,000, that is half a year's. The half-yearly policy further down
    // is asked for a single premium of 2,500.
    EXPECT_THAT(After(Letter().body, "Lumpsum Amount :"), ElementsAre("2,000.00"));

    // The premiums are paid up to 5.3.2023, so in June 2021 there is nothing to revive. An empty
    // date is a different case and has a message of its own.
    form["date"] = D("10.6.2021");
    EXPECT_EQ(Refused([&] { Letter(); }), "No premium of this policy is unpaid") << "on that day";
    form["date"] = QDate();
    EXPECT_EQ(Refused([&] { Letter(); }), "Enter the Revival Date");
}

TEST_P(RevivalForm, SchemesGoByTheTimeSinceTheLapse)
{
    AddRates();
    form["record"] = Add("1", "Y", "20.1.2019", 20, 4'000, "20.1.2020");
    EXPECT_EQ(form.Int("Term"), 20);
    EXPECT_EQ(form.Amount("Premium"), 4'000) << "as it is stored, whatever the tariff says";
    // The first unpaid premium is that of 20.1.2020. The special scheme is not yet there on
    // 1.7.2020 but is on 10.7.2020, and the instalments are there on 20.1.2021, exactly a year
    // after the lapse.
    const std::pair<const char*, const char*> cases[] = {{"1.7.2020", "ordinary"},
                                                         {"10.7.2020", "ordinary special"},
                                                         {"20.1.2021", "ordinary special instalment"},
                                                         {"10.1.2023", "ordinary instalment"},
                                                         {"25.1.2023", "ordinary special instalment"}};
    for (const auto& [date, schemes] : cases) {
        form["date"] = D(date);
        // The loan is not the subject here, so it is cut out together with the space before it:
        // "ordinary special loan instalment" becomes "ordinary special instalment".
        EXPECT_EQ(Possible().remove(" loan"), schemes) << date;
    }
    EXPECT_THAT(form.Text("reasons").toStdString(), testing::HasSubstr("No Survival Amount Pending"));
    EXPECT_THAT(After(Letter().body, "New Age :"), ElementsAre("41"));
    // The form still has the last date of the loop. The commencement moves from 20.1.2019 to
    // 19.1.2021, the day before its second anniversary, and the one year already paid for leads
    // from there to 19.1.2022.
    EXPECT_THAT(After(Letter().body, "New First Unpaid Premium :"), ElementsAre("19/01/2022"));
}

// It fell due after the premiums had stopped, and is paid once the policy is revived.
TEST_P(RevivalForm, ASurvivalBenefitHelpsToRevive)
{
    const int policy = Add("1", "Y", "20.1.2019", 20, 4'000, "20.1.2022", {{"PlanInternalNo", 75}});
    form["record"] = policy;
    // The benefit is 20 % of the sum of 100,000 and falls due on 20.1.2024, five years after the
    // commencement and two years after the first unpaid premium.
    EXPECT_THAT(After(Letter().body, "Survival Benefit Available :"), ElementsAre("20,000.00"));
    // One day before the benefit falls due there is nothing to set against the arrears.
    form["date"] = D("19.1.2024");
    EXPECT_FALSE(form.Bit("survival"));
    Claim(policy, "SB", "1.3.2024");
    // Back to a day on which the benefit was there before, so that the claim just recorded is the
    // one reason why it is gone.
    form["date"] = D("10.6.2024");
    EXPECT_FALSE(form.Bit("survival"));
    // It falls due on the day of the first unpaid premium, when the policy was still in force.
    form["record"] = Add("2", "Y", "20.1.2019", 20, 4'000, "20.1.2024", {{"PlanInternalNo", 75}});
    EXPECT_FALSE(form.Bit("survival"));
}

TEST_P(RevivalForm, NamesThePremiumThatIsDueNow)
{
    // The second premium applies from 1.4.2022, before the first unpaid one of 1.10.2022. Hence
    // the arrears are four half-years at 2,500, which makes 10,000, and the first premium of 2,000
    // must not appear.
    form["record"] = Add("1", "H", "1.4.2015", 15, 2'000, "1.10.2022", {{"Premium2", 2'500}, {"Premium2DOC", D("1.4.2022")}});
    EXPECT_THAT(After(Letter().body, "Premium :"), ElementsAre("2,500.00"));
    EXPECT_THAT(After(Letter().body, "Total Pending Premium :"), ElementsAre("10,000.00"));
    EXPECT_THAT(After(Letter().body, "Lumpsum Amount :"), ElementsAre("2,500.00"));
}

TEST_P(RevivalForm, NobodyIsAskedForSevenYearsWithoutInterest)
{
    form["record"] = Add("1", "Y", "1.6.2010", 25, 4'000, "1.6.2018");
    EXPECT_EQ(Possible(), "");
    EXPECT_EQ(Refused([&] { Letter(); }), "The tariff has no interest for so long a delay");
    // One day short of six years after the first unpaid premium of 1.6.2018, the schemes are open
    // again. On 10 June 2024 the six years are over and there is no interest to reckon with.
    form["date"] = D("31.5.2024");
    EXPECT_EQ(Possible(), "ordinary loan instalment");
    EXPECT_THAT(After(Letter().body, "Interest Payable :"), ElementsAre(testing::Ne("0.00")));

    // The six years end between today and the day of the letter.
    form["record"] = Add("2", "Y", "1.8.2010", 25, 4'000, "1.8.2018");
    // Exactly six years after the first unpaid premium, which is already too late.
    form["date"] = D("1.8.2024");
    EXPECT_EQ(Possible(), "");
    const auto feeOfReminder = [](const char* to) {
        return Total(Print(PremiumReminder(), "1.1.2018", to, {{"order", "H"}, {"fiveYears", false}}), "Late Fee");
    };
    EXPECT_GT(feeOfReminder("31.7.2024"), 9'000);
    EXPECT_EQ(feeOfReminder("31.8.2024"), feeOfReminder("31.7.2024")) << "the client can pay until then";
}

TEST_P(RevivalForm, ArrearsOfAlmostSixYearsBearInterestInWhateverModeTheyFellDue)
{
    // Both policies change their mode a while after the first unpaid premium, so the arrears fall
    // due partly in the old mode and partly in the new one. The first is reckoned 5 years and 11
    // months after the lapse, the second two days short of six years. The second also falls due on
    // the 31st, a day that many months don't have.
    const struct {
        const char *doc, *mode, *unpaid, *changed, *then, *date;
    } cases[]{{"1.1.2010", "H", "1.7.2018", "1.1.2019", "Y", "10.6.2024"}, {"31.8.2006", "Y", "31.8.2017", "31.8.2018", "M", "29.8.2023"}};
    for (const auto& c : cases) {
        // The date of commencement serves as the policy number too, which keeps the two policies
        // apart.
        const int policy = Add(c.doc, c.mode, c.doc, 25, 4'000, c.unpaid);
        Convert(policy, D(c.changed), {{"Mode", c.then}, {"Premium", 8'000}});
        form["record"] = policy;
        form["date"] = D(c.date);
        EXPECT_THAT(After(Letter().body, "Interest Payable :"), ElementsAre(testing::Ne("0.00"))) << c.doc;
    }
}

TEST_P(RevivalForm, APolicyTypedInByHand)
{
    EXPECT_EQ(Refused([&] { Letter(); }), "Please select a policy, or enter its plan, date of commencement, terms and mode");
    for (const auto& [field, value] : Values{{"HolderInternalNo", 2},
                                             {"PlanInternalNo", 14},
                                             {"DOC", D("1.3.2022")},
                                             {"Term", 17},
                                             {"Mode", "Y"},
                                             {"SumAssured", 100'000},
                                             {"FUP", D("1.3.2024")}})
        form[field] = value;
    // The birth date comes from the chosen client, and the premium paying term from the term of 17
    // years. Neither was typed.
    EXPECT_EQ(form.Date("BirthDate"), D("1.1.1985"));
    EXPECT_EQ(form.Int("PremiumPayiTerm"), 17);
    EXPECT_EQ(Refused([&] { Letter(); }), "Please enter the premium") << "the tariff has no rate";
    form["Premium"] = 12'000;
    // From 1.3.2024 to 10.6.2024 three full months count: 12,000 at 9.5 % for a quarter of a year
    // is 285.
    EXPECT_THAT(After(Letter().body, "Interest Payable :"), ElementsAre("285.00")) << "three months at 9.5 %";
    EXPECT_TRUE(Says(Letter().body, "House 1"));
    form["FUP"] = D("1.3.2023");
    EXPECT_EQ(form.Amount("Premium"), Money(12'000)) << "as typed";
    // The term of 17 years from 1.3.2022 ends on 1.3.2039, so a policy paid up to that day has no
    // premium left to pay.
    for (const auto& [field, value] : Values{{"FUP", D("1.3.2039")}, {"Mode", "P"}}) {
        form[field] = value;
        EXPECT_EQ(Refused([&] { Letter(); }), "No premium of this policy is unpaid") << qPrintable(field);
    }
    // A typed premium outlasts a change of the first unpaid premium, as seen above, but not a
    // change of plan.
    form["PlanInternalNo"] = 75;
    EXPECT_FALSE(form.Has("Premium")) << "it was that of another plan";
}

// Of plan 834 that pays 15 % of the sum each year from the age of 20 on.
TEST_P(RevivalForm, APolicyTypedInByHandHasThePlansUsualOption)
{
    AddRates();
    // Turns the rate for the age of 30 into one for this policy: the client, born on 1.3.2002, is
    // 12 when it begins on 1.3.2014. AddRates has already forgotten the tariff, but that was
    // before this update, so it has to be forgotten again.
    db->Run("update BasicPremium set PlanInternalNo = 834, Age = 12, Term = 13, PremiumPayingTerm = 8 where BasicPremiumInternalNo = 900030");
    plans::ForgetTariff();
    for (const auto& [field, value] : Values{{"BirthDate", D("1.3.2002")},
                                             {"PlanInternalNo", 834},
                                             {"DOC", D("1.3.2014")},
                                             {"Term", 13},
                                             {"Mode", "Y"},
                                             {"SumAssured", 100'000},
                                             {"FUP", D("1.3.2021")}})
        form[field] = value;
    EXPECT_EQ(form.Int("PremiumPayiTerm"), 8) << "the plan knows no other";
    EXPECT_GT(form.Amount("Premium"), 12'000);
    // The client turns 20 on 1.3.2022. By 10 June 2024 the benefits of 2022, 2023 and 2024 have
    // fallen due, three times 15,000.
    EXPECT_THAT(After(Letter().body, "Survival Benefit Available :"), ElementsAre("45,000.00")) << "since the premiums stopped";
}

TEST_P(RevivalForm, SpecialRevivalComparesTwoPricesOfOneKind)
{
    AddRates();
    const int policy = Add("1", "Y", "20.1.2019", 20, 4'000, "20.1.2020");
    const auto difference = [&](const char* date) {
        // Clearing the record first makes the next line a real change even for the same policy, so
        // that the form takes up what was altered in the database between two calls.
        form["record"] = QVariant();
        form["record"] = policy;
        form["date"] = D(date);
        return After(Letter().body, "Difference in Old and New Premium :").value(0).remove(',').toDouble();
    };
    const double oneYear = difference("10.7.2020"), twoYears = difference("20.1.2022");
    EXPECT_EQ(oneYear, 97) << "100 less the rebate of 3 % for a yearly premium";
    // Two years of age are 200 more for the sum of 100,000, and 3 % less is 194.
    EXPECT_EQ(twoYears, 194);
    // Whatever else the client pays for changes nothing.
    Put(*db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", 1},
         {"PolicyPropInternalNo", policy},
         {"HolderInternalNo", 1},
         {"RiderInternalNo", 1},
         {"Premium", 1'650}});
    // The stored premium now holds 4,000 for the policy and 1,650 for the rider. The difference
    // must still come from two tariff premiums without the rider, and is then added to the whole:
    // 5,650 and 97 make 5,747.
    db->Run("update PolicyProposal set Premium = 5650");
    EXPECT_EQ(difference("10.7.2020"), oneYear);
    EXPECT_EQ(After(Letter().body, "New Premium :"), QStringList(print::ShownText(QVariant::fromValue(Money(5'650 + oneYear)), {})));
}

// A pension then begins later, too, and a cover up to the age of 100 is shorter.
TEST_P(RevivalForm, SpecialRevivalAsksForThePremiumOfAPolicyThatBeganLater)
{
    sample::LoadTariff(*db);
    plans::ForgetTariff();
    // Enters a policy with one year paid and gives back the premium that the form finds in the
    // tariff, as none is typed.
    const auto enter = [&](int plan, const char* commencement, int term, int paying) {
        for (const auto& [field, value] : Values{{"HolderInternalNo", 2},
                                                 {"PlanInternalNo", plan},
                                                 {"DOC", D(commencement)},
                                                 {"Term", term},
                                                 {"PremiumPayiTerm", paying},
                                                 {"Mode", "Y"},
                                                 {"SumAssured", 5'00'000},
                                                 {"FUP", D(commencement).addYears(1)}})
            form[field] = value;
        return form.Amount("Premium");
    };
    form["date"] = D("10.6.2024");
    // Reviving on 10.6.2024 with twelve months paid moves the commencement to 10.6.2023. Plan 818
    // keeps its term of 20 years. Plan 845 runs until 2085, when the client born in 1985 is 100,
    // so its term shrinks from 63 years to 62.
    for (const auto& [plan, term, later, paying] : {std::tuple(818, 20, 20, 20), {845, 63, 62, 15}}) {
        // The expected premium is that of a policy entered as if it had begun on the later day. It
        // has to be kept before the real policy overwrites the same form.
        const Money premium = enter(plan, "10.6.2023", later, paying);
        EXPECT_GT(premium, 0);
        enter(plan, "10.1.2022", term, paying);
        const print::Report letter = Letter();
        EXPECT_THAT(After(letter.body, "New Comm. Date :"), ElementsAre("10/06/2023")) << plan << form.Text("reasons").toStdString();
        EXPECT_THAT(After(letter.body, "New Premium :"), ElementsAre(print::ShownText(QVariant::fromValue(premium), {}))) << plan;
    }
}

TEST_P(RevivalForm, NamesTheBirthDateAndNotTheTariffWhereThatIsMissing)
{
    AddRates();
    db->Run("update Member set BirthDate = null");
    form["record"] = Add("1", "Y", "5.3.2022", 20, 4'000, "5.3.2023");
    form["date"] = D("10.6.2024");
    // Without a birth date there is no age to look a rate up by. The reason given should be the
    // one that the user can put right, not a rate that wasn't found.
    EXPECT_TRUE(form.Text("reasons").contains("Please enter the birth date")) << qPrintable(form.Text("reasons"));
    EXPECT_FALSE(form.Text("reasons").contains("tariff")) << qPrintable(form.Text("reasons"));
}

TEST_P(RevivalForm, SpecialRevivalNeverMakesAPolicyCheaper)
{
    AddRates();
    // Turns the rates round, so that they fall by 1 for a thousand with each year of age. A later
    // commencement means an older client and would thus lower the premium.
    db->Run("update BasicPremium set Amount = 100 - Age where PlanInternalNo = 14");
    plans::ForgetTariff();
    form["record"] = Add("1", "Y", "20.1.2019", 20, 4'000, "20.1.2020");
    form["date"] = D("20.1.2022");
    EXPECT_THAT(form.Text("reasons").toStdString(), testing::HasSubstr("The premium would be lower than before"));
    EXPECT_FALSE(form.Bit("special"));
}

TEST_P(RevivalForm, FollowsTheRecordsWhileItIsOpen)
{
    AddRates();
    const auto open = MakeModule(*db, PolicyRevival());
    open->FormRefresh();
    // From here on form is the row of this second module, so Possible() reads from that one and no
    // longer from the module of the fixture.
    form = open->Set().Current();
    form["record"] = Add("1", "Y", "20.1.2019", 20, 4'000, "20.1.2020");
    form["date"] = D("10.7.2020");
    EXPECT_EQ(Possible(), "ordinary special");
    // Changes the birth date through a record set applied in a transaction, as an edit elsewhere
    // would be. Nothing is assigned to the open form, which has to follow by itself.
    const auto putRight = [&](const char* born) {
        RecordSet member(*db, "select * from Member where MemberInternalNo = 1", "Member");
        member.Open();
        member.At(0)["BirthDate"] = D(born);
        db->ApplyUpdatesInTransaction({&member});
    };
    // Born in 1950, the client was 69 in 2019, and the rates end at 43.
    putRight("1.1.1950");
    EXPECT_EQ(Possible(), "ordinary") << "the tariff has no rate for that age";
    // Switched off by hand while the special scheme isn't possible. Once that comes back, working
    // the schemes out again must not switch this one on.
    form["ordinary"] = false;
    putRight("1.1.1981");
    EXPECT_EQ(Possible(), "special") << "the choice among the others holds";
}

TEST_P(RevivalForm, WhatHasMaturedCantBeRevived)
{
    form["record"] = Add("1", "Q", "5.3.2004", 20, 1'000, "5.3.2020");
    EXPECT_EQ(Possible(), "");
    EXPECT_EQ(Refused([&] { Letter(); }), "This Policy is Matured");
    // The term of 20 years from 5.3.2004 ends on 5.3.2024, so this is the last day before
    // maturity.
    form["date"] = D("4.3.2024");
    EXPECT_NE(Possible(), "");
    EXPECT_FALSE(Letter().body.empty());

    // The insurer pays the fund out 60 days after the first unpaid premium.
    form["record"] = Add("2", "Y", "5.3.2014", 20, 30'000, "5.3.2022", {{"PlanInternalNo", 802}});
    // The 59th day after 5.3.2022. The next day is the 60th, and from then on nothing can be
    // revived.
    form["date"] = D("3.5.2022");
    EXPECT_NE(Possible(), "");
    form["date"] = D("4.5.2022");
    EXPECT_EQ(Possible(), "");
}

// Has two ways to a letter: Letter makes one for a stored policy and a day, while TypeByHand fills
// in a form that has no record.
class SurrenderForm : public GuaranteedValues {
protected:
    static print::Report Letter(int policy, const char* date) { return Make(SurrenderValueLetter(), {{"record", policy}, {"date", D(date)}}); }
    // The caller keeps the module, since the row returned is its current one and the same module
    // makes the report later on.
    static Row TypeByHand(EntityModule& module, const Values& policy)
    {
        module.FormRefresh();
        const Row form = module.Set().Current();
        for (const auto& [field, value] : policy) form[field] = value;
        return form;
    }
};
BOTH_ENGINES(SurrenderForm);

TEST_P(SurrenderForm, AClosedPolicyHasNoSurrenderValue)
{
    const int surrendered = Add("1", "Y", "5.3.2014", 20, 4'000, "5.3.2025"), claimed = Add("2", "Y", "5.3.2014", 20, 4'000, "5.3.2025"),
              matured = Add("3", "Y", "5.3.2004", 20, 4'000, "5.3.2024");
    // Shows that the policy has a value before the claim, so that the refusal below can be put
    // down to the claim.
    EXPECT_TRUE(Says(Letter(surrendered, "10.6.2024").body, "has acquired a Surrender Value"));
    Claim(surrendered, "SU", "1.6.2024");
    Claim(claimed, "DT", "1.6.2024");
    for (const int policy : {surrendered, claimed, matured}) EXPECT_FALSE(Refused([&] { Letter(policy, "10.6.2024"); }).isEmpty()) << policy;
}

// The couple's policy is held by the widower. That his wife has died, another policy tells.
TEST_P(SurrenderForm, APolicyThatADeathHasEndedIsLeftToClaim)
{
    // Nothing is recorded on the joint policy itself. The claim on the wife's own policy is what
    // has to end it, from the day of her death on: the day before, it still has its value.
    const int ofBoth = Add("1", "Y", "5.3.2004", 25, 4'000, "5.3.2025", {{"PlanInternalNo", 89}, {"Term", 25}, {"JointHolderInternalNo", 2}}),
              hers = Add("2", "Y", "5.3.2014", 20, 4'000, "5.3.2025", {{"HolderInternalNo", 2}});
    Claim(hers, "DT", "1.6.2024");
    EXPECT_EQ(Refused([&] { Letter(ofBoth, "10.6.2024"); }), "A death has ended this policy. Its cover is left to claim");
    EXPECT_TRUE(Says(Letter(ofBoth, "31.5.2024").body, "has acquired a Surrender Value"));
    // Two others of hers cover nothing any more.
    const int lapsed = Add("3", "Y", "5.3.2014", 20, 4'000, "5.3.2015", {{"HolderInternalNo", 2}}),
              matured = Add("4", "Y", "5.3.2000", 20, 4'000, "5.3.2020", {{"HolderInternalNo", 2}});
    // Only one yearly premium was paid on this one, so no cover is left to claim and the message
    // is another. The next one had matured in 2020, before the death, and that reason comes first.
    EXPECT_EQ(Refused([&] { Letter(lapsed, "10.6.2024"); }), "The client has died");
    EXPECT_EQ(Refused([&] { Letter(matured, "10.6.2024"); }), "This Policy is Matured");
}

TEST_P(SurrenderForm, ADayInThePastCountsThePremiumsDueByThen)
{
    const auto valuesOn = [&](const char* firstUnpaid, const char* date) {
        const print::Blocks body = Letter(Add(firstUnpaid, "Y", "5.3.2010", 20, 4'000, firstUnpaid), date).body;
        return After(body, "Surrender Value :") + After(body, "Paidup Value :") + After(body, "Vested Bonus :") + After(body, "Loan Available :");
    };
    // By 10.6.2015 six premiums had fallen due, those of 2010 to 2015. A policy paid up to 2025
    // must therefore look like one paid up to 5.3.2016, whereas one paid up to 5.3.2014 has only
    // four.
    EXPECT_EQ(valuesOn("5.3.2025", "10.6.2015"), valuesOn("5.3.2016", "10.6.2015"));
    EXPECT_NE(valuesOn("5.3.2025", "10.6.2015"), valuesOn("5.3.2014", "10.6.2015"));
}

TEST_P(SurrenderForm, ADayInThePastHasTheTermsOfThen)
{
    const int policy = Add("1", "Y", "5.3.2010", 20, 4'000, "5.3.2023");
    Convert(policy, D("5.3.2023"), {{"SumAssured", 50'000}, {"Mode", "H"}, {"Premium", 1'100}});
    Deposit(policy, D("5.3.2023"), 1);
    Convert(policy, D("5.9.2023"), {{"Mode", "P"}, {"Premium", 12'000}});
    Deposit(policy, D("5.10.2023"), 1);
    for (const auto& [date, terms] : {std::pair("10.6.2022", "Yly 1,00,000.00 4,000.00"),
                                      {"10.4.2023", "Hly 50,000.00 1,100.00"},
                                      {"10.9.2023", "Hly 50,000.00 1,100.00"},
                                      {"10.10.2023", "One 50,000.00 12,000.00"}}) {
        const print::Blocks body = Letter(policy, date).body;
        EXPECT_EQ((After(body, "Mode :") + After(body, "Sum Assured :") + After(body, "Premium :")).join(' '), terms);
    }
}

TEST_P(SurrenderForm, ADayInThePastHasTheLoanOfThen)
{
    const int policy = Add("1", "Y", "5.3.2010", 20, 4'000, "5.3.2025");
    Lend(policy, "1.6.2022", 3'000, "5.9.2022", 75, 140);
    Lend(policy, "1.6.2023", 8'000, "5.9.2023", 200, 380);
    // The second loan takes the place of the first: from 1.6.2023 on, that day included, it is
    // 8,000 and not 11,000.
    for (const auto& [date, loan] : {std::pair("31.5.2022", "0.00"), {"31.5.2023", "3,000.00"}, {"1.6.2023", "8,000.00"}, {"10.6.2024", "8,000.00"}})
        EXPECT_EQ(After(Letter(policy, date).body, "Loan Already Taken :").join(' '), loan) << date;
}

TEST_P(SurrenderForm, ATypedPolicyIsPaidUpToTheDayUnlessItSaysMore)
{
    EntityModule module(*db, SurrenderValueLetter());
    const Row form = TypeByHand(module, {{"HolderInternalNo", 2},
                                         {"PlanInternalNo", 14},
                                         {"DOC", D("1.3.2018")},
                                         {"Term", 20},
                                         {"PremiumPayiTerm", 20},
                                         {"Mode", "Y"},
                                         {"SumAssured", 100'000},
                                         {"Premium", 5'000}});
    // Seven premiums fell due from 1.3.2018 to 1.3.2024. Less the first there are six of 5,000,
    // and 30 % of 30,000 is 9,000.
    EXPECT_EQ(form.Text("surrender"), "9,000.00") << "30 % of six premiums; the first one doesn't count";
    form["FUP"] = D("1.3.2022");
    // Now the premiums of 2018 to 2021 are paid. Less the first that leaves three, and 30 % of
    // 15,000 is 4,500.
    EXPECT_EQ(form.Text("surrender"), "4,500.00");
    // The refusal comes from the assignment itself and doesn't wait for the letter.
    EXPECT_EQ(Refused([&] { form["FUP"] = D("1.3.9021"); }), "F. U. P. is out of range");
    for (const char* missing : {"Premium", "SumAssured", "Term"}) {    // Without its term it would be one for life.
        form[missing] = QVariant();
        EXPECT_THROW(module.entity.report(form), DatabaseError) << missing;
    }
}

TEST_P(SurrenderForm, AsksForTheBirthDateWhereTheValueGoesByIt)
{
    EntityModule module(*db, SurrenderValueLetter());
    // Neither a client nor a birth date is entered, so the form has nowhere to take the age from.
    const Row form = TypeByHand(module, {{"PlanInternalNo", 802},
                                         {"DOC", D("1.3.2018")},
                                         {"Term", 20},
                                         {"PremiumPayiTerm", 20},
                                         {"Mode", "Y"},
                                         {"SumAssured", 500'000},
                                         {"Premium", 25'000}});
    EXPECT_EQ(Refused([&] { module.entity.report(form); }), "Please enter the birth date");
}

TEST_P(SurrenderForm, ARemarkGoesToTheClientForWhomItWasWritten)
{
    const int his = Add("1", "Y", "5.3.2014", 20, 4'000, "5.3.2025"),
              hers = Add("2", "Y", "5.3.2014", 20, 4'000, "5.3.2025", {{"HolderInternalNo", 2}});
    EntityModule module(*db, SurrenderValueLetter());
    module.FormRefresh();
    const Row form = module.Set().Current();
    // Typed while no policy is chosen, so it goes to the first one that is, and from then on
    // belongs to that client.
    form["remark"] = "Your cheque has come back.";
    form["record"] = his;
    EXPECT_TRUE(Says(module.entity.report(form).body, "cheque")) << "typed ahead";
    form["record"] = hers;
    EXPECT_FALSE(Says(module.entity.report(form).body, "cheque"));
    form["remark"] = "Your bond is here.";
    // Passing through an empty record must not turn her remark into one typed ahead, which the
    // next client would then get.
    form["record"] = QVariant();
    form["record"] = his;
    EXPECT_FALSE(Says(module.entity.report(form).body, "bond")) << "whatever was shown in between";
}
