/*
 * Drives loans on policies and the payments of their interest through the same dialog modules that
 * a user fills in, then compares the proposed amounts, the refusals and the stored ledger with
 * figures worked out by hand. A test lends and pays with Lend and Pay, opens a dialog with Begin
 * or FormShowRecord, types into it with Fill and stores it with Save or FormSave. Running and Paid
 * then read back which loan is still open and which dues are paid. Values are typed in the order
 * in which they are listed, so that order belongs to several cases. The two modules are shared
 * within a test: a later Begin replaces what an earlier one had left in the dialog. Save and
 * Refused give back the refusal as text, empty when the record was stored.
 */
#include "transactions/loans/Loans.h"
#include "fixtures/Tariff.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"

// The policy began on 15 March 2016, so interest falls due on 15 March and 15 September. The rate is 9.5 %.
class PolicyLoans : public DocumentBook {
protected:
    // Gives back the key of the stored loan, for tests that open or delete it later. The first due
    // and both instalments are left to the program.
    int Lend(QDate day, int amount) { return Add(Loan(), {{policyKey, policy}, {"Date", day}, {"Amount", amount}}); }
    // With a count of 0 and a principal the deposit pays back capital without an instalment;
    // interest up to the day is charged all the same.
    int Pay(QDate day, int count, int principal = 0)
    {
        // Here the date comes before the policy, while Lend types the policy first. Both orders
        // have to lead to the same amounts.
        return Add(InterestPayment(), {{"Date", day}, {policyKey, policy}, {"NoOfInstallment", count}, {"Principal", principal}});
    }
    // InterestPaymentInternalNo holds the document that closed the loan, a later loan as well as a
    // deposit. Null therefore means that the loan still runs, and a policy with one open loan
    // gives one line.
    QStringList Running() { return Stored("select Amount, FirstUnpaidLoanInstallmentDate from Loan where InterestPaymentInternalNo is null"); }
    // A due that carries the number of a document is settled. The list shows which dues are paid,
    // not which receipt has paid them; tests that need the receipt join it themselves.
    QStringList Paid() { return Stored("select DueDate from LoanInterestDue where InterestPaymentInternalNo is not null order by DueDate"); }

    // Each test gets a policy of its own here, before its first loan. Tests that need a second
    // client's paper or other dates add further policies.
    const int policy = AddPolicy();
    EntityModule loan{*db, Loan()}, payment{*db, InterestPayment()};
};
BOTH_ENGINES(PolicyLoans);

TEST_P(PolicyLoans, TakeTheirInstalmentsFromThePolicy)
{
    const QStringList columns{"FirstUnpaidLoanInstallmentDate", "FirstInstallment", "RemainingInstallment", "ToDate", "NetAmount"};
    Row row = Begin(loan, {{policyKey, policy}, {"Date", QDate(2025, 6, 15)}, {"Amount", 40'000}, {"xCharge", 100}});
    // From 15 June to 15 September are three months: 40,000 x 9.5 % x 3 / 12 = 950. A full
    // half-year costs 1,900. The net amount is 40,000 less the charge of 100.
    EXPECT_EQ(Texts(row, columns), "15/09/2025 950 1900 15/03/2036 39900");
    EXPECT_EQ(Texts(row, {"PTPPT", "PolicySum", "FUP", "Status"}), "814/20/20 2,00,000 15/03/2027 I");
    row["RevivalDeduction"] = 50'000;
    // The deduction of 50,000 is more than the 39,900 that are left, and the net amount stops at 0
    // instead of going below it.
    EXPECT_EQ(row.Amount("NetAmount"), 0);
    row = Begin(loan, {{"Amount", 40'000}, {"Date", QDate(2025, 3, 15)}, {policyKey, policy}});
    // Lent on a due date, the loan owes its first interest half a year later, so the first
    // instalment is a full one of 1,900.
    EXPECT_EQ(Texts(row, columns), "15/09/2025 1900 1900 15/03/2036 40000") << "on the anniversary, and typed in another order";
}

TEST_P(PolicyLoans, OfADayStillToComeAreTakenOnlyAfterAQuestion)
{
    Begin(loan, {{policyKey, policy}, {"Date", QDate(2027, 1, 5)}, {"Amount", 40'000}});
    answers.yes = false;
    // A question that is answered with no ends the save with the text "stopped", which tells it
    // apart from a refusal with a message of its own.
    EXPECT_EQ(Save(loan), "stopped");
    EXPECT_EQ(answers.said, QStringList("The date 05/01/2027 lies ahead. Do you want to save the record all the same?"));
}

TEST_P(PolicyLoans, IncludeTheLoanBefore)
{
    Lend({2025, 3, 15}, 40'000);
    const Row row = Begin(loan, {{policyKey, policy}, {"Date", QDate(2025, 12, 15)}, {"Amount", 60'000}});
    // Nine months on 40,000 are 1,900 for the half-year and 950 for the quarter, 2,850 together.
    // The new loan first pays back the old one: 60,000 - 40,000 - 2,850 = 17,150.
    EXPECT_EQ(Texts(row, {"PrevLoanTaken", "Interest", "NetAmount"}), "40000 2850 17150") << "nine months of interest";
    loan.FormSave();
    // The loan of 40,000 is missing from the list, because saving the new one has closed it.
    EXPECT_EQ(Running(), QStringList("60000 15/03/2026"));

    loan.FormShowRecord(loan.Key());
    // Opening a stored loan must not reckon anything anew, or the user would be asked to save a
    // record that he has only looked at.
    EXPECT_FALSE(loan.Changed());
    // Odd days count with one more, in a year of 360 days. From 15 September to 16 December that
    // makes 92 days: 3,800 x 92 / 360 = 971, and 1,900 + 971 = 2,871. On 60,000 the 88 days from
    // 16 December to 15 March cost 5,700 x 88 / 360 = 1,393.
    EXPECT_EQ(Texts(Fill(loan, {{"Date", QDate(2025, 12, 16)}}), {"Interest", "FirstInstallment"}), "2871 1393")
        << "up to the corrected day, and from then on";
}

// Nothing proposed for the wrong day may stay: the dialog begins with today, which is easily left there.
TEST_P(PolicyLoans, WhoseDateIsPutRightAreAsIfItHadBeenTypedAtOnce)
{
    const QString terms =
        "select FirstUnpaidLoanInstallmentDate, FirstInstallment, RemainingInstallment, ToDate from Loan where PolicyPropInternalNo = ";
    // The days lie on both sides of 15 March and 15 September 2026, so that most corrections move
    // the first due as well. 2 and 20 September, for instance, begin with different dues though
    // they are 18 days apart.
    const QDate days[] = {{2026, 12, 26}, {2026, 9, 2}, {2026, 9, 20}, {2026, 2, 20}};
    for (const QDate right : days) {
        // The model for this day: a loan on a policy of its own, whose date was right from the
        // beginning. Each wrong loan gets a fresh policy too, so that no loan finds an earlier one
        // to pay back.
        const int atOnce = AddPolicy();
        Add(Loan(), {{policyKey, atOnce}, {"Date", right}, {"Amount", 40'000}});
        for (const QDate wrong : days) {
            const int other = AddPolicy();
            loan.FormShowRecord(Add(Loan(), {{policyKey, other}, {"Date", wrong}, {"Amount", 40'000}}));
            // The date alone is typed again. Whatever was proposed from the wrong day has to
            // follow without the user's touching it.
            Fill(loan, {{"Date", right}});
            EXPECT_EQ(Save(loan), "");
            EXPECT_EQ(Stored(terms + QString::number(other)), Stored(terms + QString::number(atOnce))) << qPrintable(wrong.toString(Qt::ISODate));
        }
    }
}

TEST_P(PolicyLoans, KeepWhatTheInsurersPapersSayWhenTheirDateIsPutRight)
{
    const QStringList columns{"FirstUnpaidLoanInstallmentDate", "FirstInstallment", "RemainingInstallment"};
    const QDate wrong(2026, 12, 26), right(2026, 8, 10), first(2027, 4, 1);
    const Values lent{{policyKey, policy}, {"Date", wrong}, {"Amount", 40'000}};
    // In each case one value is typed from the paper and the other two are left to the program.
    // After the correction the typed one stays, and the others are reckoned from 10 August: 36
    // days to 15 September are 3,800 x 36 / 360 = 380. With the first due on 1 April nearly eight
    // months lie between, yet the first instalment is 1,900, that of a half-year.
    for (const auto& [typed, kept] : {std::pair(Values{{columns[0], first}}, "01/04/2027 1900 1900"),
                                      {{{columns[1], 900}}, "15/09/2026 900 1900"},
                                      {{{columns[2], 1'950}}, "15/09/2026 380 1950"}}) {
        Values values = lent;
        // The typed value comes last, after policy, date and amount have made their proposals.
        values.insert(values.end(), typed.begin(), typed.end());
        const int key = Add(Loan(), values);
        loan.FormShowRecord(key);
        EXPECT_FALSE(loan.Changed());
        EXPECT_EQ(Texts(Fill(loan, {{"Date", right}}), columns), kept);
        // Without this the next case would find a loan to pay back on the same policy.
        EXPECT_EQ(Delete(Loan(), key), "");
    }
    loan.FormShowRecord(Add(Loan(), lent));
    // From 26 December to 1 April are three months and six days, counted as 97: 3,800 x 97 / 360 =
    // 1,024.
    EXPECT_EQ(Texts(Fill(loan, {{columns[0], first}}), columns), "01/04/2027 1024 1900") << "the first instalment follows its own date";
}

TEST_P(PolicyLoans, BeginAfterTheInterestThatWasPaidAhead)
{
    Lend({2025, 3, 15}, 40'000);
    // On 10 August the instalment of 15 September is paid five weeks ahead.
    Pay({2025, 8, 10}, 1);
    const Row row = Begin(loan, {{policyKey, policy}, {"Date", QDate(2025, 8, 20)}, {"Amount", 60'000}});
    // September's interest is paid although its day is still to come, so the new loan asks for its
    // first interest in March: 60,000 x 9.5 % / 2 = 2,850.
    EXPECT_EQ(Texts(row, {"FirstUnpaidLoanInstallmentDate", "FirstInstallment"}), "15/03/2026 2850");
    EXPECT_EQ(Save(loan), "");
}

TEST_P(PolicyLoans, ThatArePartlyRepaidBeginAfterTheInterestThatIsPaidWithIt)
{
    Lend({2025, 3, 15}, 40'000);
    const Row row = Begin(payment, {{"Date", QDate(2025, 8, 10)}, {policyKey, policy}, {"Principal", 10'000}});
    // No instalment is paid yet, so the 30,000 that remain owe interest from 10 August to 15
    // September: 2,850 x 36 / 360 = 285.
    EXPECT_EQ(Texts(row, {"FirstUnpaidLoanInstallmentDate", "FirstInstallment"}), "15/09/2025 285");
    Fill(payment, {{"NoOfInstallment", 1}});
    // row shows the record as it stands now, so it follows each Fill. With September's instalment
    // paid along with the principal, the balance begins in March with a full half-year: 30,000 x
    // 9.5 % / 2 = 1,425.
    EXPECT_EQ(Texts(row, {"FirstUnpaidLoanInstallmentDate", "FirstInstallment"}), "15/03/2026 1425");
    // The count is typed after the date and would otherwise move the first due; a date that was
    // typed by hand is left alone.
    Fill(payment, {{"FirstUnpaidLoanInstallmentDate", QDate(2026, 4, 1)}, {"NoOfInstallment", 0}});
    EXPECT_EQ(row.Date("FirstUnpaidLoanInstallmentDate"), QDate(2026, 4, 1)) << "from the insurer's paper";
}

// Until June 2017 that was 10 %.
TEST_P(PolicyLoans, ThatArePartlyRepaidKeepTheRateOfTheDayOnWhichTheyWereGranted)
{
    Lend({2017, 3, 15}, 40'000);
    // At 10 % the first repayment leaves 35,000 with 1,750 a half-year, the second 30,000 with
    // 1,500. The eleven instalments are those from September 2017 to September 2022. They have to
    // be paid with the principal, as a repayment with pending instalments is refused.
    for (const auto& [day, count, instalments] : {std::tuple(QDate(2022, 9, 15), 11, "1750 1750"), {QDate(2023, 9, 15), 2, "1500 1500"}}) {
        const Row row = Begin(payment, {{"Date", day}, {policyKey, policy}, {"NoOfInstallment", count}, {"Principal", 5'000}});
        EXPECT_EQ(Texts(row, {"FirstInstallment", "RemainingInstallment"}), instalments);
        payment.FormSave();
    }
    const Row late = Begin(payment, {{"Date", QDate(2025, 9, 15)}, {policyKey, policy}, {"NoOfInstallment", 4}});
    // 30,000 x 1.2155 is 36,465. Of the 6,465 of interest 6,000 are the four instalments of 1,500,
    // and the late fee is the 465 by which compounding exceeds them.
    EXPECT_EQ(Texts(late, {"InterestAmount", "LateFee"}), "6000 465") << "30,000 x 1.05 ^ 4";
    payment.FormSave();
    const auto owedBefore = [&](QDate day) { return Begin(loan, {{policyKey, policy}, {"Date", day}, {"Amount", 60'000}}).Amount("Interest"); };
    // The balance of 30,000 still has the 10 % of 2017 after two repayments: three months are 750.
    // At 9.5 % it would be 712.50.
    EXPECT_EQ(owedBefore({2025, 12, 15}), 750);
    loan.FormSave();
    // 60,000 x 9.5 % x 3 / 12 = 1,425, while the old 10 % would come to 1,500.
    EXPECT_EQ(owedBefore({2026, 3, 15}), 1'425) << "the new loan has the rate of its own day";
}

// The ledger keeps no unpaid interest of a loan that a later one has closed.
TEST_P(PolicyLoans, OweTheSameInterestInWhateverOrderTheyAreEntered)
{
    const auto proposed = [&](QDate day) { return Begin(loan, {{policyKey, policy}, {"Date", day}, {"Amount", 60'000}}).Amount("Interest"); };
    Lend({2025, 3, 15}, 40'000);
    const QDate forgotten(2025, 12, 15), last(2026, 6, 15);
    // The order of these two matters: the dialog is left with the loan of 15 June 2026, and that
    // is the one stored below.
    const Money owed = proposed(forgotten), owedLater = proposed(last);
    ASSERT_EQ(owed, 2'850);
    loan.FormSave();
    const QVariant key = loan.Key();
    // The loan of March 2025 is closed by that of June 2026 by now. A loan dated between them must
    // nevertheless find the interest that was owed in December 2025, though those dues are no
    // longer in the ledger.
    EXPECT_EQ(proposed(forgotten), owed) << "between two stored loans";

    loan.FormShowRecord(key);
    // The correction is tried in both directions without saving, so the second one begins with the
    // amounts that the first has left in the dialog.
    EXPECT_EQ(Fill(loan, {{"Date", forgotten}}).Amount("Interest"), owed);
    EXPECT_EQ(Fill(loan, {{"Date", last}}).Amount("Interest"), owedLater);
    // This is not what the program proposes for the day, so it has to be taken as typed by hand,
    // and still be known as such after the loan was stored and opened again.
    Fill(loan, {{"Interest", 4'700}});
    loan.FormSave();
    loan.FormShowRecord(key);
    EXPECT_EQ(Fill(loan, {{"Date", forgotten}}).Amount("Interest"), 4'700) << "from the insurer's paper";
}

// The cheque for the first interest was returned after the next one had been paid.
TEST_P(PolicyLoans, OweNoInterestThatWasPaidAfterAnUnpaidOne)
{
    Lend({2025, 3, 15}, 40'000);
    const int returned = Pay({2025, 9, 15}, 1);
    Pay({2026, 3, 15}, 1);
    // This leaves a gap: the due of September 2025 is unpaid while that of March 2026 is paid. The
    // interest can therefore not be reckoned simply from the oldest unpaid due up to the day.
    EXPECT_EQ(Delete(InterestPayment(), returned), "");
    const Row next = Begin(loan, {{policyKey, policy}, {"Date", QDate(2026, 6, 15)}, {"Amount", 60'000}});
    // The half-year up to March 2026 is paid and not asked for again. Counted through from March
    // 2025 the interest would be 4,750.
    EXPECT_EQ(next.Amount("Interest"), 1'900 + 950) << "of half a year, and of the last three months";
    const Row repaid = Begin(payment, {{"Date", QDate(2026, 6, 15)}, {policyKey, policy}, {"NoOfInstallment", 1}, {"Principal", 40'000}});
    // The deposit reaches the same 2,850 in its own way: one instalment of 1,900 and 950 up to the
    // day of repayment.
    EXPECT_EQ(Texts(repaid, {"InterestAmount", "LateFee"}), "2850 0");
}

TEST_P(PolicyLoans, RepayOnlyWhatWasLentBefore)
{
    Lend({2025, 3, 15}, 40'000);
    Lend({2026, 3, 15}, 60'000);
    // The days lie before the first loan, between the two and after the second. A loan between
    // them pays back the first, although that one is already closed by the second in the ledger.
    for (const auto& [day, amount] : {std::pair{QDate(2024, 12, 15), 0}, {QDate(2025, 12, 15), 40'000}, {QDate(2026, 12, 15), 60'000}})
        EXPECT_EQ(Begin(loan, {{policyKey, policy}, {"Date", day}}).Amount("PrevLoanTaken"), amount) << qPrintable(day.toString());
}

TEST_P(PolicyLoans, AreAvailableAsThePolicyStandsOnTheirDay)
{
    // This has to be asked before the factors are loaded. Afterwards the tariff is forgotten, so
    // that the amounts below are not reckoned from what was read here.
    EXPECT_TRUE(Begin(loan, {{policyKey, policy}, {"Date", QDate(2021, 6, 15)}}).Text("Lacking").startsWith("The tariff lacks rates of plan 814."));
    sample::LoadZeroFactors(*db);
    plans::ForgetTariff();
    const auto available = [&](QDate day) { return Begin(loan, {{policyKey, policy}, {"Date", day}}).Amount("TotalLoan"); };
    EXPECT_EQ(available({2016, 6, 15}), 0) << "three months old";
    EXPECT_GT(available({2021, 6, 15}), 0);
    // The later day has four more years behind it, so the policy is worth more then. The day of
    // the loan decides, not today.
    EXPECT_GT(available({2025, 6, 15}), available({2021, 6, 15}));
}

TEST_P(PolicyLoans, AreRefusedWhenIncomplete)
{
    // Each entry is one slip in a loan that is otherwise complete. A first due on the day of the
    // loan is not refused as too early, but it leaves no days of interest and therefore no first
    // instalment.
    const std::pair<Values, const char*> cases[] = {
        {{{"Amount", 0}}, "Invalid Loan Granted Amount"},
        {{{"FirstUnpaidLoanInstallmentDate", QDate(2025, 6, 14)}}, "Loan Date must be less than FULI Date"},
        {{{"FirstUnpaidLoanInstallmentDate", QDate(2025, 6, 15)}}, "Invalid 1st Installment"},
        {{{"RemainingInstallment", 0}}, "Invalid Remaining Installment"},
        {{{"xCharge", -1}}, "Other Charges can't be less than 0"},
        {{{"Date", QVariant()}}, "Loan Date must have a value"},
        {{{"Date", QDate(2015, 6, 15)}}, "This policy began only on 15/03/2016"},
    };
    for (const auto& [typed, message] : cases) {
        // Begun anew for each case, so that the slip of the one before does not decide the
        // message.
        Begin(loan, {{policyKey, policy}, {"Date", QDate(2025, 6, 15)}, {"Amount", 40'000}});
        Fill(loan, typed);
        EXPECT_EQ(Save(loan), message);
    }
}

TEST_P(PolicyLoans, AreNotGivenOnAPolicyThatAnotherDeskHasJustSurrendered)
{
    // The dialog is filled in while the policy is still in force. The claim is stored only
    // afterwards, so the status has to be looked up again when the loan is saved.
    Begin(loan, {{policyKey, policy}, {"Date", QDate(2026, 12, 20)}, {"Amount", 40'000}});
    Add(Claim(), {{policyKey, policy}, {"Date", QDate(2026, 12, 20)}, {"MaturityType", "SU"}, {"Amount", 90'000}});
    EXPECT_EQ(Save(loan), "The status of this policy has changed meanwhile. Please check the loan.");
}

TEST_P(PolicyLoans, StayOnceInterestIsPaid)
{
    const int key = Lend({2025, 3, 15}, 40'000), paid = Pay({2026, 3, 15}, 2);
    const QString guard = "Loan Interest already received for due dates 15/09/2025, 15/03/2026. Changes can only be allowed if Loan interest "
                          "payment is deleted for the above dates.";
    // No amount is typed here. A day that has a stored loan opens it instead of beginning a second
    // one.
    Begin(loan, {{policyKey, policy}, {"Date", QDate(2025, 3, 15)}});
    ASSERT_EQ(loan.Key(), key) << "policy and date open the stored loan";
    loan.Set("InsuranceTransaction").Current()["Remark"] = "Papers with the branch";
    // A remark changes nothing in the amounts, so it may be saved although the interest is paid.
    EXPECT_EQ(Save(loan), "");
    for (const char* column : {"Amount", "RemainingInstallment"}) {
        loan.FormShowRecord(key);
        Fill(loan, {{column, 2'000}});
        EXPECT_EQ(Save(loan), "Loan can't be Saved. " + guard);
    }
    // The loan can go only after the payment that rests on it. The refusal is the bare text,
    // without the beginning that a save puts before it.
    EXPECT_EQ(Delete(Loan(), key), guard);
    EXPECT_EQ(Delete(InterestPayment(), paid), "");
    EXPECT_EQ(Delete(Loan(), key), "");
    // The unpaid dues that were listed ahead go with the loan.
    EXPECT_EQ(Stored("select DueDate from LoanInterestDue"), QStringList());
}

// Elsewhere the interest would be owed once more.
TEST_P(PolicyLoans, LeaveNoPaidInterestBehind)
{
    const int key = Lend({2025, 3, 15}, 40'000), other = AddPolicy();
    Pay({2025, 9, 15}, 1);
    // Both slips would take the paid due of 15 September 2025 away from its loan: another policy,
    // or a first due a year later.
    for (const auto& [column, slip] : {std::pair<QString, QVariant>{policyKey, other}, {"FirstUnpaidLoanInstallmentDate", QDate(2026, 9, 15)}}) {
        loan.FormShowRecord(key);
        Fill(loan, {{column, slip}});
        EXPECT_TRUE(Save(loan).startsWith("Loan can't be Saved. Loan Interest already received for due dates 15/09/2025. ")) << qPrintable(column);
    }
}

TEST_P(PolicyLoans, ThatWereEnteredUnderTheWrongPolicyLeaveItsPaidInterest)
{
    Lend({2025, 6, 15}, 40'000);
    const int receipt = Pay({2026, 3, 20}, 2), other = AddPolicy();
    const QStringList before = Paid();
    ASSERT_EQ(before.size(), 2);
    loan.FormShowRecord(
        Add(Loan(), {{policyKey, policy}, {"Date", QDate(2026, 3, 10)}, {"Amount", 60'000}, {"FirstUnpaidLoanInstallmentDate", QDate(2026, 9, 15)}}));
    payment.FormShowRecord(receipt);
    // Read in the payment's own dialog, as the wrong loan has closed the one whose dues are shown
    // there.
    EXPECT_EQ(Texts(payment.Set("LoanInterestDue"), {"DueDate"}), before) << "what is shown as paid";
    Fill(loan, {{policyKey, other}, {"FirstUnpaidLoanInstallmentDate", QDate(2026, 9, 15)}});
    EXPECT_EQ(Save(loan), "");
    // Moving the wrong loan to its own policy may neither free the two dues nor take them along.
    EXPECT_EQ(Paid(), before);
}

TEST_P(PolicyLoans, NameThePaidDuesOfTheirOwnTimeOnly)
{
    // ToDate is set to the day of the next loan. The two paid dues of this test therefore belong
    // to two different loans.
    const int first = Add(Loan(), {{policyKey, policy}, {"Date", QDate(2025, 3, 15)}, {"Amount", 40'000}, {"ToDate", QDate(2025, 12, 15)}});
    Pay({2025, 9, 15}, 1);
    Lend({2025, 12, 15}, 60'000);
    Pay({2026, 3, 15}, 1);
    EXPECT_EQ(Paid(), QStringList({"15/09/2025", "15/03/2026"}));
    // The full stop after the first date shows that the list ends there: March 2026 belongs to the
    // second loan and must not be named.
    EXPECT_TRUE(Delete(Loan(), first).startsWith("Loan Interest already received for due dates 15/09/2025. "));
}

TEST_P(PolicyLoans, PaymentTiesCountTicksAndAmount)
{
    Lend({2025, 6, 15}, 40'000);
    const Row row = Begin(payment, {{"Date", QDate(2026, 7, 15)}, {policyKey, policy}});    // What falls due within two months can be paid.
    RecordSet& dues = payment.Set("LoanInterestDue");
    // Two dues are past on 15 July 2026. The third, 15 September, lies just two months ahead and
    // is listed too, without counting as due.
    EXPECT_EQ(Texts(row, {"FULI", "InstallmentDue", "LoanPending"}), "15/09/2025 2 40,000");
    ASSERT_EQ(Texts(dues, {"InstallmentCount", "DueDate", "Amount"}), QStringList({"1 15/09/2025 950", "2 15/03/2026 1900", "3 15/09/2026 1900"}));
    // Refused while it is being typed, not when the payment is saved. Three rows are listed, so a
    // count of 3 is accepted below.
    EXPECT_EQ(RefusalOf([&] { row["NoOfInstallment"] = 4; }), "Maximum Installment pending is 2");
    row["NoOfInstallment"] = 3;
    // 950 + 1,900 + 1,900, the rows that the count has ticked.
    EXPECT_EQ(row.Amount("InterestAmount"), 4750);
    // The ticked rows are always the first ones. Taking away the tick of a row clears those after
    // it, and ticking a row ticks those before it. The count and the interest follow the ticks
    // just as the ticks follow the count.
    dues.At(0)["Selected"] = false;
    EXPECT_EQ(Texts(dues, {"Selected"}), QStringList({"false", "false", "false"})) << "They are paid in their order.";
    dues.At(2)["Selected"] = true;
    dues.At(2)["Selected"] = false;
    EXPECT_EQ(Texts(dues, {"Selected"}), QStringList({"true", "true", "false"}));
    // 950 for the first three months and 1,900 for the half-year.
    EXPECT_EQ(Texts(row, {"NoOfInstallment", "InterestAmount"}), "2 2850");
    payment.FormSave();
    EXPECT_EQ(Paid(), QStringList({"15/09/2025", "15/03/2026"}));

    payment.FormShowRecord(payment.Key());
    EXPECT_FALSE(payment.Changed());
    EXPECT_EQ(Texts(dues, {"Selected"}), QStringList({"true", "true", "false"}));
    // One instalment less on a stored payment has to give the due of March back to the ledger.
    Fill(payment, {{"NoOfInstallment", 1}});
    payment.FormSave();
    EXPECT_EQ(Paid(), QStringList("15/09/2025"));

    payment.FormShowRecord(payment.Key());
    // On 20 June 2025 the due of 15 September lies more than two months ahead, so the payment can
    // no longer hold it. The late fee of 1 leaves something to be paid, as a payment without
    // instalments, principal or fee is refused.
    Fill(payment, {{"Date", QDate(2025, 6, 20)}, {"LateFee", 1}});
    payment.FormSave();
    EXPECT_EQ(Paid(), QStringList()) << "a due beyond the new date is given back too";
}

// The dues were listed anew since for another date.
TEST_P(PolicyLoans, TicksStayWhenAPrincipalIsTakenBack)
{
    Lend({2025, 6, 15}, 40'000);
    const Row row = Begin(payment, {{policyKey, policy}, {"Principal", 10'000}, {"Date", QDate(2026, 7, 15)}});
    RecordSet& dues = payment.Set("LoanInterestDue");
    // Ticking the second row ticks the first one too, which makes two instalments.
    dues.At(1)["Selected"] = true;
    row["Principal"] = 0;
    EXPECT_EQ(Texts(row, {"NoOfInstallment", "InterestAmount"}), "2 2850");
    bool isRefused = true;
    // A refusal within the save, after the dialog has passed its own checks. It hangs on
    // isRefused, so the same payment can be saved again once that is false.
    db->inSave.emplace_back([&](const auto&) { Refuse(isRefused, "Not now"); });
    EXPECT_EQ(Save(payment), "Not now");
    // What the save had begun to do with the dues must not show in the dialog after it failed.
    EXPECT_EQ(Texts(dues, {"Selected"}), QStringList({"true", "true", "false"}));
    isRefused = false;
    EXPECT_EQ(Save(payment), "");
    EXPECT_EQ(Paid(), QStringList({"15/09/2025", "15/03/2026"}));
}

TEST_P(PolicyLoans, PaymentsEnteredUnderTheWrongPolicyPayAsManyDuesOfTheRightOne)
{
    // The two policies have loans of different amounts and days, so interest left over from the
    // wrong one would show.
    const int right = AddPolicy();
    Lend({2025, 6, 15}, 40'000);
    Add(Loan(), {{policyKey, right}, {"Date", QDate(2025, 3, 15)}, {"Amount", 60'000}});
    const QStringList columns{"NoOfInstallment", "InterestAmount", "LateFee"};
    const QDate day(2026, 4, 15);
    // What the dialog proposes when the right policy is typed at once. Nothing is saved here; the
    // next line replaces it by the stored payment.
    const QString atOnce = Texts(Begin(payment, {{"Date", day}, {policyKey, right}, {"NoOfInstallment", 2}}), columns);
    payment.FormShowRecord(Pay(day, 2));
    EXPECT_EQ(Texts(Fill(payment, {{policyKey, right}}), columns), atOnce);
    payment.FormSave();
    // Both dues belong to the right policy now, and none of the wrong one is left paid.
    EXPECT_EQ(Stored("select PolicyPropInternalNo, DueDate from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                     "where d.InterestPaymentInternalNo is not null order by DueDate"),
              QStringList({QString::number(right) + " 15/09/2025", QString::number(right) + " 15/03/2026"}));
}

// The receipt of March was entered first, and has paid the interest of September.
TEST_P(PolicyLoans, TakeAReceiptThatWasForgotten)
{
    Lend({2025, 3, 15}, 40'000);
    Pay({2026, 3, 20}, 1);
    const int last = Pay({2026, 9, 20}, 1);
    // Its date is the earliest of the three, and both dues that came before the others are taken
    // already. The stored receipts have to move on by one due each, so that dues and receipts run
    // in the same order.
    Pay({2025, 9, 20}, 1);
    EXPECT_EQ(Stored("select DueDate, Date from LoanInterestDue join InsuranceTransaction on TransactionInternalNo = InterestPaymentInternalNo "
                     "order by DueDate"),
              QStringList({"15/09/2025 20/09/2025", "15/03/2026 20/03/2026", "15/09/2026 20/09/2026"}));
    // After the move the last receipt holds September 2026, so deleting it frees that due and
    // leaves the other two paid.
    EXPECT_EQ(Delete(InterestPayment(), last), "");
    EXPECT_EQ(Paid(), QStringList({"15/09/2025", "15/03/2026"}));
    // September 2025 is paid by the receipt of the 20th, and the next due is almost six months
    // off. The day therefore has no due for a second receipt.
    EXPECT_EQ(Refused(InterestPayment(), {{"Date", QDate(2025, 9, 22)}, {policyKey, policy}, {"NoOfInstallment", 1}}),
              "No of Installment must match Due Dates ticked")
        << "entered twice";
}

// The loan before owed interest, which the second one has settled.
TEST_P(PolicyLoans, TakeNoReceiptTwiceAfterAnEarlierLoan)
{
    Lend({2024, 3, 15}, 40'000);
    Lend({2025, 6, 20}, 60'000);
    // These pay the dues of September 2025, March 2026 and September 2026. The first two are paid
    // some days ahead, the last one three weeks late.
    for (const QDate day : {QDate(2025, 9, 10), QDate(2026, 3, 10), QDate(2026, 10, 8)}) Pay(day, 1);
    // Three dues have come since the second loan and three receipts are there for them. That of 8
    // October cannot make room, as March 2027 is more than two months ahead of it. The dues of the
    // first loan must not be counted as open.
    EXPECT_EQ(Refused(InterestPayment(), {{"Date", QDate(2026, 10, 1)}, {policyKey, policy}, {"NoOfInstallment", 1}}),
              "No of Installment must match Due Dates ticked");
}

// The repayment was first entered for a policy whose interest falls due in other months.
TEST_P(PolicyLoans, TakeNoReceiptTwiceAfterTheWrongPolicy)
{
    // Beginning on 20 April, this policy has its dues in April and October, not in March and
    // September.
    const int other = AddPolicy({2016, 4, 20});
    Add(Loan(), {{policyKey, other}, {"Date", QDate(2025, 6, 15)}, {"Amount", 50'000}});
    Lend({2025, 6, 15}, 40'000);
    Pay({2025, 9, 20}, 1);
    Pay({2026, 3, 20}, 1);
    // The policy is typed twice: first the wrong one, whose dues are listed, then the right one.
    // September is paid there, and March 2026, though it lies within two months, is taken by the
    // receipt of 20 March.
    Begin(payment, {{"Date", QDate(2026, 2, 1)}, {policyKey, other}, {"Principal", 10'000}, {"ReceiptNo", "17"}, {policyKey, policy}});
    EXPECT_EQ(Texts(payment.Set("LoanInterestDue"), {"DueDate"}), QStringList());
}

// That of March was paid some weeks ahead.
TEST_P(PolicyLoans, TakeAForgottenReceiptAlsoBeforeOneThatWasPaidAhead)
{
    Lend({2025, 3, 15}, 40'000);
    // With nothing entered for September 2025 this receipt pays that due first.
    Pay({2026, 2, 10}, 1);
    Begin(payment, {{"Date", QDate(2025, 9, 20)}, {policyKey, policy}});
    RecordSet& dues = payment.Set("LoanInterestDue");
    ASSERT_EQ(Texts(dues, {"DueDate"}), QStringList("15/09/2025"));
    // The receipt of 10 February has to give up September and take 15 March 2026, which is five
    // weeks ahead of its day and thus within its two months.
    dues.At(0)["Selected"] = true;
    EXPECT_EQ(Save(payment), "");
    EXPECT_EQ(Paid(), QStringList({"15/09/2025", "15/03/2026"}));
}

// It was another client's, and more receipts have come since.
TEST_P(PolicyLoans, KeepNoTraceOfAnothersPaper)
{
    const int other = AddPolicy();
    Add(Loan(), {{policyKey, other}, {"Date", QDate(2024, 3, 15)}, {"Amount", 50'000}});
    Lend({2024, 3, 15}, 40'000);
    Pay({2024, 9, 20}, 1);
    // The whole ledger of the policy: amount and day of each due, and the day of the receipt that
    // has paid it. Unpaid dues are listed too, hence the left join.
    const auto dues = [&] {
        return Stored("select d.Amount, DueDate, t.Date from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                      "left join InsuranceTransaction t on t.TransactionInternalNo = d.InterestPaymentInternalNo "
                      "where l.PolicyPropInternalNo = " +
                      QString::number(policy) + " order by DueDate");
    };
    const QDate later[] = {{2025, 3, 20}, {2025, 9, 20}};
    std::vector<int> receipts;
    for (const QDate day : later) receipts.push_back(Pay(day, 1));
    const QStringList right = dues();
    // Takes the later receipts out, makes the mistake and enters them again on top of it, so that
    // they pay dues which the mistake has changed. The keys are new each time and are therefore
    // collected anew. That the ledger differs afterwards proves that there is something to be
    // undone.
    const auto enterAnew = [&](auto&& mistake) {
        for (const int receipt : receipts) EXPECT_EQ(Delete(InterestPayment(), receipt), "");
        receipts.clear();
        const int key = mistake();
        for (const QDate day : later) receipts.push_back(Pay(day, 1));
        EXPECT_NE(dues(), right);
        return key;
    };
    const int repaid = enterAnew([&] { return Pay({2024, 12, 1}, 0, 10'000); });
    payment.FormShowRecord(repaid);
    Fill(payment, {{policyKey, other}});
    EXPECT_EQ(Save(payment), "");
    // Moving the deposit to the other policy has to bring back the dues of the undivided loan, at
    // their old amounts and with the same receipts.
    EXPECT_EQ(dues(), right);

    const int lent = enterAnew([&] { return Lend({2024, 12, 1}, 60'000); });
    EXPECT_EQ(Delete(Loan(), lent), "");
    // Deleting the loan opens the one of 2024 again, and the two receipts go back to its dues.
    EXPECT_EQ(dues(), right);
}

// An older loan owed two instalments, which the new one has settled. The receipts since are for the new one, whenever the agent gets to entering it.
TEST_P(PolicyLoans, ReceiptsPayTheLoanThatRanOnTheirDay)
{
    const QDate lent(2025, 6, 20);
    // The new loan is entered before its receipts, after them, or after them with a date one year
    // late that is put right below.
    enum { AtOnce, AfterItsReceipts, InTheWrongYear };
    const auto enter = [&](int when) {
        const int own = AddPolicy();
        const auto lend = [&](QDate day, int amount) { return Add(Loan(), {{policyKey, own}, {"Date", day}, {"Amount", amount}}); };
        lend({2024, 3, 15}, 40'000);
        // A key of 0 marks that the loan is still to be entered, after the receipts.
        int key = when == AtOnce ? lend(lent, 60'000) : 0;
        for (const QDate day : {QDate(2025, 9, 20), QDate(2026, 3, 20)})
            Add(InterestPayment(), {{"Date", day}, {policyKey, own}, {"NoOfInstallment", 1}});
        if (!key) key = lend(when == InTheWrongYear ? lent.addYears(1) : lent, 60'000);
        loan.FormShowRecord(key);
        // For the first two orders this types the day that is there already. Only the loan of the
        // wrong year is really moved by it.
        Fill(loan, {{"Date", lent}});
        EXPECT_EQ(Save(loan), "");
        const QString ofPolicy = " where l.PolicyPropInternalNo = " + QString::number(own);
        return Stored("select l.Amount, l.Interest, FirstUnpaidLoanInstallmentDate, FirstInstallment from Loan l" + ofPolicy + " order by l.Amount") +
               Stored("select l.Amount as Lent, DueDate, d.Amount, t.Date from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                      "left join InsuranceTransaction t on t.TransactionInternalNo = d.InterestPaymentInternalNo" +
                      ofPolicy + " order by DueDate limit 3");
    };
    // The old loan owed two instalments of 1,900 and 96 days since 15 March 2025: 3,800 + 1,013 =
    // 4,813. The new one begins with 87 days up to September: 5,700 x 87 / 360 = 1,378. Its first
    // two dues have the receipts, and the third is open.
    const QStringList right{"40000 0 15/09/2024 1900", "60000 4813 15/09/2025 1378", "60000 15/09/2025 1378 20/09/2025",
                            "60000 15/03/2026 2850 20/03/2026", "60000 15/09/2026 2850 "};
    for (const int when : {AtOnce, AfterItsReceipts, InTheWrongYear}) EXPECT_EQ(enter(when), right) << when;
}

TEST_P(PolicyLoans, LoseNoInstalmentToAShortMonth)
{
    const int monthEnd = AddPolicy({2016, 8, 31}, {2027, 8, 31});
    Add(Loan(), {{policyKey, monthEnd}, {"Date", QDate(2025, 6, 15)}, {"Amount", 40'000}});
    Begin(payment, {{"Date", QDate(2026, 8, 1)}, {policyKey, monthEnd}});
    // The due after 28 February is the 31st again. Half a year counted from the shortened due
    // would give 28 August.
    EXPECT_EQ(Texts(payment.Set("LoanInterestDue"), {"InstallmentCount", "DueDate"}), QStringList({"1 31/08/2025", "2 28/02/2026", "3 31/08/2026"}));
}

// February has cut the day of the dues. August's interest was paid ahead, and a part of the loan repaid before its day.
TEST_P(PolicyLoans, AskNobodyAgainThreeDaysAfterAPaidInterest)
{
    // On the 15th no month is cut. On the 31st the due before August is 28 February, and half a
    // year from that is three days short of the policy's day.
    for (const int day : {15, 31}) {
        const int own = AddPolicy({2016, 8, day}, {2027, 8, day});
        Add(Loan(), {{policyKey, own}, {"Date", QDate(2025, 10, 12)}, {"Amount", 20'000}});
        Add(InterestPayment(), {{"Date", QDate(2026, 7, 10)}, {policyKey, own}, {"NoOfInstallment", 2}});
        // August is paid since 10 July, so a loan of 6 August has its first due in February 2027.
        // A second due at the end of August would show here as a date in 2026.
        EXPECT_GT(Begin(loan, {{policyKey, own}, {"Date", QDate(2026, 8, 6)}}).Date("FirstUnpaidLoanInstallmentDate"), QDate(2027, 1, 1)) << day;
        Add(InterestPayment(), {{"Date", QDate(2026, 8, 6)}, {policyKey, own}, {"Principal", 10'000}});
        // The repayment makes dues for the balance. None of them may fall in 2026, or August's
        // interest would be asked for again.
        EXPECT_EQ(
            db->Int("select count(*) from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo where PolicyPropInternalNo = :own "
                    "and d.InterestPaymentInternalNo is null and DueDate < '2027-01-01'",
                    {{"own", own}}),
            0)
            << day;
    }
}

TEST_P(PolicyLoans, LateInterestCostsAFee)
{
    Lend({2023, 3, 15}, 40'000);
    const QStringList columns{"InterestAmount", "LateFee", "NetAmount"};
    EXPECT_EQ(Texts(Begin(payment, {{"Date", QDate(2023, 9, 15)}, {policyKey, policy}, {"NoOfInstallment", 1}}), columns), "1900 0 1900");
    // 40,000 x (1.0475 ^ 4 - 1) is 8,160, with the factor at four decimals.
    EXPECT_EQ(Texts(Begin(payment, {{"Date", QDate(2025, 3, 15)}, {policyKey, policy}, {"NoOfInstallment", 4}}), columns), "7600 560 8160");
    // The interest of the last year stays unpaid: 3,800, as it is simple within a year.
    EXPECT_EQ(Texts(Begin(payment, {{"Date", QDate(2025, 3, 15)}, {policyKey, policy}, {"NoOfInstallment", 2}}), columns), "3800 560 4360");
    payment.FormRefresh();
    BeginInterestPayment(payment, policy);
    // Loan of March 2023: the dues run from September 2023 to September 2026, seven in all. The
    // policy is given and the dialog proposes the count itself.
    EXPECT_EQ(payment.Set().Current().Int("NoOfInstallment"), 7) << "all that is due today";
}

// The insurer's paper may name lower instalments than the rate of the plan comes to.
TEST_P(PolicyLoans, HaveNoLateFeeOnTheDayWhateverInstalmentsWereTyped)
{
    Add(Loan(),
        {{policyKey, policy}, {"Date", QDate(2023, 3, 15)}, {"Amount", 40'000}, {"FirstInstallment", 1'800}, {"RemainingInstallment", 1'800}});
    const auto asked = [&](QDate day, int count) {
        return Texts(Begin(payment, {{"Date", day}, {policyKey, policy}, {"NoOfInstallment", count}}), {"InterestAmount", "LateFee"});
    };
    // On the due date the typed 1,800 is asked for as it stands, although the rate of the plan
    // comes to 1,900. The difference must not appear as a fee.
    EXPECT_EQ(asked({2023, 9, 15}, 1), "1800 0");
    // Ten days later the fee is what the interest at the plan's rate exceeds the typed instalment
    // by: 1,900 - 1,800 = 100.
    EXPECT_EQ(asked({2023, 9, 25}, 1), "1800 100") << "all that the interest has grown to";
}

TEST_P(PolicyLoans, AreRepaidInPartAndInFull)
{
    Lend({2025, 3, 15}, 40'000);
    // On 15 December 2025 one due is past and the next is three months ahead, so a count of 2
    // finds no second row to tick. 40,001 is one more than the loan, and 14 March one day before
    // it. The last entry types nothing at all.
    const std::pair<Values, const char*> cases[] = {
        {{{"Principal", 10'000}}, "Principal Amount can be paid only when Pending Installments are paid"},
        {{{"NoOfInstallment", 1}, {"Principal", 40'001}}, "Principal Payment can not be more than Loan Pending"},
        {{{"NoOfInstallment", 1}, {"Principal", 10'000}, {"RemainingInstallment", 0}},
         "Since you are returning loan partially, please enter new First Loan Installment & Remaining Loan Installment."},
        {{{"NoOfInstallment", 1}, {"Principal", 40'000}, {"FirstInstallment", 5}},
         "Since full loan is being returned, First Installment & Remaing Installment must be 0"},
        {{{"NoOfInstallment", 1}, {"Principal", 40'000}, {"FirstUnpaidLoanInstallmentDate", QVariant()}},
         "First Unpaid Loan Installment must be specified in case of Principal Payment"},
        {{{"NoOfInstallment", 2}}, "No of Installment must match Due Dates ticked"},
        {{{"Date", QDate(2025, 3, 14)}}, "This policy has no loan on the Deposit Date"},
        {{}, "Please enter the No of installments"},
    };
    for (const auto& [typed, message] : cases) {
        Begin(payment, {{"Date", QDate(2025, 12, 15)}, {policyKey, policy}});
        Fill(payment, typed);
        EXPECT_EQ(Save(payment), message);
    }
    Pay({2025, 12, 15}, 1, 10'000);
    // The balance of 30,000 has three months to 15 March, 712.50 and stored as 712, and then 1,425
    // for each half-year.
    EXPECT_EQ(Stored("select Amount, FirstInstallment, RemainingInstallment from Loan where InterestPaymentInternalNo is null"),
              QStringList("30000 712 1425"));
    const int rest = Pay({2026, 3, 15}, 1, 30'000);
    EXPECT_EQ(Running(), QStringList());
    // Taking back the last repayment opens the balance again, with its due of March unpaid.
    EXPECT_EQ(Delete(InterestPayment(), rest), "");
    EXPECT_EQ(Running(), QStringList("30000 15/03/2026"));
}

// An instalment asks for no interest before its day, and none comes any more once the loan is repaid.
TEST_P(PolicyLoans, CostTheInterestUpToTheDayOfTheirRepayment)
{
    Lend({2025, 3, 15}, 40'000);
    const QStringList columns{"InterestAmount", "LateFee", "NetAmount"};
    // Repaying in full costs the instalments and the interest since the last due: nothing but 950
    // in June, 1,900 + 950 in December. On 20 December 2026 it is 5,700 for three instalments and
    // 1,013 for 96 days, with a fee since the interest is late.
    for (const auto& [day, count, asked] : {std::tuple{QDate(2025, 6, 15), 0, "950 0 40950"},
                                            {QDate(2025, 9, 15), 1, "1900 0 41900"},
                                            {QDate(2025, 12, 15), 1, "2850 0 42850"},
                                            {QDate(2026, 12, 20), 3, "6713 422 47135"}}) {
        const Row row = Begin(payment, {{"Date", day}, {policyKey, policy}, {"NoOfInstallment", count}, {"Principal", 40'000}});
        EXPECT_EQ(Texts(row, columns), asked) << qPrintable(day.toString());
        // The loan dialog has no separate fee: its interest holds what the deposit splits into
        // interest and late fee. On 20 December 2026 that is 6,713 + 422 = 7,135.
        EXPECT_EQ(Begin(loan, {{policyKey, policy}, {"Date", day}, {"Amount", 60'000}}).Amount("Interest") + 40'000, row.Amount("NetAmount"))
            << "a new loan repays it as well";
    }
    // What is paid ahead counts, with the loan or some days before it.
    const auto interest = [&](QDate day, int count) {
        return Begin(payment, {{"Date", day}, {policyKey, policy}, {"Principal", 40'000}, {"NoOfInstallment", count}}).Amount("InterestAmount");
    };
    // A full instalment is paid though its day is 26 days off. It covers the time up to the
    // repayment, so nothing is added to it.
    EXPECT_EQ(interest({2025, 8, 20}, 1), 1'900);
    Pay({2025, 8, 10}, 1);
    EXPECT_EQ(interest({2025, 8, 20}, 0), 0);
    // September is paid, and one month since then costs 3,800 / 12 = 317.
    EXPECT_EQ(interest({2025, 10, 15}, 0), 317);
}

TEST_P(PolicyLoans, ASlipInTheRepaymentLeavesNoInterestBehind)
{
    Lend({2025, 3, 15}, 40'000);
    const int other = AddPolicy();
    const Row row = Begin(payment, {{"Date", QDate(2025, 12, 15)}, {policyKey, policy}, {"NoOfInstallment", 1}});
    const auto interest = [&](const Values& typed) { return Fill(payment, typed).Amount("InterestAmount"); };
    // The interest up to the day is due on the whole 40,000, however small the part that is
    // repaid: 1,900 + 950.
    EXPECT_EQ(interest({{"Principal", 10'000}}), 2'850);
    // Without a principal the three months since September are not asked for yet.
    EXPECT_EQ(interest({{"Principal", 0}}), 1'900);
    // One month after the due instead of three: 1,900 + 317.
    EXPECT_EQ(interest({{"Principal", 10'000}, {"Date", QDate(2025, 10, 15)}, {"NoOfInstallment", 1}}), 2'217);
    // The other policy has no loan, so nothing may stay of the first one's interest. Coming back
    // to it gives the full 2,850 again, as the principal is still typed.
    EXPECT_EQ(interest({{policyKey, other}}), 0);
    EXPECT_EQ(interest({{policyKey, policy}, {"Date", QDate(2025, 12, 15)}, {"NoOfInstallment", 1}}), 2'850);
    EXPECT_EQ(interest({{"InterestAmount", 2'800}, {"Principal", 20'000}}), 2'800) << "from the insurer's receipt";
    EXPECT_EQ(Save(payment), "");
    payment.FormShowRecord(payment.Key());
    EXPECT_FALSE(payment.Changed());
    // Opened again, the payment still treats 2,800 as typed by hand, because it differs from what
    // the program reckons for that day.
    EXPECT_EQ(interest({{"Principal", 15'000}}), 2'800);
    EXPECT_EQ(interest({{"Date", QDate(2025, 10, 15)}}), 2'800);
    // 2,217 is just what the program reckons for 15 October. Once stored it counts as a proposal
    // again, which is why the next change may replace it.
    Fill(payment, {{"InterestAmount", 2'217}});
    EXPECT_EQ(Save(payment), "");
    payment.FormShowRecord(payment.Key());
    EXPECT_EQ(interest({{"Principal", 0}}), 1'900);
}

// The balance that a deposit leaves is not the loan that it repays.
TEST_P(PolicyLoans, ADepositThatIsMovedRepaysTheSameLoan)
{
    Lend({2025, 3, 15}, 40'000);
    const QStringList columns{"LoanPending", "InterestAmount", "LateFee", "BalanceLoanAmount", "FirstInstallment", "RemainingInstallment"};
    // Stores a deposit on one day, moves it to another and removes it. Then the same deposit is
    // begun on the right day at once, and both must show the same amounts. Removing it comes
    // first, or the second deposit would find the loan already reduced.
    const auto moved = [&](QDate from, int paid, int principal, QDate to, int count) {
        const int key = Pay(from, paid, principal);
        payment.FormShowRecord(key);
        const QString now = Texts(Fill(payment, {{"Date", to}, {"NoOfInstallment", count}}), columns);
        EXPECT_EQ(Save(payment), "");
        EXPECT_EQ(Delete(InterestPayment(), key), "");
        EXPECT_EQ(Texts(Begin(payment, {{"Date", to}, {policyKey, policy}, {"NoOfInstallment", count}, {"Principal", principal}}), columns), now)
            << "typed at once";
        return now;
    };
    // LoanPending stays at 40,000 and does not fall to the 30,000 that the deposit has left. The
    // interest is 1,900 and seven days, counted as eight: 84. The balance owes 172 days to 15
    // March: 2,850 x 172 / 360 = 1,362.
    EXPECT_EQ(moved({2025, 9, 20}, 1, 10'000, {2025, 9, 22}, 1), "40,000 1984 0 30000 1362 1425");
    EXPECT_EQ(moved({2025, 9, 20}, 1, 40'000, {2025, 9, 22}, 1), "40,000 1984 0 0 0 0");
    // With September paid, a deposit of 20 February has no due behind it, while on 20 March the
    // one of 15 March is added.
    Pay({2025, 9, 15}, 1);
    // 1,900 for the half-year and 63 for the days to 20 March. The balance has 177 days to
    // September: 2,850 x 177 / 360 = 1,401.
    EXPECT_EQ(moved({2026, 2, 20}, 0, 10'000, {2026, 3, 20}, 1), "40,000 1963 0 30000 1401 1425") << "with a due between the days";
    // An instalment paid ahead was forgotten.
    payment.FormShowRecord(Pay({2026, 2, 10}, 0, 10'000));
    // The instalment of March covers the days up to 10 February, so the interest reckoned for them
    // gives way to the instalment alone.
    EXPECT_EQ(Texts(Fill(payment, {{"NoOfInstallment", 1}}), {"InterestAmount", "LateFee"}), "1900 0");
}

// The last due is paid ahead, and the receipt may name other amounts than the program.
TEST_P(PolicyLoans, ADepositWhoseDateIsPutRightKeepsWhatItsReceiptSays)
{
    Lend({2025, 3, 15}, 40'000);
    const QStringList columns{"NoOfInstallment",  "InterestAmount",      "LateFee", "FirstUnpaidLoanInstallmentDate",
                              "FirstInstallment", "RemainingInstallment"};
    struct Case {
        Values typed;
        QDate from, to;
        QString kept;
        QStringList paid;
    };
    // Typed amounts stay; what was proposed follows the new day. Two instalments of March become
    // one on 10 September, as the second is then too far ahead. A principal moved from 10 to 20
    // September passes a due and takes it in: 1,900 + 63. The two blanks in some texts are an
    // empty first due, since without a principal there is no balance to date.
    const Case cases[] = {
        {{{"NoOfInstallment", 1}, {"Principal", 10'000}}, {2025, 8, 10}, {2025, 8, 12}, "1 1900 0 15/03/2026 1425 1425", {"15/09/2025"}},
        {{{"NoOfInstallment", 1}, {"InterestAmount", 1'912}}, {2025, 9, 20}, {2025, 9, 10}, "1 1912 0  0 0", {"15/09/2025"}},
        {{{"NoOfInstallment", 1}, {"LateFee", 7}}, {2025, 9, 20}, {2026, 3, 20}, "1 1900 7  0 0", {"15/09/2025"}},
        {{{"NoOfInstallment", 2}}, {2026, 3, 20}, {2025, 9, 10}, "1 1900 0  0 0", {"15/09/2025"}},
        {{{"Principal", 40'000}, {"InterestAmount", 912}}, {2025, 6, 10}, {2025, 6, 12}, "0 912 0 15/09/2025 0 0", {}},
        {{{"Principal", 10'000}}, {2025, 9, 10}, {2025, 9, 20}, "1 1963 0 15/03/2026 1378 1425", {"15/09/2025"}},
        {{{"Principal", 10'000}, {"FirstInstallment", 500}}, {2025, 6, 10}, {2025, 6, 12}, "0 939 0 15/09/2025 500 1425", {}},
    };
    for (const auto& [typed, from, to, kept, paid] : cases) {
        SCOPED_TRACE(qPrintable(kept));
        Values values{{"Date", from}, {policyKey, policy}};
        values.insert(values.end(), typed.begin(), typed.end());
        const int key = Add(InterestPayment(), values);
        payment.FormShowRecord(key);
        // Typed amounts that differ from the reckoned ones must not make the record look changed
        // when it is opened.
        EXPECT_FALSE(payment.Changed());
        EXPECT_EQ(Texts(Fill(payment, {{"Date", to}}), columns), kept);
        EXPECT_EQ(Save(payment), "");
        EXPECT_EQ(Paid(), paid);
        // The next case needs the loan of 40,000 with all its dues unpaid.
        EXPECT_EQ(Delete(InterestPayment(), key), "");
    }
}

// It moves the first due of what is left.
TEST_P(PolicyLoans, TheInstalmentsOfThePaperStayWhenTheNumberPaidIsTypedAfterThem)
{
    Lend({2025, 3, 15}, 40'000);
    const QStringList columns{"FirstUnpaidLoanInstallmentDate", "FirstInstallment", "RemainingInstallment"};
    const Values typed{{"Date", QDate(2025, 8, 10)}, {policyKey, policy}, {"Principal", 10'000}, {"RemainingInstallment", 1'450}};
    for (const bool isStored : {false, true}) {
        // 285 is the interest on 30,000 for the 36 days to 15 September. The 1,450 from the paper
        // takes the place of 1,425.
        EXPECT_EQ(Texts(Begin(payment, typed), columns), "15/09/2025 285 1450");
        if (isStored) payment.FormSave(), payment.FormShowRecord(QVariant(payment.Key()));
        // Paying September's instalment moves the first due to March and makes the first
        // instalment a full 1,425, which was not typed. The typed 1,450 has to survive this, both
        // in a new payment and in one that was stored and opened again.
        EXPECT_EQ(Texts(Fill(payment, {{"NoOfInstallment", 1}}), columns), "15/03/2026 1425 1450") << isStored;
    }
}

// The new loan has settled the interest that was owed a year before.
TEST_P(PolicyLoans, ADepositOfTheWrongYearIsPutRightToPayTheLoanOfItsOwn)
{
    Lend({2025, 3, 15}, 20'000);
    Lend({2026, 4, 15}, 50'000);
    payment.FormShowRecord(Pay({2025, 9, 15}, 1));
    // On the new day the payment belongs to the loan of 50,000, whose first due is 15 September
    // 2026. The open interest of 2025 and March 2026 was settled by that loan and must not be
    // offered.
    EXPECT_EQ(Texts(Fill(payment, {{"Date", QDate(2026, 9, 15)}, {"NoOfInstallment", 1}}), {"FULI", "InstallmentDue"}), "15/09/2026 1");
    EXPECT_EQ(Save(payment), "");
    EXPECT_EQ(Paid(), QStringList("15/09/2026"));
}

// The insurer's paper has the rest of the loan pay its interest in June and December.
TEST_P(PolicyLoans, ARepaymentIsPutRightAlsoOnceInterestOnTheRestWasPaidOnOtherDays)
{
    Lend({2025, 3, 15}, 40'000);
    // The first due of the balance is typed as 1 December, so the receipt of 5 December pays a due
    // that the policy's own dates do not have.
    const int repaid = Add(InterestPayment(), {{"Date", QDate(2025, 9, 20)},
                                               {policyKey, policy},
                                               {"NoOfInstallment", 1},
                                               {"Principal", 10'000},
                                               {"FirstUnpaidLoanInstallmentDate", QDate(2025, 12, 1)}});
    Pay({2025, 12, 5}, 1);
    const QStringList paid = Paid();
    payment.FormShowRecord(repaid);
    Fill(payment, {{"Date", QDate(2025, 9, 22)}});
    EXPECT_EQ(Save(payment), "");
    // Saving the repayment again must neither move the December due to the policy's date nor lose
    // its receipt.
    EXPECT_EQ(Paid(), paid);
}

TEST_P(PolicyLoans, AWrongFirstDateOfTheBalanceCanBePutRight)
{
    Lend({2025, 3, 15}, 40'000);
    const int key = Pay({2026, 3, 20}, 2, 10'000);
    const QStringList right = Running();
    // A first due before the deposit is refused like one before a loan. One three years later
    // would leave the time between without interest.
    for (const auto& [year, refusal] :
         {std::pair(2025, "Loan Date must be less than FULI Date"), {2029, "F U L I Date can't be more than a year ahead"}}) {
        payment.FormShowRecord(key);
        Fill(payment, {{"FirstUnpaidLoanInstallmentDate", QDate(year, 9, 15)}});
        EXPECT_EQ(Save(payment), refusal) << "interest would be asked for from then on";
    }
    // The wrong date is stored first and then put right, so the second round starts from a stored
    // slip. 1,401 for 177 days and 1,425 are the sums that belong to 15 September.
    for (const QDate first : {QDate(2026, 10, 15), QDate(2026, 9, 15)}) {
        payment.FormShowRecord(key);
        Fill(payment, {{"FirstUnpaidLoanInstallmentDate", first}, {"FirstInstallment", 1'401}, {"RemainingInstallment", 1'425}});
        EXPECT_EQ(Save(payment), "");
    }
    EXPECT_EQ(Running(), right);
}

// The earlier day leaves no loan for the deposit that is stored already.
TEST_P(PolicyLoans, ADepositKeepsItsAmountsWhenAnEarlierRepaymentIsEntered)
{
    Lend({2025, 3, 15}, 40'000);
    const int interest = Pay({2025, 9, 25}, 1);
    // Entered later but dated earlier: the loan is repaid in full before the day of the interest
    // that is stored already.
    Pay({2025, 9, 10}, 0, 40'000);
    payment.FormShowRecord(interest);
    payment.Set("InsuranceTransaction").Current()["Remark"] = "By cheque";
    // The remark can be saved, as the amounts are not touched. Once they are changed below, the
    // payment is checked again and finds no loan on its day.
    EXPECT_EQ(Save(payment), "");
    payment.FormShowRecord(interest);
    Fill(payment, {{"NoOfInstallment", 0}, {"LateFee", 10}});
    EXPECT_EQ(Save(payment), "This policy has no loan on the Deposit Date");
}

// Its due has gone with the loan that the later document closed.
TEST_P(PolicyLoans, InterestIsEnteredAgainAlsoBeforeALaterRepaymentOrLoan)
{
    for (const bool isRepaid : {true, false}) {
        const int first = Lend({2025, 3, 15}, 40'000), paid = Pay({2026, 3, 15}, 2);
        // A deposit of five days later or a new loan closes the first loan, after its interest was
        // paid.
        const int later = isRepaid ? Pay({2026, 3, 20}, 0, 10'000) : Lend({2026, 3, 20}, 60'000);
        const QStringList dues = Stored("select DueDate, Amount from LoanInterestDue order by DueDate");
        // First one due is given back, then taken again, each time from a loan that is no longer
        // open.
        for (const int count : {1, 2}) {
            payment.FormShowRecord(paid);
            Fill(payment, {{"NoOfInstallment", count}});
            EXPECT_EQ(Save(payment), "");
        }
        EXPECT_EQ(Delete(InterestPayment(), paid), "");
        if (isRepaid) {
            payment.FormShowRecord(later);
            // Saving the repayment anew, while the earlier interest is missing, must not settle
            // the place of that interest for good.
            Fill(payment, {{"ReceiptNo", 4'711}});
            EXPECT_EQ(Save(payment), "");
        }
        const int again = Pay({2026, 3, 15}, 2);
        // Days and amounts are the same as before the interest was changed, deleted and entered
        // again.
        EXPECT_EQ(Stored("select DueDate, Amount from LoanInterestDue order by DueDate"), dues);
        // Taken back from the latest document to the first, as a loan with paid interest cannot be
        // deleted. The second round then begins with an empty ledger.
        EXPECT_EQ(Delete(InterestPayment(), again), "");
        EXPECT_EQ(Delete(isRepaid ? InterestPayment() : Loan(), later), "");
        EXPECT_EQ(Delete(Loan(), first), "");
    }
}

TEST_P(PolicyLoans, AreGivenAnewOnTheDayOfTheirRepayment)
{
    Lend({2025, 3, 15}, 40'000);
    const int repaid = Pay({2025, 9, 15}, 1, 40'000);
    // The day after the full repayment there is nothing left to pay for, not even a late fee
    // alone.
    EXPECT_EQ(Refused(InterestPayment(), {{"Date", QDate(2025, 9, 16)}, {policyKey, policy}, {"LateFee", 10}}),
              "This policy has no loan on the Deposit Date");
    const Row row = Begin(loan, {{policyKey, policy}, {"Date", QDate(2025, 9, 15)}, {"Amount", 30'000}});
    // Policy and day would open a loan that is stored for them. The repayment of the same day must
    // not be mistaken for one.
    EXPECT_TRUE(loan.IsNew()) << "what the deposit left is no stored loan";
    EXPECT_EQ(Texts(row, {"PrevLoanTaken", "Interest", "NetAmount"}), "0 0 30000");
    loan.FormSave();
    EXPECT_EQ(Running(), QStringList("30000 15/03/2026"));
    payment.FormShowRecord(repaid);
    Fill(payment, {{"ReceiptNo", 4711}});
    // Changing the receipt number of the repayment must not close the loan that was given after it
    // on the same day.
    EXPECT_EQ(Save(payment), "");
    EXPECT_EQ(Running(), QStringList("30000 15/03/2026"));
}

// The policy is typed first, and the dialog reckons up to today until the date is there.
TEST_P(PolicyLoans, ChargeInterestUpToTheirOwnDayOnly)
{
    Lend({2025, 3, 15}, 40'000);
    Pay({2025, 9, 15}, 1);
    const Row row = Begin(loan, {{policyKey, policy}});
    // No date is typed yet, and today lies more than a year after the last paid due, so there is
    // interest.
    EXPECT_GT(row.Amount("Interest"), 0);
    Fill(loan, {{"Date", QDate(2025, 9, 15)}, {"Amount", 60'000}});
    // Up to 15 September 2025 all is paid, and the net amount is 60,000 - 40,000. The interest up
    // to today must be gone.
    EXPECT_EQ(Texts(row, {"PrevLoanTaken", "Interest", "NetAmount"}), "40000 0 20000");
    Fill(loan, {{"Interest", 12}, {"xCharge", 1}});
    // Typed interest stays when another amount is changed after it.
    EXPECT_EQ(row.Amount("Interest"), 12);
}

// On 15 March the policy's anniversary is half a year away.
TEST_P(PolicyLoans, TheFirstInterestIsDueAfterTheDayItself)
{
    const Values half{{policyKey, AddPolicy({2016, 9, 15}, {2027, 9, 15})}};
    Values typed = half;
    typed.insert(typed.end(), {{"Date", QDate(2025, 3, 15)}, {"Amount", 40'000}});
    // The dues of this policy are in September and March too, so the loan is given on one of them.
    // Its first interest comes with the next, after a full half-year.
    EXPECT_EQ(Texts(Begin(loan, typed), {"FirstUnpaidLoanInstallmentDate", "FirstInstallment", "RemainingInstallment"}), "15/09/2025 1900 1900");
    loan.FormSave();
    typed = half;
    typed.insert(typed.begin(), {"Date", QDate(2026, 3, 15)});
    typed.insert(typed.end(), {{"NoOfInstallment", 2}, {"Principal", 10'000}});
    // The deposit falls on a due as well. Both dues are paid with it, and the balance of 30,000
    // begins a full half-year later.
    EXPECT_EQ(Texts(Begin(payment, typed), {"FirstUnpaidLoanInstallmentDate", "FirstInstallment", "RemainingInstallment"}), "15/09/2026 1425 1425");
    EXPECT_EQ(Save(payment), "");
}

TEST_P(PolicyLoans, WhatADepositLeftIsChangedThroughTheDeposit)
{
    Lend({2025, 3, 15}, 40'000);
    const int deposit = Pay({2025, 9, 15}, 1, 10'000);
    RecordSet listed(*db, Loan().list.sql);
    listed.Open({{"sprmName", "%"}, {"today", Today()}});
    // The balance is listed as the loan of the policy, and the line names the deposit as the
    // document it was entered through. The original 40,000 is not listed.
    EXPECT_EQ(Texts(listed, {"Amount", "EnteredAs"}), QStringList("30000 InterestPayment"));
    // The balance has the number of the deposit, so the loan dialog can open it, but not save it.
    loan.FormShowRecord(deposit);
    Fill(loan, {{"Date", QDate(2025, 9, 17)}});
    EXPECT_EQ(Save(loan), "This record is entered through Loan Deposit and therefore can be changed through Loan Deposit only.");
}

TEST_P(PolicyLoans, TheRegistersTellWhatIsPaidAndWhatIsDueNext)
{
    Lend({2025, 3, 15}, 40'000);
    Pay({2025, 9, 15}, 1);
    for (const auto& [entity, columns, line] : {std::tuple{Loan(), QStringList{"PolicyNo", "Amount", "DueDate"}, "958999001 40000 15/03/2026"},
                                                {InterestPayment(), {"PolicyNo", "DepositDate", "InterestAmount"}, "958999001 15/09/2025 1900"}}) {
        RecordSet listed(*db, entity.list.sql);
        listed.Open({{"sprmName", "%"}, {"today", Today()}});
        // The loan is listed with the next unpaid due, which is March after September was paid.
        // The payment is listed with its own day and amount.
        EXPECT_EQ(Texts(listed, columns), QStringList(line));
    }
    Add(Claim(), {{policyKey, policy}, {"Date", QDate(2026, 12, 1)}, {"MaturityType", "SU"}, {"Amount", 90'000}});
    RecordSet settled(*db, Loan().list.sql);
    settled.Open({{"sprmName", "%"}, {"today", Today()}});
    // The loan stays in the register after the surrender, but without a next due.
    ASSERT_EQ(settled.Count(), 1);
    EXPECT_FALSE(settled.At(0).Has("DueDate")) << "the surrender has settled it";
}

// Both desks have the dialog filled in before either saves.
TEST_P(PolicyLoans, TwoDesksPayTheSameInterestOnce)
{
    Lend({2025, 3, 15}, 40'000);
    // The other desk has the same day or the next one. Either way one due is open and the first to
    // save gets it.
    for (const QDate otherDay : {QDate(2025, 9, 20), QDate(2025, 9, 21)}) {
        Begin(payment, {{"Date", otherDay}, {policyKey, policy}, {"NoOfInstallment", 1}});
        const int first = Pay({2025, 9, 20}, 1);
        // The text after the check is evaluated only when the check fails, so the second Save does
        // not run otherwise.
        EXPECT_TRUE(Save(payment).startsWith("Another user")) << Save(payment).toStdString();
        EXPECT_EQ(db->Int("select count(*) from InterestPayment"), 1);
        EXPECT_EQ(db->Int("select InterestPaymentInternalNo from LoanInterestDue order by DueDate"), first);
        Delete(InterestPayment(), first);
    }
    // The interest of September was paid ahead. Who repays the loan would pay it again.
    Begin(payment, {{"Date", QDate(2025, 8, 20)}, {policyKey, policy}, {"Principal", 40'000}});
    const int ahead = Pay({2025, 8, 10}, 1);
    EXPECT_EQ(Save(payment), "Another user has changed the loan of this policy. Please check the amounts.");
    Delete(InterestPayment(), ahead);
    // One that is stored already, too.
    payment.FormShowRecord(Pay({2026, 3, 20}, 1));
    // The receipt of the 19th comes before the one in the open dialog and takes over its due, so
    // what that dialog shows is no longer what is stored.
    Pay({2026, 3, 19}, 1);
    Fill(payment, {{"LateFee", 10}});
    EXPECT_EQ(Save(payment), "Another user has changed the loan of this policy. Please open it again.");
}

TEST_P(PolicyLoans, AgencyAdvancesKeepToTheirKind)
{
    const Values festival{{"AgencyInternalNo", agency},    {"AdvanceInternalNo", 3}, {"AdvanceAmount", 12'000},
                          {"NoOfInstallment", 10},         {"Interest", 8},          {"InstallmentAmount", 1'000},
                          {"PrincipalInInstallment", 900}, {"InstallmentPaid", 5}};
    EntityModule advance(*db, AgencyLoan());
    // Five of ten instalments are paid: 12,000 - 5 x 1,000 = 7,000 are left, and 5 x 900 = 4,500
    // of the payments were principal.
    EXPECT_EQ(Texts(Begin(advance, festival), {"BalanceAmount", "PrincipalPaid"}), "7000 4500");
    // Both limits are checked while typing and throw, unlike the interest below, which is refused
    // on saving.
    EXPECT_EQ(RefusalOf([&] { Fill(advance, {{"NoOfInstallment", 11}}); }), "Maximum no of installments is 10");
    EXPECT_EQ(RefusalOf([&] { Fill(advance, {{"InstallmentPaid", 11}}); }), "No of  installments paid can't be greater than 10");
    Fill(advance, {{"Interest", 0}});
    EXPECT_EQ(Save(advance), "Interest should be greater than 0");
    Fill(advance, {{"Interest", 8}});
    advance.FormSave();
    const QVariant key = advance.Key();
    RecordSet listed(*db, AgencyLoan().list.sql);
    listed.Open({{"sprmName", "%"}});
    EXPECT_EQ(Texts(listed, {"AmountPaid", "BalanceAmount"}), QStringList("5000 7000"));
    Begin(advance, {{"AgencyInternalNo", agency}, {"AdvanceInternalNo", 3}});
    // Agency and kind of advance open the stored one, as policy and date do for a loan.
    EXPECT_EQ(advance.Key(), key);
    // The count that this kind needs is missing, while the festival advance above has one.
    EXPECT_EQ(Refused(AgencyLoan(), {{"AgencyInternalNo", agency}, {"AdvanceInternalNo", 1}}), "No of Installment should be greater than zero");
}

TEST_P(PolicyLoans, AskWhenTheyDoNotCoverTheLoanBefore)
{
    Lend({2025, 3, 15}, 40'000);
    // One rupee less than the 42,850 that the old loan and its interest come to.
    const Values again{{policyKey, policy}, {"Date", QDate(2025, 12, 15)}, {"Amount", 42'849}};    // 2,850 of interest are owed
    answers.yes = false;
    EXPECT_EQ(Refused(Loan(), again), "stopped");
    EXPECT_TRUE(answers.said.value(0).contains("42,850"));
    answers.yes = true;
    // A yes lets the same loan be stored: this is a question and not a refusal.
    EXPECT_EQ(Refused(Loan(), again), "");
}

TEST_P(PolicyLoans, NeedAPolicyThatRuns)
{
    const int surrendered = AddPolicy({2016, 3, 15}, {2026, 3, 15}), matured = AddPolicy({2006, 3, 15}, {2020, 3, 15});
    Add(Claim(), {{policyKey, surrendered}, {"Date", QDate(2026, 12, 1)}, {"MaturityType", "SU"}, {"Amount", 90'000}});
    for (const auto& [closed, refusal] : {std::pair{surrendered, "This Policy  is Surrendered  "}, {matured, "This Policy is Matured"}}) {
        Begin(loan, {{policyKey, closed}, {"Date", QDate(2026, 12, 20)}, {"Amount", 40'000}});
        // The instalments are typed, so that the state of the policy is the reason of the refusal
        // and not a missing instalment.
        Fill(loan, {{"FirstInstallment", 900}, {"RemainingInstallment", 1'900}});
        EXPECT_EQ(Save(loan), refusal);
    }
    // No date is given here, so the loan is asked for today, after the surrender.
    EXPECT_EQ(Begin(loan, {{policyKey, surrendered}}).Amount("TotalLoan"), 0);
    EXPECT_EQ(Refused(PremiumDeposit(), {{policyKey, surrendered}, {"NoOfInstallment", 1}}), "No payment pending");
}

// The claim on his other policy tells it. This one is left to claim.
TEST_P(PolicyLoans, AreNotGivenAfterTheDeathOfTheClient)
{
    Lend({2025, 3, 15}, 40'000);
    // The death is claimed on another policy than the one with the loan. The client is the same,
    // and that has to be enough.
    Add(Claim(), {{policyKey, AddPolicy()}, {"Date", QDate(2026, 10, 1)}, {"MaturityType", "DT"}, {"Amount", 90'000}});
    EXPECT_EQ(Refused(Loan(), {{policyKey, policy}, {"Date", QDate(2026, 10, 2)}, {"Amount", 60'000}}), "The client has died");
    // The day lies before the death, so the three instalments up to September 2026 can still be
    // entered.
    EXPECT_EQ(Refused(InterestPayment(), {{"Date", QDate(2026, 9, 20)}, {policyKey, policy}, {"NoOfInstallment", 3}}), "");
}

// Plans 149, 178 and 841 go on covering the life after their maturity was paid, and lend on that. The loan from the time before was taken off the
// maturity. Plan 179 goes on without lending.
TEST_P(PolicyLoans, AreGivenAfterTheTermWhileTheCoverGoesOn)
{
    const QString matured = "This Policy is Matured";
    // An empty refusal means that the document is accepted. Plan 814 serves as the counterpart:
    // its cover ends with the term, and both loan and nominee are refused.
    for (const auto& [plan, ofLoan, ofNominee] :
         {std::tuple(149, QString(), QString()), {178, "", ""}, {841, "", ""}, {179, matured, ""}, {814, matured, matured}}) {
        SCOPED_TRACE(plan);
        const int old = AddPolicy({2006, 3, 15}, {2026, 3, 15});
        // Only the plan is exchanged, directly in the table, so each plan is tried on the same
        // dates and amounts.
        db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", {{"plan", plan}, {"policy", old}});
        Add(Loan(), {{policyKey, old}, {"Date", QDate(2025, 3, 15)}, {"Amount", 30'000}});
        Add(Claim(), {{policyKey, old}, {"Date", QDate(2026, 3, 15)}, {"MaturityType", "MA"}, {"Amount", 2'50'000}});
        EXPECT_EQ(Refused(Conversion(), {{policyKey, old}, {"Date", QDate(2026, 12, 20)}, {"Nominee", "Asha"}}), ofNominee);
        EXPECT_EQ(Refused(Loan(), {{policyKey, old}, {"Date", QDate(2025, 12, 15)}, {"Amount", 40'000}}), matured) << "It would be settled, too.";
        const Row later = Begin(loan, {{policyKey, old}, {"Date", QDate(2026, 12, 20)}, {"Amount", 20'000}});
        // The 30,000 of 2025 and its interest were settled with the maturity, so they must not be
        // taken off the new loan again.
        EXPECT_EQ(Texts(later, {"PrevLoanTaken", "Interest", "NetAmount"}), "0 0 20000");
        EXPECT_EQ(Save(loan), ofLoan);
    }
}

// A surrender or a death settles the loan. What was paid before can still be entered.
TEST_P(PolicyLoans, TakeNoPaymentsOnceTheyAreSettledByAClaim)
{
    for (const auto& [type, refusal] :
         {std::pair("SU", "This Policy  is Surrendered  "), {"DT", "This Policy is already claimed under Normal Death"}}) {
        const int closed = AddPolicy({2016, 3, 15}, {2026, 3, 15});
        Add(Loan(), {{policyKey, closed}, {"Date", QDate(2025, 3, 15)}, {"Amount", 40'000}});
        Add(Claim(), {{policyKey, closed}, {"Date", QDate(2026, 10, 1)}, {"MaturityType", type}, {"Amount", 90'000}});
        // The claim is dated 1 October. A payment of the day after is refused with the reason of
        // the claim, one of the day before is accepted.
        const auto pay = [&](QDate day) { return Refused(InterestPayment(), {{"Date", day}, {policyKey, closed}, {"NoOfInstallment", 1}}); };
        EXPECT_EQ(pay({2026, 10, 2}), refusal);
        EXPECT_EQ(pay({2026, 9, 30}), "");
    }
}

// Three instalments are late, the next one falls due in six weeks. Who pays that one, too, is as late with the others.
TEST_P(PolicyLoans, HaveTheSameLateFeeWhenTheNextInstalmentIsPaidAhead)
{
    // This policy and the payment module below hide those of the fixture, so the test has its own
    // pair throughout.
    const int policy = AddPolicy();
    Add(Loan(), {{policyKey, policy}, {"Date", QDate(2023, 3, 15)}, {"Amount", 40'000}});
    EntityModule payment(*db, InterestPayment());
    const auto fee = [&](int count) {
        return Texts(Begin(payment, {{"Date", QDate(2025, 2, 1)}, {policyKey, policy}, {"NoOfInstallment", count}}),
                     {"InstallmentDue", "InterestAmount", "LateFee", "NetAmount"});
    };
    // Three instalments of 1,900 are 5,700. The fourth adds 1,900 to the interest and nothing to
    // the fee, and InstallmentDue stays at 3 because 15 March has not come.
    EXPECT_EQ(fee(3), "3 5700 476 6176");
    EXPECT_EQ(fee(4), "3 7600 476 8076");
    // From here on today is 1 February 2025, as the home page proposes for the current day and
    // takes no date.
    const ClockAt then(QDate(2025, 2, 1));
    payment.FormRefresh();
    BeginInterestPayment(payment, policy);
    EXPECT_EQ(Texts(payment.Set().Current(), {"NoOfInstallment", "InterestAmount", "LateFee"}), "4 7600 476") << "as the home page proposes it";
}

TEST_P(PolicyLoans, CanBeCorrectedAfterTheCommencementOfTheirPolicyWas)
{
    const int key = Lend({2026, 9, 10}, 20'000);
    const auto firstDue = [&] { return Stored("select FirstUnpaidLoanInstallmentDate from Loan").join(' '); };
    EXPECT_EQ(firstDue(), "15/09/2026");
    const auto correct = [&](const Entity& entity, int record, const Values& values) {
        const auto module = MakeModule(*db, entity);
        module->FormShowRecord(record);
        Fill(*module, values);
        return Save(*module);
    };
    EXPECT_EQ(correct(Policy(), policy, {{"Date", QDate(2016, 3, 5)}}), "");
    // The half-yearly days are now 5 March and 5 September. 5 September 2026 comes before the loan
    // of the 10th, so the first due is the one after it.
    EXPECT_EQ(firstDue(), "05/03/2027") << "and not before the loan";
    EXPECT_EQ(correct(Loan(), key, {{"xCharge", 50}}), "");
    // 6 September lies before the loan as well, and typing it is refused as with any other loan.
    EXPECT_EQ(correct(Loan(), key, {{"FirstUnpaidLoanInstallmentDate", QDate(2026, 9, 6)}}), "Loan Date must be less than FULI Date");
}

// A short month may have cut the day of a due, which then comes some days before the half-yearly date of the policy.
TEST_P(PolicyLoans, HaveNoLateFeeForTheDaysThatAShortMonthHasCut)
{
    for (const QDate began : {QDate(2016, 8, 31), QDate(2016, 8, 29), QDate(2016, 3, 31)}) {
        const int policy = AddPolicy(began, began.addYears(11));
        const int key = Add(Loan(), {{policyKey, policy}, {"Date", QDate(2025, 1, 20)}, {"Amount", 40'000}});
        // Half a year after the first due, by the calendar. For 31 August the first due is 28
        // February, which gives 28 August and so three days less than the real due.
        const QDate second = db->Date("select min(DueDate) from LoanInterestDue where LoanInternalNo = :loan", {{"loan", key}}).addMonths(6);
        for (const int days : {1, 3, 20}) {
            // One day after 28 August the due of the 31st has not come yet; after three days it is
            // there, and after twenty it is past. None of these days is late enough for a fee.
            const Row row = Begin(payment, {{"Date", second.addDays(days)}, {policyKey, policy}, {"NoOfInstallment", 2}});
            EXPECT_EQ(row.Amount("LateFee"), 0) << qPrintable(second.toString(Qt::ISODate)) << " and " << days;
        }
    }
}

// From the 31st day after the third due on, also where the loan was given a day before its first one.
TEST_P(PolicyLoans, HaveALateFeeOnceInterestIsAYearLate)
{
    // The third due comes a year after the first one, so this is where the first instalment
    // becomes a year late. In the second and third cases the loan is given just before its first
    // due, which makes that instalment very small.
    for (const auto& [began, lent, third] : {std::tuple(QDate(2016, 5, 31), QDate(2024, 1, 20), QDate(2025, 5, 31)),
                                             {QDate(2016, 8, 30), QDate(2024, 8, 28), QDate(2025, 8, 30)},
                                             {QDate(2016, 8, 31), QDate(2024, 8, 30), QDate(2025, 8, 31)},
                                             {QDate(2016, 3, 15), QDate(2024, 1, 20), QDate(2025, 3, 15)}}) {
        const int policy = AddPolicy(began, began.addYears(10));
        Add(Loan(), {{policyKey, policy}, {"Date", lent}, {"Amount", 40'000}});
        const auto lateFee = [&](int days) {
            return Begin(payment, {{"Date", third.addDays(days)}, {policyKey, policy}, {"NoOfInstallment", 3}}).Amount("LateFee");
        };
        EXPECT_EQ(lateFee(30), 0) << qPrintable(began.toString(Qt::ISODate));
        // The limit of 50 asks for a real fee and not a rounding difference.
        EXPECT_GT(lateFee(32), 50) << qPrintable(began.toString(Qt::ISODate));
    }
}

// The month of the Comm. Date had been misread when the loan was entered. Perhaps a part of it is repaid soon after.
TEST_P(PolicyLoans, AreAsIfTheCommencementHadBeenRightAtOnce)
{
    // ToDate is left out on purpose: the correction changes the commencement alone, while enter
    // also derives the end of the policy from the slipped day.
    const QString terms = "select FirstUnpaidLoanInstallmentDate, FirstInstallment, RemainingInstallment from ",
                  dues = "select DueDate, d.Amount from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo where ";
    const auto begins = [&](int key, QDate day) {
        EntityModule module(*db, Policy());
        module.FormShowRecord(key);
        Fill(module, {{"Date", day}});
        EXPECT_EQ(Save(module), "");
    };
    // The slips move the half-yearly days by one, two or several months, to another day of the
    // month, to another year with the same days, and to a month end.
    const QDate right(2016, 3, 15), slips[] = {{2016, 5, 15}, {2016, 4, 15}, {2016, 2, 15}, {2015, 11, 3}, {2017, 3, 15}, {2016, 8, 31}};
    const QDate days[] = {{2026, 6, 20}, {2026, 8, 20}, {2026, 10, 1}};
    for (const QDate lent : days)
        for (const bool isRepaid : {false, true}) {
            const auto enter = [&](QDate begun) {
                // The end of the policy keeps day and month of the commencement that was typed, so
                // the slipped policy is consistent in itself.
                const int key = AddPolicy(begun, {2027, begun.month(), begun.day()});
                Add(Loan(), {{policyKey, key}, {"Date", lent}, {"Amount", 40'000}});
                // The repayment comes five days after the loan and leaves 30,000, whose dues have
                // to follow the correction too.
                if (isRepaid) Add(InterestPayment(), {{"Date", lent.addDays(5)}, {policyKey, key}, {"Principal", 10'000}});
                return key;
            };
            // Loans, deposits and the first four dues. The number of dues after that may differ,
            // as it depends on the end of the policy.
            const auto stands = [&](int key) {
                const QString its = "PolicyPropInternalNo = " + QString::number(key);
                return Stored(terms + "Loan where " + its + " order by LoanInternalNo") + Stored(terms + "InterestPayment where " + its) +
                       Stored(dues + "l." + its + " order by DueDate").mid(0, 4);
            };
            const QStringList atOnce = stands(enter(right));
            for (const QDate slip : slips) {
                const int key = enter(slip);
                const QStringList wrong = stands(key);
                begins(key, right);
                // A loan of 20 June 2026 first gets 15 November under the slip of 15 May. After
                // the correction it has to begin on 15 September, with instalments and dues to
                // match.
                EXPECT_EQ(stands(key), atOnce) << qPrintable(slip.toString(Qt::ISODate) + ", lent " + lent.toString(Qt::ISODate));
                begins(key, slip);
                // The way back shows that the correction has not frozen any reckoned value as if
                // it had been typed.
                EXPECT_EQ(stands(key), wrong) << "and back to " << qPrintable(slip.toString(Qt::ISODate));
            }
        }
}

TEST_P(PolicyLoans, KeepTheSumsOfTheInsurersPapersWhenTheCommencementIsPutRight)
{
    Add(Loan(), {{policyKey, policy}, {"Date", QDate(2026, 8, 20)}, {"Amount", 40'000}, {"FirstInstallment", 900}, {"RemainingInstallment", 1'950}});
    loan.FormRefresh();
    EntityModule module(*db, Policy());
    module.FormShowRecord(policy);
    Fill(module, {{"Date", QDate(2016, 5, 15)}});
    EXPECT_EQ(Save(module), "");
    // With 15 May as commencement the first due after 20 August is 15 November. The date was
    // proposed and follows; 900 and 1,950 were typed and stay.
    EXPECT_EQ(Stored("select FirstUnpaidLoanInstallmentDate, FirstInstallment, RemainingInstallment from Loan"), QStringList("15/11/2026 900 1950"));
}
