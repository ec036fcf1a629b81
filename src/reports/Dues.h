#pragma once
#include "plans/Arrears.h"
#include "platform/data/RecordSet.h"

namespace reports {

// One line of the reports on premiums due: a policy with what is owed on it today.
struct DueRow {
    int policy = 0, holder = 0, family = 0;
    QString policyNo{}, holderName{}, familyName{}, area{};
    QStringList familyAddress{}, letterAddress{};    // the second is where the client gets letters
    QString planText{}, mode{}, agent{}, mobile{};
    QDate commencement{}, fup{}, due{};
    Money sumAssured{}, premium{};
    plans::Arrears owed{};
};

// For the settings of PremiumDue. In the order of due dates each unpaid premium has a line, else each policy.
std::vector<DueRow> DueRows(Row settings);

// Whom reminders go to: one row for each policy, with all that is owed on it.
std::vector<DueRow> DuePolicies(std::vector<DueRow> rows);

}
