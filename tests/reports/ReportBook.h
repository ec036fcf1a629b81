/*
 * Sets up a small book whose amounts can be worked out by hand, and gives tests short ways to add
 * to it and to print from it. Add returns the key of a policy, which Lend, Claim and Billed take;
 * Bill returns the key that Billed needs, so policy and bill come before their details. Dates are
 * written as text, day first. Print fills in the agency and the period, and Column turns the
 * result into one line of text to compare.
 */
#pragma once
#include "ledger/Book.h"
#include "plans/premium/Commission.h"
#include "reports/Settings.h"

// A book that the ledger keeps, with one family: Asha and Bela. Plan 14 earns 25 % with a bonus of 40 % of that in the first year, 7.5 % in
// the next two and 5 % later. Today is 10 June 2024.
class ReportBook : public LedgerTest {
protected:
    ReportBook()
    {
        Put(*db, "Address", {{"AddressInternalNo", 1}, {"Add1", "House 1"}, {"City", "Nashik"}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Shah"}, {"PrintName", "Shah Family"}, {"AddressInternalNo", 1}});
        Put(*db, "Member", {{"MemberInternalNo", 2}, {"Name", "Bela"}, {"PrintName", "Bela"}, {"BirthDate", D("1.1.1985")}});
        // Without a condition, so that member 1, who is there already, joins the family too.
        db->Run("update Member set FamilyInternalNo = 1");
        for (const int member : {1, 2})
            Put(*db, "Client", {{"MemberInternalNo", member}, {"CommunicateAt", "R"}, {"IsServiceTaxApplicable", member == 1}});
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}, {"AgencyCode", "0417"}});
        // The rates that the book came with would otherwise mix with those below.
        db->Run("delete from CommissionRate");
        // Five modes with three ranges of policy years give the keys 1 to 15. A first-year premium
        // of 1,000 earns 250 and a bonus of 100.
        int key = 0;
        for (const char* mode : {"Y", "H", "Q", "M", "P"})
            for (const auto& [from, to, percent] : {std::tuple(1, 1, 25.), {2, 3, 7.5}, {4, 99, 5.}})
                Put(*db, "CommissionRate",
                    {{"CommissionRateInternalNo", ++key},
                     {"PlanInternalNo", 14},
                     {"Mode", mode},
                     {"FromTerm", 1},
                     {"ToTerm", 99},
                     {"FromPolicyYear", from},
                     {"ToPolicyYear", to},
                     {"Percentage", percent},
                     {"BonusRate", from == 1 ? 0.4 : 0.}});
    }

    int Add(const char* number, const char* mode, const char* commencement, int payingYears, Money premium, const char* firstUnpaid,
            const Values& more = {})
    {
        return Policy(mode, D(commencement), payingYears, premium, D(firstUnpaid), Or(more, {{"PolicyNo", number}, {"AgencyInternalNo", 1}}));
    }
    int Lend(int policy, const char* date, int amount, const char* firstDue, int first, int each)
    {
        // ToDate is the same for every loan, so the other dates have to lie before 2030.
        return Enter("Loan", "PLN", D(date),
                     {{"PolicyPropInternalNo", policy},
                      {"Amount", amount},
                      {"FirstUnpaidLoanInstallmentDate", D(firstDue)},
                      {"FirstInstallment", first},
                      {"RemainingInstallment", each},
                      {"ToDate", D("1.1.2030")}});
    }
    void Claim(int policy, const char* type, const char* date)
    {
        // The amount is a mere 1; tests can rest on the type and the date, not on the sum.
        Enter("Maturity", "CLA", D(date), {{"PolicyPropInternalNo", policy}, {"MaturityType", type}, {"Amount", 1}});
    }

    int Bill(const char* month, int year, int number, const Values& more = {})
    {
        // Bill 1 is entered on the day that GetBillMonth gives, bill 3 two days later. Numbers
        // therefore start at 1.
        return Enter("Commission", "COM", plans::GetBillMonth(month, year).addDays(number - 1),
                     Or(more, {{"AgencyInternalNo", 1}, {"Month", month}, {"Year", year}, {"BillNo", number}}));
    }
    void Billed(int bill, int policy, const char* due, double received, double earned, double bonus = 0)
    {
        // With 10 received and 50 earned the line is 40 short.
        Put(*db, "CommissionDetail",
            {{"CommissionDetailInternalNo", db->GetNextId("CommissionDetail")},
             {"CommissionInternalNo", bill},
             {"PolicyPropInternalNo", policy},
             {"DueDate", D(due)},
             {"CommissionAmount", received},
             {"ActualCommission", earned},
             {"Bonus", bonus}});
    }

    // A report over all agencies, or over them and a period.
    static print::Report Print(const Entity& report, const Values& chosen = {})
    {
        // A report whose first page has no such field gets its values unchanged.
        const bool hasAgencies = std::ranges::count(report.pages[0].fields, "agencies", &Field::column);
        return Make(report, hasAgencies ? Or(chosen, {{"agencies", "1"}}) : chosen);
    }
    static print::Report Print(const Entity& report, const char* from, const char* to, const Values& chosen = {})
    {
        return Print(report, Or(chosen, {{"from", D(from)}, {"to", D(to)}}));
    }
    // Looks at the first block alone, which has to exist. A total follows the rows: one policy of
    // 50,000 gives "50,000 50,000".
    static QString Column(const print::Report& report, const QString& caption) { return Line(report.body.at(0), caption); }
};
