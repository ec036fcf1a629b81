#pragma once
#include <QDate>
#include <vector>

struct PolicySpan {
    QDate CommencementDate;
    int Term;    // below 1: for life, which is reckoned to the age of 100
};

// The three years that a presentation shows of one life's policies: the quarters of the time they cover, as "6,11,16".
QString GetMilestoneYears(const std::vector<PolicySpan>& policies, QDate birthDate);
