#pragma once
#include "lines/PlanLine.h"

// The table PlanReturn holds the yield of each plan on sale for every entry age, term, premium-paying term and band of the sum assured.

QString PlansWithReturns();    // The query of the plans that it is kept for: key and text.

// Works the rows of these plans out anew, each plan in one transaction. If they are all of the list, the rows of other plans go. A case
// without a rate gets no row; the answer names the plans that got none at all.
std::set<QString> RebuildPlanReturns(const std::vector<int>& plans);
int BuildPlanReturns(int plan);    // The number of rows.

// A policy on a man of this age that commences today.
lines::PlanLine ReturnCase(int plan, int age, int term, int premiumPayingTerm, const QString& mode, Money sum);
// In percent a year; it may be below 0, and is 0 where no rate fits. None: the tariff has no premium.
std::optional<Money> CalcCaseYield(const lines::PlanLine& line);

// Computes the cases of the file Plan814.txt in a folder, and writes those that disagree into Plan814Result.txt. Gives their number.
int ComparePlanResults(int plan, const QString& folder);
