#include "clients/Address.h"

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

Rule Pins(const QString& set)
{
    return {{set + ".City"}, [](Row address) {
                if (!address.Has("City")) return address.Offer("Zip", {});
                QSqlQuery known =
                    Db().Run("select distinct Zip, State, District from Address where City = :city and Zip is not null and Zip <> '' order by Zip",
                             {{"city", address.Value("City")}});
                Codes pins;
                QSet<QString> missing = address.Woke("City") ? QSet<QString>{"State", "District"} : QSet<QString>();
                while (known.next()) {
                    missing.removeIf([&](const QString& field) {    // Some addresses say only the city.
                        const QString value = known.value(field).toString();
                        if (!value.isEmpty()) address[field] = value;
                        return !value.isEmpty();
                    });
                    const QString pin = known.value(0).toString();
                    if (pins.empty() || pins.back().first != pin) pins.push_back({pin, pin});
                }
                address.Offer("Zip", pins);
            }};
}
