#pragma once
#include "ledger/TermsHeld.h"
#include "reports/common/Query.h"

namespace reports {

// One premium of a policy.
struct Instalment {
    QDate date;
    Money premium;
    ledger::Terms terms;      // Those on which it fell due.
    Money taxPercent{};       // Only a posted due has one.
    bool isPosted = false;    // It has a row in PremiumDue.
    bool isPaid = false, hasDeposit = false;
};

// The premiums that policies have within a period. These are their posted dues and, where the rows begin late or end early, the instalments
// that follow from commencement and mode, up to the last premium. Those before the first row count as paid.
// Premiums that were waived are none, nor is what would fall due after a claim or a surrender has ended the policy, or what lies open on one that
// can't be revived today.
class Instalments {
public:
    // Reads what all these policies need. They are rows with PolicyColumns. A missing date leaves that end of the period open.
    Instalments(const std::vector<Row>& policies, QDate from, QDate to);
    std::vector<Instalment> Of(Row policy) const;    // In the order of their dates.
    const ledger::TermsHeld& TermsOf(Row policy) const { return *terms.constFind(policy.Int("PolicyPropInternalNo")); }

private:
    struct Posted {
        QDate first, last;    // Of all its rows, also those outside the period.
        std::vector<Instalment> dues;
    };
    void Project(Row policy, const ledger::TermsHeld& held, QDate start, QDate before, bool paid, std::vector<Instalment>& into) const;

    QDate from, to;
    QHash<int, Posted> posted;
    QHash<int, ledger::TermsHeld> terms;
    QHash<int, QDate> ended;
};

// The premiums with which policies began. Conversions may have changed them since.
class FirstPremiums {
public:
    FirstPremiums();
    Money Of(Row policy) const;    // It has PolicyPropInternalNo, DOC and Premium.

private:
    QHash<int, ledger::TermsHeld> converted;
};

}
