/*
 * Prepares what letters about coming payments share. LeaveOutTheDead narrows the query before it
 * is read, ForgetDebts then alters the rows that were read, and Intimation puts the wording around
 * a finished list, taking name and address from the first row of the family or holder.
 */
#include "reports/policies/Intimation.h"
#include "core/People.h"
#include "reports/common/Address.h"

namespace reports {

Entity IntimationSettings(const QString& name, const QString& dates, const Field& tree, const std::function<Report(Row)>& make)
{
    return {.name = name,
            .newRow = WholeMonth,
            .pages = {{"Main", {Dates(dates), Orders({{"Family wise", "F"}, {"Policy Holder wise", "H"}}), Agencies()}}, {"Family", {tree}}},
            .report = make};
}

// Who has no family gets the letter himself. A policy whose own claim is recorded has what it still pays the heirs.
void LeaveOutTheDead(Query& query, bool toFamily, const QString& day)
{
    if (!toFamily) return void(query.OfTheLiving());
    query.Where('(' + familyAddressee + " is not null or f.FamilyInternalNo is null and h.DiedOn is null)");
    query.Where(FallsDueInLife(day));
}

void ForgetDebts(Row policy)
{
    // A policy with EndedOn set but another status than C loses its next premium date and keeps
    // its loan; status C clears both.
    const bool isClaimed = policy.Text("PolicyStatus") == "C";
    if (isClaimed || policy.Has("EndedOn")) policy["FUP"] = QVariant();
    if (isClaimed) policy["LoanAmount"] = QVariant();
}

Letter Intimation(const Wording& wording, Row first, bool toFamily, Blocks list)
{
    // The closing words join the list as its last block, so they follow whatever notes the list
    // already ends with.
    list.push_back({.text = wording.closing, .space = 4});
    return {.title = wording.title,
            .to = first.Text(toFamily ? "FamilyAddressee" : "HolderName"),
            .address = AddressLines(first, toFamily ? "Family" : "Letter"),
            .greeting = wording.greeting,
            .opening = wording.opening,
            .body = std::move(list),
            .regards = wording.regards,
            .ownPage = wording.ownPage};
}

}
