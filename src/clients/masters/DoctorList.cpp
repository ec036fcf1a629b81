/*
 * Imports doctors from a text file through an EntityModule on the Doctor entity, one save for each
 * line. ImportDoctors turns the column names of the first line into field names with FieldOf.
 * AddDoctor then fills a record with the values, converted by ValueOf to the type of their column,
 * and saves it. A DatabaseError ends only its own line and is collected with the line's number for
 * the final message.
 */
#include "clients/masters/DoctorList.h"
#include "clients/Masters.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/Show.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Progress.h"
#include "platform/system/TextFile.h"
#include "platform/system/Tr.h"

namespace {
const QStringList ofDoctor{"Name",  "Sex",   "SpecialistOf", "Qualification", "Limit",        "Mobile",
                           "Pager", "Email", "DOA",          "DOR",           "OfficeTiming", "ResidenceTiming"};
const QStringList ofAddress{"Add1", "Add2", "Add3", "City", "District", "State", "Zip", "Phone1", "Phone2", "Fax"};

// The field of the doctor's record that a column of the file fills: "Office.City". Empty for a column that is none of ours.
QString FieldOf(const QString& column)
{
    // "OCity" is no field of the doctor, but without its first letter it is an address field, and
    // the O makes it "Office.City". "XCity" gets as far as the last test and comes out empty;
    // plain "City" fails earlier, as "ity" is unknown.
    if (ofDoctor.contains(column, Qt::CaseInsensitive)) return column;
    if (!ofAddress.contains(column.mid(1), Qt::CaseInsensitive)) return {};
    return column.startsWith('O', Qt::CaseInsensitive)   ? "Office." + column.mid(1)
           : column.startsWith('R', Qt::CaseInsensitive) ? "Residence." + column.mid(1)
                                                         : QString();
}

QVariant ValueOf(Type type, const QString& text)
{
    if (type == Type::Money) {
        const std::optional<Money> amount = ParseAmount(text);
        Refuse(!amount, Tr("\"%1\" is not an amount").arg(text));
        return QVariant::fromValue(*amount);
    }
    if (type != Type::Date) return text;
    // The ISO form is tried first, and ParseDate only sees what is not valid ISO.
    const QDate written = QDate::fromString(text, Qt::ISODate), date = written.isValid() ? written : ParseDate(text);
    Refuse(!date.isValid(), Tr("\"%1\" is not a date").arg(text));
    return date;
}

void AddDoctor(EntityModule& doctor, const QStringList& fields, const QStringList& values)
{
    // Fewer values than columns are allowed, and the remaining fields are left alone. More would
    // read past the end of fields in the loop below.
    Refuse(values.size() > fields.size(), "The line has more values than the first line has columns");
    doctor.FormRefresh();
    doctor.Set().Quietly([&] {    // A city must not bring another district than the file's.
        for (qsizetype i = 0; i < values.size(); ++i) {
            // An empty field name marks a column that FieldOf did not know, so its values are
            // ignored.
            if (fields[i].isEmpty() || values[i].isEmpty()) continue;
            RecordSet& set = doctor.SetOf(fields[i]);
            const QString column = EntityModule::ColumnOf(fields[i]);
            set.Current()[column] = ValueOf(set.ColumnType(set.ColumnIndex(column)), values[i]);
        }
    });
    const Row row = doctor.Set().Current();
    // Whole words pass too: "male" becomes "M" and "f" becomes "F", while "x" becomes "X" and is
    // refused.
    if (row.Has("Sex")) row["Sex"] = row.Text("Sex").left(1).toUpper();
    Refuse(row.Has("Sex") && row.Text("Sex") != "F" && row.Text("Sex") != "M", "Sex must be F or M");
    doctor.FormSave();
}
}

QString ImportedDoctors::ToText() const
{
    // The number of refusals is given in full, but with 25 of them only the first ten are spelled
    // out.
    constexpr int mostNamed = 10;
    const QString imported = "Successfully imported records : " + QString::number(count);
    if (refused.isEmpty()) return imported;
    return imported + ". Failed to import records : " + QString::number(refused.size()) + '\n' + refused.mid(0, mostNamed).join('\n');
}

ImportedDoctors ImportDoctors(const QString& file)
{
    const QStringList lines = ReadTextLines(file);
    QStringList fields;
    // For an empty file value(0) gives an empty text, where lines[0] would be out of range. Such a
    // file then fails the test for Name.
    for (const QString& column : CellsOf(lines.value(0))) fields << FieldOf(column);
    Refuse(!fields.contains("Name", Qt::CaseInsensitive), "This is no list of doctors. Its first line must name the columns, with Name among them.");
    ImportedDoctors result;
    Progress progress("Importing doctors", lines.size(), Progress::ToTheEnd);
    EntityModule doctor(Db(), Doctor());
    bool isLost = false;    // The user waits for the server once, not at each line.
    for (qsizetype i = 1; i < lines.size(); ++i, progress.Step()) {
        if (lines[i].trimmed().isEmpty()) continue;
        try {
            // The throw lands in the catch below, which sets isLost again. So each later line that
            // isn't blank is reported as refused without another attempt.
            if (isLost) throw ConnectionLost();
            AddDoctor(doctor, fields, CellsOf(lines[i]));
            ++result.count;
        } catch (const DatabaseError& refusal) {
            isLost = dynamic_cast<const ConnectionLost*>(&refusal);
            result.refused << Tr("Line %1: %2").arg(QString::number(i + 1), Tr(refusal.message));
        }
    }
    return result;
}
