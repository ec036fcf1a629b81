/*
 * Puts doctors that are supplied with a step into the database, and gives families the addresses
 * that an older database still has. For each doctor, ImportShippedDoctors has CopyShippedAddress
 * store two addresses and puts their new keys into the doctor's row; the doctors themselves are
 * inserted last. RepairFamilyAddresses works apart from these: it reads the old database whole
 * through OldFamilies, then looks up each family by name and fills empty address fields. New keys
 * come from NextInternalNo, so each address must be stored before the next key is asked for.
 */
#include "platform/system/Settings.h"
#include "upgrade/steps/Toolkit.h"
#include <QFile>

namespace upgrade {
namespace {
// The order matters: RepairFamilyAddresses takes cells 1 to 3 of an old row as Add1 to Add3, and
// cell 0 is the name.
const QStringList addressColumns{"Add1", "Add2", "Add3", "City", "District", "State", "Zip", "Phone1", "Phone2", "Fax", "Cellular", "Pager", "Email"};

// The family's name and then its address, of each family of the old database.
std::vector<QVariantList> OldFamilies(const DatabasePlace& place)
{
    // A place without a server is a database file, so it can be looked for before it is opened.
    if (place.server.isEmpty() && !QFile::exists(place.file)) throw DatabaseError{place.file + " not found"};
    Database old(place, Database::AnyVersion);
    std::vector<QVariantList> families;
    // The inner join leaves out families that have no address row, as they have nothing to give.
    for (QSqlQuery family =
             old.Run("select Name, " + addressColumns.join(", ") + " from Family join Address using (AddressInternalNo) order by Name");
         family.next();) {
        QVariantList& row = families.emplace_back();
        // The limit is inclusive because the name comes first: 13 address columns make the cells 0
        // to 13.
        for (int i = 0; i <= addressColumns.size(); ++i) row << family.value(i);
    }
    return families;
}
}

// Every doctor must have both addresses, so one that is not shipped becomes an empty row.
int Toolkit::CopyShippedAddress(const TableFile& addresses, const QVariant& shippedKey)
{
    const qsizetype keyAt = addresses.IndexOf("AddressInternalNo");
    if (keyAt < 0) throw DatabaseError{addresses.name + " lacks the key of Address"};
    const auto shipped = std::ranges::find_if(addresses.rows, [&](const QVariantList& row) { return row[keyAt] == shippedKey; });
    // The empty row has a cell for each column of the file, so that the key can be set in it as in
    // a shipped one.
    QVariantList row = shipped == addresses.rows.end() ? QVariantList(addresses.columns.size()) : *shipped;
    // The shipped key only links the files with each other. The row gets a new one, which the
    // caller must store in the doctor.
    row[keyAt] = NextInternalNo("Address", "AddressInternalNo");
    log.Logged({}, "Could not copy records to Address", [&] { db.Insert("Address", addresses.columns, {row}); });
    return row[keyAt].toInt();
}

// A doctor who is already stored under the same name is replaced: his old row and addresses go,
// and the shipped row takes over his key. Others get new numbers.
void Toolkit::ImportShippedDoctors()
{
    log.LogLine("Inserting Records in Doctor");
    log.Logged("Copied records to Doctor.tsv", "Could not copy records to Doctor.tsv", [&] {
        TableFile doctors = ReadTable("Doctor", "Doctor.tsv");
        const std::pair<QString, TableFile> addresses[] = {{"OfficeAddressInternalNo", ReadTable("Address", "OffAdd.tsv")},
                                                           {"ResidenceAddressInternalNo", ReadTable("Address", "ResAdd.tsv")}};
        // The cells of these columns are reached by index below, without another check.
        for (const char* column : {"Name", "OfficeAddressInternalNo", "ResidenceAddressInternalNo"})
            if (doctors.IndexOf(column) < 0) throw DatabaseError{"Doctor.tsv lacks the column " + QString(column)};
        doctors.Renumber(NextInternalNo("Doctor", "DoctorInternalNo"));
        for (QVariantList& doctor : doctors.rows) {
            // The cell holds the shipped key when it is read and the key of the stored copy
            // afterwards.
            for (const auto& [column, shipped] : addresses)
                doctor[doctors.IndexOf(column)] = CopyShippedAddress(shipped, doctor[doctors.IndexOf(column)]);
            // Of several stored namesakes the one with the lowest key is replaced. Null means that
            // there is none, and the number from Renumber stays.
            const QVariant stored =
                db.Value("select min(DoctorInternalNo) from Doctor where Name = :name", {{"name", doctor[doctors.IndexOf("Name")]}});
            if (stored.isNull()) continue;
            // He keeps his key, since proposals name him by it.
            doctor[doctors.IndexOf("DoctorInternalNo")] = stored;
            // The addresses are found through the doctor's row, so they must go before it does.
            // That row still names the old addresses, so the copies made just now are not touched.
            for (const auto& [column, shipped] : addresses)
                db.Run("delete from Address where AddressInternalNo in (select " + column + " from Doctor where DoctorInternalNo = :key)",
                       {{"key", stored}});
            db.Run("delete from Doctor where DoctorInternalNo = :key", {{"key", stored}});
        }
        // By now the rows that are to be replaced are gone, so their keys are free for the insert.
        doctors.Insert(db);
    });
}

// Families are matched by name, and an address is given only to one whose three address lines are
// empty.
void Toolkit::RepairFamilyAddresses()
{
    DatabasePlace place = StoredLogin("Upgrade/Old");
    place.server = ReadRegValue("Upgrade/OldServer", "").toString();
    // The one setting serves as file path or as database name, depending on whether a server is
    // set.
    place.file = place.name = ReadRegValue("Upgrade/OldDatabase", "").toString();
    if (place.name.isEmpty()) return;
    log.Logged("updated improper Family Address", "Could not update improper Family Address", [&] {
        for (QVariantList old : OldFamilies(place)) {
            const Values known{{"name", old[0]}, {"add1", old[1]}, {"add2", old[2]}, {"add3", old[3]}};
            // A stored family with the same name and address lines needs no repair. Null and empty
            // text count as equal here.
            if (db.Int("select count(*) from Family join Address using (AddressInternalNo) where Name = :name and coalesce(Add1, '') = "
                       "coalesce(:add1, '') "
                       "and coalesce(Add2, '') = coalesce(:add2, '') and coalesce(Add3, '') = coalesce(:add3, '')",
                       known))
                continue;    // A namesake without an address is another family.
            // The left join also finds families without an address row. If two are stored under
            // one name as 4 and 9, both without address lines, the first old address goes to 4;
            // the second then finds 4 filled and goes to 9.
            const QVariant family =
                db.Value("select min(FamilyInternalNo) from Family left join Address using (AddressInternalNo) where Name = :name "
                         "and coalesce(Add1, '') = '' and coalesce(Add2, '') = '' and coalesce(Add3, '') = ''",
                         {{"name", old[0]}});
            if (family.isNull()) continue;
            const Values key{{"family", family}};
            // The update below can fill only a row that exists, so a family without one is first
            // given an empty address.
            if (!db.Int("select count(*) from Family join Address using (AddressInternalNo) where FamilyInternalNo = :family", key)) {
                const int address = NextInternalNo("Address", "AddressInternalNo");
                db.Insert("Address", {"AddressInternalNo"}, {{address}});
                db.Run("update Family set AddressInternalNo = :address where FamilyInternalNo = :family", {key[0], {"address", address}});
            }
            // A telephone number that was entered since stays.
            QStringList filled;
            Values values = key;
            for (const QString& column : addressColumns) {
                // A stored value that is neither null nor empty wins over the old one. For City
                // this makes "City = coalesce(nullif(City, ''), :City)".
                filled << QString("%1 = coalesce(nullif(%1, ''), :%1)").arg(column);
                // The list has already grown by this column, so its size is 1 for Add1, which is
                // just its place behind the name.
                values.emplace_back(column, old[filled.size()]);
            }
            db.Run("update Address set " + filled.join(", ") +
                       " where AddressInternalNo in (select AddressInternalNo from Family where FamilyInternalNo = :family)",
                   values);
        }
    });
}

}
