#pragma once
#include "core/ServiceTax.h"
#include "plans/Plan.h"
#include <map>

namespace plans {

// What is owed on a policy with unpaid premiums.
struct Arrears {
    int Count = 0;    // instalments
    int GraceDays = 0;
    Money Premiums{}, LateFee{}, ServiceTax{}, LateFeeServiceTax{};
    QDate ValidUpto{};    // until when the late fee holds; none without one
    Money Total() const { return Premiums + LateFee + ServiceTax + LateFeeServiceTax; }
};

// FUP is the first unpaid premium's date, AsOnDate the day of payment.
struct UnpaidPolicy : TPolicyDetail {
    Money Premium2{};    // from Premium2DOC on
    QDate Premium2DOC{};
    bool IsTaxed = false;        // the client's premiums carry tax
    QDate TaxDate{};             // whose tariff holds, where that is not the day of payment
    std::vector<Flow> Dues{};    // from the FUP on, by date
};

// Works them out for many policies; each plan and its tax tariff is looked up once.
class ArrearsBook {
public:
    explicit ArrearsBook(Database& db) : db(db) {}
    // The instalments from the FUP to `lastDue` are charged; premiums are added up to `upTo`. Plans without a module have neither
    // late fee nor tax.
    Arrears Of(const UnpaidPolicy& policy, QDate lastDue, QDate upTo);

private:
    struct Known {
        std::unique_ptr<TDMPlan> plan;
        PlanTariff tax;
    };
    Database& db;
    std::map<int, Known> known;
};

// In whole rupees, on the first `count` dues.
Money GetServiceTaxOnDues(const TDMPlan& plan, const PlanTariff& tariff, const UnpaidPolicy& policy, int count);
// Late fees hold for 14 days from each monthly return of the FUP.
QDate GetLateFeeValidity(QDate fup, QDate asOnDate);

}
