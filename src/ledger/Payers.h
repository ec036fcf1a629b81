#pragma once
#include "ledger/TermsHeld.h"
#include "plans/premium/Arrears.h"

// Who pays the premiums of a policy. A conversion may have changed that, so that some open ones are the bank's or the employer's and later ones the
// client's own. Whatever asks for premiums asks here whom.
namespace ledger {

enum class Payer { Client, Bank, Employer };

// What is owed of premiums that follow one another and that one payer pays.
struct Share {
    Payer payer = Payer::Client;
    Terms terms{};    // on which the first of them fell due
    plans::Arrears owed{};
};

class PremiumPayers {
public:
    explicit PremiumPayers(const QVariantList& policies = {});    // by their keys
    // Once the policy has lapsed or was reduced, that is the client.
    Payer Of(int policy, QDate due) const;
    // What is owed on the policy (GetArrears), by date. One share is the rule.
    std::vector<Share> Divide(int key, const plans::UnpaidPolicy& policy, const plans::Arrears& all) const;

private:
    struct Policy {
        QString status;
        TermsHeld terms{};
    };
    QHash<int, Policy> policies;
};

}
