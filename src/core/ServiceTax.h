#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <vector>

// The tax on premiums: service tax, since July 2017 goods and services tax.

// By date alone, as a fraction: 0.18. Life insurance has carried none since 22 September 2025, nor have the charges of its funds.
Money GetServiceTaxRate(QDate date);

class Database;

// The tariff has a percentage for each plan, by policy year, premium-paying term and date.
struct TaxTerms {
    int PlanInternalNo, Duration, PremiumPayingTerm;    // Duration: the policy year
    QDate Date;
};
class PlanTariff {
public:
    PlanTariff(Database& db, int planInternalNo);
    Money On(const TaxTerms& terms) const;                   // GetPlanServiceTax: percent; 0 when nothing fits
    Money Add(const TaxTerms& terms, Money amount) const;    // AddServiceTax: in whole rupees; without tax the amount stays as it is

private:
    struct Rate {
        QDate start, end;
        int fromYear, toYear, fromPpt, toPpt;
        Money tax;
    };
    std::vector<Rate> rates;
};
