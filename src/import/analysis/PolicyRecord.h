#pragma once
#include "import/sources/Layout.h"
#include "platform/data/Money.h"
#include <QDate>
#include <QHash>

namespace importing {

struct Address {
    QString Add1{}, Add2{}, Add3{}, City{}, District{}, State{}, Zip{};
    QString Lines() const { return (Add1 + Add2 + Add3).toUpper(); }
};

struct ImportPlan {
    int PlanInternalNo = 0;
    QString PlanNo{};
    bool JointLife = false, forWomenOnly = false, NearBirthday = false;
    bool needsSum = true;    // Annuities and health covers may come without a sum assured.
    bool forChildren = false;
};

// One row of a source, as its layout reads it.
struct TPolicyRecord {
    QString agencyCode{}, doCode{}, policyNo{};
    QString holder{}, surname{}, initial{}, holderSalutation{}, sex{}, proposer{}, proposerSalutation{}, nominee{};
    Address address{};
    bool hasUnusedName = false;      // The field of the holder's name had a second one, which nothing marks as the proposer's.
    bool sharesFirstLine = false;    // Somebody else of the source has the first line of the address, too: it isn't the name of a child.
    ImportPlan plan{};
    int term = 0, payingTerm = 0;
    int termRead = 0, payingTermRead = 0;    // as the source has them
    std::optional<int> age{};                // at the commencement
    QDate DOC{}, FUP{}, DOB{};
    QString mode{};
    Money sumAssured{}, premium{};
    bool accidentBenefit = true;
    QString closingClaim{};                // How the policy has ended, as a MaturityType: by a death or a surrender.
    QDate lived{};                         // How long the holder has, as far as the book and the source tell.
    bool isTransferred = false;            // Another office goes on with the policy, and its new lines stand in another file.
    QDate toldOn{};                        // The day of the source. None: it is unknown.
    QString familyCode{}, personCode{};    // Another program's.
    bool MayBeMinor() const;               // at the commencement, also where no age is known
    bool IsKnownMinor() const { return age && MayBeMinor(); }
};

// Reads ddmmyyyy, with or without slashes. Day 0 is the first, and year 0 the default year. Throws a DatabaseError.
QDate ParseImportDate(QString text, int defaultYear = 0);

// A PIN code of zeros is none.
QString KnownPin(const QString& text);

// Its terms follow. Refuses a mode in which no premium falls due on the first unpaid one.
void ChangeMode(TPolicyRecord& record, const QString& mode);

struct StoredPolicy;

// Turns the rows of a source into records.
class RecordReader {
public:
    RecordReader(const Layout& layout, const SourceRows& source, bool modeInCharacters, const QHash<QString, StoredPolicy>& stored);
    // Throws a DatabaseError that names the policy, the field and the first thing that is wrong, in the user's language.
    TPolicyRecord ReadPolicyRecord(const QStringList& row) const;

private:
    QString StoredNumber(const QString& read) const;
    void SettleMode(const QStringList& row, TPolicyRecord& record) const;
    void ReadField(const LayoutColumn& column, const QString& value, TPolicyRecord& record) const;
    void ReadFup(const QStringList& row, TPolicyRecord& record) const;

    const Layout& layout;
    const SourceRows& source;
    bool modeInCharacters;
    const QHash<QString, StoredPolicy>& stored;
    QHash<QString, ImportPlan> plans;
};

}
