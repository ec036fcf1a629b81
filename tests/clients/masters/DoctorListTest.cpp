/*
 * Checks the import of doctors from a tab-separated text whose first line names the columns.
 * Import writes the bytes to a temporary file and passes it to ImportDoctors; the tests then
 * compare the report with the rows in Doctor and Address. Each imported doctor gets an office and
 * a residence address, and a bad line is reported while the others still come in.
 */
#include "clients/masters/DoctorList.h"
#include "clients/policies/PolicyBook.h"
#include "platform/system/Files.h"

class DoctorList : public PolicyBook {
protected:
    DoctorList() { db->Run("update IdGenerator set Id = 100 where TableName = 'Address'"); }
    static ImportedDoctors Import(const QByteArray& content)
    {
        const QString file = CreateTempFile("dat");
        ReplaceFile(file, content);
        return ImportDoctors(file);
    }
};
BOTH_ENGINES(DoctorList);

TEST_P(DoctorList, BringsDoctorsWithBothAddresses)
{
    // The stored addresses place Nashik in another district, so the expected district can only be
    // the one in the list.
    db->Run("update Address set City = 'Nashik', District = 'Elsewhere', Zip = '422001'");
    // Covers what a list may contain: a byte order mark, column names in other case, quoted
    // values, an amount with commas, an unknown column, an empty line, and a line that ends after
    // the name.
    EXPECT_EQ(Import("\xEF\xBB\xBFname\tSex\tLimit\tDOA\tODistrict\tOCity\tRCity\tNotes\r\n"
                     "Dr. Rao\tfemale\t\"5,00,000\"\t2019-04-01\tNashik\t\"Nashik\"\tOzar\tany\r\n\r\n"
                     "Dr. Shah\r\n")
                  .count,
              2);
    RecordSet rao(*db, "select d.*, o.District, r.City from Doctor d join Address o on o.AddressInternalNo = d.OfficeAddressInternalNo "
                       "join Address r on r.AddressInternalNo = d.ResidenceAddressInternalNo order by Name");
    rao.Open();
    ASSERT_EQ(rao.Count(), 2);
    EXPECT_EQ(rao.At(0).Text("Sex") + rao.At(0).Text("District") + rao.At(0).Text("City"), "FNashikOzar");
    EXPECT_EQ(rao.At(0).Amount("Limit"), 5'00'000);
    EXPECT_EQ(rao.At(0).Date("DOA"), QDate(2019, 4, 1));
}

TEST_P(DoctorList, ABadLineIsNamedAndLeavesNothingBehind)
{
    const std::pair<QByteArray, QString> cases[] = {
        {"\t5", "Name must have a value"},
        {"Dr. Shah\tmuch", "\"much\" is not an amount"},
        {"Dr. Shah\t\t31/2/2030", "\"31/2/2030\" is not a date"},
        {"Dr. Shah\t\t\t42200123", "Pin may have at most 7 characters"},
        {"Dr. Shah\t\t\t\tmore", "The line has more values than the first line has columns"},
    };
    const int addresses = db->Int("select count(*) from Address");
    QByteArray file = "Name\tLimit\tDOR\tOZip\nDr. Rao\t1000\t1/4/2030\t422001\n";
    QString expected = "Successfully imported records : 2. Failed to import records : 5";
    int line = 2;
    for (const auto& [bad, reason] : cases) {
        file += bad + '\n';
        expected += QString("\nLine %1: %2").arg(++line).arg(reason);
    }
    // Dr. Mehta stands behind the bad lines and is still imported, which makes 2 records against 5
    // failures.
    EXPECT_EQ(Import(file + "Dr. Mehta\n").ToText(), expected);
    EXPECT_EQ(db->Int("select count(*) from Doctor"), 2);
    // Two doctors with two addresses each make 4; an address left over from a refused line would
    // raise the count.
    EXPECT_EQ(db->Int("select count(*) from Address"), addresses + 4);
    EXPECT_EQ(RefusalOf([] { Import("Dr. Rao\t1000\n"); }),
              "This is no list of doctors. Its first line must name the columns, with Name among them.");
}
