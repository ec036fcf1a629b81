#pragma once
#include "platform/data/RecordSet.h"

// What all reports on policies read and print of them.
namespace reports {

// Joins the policy p of a row `to` that has its PolicyPropInternalNo, with its header t, plan i and branch b, the holder h, his client
// record c and family f, and three addresses: the family's a, his office's o, and l, where he gets letters.
QString JoinPolicy(const QString& to);
// Of these: PolicyNo and the policy's figures, DOC, HolderName, FamilyName, Mobile, and the keys of policy, holder and family.
QString PolicyColumns();

// Of a row with these columns:
QString PlanText(Row policy);            // 814/20/20
QString ModeText(Row policy);            // Yly(E)
QString AgencyText(Row policy);          // 0318427 or OTHERS
QString BranchAgencyText(Row policy);    // 962/0318427

}
