#pragma once
#include "plans/premium/Arrears.h"
#include "platform/print/Table.h"
#include "reports/common/Query.h"

namespace reports {

// One line of the reports and letters on premiums due: a policy with what is owed on it.
struct DueRow {
    int policy = 0, holder = 0, family = 0;
    QString policyNo{}, holderName{}, familyName{}, area{};
    QStringList familyAddress{}, letterAddress{};    // the second is where the client gets letters
    QString planText{}, mode{}, agency{}, branchAgency{}, mobile{};
    QDate commencement{}, fup{}, due{};
    Money sumAssured{}, premium{};    // the premium that holds at the FUP
    Money dueAmount{};                // of the premium due on that date
    plans::Arrears owed{};
};

// Which unpaid premiums, and how they are reckoned.
struct DueChoice {
    QDate from{}, to{};           // without the first: however long ago
    bool each = false;            // a row for each of them, else one for each policy: of the last
    QString order{};              // by family, holder, policy number, area or due date: F, H, P, A, D
    QDate asOn{};                 // the day of payment
    QDate upTo{};                 // premiums are added up to here
    bool chargesAll = false;      // all instalments up to there, else those up to the due date
    QDate taxedOn{};              // the day whose tax holds, if that is another
    bool taxedWhenDue = false;    // or that of each due date
};
// The query's conditions may name what JoinPolicy joins, and the first unpaid premium u.FUP.
std::vector<DueRow> FindDues(Query query, const DueChoice& choice);

// Whom reminders by SMS go to: each policy once, with all that is owed on it under the names that messages know.
QVariantList HolderList(const std::vector<DueRow>& rows, QDate DueRow::*dueDate);

// The columns of these rows. What is owed belongs to the policy: it counts once in each total, however many lines the policy has.
namespace due {
using Column = print::Column<DueRow>;
extern const Column area, holder, policyNo, commencement, plan, mode, sumAssured, premium, fup, date, pending, graceDays, lateFee, validUpto, tax,
    feeTax, taxes, amount, agency, branchAgency, mobile;
}

}
