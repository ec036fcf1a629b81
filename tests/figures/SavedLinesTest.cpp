/*
 * Types a quotation for each plan on sale, makes five random changes in its lines, saves it and
 * prices the saved lines anew from their own terms. Sum, premium and maturity amount must come out
 * the same. Refused changes and quotations are passed over, so only what was saved is checked. All
 * ten rounds share one form and one run of the dice.
 */
#include "core/Amounts.h"
#include "figures/Places.h"
#include <random>

// Whatever an agent changes in the lines of a quotation, and in whatever order: what is saved costs and pays what its own terms say. Another SEED
// makes other changes.
class SavedLines : public SoldPlans {
protected:
    // The list must not be empty. The result refers into it, so with a list made in the call it
    // lasts only until the statement ends.
    template<class List> const auto& AnyOf(const List& list) { return list[dice() % list.size()]; }

    void ChangeAny(EntityModule& quotation)
    {
        RecordSet& lines = quotation.Set("QuotationDetail");
        const Row line = lines.At(int(dice() % unsigned(lines.Count())));
        const std::vector<const char*> amounts{"SumAssured", "Premium", "MaturityAmount", "AccidentAmount"},
            choices{"Term", "PremiumPayiTerm", "Mode"};
        switch (dice() % 7) {
        case 0: line["Bonus"] = 30; break;
        case 1: CopyLines(line, 1, dice() % 2, 1); break;
        // Changes after this one work on lines that were read back.
        case 2:
            quotation.FormSave();
            quotation.FormShowRecord(quotation.Key());
            break;
        case 3:
        case 4: {
            const char* column = AnyOf(choices);
            const Codes* offered = lines.host->Offered(line, column);
            if (offered && !offered->empty()) line[column] = AnyOf(*offered).second;
            break;
        }
        default: {
            // The check for SumAssured below compares pointers, which works because column is
            // taken from amounts itself.
            const char* column = AnyOf(amounts);
            // The plan doesn't object to a sum above that which goes with the premium.
            if (plans::FindPlan(line.Int("PlanInternalNo"))->traits.unitLinked && column == amounts[0]) column = amounts[1];
            // In whole thousands: 3,00,000 at 110 percent gives 330, and so 3,30,000.
            line[column] = RoundAmount(line.Amount(column) * AnyOf(std::vector{50, 80, 110, 300}) / 100'000) * 1'000;
        }
        }
    }

    std::mt19937 dice{uint(qEnvironmentVariableIntValue("SEED"))};
};

TEST_F(SavedLines, CostAndPayWhatTheirTermsSay)
{
    EntityModule quotation(Db(), Quotation());
    int saved = 0;
    for (int round = 0; round < 10; ++round)
        for (const Sale& sale : sales) {
            quotation.FormRefresh();
            places::TypeLives(quotation.Set().Current(), sale);
            places::TypePlan(quotation.Set("QuotationDetail").Add(), sale);
            // Each change is caught by itself, so a refused one doesn't keep the next from being
            // tried.
            for (int i = 0; i < 5; ++i) RefusalOf([&] { ChangeAny(quotation); });
            if (!RefusalOf([&] { quotation.FormSave(); }).isEmpty()) continue;
            ++saved;
            for (const lines::PlanLine& line : quotationLines.Load(quotation.Key().toInt())) {
                const lines::PlanLine right = lines::Priced(line, sale.plan->traits.unitLinked ? lines::Given::Premium : lines::Given::Sum);
                EXPECT_EQ(line.SumAssured, right.SumAssured) << sale.plan->traits.planNo;
                EXPECT_EQ(line.Premium, right.Premium) << sale.plan->traits.planNo;
                EXPECT_EQ(line.MaturityAmount, right.MaturityAmount) << sale.plan->traits.planNo;
            }
        }
    // Guards against passing because nearly everything was refused.
    EXPECT_GT(saved, 100);
}
