#pragma once
#include "import/WorkBook.h"
#include "import/analysis/Keywords.h"

namespace importing {

inline constexpr int nameLength = 50;    // of a stored family or member

// Files list policies, not people. This puts the policies of one person under one member and the members of one address into one family, and
// recognises those that the database has already.
class Matcher {
public:
    // A development officer's file lists the clients of many agents, so an address makes no family.
    Matcher(WorkBook& book, bool developmentOfficer);

    void AddImportedPolicy(TPolicyRecord record);
    // Another program brings its families and members, which its policies then name by their codes.
    void ImportOtherFamily(const SourceRows& source, const QStringList& row);
    void ImportOtherMember(const SourceRows& source, const QStringList& row);
    // Finds proposers and second lives, who may have come later than their policies.
    void Finish();

private:
    struct StoredMember {
        WorkMember member;
        int family;    // Its key; a prospect has none.
    };

    void CleanRecord(TPolicyRecord& record);
    int FindOrAddFamily(const TPolicyRecord& record);
    int FindFamilyByAddress(const TPolicyRecord& record, const QString& key) const;
    int FamilyNamed(const QString& name);
    int TakeStoredFamily(int key);
    int AddFamily(WorkFamily family);
    void NameFamilyAfterEldest(int member);

    int FindOrAddMember(const TPolicyRecord& record);
    int MemberNamed(const QString& name, QDate birthDate, const std::function<int()>& familyOfProspect);
    int AddMember(WorkMember member);
    int FindOrAddAgency(const TPolicyRecord& record);
    QString AddressKey(const Address& address) const;

    WorkBook& book;
    const bool developmentOfficer;
    const Keywords keywords = Keywords::Load();
    int blankNames = 0;

    // All texts in these keys are in capitals. Members are kept under their names without a final "(2)".
    QHash<int, WorkFamily> storedFamilies;
    QHash<QString, int> storedFamilyByName;
    QHash<QString, std::vector<StoredMember>> storedMembers;
    QSet<QString> memberNames;
    QHash<int, int> familyByKey;
    QHash<QString, int> familyByName, familyByLines, familyByCode, memberByCode, agencyByCode;
    QHash<QString, std::vector<int>> familiesBySound, membersByName;
    QHash<int, std::vector<int>> membersOfFamily;
};

}
