#include "import/sources/Layout.h"
#include "platform/data/Database.h"
#include "platform/system/Ask.h"
#include "platform/system/IniText.h"
#include <QFileInfo>

namespace importing {
namespace {
const QString notFound = "Couldnot find the selected Data Format. Please select another data format or create a new data format";

// Null if there is no layout of this name.
QVariant IsDefault(const QString& name) { return Db().Value("select max(IsDefault) from DataFormat where Name = :name", {{"name", name}}); }
}

Layout Layout::BuiltIn()
{
    return {{{"Agency", "AgencyCode", "C", 9, 0, true},
             {"Policy No", "PolicyNo", "C", 9, 0, true},
             {"Holder Name", "HolderName", "C", 40, 0, true},
             {"SurName", "SurName", "C"},
             {"Initial", "Initial", "C"},
             {"Address 1", "Add1", "C", 35},
             {"Address 2", "Add2", "C", 35},
             {"Address 3", "Add3", "C", 35},
             {"Pin", "PinCode", "N", 6},
             {"PNo", "PlanNo", "N", 3, 0, true},
             {"Term", "Term", "N", 2, 0, true},
             {"PPT", "PPT", "N", 2, 0, true},
             {"DOC", "DOC", "D", 8, 0, true},
             {"Mode", "Mode", "N", 2, 0, true},
             {"SA", "SA", "M", 9, 0, true},
             {"Premium", "Premium", "M", 10, 2, true},
             {"St", "Status", "N", 2},
             {"FUP", "FUP", "D", 6},
             {"DOB", "DOB", "D", 8},
             {"Age", "Age", "N", 2, 0, true},
             {"Age Proof", "AgeProof", "C", 1},
             {"Medical", "Medical", "C", 1, 0, true},
             {"Branch", "Branch", "C", 4, 0, true},
             {"Development Officer", "DevelopmentOfficer", "N", 7},
             {"Nominee Name", "Nominee", "C", 18},
             {"Loan Dt", "LoanDate", "D", 8},
             {"Loan Amt", "LoanAmt", "M", 8},
             {"Loan Rate", "LoanRate", "M", 4},
             {"FULI", "FULI", "D", 8},
             {"Accident", "AccidentBenefit", "C", 1, 0, true}}};
}

Layout Layout::FromText(const QString& text)
{
    const IniText ini(text);
    Layout layout;
    for (;;) {
        const auto value = [&](const char* section) { return ini.Value(section, "Column" + QString::number(layout.columns.size() + 1)); };
        if (value("ColumnName").isEmpty()) return layout;
        layout.columns.push_back({value("ColumnName"), value("FieldName"), value("Type"), std::max(0, value("Size").toInt()),
                                  value("Precision").toInt(), value("Required") == "1"});
    }
}

QString Layout::ToText() const
{
    IniText ini;
    int number = 0;
    for (const LayoutColumn& column : columns) {
        const QString key = "Column" + QString::number(++number);
        ini.Set("ColumnName", key, column.ColumnName);
        ini.Set("FieldName", key, column.FieldName);
        ini.Set("Type", key, column.Type);
        ini.Set("Size", key, QString::number(column.Size));
        ini.Set("Precision", key, QString::number(column.Precision));
        ini.Set("Required", key, column.Required ? "1" : "0");
    }
    return ini.ToText();
}

int Layout::Width() const
{
    int width = 0;
    for (const LayoutColumn& column : columns) width += column.Size;
    return width;
}

void Layout::InsertSkipField(size_t at)
{
    const auto skipped = std::ranges::count_if(columns, [](const LayoutColumn& column) { return column.ColumnName.startsWith("Skip Field"); });
    columns.insert(columns.begin() + qsizetype(at), {"Skip Field", "SkipField" + QString::number(skipped + 1), "C"});
}

SourceRows Layout::Cut(const QStringList& lines) const
{
    SourceRows source;
    for (const LayoutColumn& column : columns) source.fields << column.FieldName;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        if (QStringView(lines[i]).trimmed().isEmpty()) continue;
        source.lines.push_back(int(i + 1));
        QStringList& row = source.rows.emplace_back();
        qsizetype at = 0;
        for (const LayoutColumn& column : columns) {
            row << lines[i].mid(at, column.Size);
            at += column.Size;
        }
    }
    return source;
}

QStringList GetDataFormatNames(bool salarySavings, bool developmentOfficer)
{
    const QString reference = QString(salarySavings ? "SSS" : "") + (developmentOfficer ? "DO" : "") + "DataFormatInternalNo";
    return Db().Column<QStringList>(
        "select Name from DataFormat where coalesce(IsSystem, 0) = 0 or IsDefault = 1 or DataFormatInternalNo in (select b." + reference +
        " from Agency a join Branch b on b.BranchInternalNo = a.BranchInternalNo) order by Name");
}

Layout LoadDataFormat(const QString& name)
{
    if (name.isEmpty()) return Layout::BuiltIn();
    const QVariant text = Db().Value("select Format from DataFormat where Name = :name", {{"name", name}});
    if (text.isNull()) throw DatabaseError{notFound};
    return Layout::FromText(text.toString());
}

QString GetDefaultLayoutName()
{
    const int count = Db().Int("select count(*) from DataFormat where IsDefault = 1");
    if (count == 0) throw DatabaseError{notFound};
    if (count > 1)
        throw DatabaseError{
            "There are multiple default data formats. There is some problem with the database because only one format can be default"};
    return Db().Value("select Name from DataFormat where IsDefault = 1").toString();
}

void SaveDataFormat(const QString& name, const Layout& layout)
{
    if (name.isEmpty() || name.size() > 30) throw DatabaseError{"Please enter a name of at most 30 characters"};
    const QVariant isDefault = IsDefault(name);
    if (isDefault.toBool()) throw DatabaseError{"Cannot save with same name. Since it was not created by user"};
    if (!isDefault.isNull() && !ask->MayLose("Data format under this name already exist. Do you want to overwrite ?")) throw Abort{};
    Db().Transaction([&] {
        if (!Db().Run("update DataFormat set Format = :text where Name = :name", {{"text", layout.ToText()}, {"name", name}}).numRowsAffected())
            Db().Insert("DataFormat", {"DataFormatInternalNo", "Name", "Format"}, {{Db().GetNextId("DataFormat"), name, layout.ToText()}});
    });
}

void DeleteDataFormat(const QString& name)
{
    const QVariant isDefault = IsDefault(name);
    if (isDefault.isNull()) throw DatabaseError{"Couldnot find the selected dataformat. Select another data format or create a new data format"};
    if (isDefault.toBool()) throw DatabaseError{"Cannot delete this dataformat. Since it was not created by user"};
    Db().Transaction([&] {
        if (Db().Int("select count(*) from Branch b join DataFormat f on f.DataFormatInternalNo in (b.DataFormatInternalNo, SSSDataFormatInternalNo, "
                     "DODataFormatInternalNo, SSSDODataFormatInternalNo) where f.Name = :name",
                     {{"name", name}}))
            throw DatabaseError{"Couldnot delete the data format. A branch uses it"};
        Db().Run("delete from DataFormat where Name = :name", {{"name", name}});
    });
}

bool IsPortalFile(const QString& file) { return QFileInfo(file).fileName().compare("LICPortal.txt", Qt::CaseInsensitive) == 0; }

}
