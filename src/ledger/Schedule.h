#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <functional>
#include <optional>
#include <vector>

// How the premiums of a policy fall due and what pays them: rules without a database.
namespace ledger {

// What a premium is reckoned from. A conversion may change any of it.
struct Terms {
    int plan = 0, term = 0, payingYears = 0;
    QString mode;
    Money sumAssured, accidentAmount, premium, premium2;
    QDate premium2From;
    bool ecs = false;    // The bank pays, also where the mode doesn't say so.
    // Where a single premium has taken the place of the rest: when, and what was paid until then.
    struct Before {
        QDate until;
        QString mode;
        Money premium;
        bool operator==(const Before&) const = default;
    } before{};

    // A due whose day February has cut from the 31st to the 28th counts as that of the 31st.
    bool HasSecondPremium(QDate on) const { return premium2 != 0 && premium2From.isValid() && on.addDays(3) >= premium2From; }
    Money& PremiumOn(QDate on) { return HasSecondPremium(on) ? premium2 : premium; }
    Money PremiumOn(QDate on) const { return HasSecondPremium(on) ? premium2 : premium; }
    bool operator==(const Terms&) const = default;
};

// A premium deposit or a conversion: their keys grow in the order of entry, and so they take effect. Or the waiver of premiums by a rider, since the
// proposer whom it insures has died.
struct Entry {
    int key = 0;
    // deposit
    int detail = 0, instalments = 0;
    // conversion
    QDate from;
    std::optional<int> plan, term, payingYears;
    std::optional<QString> mode;
    std::optional<Money> sumAssured, accidentAmount, premium;
    Money premium2{};    // entered later, for the mode that the conversion brought
    // waiver: the date of the death claim, and the day on which the rider ends
    QDate waivedFrom{}, waivedUntil{};

    bool IsConversion() const { return from.isValid(); }
    bool IsWaiver() const { return waivedFrom.isValid(); }
};

struct Due {
    QDate date;
    Money amount, paid;                    // paid in whole or not at all
    int deposit = 0, depositDetail = 0;    // what paid it
    Money tax;                             // percent
    bool operator==(const Due&) const = default;

    // It counts as paid, and no deposit has paid it. Only a single premium, which falls due with the commencement, looks the same.
    bool IsWaived(QDate commencement) const { return !deposit && paid > 0 && date > commencement; }
};

struct Policy {
    QDate commencement, opening;    // opening: the first instalment that has a row; earlier ones count as paid
    Terms terms;                    // those it was opened with
    std::vector<Entry> entries;     // in order of key
};

// Terms hold from a day on, until others do.
struct Period {
    QDate from;
    Terms terms;
    QDate newPremium{};    // the day since which a conversion asks for this premium, if one does
    Money annuity{};       // one instalment of the pension, where it is known
};

struct Schedule {
    std::vector<Due> dues;
    std::vector<Period> periods;    // Those with which it began, and what conversions made of them.
    size_t inForce = 0;             // The period to which the first unpaid premium belongs.
    QDate firstUnpaid;              // The day the premiums end when all are paid; none for a single premium.
    std::vector<Terms> before;      // What held before each conversion.

    const Terms& Now() const { return periods[inForce].terms; }
};

using TaxRate = std::function<Money(const Terms& terms, QDate due)>;
Schedule MakeSchedule(const Policy& policy, const TaxRate& tax);

// In these modes the bank or the employer pays, and the policy has the mark ECS.
bool IsCollected(const QString& mode);
// By the month, the mode says who pays. For longer instalments the mark does.
bool SaysWhoPays(const QString& mode);
// Whether the mark of a policy in one mode also holds for premiums that conversions let fall due in another. A mode that says who pays has brought
// or taken it.
bool KeepsEcs(bool ecs, const QString& mode, const QString& other);

// Where the rows of a policy begin, by those it has, or by the first unpaid date that somebody entered.
QDate OpeningDate(const std::vector<Due>& stored, bool hasDeposits, QDate entered, QDate commencement, const QString& mode);

}
