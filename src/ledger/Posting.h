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

// Whether the bank or the employer pays the premiums, for each part of a schedule.
std::vector<bool> PaidByEcs(Row policy, const std::vector<Row>& periods, const std::vector<Part>& parts);
void SetTerms(Row row, const Terms& terms, bool ecs, const Pensions& pensions);
void KeepPeriods(RecordSet& periods, Row policy, const std::vector<Row>& stored, const std::vector<Part>& parts, const std::vector<bool>& ecs,
                 const Pensions& pensions);

// What stood on the policy before each of its conversions.
void KeepHistory(RecordSet& history, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made);

}
