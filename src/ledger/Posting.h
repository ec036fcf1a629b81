#pragma once
#include "ledger/Records.h"
#include "ledger/Schedule.h"

// What is kept of a policy beside its premiums whenever these are posted.
namespace ledger {

// The units that deposits have bought.
void KeepUnits(Database& db, RecordSet& units, Row policy, const std::vector<Row>& stored, const std::vector<Row>& deposits);

// What a policy pays as a pension on each of its terms, by its last posting. It grows and shrinks with the sum. One that begins on another day, since
// the term has changed, is not known until somebody enters it in the policy.
class Pensions {
public:
    Pensions(Row policy, const std::vector<Row>& periods);
    QVariant On(const Terms& terms) const;

private:
    struct Pension {
        int term = 0;
        Money sum;
        std::optional<Money> annuity;
        bool operator==(const Pension&) const = default;
    };
    std::vector<Pension> known;
};

// What stood on the policy before each of its conversions.
void KeepHistory(RecordSet& history, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made);

}
