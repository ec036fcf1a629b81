#pragma once
#include <QHash>
#include <QStringList>
#include <unordered_map>

// One name is written in many ways. What is known of that stands here: spellings and shared words as data, and one rule that compares two names.
namespace importing {

// As it is written, but in capitals and without what may stand there or not: salutations, the "(1)" that tells namesakes apart, the BHAI or BEN of
// Gujarat, and the dots behind initials. Another program's "[7]" stays, by which he is found again.
QString BareName(const QString& name);

// A name as it is compared.
struct Name {
    struct Word {
        QString text{};           // in one spelling: GITA for GEETA
        QChar initial{};          // as it is written
        bool isShared = false;    // Many who are no family have it, such as DEVI and KUMAR.
        bool IsInitial() const { return text.size() == 1; }
        bool operator==(const Word& other) const { return text == other.text; }
    };
    std::vector<Word> words{};
    size_t given = 0;            // the place of the word that is his own
    bool isGivenSure = false;    // It is no surname that stands first.
    QString surname{};           // Where nobody has one, the name of the father or husband. Empty if the given name is the only one.
    QString sex{};               // M or F, empty where the name doesn't tell it.
    QString anyOrder{};          // The words, the same in whatever order they stand.
};

// How a name differs from another that may be the same person's. Each way speaks less for it than the one before.
enum class NameLikeness {
    Same,            // GEETA RAO and GITA RAO
    TurnedRound,     // ANIL VIJAY RAO and RAO ANIL VIJAY
    HasInitials,     // ANIL VIJAY RAO and ANIL V RAO
    LacksWords,      // ANIL VIJAY RAO and ANIL RAO; MANJU KUMARI, who is MANJU DEVI once she is married
    OnlyInitials,    // ANIL VIJAY RAO and A V RAO
    OnlyGiven,       // SURESH GOWDA and SURESH NAGARAJ, with the name of his father; MEENA JOSHI, who is MEENA RAO once she is married
    Slip,            // ANIL RAO and ANUL RAO; V RAMANA and VENKATA RAMANA, if both words are given names
    Other            // ANIL RAO and VIJAY RAO; SUNITA RAMESH PATIL and RAMESH PATIL, her husband
};
NameLikeness Compare(const Name& one, const Name& other);

// Reads names. Which word is the surname, and who is a woman, it learns from all of them together.
class Names {
public:
    struct Bearer {
        QString name, sex{};    // as a salutation tells it, or the book
        bool isWhole = true;    // Else it tells no surname: files cut off the end of a nominee's.
    };
    explicit Names(const std::vector<Bearer>& all);
    const Name& Read(const QString& name) const;
    // By her name, or by those of others: SMT GITA RAO tells it of GITA PATIL.
    bool IsOfWoman(const QString& name) const;

private:
    QString SurnameIn(const QStringList& words) const;

    // How many names have a word there.
    struct Ends {
        int first = 0, last = 0, given = 0;    // given: in the middle or alone, where no surname stands
    };
    QHash<QString, Ends> ends;
    // How many have a word in their names, of those whose sex is known.
    struct Sexes {
        int men = 0, women = 0, called = 0;    // called: women whose own name it is
    };
    QHash<QString, Sexes> sexes;
    bool surnameFirst = false, surnameLast = false;    // Neither, where many names are turned round.
    mutable std::unordered_map<QString, Name> known;
};

}
