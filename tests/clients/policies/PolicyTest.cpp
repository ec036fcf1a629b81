/*
 * Uses the policy module as its dialog would: a test sets columns of the current row, reads what
 * the others became, saves, and looks at refusals, questions and stored rows. The fixture brings
 * the database, the people, the answers and Enter, which starts a new policy of plan 814. Many
 * tests save and show the policy again before they change it, because a stored policy keeps
 * figures that a new one would work out anew. After a change to the tariff tables a test calls
 * ForgetTariff, or the module could go on with the rates it had read.
 */
#include "clients/Masters.h"
#include "clients/others/OtherPolicy.h"
#include "clients/policies/PolicyBook.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Codes.h"
#include "plans/RiderNo.h"
#include "platform/data/RecordSet.h"
#include "platform/system/Tr.h"
#include "support/Cells.h"

class PolicyEntry : public PolicyBook {};
BOTH_ENGINES(PolicyEntry);

TEST_P(PolicyEntry, FollowsThePlan)
{
    EntityModule module(*db, Policy());
    module.FormRefresh();
    const Row p = module.Set().Current();
    EXPECT_EQ(p.Text("AgencyCode"), "0123A") << "the only agency";
    EXPECT_FALSE(p.In("InsuranceTransaction").Has("Date")) << "few policies begin on the day on which they are entered";
    // The plan, the sum and the mode are typed while the policy still has neither a life nor a
    // date. The module has to wait for them without a word.
    for (const auto& [column, value] : {std::pair<const char*, int>{"PlanInternalNo", 814}, {"SumAssured", 2'00'000}}) p[column] = value;
    p["Mode"] = "Y";
    EXPECT_EQ(answers.said, QStringList()) << "the life may be chosen last";

    Enter(module, "958999001", {2016, 12, 26});
    const Row entered = module.Set().Current();
    EXPECT_EQ(entered.Date("CompletionDate"), QDate(2016, 12, 26));
    EXPECT_EQ(entered.Int("ProposerInternalNo"), client);
    EXPECT_EQ(entered.Text("AgeProof"), "PANCA");
    EXPECT_EQ(module.Offered(entered, "Term")->size(), 2u);
    EXPECT_EQ(entered.Int("PremiumPayiTerm"), 20) << "the only one";
    // A column for which just one value is offered is filled in and counts as settled.
    EXPECT_TRUE(entered.IsSettled("PremiumPayiTerm"));
    // Enter was given no first unpaid date, so the module proposes the second yearly one:
    // 26/12/2016 gives 26/12/2017.
    EXPECT_EQ(entered.Date("LastUnPaidPremium"), QDate(2017, 12, 26));
    // The proposed accident cover is as high as the sum assured.
    EXPECT_EQ(entered.Amount("AccidentAmount"), Money(2'00'000));
    // 50 for a thousand, a little less for the year and the sum, and 1 for accidents
    EXPECT_GT(entered.Amount("Premium"), Money(9'000));
    // The sum is 200 thousands: 200 x 50 is 10,000, and 200 x 1 for accidents makes 10,200. The
    // reductions have to bring the premium below that.
    EXPECT_LT(entered.Amount("Premium"), Money(10'200));
    EXPECT_EQ(entered.Amount("SuggestedPremium"), entered.Amount("Premium"));

    // The first unpaid date follows the commencement until it is typed.
    const Row header = module.Set("InsuranceTransaction").Current();
    header["Date"] = QDate(2016, 8, 31);
    EXPECT_EQ(entered.Date("LastUnPaidPremium"), QDate(2017, 8, 31));
    // From here on the date counts as typed, so the next commencement leaves it alone.
    entered["LastUnPaidPremium"] = QDate(2025, 8, 31);
    header["Date"] = QDate(2016, 9, 30);
    EXPECT_EQ(entered.Date("LastUnPaidPremium"), QDate(2025, 8, 31));
    for (const char* mode : {"P", "Q"}) {
        entered["Mode"] = mode;
        // A single premium leaves no unpaid date, so P clears it. The typed one is not forgotten
        // and comes back with Q.
        EXPECT_EQ(entered.Date("LastUnPaidPremium"), QString(mode) == "P" ? QDate() : QDate(2025, 8, 31));
    }
    entered["Mode"] = "E";
    EXPECT_TRUE(entered.Bit("ECS"));

    // Another life may have the same terms, or none.
    entered["HolderInternalNo"] = wife;
    EXPECT_EQ(entered.Int("Term"), 20);
    EXPECT_EQ(answers.said, QStringList());
    // The commencement is 30/09/2016 by now. He is 76 years and nine months old, and the message
    // says 77, since the age is taken at the nearest birthday.
    AddMember(13, "Old Patil", {1940, 1, 1});
    entered["HolderInternalNo"] = 13;
    EXPECT_EQ(answers.said, QStringList("Plan 814 is not applicable for members of age 77"));
}

// The proposer follows the life assured if that life is of age on the commencement. Once the user
// has chosen another proposer, he stays whoever the life is.
TEST_P(PolicyEntry, AnAdultProposesForHimselfAndAChildDoesNot)
{
    AddMember(14, "Anil Patil", {2010, 6, 10});
    EntityModule module(*db, Policy());
    // Each call starts a new policy and sets the date before the life, because the age depends on
    // both. No proposer reads as 0.
    const auto proposer = [&](int holder, QDate doc) {
        module.FormRefresh();
        const Row p = module.Set().Current();
        module.Set("InsuranceTransaction").Current()["Date"] = doc;
        p["HolderInternalNo"] = holder;
        return p.Int("ProposerInternalNo");
    };
    EXPECT_EQ(proposer(client, {2026, 6, 10}), client);
    // Born on 10/06/2010, he is 16 on that day and can't propose.
    EXPECT_EQ(proposer(14, {2026, 6, 10}), 0);

    // Corrected, or entered before the date, he proposes for himself as well.
    EXPECT_EQ(proposer(client, {}), 0);
    const Row p = module.Set().Current();
    // Without a date nobody's age could be told and the proposer stayed empty. The date alone
    // makes up for it, though the life was chosen earlier.
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 6, 10);
    EXPECT_EQ(p.Int("ProposerInternalNo"), client);
    p["HolderInternalNo"] = wife;
    EXPECT_EQ(p.Int("ProposerInternalNo"), wife);
    p["ProposerInternalNo"] = client;
    // The way through the child is the hard part: it must neither clear the chosen proposer nor
    // make the module forget that he was chosen.
    p["HolderInternalNo"] = 14;
    p["HolderInternalNo"] = wife;
    EXPECT_EQ(p.Int("ProposerInternalNo"), client) << "another proposer was chosen";
}

TEST_P(PolicyEntry, AnOlderAgeProofShowsItsText)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26});
    module.FormSave();
    for (const auto& [code, text] : {std::pair{"PASS", "Passport"}, {"E", "S I Card ESI"}}) {
        // The codes are written past the module, as if an earlier record had them. The list is
        // then asked for this very row, and has to give a text for the code that the row holds.
        db->Run("update PolicyProposal set AgeProof = :code", {{"code", code}});
        module.FormShowRecord(QVariant(module.Key()));
        EXPECT_EQ(codes::Text(*module.Offered(module.Set().Current(), "AgeProof"), code), text);
    }
}

// A typed premium gives way to the tariff when the terms change, as long as the policy is new.
// Once it is stored, its premium is taken as that of the paper, and only SuggestedPremium follows
// the tariff.
TEST_P(PolicyEntry, ATypedPremiumStaysOnAStoredPolicy)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2026, 6, 1});
    Row p = module.Set().Current();
    const Money suggested = p.Amount("Premium");
    p["Premium"] = Money(9'000);
    EXPECT_EQ(p.Amount("Premium"), Money(9'000));
    // In this tariff 15 years cost the same as the term before, so the premium is expected to
    // return to the first suggestion.
    p["Term"] = 15;
    EXPECT_EQ(p.Amount("Premium"), suggested) << "it follows while the policy is new";
    p["Premium"] = Money(9'000);
    module.FormSave();

    module.FormShowRecord(module.Key());
    p = module.Set().Current();
    // Showing a record works out the suggestion, but that must not count as a change by the user.
    EXPECT_FALSE(module.Changed());
    EXPECT_EQ(p.Amount("SuggestedPremium"), suggested);
    p["Term"] = 20;
    EXPECT_EQ(p.Amount("Premium"), Money(9'000));
}

TEST_P(PolicyEntry, KeepsAModeThatTheInsurerHasWithdrawn)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2026, 6, 1});
    module.FormSave();
    // The mode goes from the tariff while the policy still has it. New years are then typed, so
    // the save has to look at the terms again and must not refuse the stored mode.
    db->Run("delete from Mode where PlanInternalNo = 814 and Mode = 'Y'");
    plans::ForgetTariff();
    module.FormShowRecord(module.Key());
    const Row p = module.Set().Current();
    p["PolicyNo"] = "958999002";
    for (const char* years : {"Term", "PremiumPayiTerm"}) p[years] = 21;
    module.FormSave();
    EXPECT_EQ(db->Value("select PolicyNo || Mode from PolicyProposal"), "958999002Y");
}

// One save writes the policy, the header in InsuranceTransaction and the dues. Policy and header
// have the same key, which is why one value serves the three queries.
TEST_P(PolicyEntry, IsSavedWithItsDues)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26}, {2024, 12, 26});
    module.FormSave();
    const Values key{{"key", module.Key()}};
    // The term is 20 years from 2016, so the last premium falls in 2035, a year before the end.
    // From 2024 to 2035, both included, that is 12.
    EXPECT_EQ(db->Int("select count(*) from PremiumDue where PolicyPropInternalNo = :key", key), 12);    // 2024 to 2035
    EXPECT_EQ(db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :key", key), "R");
    EXPECT_EQ(db->Value("select Type || No from InsuranceTransaction where TransactionInternalNo = :key", key), "POL1");
}

// Each case spoils one valid policy and names the message and the field that the user is led to.
// Most of these faults could also be typed together, but one at a time shows which rule speaks.
TEST_P(PolicyEntry, RefusesInWordsThatHelp)
{
    struct Case {
        // The row is passed by value, yet the change reaches the module: a Row refers to the
        // record and does not hold a copy of it.
        std::function<void(Row)> change;
        QString message, field;
    };
    const std::vector<Case> cases{
        {[](Row p) { p["PlanInternalNo"] = QVariant(); }, "Please select plan no", "PlanInternalNo"},
        {[](Row p) { p["Mode"] = "P"; }, "Please enter correct Mode. This plan does not allow the selected mode", "Mode"},
        {[](Row p) { p["LastUnPaidPremium"] = QDate(2016, 12, 25); },
         "Policy commencement date must be greater than or equal to First Unpaid Premium date. Please enter an F. U. P. that is not before the Comm. "
         "Date",
         "LastUnPaidPremium"},
        {[](Row p) { p["LastUnPaidPremium"] = QVariant(); },
         "Policy commencement date must be greater than or equal to First Unpaid Premium date. Please enter an F. U. P. that is not before the Comm. "
         "Date",
         "LastUnPaidPremium"},
        {[](Row p) { p["HolderInternalNo"] = QVariant(); }, "Life Assured must be entered", "HolderInternalNo"},
        {[](Row p) { p["HolderInternalNo"] = p["ProposerInternalNo"] = 14; }, "Proposer can't be a minor", "ProposerInternalNo"},
        {[](Row p) { p["PolicyNo"] = QVariant(); }, "Policy No must have a value", "PolicyNo"},
        {[](Row p) { p["AgencyInternalNo"] = QVariant(); }, "Agency Name must have a value", "AgencyInternalNo"},
        {[](Row p) { p["Premium"] = Money(); }, "Invalid Premium Amount", "Premium"},
        {[](Row p) { p["AccidentAmount"] = Money(3'00'000); }, "With this sum assured the plan covers accidents for 2,00,000 at most",
         "AccidentAmount"},
        {[](Row p) { p["PlanInternalNo"] = 836, p["Term"] = 10, p["PremiumPayiTerm"] = 25, p["Mode"] = "Y", p["Premium"] = Money(9'000); },
         "Premiums can't be paid for longer than the term. Please correct the term or the premium paying term", "PremiumPayiTerm"},
    };
    // The case of the minor proposer needs him, and he has to be there before the loop. He is six
    // years old at the commencement.
    AddMember(14, "Anil Patil", {2010, 6, 10});
    EntityModule module(*db, Policy());
    for (const Case& c : cases) {
        // Starting anew drops the fault of the case before. The number can be used again because
        // no case gets as far as being stored.
        Enter(module, "958999001", {2016, 12, 26});
        c.change(module.Set().Current());
        // Message and field are compared as one text, with " @" between them, so a right message
        // at the wrong field fails too.
        EXPECT_EQ(RefusalWithField([&] { module.FormSave(); }), c.message + " @" + c.field);
    }
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal"), 0);

    // A life without a birth date.
    Enter(module, "958999001", {2016, 12, 26});
    // The date is removed after the life was chosen. The save therefore has to look at the member
    // again and can't rely on what it knew when the policy was entered.
    db->Run("update Member set BirthDate = null where MemberInternalNo = 11");
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }),
              "Life Assured Birth date not entered. Please make sure Birth date of Life Assured is entered in Family member");
    // A plan that nothing is known of can't be chosen.
    EXPECT_EQ(RefusalOf([&] { module.Set().Current()["PlanInternalNo"] = 999; }), "Please select plan no");
    // The refused plan is not left in the row: the one before it is back.
    EXPECT_EQ(module.Set().Current().Int("PlanInternalNo"), 814);
}

// A sum below the least one is asked about, not refused outright. With no for an answer the save
// stops and the typed sum stays in the row; with yes the same sum is stored.
TEST_P(PolicyEntry, WarnsOfUnderwriting)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26});
    module.Set().Current()["SumAssured"] = Money(50'000);    // the least is a lakh
    answers.yes = false;
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "stopped");
    // A single question has to carry both the reason and the limit.
    ASSERT_EQ(answers.said.size(), 1);
    for (const char* words : {"Sum assured too low", "Lowest sum assured : 1,00,000"}) EXPECT_TRUE(answers.said[0].contains(words)) << words;
    EXPECT_EQ(module.Set().Current().Amount("SumAssured"), Money(50'000));
    answers.yes = true;
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal"), 1);
}

TEST_P(PolicyEntry, WarnsOfAFirstUnpaidDateOnWhichNothingIsDue)
{
    // Each is a mode, a first unpaid date and whether it is warned of, for a policy from
    // 31/08/2016. A short month counts with its last day, so 28/02/2025 is a quarterly date. The
    // 28th of August passes as well, but the 27th does not. Half-yearly premiums fall in February
    // and August, so November is wrong. The end of the term, 31/08/2036, is accepted, for then all
    // is paid; 2052 is beyond it.
    const std::vector<std::tuple<const char*, QDate, bool>> cases{
        {"Y", {2025, 8, 31}, false}, {"Y", {2025, 8, 28}, false}, {"Y", {2025, 9, 30}, true}, {"Q", {2025, 2, 28}, false},
        {"H", {2025, 11, 30}, true}, {"Y", {2036, 8, 31}, false}, {"Y", {2052, 8, 31}, true}, {"Q", {2025, 8, 27}, true}};
    EntityModule module(*db, Policy());
    int number = 958'999'000;
    for (const auto& [mode, fup, warns] : cases) {
        Enter(module, QString::number(++number), {2016, 8, 31});
        module.Set().Current()["Mode"] = mode;
        module.Set().Current()["LastUnPaidPremium"] = fup;
        // Cleared just before the save, so that remarks made while the columns were typed don't
        // count.
        answers.said.clear();
        module.FormSave();
        EXPECT_EQ(answers.said.join(' ').contains("F. U. P. is no due date"), warns) << number;
    }
    // That of a stored policy moves along when its commencement is corrected.
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2016, 8, 30);
    answers.said.clear();
    module.FormSave();
    EXPECT_FALSE(answers.said.join(' ').contains("F. U. P. is no due date"));
    // The last case left 27/08/2025. With the commencement on the 30th the date becomes the 30th
    // as well and is a due date again, so there is nothing to warn of.
    EXPECT_EQ(module.Set().Current().Date("LastUnPaidPremium"), QDate(2025, 8, 30));

    Enter(module, "958999010", {2016, 8, 31});
    module.Set().Current()["Mode"] = "Q";
    // Quarterly from 31/08 there is a premium at the end of November, so this date is right until
    // the mode becomes H.
    module.Set().Current()["LastUnPaidPremium"] = QDate(2025, 11, 30);
    module.FormSave();
    module.Set().Current()["Mode"] = "H";
    answers.said.clear();
    module.FormSave();
    EXPECT_TRUE(answers.said.join(' ').contains("F. U. P. is no due date")) << "another mode has other dates";
    // The date was saved with H in spite of the warning, so other years alone don't bring it up
    // again. Nine years do: they end on 31/08/2025, before the unpaid date of 30/11/2025.
    for (const auto& [years, warns] : {std::pair{15, false}, {9, true}, {20, false}}) {
        for (const char* column : {"Term", "PremiumPayiTerm"}) module.Set().Current()[column] = years;
        answers.said.clear();
        module.FormSave();
        EXPECT_EQ(answers.said.join(' ').contains("F. U. P. is no due date"), warns) << years << " years";
    }
}

// Reads what the save objects to, and saves all the same.
struct Reader : Answers {
    // True lets the save go on. The full texts are kept, so a test can pick out the one it is
    // about and ignore the others.
    bool PassesOver(const std::vector<Objection>& objections) override
    {
        for (const Objection& objection : objections) said << objection.full;
        return true;
    }
};

// It was proposed for a slip in the mode or the commencement, or typed from the insurer's paper: only the user knows.
TEST_P(PolicyEntry, AsksAboutAFirstUnpaidPremiumOfOtherTerms)
{
    const QDate march(2026, 3, 15);
    // A policy is stored with the wrong day or mode and then corrected. In the first case the
    // yearly mode had proposed 15/03/2027. That is a quarterly date too and stays, which makes a
    // year count as paid, whereas the second quarterly premium is due on 15/06/2026. The user is
    // told both dates. In the second case 30/11/2026 comes from a quarter after 31/08, as November
    // has no 31st.
    const struct {
        QDate wrongDay;
        const char* wrongMode;
        QDate day;
        const char* mode;
        QString counted, second;    // none: nothing is asked
        // Either of these means that the user gave the date himself, on entry or along with the
        // correction. Then there is nothing to ask.
        QDate typed = {}, typedLater = {};
    } cases[] = {{march, "Y", march, "Q", "15/03/2027", "15/06/2026"},
                 {{2026, 8, 31}, "Q", {2026, 8, 31}, "Y", "30/11/2026", "31/08/2027"},
                 {march, "S", march, "E", "", ""},
                 {{2026, 12, 15}, "Y", {2025, 12, 15}, "Y", "15/12/2027", "15/12/2026"},
                 {{2025, 12, 15}, "Y", {2026, 12, 15}, "Y", "15/12/2026", "15/12/2027"},
                 {march, "H", {2026, 3, 20}, "H", "", ""},    // The ledger moves it along.
                 {march, "Y", march, "Q", "", "", {2028, 3, 15}},
                 {march, "Y", march, "Q", "", "", {}, {2026, 9, 15}}};
    // From here on this object takes what is said, in place of the answers that the fixture has.
    Reader reader;
    EntityModule module(*db, Policy());
    int number = 958'999'000;
    for (const auto& c : cases) {
        Enter(module, QString::number(++number), c.wrongDay, c.typed);
        if (!c.typed.isValid()) module.Set().Current()["Mode"] = c.wrongMode;
        module.FormSave();
        // The policy is shown again, so the correction is made to a stored policy and not to one
        // still being entered.
        module.FormShowRecord(module.Key());
        module.Set("InsuranceTransaction").Current()["Date"] = c.day;
        module.Set().Current()["Mode"] = c.mode;
        if (c.typedLater.isValid()) module.Set().Current()["LastUnPaidPremium"] = c.typedLater;
        // The first save may have had remarks of its own. Only those of the second one matter.
        reader.said.clear();
        module.FormSave();
        const QString told = "Premiums before " + c.counted + " count as paid. If only the first one was paid, the F. U. P. is " + c.second +
                             ". Please compare it with the policy.";
        EXPECT_EQ(reader.said.filter("F. U. P."), c.second.isEmpty() ? QStringList() : QStringList(told)) << number;
        if (!c.second.isEmpty()) {
            // The question changes nothing by itself: once it is passed over, the date that was
            // asked about is the one stored.
            EXPECT_EQ(module.Set().Current().Date("LastUnPaidPremium").toString(DisplayDateFormat), c.counted) << number;
        }
        reader.said.clear();
        // A save for some other reason must not repeat the question.
        module.Set().Current()["Nominee"] = "Sunita Patil";
        module.FormSave();
        EXPECT_EQ(reader.said.filter("F. U. P."), QStringList()) << "it was answered";
    }
    Enter(module, "958999100", march);
    for (const auto& [column, value] : Values{{"PlanInternalNo", 823}, {"PremiumPayiTerm", 20}, {"Premium", 50'000}})
        module.Set().Current()[column] = value;
    module.FormSave();
    module.FormShowRecord(module.Key());
    // P has no unpaid date at all, so a second premium can't be named, although the mode was
    // corrected here as well.
    module.Set().Current()["Mode"] = "P";
    reader.said.clear();
    module.FormSave();
    EXPECT_EQ(reader.said.filter("F. U. P."), QStringList()) << "a single premium has no second one";
}

// Premiums that were typed from the insurer's paper stay without a word.
TEST_P(PolicyEntry, AsksAboutThePremiumOfOtherTerms)
{
    Reader reader;
    EntityModule module(*db, Policy());
    int number = 958'999'000;
    // In each case column and right are the correction. A typed premium of 0 means that the
    // proposed one was stored, an empty told that no question is expected, and a rider of 0 that
    // there is none. With the critical illness rider 5,150 is asked about: the 4,850 of the first
    // case and 300, which is half of the rider's 600 a year.
    for (const auto& [column, right, typed, told, rider] : {std::tuple("Mode", QVariant("H"), 0, "4,850.00", 0),
                                                            {"SumAssured", 3'00'000, 0, "14,400.00", 0},
                                                            {"Mode", "H", 9'650, "", 0},
                                                            {"Nominee", "Sunita Patil", 0, "", 0},
                                                            // The rider has followed the terms by then.
                                                            {"Mode", "H", 0, "5,150.00", plans::newCriticalIllness},
                                                            {"Term", 15, 0, "10,200.00", plans::newTermRider}}) {
        Enter(module, QString::number(++number), {2026, 3, 15});
        if (rider) {
            const Row line = module.Set("PolicyProposalRider").Add();
            for (const auto& [name, value] : Values{{"HolderInternalNo", client},
                                                    {"RiderInternalNo", rider},
                                                    {"Term", 20},
                                                    {"PremiumPayingTerm", 20},
                                                    {"SumAssured", 2'00'000},
                                                    {"Premium", 600}})
                line[name] = value;
        }
        // It comes after the rider, so that nothing on the rider's line can replace the typed
        // premium. 9,650 is then kept without a question.
        if (typed) module.Set().Current()["Premium"] = Money(typed);
        module.FormSave();
        module.FormShowRecord(module.Key());
        module.Set().Current()[column] = right;
        reader.said.clear();
        module.FormSave();
        const QString question = reader.said.filter("The premium is still").join(' ');
        // Cuts the new premium out of the sentence. If nothing was asked, the text is empty and so
        // is the result, which is what the cases without a question expect.
        EXPECT_EQ(question.section("For the new ones it is ", 1).section(". Please", 0, 0), QString(told)) << column;
    }
}

TEST_P(PolicyEntry, AnInBuiltAccidentBenefitTakesNoAmount)
{
    db->Run("update InsurancePlan set InBuiltAccident = 1 where PlanInternalNo = 814");
    plans::ForgetTariff();
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26});
    // The amount can be typed. It is the save that refuses it.
    module.Set().Current()["AccidentAmount"] = Money(3'00'000);
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "This Plan has InBuilt Accident Benefit. Accident Amount should be equal to 0");
}

// Plan 131 gives a life 5,00,000 at most.
TEST_P(PolicyEntry, AStoredPolicyCountsOnceTowardsALimit)
{
    EntityModule module(*db, Policy());
    // Enter fills in a policy of plan 814, so the plan and the terms that go with it are replaced
    // one by one, and the premium last.
    const auto enter = [&](const char* number) {
        Enter(module, number, {2001, 12, 26});
        const Row p = module.Set().Current();
        p["PlanInternalNo"] = 131;
        p["Term"] = 25;
        p["PremiumPayiTerm"] = 25;
        p["SumAssured"] = Money(3'00'000);
        p["Mode"] = "Y";
        p["Premium"] = Money(15'000);
    };
    const auto isTooMuch = [&] {
        answers.said.clear();
        module.FormSave();
        return answers.said.join(' ').contains("Too much cover on this life");
    };
    // Yes to the question lets both policies be stored, which the sums below depend on.
    answers.yes = true;
    enter("958999001");
    EXPECT_FALSE(isTooMuch());
    module.FormShowRecord(module.Key());
    module.Set().Current()["Premium"] = Money(15'100);
    // The policy is already among the stored ones. If its 3,00,000 were added to themselves,
    // 6,00,000 would be over the limit and this save would be objected to.
    EXPECT_FALSE(isTooMuch());
    enter("958999002");
    // Now there really are two policies of 3,00,000 on one life, 6,00,000 in all.
    EXPECT_TRUE(isTooMuch());
}

TEST_P(PolicyEntry, ANewPolicyKnowsWhatThePeopleSaidOnTheLatestOne)
{
    EntityModule module(*db, Policy());
    int number = 958'999'000;
    // Stored on purpose out of order: the client's policy of 2016 is entered after that of 2018,
    // and his wife's are later than both. Neither the last one entered nor the latest one of
    // anybody will do; it has to be the latest of this life.
    for (const auto& [holder, year, code, nominee, relation] : {std::tuple(client, 2018, "E18", "Amit", "Son"),
                                                                {client, 2016, "E16", "Amit", "Nephew"},
                                                                {wife, 2019, "E19", "Anil", "Brother"},
                                                                {wife, 2020, "E20", "Amit", "Nephew"}}) {
        Enter(module, QString::number(++number), {year, 12, 26}, {2026, 12, 26});
        const Row p = module.Set().Current();
        for (const auto& [column, value] : Values{{"HolderInternalNo", holder},
                                                  {"Term", 20},
                                                  {"Premium", 9'000},
                                                  {"EmployeeCode", code},
                                                  {"PaysheetCode", QString("P") + code},
                                                  {"Nominee", nominee},
                                                  {"AgeOfNominee", 7},
                                                  {"Appointee", "Sunita Patil"},
                                                  {"RelationWithNominee", relation}})
            p[column] = value;
        module.FormSave();
    }
    Enter(module, "958999010", {2021, 12, 26});
    const Row p = module.Set().Current();
    EXPECT_EQ(p.Text("EmployeeCode") + ' ' + p.Text("PaysheetCode"), "E18 PE18");
    p["Nominee"] = "Amit";
    p["Appointee"] = "Sunita Patil";
    // The policy of 2016 calls the same nominee a nephew. That of 2018 is the later one and wins.
    EXPECT_EQ(p.Text("RelationWithNominee"), "Son");
    p["RelationWithNominee"] = "Stepson";
    // Another appointee makes the module look again at what it knows of these people. A relation
    // that was typed has to survive that.
    p["Appointee"] = "Anil";
    EXPECT_EQ(p.Text("RelationWithNominee"), "Stepson");
}

TEST_P(PolicyEntry, WhatWasSaidOfANomineeIsntTrueOfTheNext)
{
    AddMember(13, "Amit Patil", {2012, 1, 1});
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2026, 12, 26});
    const Row p = module.Set().Current();
    // Nominee is in the list twice, and the list is worked through in the order written. The last
    // entry puts another person in the place of the one whom the age and the relation describe.
    for (const auto& [column, value] :
         Values{{"Nominee", "Amit Patil"}, {"AgeOfNominee", 15}, {"RelationWithNominee", "Son"}, {"Nominee", "Sunita Patil"}})
        p[column] = value;
    // The age is that of her own record. Nothing is known of the relation, so it is empty and 38
    // is the whole text.
    EXPECT_EQ(p.Text("RelationWithNominee") + p.Text("AgeOfNominee"), "38");

    module.FormSave();
    const Row stored = module.Set().Current();
    // One letter less is the same nominee spelt right, so age, relation and appointee stay as they
    // were typed.
    for (const auto& [column, value] :
         Values{{"Nominee", "Asha Moree"}, {"AgeOfNominee", 12}, {"RelationWithNominee", "Niece"}, {"Appointee", "Anil"}, {"Nominee", "Asha More"}})
        stored[column] = value;
    EXPECT_EQ(stored.Text("RelationWithNominee") + stored.Text("AgeOfNominee") + stored.Text("Appointee"), "Niece12Anil") << "only spelt anew";
}

// A name alone does not say who the nominee is. He is looked for in the family of the life
// assured, so a change of the life can mean another person of that name, with another age.
TEST_P(PolicyEntry, ANomineeIsTheNamesakeInTheFamilyOfTheLifeAssured)
{
    AddMember(13, "Ravi Patil", {1968, 1, 1});
    AddMember(14, "Ravi Patil", {1995, 1, 1});
    AddMember(15, "Tapan Patil", {1985, 1, 1});
    // Two members share the nominee's name from here on. The one born in 1968 stays in the
    // client's family, the one born in 1995 goes to the family of member 15.
    db->Run("update Member set FamilyInternalNo = 2 where MemberInternalNo in (14, 15)");
    for (const Entity& entity : {Policy(), OtherPolicy()})
        for (const auto& [typed, age] : {std::pair(0, 31), {57, 57}}) {
            EntityModule module(*db, entity);
            module.FormRefresh();
            const Row p = module.Set().Current();
            p["HolderInternalNo"] = client;
            p["Nominee"] = "Ravi Patil";
            EXPECT_EQ(p.Int("AgeOfNominee"), 58);
            if (typed) p["AgeOfNominee"] = typed;
            p["HolderInternalNo"] = 15;
            EXPECT_EQ(p.Int("AgeOfNominee"), age) << qPrintable(entity.name);
        }

    EntityModule stored(*db, Policy());
    Enter(stored, "958999001", {2016, 12, 26}, {2027, 12, 26});
    for (const auto& [column, value] : Values{{"Nominee", "Ravi Patil"}, {"AgeOfNominee", 48}}) stored.Set().Current()[column] = value;
    stored.FormSave();
    // The wife belongs to the same family, so the nominee is still the same man and his stored 48
    // stays. With member 15 it is the other one, aged 31. Showing the record again drops the
    // change of the pass before.
    for (const auto& [holder, age] : {std::pair(wife, 48), {15, 31}}) {
        stored.FormShowRecord(stored.Key());
        stored.Set().Current()["HolderInternalNo"] = holder;
        EXPECT_EQ(stored.Set().Current().Int("AgeOfNominee"), age);
    }
}

TEST_P(PolicyEntry, AnotherModeLeavesTheAccidentAmountOfThePaper)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2026, 12, 26});
    const Row p = module.Set().Current();
    p["SumAssured"] = Money(1'20'00'000);
    // The proposed cover ends at 1,00,00,000, even though the sum assured is higher.
    EXPECT_EQ(p.Amount("AccidentAmount"), 1'00'00'000);
    p["AccidentAmount"] = Money(1'10'00'000);
    // A change of mode works out the premium again, but the cover that was typed has to stay,
    // though the module would have proposed less.
    p["Mode"] = "H";
    EXPECT_EQ(p.Amount("AccidentAmount"), 1'10'00'000);
}

TEST_P(PolicyEntry, AnAdultNomineeNeedsNoAppointee)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2026, 12, 26});
    const Row p = module.Set().Current();
    p["Nominee"] = "Amit";
    p["AgeOfNominee"] = 7;
    p["Appointee"] = "Sunita Patil";
    // She is an adult, but is put without a family. The module therefore can't tell that the
    // nominee is this member, and keeps the appointee.
    Put(*db, "Member", {{"MemberInternalNo", 20}, {"Name", "Anita"}, {"BirthDate", QDate(1990, 1, 1)}});
    p["Nominee"] = "Anita";
    EXPECT_EQ(p.Text("Appointee"), "Sunita Patil") << "she need not be the prospect of that name";
    p["Nominee"] = "Sunita Patil";
    // This nominee is in the family and of age, so the appointee is cleared.
    EXPECT_EQ(p.Text("Appointee"), "");
}

// A policy that is open in its dialog takes part when somebody corrects a member elsewhere. The
// row is not shown again in between, so the changes must reach it by themselves.
TEST_P(PolicyEntry, FollowsTheRecordsOfItsPeople)
{
    AddMember(14, "Ravi Patil", {1968, 1, 1});
    AddMember(15, "Ravi Patil", {2017, 5, 20});
    db->Run("update Member set FamilyInternalNo = 2 where MemberInternalNo = 14");
    // The rate at 45 is made to differ from its neighbours, or a corrected age might not be seen
    // in the premium.
    db->Run("update BasicPremium set Amount = 60 where PlanInternalNo = 814 and Age = 45");
    plans::ForgetTariff();
    const std::unique_ptr<EntityModule> module = MakeModule(*db, Policy());
    Enter(*module, "958999001", {2026, 12, 26});
    const Row p = module->Set().Current();
    const Money before = p.Amount("Premium");
    p["Nominee"] = "Ravi Patil";
    EXPECT_EQ(p.Int("AgeOfNominee"), 9) << "not his namesake in another family";
    // A second module saves the member while the policy is still being entered in the first.
    const auto correct = [&](int who, QDate born) {
        EntityModule member(*db, Member());
        member.FormShowRecord(who);
        member.Set().Current()["BirthDate"] = born;
        member.FormSave();
    };
    correct(client, {1981, 12, 1});
    // Born on 01/12/1981, he is 45 at the commencement. Ten more for a thousand on 2,00,000 is
    // about 2,000, and the bound leaves room for the reductions.
    EXPECT_GT(p.Amount("Premium"), before + 1'500);
    correct(15, {2016, 5, 20});
    // The nominee's own record counts as well: born a year earlier, he is a year older.
    EXPECT_EQ(p.Int("AgeOfNominee"), 10);
}

TEST_P(PolicyEntry, KeyTermsStayOnceOtherRecordsRestOnThem)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26}, {2024, 12, 26});
    module.FormSave();
    const QVariant policy = module.Key();
    // Shows the stored policy first, so a change that was refused before is gone, and then tries
    // just one column. An empty result means that it was saved.
    const auto change = [&](const char* column, const QVariant& value) {
        module.FormShowRecord(policy);
        module.Set().Current()[column] = value;
        return RefusalOf([&] { module.FormSave(); });
    };
    const QString refused = "Policy can't be Saved. To Edit the policy, Use Policy Conversion";
    EXPECT_EQ(change("LastUnPaidPremium", QDate(2025, 12, 26)), "");
    // A loan has the key of its header in InsuranceTransaction, so both are put with 900.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PLN"}, {"No", "1"}});
    Put(*db, "Loan", {{"LoanInternalNo", 900}, {"PolicyPropInternalNo", policy}});
    EXPECT_EQ(change("Nominee", "Sunita Patil"), "");
    EXPECT_EQ(module.Set().Current().Int("AgeOfNominee"), 38);
    // The sum is one of the terms that the loan rests on, and so it is refused, while the nominee
    // above could be changed.
    EXPECT_EQ(change("SumAssured", QVariant::fromValue(Money(3'00'000))), refused);
    EXPECT_EQ(change("AccidentAmount", QVariant()), "Accident  Amt must have a value");
    // The first unpaid date is not held by a loan, and moving it back is accepted too.
    EXPECT_EQ(change("LastUnPaidPremium", QDate(2024, 12, 26)), "") << "only deposits hold it";
    EXPECT_EQ(change("PolicyNo", "958999010"), "") << "a slip in the number can be corrected nowhere else";
    EXPECT_EQ(change("PolicyNo", "958999001"), "");
    Put(*db, "Conversion", {{"ConversionInternalNo", 902}, {"PolicyPropInternalNo", policy}, {"PlanInternalNo", 814}});
    EXPECT_EQ(change("PlanInternalNo", 815), refused) << "it is that of the conversion";
    // The conversion has served its purpose. It must not turn up among the related records that
    // the deletion lists below.
    db->Run("delete from Conversion");
    Put(*db, "Maturity", {{"MaturityInternalNo", 901}, {"PolicyPropInternalNo", policy}, {"MaturityType", "SB"}});
    Put(*db, "CommissionDetail", {{"CommissionDetailInternalNo", 1}, {"PolicyPropInternalNo", policy}});

    answers.said.clear();
    answers.yes = false;
    module.FormShowRecord(policy);
    EXPECT_EQ(RefusalOf([&] { module.FormDelete(); }), "stopped");
    // There is one question for all the related records, and it names each kind. No leaves
    // everything as it is.
    EXPECT_EQ(answers.said, QStringList("Maturity,\nLoan,\nCommission Receipt, Details exists for Policy No : 958999001\n"
                                        "Continuing deletion will delete all the related records also.\nDo you want to Continue deletion ?"));
    answers.yes = true;
    module.FormDelete();
    // The sum is 0 only if both counts are: the loan went with its policy.
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal") + db->Int("select count(*) from Loan"), 0);
}

// A minor has no accident cover, so nobody has chosen to have none. What other documents rest on stays.
TEST_P(PolicyEntry, APolicyOfASonThatIsHisFathersGetsAccidentCover)
{
    AddMember(13, "Amit Patil", {2010, 1, 1});
    // Without a loan the father gets the usual cover of 2,00,000. With one the stored amount stays
    // at 0, because another document may rest on it.
    for (const bool hasLoan : {false, true}) {
        EntityModule module(*db, Policy());
        Enter(module, hasLoan ? "958999002" : "958999001", {2026, 3, 15});
        for (const auto& [column, value] :
             {std::pair<const char*, int>{"HolderInternalNo", 13}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"Premium", 9'000}})
            module.Set().Current()[column] = value;
        module.FormSave();
        const QVariant policy = module.Key();
        if (hasLoan) {
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PLN"}, {"No", "1"}});
            Put(*db, "Loan", {{"LoanInternalNo", 900}, {"PolicyPropInternalNo", policy}});
        }
        module.FormShowRecord(policy);
        const Row p = module.Set().Current();
        EXPECT_EQ(p.Amount("AccidentAmount"), 0);
        p["HolderInternalNo"] = client;
        module.FormSave();
        EXPECT_EQ(module.Set().Current().Amount("AccidentAmount"), hasLoan ? 0 : 2'00'000);
        module.Set().Current()["HolderInternalNo"] = 13;
        // Going back to the son takes the cover away again, even after it has been saved for the
        // father.
        EXPECT_EQ(module.Set().Current().Amount("AccidentAmount"), 0) << "it was the son's after all";
    }
}

TEST_P(PolicyEntry, APolicyThatBeganWhileItsHolderWasAMinorLosesItsAccidentCover)
{
    // He comes of age on 01/06/2016. A policy of 10/06/2016 can have accident cover, one of
    // 10/06/2015 can't.
    AddMember(13, "Amit Patil", {1998, 6, 1});
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2017, 6, 10});
    for (const auto& [column, value] :
         {std::pair<const char*, int>{"HolderInternalNo", 13}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"Premium", 9'000}})
        module.Set().Current()[column] = value;
    module.FormSave();
    // Shows the stored policy before setting the day, so each call starts from what was last saved
    // and not from the day tried before.
    const auto dated = [&](QDate day) {
        module.FormShowRecord(module.Key());
        module.Set("InsuranceTransaction").Current()["Date"] = day;
        return module.Set().Current().Amount("AccidentAmount");
    };
    EXPECT_EQ(dated({2016, 6, 10}), 2'00'000);
    EXPECT_EQ(dated({2015, 6, 10}), 0);
    // Now the earlier day is stored along with a cover of 0. The next line checks that this 0 is
    // still known to come from his age and not from the user.
    module.FormSave();
    EXPECT_EQ(dated({2016, 6, 10}), 2'00'000) << "that was right after all";
    module.Set().Current()["AccidentAmount"] = 0;
    // A cover of 0 that was typed while he is of age is a choice. Another mode must not bring the
    // usual amount back.
    module.Set().Current()["Mode"] = "H";
    EXPECT_EQ(module.Set().Current().Amount("AccidentAmount"), 0) << "the paper names none";
    db->Run("update PolicyProposal set AccidentAmount = 100000");    // as its paper has it
    // The stored day is 10/06/2015, as the last changes were not saved. He is a minor before and
    // after this correction, so nothing about him changes and the amount of the paper stays.
    EXPECT_EQ(dated({2015, 7, 10}), 1'00'000);
}

// The life assured was a minor by his birth date, or the policy was entered for a minor, and the other way round. Or it was entered with a health
// plan, which has no such cover. Premium and cover stand on one paper, so the premium tells which one the policy has. One that fits neither leaves
// what nobody sees, while the dialog offers the usual cover.
TEST_P(PolicyEntry, AccidentCoverFollowsLifeAndPlanAsThePremiumSays)
{
    db->Run("update BasicPremium set Age = 16 where Age = 50");    // a child's rate
    plans::ForgetTariff();
    const QDate adult(1991, 6, 10), minor(2001, 6, 10);
    AddMember(13, "Amit Patil", minor);
    // Corrects the birth date through the member's own module, because it is that save which has
    // to reach the stored policies.
    const auto isBorn = [&](QDate day) {
        EntityModule member(*db, Member());
        member.FormShowRecord(client);
        member.Set().Current()["BirthDate"] = day;
        member.FormSave();
    };
    EntityModule module(*db, Policy());
    // Gives the premium that the tariff has for a life born on that day with that cover. The cases
    // below are built from these figures and don't repeat the tariff.
    const auto premiumOf = [&](QDate born, int cover) {
        isBorn(born);
        Enter(module, "958999001", {2016, 12, 26});
        module.Set().Current()["AccidentAmount"] = cover;
        return module.Set().Current().Amount("Premium");
    };
    // The order matters: the last call leaves an adult with full cover in the module, and that is
    // the policy which the next line saves.
    const Money ofMinor = premiumOf(minor, 0), without = premiumOf(adult, 0), withCover = premiumOf(adult, 2'00'000);
    module.FormSave();
    const QVariant policy = module.Key();

    // Each case stores a cover and a premium under the state before, then corrects it in two ways.
    // byBirthDate is the cover expected in the table after the member was saved, inDialog the one
    // expected in the row after another life was chosen. A premium 5 off the tariff still tells
    // which cover is meant. 9,999 fits neither, so the table keeps 0 and the dialog offers
    // 2,00,000. The last two cases change only the plan.
    const struct {
        QDate before, now;
        int cover;
        Money premium;
        int byBirthDate, inDialog;
        int plan = 814;
    } cases[]{{minor, adult, 0, withCover, 2'00'000, 2'00'000},
              {minor, adult, 0, withCover + 5, 2'00'000, 2'00'000},
              {minor, adult, 0, without, 0, 0},
              {minor, adult, 0, without - 5, 0, 0},
              {minor, adult, 0, 9'999, 0, 2'00'000},
              {minor, adult, 1'00'000, withCover, 1'00'000, 1'00'000},
              {adult, minor, 2'00'000, ofMinor, 0, 0},
              {adult, minor, 2'00'000, ofMinor + 5, 0, 0},
              {adult, minor, 2'00'000, withCover, 2'00'000, 2'00'000},
              {adult, adult, 0, without + 5, 0, 0, 903},
              {adult, adult, 0, withCover + 5, 0, 2'00'000, 903}};
    for (const auto& [before, now, cover, premium, byBirthDate, inDialog, plan] : cases) {
        // Writes past the module, so the figures are exactly those of the case and nothing is
        // worked out from them.
        const auto store = [&](int holder) {
            db->Run("update PolicyProposal set HolderInternalNo = :holder, AccidentAmount = :cover, Premium = :premium, PlanInternalNo = :plan",
                    {{"holder", holder}, {"cover", cover}, {"premium", QVariant::fromValue(premium)}, {"plan", plan}});
        };
        const std::string which = std::to_string(now.year()) + ", " + std::to_string(cover) + ", " + premium.ToText().toStdString();
        isBorn(before);
        store(client);
        isBorn(now);
        // The policy's own module has not been used since store ran. Whatever changed here was
        // changed by saving the member.
        EXPECT_EQ(db->Int("select AccidentAmount from PolicyProposal"), byBirthDate) << which;
        // The second way starts here. The client is an adult again, and member 13 stands for the
        // minor, so the correction is a change of life and not of a birth date.
        isBorn(adult);
        store(before == minor ? 13 : int(client));
        module.FormShowRecord(policy);
        module.Set().Current()["HolderInternalNo"] = now == minor ? 13 : int(client);
        module.Set().Current()["PlanInternalNo"] = 814;
        EXPECT_EQ(module.Set().Current().Amount("AccidentAmount"), inDialog) << which;
        // What follows is about the cover that an adult may have.
        if (now == minor) continue;
        module.Set().Current()["Premium"] = without;
        // The typed premium is the one without cover, so the amount goes back to what was stored.
        EXPECT_EQ(module.Set().Current().Amount("AccidentAmount"), cover) << "typed from the paper";
    }
}

// The premium on the paper, a few rupees off the tariff, tells whether it has accident cover. None has the cover of a wrong sum.
TEST_P(PolicyEntry, AccidentCoverIsThatOfTheRightSum)
{
    EntityModule module(*db, Policy());
    int number = 958999000;
    // Each call takes a new number. The row it returns is that of the open policy, so it is good
    // only until the next call.
    const auto enter = [&](int sum, int cover) {
        Enter(module, QString::number(++number), {2016, 12, 26});
        const Row p = module.Set().Current();
        p["SumAssured"] = sum;
        p["AccidentAmount"] = cover;
        return p;
    };
    for (const auto& [wrong, right] : {std::pair(2'05'000, 2'50'000), {2'50'000, 2'05'000}})
        for (const int cover : {right, 0}) {
            // Works out the premium of the right policy without saving it, and takes 5 off, as a
            // paper may differ a little from the tariff.
            const Money onPaper = enter(right, cover).Amount("Premium") - 5;
            // Stores the wrong sum, with a cover to match, but with the premium of the right one.
            // For 2,05,000 in place of 2,50,000 the cover must become 2,50,000 once the sum is
            // corrected, or 0 if the premium was worked out without any.
            enter(wrong, wrong)["Premium"] = onPaper;
            module.FormSave();
            module.FormShowRecord(module.Key());
            module.Set().Current()["SumAssured"] = right;
            EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "");
            EXPECT_EQ(module.Set().Current().Amount("AccidentAmount"), cover) << wrong;
        }
}

// Noticed only once its premiums were paid: the policy was entered for a namesake.
TEST_P(PolicyEntry, TheWrongLifeCanBeCorrectedLater)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26});
    // This is not the cover that the module would propose, so it would show if the change of life
    // had set the amount anew.
    module.Set().Current()["AccidentAmount"] = Money(50'000);
    module.FormSave();
    const QVariant policy = module.Key();
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PLN"}, {"No", "1"}});
    // The loan holds the key terms. The life is not one of them and can still be changed.
    Put(*db, "Loan", {{"LoanInternalNo", 900}, {"PolicyPropInternalNo", policy}});
    module.FormShowRecord(policy);
    const Row p = module.Set().Current();
    p["HolderInternalNo"] = wife;
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "");
    // The new life is stored, while the term and the accident cover are those of before.
    EXPECT_EQ(RowsOf(*db, "select HolderInternalNo, Term, AccidentAmount from PolicyProposal"), QStringList("12|20|50000"));
}

TEST_P(PolicyEntry, DepositsHoldTheirOwnPolicyOnly)
{
    EntityModule module(*db, Policy());
    QVariantList policies;
    for (const char* number : {"958999001", "958999002"}) {
        Enter(module, number, {2016, 12, 26}, {2024, 12, 26});
        module.FormSave();
        policies << module.Key();
    }
    // The deposit belongs to the second policy. The first is there to show that its date can still
    // be moved.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "PDP"}, {"No", "1"}});
    Put(*db, "PremiumDeposit",
        {{"PremiumDepositInternalNo", 900}, {"PremiumDepositDetailInternalNo", 1}, {"PolicyPropInternalNo", policies[1]}, {"DepositType", "T"}});
    for (const QVariant& policy : policies) {
        module.FormShowRecord(policy);
        module.Set().Current()["LastUnPaidPremium"] = QDate(2025, 12, 26);
        // Both sides are truth values: the save goes through for the first policy and is refused
        // for the second.
        EXPECT_EQ(RefusalOf([&] { module.FormSave(); }).isEmpty(), policy == policies[0]);
    }
    module.FormShowRecord(policies[1]);
    db->Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = 900", {{"day", QDate(2018, 12, 20)}});
    // The deposit is of 20/12/2018. A commencement in 2017 lies before it; one in 2019 would have
    // the policy begin after its own deposit, which is warned of.
    for (const int year : {2017, 2019}) {
        answers.said.clear();
        module.Set("InsuranceTransaction").Current()["Date"] = QDate(year, 12, 26);
        module.FormSave();
        EXPECT_EQ(answers.said.join(' ').contains("Documents before the Comm. Date"), year == 2019);
    }
    // Those of a single premium are no reason to ask.
    db->Run("update PolicyProposal set Mode = 'P' where PolicyNo = '958999002'");
    answers.said.clear();
    module.FormShowRecord(policies[1]);
    // A deposit alone would be a related record, but with a single premium the policy is deleted
    // with no question at all.
    module.FormDelete();
    EXPECT_EQ(answers.said, QStringList());
}

// The tick was set by the user under a mode that does not need it, so it belongs to the policy and
// not to the mode. The next test is the opposite case.
TEST_P(PolicyEntry, ABankOrderStaysWhenTheModeIsCorrected)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26}, {2026, 12, 26});
    module.Set().Current()["ECS"] = true;
    module.FormSave();
    module.FormShowRecord(module.Key());
    const Row p = module.Set().Current();
    // M takes the tick away for as long as it is chosen. That H, E and Q have it shows that the
    // stored one is remembered.
    for (const auto& [mode, isByBank] : {std::pair{"H", true}, {"M", false}, {"E", true}, {"Q", true}}) {
        p["Mode"] = mode;
        EXPECT_EQ(p.Bit("ECS"), isByBank) << mode;
    }
}

TEST_P(PolicyEntry, ATickThatTheModeHasSetGoesWithIt)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26}, {2026, 12, 26});
    module.Set().Current()["Mode"] = "S";
    module.FormSave();
    module.FormShowRecord(module.Key());
    const Row p = module.Set().Current();
    EXPECT_TRUE(p.Bit("ECS"));
    // The mode S had set the tick, so H and Y lose it, and E sets it again. The user never asked
    // for it himself.
    for (const auto& [mode, isByBank] : {std::pair{"H", false}, {"E", true}, {"Y", false}}) {
        p["Mode"] = mode;
        EXPECT_EQ(p.Bit("ECS"), isByBank) << mode;
    }
}

TEST_P(PolicyEntry, AnAgencyBringsItsCodesAndItsHelpers)
{
    // The two agencies lack different things: this one has a code but no branch, the next a branch
    // but no code. What the first agency left behind would show in either gap.
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Meena Joshi"}, {"AgencyCode", "0456B"}});
    Put(*db, "Agency", {{"AgencyInternalNo", 3}, {"AgencyName", "Others"}, {"BranchInternalNo", 7}});
    for (const auto& [key, of, name, isAgency] : {std::tuple(5, 1, "Sonar", 0), {6, 1, "Kulkarni", 1}, {7, 2, "Rane", 0}})
        Put(*db, "SubAgency", {{"SubAgencyInternalNo", key}, {"AgencyInternalNo", of}, {"Name", name}, {"IsAgency", isAgency}});
    Put(*db, "Member", {{"MemberInternalNo", 20}, {"Name", "Vijay Shah"}, {"FamilyInternalNo", 2}});
    EntityModule module(*db, Policy());
    module.FormRefresh();
    const Row p = module.Set().Current();
    // Puts codes, branch and chosen helper into one text, followed by the names of the helpers
    // offered, so an empty part shows as two bars in a row.
    const auto choose = [&](int key) {
        p["AgencyInternalNo"] = key;
        QStringList texts{p.Text("AgencyCode"), p.Text("DOCode"), p.Text("BranchInternalNo"), p.Text("SubAgencyInternalNo")};
        for (const auto& [name, value] : *module.Offered(p, "SubAgencyInternalNo")) texts << name;
        return texts.join('|');
    };
    // Two helpers belong to this agency, but the one marked IsAgency is not offered.
    EXPECT_EQ(choose(1), "0123A|D12|1||Sonar");
    p["SubAgencyInternalNo"] = 5;
    // The chosen helper went too, since he works for the first agency.
    EXPECT_EQ(choose(2), "0456B||||Rane") << "the branch was that of the other agency";
    p["BranchInternalNo"] = 1;
    // The branch was typed just before, so it stays 1 and does not become the 7 of this agency.
    EXPECT_EQ(choose(3), "||1|") << "the code of an own agency is not that of a stranger, but the branch was chosen";

    p["HolderInternalNo"] = client;
    QStringList payers;
    for (const auto& [name, value] : *module.Offered(p, "TaxBenefitTo")) payers << name;
    // Those offered are of the family of the life assured. The member put into family 2 is not
    // among them.
    EXPECT_EQ(payers, QStringList({"Ramesh Patil", "Sunita Patil"}));
}

TEST_P(PolicyEntry, ListsHowItStands)
{
    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26}, {2024, 12, 26});
    module.Set().Current()["ECS"] = true;
    module.FormSave();
    RecordSet list(*db, Policy().list.sql);
    list.Open({{"sprmName", "r%"}});
    ASSERT_EQ(list.Count(), 1);
    const Row row = list.At(0);
    // A yearly policy that is paid through the bank shows both letters.
    EXPECT_EQ(row.Text("ShownMode"), "YE");
    EXPECT_EQ(row.Date("FUP"), QDate(2024, 12, 26));
    // The premiums of 2016 to 2023 are paid, which is 8, as that of 2024 is the first unpaid one.
    EXPECT_EQ(row.Int("PremiumPaid"), 8);
    EXPECT_EQ(row.Int("DocumentAttached"), 0);
    // The columns of the list are named apart from its query, so each is looked up in the result.
    // One that the query does not return would have a negative index.
    for (const Field& column : Policy().list.columns) EXPECT_GE(list.ColumnIndex(column.column), 0) << column.column.toStdString();
}

TEST_P(PolicyEntry, PensionsAreEnteredByTheirPriceOrPremium)
{
    const int option = db->Int("select min(AnnuityOptionInternalNo) from AnnuityOption where PlanInternalNo = 810");
    // The first line names the columns and the others follow it, with tabs between the values: 11
    // ages, two options and two modes make 44 rates.
    QStringList rates{"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate\tApplicableDate"};
    for (int age = 30; age <= 40; ++age)
        for (const int one : {option, option + 1})
            for (const char* mode : {"Y", "M"}) rates << QString("810\t%1\t%2\t%3\t0\t99\t70\t2000-01-01").arg(age).arg(one).arg(mode);
    db->Transaction([&] { LoadRows(*db, "BasicPremiumAnnuity", rates, 1'000'000); });
    plans::ForgetTariff();

    EntityModule module(*db, Policy());
    Enter(module, "958999001", {2016, 12, 26});
    const Row p = module.Set().Current();
    p["PlanInternalNo"] = 189;
    EXPECT_EQ(p.Text("Mode"), "P") << "paid at once";
    // With everything paid at once there is no unpaid date, and the one that Enter's yearly mode
    // had brought is cleared.
    EXPECT_TRUE(p.Value("LastUnPaidPremium").isNull());
    EXPECT_EQ(module.Offered(p, "AnnuityOptionInternalNo")->size(), 2u);
    p["AnnuityOptionInternalNo"] = option;
    EXPECT_EQ(module.Offered(p, "AnnuityMode")->size(), 2u);
    p["AnnuityMode"] = "Y";
    p["SumAssured"] = Money(5'00'000);
    EXPECT_EQ(p.Amount("Premium"), Money(5'00'000));
    // At 70 for a thousand 5,00,000 gives 35,000 a year, and the tariff is expected to give a
    // little more on this sum.
    EXPECT_GT(p.Amount("Annuity"), Money(35'000));
    EXPECT_EQ(p.Amount("Annuity"), p.Amount("SuggestedAnnuity"));

    // The figures of the paper stay as they are typed, one after the other. Its price is both the premium and the sum.
    p["Premium"] = Money(5'00'100);
    // The annuity is typed after its mode, as a change of mode works the annuity out anew. The
    // price typed before that has to stay.
    p["AnnuityMode"] = "M";
    p["Annuity"] = Money(3'001);
    EXPECT_EQ(p.Amount("SumAssured"), Money(5'00'100));
    EXPECT_EQ(p.Amount("Premium"), Money(5'00'100));
    EXPECT_EQ(p.Amount("Annuity"), Money(3'001));

    // Without a price it follows from the premium.
    p["SumAssured"] = Money();
    // Two premiums in turn show that the sum goes on following and is not fixed by the first one.
    for (const int premium : {2'00'000, 3'00'000}) {
        p["Premium"] = Money(premium);
        EXPECT_EQ(p.Amount("SumAssured"), Money(premium));
    }
    p["Annuity"] = Money();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Invalid Annuity Amount");

    // A policy that was confirmed without it.
    p["Annuity"] = Money(3'001);
    module.FormSave();
    db->Run("update PolicyProposal set Annuity = null");
    module.FormShowRecord(module.Key());
    // A missing annuity that was stored that way does not stand in the way of a change to
    // something else.
    module.Set().Current()["Nominee"] = "Asha";
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "");
    module.Set().Current()["AnnuityMode"] = "Y";
    module.Set().Current()["SumAssured"] = Money(4'00'000);
    EXPECT_EQ(module.Set().Current().Amount("Annuity"), module.Set().Current().Amount("SuggestedAnnuity")) << "no paper names another";
    // Clearing it by hand is another matter: now the user has touched it, and the save refuses.
    module.Set().Current()["Annuity"] = QVariant();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Invalid Annuity Amount");
}

// The sum and the units were entered for the rider or the fund that the line names in the end.
TEST_P(PolicyEntry, ALineThatIsPutRightKeepsWhatWasEnteredInIt)
{
    EntityModule module(*db, Policy());
    // Uses the first line if there is one and adds one otherwise. The amount is typed between the
    // wrong name and the right one, so it has to survive the change of name.
    const auto correct = [&](const char* lines, const char* name, const char* amount, int wrong, int right) {
        const Row line = module.Set(lines).Count() ? module.Set(lines).At(0) : module.Set(lines).Add();
        for (const auto& [column, value] : {std::pair(name, wrong), {amount, 1'00'000}, {name, right}}) line[column] = value;
        EXPECT_EQ(line.Int(name), right);
        EXPECT_EQ(line.Amount(amount), 1'00'000) << lines;
    };
    Enter(module, "958999002", {2026, 12, 26});
    module.Set().Current()["PlanInternalNo"] = 193;
    // Fund 4 is the policy's own. The line begins with fund 1 and is put right to this one.
    module.Set().Current()["FundInternalNo"] = 4;
    correct("PolicyProposalUnit", "FundInternalNo", "Purchase", 1, 4);

    Enter(module, "958999001", {2016, 3, 15}, {2027, 3, 15});
    module.FormSave();
    module.FormShowRecord(QVariant(module.Key()));
    // The same on a policy that has been stored and shown again, with a rider in place of a fund.
    correct("PolicyProposalRider", "RiderInternalNo", "SumAssured", plans::accidentRider, plans::newTermRider);
}
