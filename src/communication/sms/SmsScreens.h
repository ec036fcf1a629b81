#pragma once
#include "platform/data/NamedValues.h"
#include "platform/entity/Screens.h"

namespace sms {

Entity SMS();    // The templates.
Entity SMSGroup();
Entity EmailSMSMember();    // The lists of recipients.
Entity SMSHistory();
Entity MobileSetting();

// The dialog that writes and sends a message. `dues` are the recipients that a report gives; if they have a PolicyNo, they are
// premiums, and the dialog starts with the reminder.
Entity Compose(const QVariantList& dues = {});

// The stored list whose rows are families: its MemberInternalNo holds their keys.
inline const QString allFamilies = "All Family";
// The stored list that has no clients.
inline const QString allProspects = "All Prospective Clients";
// Where it is kept who was left out of a list, and in which column.
struct Exclusions {
    QString table, key;
};
inline Exclusions ExclusionsOf(const QString& list)
{
    return list == allFamilies ? Exclusions{"EmailSMSExcludeFamily", "FamilyInternalNo"} : Exclusions{"EmailSMSExcludeMember", "MemberInternalNo"};
}
// Fills a grid of recipients (Select, Name, Family, Cellular, Email, MemberInternalNo) from the query of a row of EmailSMSQuery; those left out are
// unticked. Nobody is on it who has died.
void FillRecipients(RecordSet& grid, Row list, const QSet<int>& leftOut);
// The rule for the tick box "Select All" of such a grid, which tells whether all are ticked. It stands above the rules that fill the grid.
entity::Rule SelectAllRule(const QString& box, const QString& grid);

}
