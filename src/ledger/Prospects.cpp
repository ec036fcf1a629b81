/*
 * Reads a prospect together with his address in one query and sorts what is filled in there into
 * three groups of values, one for each record of the new client.
 */
#include "ledger/Prospects.h"
#include "platform/data/RecordSet.h"

namespace ledger {

KnownOfProspect GetKnownOfProspect(Database& db, int member)
{
    // The left join keeps a prospect who has no address: his address columns are then null, and
    // the permanent group comes out empty.
    RecordSet found(db, "select p.Cellular, p.Pager, p.Email, p.WeddingAnniversary, a.Add1, a.Add2, a.Add3, a.City, a.District, a.State, a.Zip, "
                        "a.Phone1, a.Phone2, a.Fax from ProspectiveClient as p left join Address as a on a.AddressInternalNo = p.AddressInternalNo "
                        "where p.ProspectiveClientInternalNo = :member");
    found.Open({{"member", member}});
    if (!found.Count()) return {};
    const Row prospect = found.At(0);
    // A column without a value gets no entry at all, not even an empty one.
    const auto known = [&](std::initializer_list<const char*> columns) {
        Values values;
        for (const char* column : columns)
            if (prospect.Has(column)) values.push_back({column, prospect.Value(column)});
        return values;
    };
    // A missing date is invalid and has the year 0, so it counts as unmarried, as does any date
    // before 1900.
    const bool isMarried = prospect.Date("WeddingAnniversary").year() >= 1900;
    return {.client =
                isMarried ? Values{{"Married", true}, {"WeddingAnniversary", prospect.Value("WeddingAnniversary")}} : Values{{"Married", false}},
            .office = known({"Cellular", "Pager", "Email"}),
            .permanent = known({"Add1", "Add2", "Add3", "City", "District", "State", "Zip", "Phone1", "Phone2", "Fax"})};
}

}
