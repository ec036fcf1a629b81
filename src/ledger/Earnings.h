#pragma once
#include "core/Amounts.h"
#include "ledger/Records.h"
#include "ledger/Schedule.h"

namespace ledger {

// What the agent earns on one premium, not rounded. The bonus is so many times the commission that was paid.
struct Earning {
    Money commission{}, bonusRate{};
    Money Bonus() const { return commission * bonusRate; }
    bool operator==(const Earning&) const = default;
};

// On the terms on which it fell due. There is no earning where the tariff has no rate.
std::optional<Earning> EarningOn(const Terms& terms, int policyYear, Money premium);

// As the insurer pays it: to the paisa.
inline Money InPaise(Money amount) { return RoundAmount(amount * 100) / 100; }

// What the premiums on commission bills earned until their policies were put right.
class BilledEarnings {
public:
    BilledEarnings(Database& db, const Keys& policies);               // as these stand now
    BilledEarnings(Database& db, const std::vector<Row>& written);    // as they stood before these rows were written
    // Once the policies and their dues are right, the lines tell what their premiums earn now. Only those change that earn something else.
    void Follow() const;

private:
    void Read(const Keys& policies);

    Database& db;
    Keys billed;                                     // policies
    std::map<int, std::optional<Earning>> earned;    // by the key of the line
};

}
