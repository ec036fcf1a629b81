/*
 * Puts together the actions that go with a row, chosen by the name of its list. An action carries
 * a function that gets the row and takes its key from there, so the columns named here have to be
 * among those the list reads or fills in. Actions that are the same everywhere are shared
 * constants; those that need the list's name or its date column are made on each call. An empty
 * action divides the groups.
 */
#include "core/MemberAddresses.h"
#include "home/HomeList.h"
#include "platform/system/Tr.h"
#include "transactions/deposits/OtherPremiumDeposit.h"
#include "transactions/deposits/PremiumDeposit.h"
#include "transactions/loans/Loans.h"

// What can be done with a row of the home page's lists.

namespace {
using Run = std::function<void(Row, Screens&, const QVariant&)>;

// The screen and the key column are captured by value, because the function outlives this call.
// Without a value in the key column it opens nothing.
Run Open(const QString& screen, const QString& key)
{
    return [=](Row row, Screens& screens, const QVariant&) {
        if (row.Has(key)) screens.Open(screen, row.Value(key));
    };
}

// Another insurer's premium has a deposit of its own.
void DepositPremium(Row row, Screens& screens, const QVariant&)
{
    // Premiums() puts OtherPolicyInternalNo into this same column for another insurer, so the
    // insurer has to be known before the number is used.
    if (IsOfOtherInsurer(row)) return DepositOtherPremiums(screens, row.Int("PolicyPropInternalNo"));
    DepositPremiums(screens, row.Int("PolicyPropInternalNo"));
}

const HomeAction family{.caption = "Family At a Glance", .icon = "family", .run = Open("FamilyGlance", "FamilyInternalNo"), .onEnter = true},
    premiumDeposit{"Premium Deposit", "deposit", DepositPremium},
    loanDeposit{"Loan Deposit", "deposit",
                [](Row row, Screens&screens, const QVariant&) { DepositLoanInterest(screens, row.Int("PolicyPropInternalNo")); }},
    calculator{"Insurance Calculator", "calc",
               [](Row row, Screens&screens, const QVariant&choice) {
                   // Stands before Open, since the number in such a row is no key of
                   // PolicyProposal.
                   Refuse(IsOfOtherInsurer(row), "The calculator covers LIC policies only");
                   Open("InsuranceCalculator", "PolicyPropInternalNo")(row, screens, choice);
               }},
    line{};

// To dial a number that the user types.
Codes::value_type OtherNumber() { return {Tr("Others     "), {}}; }

// Asks the database for the numbers of one member, as the row itself needn't carry them all.
Codes PhonesOfMember(Row row)
{
    RecordSet found(
        row.In().Base(),
        "select Home.Phone1 as R1, Home.Phone2 as R2, Office.Phone1 as O1, Office.Phone2 as O2, Permanent.Phone1 as P1, Permanent.Phone2 as P2, " +
            MobileOfMember() + " as Cellular from Member m" + JoinAddresses() + "where m.MemberInternalNo = :member");
    found.Open({{"member", row.Value("MemberInternalNo")}});
    Codes phones;
    // An empty pair has a null caption and adds an empty entry, whether or not the group before it
    // had a number. A member with nothing but a mobile gets three empty entries, then the mobile,
    // then the entry for another number.
    for (const auto& [caption, column] : std::initializer_list<std::pair<const char*, const char*>>{{"Residence 1 (", "R1"},
                                                                                                    {"Residence 2 (", "R2"},
                                                                                                    {},
                                                                                                    {"Office 1    (", "O1"},
                                                                                                    {"Office 2    (", "O2"},
                                                                                                    {},
                                                                                                    {"Permanent 1 (", "P1"},
                                                                                                    {"Permanent 2 (", "P2"},
                                                                                                    {},
                                                                                                    {"Cellular    (", "Cellular"}}) {
        if (!caption)
            phones.push_back({});
        else if (found.Count() && found.At(0).Has(column))
            phones.push_back({Tr(caption + found.At(0).Text(column) + ")"), found.At(0).Value(column)});
    }
    phones.push_back(OtherNumber());
    return phones;
}

// Needs no query: the numbers are already in the row. For claims, MobileNo is there because
// CompleteClaim fills it.
std::function<Codes(Row)> PhonesIn(const QStringList& columns)
{
    return [=](Row row) {
        Codes phones;
        for (const QString& column : columns)
            if (row.Has(column)) phones.push_back({row.Text(column), row.Value(column)});
        phones.push_back(OtherNumber());
        return phones;
    };
}
}

// The column is looked for first, since some lists don't select it; their rows count as LIC.
bool IsOfOtherInsurer(Row row) { return row.In().ColumnIndex("CompanyShortName") >= 0 && row.Text("CompanyShortName") != "LIC"; }

std::vector<HomeAction> HomeActions(const QString& list)
{
    const HomeAction dialMember = DialAction(PhonesOfMember), sms = SmsAction(list), reminder = ReminderAction();
    // Claims() selects no DueDate; the date of the first unpaid premium is in its FUP.
    const QString date = list == "Claim" ? "FUP" : "DueDate";
    const HomeAction mail = MailAction(date), fax = FaxReminderAction(date);
    if (list == "Due") return {dialMember, mail, fax, sms, line, reminder, line, family, premiumDeposit, calculator};
    if (list == "Loan") return {dialMember, mail, sms, line, reminder, line, family, loanDeposit, calculator};    // No letter is about interest.
    if (list == "Wishing") return {dialMember, FaxLetterAction(), sms, line, reminder, line, family};
    // An appointment may be with somebody who is no member, so the numbers come from the
    // appointment and no family is offered.
    if (list == "Appointment") return {DialAction(PhonesIn({"Phone1", "Phone2"})), line, reminder};
    if (list == "Claim")
        return {DialAction(PhonesIn({"Phone1", "Phone2", "MobileNo"})), mail, fax, sms, line, reminder, line, family, premiumDeposit, calculator};
    return {};
}

std::vector<HomeAction> CompanionActions(const QString& list) { return {SmsAction(list), ReminderAction(), line, family}; }
