/*
 * Drives policy conversions through the same entity modules and dialogs as policies and premium
 * deposits, then reads the database back to see what became of dues, sums assured and pensions. A
 * test enters a policy, adds a conversion to it and usually deletes that conversion again,
 * expecting the state from before. Many tests put deposits in between, because a receipt limits
 * what may still be corrected or deleted. The fixture supplies the policy entry and a one-line
 * summary of unpaid dues. Order matters throughout: what is paid or converted first decides which
 * date and premium the next dialog proposes.
 */
#include "clients/policies/PolicyRules.h"
#include "clients/policies/TdmPolicy.h"
#include "fixtures/EveryPlan.h"
#include "plans/RiderNo.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"

// What each kind of conversion does to the premiums of a policy, however it stands. Today is 26 December 2026.
class ConversionTable : public DocumentBook {
protected:
    // Goes through the module rather than plain SQL, so that saving also writes the PremiumDue
    // rows that Due() reads. The policies it makes differ only in number, dates, mode and paying
    // years; sum, premium and term are fixed, so expected figures can be derived from 2,00,000,
    // 10,000 and 20 years.
    int Enter(QDate doc, QDate fup, const char* mode, int years)
    {
        EntityModule module(*db, Policy());
        PolicyBook::Enter(module, QString::number(++policies), doc);
        // Mode "P" needs a plan of its own. Callers pass an empty fup with it, as a single premium
        // leaves no next one to pay.
        Fill(module, {{"PlanInternalNo", QString(mode) == "P" ? 817 : 814},
                      {"Term", 20},
                      {"PremiumPayiTerm", years},
                      {"Mode", mode},
                      {"LastUnPaidPremium", fup},
                      {"SumAssured", 2'00'000},
                      {"Premium", 10'000}});
        module.FormSave();
        return module.Key().toInt();
    }
    // "10000 from 15/03/2027, 9 times"
    QString Due(int policy)
    {
        QStringList parts;
        // Groups by amount, not by stretch of time: two separate periods at the same premium would
        // appear as one entry with the earlier date and the joint count. A due that is partly
        // settled still counts, since its amount exceeds what was adjusted.
        for (const QString& part : Stored("select min(DueDate) as DueDate, PremiumAmount, count(*) as Term from PremiumDue "
                                          "where PremiumAmount > AdjustAmount and PolicyPropInternalNo = " +
                                          QString::number(policy) + " group by PremiumAmount order by min(DueDate)"))
            parts << QString("%2 from %1, %3 times").arg(part.section(' ', 0, 0), part.section(' ', 1, 1), part.section(' ', 2));
        return parts.isEmpty() ? "nothing" : parts.join(", ");
    }
};
BOTH_ENGINES(ConversionTable);

// Runs the changes of one standing one after another on the same policy. Each is deleted before
// the next is added, so a removal that left something behind would also upset the cases after it.
TEST_P(ConversionTable, DuesBeforeAndAfter)
{
    struct Change {
        const char* what;
        QVariant value;
        QDate from;    // none: the date proposed
        // 0 means that no premium is typed; the rows that use it expect the amount of the dues to
        // stay at 10,000.
        int premium;
        // The unpaid dues expected while the conversion stands, in the wording of Due().
        const char* due;
    };
    // Not a due of any policy below. The rows for a nominee use it as their date, which shows that
    // such a change needn't begin on a due.
    const QDate today(2026, 12, 26);
    const struct {
        const char* standing;
        QDate doc, fup;
        const char* mode;
        int years;
        const char* due;
        // The counts follow from start, paying years and mode. In force from 15/03/2016 with 20
        // years, the last yearly due is 15/03/2035, so 2027 to 2035 makes 9; with 15 years it is
        // 15/03/2030, which leaves 4; monthly it is 9 x 12 = 108. For the overdue one, a yearly
        // mode from 15/03/2027 leaves the half-yearly due of 15/09/2026 at its old 10,000. The
        // fully paid one gets dues again when its 10 years become 15: 2024 to 2028, 5 times.
        std::vector<Change> changes;
    } policies[]{
        {"in force",
         {2016, 3, 15},
         {2027, 3, 15},
         "Y",
         20,
         "10000 from 15/03/2027, 9 times",
         {{"Nominee", "Asha", today, 0, "10000 from 15/03/2027, 9 times"},
          {"SumAssured", 3'00'000, {}, 14'000, "14000 from 15/03/2027, 9 times"},
          {"AccidentAmount", 0, {}, 9'800, "9800 from 15/03/2027, 9 times"},
          {"Term", 25, {}, 0, "10000 from 15/03/2027, 9 times"},
          {"PremiumPayingTerm", 15, {}, 0, "10000 from 15/03/2027, 4 times"},
          {"Mode", "M", {}, 900, "900 from 15/03/2027, 108 times"},
          {"Mode", "P", {}, 80'000, "80000 from 15/03/2027, 1 times"}}},
        {"overdue",
         {2016, 3, 15},
         {2026, 9, 15},
         "H",
         20,
         "10000 from 15/09/2026, 19 times",
         {{"Nominee", "Asha", today, 0, "10000 from 15/09/2026, 19 times"},
          {"SumAssured", 3'00'000, {}, 14'000, "14000 from 15/09/2026, 19 times"},
          {"AccidentAmount", 0, {}, 9'800, "9800 from 15/09/2026, 19 times"},
          {"Term", 25, {}, 0, "10000 from 15/09/2026, 19 times"},
          {"PremiumPayingTerm", 15, {}, 0, "10000 from 15/09/2026, 9 times"},
          {"Mode", "P", {}, 80'000, "80000 from 15/09/2026, 1 times"},
          {"Mode", "Y", {2027, 3, 15}, 19'000, "10000 from 15/09/2026, 1 times, 19000 from 15/03/2027, 9 times"},
          {"Mode", "Q", {}, 5'100, "5100 from 15/09/2026, 38 times"}}},
        {"lapsed",
         {2024, 3, 15},
         {2025, 3, 15},
         "Y",
         20,
         "10000 from 15/03/2025, 19 times",
         {{"Nominee", "Asha", today, 0, "10000 from 15/03/2025, 19 times"},
          {"SumAssured", 1'00'000, {}, 5'000, "5000 from 15/03/2025, 19 times"},
          {"AccidentAmount", 0, {}, 9'800, "9800 from 15/03/2025, 19 times"},
          {"Term", 25, {}, 0, "10000 from 15/03/2025, 19 times"},
          {"PremiumPayingTerm", 15, {}, 0, "10000 from 15/03/2025, 14 times"},
          {"Mode", "P", {}, 80'000, "80000 from 15/03/2025, 1 times"},
          {"Mode", "H", {}, 5'100, "5100 from 15/03/2025, 38 times"}}},
        {"single premium",
         {2024, 3, 15},
         {},
         "P",
         1,
         "nothing",
         {{"Nominee", "Asha", today, 0, "nothing"},
          {"Nominee", "Asha", {}, 0, "nothing"},
          {"SumAssured", 3'00'000, {}, 14'000, "nothing"},
          {"AccidentAmount", 0, {}, 9'800, "nothing"},
          {"Term", 15, {2025, 3, 15}, 0, "nothing"}}},
        {"fully paid",
         {2014, 3, 15},
         {2024, 3, 15},
         "Y",
         10,
         "nothing",
         {{"Nominee", "Asha", today, 0, "nothing"},
          {"SumAssured", 3'00'000, {}, 14'000, "nothing"},
          {"AccidentAmount", 0, {}, 9'800, "nothing"},
          {"Term", 25, {}, 0, "nothing"},
          {"Mode", "M", {}, 900, "nothing"},
          {"Mode", "P", {}, 80'000, "nothing"},
          {"PremiumPayingTerm", 15, {}, 0, "10000 from 15/03/2024, 5 times"}}},
    };
    for (const auto& p : policies) {
        const int policy = Enter(p.doc, p.fup, p.mode, p.years);
        EXPECT_EQ(Due(policy), p.due) << p.standing;
        for (const Change& change : p.changes) {
            // Names standing and change in any failure below, since the loop would otherwise not
            // tell which row failed.
            SCOPED_TRACE(std::string(p.standing) + ", " + change.what + " " + change.value.toString().toStdString());
            Values typed{{policyKey, policy}, {change.what, change.value}};
            // The list is typed in order, and the date goes in front of the policy and the change.
            if (change.from.isValid()) typed.insert(typed.begin(), {"Date", change.from});
            // The premium goes last, because a new mode or sum lets the dialog propose one, and
            // the typed figure has to be the one that stands.
            if (change.premium) typed.push_back({"Premium", change.premium});
            const int conversion = Add(Conversion(), typed);
            EXPECT_EQ(Due(policy), change.due);
            EXPECT_EQ(Delete(Conversion(), conversion), "");
            // Compared with the dues of the policy as entered, not with those of the previous
            // change.
            EXPECT_EQ(Due(policy), p.due) << "undone";
        }
    }
}

TEST_P(ConversionTable, BeginsOnADueAlsoWhereAMonthIsTooShortForIt)
{
    // Half-yearly dues from 31 August fall at the end of February too, which has no 31st. The
    // other policy has nothing left to pay.
    const int single = Enter({2024, 3, 15}, {}, "P", 1), monthEnd = Enter({2016, 8, 31}, {2027, 8, 31}, "H", 20);
    const auto conversion = MakeModule(*db, Conversion());
    // Uses one module for both policies, so a date left over from the first would show up in the
    // second.
    const auto proposed = [&](int policy) {
        Begin(*conversion, {{policyKey, policy}});
        return conversion->Set("InsuranceTransaction").Current().Date("Date");
    };
    EXPECT_EQ(proposed(monthEnd), QDate(2027, 8, 31));
    EXPECT_EQ(proposed(single), QDate(2026, 12, 26)) << "nothing is due on it any more, so the day of today";
    // In 2027 February ends on the 28th, so that day stands for the 31st and is accepted, which
    // the empty text means; the 27th is a day short and refused.
    for (const auto& [day, refusal] : {std::pair{27, "Conversion date must be policy anniversary date"}, {28, ""}})
        EXPECT_EQ(Refused(Conversion(), {{"Date", QDate(2027, 2, day)}, {policyKey, monthEnd}, {"SumAssured", 3'00'000}, {"Premium", 14'000}}),
                  refusal);
}

// Monthly premiums to 15 February, and longer ones from 15 March: all are paid at once.
TEST_P(ConversionTable, PremiumsBeforeAndAfterArePaidTogether)
{
    // Sums are those due by the day of payment. On 26/12/2026 the quarterly case owes 10,000 for
    // February and 30,000 each for March, June, September and December: 1,30,000. On 20/03/2026 it
    // is 10,000 + 30,000, and on 10/03/2026 just the 10,000, as the new premium isn't due yet.
    // Half-yearly it is 10,000 + 2 x 60,000.
    const struct {
        const char* mode;
        int premium;
        QDate paidOn;
        int asked;
        // The first due still unpaid once the deposit is saved.
        QDate next;
    } cases[] = {
        {"Q", 30'000, {2026, 12, 26}, 1'30'000, {2027, 3, 15}},
        {"Q", 30'000, {2026, 3, 20}, 40'000, {2026, 6, 15}},
        {"Q", 30'000, {2026, 3, 10}, 10'000, {2026, 3, 15}},
        {"H", 60'000, {2026, 12, 26}, 1'30'000, {2027, 3, 15}},
    };
    for (const auto& c : cases) {
        // A fresh policy per case, as the deposit moves the next due of the one it pays.
        const int policy = AddPolicy({2016, 3, 15}, {2026, 2, 15}, "E");
        Add(Conversion(), {{policyKey, policy}, {"Date", QDate(2026, 3, 15)}, {"Mode", c.mode}, {"Premium", c.premium}});
        EntityModule deposit(*db, PremiumDeposit());
        const Row d = Begin(deposit, {{"Date", c.paidOn}, {policyKey, policy}});
        // Checked before saving: this is what the dialog proposes, while the date checked after
        // saving shows what was really settled.
        EXPECT_EQ(d.Amount("PremiumAmount"), Money(c.asked)) << c.mode << qPrintable(c.paidOn.toString(" d.M."));
        deposit.FormSave();
        EXPECT_EQ(TdmPolicy(policy).FUP, c.next) << c.mode << qPrintable(c.paidOn.toString(" d.M."));
    }
}

// A quarterly premium is unpaid again after the change to monthly ones: each costs what it did, and none is paid with another.
TEST_P(ConversionTable, ADepositPaysWhatItsDialogAddsUp)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15}, "Q");
    const int returned = Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 20)}, {policyKey, policy}});
    // No date is given. The quarterly premium of 15 March is paid at this point, so the monthly
    // ones begin on 15 June.
    Add(Conversion(), {{policyKey, policy}, {"Mode", "M"}, {"Premium", 3'500}});
    EntityModule cheque(*db, PremiumDeposit()), deposit(*db, PremiumDeposit());
    cheque.FormShowRecord(returned);
    // The bounce makes the March premium unpaid again, although the conversion has come in
    // between. It must return at 10,000, not at the monthly 3,500.
    Fill(cheque, {{"BounceDate", QDate(2026, 4, 2)}});
    cheque.FormSave();
    const Row d = Begin(deposit, {{"Date", QDate(2026, 8, 20)}, {policyKey, policy}});
    // Four dues up to 20 August: 10,000 of March and 3 x 3,500 of June, July and August make
    // 20,500.
    EXPECT_EQ(Texts(d, {"NoOfInstallment", "PremiumAmount"}), "4 20500");
    deposit.FormSave();
    // Monthly from 15/09/2026 to 15/02/2036, the end of 20 years: 4 in 2026, 108 in the nine years
    // after, 2 in 2036.
    EXPECT_EQ(Due(policy), "3500 from 15/09/2026, 114 times");
}

TEST_P(ConversionTable, AnOpenDepositNoticesThatItsDuesHaveChanged)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15}),
              dearer = Add(Conversion(), {{policyKey, policy}, {"Date", QDate(2026, 3, 15)}, {"Premium", 13'000}});
    EntityModule deposit(*db, PremiumDeposit());
    // The row stays tied to the open dialog, so reading it again further down shows what the
    // dialog holds by then.
    const Row d = Begin(deposit, {{policyKey, policy}});
    EXPECT_EQ(Delete(Conversion(), dearer), "");
    // The first attempt is refused because the dialog was filled with 13,000, which is no longer
    // owed. The refusal also brings the amount up to date, so the second attempt goes through
    // without anything typed.
    EXPECT_NE(Save(deposit), "");
    EXPECT_EQ(d.Amount("PremiumAmount"), Money(10'000));
    EXPECT_EQ(Save(deposit), "");
}

// The dialog was opened for the premium of 24 December, which is paid meanwhile.
TEST_P(ConversionTable, WhatIsPaidWhileTheDialogIsOpenStaysPaid)
{
    const int policy = AddPolicy({2016, 12, 24}, {2026, 12, 24}, "Q");
    const auto conversion = MakeModule(*db, Conversion());
    // The yearly premium is to begin on 24/12/2026, the due that is open when the dialog is
    // filled.
    Begin(*conversion, {{policyKey, policy}, {"Mode", "Y"}, {"Premium", 38'000}});
    Add(PremiumDeposit(), {{policyKey, policy}});
    // Only the start of the message is compared.
    EXPECT_EQ(Save(*conversion).left(44), "Another user has paid a premium of this poli");
    EXPECT_EQ(Save(*conversion), "") << "from the next yearly premium on, which is proposed now";
    // Yearly premiums have to begin on an anniversary, and that of 2026 is now paid for by a
    // quarterly premium. The next is 24/12/2027, so three quarterly ones remain before it: March,
    // June and September.
    EXPECT_EQ(Due(policy), "10000 from 24/03/2027, 3 times, 38000 from 24/12/2027, 9 times");
    EXPECT_EQ(Delete(Conversion(), conversion->Key().toInt()), "") << "no premium was paid after it";
}

TEST_P(ConversionTable, YearsAreThoseOfThePolicyChosen)
{
    const int moneyBack = AddPolicy(), endowment = AddPolicy();
    // Set by SQL, past the module for policies, so that the plan changes without anything else
    // being recalculated. The column is spelt differently here from the field of the conversion.
    db->Run("update PolicyProposal set PlanInternalNo = 820, PremiumPayiTerm = 15 where PolicyPropInternalNo = :policy", {{"policy", moneyBack}});
    const auto conversion = MakeModule(*db, Conversion());
    const Row c = Begin(*conversion, {{policyKey, moneyBack}, {"Term", 20}});
    EXPECT_EQ(c.Int("PremiumPayingTerm"), 15) << "the only one of this plan";
    db->Run("update PolicyProposal set PlanInternalNo = 836 where PolicyPropInternalNo = :policy", {{"policy", endowment}});
    // Choosing another policy in the same open dialog must drop the 15 years, which were filled in
    // from the plan of the first and would otherwise be saved for the second.
    c[policyKey] = endowment;
    EXPECT_FALSE(c.Has("PremiumPayingTerm"));
    // 0 is a typed value and is refused under the caption of its field, unlike an empty field,
    // which means no change.
    for (const auto& [years, caption] : {std::pair{"Term", "Term"}, {"PremiumPayingTerm", "PP Term"}, {"SumAssured", "S.A."}})
        EXPECT_EQ(Refused(Conversion(), {{policyKey, endowment}, {years, 0}}), QString(caption) + " must be greater than 0");
}

TEST_P(ConversionTable, AWrongSumIsPutRightWhateverWasPaidSince)
{
    const int policy = AddPolicy({2023, 11, 17}, {2025, 5, 17}, "H");
    const int conversion = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 1'00'000}, {"Premium", 6'900}});
    // One instalment per deposit, on 20/05/2025, 20/11/2025 and 20/05/2026, so three receipts of
    // 6,900 follow the conversion.
    for (const int months : {0, 6, 12})
        Add(PremiumDeposit(), {{"Date", QDate(2025, 5, 20).addMonths(months)}, {policyKey, policy}, {"NoOfInstallment", 1}});
    EntityModule again(*db, Conversion());
    // Shows the stored record before each attempt, so that a value refused earlier isn't carried
    // into the next one.
    const auto correct = [&](const Values& typed) {
        again.FormShowRecord(conversion);
        Fill(again, typed);
        return Save(again);
    };
    // The sum may change after payments as long as the premium remains the 6,900 that the receipts
    // were written for. With 4,000 they would no longer agree with the dues, and the message lists
    // them, latest first.
    EXPECT_EQ(correct({{"SumAssured", 2'50'000}, {"Premium", 6'900}}), "");
    EXPECT_EQ(Stored("select SumAssured, Premium from PolicyProposal"), QStringList("250000 6900"));
    EXPECT_EQ(correct({{"Premium", 4'000}}),
              "More Premiums have been entered after this Date. So this Conversion cannot be saved. Please delete the Premium Deposit first: "
              "20/05/2026, 20/11/2025, 20/05/2025")
        << "its receipts tell another one";
}

TEST_P(ConversionTable, TheYearsOfPremiumsDontEndBeforeOnesThatWerePaidSince)
{
    // The first premium was due on 17/11/2015, so those paid below in 2022, 2023 and 2024 are the
    // 8th, 9th and 10th.
    const int policy = AddPolicy({2015, 11, 17}, {2022, 11, 17}), conversion = Add(Conversion(), {{policyKey, policy}, {"PremiumPayingTerm", 15}});
    for (const int year : {2022, 2023, 2024}) Add(PremiumDeposit(), {{"Date", QDate(year, 11, 20)}, {policyKey, policy}, {"NoOfInstallment", 1}});
    EntityModule again(*db, Conversion());
    const auto correct = [&](int years) {
        again.FormShowRecord(conversion);
        Fill(again, {{"PremiumPayingTerm", years}});
        return Save(again);
    };
    // Eight years end with the premium of 2022. The receipts of 2023 and 2024 would then pay dues
    // that don't exist, so these two are named and that of 2022 isn't.
    EXPECT_EQ(correct(8), "More Premiums have been entered after this Date. So this Conversion cannot be saved. Please delete the Premium Deposit "
                          "first: 20/11/2024, 20/11/2023");
    EXPECT_EQ(correct(10), "");
    // Ten years end exactly with the last one paid. The three dues are kept as paid rows, and the
    // later ones are gone.
    EXPECT_EQ(Stored("select PremiumPayiTerm, (select count(*) from PremiumDue) from PolicyProposal"), QStringList("10 3"));
}

TEST_P(ConversionTable, MoreYearsOfPremiumsArentTakenBackOnceTheyWerePaid)
{
    const int policy = AddPolicy({2015, 11, 17}, {2023, 11, 17});
    // Ten years end with the premium of 2024, so the one of 2025 exists only thanks to the longer
    // term added below.
    Add(Conversion(), {{policyKey, policy}, {"PremiumPayingTerm", 10}});
    const auto pay = [&](int year) { return Add(PremiumDeposit(), {{"Date", QDate(year, 11, 20)}, {policyKey, policy}, {"NoOfInstallment", 1}}); };
    pay(2023);
    const int longer = Add(Conversion(), {{policyKey, policy}, {"PremiumPayingTerm", 15}, {"AccidentAmount", 50'000}});
    pay(2024);
    const int eleventh = pay(2025);
    // The same sentence serves for saving and deleting. It names just the 11th premium, as that of
    // 2024 fits into ten years as well.
    const QString refusal = "More Premiums have been entered after this Date. So this Conversion cannot be %1. Please delete the Premium Deposit "
                            "first: 20/11/2025";
    EntityModule again(*db, Conversion());
    again.FormShowRecord(longer);
    // Empties the field while the change of the accident amount remains: the conversion itself may
    // stay, but its extra years can't be withdrawn.
    Fill(again, {{"PremiumPayingTerm", QVariant()}});
    EXPECT_EQ(Save(again), refusal.arg("saved"));
    EXPECT_EQ(Delete(Conversion(), longer), refusal.arg("deleted"));
    EXPECT_EQ(Delete(PremiumDeposit(), eleventh), "");
    EXPECT_EQ(Delete(Conversion(), longer), "");
    // Once the 11th receipt is deleted, the conversion can go too, which leaves ten years and the
    // paid dues of 2023 and 2024.
    EXPECT_EQ(Stored("select PremiumPayiTerm, (select count(*) from PremiumDue) from PolicyProposal"), QStringList("10 2"));
}

TEST_P(ConversionTable, ToAnotherSumChangesThatOfThePrincipalLifeAndThePensionAndItsRemovalGivesThemBack)
{
    const int policy = Enter({2020, 3, 15}, {2027, 3, 15}, "Y", 20);
    for (const auto& [life, relation, sum] : {std::tuple(int(client), "P", 2'00'000), {int(wife), "S", 1'00'000}})
        Put(*db, "PolicyProposalHolder",
            {{policyKey, policy},
             {"PolicyProposalHolderInternalNo", life},
             {"HolderInternalNo", life},
             {"Relationship", relation},
             {"SumAssured", sum}});
    // Has no condition, like the queries below, so this test must keep to a single policy.
    db->Run("update PolicyProposal set Annuity = 63044");
    const auto annuity = [&] { return Stored("select Annuity from PolicyProposal").join(' '); };
    const auto sums = [&] { return Stored("select SumAssured from PolicyProposalHolder order by HolderInternalNo"); };
    const int conversion = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 3'00'000}, {"Premium", 14'000}});
    EXPECT_EQ(sums(), QStringList({"300000", "100000"}));
    // The pension grows with the sum: 63,044 x 3,00,000 / 2,00,000 = 94,566. The wife's sum stays
    // as it was.
    EXPECT_EQ(annuity(), "94566");
    EXPECT_EQ(Delete(Conversion(), conversion), "");
    EXPECT_EQ(sums(), QStringList({"200000", "100000"}));
    EXPECT_EQ(annuity(), "63044");
    // An odd sum, chosen so that the pension doesn't come out even: 63,044 x 70,011 / 2,00,000 =
    // 22,068.867. Scaling a figure rounded to 22,068.87 back up would give 63,044.01, which the
    // check after the removal would catch.
    const int toThird = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 70'011}, {"Premium", 4'000}});
    EXPECT_EQ(annuity().left(8), "22068.86");
    EXPECT_EQ(Delete(Conversion(), toThird), "");
    EXPECT_EQ(annuity(), "63044") << "no paisa is lost on the way";
    const int older = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 1'00'000}, {"Premium", 7'000}});
    // Imitates a book in which the conversion left the pension alone, both in the policy and in
    // its period. Removing it mustn't scale up what was never scaled down: doubling would give
    // 1,26,088.
    for (const QString table : {"PolicyProposal", "PolicyPeriod"}) db->Run("update " + table + " set Annuity = 63044");
    EXPECT_EQ(Delete(Conversion(), older), "");
    EXPECT_EQ(annuity(), "63044") << "one of an older book had left it so";
    // The policy's sum is now that of both members together, 2,00,000 + 1,00,000. A new total of
    // 40,000 wouldn't even cover the wife's share.
    db->Run("update PolicyProposal set SumAssured = 300000");
    EXPECT_EQ(Refused(Conversion(), {{policyKey, policy}, {"SumAssured", 40'000}}),
              "The other members are insured for 1,00,000. Please enter a larger sum assured")
        << "a slip that leaves the principal nothing would leave him a wrong sum when it is put right";
}

TEST_P(ConversionTable, APensionThatBeginsOnAnotherDayIsNotTheOneAgreed)
{
    const int policy = Enter({2020, 3, 15}, {2027, 3, 15}, "Y", 20);
    db->Run("update PolicyProposal set Annuity = 63044");
    const auto annuity = [&] { return Stored("select Annuity from PolicyProposal").join(' '); };
    const int sooner = Add(Conversion(), {{policyKey, policy}, {"Term", 15}, {"PremiumPayingTerm", 15}, {"Premium", 14'000}});
    // With a term of 15 years the pension begins on another day, so the agreed figure is cleared
    // rather than scaled; it joins to an empty text here.
    EXPECT_EQ(annuity(), "");
    EntityModule entry(*db, Policy());
    entry.FormShowRecord(policy);
    // Entered in the policy itself while the conversion stands, so it belongs to the shorter term.
    entry.Set().Current()["Annuity"] = 47'849;    // as the insurer's letter has it
    EXPECT_EQ(Save(entry), "");
    EXPECT_EQ(annuity(), "47849");

    const auto conversion = MakeModule(*db, Conversion());
    conversion->FormShowRecord(sooner);
    // Turns the change of term into one of the sum. The pension is worked out from the 63,044
    // before the conversion, giving 94,566; taking the 47,849 typed since would give 71,773.50.
    Fill(*conversion, {{"Term", QVariant()}, {"PremiumPayingTerm", QVariant()}, {"SumAssured", 3'00'000}});
    EXPECT_EQ(Save(*conversion), "");
    EXPECT_EQ(annuity(), "94566") << "it was another sum, not another term";
    EXPECT_EQ(Delete(Conversion(), sooner), "");
    // The removal, too, goes back to the figure from before the conversion, not to the one typed
    // in between.
    EXPECT_EQ(annuity(), "63044");
}

TEST_P(ConversionTable, AFamilysHealthPolicyCostsWhatItWouldIfItWereEnteredSo)
{
    sample::LoadTariffOfEveryPlan(*db);
    EntityModule policy(*db, Policy());
    PolicyBook::Enter(policy, "H1", {2020, 3, 15});
    Fill(policy, {{"PlanInternalNo", 904}, {"LastUnPaidPremium", QDate(2027, 3, 15)}});
    policy.FormSave();
    const QVariant key = policy.Key();
    Put(*db, "PolicyProposalHolder",
        {{policyKey, key}, {"PolicyProposalHolderInternalNo", 9'000}, {"HolderInternalNo", wife}, {"Relationship", "S"}, {"SumAssured", 1'00'000}});
    // Asks the policy dialog for a price with the changed value and expects the conversion to
    // propose the same. The policy is only filled and never saved with it, so the conversion
    // starts from the unchanged policy.
    for (const auto& [column, value] : {std::pair<QString, QVariant>{"Mode", "H"}, {"SumAssured", 3'00'000}}) {
        policy.FormShowRecord(key);
        const Money price = Fill(policy, {{column, value}}).Amount("SuggestedPremium");
        // Keeps the comparisons below from passing with two premiums of nothing.
        EXPECT_GT(price, 1'000);
        const std::unique_ptr<EntityModule> conversion = MakeModule(*db, Conversion());
        const Row open = Begin(*conversion, {{policyKey, key}, {column, value}});
        EXPECT_EQ(open.Amount("Premium"), price) << qPrintable(column);
        const QVariant born = db->Value("select BirthDate from Member where MemberInternalNo = :wife", {{"wife", wife}});
        // Another birthday first, then the true one: the premium proposed in the open dialog must
        // move away and come back.
        for (const QVariant& day : {QVariant(QDate(1960, 5, 1)), born}) {    // It is put right meanwhile.
            db->Run("update Member set BirthDate = :day where MemberInternalNo = :wife", {{"day", day}, {"wife", wife}});
            // SQL alone doesn't reach open dialogs. This tells them which column of which member
            // changed, and the conversion then prices the family again.
            db->Tell({"Member.BirthDate"}, {{"Member", {wife}}});
            EXPECT_EQ(open.Amount("Premium") == price, day == born) << qPrintable(column);
        }
        EXPECT_EQ(Save(*conversion), "");
        conversion->FormShowRecord(conversion->Key());
        // Emptying and retyping the value in the saved conversion must price it from the policy as
        // it was before, not on top of its own effect.
        EXPECT_EQ(Fill(*conversion, {{column, QVariant()}, {column, value}}).Amount("Premium"), price) << qPrintable(column);
        EXPECT_EQ(Delete(Conversion(), conversion->Key().toInt()), "");
    }
}

// A conversion doesn't name the riders, which cover no more than it leaves of the policy.
TEST_P(ConversionTable, APremiumIsProposedForTheRidersThatAnEarlierOneHasLeft)
{
    sample::LoadTariffOfEveryPlan(*db);
    // Gives the rider the same sum as the policy, and by default the same 20 years. The accident
    // amount is set to 0, so that it doesn't blur the comparison of premiums.
    const auto enter = [&](int sum, int years = 20) {
        const int policy = Enter({2020, 3, 15}, {2026, 3, 15}, "Y", 20);
        db->Run("update PolicyProposal set SumAssured = :sum, AccidentAmount = 0 where PolicyPropInternalNo = :policy",
                {{"sum", sum}, {"policy", policy}});
        Put(*db, "PolicyProposalRider",
            {{policyKey, policy},
             {"PolicyProposalRiderInternalNo", policy},
             {"RiderInternalNo", plans::newTermRider},
             {"HolderInternalNo", client},
             {"SumAssured", sum},
             {"Term", years},
             {"PremiumPayingTerm", years}});
        return policy;
    };
    Dialogs windows;
    // Also opens the explanation of the premium and checks that it ends in the same figure as the
    // record.
    const auto suggested = [&](int policy) {
        EntityModule record(*db, Policy());
        record.FormShowRecord(policy);
        const Money premium = record.Set().Current().Amount("SuggestedPremium");
        ShowPremiumWorking(record.Set().Current(), windows);
        EXPECT_TRUE(answers.said.last().endsWith(": " + premium.ToText()));
        return premium;
    };
    const int small = enter(2'00'000), reduced = enter(6'00'000);
    // The rider's row still says 6,00,000 after this, yet it may count for no more than the
    // 2,00,000 left of the policy. Hence the same premium as for the policy that was small from
    // the start.
    Add(Conversion(), {{policyKey, reduced}, {"SumAssured", 2'00'000}, {"Premium", 10'000}});
    EXPECT_GT(suggested(small), 1'000);
    EXPECT_EQ(suggested(reduced), suggested(small));
    // Pays first, so that the conversion is proposed for a later due than 15/03/2026. The
    // conversion isn't saved, but the deposit is.
    const auto halfYearly = [&](int policy) {
        Add(PremiumDeposit(), {{policyKey, policy}});
        const std::unique_ptr<EntityModule> conversion = MakeModule(*db, Conversion());
        return Begin(*conversion, {{policyKey, policy}, {"Mode", "H"}}).Amount("Premium");
    };
    EXPECT_EQ(halfYearly(reduced), halfYearly(small));

    // Seven years from 15/03/2020 end on 15/03/2027, the due from which the half-yearly premium is
    // proposed. The rider no longer costs anything then, so the premium must be lower than that of
    // the policy whose rider runs on.
    const int ended = enter(2'00'000, 7);    // the rider
    const Money withoutIt = halfYearly(ended);
    EXPECT_LT(withoutIt, halfYearly(small));
    Add(Conversion(), {{policyKey, ended}, {"Mode", "H"}, {"Premium", QVariant::fromValue(withoutIt)}});
    // Once the conversion is saved, the policy's own suggestion must leave the ended rider out as
    // well.
    EXPECT_EQ(suggested(ended), withoutIt);
}
