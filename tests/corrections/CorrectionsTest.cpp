#include "corrections/Documents.h"
#include "fixtures/SampleTest.h"

// Slips that an agent puts right before he saves.

using namespace corrections;

class Corrections : public sample::SampleTest {
protected:
    // RATES=0 tries a tariff without premium rates.
    Corrections()
    {
        if (qEnvironmentVariable("RATES") != "0") return;
        db.Run("delete from BasicPremium");
        plans::ForgetTariff();
    }
};
BOTH_ENGINES(Corrections);

TEST_P(Corrections, OfAPolicy) { Try({Policies()}, 30); }
TEST_P(Corrections, OfAProposal) { Try({Proposals()}, 30); }
TEST_P(Corrections, OfACommissionBill) { Try({Bills()}, 10); }
TEST_P(Corrections, OfAQuotation) { Try({Quotations()}, 30); }
TEST_P(Corrections, OfAGroupPresentation) { Try({GroupPresentations()}, 30); }
TEST_P(Corrections, OfAnOptara) { Try({Optaras()}, 20); }
TEST_P(Corrections, OfAGoal) { Try(Goals(), 36); }
TEST_P(Corrections, OfAPlanner) { Try({Planners(), PlannerOffers()}, 60); }
