/*
 * Drives two forms over one database, `policy` for a policy with its dues and `deposit` for the
 * payments that settle them, and checks that a change in one leaves the other right. A paid due
 * carries the key of its deposit, and LastUnPaidPremium follows the first due still open. Premiums
 * of a paying term are laid out at once, while a yearly general insurance gets its next renewal
 * when one is paid, chosen by the day of the deposit. Forms keep what they have read, so a policy
 * is reopened with FormShowRecord after a deposit was saved. Dates are judged against a current
 * day of 26/12/2026.
 */
#include "transactions/deposits/OtherPremiumDeposit.h"
#include "clients/Masters.h"
#include "clients/others/OtherPolicy.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "platform/entity/Declined.h"
#include "transactions/DocumentBook.h"

// A post office policy of 15 October 2024 with quarterly premiums of 1,000 for two years, unpaid since 15 January 2025.
class OtherInsurers : public DocumentBook {
protected:
    // Term, paying term, mode and first unpaid date are left out, since they differ from test to
    // test. With GIC as the company the form fills them in itself.
    static Values Usual(const char* company = "PST", const char* number = "RD-1")
    {
        return {{"CompanyShortName", company}, {"PolicyNo", number},   {"HolderInternalNo", client}, {"Date", QDate(2024, 10, 15)},
                {"PlanName", "Deposit"},       {"SumAssured", 10'000}, {"Premium", 1'000},           {"AgencyInternalNo", agency}};
    }
    // Two years of quarters make eight premiums. That of 15/10/2024 was paid with the policy, so
    // seven dues remain, from 15/01/2025 to 15/07/2026. The new policy stays open in `policy`
    // afterwards, which some tests rely on.
    int AddQuarterly(const char* number = "RD-1")
    {
        Begin(policy, Usual("PST", number));
        Fill(policy, {{"Term", 2}, {"PremiumPayiTerm", 2}, {"Mode", "Q"}, {"LastUnPaidPremium", QDate(2025, 1, 15)}});
        policy.FormSave();
        return policy.Key().toInt();
    }
    // Reads the rows held by the open form, not the database, so changes saved elsewhere show only
    // after FormShowRecord. An unpaid due ends in a blank, as its DepositDate is empty.
    QStringList Dues() { return Texts(policy.Set("OtherPolicyPremium"), {"DueDate", "Premium", "DepositDate"}); }

    const QString otherKey = "OtherPolicyInternalNo";
    EntityModule policy{*db, OtherPolicy()}, deposit{*db, OtherPremiumDeposit()};
};
BOTH_ENGINES(OtherInsurers);

TEST_P(OtherInsurers, ANewPremiumReplacesOnlyTheUnpaidDues)
{
    const int key = AddQuarterly();
    EXPECT_EQ(Dues().size(), 7);
    // Five dues, 15/01/2025 to 15/01/2026, have fallen due by 20/01/2026. The late fee of 40 goes
    // into the net amount only.
    EXPECT_EQ(
        Texts(Begin(deposit, {{"Date", QDate(2026, 1, 20)}, {otherKey, key}, {"LateFee", 40}}), {"NoOfInstallment", "PremiumAmount", "NetAmount"}),
        "5 5000 5040");
    EXPECT_EQ(RefusalOf([&] {
                  Fill(deposit, {{"NoOfInstallment", 12}});
                  deposit.FormSave();
              }),
              "Maximum Installment pending is 7");
    Fill(deposit, {{"NoOfInstallment", 5}});
    deposit.FormSave();

    Begin(policy, {{"CompanyShortName", "PST"}, {"PolicyNo", "rd-1"}});
    ASSERT_EQ(policy.Key(), key) << "company and number open the stored policy";
    EXPECT_FALSE(policy.Changed());
    Fill(policy, {{"Premium", 1'200}});
    policy.FormSave();
    policy.FormShowRecord(key);
    // The first four paid rows are left out. The fifth was paid at 1000 and keeps that, and only
    // the two open ones cost 1200.
    EXPECT_EQ(Dues().mid(4), QStringList({"15/01/2026 1000 20/01/2026", "15/04/2026 1200 ", "15/07/2026 1200 "}));
}

TEST_P(OtherInsurers, ADepositTellsAPaidPremiumThatWasPutRight)
{
    const int key = AddQuarterly();
    // By 20/04/2025 two dues are payable, so the deposit is stored with 2000. Raising its second
    // premium to 1100.50 has to bring the sum to 2100.50.
    Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 4, 20)}, {otherKey, key}});
    policy.FormShowRecord(key);
    policy.Set("OtherPolicyPremium").At(1)["Premium"] = 1'100.50;
    EXPECT_EQ(Save(policy), "");
    EXPECT_EQ(Stored("select PremiumAmount from OtherPremiumDeposit"), QStringList("2100.5"));
}

// The premium rose between the two. Without the first deposit, the second one pays the earlier premium.
TEST_P(OtherInsurers, ADepositKeepsItsSumWhenItsPremiumIsPutRightToIt)
{
    const int key = AddQuarterly();
    const int wrong = Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 1, 20)}, {otherKey, key}, {"NoOfInstallment", 1}});
    policy.FormShowRecord(key);
    Fill(policy, {{"Premium", 1'200}});
    EXPECT_EQ(Save(policy), "");
    Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 4, 20)}, {otherKey, key}, {"NoOfInstallment", 1}});
    EXPECT_EQ(Delete(OtherPremiumDeposit(), wrong), "");
    policy.FormShowRecord(key);
    // The second deposit was entered for 1200 but now pays the due of 15/01/2025, which still says
    // 1000. Correcting that due must leave the sum at 1200. Adding the difference of 200 to what
    // was entered would give 1400.
    policy.Set("OtherPolicyPremium").At(0)["Premium"] = 1'200;
    EXPECT_EQ(Save(policy), "");
    EXPECT_EQ(Stored("select PremiumAmount from OtherPremiumDeposit"), QStringList("1200"));
}

TEST_P(OtherInsurers, TheOnlyAgencyThatMayHaveSoldAPolicyIsFilledIn)
{
    // Gives an invalid QVariant while no agency is filled in, which is the case as long as more
    // than one could have sold the policy.
    const auto filledIn = [&] {
        return db->Value("select AgencyName from Agency where AgencyInternalNo = :agency",
                         {{"agency", Begin(policy, {{"CompanyShortName", "PST"}}).Value("AgencyInternalNo")}});
    };
    EXPECT_EQ(filledIn(), QVariant()) << "the user's own is of no company here";
    // Once the user's agency belongs to another company, a single candidate is left.
    db->Run("update Agency set CompanyShortName = 'LIC' where AgencyInternalNo = :own", {{"own", agency}});
    EXPECT_EQ(filledIn(), "Others");
}

TEST_P(OtherInsurers, NoPolicyNamesACompanyThatAnotherDeskHasDeleted)
{
    Put(*db, "Company", {{"CompanyShortName", "GODA"}, {"CompanyName", "Godavari"}});
    Begin(policy, Usual("GODA"));
    Fill(policy, {{"Term", 2}, {"PremiumPayiTerm", 2}, {"Mode", "Y"}, {"LastUnPaidPremium", QDate(2025, 10, 15)}});
    // The company goes after the form has accepted it, so only a check during the save can notice.
    ledger::spdCompany(*db, "GODA");
    EXPECT_EQ(Save(policy), "Another user has deleted this company");
}

// A deposit that pays less from now on leaves a premium open, which costs what the policy costs now.
TEST_P(OtherInsurers, ANewPremiumKnowsTheDepositsOfOtherDesks)
{
    const int key = AddQuarterly(), paid = Add(OtherPremiumDeposit(), {{"Date", QDate(2026, 12, 25)}, {otherKey, key}});
    // This form hides the fixture's `policy` and stands for another desk. It reads all seven dues
    // as paid, and then the deposit is cut to one installment, which opens six again. Its new
    // premium would not reach those six, so the save is refused.
    EntityModule policy(*db, OtherPolicy());
    policy.FormShowRecord(key);
    deposit.FormShowRecord(paid);
    Fill(deposit, {{"NoOfInstallment", 1}});
    EXPECT_EQ(Save(deposit), "");
    Fill(policy, {{"Premium", 2'000}});
    EXPECT_EQ(Save(policy), "The deposits of this policy have changed meanwhile. Please open it again.");
}

TEST_P(OtherInsurers, ASinglePremiumIsPaidOnce)
{
    Begin(policy, Usual());
    // Mode P has one premium, due on the day of the commencement, whatever the paying term says.
    Fill(policy, {{"Term", 5}, {"PremiumPayiTerm", 5}, {"Mode", "P"}, {"LastUnPaidPremium", QDate(2024, 10, 15)}});
    policy.FormSave();
    const Values paid{{"Date", QDate(2024, 10, 20)}, {otherKey, policy.Key()}, {"NoOfInstallment", 1}};
    EXPECT_EQ(Texts(Begin(deposit, paid), {"FUP", "NetAmount"}), "15/10/2024 1000");
    deposit.FormSave();
    // The deposit changed the dues behind this form, so it has to read them again before the
    // premium is edited.
    policy.FormShowRecord(policy.Key());
    Fill(policy, {{"Premium", 1'200}});
    policy.FormSave();
    policy.FormShowRecord(policy.Key());
    EXPECT_EQ(Dues(), QStringList("15/10/2024 1000 20/10/2024"));
    EXPECT_FALSE(policy.Set().Current().Has("LastUnPaidPremium"));
    Values again = paid;
    // Values keeps its pairs in order, and the Date is the first one in `paid`. Another order
    // there would overwrite the wrong value.
    again[0].second = QDate(2025, 10, 20);
    EXPECT_EQ(Refused(OtherPremiumDeposit(), again), "No payment pending");
}

// Four premiums a year from 31 January, the first of them paid: April's day stays cut.
TEST_P(OtherInsurers, AMonthsEndBringsNoPremiumMore)
{
    Begin(policy, Usual());
    Fill(policy, {{"Date", QDate(2024, 1, 31)}, {"Term", 1}, {"PremiumPayiTerm", 1}, {"Mode", "Q"}, {"LastUnPaidPremium", QDate(2024, 4, 30)}});
    // Counting on from the given 30/04/2024 keeps the 30th, also in months with 31 days. The next
    // step, 30/01/2025, lies a day before the year ends on 31/01/2025 and would be a fifth
    // premium, so a plain comparison with the end is not enough.
    EXPECT_EQ(Dues(), QStringList({"30/04/2024 1000 ", "30/07/2024 1000 ", "30/10/2024 1000 "}));
}

TEST_P(OtherInsurers, GeneralInsuranceRunsForAYear)
{
    // Choosing the company is enough to set a one-year term, yearly mode and a first unpaid date
    // one year after the commencement.
    EXPECT_EQ(Texts(Begin(policy, Usual("GIC")), {"Term", "PremiumPayiTerm", "Mode", "LastUnPaidPremium", "AgencyCode"}), "1 1 Y 15/10/2025 0123A");
    // One day before the commencement of 15/10/2024 is already too early.
    Fill(policy, {{"LastUnPaidPremium", QDate(2024, 10, 14)}});
    EXPECT_EQ(Save(policy), "Policy commencement date must be greater than or equal to First Unpaid Premium date. "
                            "Please enter an F. U. P. that is not before the Comm. Date");
    Fill(policy, {{"Date", QDate(2024, 10, 1)}, {"Premium", 0}});
    EXPECT_EQ(Save(policy), "Invalid Premium Amount");
    // A stored one may run for longer, and its terms are locked.
    Fill(policy, {{"Term", 5}, {"PremiumPayiTerm", 5}, {"Premium", 900}});
    policy.FormSave();
    policy.FormShowRecord(policy.Key());
    // Moving the commencement by a day moves the unpaid date with it, but must not set the stored
    // five years back to one.
    EXPECT_EQ(Texts(Fill(policy, {{"Date", QDate(2024, 10, 2)}}), {"Term", "PremiumPayiTerm", "LastUnPaidPremium"}), "5 5 02/10/2025");
}

// The premium of the next year can be paid once the reminder has come, and then the one after it.
TEST_P(OtherInsurers, GeneralInsuranceIsRenewedEveryYear)
{
    // Joins the policy's own unpaid date to its open dues, so a check fails when the two differ or
    // when more than one renewal is open.
    const auto due = [&] {
        return Stored("select p.LastUnPaidPremium, d.DueDate, d.Premium from OtherPolicy p join OtherPolicyPremium d using (OtherPolicyInternalNo) "
                      "where OtherPremiumDepositInternalNo is null order by DueDate")
            .join('|');
    };
    Begin(policy, Usual("GIC"));
    EXPECT_EQ(Save(policy), "");
    const int key = policy.Key().toInt();
    EXPECT_EQ(due(), "15/10/2025 15/10/2025 1000");
    policy.FormShowRecord(key);
    Fill(policy, {{"Date", QDate(2024, 10, 25)}, {"Premium", 1'100}});
    EXPECT_EQ(Save(policy), "");
    EXPECT_EQ(due(), "25/10/2025 25/10/2025 1100");

    EXPECT_EQ(Texts(Begin(deposit, {{"Date", QDate(2025, 10, 26)}, {otherKey, key}}), {"NoOfInstallment", "NetAmount"}), "1 1100");
    EXPECT_EQ(Save(deposit), "");
    // Paying the renewal of 2025 creates that of 2026 at the premium of the policy, 1100. The edit
    // below then reprices this open one alone.
    EXPECT_EQ(due(), "25/10/2026 25/10/2026 1100");
    policy.FormShowRecord(key);
    Fill(policy, {{"Premium", 1'300}});
    EXPECT_EQ(Save(policy), "");
    EXPECT_EQ(due(), "25/10/2026 25/10/2026 1300");
    // The day lies before the due date of 25/10/2026, so the number of installments is given here.
    // Deleting the deposit has to remove the renewal of 2027 that it created and open that of 2026
    // again.
    const int second = Add(OtherPremiumDeposit(), {{"Date", QDate(2026, 10, 24)}, {otherKey, key}, {"NoOfInstallment", 1}});
    EXPECT_EQ(due(), "25/10/2027 25/10/2027 1300");
    EXPECT_EQ(Delete(OtherPremiumDeposit(), second), "");
    EXPECT_EQ(due(), "25/10/2026 25/10/2026 1300") << "as before the deposit";
}

// A medical policy, for example. One for several years has premiums of its own.
TEST_P(OtherInsurers, PoliciesForAYearOfAnyGeneralInsurerAreRenewed)
{
    // Lists the open dues of one policy and gives an empty string if there are none.
    const auto next = [&](int key) {
        return Stored(QString("select DueDate from OtherPolicyPremium where OtherPremiumDepositInternalNo is null and OtherPolicyInternalNo = %1 "
                              "order by DueDate")
                          .arg(key))
            .join(' ');
    };
    const auto sell = [&](const char* company, int years, QDate unpaid) {
        Begin(policy, Usual(company, qPrintable(QString("%1%2").arg(company).arg(years))));
        Fill(policy, {{"Term", years}, {"PremiumPayiTerm", years}, {"Mode", "Y"}, {"LastUnPaidPremium", unpaid}});
        EXPECT_EQ(Save(policy), "");
        return policy.Key().toInt();
    };
    // The first pair names its type so that the braced pairs after it can be deduced.
    for (const auto& [name, type] : {std::pair("SHLD", "G"), {"CARE", "G"}, {"TRVL", "O"}})
        Put(*db, "Company", {{"CompanyShortName", name}, {"CompanyName", name}, {"CompanyType", type}});
    const QDate first(2025, 10, 15);
    const int medical = sell("SHLD", 1, first), life = sell("TRVL", 1, first), longer = sell("SHLD", 2, first);
    // All three paid their first premium with the policy. A one-year policy has nothing more to
    // pay unless its insurer is of type G and it gets a renewal, so the middle one is empty.
    EXPECT_EQ(next(medical) + '|' + next(life) + '|' + next(longer), "15/10/2025||15/10/2025");
    for (const int key : {medical, longer}) {
        EXPECT_EQ(Texts(Begin(deposit, {{"Date", QDate(2025, 10, 14)}, {otherKey, key}, {"NoOfInstallment", 1}}), {"FUP"}), "15/10/2025");
        EXPECT_EQ(Save(deposit), "");
    }
    const int typedLate = sell("CARE", 1, first);
    Begin(deposit, {{"Date", QDate(2026, 5, 20)}, {otherKey, typedLate}, {"NoOfInstallment", 1}});
    EXPECT_EQ(Save(deposit), "");
    // The two-year policy has now paid its last own premium and gets no renewal, unlike the
    // three-year one of GIC further down. The deposit of 20/05/2026 counts for the renewal of
    // 15/10/2025, seven months back, so 15/10/2026 is next.
    EXPECT_EQ(next(medical) + '|' + next(longer) + '|' + next(typedLate), "15/10/2026||15/10/2026");

    // The type of an insurer is put right, and a slip in it leaves no trace.
    EntityModule company(*db, Company());
    // Saving the company alone has to add the renewal to its stored policy, and remove it when the
    // type goes back. No policy is opened in between.
    for (const auto& [type, ofLife] : {std::pair("G", "15/10/2025"), {"O", ""}}) {
        company.FormShowRecord("TRVL");
        Fill(company, {{"CompanyType", type}});
        EXPECT_EQ(Save(company), "");
        EXPECT_EQ(next(life), ofLife);
    }
}

// The client drove without insurance for a year, or the agent forgot to enter a deposit.
TEST_P(OtherInsurers, ARenewalThatWasMissedIsNotAskedForAfterTheNext)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Date", QDate(2023, 10, 15)}});
    EXPECT_EQ(Save(policy), "");
    // The commencement is in 2023, but a deposit ten days before 15/10/2025 pays the renewal of
    // 2025. That of 2024 is passed over and not asked for again.
    const int paid = Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 10, 5)}, {otherKey, policy.Key()}, {"NoOfInstallment", 1}});
    const auto next = [&] { return Stored("select LastUnPaidPremium from OtherPolicy").join(' '); };
    EXPECT_EQ(next(), "15/10/2026");
    // 20/08/2025 is still 56 days ahead of the renewal of 15/10/2025, so such a deposit counts for
    // that of 2024 and leaves 2025 open.
    for (const auto& [day, expected] :
         {std::pair(QDate(2024, 10, 20), "15/10/2025"), {QDate(2025, 8, 20), "15/10/2025"}, {QDate(2025, 10, 20), "15/10/2026"}}) {
        deposit.FormShowRecord(paid);
        Fill(deposit, {{"Date", day}});
        EXPECT_EQ(Save(deposit), "");
        EXPECT_EQ(next(), expected) << qPrintable(FormatDate(day));
    }
    // The deposit is of 20/10/2025 by now, so 2026 stays the next year whether the commencement is
    // put in 2023 or 2024. Only the day and month follow it.
    for (const auto& [day, expected] :
         {std::pair(QDate(2023, 10, 18), "18/10/2026"), {QDate(2024, 10, 18), "18/10/2026"}, {QDate(2023, 10, 15), "15/10/2026"}}) {
        policy.FormShowRecord(policy.Key());
        EXPECT_EQ(Texts(Fill(policy, {{"Date", day}}), {"LastUnPaidPremium"}), expected);
        EXPECT_EQ(Save(policy), "");
        EXPECT_EQ(next(), expected);
    }
}

// Whoever enters last year's receipt with another day sees which renewal it would pay, and can put the day right before or after the save.
TEST_P(OtherInsurers, ADepositNamesTheRenewalThatItPays)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Date", QDate(2024, 2, 5)}});
    EXPECT_EQ(Save(policy), "");
    const int key = policy.Key().toInt();
    // Each case holds the day of the deposit, the renewal and payable count that the form shows,
    // the renewal paid and the one that follows. 01/12/2025 is 66 days ahead of 05/02/2026 and
    // goes to the renewal before it, while 26/12/2026 is only 41 days ahead of 05/02/2027 and goes
    // to that one. The count is 0 while the renewal named is not due yet on that day.
    const std::vector<std::tuple<QDate, QString, QString, QString>> cases{{QDate(2025, 2, 3), "05/02/2025 0", "05/02/2025", "05/02/2026"},
                                                                          {QDate(2025, 12, 1), "05/02/2025 1", "05/02/2025", "05/02/2026"},
                                                                          {QDate(2026, 3, 1), "05/02/2026 1", "05/02/2026", "05/02/2027"},
                                                                          {QDate(2026, 12, 26), "05/02/2027 0", "05/02/2027", "05/02/2028"}};
    const auto paid = [&] {
        policy.FormShowRecord(key);
        return Texts(policy.Set("OtherPolicyPremium"), {"PaidDueDate"}).join(' ');
    };
    for (const auto& [day, named, renewal, next] : cases) {
        // The messages of earlier rounds would otherwise be searched as well.
        answers.said.clear();
        EXPECT_EQ(Texts(Begin(deposit, {{"Date", day}, {otherKey, key}}), {"FUP", "PayableCount"}), named);
        Fill(deposit, {{"NoOfInstallment", 1}});
        EXPECT_EQ(Save(deposit), "");
        // The question about a future due compares with today, not with the day of the deposit. A
        // deposit of 03/02/2025 for 05/02/2025 therefore raises none.
        EXPECT_EQ(answers.said.join('|').contains("starting from 05/02/2027"), renewal == "05/02/2027");
        EXPECT_EQ(paid(), renewal + ' ' + next);
        const QVariant stored = deposit.Key();
        // Changes the stored deposit to every day of the table in turn, so each renewal is reached
        // from each other one.
        for (const auto& [right, itsNamed, itsRenewal, itsNext] : cases) {
            deposit.FormShowRecord(stored);
            // In a stored deposit FUP shows the due that follows its payment, not the one it pays:
            // 05/02/2026 for a day of 03/02/2025.
            EXPECT_EQ(Texts(Fill(deposit, {{"Date", right}}), {"FUP"}), itsNext);
            EXPECT_EQ(Save(deposit), "");
            EXPECT_EQ(paid(), itsRenewal + ' ' + itsNext);
        }
        EXPECT_EQ(Delete(OtherPremiumDeposit(), stored.toInt()), "");
        // Whatever the deposit was moved to, only the first renewal may be left without it.
        EXPECT_EQ(paid(), "05/02/2025");
    }
}

// After the year that was missed, the commencement moves on to the new insurance.
TEST_P(OtherInsurers, RenewalsBeforeAMissedYearStayInTheirs)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Date", QDate(2021, 10, 15)}});
    EXPECT_EQ(Save(policy), "");
    const int key = policy.Key().toInt();
    // These pay the renewals of 2022, 2023 and 2025. None is near that of 2024, so it leaves no
    // row.
    for (const QDate day : {QDate(2022, 10, 10), QDate(2023, 10, 20), QDate(2025, 10, 12)})
        Add(OtherPremiumDeposit(), {{"Date", day}, {otherKey, key}, {"NoOfInstallment", 1}});
    policy.FormShowRecord(key);
    Fill(policy, {{"Date", QDate(2025, 10, 15)}});
    EXPECT_EQ(Save(policy), "");
    policy.FormShowRecord(key);
    // The new commencement is that of the insurance paid last. The rows from before it stay as
    // they were, and one renewal follows in 2026.
    EXPECT_EQ(Texts(policy.Set("OtherPolicyPremium"), {"PaidDueDate"}), QStringList({"15/10/2022", "15/10/2023", "15/10/2025", "15/10/2026"}));
}

// A day that is typed wrong and put right once more leaves no trace.
TEST_P(OtherInsurers, RenewalsFollowACorrectedCommencement)
{
    Begin(policy, Usual("GIC"));
    EXPECT_EQ(Save(policy), "");
    const int key = policy.Key().toInt();
    const int paid = Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 10, 14)}, {otherKey, key}, {"NoOfInstallment", 1}});
    const auto dues = [&] {
        policy.FormShowRecord(key);
        return Texts(policy.Set("OtherPolicyPremium"), {"PaidDueDate"});
    };
    for (const auto& [day, first, next] : {std::tuple(QDate(2024, 10, 25), "25/10/2025", "25/10/2026"),
                                           {QDate(2024, 8, 31), "31/08/2025", "31/08/2026"},
                                           {QDate(2023, 8, 31), "31/08/2025", "31/08/2026"},
                                           {QDate(2024, 10, 15), "15/10/2025", "15/10/2026"}}) {
        policy.FormShowRecord(key);
        // A leap day gives 28/02 in other years. The next entry has to count from the commencement
        // again, as going on from the cut day could never reach the 31st.
        Fill(policy, {{"Date", QDate(2024, 2, 29)}});
        EXPECT_EQ(Texts(Fill(policy, {{"Date", day}}), {"LastUnPaidPremium"}), next);
        EXPECT_EQ(Save(policy), "");
        // The single deposit of 14/10/2025 keeps paying the renewal of 2025 throughout, even when
        // the commencement is put back to 2023.
        EXPECT_EQ(dues(), QStringList({first, next}));
        EXPECT_EQ(Stored("select LastUnPaidPremium from OtherPolicy"), QStringList(next));
    }
    policy.FormShowRecord(key);
    Fill(policy, {{"Date", QDate(2024, 10, 25)}});
    EXPECT_EQ(Save(policy), "");
    EXPECT_EQ(Delete(OtherPremiumDeposit(), paid), "");
    // The freed renewal carries the corrected 25/10, not the 15/10 for which the deposit was
    // entered.
    EXPECT_EQ(dues(), QStringList("25/10/2025"));
}

// The day of the deposit tells which year's renewal it paid, whether the year of the commencement was a slip or the agent moves it on.
TEST_P(OtherInsurers, ACorrectedYearAsksForNoRenewalThatWasPaid)
{
    // Each case holds the date typed, the right one, the day of the deposit and the next renewal.
    // In the first, 15/12/2026 pays 17/12/2026 and 2027 follows. In the fourth, 15/12/2025 becomes
    // the payment for the new commencement itself, so 2026 follows. In the last, 15/10/2026 is 73
    // days ahead of 27/12/2026 and counts for 27/12/2025.
    const std::vector<std::tuple<QDate, QDate, QDate, QString>> cases{
        {QDate(2024, 12, 17), QDate(2025, 12, 17), QDate(2026, 12, 15), "17/12/2027"},    // typed too early
        {QDate(2022, 12, 17), QDate(2024, 12, 17), QDate(2025, 12, 15), "17/12/2026"},
        {QDate(2025, 12, 17), QDate(2024, 12, 17), QDate(2025, 12, 15), "17/12/2026"},     // too late
        {QDate(2024, 12, 17), QDate(2025, 12, 17), QDate(2025, 12, 15), "17/12/2026"},     // moved on
        {QDate(2024, 12, 17), QDate(2024, 12, 27), QDate(2026, 10, 15), "27/12/2026"}};    // paid late
    for (const auto& [typed, right, paid, next] : cases) {
        Begin(policy, Usual("GIC"));
        // Company and number open a stored policy, so each case needs a number of its own. Three
        // cases share the typed date and differ only in the month of the deposit.
        Fill(policy, {{"PolicyNo", FormatDate(typed) + paid.toString("yyMM")}, {"Date", typed}});
        EXPECT_EQ(Save(policy), "");
        Add(OtherPremiumDeposit(), {{"Date", paid}, {otherKey, policy.Key()}, {"NoOfInstallment", 1}});
        policy.FormShowRecord(policy.Key());
        Fill(policy, {{"Date", right}});
        EXPECT_EQ(Save(policy), "");
        EXPECT_EQ(Stored("select LastUnPaidPremium from OtherPolicy order by OtherPolicyInternalNo desc limit 1"), QStringList(next))
            << qPrintable(FormatDate(right));
    }
}

// Each renewal is entered as a deposit, or the commencement moves on, or both, and some years are left out. After each step the reminder is that of
// the year after the last insurance.
TEST_P(OtherInsurers, HabitsOfRenewingCanBeMixed)
{
    using Step = std::pair<const char*, QDate>;
    // Each step is paired with the year in which 15/12 is due next, starting from a commencement
    // of 15/12/2023. A deposit close to the commencement pays that one and moves nothing: after a
    // move to 15/12/2026, one of 16/12/2026 leaves 2027. A deposit of 01/10/2024 pays the first
    // renewal although it is 75 days ahead, as there is no earlier one.
    const std::vector<std::vector<std::pair<Step, int>>> histories{
        {{{"deposit", {2024, 12, 14}}, 2025}, {{"moved", {2026, 12, 15}}, 2027}, {{"deposit", {2026, 12, 16}}, 2027}},
        {{{"moved", {2024, 12, 15}}, 2025},
         {{"deposit", {2024, 12, 20}}, 2025},
         {{"deposit", {2025, 12, 1}}, 2026},
         {{"deposit", {2026, 12, 20}}, 2027}},
        {{{"deposit", {2025, 12, 14}}, 2026}, {{"moved", {2026, 12, 15}}, 2027}},
        {{{"deposit", {2023, 12, 17}}, 2024},
         {{"deposit", {2025, 12, 15}}, 2026},
         {{"moved", {2025, 12, 15}}, 2026},
         {{"moved", {2023, 12, 15}}, 2026}},
        {{{"deposit", {2024, 10, 1}}, 2025}, {{"moved", {2024, 12, 15}}, 2025}, {{"deposit", {2026, 11, 20}}, 2027}}};
    // The premiums of a longer paying term fall due one after the other, so only the first two histories hold for one.
    for (size_t i = 0; i < histories.size() + 2; ++i) {
        // The two extra rounds wrap around to the first two histories and run them with five
        // paying years.
        const int payingYears = i < histories.size() ? 1 : 5;
        Begin(policy, Usual("GIC", qPrintable(QString::number(i))));
        Fill(policy, {{"Date", QDate(2023, 12, 15)}, {"Term", payingYears}, {"PremiumPayiTerm", payingYears}});
        EXPECT_EQ(Save(policy), "");
        const QVariant key = policy.Key();
        for (const auto& [step, next] : histories[i % histories.size()]) {
            // The first letter alone tells a deposit from a move, so another kind of step would
            // need a test of its own here.
            if (*step.first == 'd') {
                Add(OtherPremiumDeposit(), {{"Date", step.second}, {otherKey, key}, {"NoOfInstallment", 1}});
            } else {
                policy.FormShowRecord(key);
                // The date has to be right on the form before the save, and again when the stored
                // policy is read below.
                EXPECT_EQ(Fill(policy, {{"Date", step.second}}).Date("LastUnPaidPremium"), QDate(next, 12, 15));
                EXPECT_EQ(Save(policy), "");
            }
            policy.FormShowRecord(key);
            EXPECT_EQ(policy.Set().Current().Date("LastUnPaidPremium"), QDate(next, 12, 15)) << i << ' ' << qPrintable(FormatDate(step.second));
        }
    }
}

// Its commencement has moved on since.
TEST_P(OtherInsurers, TheDayOfAnOlderRenewalCanBePutRight)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Date", QDate(2022, 12, 15)}});
    EXPECT_EQ(Save(policy), "");
    const int paid = Add(OtherPremiumDeposit(), {{"Date", QDate(2023, 12, 14)}, {otherKey, policy.Key()}, {"NoOfInstallment", 1}});
    policy.FormShowRecord(policy.Key());
    Fill(policy, {{"Date", QDate(2025, 12, 15)}});
    EXPECT_EQ(Save(policy), "");
    // The limit is not simply the present commencement: 14/12/2023 lies two years before it and is
    // taken back, while 14/12/2013 is refused. The refused day stays on the form, so each round
    // reads the deposit again.
    for (const auto& [day, refusal] :
         {std::pair(QDate(2025, 12, 14), ""), {QDate(2013, 12, 14), "This policy began only on 15/12/2025"}, {QDate(2023, 12, 14), ""}}) {
        deposit.FormShowRecord(paid);
        Fill(deposit, {{"Date", day}});
        EXPECT_EQ(Save(deposit), refusal);
    }
    policy.FormShowRecord(policy.Key());
    EXPECT_EQ(Texts(policy.Set("OtherPolicyPremium"), {"PaidDueDate"}), QStringList({"15/12/2023", "15/12/2026"}));
}

// Its first premium was paid with the policy.
TEST_P(OtherInsurers, AReceiptOfTheFirstYearPaysNoRenewal)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Date", QDate(2026, 2, 5)}});
    EXPECT_EQ(Save(policy), "");
    // One day after the commencement, the deposit is for the premium of 05/02/2026 itself and not
    // for the renewal a year later.
    EXPECT_EQ(Texts(Begin(deposit, {{"Date", QDate(2026, 2, 6)}, {otherKey, policy.Key()}}), {"FUP", "NoOfInstallment"}), "05/02/2026 1");
    EXPECT_EQ(Save(deposit), "");
    const auto paid = [&] {
        policy.FormShowRecord(policy.Key());
        return Texts(policy.Set("OtherPolicyPremium"), {"PaidDueDate", "DepositDate"});
    };
    EXPECT_EQ(paid(), QStringList({"05/02/2026 06/02/2026", "05/02/2027 "}));
    EXPECT_EQ(Delete(OtherPremiumDeposit(), deposit.Key().toInt()), "");
    // The row of the commencement exists only with its deposit. It goes when the deposit is
    // deleted and is not left behind as unpaid.
    EXPECT_EQ(paid(), QStringList("05/02/2027 "));
}

TEST_P(OtherInsurers, RenewalsKeepTheirPremiumsWithoutAnEarlierDeposit)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Date", QDate(2022, 12, 15)}});
    EXPECT_EQ(Save(policy), "");
    const int key = policy.Key().toInt();
    std::vector<int> deposits;
    // The premium is changed before each deposit, so the three renewals are paid at 1000, 1300 and
    // 1500.
    for (const auto& [year, premium] : {std::pair(2023, 1'000), {2024, 1'300}, {2025, 1'500}}) {
        policy.FormShowRecord(key);
        Fill(policy, {{"Premium", premium}});
        EXPECT_EQ(Save(policy), "");
        deposits.push_back(Add(OtherPremiumDeposit(), {{"Date", QDate(year, 12, 14)}, {otherKey, key}, {"NoOfInstallment", 1}}));
    }
    const auto paid = [&] {
        policy.FormShowRecord(key);
        return Texts(policy.Set("OtherPolicyPremium"), {"PaidDueDate", "Premium"});
    };
    EXPECT_EQ(Delete(OtherPremiumDeposit(), deposits[0]), "");
    // Later renewals keep their own years and premiums and don't move up to the freed one of 2023,
    // unlike the scheduled dues of a quarterly policy. As later ones are paid, 2023 is not asked
    // for either.
    EXPECT_EQ(paid(), QStringList({"15/12/2024 1300", "15/12/2025 1500", "15/12/2026 1500"}));
    // With no deposit left, the first renewal after the commencement is open again.
    for (const int later : {deposits[2], deposits[1]}) EXPECT_EQ(Delete(OtherPremiumDeposit(), later), "");
    EXPECT_EQ(paid().value(0).section(' ', 0, 0), "15/12/2023");
}

// A motor policy may be sold for three years. Its own premiums come first.
TEST_P(OtherInsurers, ALongerGeneralInsuranceIsRenewedAfterItsOwnPremiums)
{
    Begin(policy, Usual("GIC"));
    Fill(policy, {{"Term", 3}, {"PremiumPayiTerm", 3}});
    EXPECT_EQ(Save(policy), "");
    const auto unpaid = [&] {
        return Stored("select DueDate from OtherPolicyPremium where OtherPremiumDepositInternalNo is null order by DueDate").join(' ');
    };
    EXPECT_EQ(unpaid(), "15/10/2025 15/10/2026");
    // Two installments on the day after the commencement settle 15/10/2024 and 15/10/2025.
    // Deleting the deposit opens only the second again, since the first had no row of its own
    // before.
    const int ahead = Add(OtherPremiumDeposit(), {{"Date", QDate(2024, 10, 16)}, {otherKey, policy.Key()}, {"NoOfInstallment", 2}});
    EXPECT_EQ(unpaid(), "15/10/2026") << "with that of the commencement, the next was paid";
    EXPECT_EQ(Delete(OtherPremiumDeposit(), ahead), "");
    EXPECT_EQ(unpaid(), "15/10/2025 15/10/2026");
    // Both own premiums are due by 20/10/2026, so no count is given. Only when they are paid does
    // the renewal of 15/10/2027 appear, and it goes with the deposit.
    const int both = Add(OtherPremiumDeposit(), {{"Date", QDate(2026, 10, 20)}, {otherKey, policy.Key()}});
    EXPECT_EQ(unpaid(), "15/10/2027");
    EXPECT_EQ(Delete(OtherPremiumDeposit(), both), "");
    EXPECT_EQ(unpaid(), "15/10/2025 15/10/2026");
}

TEST_P(OtherInsurers, NoRenewalStaysOfAGeneralInsurerEnteredByMistake)
{
    const int key = AddQuarterly();
    // All seven dues are paid by this deposit, so nothing is open when the company becomes a
    // general insurer. Once it is changed back, the rows, their deposits and the unpaid date have
    // to be as before.
    Add(OtherPremiumDeposit(), {{"Date", QDate(2026, 8, 20)}, {otherKey, key}});
    const auto dues = [&] {
        return Stored("select DueDate, OtherPremiumDepositInternalNo, LastUnPaidPremium from OtherPolicyPremium join OtherPolicy using "
                      "(OtherPolicyInternalNo) order by DueDate");
    };
    const QStringList before = dues();
    EXPECT_EQ(before.size(), 7);
    for (const char* company : {"GIC", "PST"}) {
        policy.FormShowRecord(key);
        Fill(policy, {{"CompanyShortName", company}});
        EXPECT_EQ(Save(policy), "");
    }
    EXPECT_EQ(dues(), before);
}

// The terms of a recurring deposit, entered as general insurance, are locked once a renewal is paid.
TEST_P(OtherInsurers, APaidRenewalGoesBeforeTheCompanyIsPutRight)
{
    Begin(policy, Usual("GIC"));
    EXPECT_EQ(Save(policy), "");
    const int paid = Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 10, 14)}, {otherKey, policy.Key()}, {"NoOfInstallment", 1}});
    const auto putRight = [&] {
        policy.FormShowRecord(policy.Key());
        Fill(policy, {{"CompanyShortName", "PST"}});
    };
    putRight();
    // The answer stays No to the end of the test, so the saves and the deletion further down also
    // show that they are not stopped by a question.
    answers.yes = false;
    EXPECT_EQ(Save(policy), "stopped");
    EXPECT_TRUE(answers.said.join('|').contains("unless you delete its Premium Deposit first"));
    EXPECT_EQ(Delete(OtherPremiumDeposit(), paid), "");
    // The refused change was made on rows that the deletion has altered, so the policy is read and
    // changed again.
    putRight();
    Fill(policy, {{"Term", 5}, {"PremiumPayiTerm", 5}, {"Mode", "Y"}, {"LastUnPaidPremium", QDate(2025, 10, 15)}});
    EXPECT_EQ(Save(policy), "");
    // Five yearly premiums, the first paid with the policy, leave those of 2025 to 2028.
    EXPECT_EQ(Dues().size(), 4);
}

// Here it is paid a week before the day of the commencement.
TEST_P(OtherInsurers, TheLastPremiumStaysTheLastUnderDeposits)
{
    Begin(policy, Usual());
    Fill(policy, {{"Term", 2}, {"PremiumPayiTerm", 2}, {"Mode", "M"}, {"LastUnPaidPremium", QDate(2024, 11, 8)}});
    policy.FormSave();
    const int key = policy.Key().toInt();
    Add(OtherPremiumDeposit(), {{"Date", QDate(2024, 11, 20)}, {otherKey, key}});
    // The changes build on one another, so the premium of 1100 stays in the later cases. Two years
    // from 15/10/2024 end on 15/10/2026, and 08/10/2026 is the last due before that. With
    // 15/10/2023 the schedule is cut by a year, and with 29/10/2024 it has to grow back to the
    // same last day.
    const std::vector<std::tuple<QString, QVariant, QString>> cases{{"Premium", 1'100, "08/10/2026 1100"},
                                                                    {"Date", QDate(2023, 10, 15), "08/10/2025 1100"},
                                                                    {"Date", QDate(2024, 10, 29), "08/10/2026 1100"},
                                                                    {"Date", QDate(2023, 10, 15), "08/10/2025 1100"}};
    for (const auto& [column, value, last] : cases) {
        policy.FormShowRecord(key);
        Fill(policy, {{column, value}});
        EXPECT_EQ(Save(policy), "");
        EXPECT_EQ(Stored("select DueDate, Premium from OtherPolicyPremium order by DueDate desc limit 1"), QStringList(last));
    }
}

// The Comm. Date was typed with a wrong month, the F. U. P. from the insurer's paper.
TEST_P(OtherInsurers, ASlipThatIsPutRightUnderDepositsBringsNoPremiumMore)
{
    const QDate right(2024, 1, 15);
    // The slip is in months from the right date. Four months late, five years would end on
    // 15/05/2029 and leave room for a due of 15/01/2029. With the right date they end on
    // 15/01/2029, so the last yearly premium is that of 15/01/2028, and the last half-yearly one
    // that of 15/07/2028.
    for (const auto& [mode, months, slip, last] :
         {std::tuple{"Y", 12, 4, "15/01/2028 1000"}, {"Y", 12, -10, "15/01/2028 1000"}, {"H", 6, 3, "15/07/2028 1000"}}) {
        Begin(policy, Usual());
        Fill(policy, {{"PolicyNo", QString("%1%2").arg(mode).arg(slip)}, {"Date", right.addMonths(slip)}, {"Term", 5}, {"PremiumPayiTerm", 5}});
        Fill(policy, {{"Mode", mode}, {"LastUnPaidPremium", right.addMonths(months)}});
        policy.FormSave();
        const int key = policy.Key().toInt();
        Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 1, 20)}, {otherKey, key}, {"NoOfInstallment", 1}});
        policy.FormShowRecord(key);
        Fill(policy, {{"Date", right}});
        EXPECT_EQ(Save(policy), "");
        // The rounds add one policy each, so the highest key is the one just corrected.
        EXPECT_EQ(Stored("select DueDate, Premium from OtherPolicyPremium order by OtherPolicyInternalNo desc, DueDate desc limit 1"),
                  QStringList(last))
            << mode << ' ' << slip;
    }
}

// Neither a general insurer's year nor a company chosen by mistake touches the dues of a policy that has deposits.
TEST_P(OtherInsurers, TheScheduleStaysUnderDeposits)
{
    const int key = AddQuarterly();
    Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 7, 20)}, {otherKey, key}});
    const QStringList dues = Stored("select DueDate, OtherPremiumDepositInternalNo from OtherPolicyPremium order by DueDate");
    const QString terms = "select Term, PremiumPayiTerm, Mode, LastUnPaidPremium from OtherPolicy";
    // Each change is saved on top of the one before. Three dues are paid, so 15/10/2025 stays
    // next, and the terms must stay 2, 2 and Q even while the company is GIC.
    for (const auto& [column, value] : std::initializer_list<std::pair<QString, QVariant>>{
             {"CompanyShortName", "GIC"}, {"Date", QDate(2024, 10, 25)}, {"CompanyShortName", "PST"}}) {
        policy.FormShowRecord(key);
        Fill(policy, {{column, value}});
        EXPECT_EQ(Save(policy), "");
        EXPECT_EQ(Stored("select DueDate, OtherPremiumDepositInternalNo from OtherPolicyPremium order by DueDate"), dues) << qPrintable(column);
        EXPECT_EQ(Stored(terms), QStringList("2 2 Q 15/10/2025")) << qPrintable(column);
    }
    policy.FormShowRecord(key);
    // The deposit has paid dues of January to July 2025, all before this new commencement.
    Fill(policy, {{"Date", QDate(2025, 10, 25)}});
    EXPECT_EQ(Save(policy), "Premiums from before this Comm. Date were paid. Please delete their Premium Deposit first");
}

// The user's own agency is the life insurer's.
TEST_P(OtherInsurers, ANewBookHasAnAgencyForThem)
{
    db->Run("update Agency set CompanyShortName = 'LIC' where AgencyInternalNo = :own", {{"own", agency}});
    for (const char* company : {"PST", "GIC"}) {
        const Row row = Begin(policy, {{"CompanyShortName", company}});
        EXPECT_FALSE(row.In("InsuranceTransaction").Has("Date"));
        EXPECT_EQ(Choices(policy, row, "AgencyInternalNo"), QStringList("Others"));
    }
}

TEST_P(OtherInsurers, PremiumsEndWithTheTerm)
{
    Begin(policy, Usual());
    // The term and the paying term are compared, and 20 years of premiums don't fit into 2 years.
    Fill(policy, {{"Term", 2}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"LastUnPaidPremium", QDate(2025, 10, 15)}});
    EXPECT_EQ(Save(policy), "Premiums can't be paid for longer than the term. Please correct the term or the premium paying term");
}

// Without a paying term nobody would be reminded of a premium.
TEST_P(OtherInsurers, ArePaidForSomeYears)
{
    const QString refusal = "PPT must have a value";
    const int key = AddQuarterly();
    const QStringList dues = Dues();
    ASSERT_EQ(dues.size(), 7);
    policy.FormShowRecord(key);
    Fill(policy, {{"PremiumPayiTerm", 0}});
    EXPECT_EQ(Save(policy), refusal);
    Begin(policy, Usual("PST", "RD-2"));
    Fill(policy, {{"Term", 2}, {"PremiumPayiTerm", 0}, {"Mode", "Q"}, {"LastUnPaidPremium", QDate(2025, 1, 15)}});
    EXPECT_EQ(Save(policy), refusal);
    // The refused policy is still on the form, so only the mode has to change. A single premium
    // needs no paying term.
    Fill(policy, {{"Mode", "P"}});
    EXPECT_EQ(Save(policy), "") << "paid once";

    // An older record has none.
    db->Run("update OtherPolicy set PremiumPayiTerm = 0 where OtherPolicyInternalNo = :key", {{"key", key}});
    policy.FormShowRecord(key);
    // Counted with a paying term of 0, the schedule would end on the day it begins. An edit of
    // other columns must therefore leave the seven stored dues alone and not ask for the term.
    Fill(policy, {{"Date", QDate(2024, 10, 14)}, {"PlanName", "Recurring"}});
    EXPECT_EQ(Save(policy), "");
    EXPECT_EQ(Dues(), dues);
}

TEST_P(OtherInsurers, DepositsKeepToTheirDates)
{
    const int key = AddQuarterly(), first = Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 4, 20)}, {otherKey, key}});
    // Today is accepted and tomorrow is not, which sets the current day of these tests to
    // 26/12/2026.
    EXPECT_EQ(Refused(OtherPremiumDeposit(), {{"Date", QDate(2026, 12, 27)}}), "Please enter a date which is less than or equal to current date");
    // Nothing is due between 15/04 and 15/07/2025, so the form proposes no installments and the
    // user has to give a number.
    EXPECT_EQ(Refused(OtherPremiumDeposit(), {{"Date", QDate(2025, 5, 1)}, {otherKey, key}}), "Please enter the No of installments");
    EXPECT_EQ(Refused(OtherPremiumDeposit(), {{"Date", QDate(2025, 4, 1)}, {otherKey, key}, {"NoOfInstallment", 1}}),
              "Premiums have deposited for the policy RD-1 on 20/04/2025\nDeposits are allowed after this date only");
    deposit.FormShowRecord(first);
    // Changing the only deposit frees its own two dues first, so one installment is 1000 again and
    // the due of 15/04/2025 opens.
    EXPECT_EQ(Fill(deposit, {{"Date", QDate(2025, 2, 1)}, {"NoOfInstallment", 1}}).Amount("PremiumAmount"), 1'000);
    EXPECT_EQ(Save(deposit), "") << "a deposit is not later than itself";
    EXPECT_EQ(Stored("select LastUnPaidPremium from OtherPolicy"), QStringList("15/04/2025"));

    // This form has to be begun before the other deposit is added, as it must hold the six dues
    // that are then paid elsewhere.
    Begin(deposit, {{otherKey, key}});
    Add(OtherPremiumDeposit(), {{"Date", QDate(2026, 12, 25)}, {otherKey, key}});
    EXPECT_EQ(deposit.Set().Current().Int("PayableCount"), 6);
    EXPECT_EQ(Save(deposit), "Another user has changed the deposits of this policy. Please check the amounts.");
    // The refused save has also read the amounts again, so the user sees the present state and can
    // save or give up.
    EXPECT_EQ(deposit.Set().Current().Int("PayableCount"), 0);

    Begin(deposit, {{otherKey, AddQuarterly("RD-2")}});
    const Money before = deposit.Set().Current().Amount("PremiumAmount");
    // The number of dues stays the same here. Only their premiums double, and that has to be
    // noticed too.
    db->Run("update OtherPolicyPremium set Premium = 2 * Premium");
    EXPECT_EQ(Save(deposit), "Another user has changed the deposits of this policy. Please check the amounts.");
    EXPECT_EQ(deposit.Set().Current().Amount("PremiumAmount"), before + before);
}

// Whoever moved it by a slip could not put it back.
TEST_P(OtherInsurers, ADepositStaysBeforeTheLaterOnes)
{
    const int key = AddQuarterly(), other = AddQuarterly("RD-2");
    const int first = Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 1, 20)}, {otherKey, key}});
    Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 4, 20)}, {otherKey, key}});
    // Without a number, the message names the policy by its plan, "Deposit".
    db->Run("update OtherPolicy set PolicyNo = null where OtherPolicyInternalNo = :key", {{"key", key}});
    // Two ways to pass the second deposit of 20/04/2025: to another policy, or to a later day on
    // the same one. Both are refused, and the deposit is read again each time because the refused
    // values stay on the form.
    for (const auto& [column, slip] : {std::pair<QString, QVariant>{otherKey, other}, {"Date", QDate(2025, 5, 20)}}) {
        deposit.FormShowRecord(first);
        Fill(deposit, {{column, slip}, {"NoOfInstallment", 1}});
        EXPECT_EQ(Save(deposit), "Premiums have deposited for the policy Deposit on 20/04/2025\nDeposits are allowed after this date only");
    }
}

TEST_P(OtherInsurers, AgencyOfAnotherCompanyIsTakenAfterAQuestion)
{
    const int key = AddQuarterly();
    db->Run("update Agency set CompanyShortName = 'LIC' where AgencyInternalNo = :own", {{"own", agency}});
    const QVariant others = db->Value("select AgencyInternalNo from Agency where AgencyName = 'Others'");
    // The first agency is of no other company and raises no question. Going back to the user's
    // own, now under another company, raises the one recorded below.
    for (const QVariant& other : {others, QVariant(agency)}) {
        policy.FormShowRecord(key);
        Fill(policy, {{"AgencyInternalNo", other}});
        EXPECT_EQ(Save(policy), "");
    }
    EXPECT_EQ(answers.said, QStringList("This agency is registered under another company. Do you want to choose it all the same?"));
    EXPECT_EQ(db->Int("select AgencyInternalNo from OtherPolicy"), agency);
    policy.FormShowRecord(key);
    Fill(policy, {{"AgencyInternalNo", others}});
    policy.FormSave();
    policy.FormShowRecord(key);
    answers.yes = false;
    // The question comes when the agency is chosen, not at the save, so a No throws out of Fill.
    EXPECT_THROW(Fill(policy, {{"AgencyInternalNo", agency}}), Declined);
}

TEST_P(OtherInsurers, GoWithTheirDepositsOnlyAfterTheQuestion)
{
    const int key = AddQuarterly();
    Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 4, 20)}, {otherKey, key}});
    // Messages from adding the deposit would otherwise come first in the list.
    answers.said.clear();
    answers.yes = false;
    EXPECT_EQ(Delete(OtherPolicy(), key), "stopped");
    EXPECT_TRUE(answers.said.value(0).startsWith("Premium Deposit, Details exists for Policy No : RD-1\n")) << answers.said.join('|').toStdString();
    answers.yes = true;
    // With a Yes the policy can be deleted although its deposit is still there.
    EXPECT_EQ(Delete(OtherPolicy(), key), "");
}

TEST_P(OtherInsurers, AMinusTypedByMistakeIsRefused)
{
    for (const auto& [column, refusal] :
         {std::pair{"Term", "Term must be between 0 and 120 years"}, {"SumAssured", "Sum Assured can't be less than 0"}}) {
        Begin(policy, Usual("PST"));
        // A column may refuse at once or only during the save, so the test takes whichever refusal
        // comes first.
        const QString typed = RefusalOf([&] { Fill(policy, {{column, -7}}); });
        EXPECT_EQ(typed.isEmpty() ? Save(policy) : typed, refusal);
    }
    AddQuarterly();
    // The quarterly policy added just before is still open on the form, and its first due is
    // edited here.
    EXPECT_EQ(RefusalOf([&] { policy.Set("OtherPolicyPremium").At(0)["Premium"] = -1'000; }), "Premium can't be less than 0");
}

TEST_P(OtherInsurers, TheYearOfAGeneralInsurerGoesWithIt)
{
    // The row is a live view of the form's record: writing to it works like typing, and it shows
    // what later calls to Fill have changed.
    const Row p = Begin(policy, Usual("GIC"));
    EXPECT_EQ(Texts(p, {"Term", "Mode", "LastUnPaidPremium"}), "1 Y 15/10/2025");
    p["CompanyShortName"] = "PST";
    Fill(policy, {{"Term", 5}, {"PremiumPayiTerm", 5}, {"Mode", "P"}});
    // The unpaid date came from the general insurer's year and not from the user, so it must not
    // survive the change of company. Left in place, it would give a single premium a due of
    // 15/10/2025.
    EXPECT_FALSE(p.Has("LastUnPaidPremium"));
    EXPECT_EQ(Dues(), QStringList());
}

TEST_P(OtherInsurers, NobodyIsTheNomineeOfHisOwnLife)
{
    const Row p = Begin(policy, {{"CompanyShortName", "PST"}, {"Nominee", GetMemberName(client)}});
    // The nominee is entered before there is a holder to compare with, so the check has to run
    // when the holder is chosen and clear the name.
    p["HolderInternalNo"] = client;
    EXPECT_FALSE(p.Has("Nominee"));
}
