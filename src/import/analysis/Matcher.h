#pragma once
#include "import/WorkBook.h"
#include "import/analysis/Names.h"
#include "import/analysis/Places.h"

namespace importing {

inline constexpr int nameLength = 50;    // of a stored family or member

// Files list policies, not people. This puts the policies of one person under one member and the people of one household into one family, and
// recognises those that the database has already.
//
// All evidence is added up: Weigh tells how much speaks for two being one person, WeighHome for somebody living with a family. Their weights stand at
// the beginning of Matcher.cpp. How names are compared is told in Names, and how addresses are in Places.
class Matcher {
public:
    // `names`: all of the source. A development officer's file lists the clients of many agents, so an address makes no family.
    Matcher(WorkBook& book, const Keywords& keywords, const std::vector<Names::Bearer>& names, bool developmentOfficer);

    // ANIL AND MEENA SHAH are ANIL SHAH and MEENA SHAH.
    void ShareSurname(TPolicyRecord& couple) const;
    void AddImportedPolicy(TPolicyRecord record);
    // Another program brings its families and members, which its policies then name by their codes.
    void ImportOtherFamilies(const SourceRows& source);
    void ImportOtherMember(const SourceRows& source, const QStringList& row);
    // What the source has for the holder of a stored policy is one more name, birth date and address of his: the user may have put them right, or he
    // has moved. Another program's member is the holder of his stored policy, whatever his name and family have become there. All stored policies
    // come first.
    void Recognise(const TPolicyRecord& record, const StoredPolicy& stored);
    // A number that was typed wrong may be that of somebody else's policy.
    bool IsAnother(const TPolicyRecord& record, const StoredPolicy& stored) const;
    // Finds proposers and second lives, who may have come later than their policies, also than those that are stored. Comes last, since families whom
    // everybody has left lose their rows.
    void Finish();

private:
    // Somebody of the book or the source. He gets his row in the tree when a line leads to him; the same goes for homes.
    struct Person {
        WorkMember member{};    // as the book has him
        int row = none;
        int home = none;                          // A prospect has none.
        std::vector<const Name*> names{};         // also those that the source has for him
        std::vector<const Name*> shortNames{};    // likewise; only who is written just so is he
        std::vector<QDate> births{};              // likewise
        QDate about{};                            // The first of them. Where only an age is known, an assumed one.
        QDate childOn{};                          // Somebody proposed him then.
        QString sex{};
    };
    struct Home {
        WorkFamily family{};
        int row = none;
        std::vector<int> people{}, places{};    // The first place is that of the book.
        QStringList surnames{};
        bool isThere = false;    // The source, too, has somebody of it at the address of the book.
    };
    // An address at which a family is known.
    struct Known {
        int home;
        bool isTold;    // Only the source has it, in a stored policy.
    };
    // Whom a line names.
    struct Newcomer {
        const Name& name;
        int place;
        QDate born{}, from{}, to{};    // An unknown birth date lies between two others, as far as there are any.
        QString sex{};
        bool isChild = false;
        bool isProposer = false;
        bool isNominee = false;      // Only a neighbour of this very name is he: each line has one, too many to be held against a whole village.
        bool knowsFamily = false;    // Then a namesake in town is somebody else.
        bool isNew = false;          // Nobody in the tree is he.
        int other = none;            // He isn't this person, whom the line names beside him.
    };

    int FindOrAddMember(const TPolicyRecord& record);
    bool MayBeHe(const QString& name, const QString& other) const;
    int FindOrAddAgency(const TPolicyRecord& record);
    // The steps of Finish.
    int FindSecond(const TPolicyRecord& record, int holder, int home);
    void FindProposers();
    void FindMissingProposers();
    void JoinNominees();
    void RemoveEmptiedFamilies();

    QString SexOf(const Name& name, const QString& salutation) const;    // Empty if neither tells it.
    Newcomer Born(const QString& name, const Address& address, QDate born, QDate about);
    Newcomer HolderOf(const TPolicyRecord& record);
    Newcomer ProposerOf(const TPolicyRecord& record);
    int WeighBirth(const Newcomer& one, const Person& other) const;
    int WeighAddress(const Newcomer& one, const Person& other, int home) const;
    int Weigh(const Newcomer& one, const Person& other, int home) const;
    int Find(const Newcomer& one, int home) const;    // home: to which the line leads, if it does

    int WeighHome(const Known& known, bool isOneHouse, const QStringList& surnames) const;
    int FindHome(const TPolicyRecord& record);
    int FindHomeNamed(const QString& name, const Address& address, bool ofChild);
    int FindOrAddHome(const TPolicyRecord& record, int home);

    int AddPerson(const WorkMember& member, int home, QDate about = {});
    void AddName(int person, const QString& name);
    void AddBirthDate(int person, QDate born);
    int AddHome(const WorkFamily& family);
    int PlaceOf(const Address& address);
    void AddAddress(int home, const Address& address, bool isTold = false);

    int FamilyRowOf(int home);
    int RowOf(int person);
    int AddFamily(WorkFamily family);
    int AddMember(WorkMember member, int home);
    void MoveTo(int person, int home);
    void JoinHomes(const TPolicyRecord& record, int one, int other);
    void NameFamilyAfterEldest(int person);
    void LearnBirthDate(int person, const TPolicyRecord& record);

    WorkBook& book;
    const bool developmentOfficer;
    const Keywords& keywords;
    const Names names;
    Places places{keywords};
    int blankNames = 0;

    // People, homes and places are numbers, by which these lists name each other.
    std::vector<Person> people;
    std::vector<Home> homes;
    std::vector<std::vector<Known>> homesAt;          // by places
    QHash<QString, std::vector<int>> peopleByName;    // Name::anyOrder
    QHash<QDate, std::vector<int>> peopleByBirth;
    QHash<int, int> personByKey, homeByKey;    // of the database
    std::vector<int> personByRow;              // of the tree
    // All texts in these keys are in capitals.
    QMultiHash<QString, int> homesByName;
    QSet<QString> memberNames;
    QHash<QString, int> homeByCode, memberByCode, agencyByCode;    // memberByCode: rows
    QSet<int> homesLeft;                                           // Somebody who was there lives in another family by now.
    QHash<int, std::pair<QDate, QDate>> bornBetween;               // Members of whom the source has ages only, by rows.
};

}
