/*
 * Supplies the address fields for entity dialogs and the rules that keep an address consistent.
 * The two field lists prefix each column with the name of the set they are given. Pins runs
 * FollowCity when the city or the pin changes; it learns pins, state and district from the other
 * stored addresses of that city. AsksOfMobile guards a phone column on its own.
 */
#include "clients/Address.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"

using namespace entity;

Field AddressFields(const QString& s)
{
    return {"", "",
            Fields{{"Address 1 :", s + ".Add1", Words, Wide},
                   {"Address 2 :", s + ".Add2", Words, Wide},
                   {"Address 3 :", s + ".Add3", Words, Wide},
                   {"City :", s + ".City", Recalls},
                   {"Pin :", s + ".Zip"},
                   {"District :", s + ".District", Recalls},
                   {"State :", s + ".State", Recalls},
                   {"Phone 1 :", s + ".Phone1"},
                   {"Phone 2 :", s + ".Phone2"},
                   {"Cellular :", s + ".Cellular"},
                   {"Pager :", s + ".Pager"},
                   {"Fax :", s + ".Fax"},
                   {"e-mail :", s + ".Email"}}};
}

Field PostalFields(const QString& s)
{
    return {"", "",
            Fields{{"Address1 :", s + ".Add1", Words, Wide},
                   {"Address2 :", s + ".Add2", Words, Wide},
                   {"Address 3:", s + ".Add3", Words, Wide},
                   {"City :", s + ".City", Recalls, Words},
                   {"Pin :", s + ".Zip"},
                   {"District :", s + ".District", Recalls, Words},
                   {"State :", s + ".State", Recalls, Words}}};
}

namespace {
// Two towns may have one name: then the pin tells them apart. What this address alone says of a city goes on to the right name of it.
void FollowCity(Row address)
{
    // A pin that was offered for the former city goes when the city changes, but one that was not
    // among the offers stays. This has to look at the old offer before the new one replaces it
    // below.
    const Codes* former = address.In().host->Offered(address, "Zip");
    if (address.Woke("City") && former && std::ranges::count(*former, address.Value("Zip"), &Codes::value_type::second)) address["Zip"] = QVariant();
    QSqlQuery known =
        Db().Run("select distinct Zip, State, District from Address where City = :city and Zip <> '' and AddressInternalNo <> :own order by Zip",
                 {{"city", address.Text("City")}, {"own", address.Int("AddressInternalNo")}});
    Codes pins;
    QVariant state, district;    // Some addresses say only the city.
    while (known.next()) {
        const QString pin = known.value(0).toString();
        // The first name that is not empty wins, unless a later row has the pin of this address.
        // With rows for pins 100 and 200 and an address at 200, the state comes from row 100 and
        // is then replaced by that of row 200.
        const auto take = [&](QVariant& name, const QVariant& here) {
            if (!here.toString().isEmpty() && (name.toString().isEmpty() || pin == address.Text("Zip"))) name = here;
        };
        take(state, known.value(1));
        take(district, known.value(2));
        // One pin can come with several spellings of state or district. The rows are sorted by
        // pin, so a look at the last entry is enough to list it once.
        if (pins.empty() || pins.back().first != pin) pins.push_back({pin, pin});
    }
    // A new city overwrites state and district where something is known of them; in the other
    // cases FillIn decides.
    for (const auto& [column, value] : {std::pair{"State", state}, {"District", district}})
        if (address.Woke("City") && !value.toString().isEmpty())
            address[column] = value;
        else
            FillIn(address, column, value);
    // When the pin alone was changed, the offer stays as it is.
    if (!address.Woke("Zip") || address.Woke("City")) address.Offer("Zip", pins);
}
}

// The rule watches the full column, but the row is asked by the part after the last dot:
// "Member.Cellular" gives "Cellular". An empty number passes without a question, and the answer No
// throws Abort.
Rule AsksOfMobile(const QString& column)
{
    return {{column}, [name = column.section('.', -1)](Row row) {
                const QString typed = row.Text(name);
                if (row.Woke(name) && !typed.isEmpty() && !IsValidMobileNo(typed) &&
                    !ask->Yes(QString("%1 is no mobile number, so no SMS will reach it. Do you want to keep it?").arg(typed)))
                    throw Abort{};
            }};
}

Rule Pins(const QString& set) { return {{set + ".City", set + ".Zip"}, FollowCity}; }
