#include "bench/Measure.h"
#include "communication/letters/Letter.h"
#include "fixtures/SampleBook.h"
#include "platform/print/Pages.h"

// Merging and laying out letters must grow no faster than their number.
class Letters : public Bench {};
BOTH_ENGINES(Letters);

TEST_P(Letters, AThousandAgainstAHundred)
{
    sample::FillSampleBook(*db, 700);
    const auto policies = db->Column("select min(PolicyPropInternalNo) from PolicyProposal group by HolderInternalNo limit 1000");
    ASSERT_EQ(policies.size(), 1000);
    const letters::Template welcome = letters::Template::Stored(4);
    const auto time = [&](int count) {
        std::vector<print::Pages> kept;    // as much of the one as of the other
        return Time([&] {
            for (int from = 0; from < 1000; from += count)
                kept.push_back(LayOut(std::make_shared<const print::Report>(letters::MergedLetters(welcome, policies.mid(from, count)))));
        });
    };
    const auto thousand = [&] { return time(1000); };
    const auto hundred = [&] { return time(100) / 10; };
    Measure("1,000 letters merged and laid out, against 100", Ratio(3, thousand, hundred), 12);
}
