#pragma once
#include <QDate>
#include <array>

// What a policy's status depends on. FUP is the first unpaid premium date.
struct StatusTerms {
    int PlanInternalNo = 0;
    QString Mode{};
    int Term = 0, PremiumPayingTerm = 0;
    QDate DOC{}, FUP{}, HolderBirthDate{}, AsOnDate{};
};

// I in force, L lapsed, R and E reduced paid-up (E: five years paid and unpaid for less than one), F fully paid-up, M matured.
// Claims (C) and surrenders (S) are transactions and never come out here.
QString GetPolicyStatus(const StatusTerms& terms);
QString GetPolicyStatusText(const QString& status);

// Up to when a premium can be paid without a late fee. The status is more patient: there a month has at least 30 days.
QDate GetGracePeriodEnd(QAnyStringView mode, QDate dueDate);

// Children's plans whose cover outlasts the grace only once the risk has begun.
inline constexpr std::array plansOfLaterRisk{102, 109, 113};
