#pragma once
#include "import/WorkBook.h"
#include "import/analysis/Keywords.h"
#include <deque>

namespace importing {

inline constexpr int nameLength = 50;    // of a stored family or member

Address Tidy(Address address);
bool MayBeOneTown(const Address& a, const Address& b);
bool MayBeOneHouseInTown(const Address& a, const Address& b);
bool HasHouseNumber(const Address& address);

// What is compared of an address. Thousands may share a village, and each is held against all others, so this is worked out only once.
struct Town {
    explicit Town(const Address& address);
    QString pin{}, name{};
};
struct House {
    struct Sign {
        QString text{}, cutOff{};    // cutOff: the line that ends with it, whose last word may be longer
    };
    explicit House(const Address& address);
    Address address;
    std::vector<Sign> signs{};
};

// Files list policies, not people. This puts the policies of one person under one member and the members of one address into one family, and
// recognises those that the database has already.
class Matcher {
public:
    // A development officer's file lists the clients of many agents, so an address makes no family.
    Matcher(WorkBook& book, bool developmentOfficer);

    // Some files begin names with the surname. Those are fewer than first names. A small file follows the book, which earlier files have filled.
    void LearnOrderOf(QStringList names);
    // Once all stored policies are known. Where the source has nobody of a stored family at its address, either of them is behind: the family is
    // known at the addresses of the source, too. A house belongs to the family in which all its people live by now, such as where the user
    // has joined two households.
    void FollowMoves();
    void AddImportedPolicy(TPolicyRecord record);
    // Another program brings its families and members, which its policies then name by their codes.
    void ImportOtherFamilies(const SourceRows& source);
    void ImportOtherMember(const SourceRows& source, const QStringList& row);
    // The holder of a stored policy may have moved since, and his next child's policy follows him. Another program's member is the holder of his
    // stored policy, whatever his name and family have become there.
    void Recognise(const TPolicyRecord& record, const StoredPolicy& stored);
    // A number that was typed wrong may be that of somebody else's policy.
    bool IsAnother(TPolicyRecord record, const StoredPolicy& stored);
    // Finds proposers and second lives, who may have come later than their policies, also than those that are stored.
    void Finish();

private:
    struct StoredMember {
        WorkMember member;
        int family;                  // Its key; a prospect has none.
        QDate assumedBirthDate{};    // Where only an age is known.
    };

    struct StoredHolder {
        int key = 0;
        QString name{}, told{};    // told: the name that the source has for him
    };

    void CleanRecord(TPolicyRecord& record);
    // Where people live: the place of a family in the tree, or the key of a stored one with a minus, which comes into the tree once it is needed.
    using Home = int;
    static constexpr Home nowhere = std::numeric_limits<int>::min();
    const Address& AddressOf(Home home) const { return home < 0 ? storedFamilies.find(-home)->address : book.families[home].address; }
    // The same for a stored family that has come into the tree.
    Home PlaceOf(Home home) const { return home < 0 && home != nowhere ? familyByKey.value(-home, home) : home; }
    struct Place {
        Address address;
        QString key;    // AddressKey
        Town town{address};
        House house{address};
    };
    // A home and an address by which it is known.
    struct Known {
        Home home;
        Place place;
        bool onlyRelatives = false;    // The family may have left the house to strangers.
    };
    // Whose home is looked for.
    struct Newcomer {
        const TPolicyRecord& record;
        Place place;
        bool isInOneHouse;
        std::vector<std::pair<QString, QString>> surnames{};    // of the holder and his proposer, behind their names
    };
    struct Household {
        TPolicyRecord somebody;    // who lives there
        std::set<int> families;    // the keys of theirs
    };
    // How many names have a word there.
    struct Places {
        int first = 0, middle = 0, last = 0;
    };
    // A name with what is compared of it.
    struct Name {
        QString bare{}, first{}, last{}, sound{};
    };
    void KeepAddress(const Known& known);
    void FollowHouseholds();
    int FamilyIn(Home home);
    const Name& Parts(const QString& name) const;
    Place PlaceAt(const Address& address) const { return {address, AddressKey(address)}; }
    Newcomer NewcomerOf(const TPolicyRecord& record) const;
    bool IsKnownAt(Home home, const TPolicyRecord& record) const;
    bool MayLiveAt(const Known& known, const Newcomer& newcomer) const;
    Home FindHome(const TPolicyRecord& record) const;
    Home FindHomeByLines(const Newcomer& newcomer) const;
    Home FindHomeBySound(const Newcomer& newcomer) const;
    std::vector<Home> HomesNamed(const QString& name, bool isMember) const;
    static QString NameAt(const QString& name, const Address& address);
    int FindOrAddFamily(const TPolicyRecord& record);
    int Likeness(const Newcomer& newcomer, const Known& known) const;
    int AddFamily(WorkFamily family);
    void NameFamilyAfterEldest(int member);

    int FindOrAddMember(const TPolicyRecord& record);
    static QString PersonIn(const TPolicyRecord& record);
    int HolderOfStored(const TPolicyRecord& record);
    void LearnBirthDate(int member, const TPolicyRecord& record);
    enum Among { Everybody, Untaken };    // Untaken: stored members for whom nobody of the source was taken yet.
    // What a source says of somebody beside his name and address. A birth date that isn't known lies between two others.
    struct Person {
        QDate birthDate{}, from{}, to{};
        QString salutation{}, sex{}, parent{};    // parent: the proposer of a child, with whom it may have moved
    };
    static Person Born(QDate known, QDate assumed);
    bool MayBe(const Person& person, const WorkMember& member, QDate assumed) const;
    bool IsOfOtherSex(const Person& person, const WorkMember& member) const;
    Person HolderOf(const TPolicyRecord& record) const;
    int MemberNamed(const QString& name, const Person& person, const Address& address, const std::function<int()>& familyOfProspect,
                    Home near = nowhere, Among among = Everybody);
    int AddMember(WorkMember member);
    int AddStored(const StoredMember& stored, int family);
    QString GivenNameFirst(const QString& name) const;
    QString SurnameIn(const QStringList& words) const;
    bool IsNamedAfter(const QString& name, const QString& other) const;
    int SamePersonIn(Home home, const QString& name, const Person& person);
    int StoredNamesakeIn(int family, const QString& name, QDate born);
    int FindOrAddAgency(const TPolicyRecord& record);
    QString AddressKey(const Address& address) const;

    WorkBook& book;
    const bool developmentOfficer;
    const Keywords keywords = Keywords::Load();
    int blankNames = 0;
    bool surnameFirst = false, surnameLast = false;    // Neither, where many names are turned round.
    QHash<QString, Places> places;                     // of the words in names

    // All texts in these keys are in capitals. Members are kept under their names without a final "(2)".
    QHash<int, WorkFamily> storedFamilies;
    QMultiHash<QString, int> storedFamilyByName;
    QHash<QString, std::vector<StoredMember>> storedMembers;
    QMultiHash<int, QString> namesInStoredFamily;    // By its key.
    QSet<QString> memberNames;
    QHash<int, int> familyByKey;
    QSet<int> familiesLeft;    // Members whom another program has there live in another family by now.
    QHash<QString, int> familyByName, familyByCode, memberByCode, agencyByCode;
    std::deque<Known> knownHomes;
    QHash<QString, std::vector<const Known*>> homesByLines, homesBySound, homesByName, homesByTwoNames;
    mutable std::unordered_map<QString, Name> names;      // as they are written
    QHash<QString, Home> homeOfHolder;                    // of stored policies, by the names and addresses that the source has for them
    std::map<int, std::vector<Address>> toldAddresses;    // The same addresses by the keys of the families.
    std::map<QString, Household> toldHouses;              // The same by their lines.
    QHash<Home, Home> joinedWith;                         // From a stored family without people to the one in which they live now.
    QHash<QString, StoredHolder> storedHolders;           // The same by PersonIn.
    QSet<std::pair<int, QString>> toldSurnames;           // The last names that it has for them, by the keys of their families.
    QSet<std::pair<int, QDate>> toldBirthDates;           // Those that the source has for the holders of stored policies, by their keys.
    QHash<QString, std::vector<int>> membersByName;
    QHash<int, std::vector<int>> membersOfFamily;
    QHash<int, std::pair<QDate, QDate>> bornBetween;    // Members of whom the source has ages only.
};

}
