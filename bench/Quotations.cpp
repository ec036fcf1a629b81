/*
 * Times twenty changes of a sum assured in a quotation of twenty lines against the same changes in
 * a quotation of one. Each turn builds a new quotation, and only the changes themselves are timed.
 */
#include "bench/Measure.h"
#include "fixtures/SampleBook.h"
#include "quotations/Quotation.h"
#include "support/Answers.h"

// A changed field prices its own line only, however many the quotation has.
class Quotations : public Bench {};
BOTH_ENGINES(Quotations);

TEST_P(Quotations, FieldChange)
{
    sample::FillSampleBook(*db, 20);
    Answers answers;
    const int holder = db->Int("select min(MemberInternalNo) from Member where BirthDate between :from and :to",
                               {{"from", QDate::currentDate().addYears(-45)}, {"to", QDate::currentDate().addYears(-25)}});
    const auto change = [&](int count) {
        EntityModule module(*db, Quotation());
        module.FormRefresh();
        module.Set().Current()["HolderInternalNo"] = holder;
        RecordSet& lines = module.Set("QuotationDetail");
        for (int i = 0; i < count; ++i) {
            const Row line = lines.Add();
            line["PlanInternalNo"] = 814;
            line["Term"] = 20;
            line["SumAssured"] = Money(2'00'000);
            lines.Post(line);
        }
        // The eleventh of twenty lines, or the only one.
        const Row line = lines.At(count / 2);
        const Money before = line.Amount("Premium");
        // The sums go from 2,10,000 to 4,00,000, and the second run starts again at 2,10,000, so
        // each assignment is a real change.
        const double time = Least(2, [&](int) {
            for (int i = 1; i <= 20; ++i) line["SumAssured"] = Money(2'00'000 + 10'000 * i);
        });
        // The sum has doubled by now; a premium that did not grow would show that nothing was
        // priced.
        EXPECT_GT(line.Amount("Premium"), before);
        return time;
    };
    const auto inTwenty = [&] { return change(20); };
    const auto alone = [&] { return change(1); };
    // Pricing all lines at each change would bring the ratio towards 20.
    Measure("A field change in a quotation of 20 lines against one of 1 line", Ratio(7, inTwenty, alone), 2);
}
