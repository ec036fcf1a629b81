/*
 * Stores addresses with different parts filled in, reads each back through the columns that the
 * report code selects, and compares the three ways in which it is written: for a letter, for a
 * list and for a label. Parts that are empty leave neither a blank line nor a stray separator.
 */
#include "reports/common/Address.h"
#include "support/Print.h"
#include "support/TestDatabase.h"

class Addresses : public DatabaseTest {};
BOTH_ENGINES(Addresses);

TEST_P(Addresses, OnlyThePartsThatThereAre)
{
    // A '|' parts the lines of an expected text. With Zip and Phone2 alone, just the letter form
    // gives the zip its caption, and the label puts both on one line as "422103, 22". A district
    // that repeats the city in capitals is dropped by the letter form only.
    const struct {
        Values parts;
        const char *letter, *list, *label;
    } cases[] = {{{{"Add1", "Flat 2"},
                   {"Add2", "Sai Kunj"},
                   {"Add3", "Main Road"},
                   {"City", "Sinnar"},
                   {"District", "Nashik"},
                   {"State", "MH"},
                   {"Zip", "422103"},
                   {"Phone1", "11"},
                   {"Phone2", "22"},
                   {"Cellular", "33"},
                   {"Fax", "44"}},
                  "Flat 2|Sai Kunj Main Road|Sinnar Nashik 422103|Tel: 11 22  Fax : 44",
                  "Flat 2, Sai Kunj, Main Road|Sinnar, Nashik-422103|Tel1 : 11, Tel2 : 22",
                  "Flat 2|Sai Kunj|Main Road|Sinnar|Nashik, MH-422103|Tel : 11, 22|Mob : 33"},
                 {{{"Add3", "Main Road"}, {"Zip", "422103"}, {"Phone2", "22"}},
                  "Main Road|Zip: 422103|Tel: 22",
                  "Main Road|422103|Tel1 : 22",
                  "Main Road|422103, 22"},
                 {{{"City", "Nashik"}, {"District", "NASHIK"}, {"Cellular", "33"}}, "Nashik", "Nashik, NASHIK", "Nashik|NASHIK|Mob : 33"},
                 {{}, "", "", ""}};
    // The rows of earlier cases stay in the table, so each case has a key of its own, 901 to 904.
    for (int key = 900; const auto& c : cases) {
        Values parts = c.parts;
        parts.push_back({"AddressInternalNo", ++key});
        Put(*db, "Address", parts);
        RecordSet found(*db, "select " + reports::AddressColumns("a", "Home") + " from Address as a where AddressInternalNo = :key");
        found.Open({{"key", key}});
        EXPECT_EQ(reports::AddressLines(found.At(0), "Home").join('|'), c.letter);
        EXPECT_EQ(reports::FormatAddressLines(found.At(0), "Home").join('|'), c.list);
        EXPECT_EQ(reports::FormatDataSetAddress(found.At(0), "Home").join('|'), c.label);
    }
}
