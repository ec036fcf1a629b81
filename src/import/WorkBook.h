#pragma once
#include "import/analysis/PolicyRecord.h"
#include "platform/data/Database.h"

// What an analysis has made of a source, for the user to correct before it is saved. Rows name each other by their places in these lists; the
// save takes the keys and numbers.
namespace importing {

inline constexpr int none = -1;

// A row of the tree. Only those that are ticked are saved.
struct WorkRow {
    int stored = 0;    // The key of a record that the database has already.
    bool Checked = true;
    bool dropped = false;    // Its agency is not selected.
    bool IsSaved() const { return Checked && !dropped; }
};

struct WorkFamily : WorkRow {
    QString Name{}, Salutation{}, ContactPerson{};
    Address address{};
    QString Phone1{}, Phone2{}, Fax{}, Cellular{}, Pager{}, Email{};
    bool hasNewAddress = false;    // A stored one gets the rest of its address.
    bool hasNewNumbers = false;    // It gets telephone numbers that it lacks.
    QString shown{};               // The name of a stored one where it is chosen: of two with one name it tells where they live.
    const QString& Shown() const { return shown.isEmpty() ? Name : shown; }
};

struct WorkMember : WorkRow {
    int family = none;
    QString Name{}, Salutation{}, PrintName{}, Sex{};
    QDate BirthDate{};
    QDate AssumedBirthDate{};    // Where only ages are known.
    Address address{};           // As the source has it. A family that is made for him gets it.
    Money AnnualIncome{};
    Values details{};        // Columns of Client that another program has brought, and that a stored one lacks.
    int familyBefore = 0;    // The key of the family in which a stored member was found.
};

struct WorkPolicy : WorkRow {
    TPolicyRecord record{};
    int holder = none, proposer = none, jointHolder = none;
    int agency = none;
};

struct WorkAgency {
    int stored = 0;
    QString AgencyCode{}, AgencyName{}, DoCode{};
    QDate LicenceDate{};
    bool Selected = true;
};

inline const QString fromFile = "F";    // The ConversionType of a conversion of which a file has told.

// A policy of the database, as far as an import compares it.
struct StoredPolicy {
    int key = 0, plan = 0, term = 0, payingTerm = 0;
    QString mode{}, nominee{};
    Money sumAssured{}, accidentAmount{}, premium{}, premium2{};
    QDate premium2From{};
    Money option{};         // Which benefit of its plan was chosen, where that has several.
    Money nextPremium{};    // that of the two which falls due next
    QDate commencement{};
    QDate firstUnpaid{};        // The end of premiums when all are paid. None: a claim has closed it, or its premiums are waived.
    bool owes = false;          // A premium is still to be paid.
    bool hasHistory = false;    // It has a deposit or a conversion.
    bool hasEnded = false;      // A claim has closed it.
    QDate lastDeposited{};      // The newest due that a deposit has paid.
    QDate toldOn{};             // The day of the newest file that has changed it.
    QDate lastReturned{};       // The newest return of a cheque that the user has entered, not such a file.
    bool hasReturn = false;     // The late fee still counts from premiums of a cheque that came back.
    int family = 0, holder = 0, proposer = 0, jointHolder = 0;
    QString holderName{};
    QDate holderBirth{};
    struct Period {
        QDate from{}, until{};    // until: where the next one begins
        Money premium{}, sumAssured{};
        bool operator==(const Period&) const = default;
    };
    std::vector<Period> periods{};    // The terms of a converted policy, also those to come.
    bool operator==(const StoredPolicy&) const = default;
};
QHash<QString, StoredPolicy> ReadStoredPolicies();    // By their numbers.

// A stored policy of which the source says something else.
struct PolicyChange {
    StoredPolicy stored;
    TPolicyRecord record;
    bool Convert = true;                        // The user confirms the new terms.
    bool GoBack = true;                         // The user confirms the file's earlier date.
    bool PayAgain = true;                       // The user confirms that premiums are paid although the file may be older.
    bool mayBeOlder = false;                    // A cheque has come back, or a newer file has told of the policy.
    bool TakeNominee = false;                   // The user wants the file's nominee in place of the one that the policy has.
    int proposer = none, jointHolder = none;    // Members of the work book whom the stored policy lacks.
    bool rulesOutConversion = false;            // One that lies ahead in the book. Then the terms of the file count as new.

    // Only a new premium makes a conversion, or one that would come back.
    bool HasNewTerms() const;
    bool IsToldAhead() const;    // by a conversion that lies ahead
    bool HasFormerPremium() const { return record.premium == stored.premium || (stored.premium2 != 0 && record.premium == stored.premium2); }
    QString NewMode() const;
    bool Converts() const { return Convert && HasNewTerms(); }
    // The first due of the new terms. Another mode may begin later than the first unpaid premium, so that the dues fall on the file's days. Those
    // before it may stay unpaid. Where the date moves back, they hold from the file's first unpaid premium.
    QDate ConvertsFrom() const;
    // How many instalments the first unpaid premium moves forward, those of the mode before and those after it; negative: back.
    int InstalmentsPaidBefore() const;
    int InstalmentsPaidAfter() const;
    int InstalmentsPaid() const { return InstalmentsPaidBefore() + InstalmentsPaidAfter(); }
    // By whole instalments. The deposits that have paid them bounce.
    bool HasEarlierDate() const;
    bool MovesBack() const { return GoBack && HasEarlierDate(); }
    // The file has premiums as paid that are open: the client has paid them (again), or it is older.
    bool MayBePaidAgain() const;
    // The source names the first unpaid premium, and knows of the cheque that came back.
    bool SettlesReturn() const;
    // By the file, but on the day of the month on which the stored policy began.
    QDate NewFirstUnpaid() const;
    bool HasNewNominee() const;
    bool ReplacesNominee() const { return HasNewNominee() && !stored.nominee.isEmpty(); }
    bool ChangesNominee() const { return HasNewNominee() && (TakeNominee || !ReplacesNominee()); }
    bool Ends() const { return !record.closingClaim.isEmpty() && !stored.hasEnded; }
    bool HasNewMember() const { return proposer != none || jointHolder != none; }
    bool ChangesAnything() const { return Updates() || HasNewTerms() || HasEarlierDate() || MayBePaidAgain() || HasNewNominee(); }
    // With what the user has ticked.
    bool Updates() const
    {
        return Converts() || InstalmentsPaid() > 0 || MovesBack() || ChangesNominee() || HasNewMember() || Ends() || SettlesReturn();
    }

private:
    QDate PaidUntil() const { return mayBeOlder && !PayAgain ? QDate() : record.FUP; }
};

struct WorkBook {
    std::vector<WorkFamily> families;
    std::vector<WorkMember> members;
    std::vector<WorkPolicy> policies;
    std::vector<WorkAgency> agencies;
    std::vector<PolicyChange> changes;
    QStringList errors;
    std::vector<WorkFamily> otherFamilies;    // Stored ones that the source doesn't lead to. The user may move members there.
    int unchanged = 0;                        // Stored policies of which the source says nothing new.
    std::set<int> unpaid{};                   // Stored policies that owed a premium on the day of the source, where that day is sure.
    QDate toldOn{};                           // That day.
    bool fromPortal = false;
    bool listsPeople = false;    // The source knows people without a policy, too.

    bool HasNewAgencies() const;
    bool HasDecisions() const;    // Changes of stored policies that the user may decline.
    // The tree marks these two.
    bool AddressDiffers(const WorkMember& member) const;
    bool IsDoubtful(const WorkPolicy& policy) const;

    // ---- The user's corrections. Each throws a DatabaseError if it can't be made.
    // Leaves out the policies of the new agencies that are not selected, and whom only these have brought. Where the source lists people, a family
    // that has another policy stays whole.
    void DropUnselectedAgencies();
    // A tick goes to all below the row, and to those above it if it is set. A family has one only while a member of it is saved.
    enum Level { Family, Member, Policy };
    void SetChecked(Level level, int row, bool checked);
    int CreateFamilyForMember(int member);
    int TakeOtherFamily(int other);    // into the tree
    void MoveMember(int member, int family);
    void ChangeSalutation(int member, const QString& salutation);    // and what is printed with it
    void ChangeHolder(int policy, int member);
    void ChangeProposer(int policy, int member);

private:
    void UntickIfEmpty(int family);
};

QString PrintNameOf(const QString& salutation, const QString& name);

}
