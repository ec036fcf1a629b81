/*
 * Shows the years of a newsletter in a grid where the user can type remarks and the nominee's age.
 * Two rules spread what is typed in one row to others, and saving copies both columns back into
 * the years by position. Without saving, the years stay as they were and the result is false.
 */
#include "platform/data/Dates.h"
#include "platform/entity/Screens.h"
#include "presentations/newsletter/Content.h"

using namespace entity;

namespace presentations {
namespace {

void CopyRemark(Row typed)
{
    if (!typed.Woke("ShortRemark")) return;
    // The cut to 50 characters is written back, so the typed row and its copies agree. Copies go
    // only to later years with cash in hand, and an emptied remark empties those too.
    const QString remark = typed.Text("ShortRemark").left(50);
    typed["ShortRemark"] = remark;
    for (const Row& row : typed.In().Rows())
        if (typed.In("").Bit("chbCopy") && row.Date("Date") > typed.Date("Date") && row.Amount("NetCashInHand") > 0) row["ShortRemark"] = remark;
}

// The nominee's age in one year gives those in all others. The rule runs once, since what it writes doesn't wake it again.
void UpdateNomineeAge(Row typed)
{
    if (!typed.Woke("ChildAge")) return;
    const bool isKnown = !typed.Value("ChildAge").isNull();
    // An age of 12 on 1 April 2030 gives a birth on 1 April 2018, hence 17 in 2035 and 0 for dates
    // before the birth. An emptied age empties the whole column.
    const QDate born = typed.Date("Date").addYears(-std::max(typed.Int("ChildAge"), 0));
    for (const Row& row : typed.In().Rows()) row["ChildAge"] = isKnown ? QVariant(std::max(WholeYears(born, row.Date("Date")), 0)) : QVariant();
}

}

bool EditTable(std::vector<illustration::YearRow>& years, Screens& screens)
{
    bool saved = false;
    const auto writeBack = [&](Row form) {
        for (size_t i = 0; const Row& row : form.Lines("Years").Rows()) {
            years[i].ShortRemark = row.Text("ShortRemark");
            // An empty cell means that no age is known, which differs from an age of 0. The index
            // moves on here, so this must stay the last use of it in the loop.
            years[i++].ChildAge = row.Value("ChildAge").isNull() ? std::nullopt : std::optional(row.Int("ChildAge"));
        }
        saved = true;
    };
    const Fields columns{{"Date", "Date", ReadOnly, Start{QDate(2000, 1, 1)}},
                         {"Age", "Age", ReadOnly, Start{0}},
                         {"Cash In Hand", "NetCashInHand", ReadOnly, Format{"#,0"}, Start{QVariant::fromValue(Money())}},
                         {"Nominee Age", "ChildAge", Start{0}},
                         {"Remark", "ShortRemark", Start{QString("")}}};
    const Entity form{.name = "TfrmMultiPlanEditTable",
                      .caption = "Edit Table...",
                      .rules = {{{"Years.ShortRemark"}, CopyRemark}, {{"Years.ChildAge"}, UpdateNomineeAge}},
                      .save = writeBack,
                      .button = "&OK",
                      .pages = {{"", {{"", "Years", columns, Ticks}, {"Copy Remark in consecutive Rows", "chbCopy", Start{true}}}}}};
    screens.Fill(form, false, [&](EntityModule& module) {
        std::vector<QVariantList> rows;
        for (const illustration::YearRow& year : years)
            rows.push_back(
                {year.Date, year.Age, QVariant::fromValue(year.NetCashInHand), year.ChildAge ? *year.ChildAge : QVariant(), year.ShortRemark});
        module.Set("Years").Append({"Date", "Age", "NetCashInHand", "ChildAge", "ShortRemark"}, rows);
    });
    return saved;
}

}
