/*
 * Tests the letters and lists about premiums: reminders, yearly certificates, the register of
 * deposits and the address book for mail. A test alters the rows that DueBook has entered, makes a
 * report from chosen values, and compares the cells and sentences that Printed and Says find in
 * it; where sheets matter, print::LayOut first turns it into pages. Policies 101 to 104 are used
 * without being entered here, so the expected figures hang on that fixture. Within a test the
 * steps build on one another.
 */
#include "platform/entity/Entity.h"
#include "platform/print/Pages.h"
#include "platform/print/Table.h"
#include "reports/common/Address.h"
#include "reports/premiums/DueBook.h"
#include "reports/premiums/Reports.h"
#include "support/Claims.h"
#include "support/Refusal.h"
#include <QFile>
#include <gmock/gmock.h>
using testing::ElementsAre;

namespace {

class Letters : public DueBook {
protected:
    // The key numbers the transaction, the deposit and its detail alike, so two calls in a test
    // must not share one. A null bounced date stands for a cheque that was not returned.
    void Deposit(int key, int policy, QDate date, double premium, double other = 0, QDate bounced = {})
    {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", date}, {"No", QString::number(key)}, {"Type", "PDP"}});
        Put(*db, "PremiumDeposit",
            {{"PremiumDepositInternalNo", key},
             {"PremiumDepositDetailInternalNo", key},
             {"PolicyPropInternalNo", policy},
             {"PremiumAmount", premium},
             {"OtherAmount", other},
             {"BounceDate", bounced}});
    }
};
BOTH_ENGINES(Letters);

}

TEST_P(Letters, TheReminderOfOneClient)
{
    // Two policies but three late fees are expected, because a letter with several lines ends in a
    // total.
    const print::Report report = reports::MemberReminder(1);
    ASSERT_EQ(report.body.size(), 1u);
    const print::Block& letter = report.body[0];
    EXPECT_TRUE(Says(letter, "Anil Shah"));
    EXPECT_THAT(Printed(letter, "PolicyNo"), ElementsAre("101", "102"));
    EXPECT_THAT(Printed(letter, "Late Fee"), ElementsAre("380", testing::_, testing::_));
    EXPECT_EQ(Printed(letter, "Due Amount")[0], "12,650");
    EXPECT_EQ(reports::MemberReminder(3).body[0].blocks.size(), letter.blocks.size());
    EXPECT_THAT(Printed(reports::MemberReminder(3).body[0], "Late Fee"), ElementsAre("0")) << "one line needs no total";
    // The export takes the premiums due on one day. On 11 December there are none, so it throws,
    // while the 10th gives a file.
    EXPECT_THROW(reports::ExportMemberReminderPdf(1, {2026, 12, 11}), DatabaseError) << "nobody is sent an empty page";

    // The mail goes out for the premiums of one day.
    const QString file = reports::ExportMemberReminderPdf(1, {2026, 12, 10});
    QFile pdf(file);
    ASSERT_TRUE(pdf.open(QIODevice::ReadOnly));
    EXPECT_TRUE(pdf.readAll().startsWith("%PDF"));

    db->Run("update PolicyProposal set PolicyStatus = 'S' where PolicyNo = '102'");
    EXPECT_THAT(Printed(reports::MemberReminder(1).body[0], "PolicyNo"), ElementsAre("101")) << "nothing is asked for a surrendered policy";
}

// He has no family, whose address the others have.
TEST_P(Letters, GoToTheHouseOfAHolderWhoIsStillAProspect)
{
    // Member 1 keeps his row in Member, so he still has a name, but his address can now be reached
    // just through ProspectiveClient, under the same number 1.
    db->Run("delete from Client where MemberInternalNo = 1");
    db->Run("update Member set FamilyInternalNo = null where MemberInternalNo = 1");
    Put(*db, "Address", {{"AddressInternalNo", 99}, {"Add1", "12 Sai Krupa"}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 1}, {"AddressInternalNo", 99}});
    EXPECT_TRUE(Says(reports::MemberReminder(1).body.at(0), "12 Sai Krupa"));
    // The certificate needs a payment. The last day of March 2026 still counts for 2025, since
    // these years run from April to March.
    Deposit(501, 101, {2026, 3, 31}, 12'000);
    EXPECT_TRUE(Says(Make(reports::PremiumCertificate(), {{"year", 2025}}).body.at(0), "12 Sai Krupa"));
}

TEST_P(Letters, RemindOfArrearsThoughThePolicyMaturesBeforeTheirLastDay)
{
    db->Run("update PolicyProposal set Term = 2 where PolicyNo = '102'");    // until 10 June 2027
    // One period ends before policy 102 matures and one after it. Both must list the policy, with
    // a last day for its late fee that lies before the maturity.
    for (const QDate to : {QDate(2027, 5, 31), QDate(2027, 6, 30)}) {
        const print::Report letters =
            Make(reports::PremiumReminder(), {{"agencies", "1,2"}, {"from", QDate(2026, 6, 1)}, {"to", to}, {"order", "F"}});
        EXPECT_THAT(Printed(letters.body.at(1), "PolicyNo"), ElementsAre("101", "102", "103")) << to.toJulianDay();
        const QString until = Printed(letters.body.at(1), "Late Fee Valid Upto").value(1);
        EXPECT_LT(QDate::fromString(until, "dd/MM/yyyy"), QDate(2027, 6, 10)) << "No premium can be paid from that day on.";
    }
}

TEST_P(Letters, ToFamiliesAndHolders)
{
    const Values all{{"agencies", "1,2"}, {"from", QDate(2026, 6, 1)}, {"to", QDate(2026, 12, 31)}};
    // Adds what varies to a copy of the common choices: order F makes letters for families and H
    // for holders, while two asks for a line per unpaid premium instead of one per policy.
    const auto make = [&](const char* order, bool two) {
        Values chosen = all;
        chosen.push_back({"order", order});
        chosen.push_back({"two", two});
        return Make(reports::PremiumReminder(), chosen);
    };
    const print::Report families = make("F", false);
    ASSERT_EQ(families.body.size(), 2u);
    EXPECT_TRUE(Says(families.body[1], "Shah Family"));
    EXPECT_THAT(Printed(families.body[1], "PolicyNo"), ElementsAre("101", "102", "103"));
    EXPECT_EQ(make("H", false).body.size(), 3u) << "two holders of one name get two letters";
    EXPECT_THAT(Printed(make("F", true).body[1], "PolicyNo"), ElementsAre("101", "102", "102", "103")) << "a line for each premium";
    for (const auto& [two, sheets] : {std::pair{false, 2u}, {true, 1u}})
        EXPECT_EQ(print::LayOut(std::make_shared<print::Report>(make("F", two))).pages.size(), sheets) << "short letters share a sheet";

    // Less is due from December on: each line asks for the premium of its own date.
    AddPolicy(105, 3, "H", 9'000, {{2026, 6, 24}, {2026, 12, 24}}, {{"Premium2", 4'000}, {"Premium2DOC", QDate(2026, 12, 24)}});
    EXPECT_THAT(Printed(make("F", false).body[0], "Premium"), ElementsAre("9,000", "4,000"));
    // The letter to member 3, who holds the new policy 105, comes first by family and third by
    // holder.
    for (const char* order : {"F", "H"})
        EXPECT_THAT(Printed(make(order, true).body[order[0] == 'F' ? 0 : 2], "Premium"), ElementsAre("9,000.00", "9,000.00", "4,000.00"));

    // Leaving modes out, as above, is accepted, but an empty choice is refused. The try block lets
    // the message be compared, too.
    try {
        Make(reports::PremiumReminder(), {{"modes", ""}});
        ADD_FAILURE() << "letters without a mode";
    } catch (const DatabaseError& error) {
        EXPECT_EQ(error.message, "Atleast one Mode should be selected");
    }
}

TEST_P(Letters, ThatAreLongerThanAPageShareNoneAndNameTheClientOnEach)
{
    // The 35 dates end on 5 December 2026, within the period below. With two set, both policies
    // together add 70 lines to the Shah letter.
    std::vector<QDate> unpaid;
    for (int month = 0; month < 35; ++month) unpaid.push_back(QDate(2024, 2, 5).addMonths(month));
    for (const int policy : {105, 106}) AddPolicy(policy, 1, "E", 500, unpaid);
    const Values chosen{{"agencies", "1,2"}, {"from", QDate(2024, 1, 1)}, {"to", QDate(2026, 12, 31)}, {"modes", "Y,H,E"}, {"order", "F"},
                        {"two", true}};
    const print::Pages letters = print::LayOut(std::make_shared<print::Report>(Make(reports::PremiumReminder(), chosen)));
    // A page is noted once for a family it names. If the short Patil letter shared its sheet, the
    // result would contain Shah 1.
    QStringList clients;
    for (const print::Page& page : letters.pages)
        for (const QString family : {"Patil", "Shah"})
            if (std::ranges::any_of(page.items, [&](const print::Item& item) { return item.text.contains(family + " Family"); }))
                clients << family + ' ' + QString::number(page.number);
    EXPECT_THAT(clients, ElementsAre("Patil 1", "Shah 2", "Shah 3"));
}

// A health policy goes on for those of the family who live.
TEST_P(Letters, ToAFamilyAskForWhatGoesOnAfterTheHoldersDeath)
{
    const auto asked = [](const char* order) {
        QStringList policies;
        for (const print::Block& letter :
             Make(reports::PremiumReminder(), {{"agencies", "1,2"}, {"from", QDate(2026, 6, 1)}, {"to", QDate(2026, 12, 31)}, {"order", order}}).body)
            policies << Printed(letter, "PolicyNo");
        policies.sort();
        return policies.join(' ');
    };
    Put(*db, "PolicyProposalHolder", {{"PolicyPropInternalNo", 102}, {"PolicyProposalHolderInternalNo", 1}, {"HolderInternalNo", 1}});
    Put(*db, "PolicyProposalHolder", {{"PolicyPropInternalNo", 102}, {"PolicyProposalHolderInternalNo", 2}, {"HolderInternalNo", 2}});
    AddPolicy(105, 1, "Y", 6'000, {{2026, 9, 1}});
    EXPECT_EQ(asked("F"), "101 102 103 104 105");
    // The claim names policy 101, but it tells that member 1 has died, so his policy 105 goes as
    // well. Policy 102 also covers member 2 and stays in the family's letter; by holder it is
    // missing, as that letter would be addressed to him.
    PutClaim(*db, 900, 101, "DT", QDate(2026, 12, 20));
    EXPECT_EQ(asked("F"), "102 103 104") << "The others are left to claim.";
    EXPECT_EQ(asked("H"), "103 104") << "No letter goes to him.";
}

TEST_P(Letters, NobodyIsAskedForAChequeWhoseBankPays)
{
    // Notes which ways of payment the first page mentions, for the four combinations of order and
    // two. Equal results are merged, so a value without a comma means that the four agree.
    const auto asked = [] {
        QStringList ways;
        for (const char* order : {"F", "H"})
            for (const bool two : {false, true}) {
                QString text;
                const Values chosen{{"agencies", "1"}, {"members", "1"}, {"from", QDate(2026, 6, 1)}, {"to", QDate(2026, 12, 31)},
                                    {"order", order},  {"two", two},     {"modes", "Y,H,Q,M,S"}};
                const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Make(reports::PremiumReminder(), chosen)));
                for (const print::Item& item : pages.pages.at(0).items) text += item.text + ' ';
                QStringList way;
                for (const auto& [words, who] : {std::pair{"inform us", "cheque"}, {"your bank account", "bank"}, {"your salary", "employer"}})
                    if (text.contains(words)) way << who;
                ways << way.join(' ');
            }
        ways.removeDuplicates();
        return ways.join(", ");
    };
    EXPECT_EQ(asked(), "cheque");
    db->Run("update PolicyProposal set ECS = 1 where PolicyNo = '101'");
    EXPECT_EQ(asked(), "cheque bank");
    db->Run("update PolicyProposal set ECS = 1");
    EXPECT_EQ(asked(), "bank");
    // Policy 101 keeps its ECS mark, yet mode S outweighs it; policy 102 remains with the bank.
    db->Run("update PolicyProposal set Mode = 'S' where PolicyNo = '101'");
    EXPECT_EQ(asked(), "bank employer");
    db->Run("update PolicyProposal set PolicyStatus = 'L'");
    EXPECT_EQ(asked(), "cheque") << "the bank pays no longer";
}

TEST_P(Letters, AllFourKindsAskTheSameAmountOnTheDayOnWhichTheyAreWritten)
{
    // Both periods leave out a premium of policy 102 that is owed all the same, or reach past today.
    std::set<QStringList> asked;
    for (const QDate to : {QDate(2026, 6, 30), QDate(2027, 2, 20)})
        for (const QString order : {"F", "H"})
            for (const bool two : {false, true}) {
                const print::Report letters = Make(
                    reports::PremiumReminder(),
                    {{"agencies", "1"}, {"members", "1"}, {"modes", "H"}, {"from", QDate(2026, 6, 1)}, {"to", to}, {"order", order}, {"two", two}});
                QStringList figures;
                for (const char* caption : {"Late Fee", "Late Fee Valid Upto", "G.S.T.|Prem.", "G.S.T.|L.Fee", "Total Due", "Due Amount"}) {
                    // Of several cells the first must be blank, and the others are the arrears and
                    // their total. Without the blank and the repeats one value is left, as in a
                    // letter with a single line.
                    QStringList printed = Printed(letters.body.at(0), caption);
                    if (printed.size() > 1) {
                        EXPECT_EQ(printed.takeFirst(), "") << "arrears print once";
                    }
                    printed.removeDuplicates();    // The total repeats the one amount.
                    figures << printed;
                }
                asked.insert(figures);
            }
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked.begin()->at(2), "225") << "the tax on both premiums";
}

TEST_P(Letters, WhomReportsCanBeMailedTo)
{
    db->Run("update Address set Email = 'bela@example.com' where AddressInternalNo = 13");
    db->Run("update Address set Email = 'agent@example.com' where AddressInternalNo = 3");
    db->Run("update Agency set AddressInternalNo = 3 where AgencyInternalNo = 1");
    db->Run("update Address set Email = 'shah@example.com' where AddressInternalNo = 1");    // that of the family, who has no other
    QStringList book;
    for (const auto& [name, address] : reports::AddressBook(*db)) book << name + ' ' + address.toString();
    // Sorted by name. Two holders are called Anil Shah, yet the name stands here once.
    EXPECT_THAT(book, ElementsAre("Anil Shah shah@example.com", "Bela Patil bela@example.com", "S. V. Kulkarni agent@example.com"));
}

TEST_P(Letters, AReturnedChequeIsMarkedAndNotAddedUp)
{
    Deposit(504, 102, {2025, 8, 1}, 5'000);
    Deposit(505, 102, {2025, 9, 1}, 6'000, 0, QDate(2025, 9, 20));
    const print::Block list =
        Make(reports::PremiumDepositRegister(), {{"agencies", "1"}, {"from", QDate(2025, 8, 1)}, {"to", QDate(2025, 9, 30)}, {"order", "P"}})
            .body.at(0);
    EXPECT_THAT(Printed(list, "Net Amount"), ElementsAre("5,000.00", "6,000.00", "5,000.00"));
    EXPECT_EQ(Printed(list, "Mode of Payment").at(1), "returned 20/09/2025") << "nobody has entered how it was paid";
}

TEST_P(Letters, CertificatesOfAYear)
{
    // The first two deposits lie on the last and the first day of the year 2025 and count; the
    // third is a day late. Policy 101 comes to 12,000 + 50 + 100 = 12,150. The returned cheque of
    // policy 102 is left out.
    Deposit(501, 101, {2026, 3, 31}, 12'000, 50);
    Deposit(502, 101, {2025, 4, 1}, 100);
    Deposit(503, 101, {2026, 4, 1}, 9'999);
    Deposit(504, 102, {2025, 8, 1}, 5'000);
    Deposit(505, 102, {2025, 9, 1}, 5'000, 0, QDate(2025, 9, 20));
    Deposit(506, 103, {2025, 9, 1}, 7'000.5);
    const print::Report report = Make(reports::PremiumCertificate(), {{"year", 2025}});
    ASSERT_EQ(report.body.size(), 2u);
    EXPECT_THAT(Printed(report.body[0], "Policy No"), ElementsAre("101", "102"));
    EXPECT_THAT(Printed(report.body[0], "Premium Paid"), ElementsAre("12,150.00", "5,000.00", "17,150.00"));
    EXPECT_THAT(Printed(report.body[1], "Premium Paid"), ElementsAre("7,000.50")) << "one policy needs no total";
    EXPECT_TRUE(Says(report.body[1], "This is to certify that  Anil Shah  has paid the premiums as detailed below during the period  01/04/2025 to "
                                     "31/03/2026."));
    EXPECT_TRUE(Says(report.body[1].header, "Anil Shah")) << "on further pages, too";
    EXPECT_EQ(Make(reports::PremiumCertificate(), {{"year", 2026}}).body.size(), 1u);

    // His first premium went with the proposal. The insurer has asked a little less for the policy.
    Put(*db, "Proposal", {{"ProposalInternalNo", 600}, {"PolicyPropInternalNo", 103}, {"Premium", 7'001}, {"DepositDate", QDate(2025, 4, 2)}});
    // To the deposit of 7,000.50 comes 7,000, the policy's own premium, and not the 7,001 of the
    // proposal.
    EXPECT_THAT(Printed(Make(reports::PremiumCertificate(), {{"year", 2025}}).body[1], "Premium Paid"), ElementsAre("14,000.50"));
    // A child's premiums are paid by the proposer.
    db->Run("update PolicyProposal set ProposerInternalNo = 3");
    // Member 2 turns 18 on 1 April 2026, a day after the year ends, so the proposer is named.
    // Member 1 is named himself, although he now has the same proposer.
    db->Run("update Member set BirthDate = :born where MemberInternalNo = 2", {{"born", QDate(2008, 4, 1)}});
    const print::Report certificates = Make(reports::PremiumCertificate(), {{"year", 2025}});
    EXPECT_TRUE(Says(certificates.body[0], "certify that  Anil Shah  has paid"));
    EXPECT_TRUE(Says(certificates.body[1], "certify that  Bela Patil  has paid"));
    // Now member 2 comes of age on 1 September 2025. The proposal's premium of 2 April was paid
    // before that.
    db->Run("update Member set BirthDate = :born where MemberInternalNo = 2", {{"born", QDate(2007, 9, 1)}});
    EXPECT_TRUE(Says(Make(reports::PremiumCertificate(), {{"year", 2025}}).body.back(), "Bela Patil  has paid")) << "before the child came of age";
    // The proposer dies a day before the first payment of 2 April, so neither payment can be hers.
    // Moved to 1 June, her death falls between the two: 7,000 is certified to her and the 7,000.50
    // of September to the holder.
    PutClaim(*db, 700, 104, "DT", QDate(2025, 4, 1));
    EXPECT_TRUE(Says(Make(reports::PremiumCertificate(), {{"year", 2025}}).body[1], "Anil Shah  has paid")) << "She had died before.";
    db->Run("update InsuranceTransaction set Date = :died where TransactionInternalNo = 700", {{"died", QDate(2025, 6, 1)}});
    FollowClaims(*db);
    const print::Report ofBoth = Make(reports::PremiumCertificate(), {{"year", 2025}});
    ASSERT_EQ(ofBoth.body.size(), 3u);
    EXPECT_EQ(Printed(ofBoth.body[1], "Premium Paid") + Printed(ofBoth.body[2], "Premium Paid"), QStringList({"7,000.50", "7,000.00"}))
        << "each his own";
    db->Run("delete from Maturity");
    // Of this child only the age is known, and each of its parents has proposed a policy.
    db->Run("update Member set BirthDate = null, AssumedBirthDate = :born where MemberInternalNo = 2", {{"born", QDate(2008, 4, 1)}});
    // Member 2 now holds all the policies, so the certificates are divided by proposer: 102 goes
    // to member 1 and the others to member 3.
    db->Run("update PolicyProposal set HolderInternalNo = 2, ProposerInternalNo = case PolicyPropInternalNo when 102 then 1 else 3 end");
    const print::Report ofParents = Make(reports::PremiumCertificate(), {{"year", 2025}});
    EXPECT_THAT(Printed(ofParents.body[0], "Policy No"), ElementsAre("102"));
    EXPECT_EQ(Printed(ofParents.body[1], "Policy No")[0], "101");

    // An empty choice of policies gives an empty report, not an error as with the modes of the
    // reminder. In 2024 nothing was paid: the earliest payment is of 1 April 2025.
    EXPECT_TRUE(Make(reports::PremiumCertificate(), {{"year", 2025}, {"policies", ""}}).body.empty());
    EXPECT_TRUE(Make(reports::PremiumCertificate(), {{"year", 2024}}).body.empty());
}
