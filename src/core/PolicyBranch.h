#pragma once
#include <QString>

// For a query that has joined these tables: adds the branch b of a policy. One that came with its agency in a file has none of its own, since a file
// doesn't tell it. Then it is that of the agency, once the user has entered it there.
inline QString JoinBranch(const QString& policy, const QString& agency)
{
    return QString(" left join Branch as b on b.BranchInternalNo = coalesce(%1.BranchInternalNo, %2.BranchInternalNo) ").arg(policy, agency);
}
