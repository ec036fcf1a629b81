#pragma once
#include "platform/data/Database.h"
#include <set>

namespace reports {

// What an agency did in a year.
struct AgencyYear {
    QString YearNo, AgencyName;    // "2023-24"
    int NoOfPolicy = 0, NoOfLives = 0;
    Money TotalSumAssured, FPI, TotalPremium;    // FPI: first instalments; TotalPremium: all that was paid
    Money SumComm1, SumComm2;                    // commission on first and on later years
    std::set<int> Lives;                         // The holders that NoOfLives counts.
};

// This year and the six before, empty ones too, by year and name. Agency 0: all in use. Years begin in April, or on the day the
// agent began.
std::vector<AgencyYear> spAgencyPerformance(Database& db, int agency, bool financialYearWise);

}
