#pragma once
#include "plans/Arrears.h"
#include "reports/Criteria.h"

namespace reports {

// One line of the reports and letters on premiums due: a policy with what is owed on it.
struct DueRow {
    int policy = 0, holder = 0, family = 0;
    QString policyNo{}, holderName{}, familyName{}, area{};
    QStringList familyAddress{}, letterAddress{};    // the second is where the client gets letters
    QString planText{}, mode{}, agent{}, mobile{};
    QDate commencement{}, fup{}, due{};
    Money sumAssured{}, premium{};    // the premium that holds at the FUP
    Money dueAmount{};                // of the premium due on that date
    plans::Arrears owed{};
};

// Which unpaid premiums, and how they are reckoned.
struct DueChoice {
    QDate from, to;
    bool each = false;    // a row for each of them, else one for each policy: of the last
    Conditions conditions{};
    QString order{};              // by family, holder, policy number, area or due date: F, H, P, A, D
    QDate asOn{};                 // the day of payment
    QDate upTo{};                 // premiums are added up to here
    bool chargesAll = false;      // all instalments up to there, else those up to the due date
    QDate taxedOn{};              // the day whose tax holds, if that is another
    bool taxedWhenDue = false;    // or that of each due date
};
std::vector<DueRow> FindDues(Database& db, const DueChoice& choice);

// Those of the premium due report with these settings.
std::vector<DueRow> DueRows(Row settings);

// Whom reminders go to: one row for each policy, with all that is owed on it.
std::vector<DueRow> DuePolicies(std::vector<DueRow> rows);

}
