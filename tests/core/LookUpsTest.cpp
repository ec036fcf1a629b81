/*
 * Runs the look-ups of members, addresses, dues, loans, fund prices and register records on a test
 * database, once for each engine. The fixture puts in one family, three members and a policy, and
 * each test adds the rows that its own question needs. Documents are spread over two tables:
 * InsuranceTransaction holds type and date, and Loan, PremiumDeposit or Proposal holds the rest
 * under the same number. Many rows are put in out of order on purpose, so that a look-up can't
 * pass by taking the first or the last one.
 */
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "support/TestDatabase.h"

// Member 1 heads family 1 and owns policy 10, which has a loan, its balance after a part repayment, and dues.
class LookUps : public DatabaseTest {
protected:
    void SetUp() override
    {
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"AddressInternalNo", 1}});
        Put(*db, "Member",
            {{"MemberInternalNo", 1},
             {"FamilyInternalNo", 1},
             {"Name", "D'Souza, Maria"},
             {"PrintName", "Smt. Maria D'Souza"},
             {"BirthDate", QDate(1980, 3, 15)},
             {"Sex", "F"}});
        // Member 2 has a stored age but no birth date, and member 3 has neither. The age look-up
        // is tried on both, so don't complete these rows.
        Put(*db, "Member", {{"MemberInternalNo", 2}, {"Name", "Old Uncle"}, {"Age", 71}});
        Put(*db, "Member", {{"MemberInternalNo", 3}, {"Name", "Young Aunt"}});
        // The leap day matters: the policy's anniversaries fall on 28 February in other years.
        Document(10, "POL", {2000, 2, 29});
        Policy(10, "123456789", "Q");
    }
    // The key must be the number of the loan, deposit, proposal or policy that goes with it, since
    // the date and type of that record are found here.
    void Document(int key, const char* type, QDate date)
    {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Type", type}, {"Date", date}});
    }
    // The holder is member 1 and the paying term 15 years; the expected due dates and register
    // numbers build on both.
    void Policy(int key, const char* number, const char* mode)
    {
        Put(*db, "PolicyProposal",
            {{"PolicyPropInternalNo", key}, {"PolicyNo", number}, {"HolderInternalNo", 1}, {"Mode", mode}, {"PremiumPayiTerm", 15}});
    }
    // The premium is 500, so 500 adjusted means paid in full and 0 means open.
    void Due(int number, QDate date, int adjusted)
    {
        Put(*db, "PremiumDue",
            {{"PolicyPropInternalNo", 10}, {"PremiumDueInternalNo", number}, {"DueDate", date}, {"PremiumAmount", 500}, {"AdjustAmount", adjusted}});
    }
};
BOTH_ENGINES(LookUps);

TEST_P(LookUps, MayNameAParameterTwice)
{
    // Two arguments serve three placeholders: 2 fills both places of :key, and the name goes to
    // :name. If each place took its own argument, the name would land in the second :key.
    constexpr LookUp<int, int, QString> isCalled{
        "select count(*) from Member where MemberInternalNo >= :key and MemberInternalNo <= :key and Name = :name"};
    EXPECT_EQ(isCalled(2, "Old Uncle"), 1);
}

TEST_P(LookUps, NameSexAndAgeOfAMember)
{
    EXPECT_EQ(GetPolicyHolder(10), 1);
    // A policy that doesn't exist has holder 0.
    EXPECT_EQ(GetPolicyHolder(11), 0);
    EXPECT_EQ(GetMemberName(1), "D'Souza, Maria");
    EXPECT_EQ(GetMemberName(9), "");
    EXPECT_EQ(GetMemberDisplayName(1), "Smt. Maria D'Souza");
    // This member has no PrintName, so the plain name is shown.
    EXPECT_EQ(GetMemberDisplayName(2), "Old Uncle");
    EXPECT_EQ(GetMemberDisplayName(9), "");
    EXPECT_EQ(GetMemberSex(1), "F");
    EXPECT_EQ(GetMemberBirthDate(1), QDate(1980, 3, 15));
    EXPECT_FALSE(GetMemberBirthDate(2).isValid());
    EXPECT_FALSE(IsClient(1));
    Put(*db, "Client", {{"MemberInternalNo", 1}});
    EXPECT_TRUE(IsClient(1));
    // The 40th birthday is the next day. Without the flag only completed years count, which gives
    // 39; with it the same day gives 40.
    EXPECT_EQ(GetMemberAge(false, 1, {2020, 3, 14}), 39);
    EXPECT_EQ(GetMemberAge(true, 1, {2020, 3, 14}), 40);
    // Without a birth date the stored age answers as it is, and with neither the age is 0.
    EXPECT_EQ(GetMemberAge(true, 2, {2020, 3, 14}), 71);
    EXPECT_EQ(GetMemberAge(true, 3, {2020, 3, 14}), 0);
    db->Run("update Member set AssumedBirthDate = '1949-03-14' where MemberInternalNo = 2");    // He was 71 on that day.
    EXPECT_EQ(GetMemberAge(false, 2, {2020, 3, 14}), 71);
    // An assumed birth date, unlike the stored age, lets the age grow: four years on it is 75.
    EXPECT_EQ(GetMemberAge(false, 2, {2024, 3, 14}), 75);
}

TEST_P(LookUps, MobileOfTheOfficeThenTheFamilyThenThePermanentAddress)
{
    // The office and family addresses have no rows yet, so the permanent one answers.
    // CommunicateAt doesn't decide this: it stays at P while the other numbers take over below.
    Put(*db, "Client", {{"MemberInternalNo", 1}, {"OfficeAddressInternalNo", 2}, {"PermanentAddressInternalNo", 3}, {"CommunicateAt", "P"}});
    Put(*db, "Address", {{"AddressInternalNo", 3}, {"Cellular", "333"}});
    EXPECT_EQ(GetMemberMobileNo(1), "333");
    Put(*db, "Address", {{"AddressInternalNo", 1}, {"Cellular", "111"}});
    // An empty number counts as none, so the family's 111 wins until the office has one.
    Put(*db, "Address", {{"AddressInternalNo", 2}, {"Cellular", ""}});
    EXPECT_EQ(GetMemberMobileNo(1), "111");
    db->Run("update Address set Cellular = '222' where AddressInternalNo = 2");
    EXPECT_EQ(GetMemberMobileNo(1), "222");
    // Member 2 is no client, and his number comes from the prospective client with the same key.
    // Member 3 is neither and gets an empty text.
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 2}, {"Cellular", "555"}});
    EXPECT_EQ(GetMemberMobileNo(2), "555");
    EXPECT_EQ(GetMemberMobileNo(3), "");
}

TEST_P(LookUps, LettersGoHomeWhereTheChosenAddressIsEmpty)
{
    Put(*db, "Client", {{"MemberInternalNo", 1}, {"OfficeAddressInternalNo", 2}, {"PermanentAddressInternalNo", 3}});
    // Address 1 is the family's, 2 the office's, still without a line, and 3 the permanent one.
    for (const auto& [key, line] : {std::pair{1, "Home"}, {2, ""}, {3, "Village"}}) Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", line}});
    // Tries the three choices in turn and joins the first address lines, so the expected text
    // reads home, office, permanent. The last choice, P, stays in the database afterwards.
    const auto letters = [&] {
        QStringList lines;
        for (const char* at : {"R", "O", "P"}) {
            db->Run("update Client set CommunicateAt = :at", {{"at", at}});
            lines << db->Value("select Letter.Add1 from Member m" + JoinAddresses() + "where m.MemberInternalNo = 1").toString();
        }
        return lines.join(' ');
    };
    // The second word is the fallback: the office was chosen, but its address is empty.
    EXPECT_EQ(letters(), "Home Home Village");
    db->Run("update Address set Phone1 = '555' where AddressInternalNo = 2");
    EXPECT_EQ(letters(), "Home Home Village") << "a number takes no letter";
    // The choice has to be set again, because the call above left it at P. The office's phone is
    // then taken although letters still go home.
    db->Run("update Client set CommunicateAt = 'O'");
    EXPECT_EQ(db->Value("select " + ChosenPhones() + " from Member m" + JoinAddresses() + "where m.MemberInternalNo = 1"), "555");
    db->Run("update Address set City = 'Pune', Add1 = 'Office' where AddressInternalNo = 2");
    EXPECT_EQ(letters(), "Home Office Village");
}

TEST_P(LookUps, FirstUnpaidDue)
{
    EXPECT_FALSE(GetFirstUnpaidDueDate(11).isValid());
    // With no dues recorded the date comes from the policy: 29 February 2000 and 15 years, which
    // is 28 February in 2015.
    EXPECT_EQ(GetFirstUnpaidDueDate(10), QDate(2015, 2, 28));
    Due(1, {2010, 5, 29}, 500);
    // Due 3 goes in before due 2, so the answer must come from the dates. Due 1 is earlier than
    // both but paid.
    Due(3, {2010, 11, 29}, 0);
    Due(2, {2010, 8, 29}, 0);
    EXPECT_EQ(GetFirstUnpaidDueDate(10), QDate(2010, 8, 29));
}

TEST_P(LookUps, TheLoanAndTheInterestDueOnADay)
{
    Document(30, "PLN", {2022, 9, 20});
    Document(31, "PLD", {2023, 9, 20});
    // Document 31 is both the payment named here and the number of the second loan, which carries
    // the balance of 30,000 from that day on.
    Put(*db, "Loan", {{"LoanInternalNo", 30}, {"PolicyPropInternalNo", 10}, {"Amount", 50000}, {"InterestPaymentInternalNo", 31}});
    Put(*db, "Loan", {{"LoanInternalNo", 31}, {"PolicyPropInternalNo", 10}, {"Amount", 30000}});
    EXPECT_EQ(GetLoanAmountOnDate(10, {2022, 9, 20}), Money(0));    // a loan of the day itself doesn't count, but its date does
    EXPECT_EQ(GetLoanDateOnDate(10, {2022, 9, 20}), QDate(2022, 9, 20));
    // On the day of the repayment the old balance still holds, while the date look-up already
    // gives the new day.
    EXPECT_EQ(GetLoanAmountOnDate(10, {2023, 9, 20}), Money(50'000));
    EXPECT_EQ(GetLoanDateOnDate(10, {2030, 1, 1}), QDate(2023, 9, 20));
    EXPECT_FALSE(GetLoanDateOnDate(10, {2022, 9, 19}).isValid());

    // The payment is the number of the document that settled the interest; an empty one leaves it
    // open.
    const auto due = [&](int key, int loan, QDate date, QVariant payment) {
        Put(*db, "LoanInterestDue",
            {{"LoanInterestDueInternalNo", key},
             {"LoanInternalNo", loan},
             {"DueDate", date},
             {"Amount", 1350.25},
             {"InterestPaymentInternalNo", payment}});
    };
    due(1, 30, {2023, 3, 15}, 40);
    due(2, 30, {2023, 9, 15}, 31);
    due(3, 31, {2024, 3, 15}, {});
    due(4, 31, {2024, 9, 15}, {});
    // This loan belongs to another policy. If its interest slipped in, the count would be 3 and
    // the first date 15 January.
    Put(*db, "Loan", {{"LoanInternalNo", 32}, {"PolicyPropInternalNo", 11}, {"Amount", 9000}});
    due(5, 32, {2024, 1, 15}, {});
    const PendingInterest pending = GetPendingLoanInterest(10, {2024, 9, 15});
    // Dues 3 and 4 are open, and the one of the day itself counts: twice 1,350.25 is 2,700.50. On
    // 14 March, a day before the first, nothing is pending.
    EXPECT_EQ(pending.Count, 2);
    EXPECT_EQ(pending.FULI, QDate(2024, 3, 15));
    EXPECT_EQ(pending.Amount, Money(2700.5));
    EXPECT_EQ(GetPendingLoanInterest(10, {2024, 3, 14}).Amount, Money(0));
}

TEST_P(LookUps, TheMessageThatSumsUpSeveral)
{
    Put(*db, "SMS", {{"SMSInternalNo", 9001}, {"Name", "Due of one"}, {"Message", "One is due"}});
    // The summary points to the single message, so the look-up goes by the number of the single
    // one and returns the text of the other.
    Put(*db, "SMS", {{"SMSInternalNo", 9002}, {"Name", "Dues of all"}, {"Message", "Some are due"}, {"SummarySMSOfSMSID", 9001}});
    EXPECT_EQ(GetSummarySMSMessage(9001), "Some are due");
}

TEST_P(LookUps, PriceOfAFund)
{
    // The prices go in out of date order, so the latest date has to win and not the last row.
    for (const auto& [day, nav] : {std::pair{1, 10.5}, {3, 12.25}, {2, 11.0}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 801}, {"FundInternalNo", 1}, {"Date", QDate(2024, 1, day)}, {"NAV", nav}});
    EXPECT_EQ(GetFundNAVOnDate(801, 1, {2024, 1, 2}), Money(11));
    // The last price known holds on until there is a newer one, here that of 3 January 2024.
    // Before the first price the answer is 0.
    EXPECT_EQ(GetFundNAVOnDate(801, 1, {2025, 1, 1}), Money(12.25));
    EXPECT_EQ(GetFundNAVOnDate(801, 1, {2023, 1, 1}), Money(0));
}

TEST_P(LookUps, RecordsOfRegisters)
{
    Document(30, "PLN", {2022, 9, 20});
    // The latest of the three loans by date, but of type PLD. The register answers with 30, the
    // latest PLN.
    Document(31, "PLD", {2023, 9, 20});
    Document(32, "PLN", {2021, 9, 20});
    Document(41, "PDP", {2021, 9, 20});
    // The deposit with the higher number is the older one, so 41 is expected by its date.
    Document(42, "PDP", {2020, 9, 20});
    Document(60, "PRO", {2000, 1, 1});
    for (int loan : {30, 31, 32}) Put(*db, "Loan", {{"LoanInternalNo", loan}, {"PolicyPropInternalNo", 10}});
    for (int deposit : {41, 42})
        Put(*db, "PremiumDeposit", {{"PremiumDepositInternalNo", deposit}, {"PremiumDepositDetailInternalNo", 1}, {"PolicyPropInternalNo", 10}});
    Put(*db, "Proposal", {{"ProposalInternalNo", 60}, {"PolicyPropInternalNo", 10}});

    struct Case {
        const char* name;
        int policy, found;
    };
    // Names are matched whatever their case. Policy and claim answer with the policy itself,
    // family and member with those of member 1, and a loan without a policy or an unlisted name
    // with 0.
    for (const Case& c : {Case{"Policy", 10, 10},
                          {"Maturity / Claim", 10, 10},
                          {"policy loan", 10, 30},
                          {"policy loan", 0, 0},
                          {"PREMIUM DEPOSIT", 10, 41},
                          {"Proposal", 10, 60},
                          {"Family Member", 10, 1},
                          {"Family", 10, 1},
                          {"Letters", 10, 0}})
        EXPECT_EQ(GetRegisterRecordNo(c.name, 1, c.policy), c.found) << c.name;
}

// Every look-up is a statement that both engines take.
TEST_P(LookUps, AnswerWithNothing)
{
    // No row has the key -1, so the texts come back empty and the client's details as nothing.
    EXPECT_EQ(GetAnnuityOptionName(-1), "");
    EXPECT_EQ(GetRiderName(-1), "");
    EXPECT_EQ(GetUnderwritingRemark(-1), "");
    EXPECT_FALSE(GetProspectiveClientDetail(-1));
    EXPECT_EQ(GetDatabaseVersion(), Money::FromText(Database::Version));
    EXPECT_EQ(GetLetterHeadCount(), 1);
    EXPECT_EQ(GetLetterHeadName(), db->Value("select Name from LetterHead").toString());
    // Emptied so that there is no valuation date to find; the answer is then an invalid date.
    db->Run("delete from Bonus");
    EXPECT_FALSE(GetLastBonusValuationDate().isValid());
}

TEST(LookUpsTexts, OfStoredCodes)
{
    // Codes are found in lower case too, while an unknown one gives an empty text.
    EXPECT_EQ(GetOccupationText("emg"), "Government");
    EXPECT_EQ(GetOccupationText("SEL"), "Self");
    EXPECT_EQ(GetAgeProofText("pass"), "Passport");
    EXPECT_EQ(GetAgeProofText("AADHR"), "Aadhaar Card");
    EXPECT_EQ(GetAgeProofText("?"), "");
}
