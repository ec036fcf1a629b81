#include "import/sources/OtherProgram.h"
#include "import/sources/MdbFile.h"
#include "platform/system/Errors.h"
#include "platform/system/Progress.h"
#include <span>

namespace importing {
namespace {
// What the import calls a table or a field, and what the two programs call it.
struct Naming {
    const char *ours, *magic, *bix;
    QString In(OtherProgram program) const { return program == OtherProgram::Magic ? magic : bix; }
};
using Namings = std::vector<Naming>;    // The first is the table.

// clang-format off
const Namings agencies{{"", "Agmast", "M_Agn"}, {"AgencyCd", "AgencyCd", "Agent_Code"}, {"AgencyCode", "ActualCode", "Agent_Code"}};
const Namings families{{"", "Family", "M_Grp"},
    {"FamilyCode", "FamilyCode", "Group_Code"}, {"HeadName", "HeadName", "Group_Head"},     {"Desig", "Desig", "Designation"},
    {"Add1", "RAdd1", "Resid_Address1"},        {"Add2", "RAdd2", "Resid_Address2"},        {"Add3", "RAdd3", "Resid_Address3"},
    {"PinCode", "RPin", "Resid_Address4"},      {"Phone1", "RTel", "Resid_Tele"},           {"Phone2", "CTel", "Office_Tele"},
    {"Fax", "FaxNo", "FaxNo"},                  {"Cellular", "PagerMobile", "Mobile"}};
const Namings members{{"", "Client1", "M_Clnt"},
    {"FamilyCode", "FamilyCode", "Group_Code"}, {"PersCode", "PersCode", "Customer_Code"},  {"HolderName", "Name", "Customer_Name"},
    {"DOB", "DobR", "Date_Of_Birth"}};
const Namings policies{{"", "Policies", "T_Policy"},
    {"PolicyNo", "PolicyNo", "Policy_No"},      {"PlanNo", "Plan", "Plan"},                 {"Term", "Term", "Term"},
    {"PPT", "PremTerm", "PPT"},                 {"DOC", "ComDate", "Commen_Dt"},            {"Mode", "Payment", "Mode"},
    {"SA", "Sum", "Sum_Proposed"},              {"Premium", "Premium", "Prem_Amount"},      {"Status", "Status", "Policy_Status"},
    {"FUP", "FUPDate", "F_U_P"},                {"Branch", "BranchNo", "Branch_Code"},      {"DevelopmentOfficer", "BranchNo", "Branch_Code"},
    {"Nominee", "Nominee", "Nominee_Name"},     {"AccidentBenefit", "DAB", "dblDABAmount"}, {"AgencyCd", "AgencyCd", "Agent_Code"},
    {"FamilyCode", "FamilyCode", "Group_Code"}, {"PersCode", "PersCode", "Customer_Code"}};
// These may stand in the members' table or in a second one, or be missing.
const Namings details{{"", "Client2", "M_Clnt"},
    {"FamilyCode", "FamilyCode", "Group_Code"}, {"PersCode", "PersCode", "Customer_Code"},  {"Desig", "Desig", "Designation"},
    {"Sex", "Sex", "Sex"},                      {"BirthPlace", "PlaceBirth", "Place_Of_Birth"}, {"AnnualIncome", "AnIncome", "Annual_Income"},
    {"IncomeTaxNo", "Pan", ""},                 {"WeddingAnniversary", "MarDt", "Marriage_Date"}, {"IdMark", "IDMark", "strIdentification"},
    {"Denture", "Dental", ""},                  {"Height", "Height", "Height"},             {"Weight", "Weight", "Weight"},
    {"Chest", "Chest", "ChestIn"},              {"Abdomen", "Abdomen", "Abdomen"},          {"BP", "BP", "LowBP"},
    {"BloodGroup", "BloodGroup", "Blood_Group"}, {"Education", "Education", "Educat_Qualif"}};
// clang-format on

enum Columns { Needed, MayLack };
SourceRows Renamed(const SourceRows& table, const Namings& namings, OtherProgram program, Columns columns)
{
    SourceRows renamed;
    renamed.rows.resize(table.rows.size());
    for (const Naming& naming : std::span(namings).subspan(1)) {
        const QString theirs = naming.In(program);
        if (columns == Needed && !table.fields.contains(theirs, Qt::CaseInsensitive))
            throw DatabaseError{"The table " + namings[0].In(program) + " has no column " + theirs};
        renamed.fields << naming.ours;
        for (size_t i = 0; i < table.rows.size(); ++i) renamed.rows[i] << table.Text(table.rows[i], theirs).trimmed();
    }
    return renamed;
}

// Fills `taken` in each row of `left` from the first row of `right` that has the same values in `by`. What a row has already stays.
void Join(SourceRows& left, const SourceRows& right, const QStringList& by, const QStringList& taken)
{
    const auto key = [&](const SourceRows& table, const QStringList& row) {
        QString text;
        for (const QString& field : by) text += table.Text(row, field).toLower() + '\n';
        return text;
    };
    QHash<QString, const QStringList*> index;
    for (auto row = right.rows.rbegin(); row != right.rows.rend(); ++row) index[key(right, *row)] = &*row;
    for (const QString& field : taken)
        if (!left.fields.contains(field)) left.fields << field;
    for (QStringList& row : left.rows) {
        row.resize(left.fields.size());
        const QStringList* other = index.value(key(left, row));
        for (const QString& field : taken)
            if (QString& cell = row[left.fields.indexOf(field)]; other && cell.isEmpty()) cell = right.Text(*other, field);
    }
}

// Its fourth line is all that Bix has for the PIN code and the town.
void SplitFourthLine(SourceRows& families)
{
    static const QRegularExpression pinCode("\\b(\\d{3}) ?(\\d{3})\\b"), between("^[\\s,.-]+|[\\s,.-]+$");
    const qsizetype third = families.fields.indexOf("Add3"), fourth = families.fields.indexOf("PinCode");
    for (QStringList& row : families.rows) {
        const auto pin = pinCode.match(row[fourth]);
        const QString town = row[fourth].remove(pinCode).remove(between);
        row[third] = (row[third] + ' ' + town).trimmed();
        row[fourth] = pin.captured(1) + pin.captured(2);
    }
}
}

OtherBook ReadOtherProgram(OtherProgram program, const MdbFile& file)
{
    Progress progress("Reading the file...", 5);
    const auto read = [&](const Namings& namings) {
        progress.Step();
        return file.Read(namings[0].In(program));
    };
    const SourceRows agencyRows = Renamed(read(agencies), agencies, program, Needed), memberTable = read(members);
    OtherBook book;
    book.families = Renamed(read(families), families, program, Needed);
    if (program == OtherProgram::Bix) SplitFourthLine(book.families);
    book.policies = Renamed(read(policies), policies, program, Needed);
    book.members = Renamed(memberTable, members, program, Needed);
    const QStringList person{"FamilyCode", "PersCode"};
    for (const SourceRows& table : {memberTable, read(details)}) {
        const SourceRows more = Renamed(table, details, program, MayLack);
        Join(book.members, more, person, more.fields);
    }
    // Bix numbers its members through, and a member's own family counts.
    if (program == OtherProgram::Bix)
        for (QStringList& row : book.policies.rows) row[book.policies.fields.indexOf("FamilyCode")].clear();
    Join(book.policies, book.members, program == OtherProgram::Bix ? QStringList{"PersCode"} : person, {"FamilyCode", "HolderName", "DOB"});
    Join(book.policies, book.families, {"FamilyCode"}, {"Add1", "Add2", "Add3", "PinCode"});
    Join(book.policies, agencyRows, {"AgencyCd"}, {"AgencyCode"});
    const qsizetype accident = book.policies.fields.indexOf("AccidentBenefit");
    for (QStringList& row : book.policies.rows) row[accident] = row[accident].toDouble() > 0 ? "Y" : "N";
    return book;
}

Layout OtherProgramLayout()
{
    Layout layout = Layout::BuiltIn();
    // The user can't change this layout, so nothing is required that the import doesn't use.
    std::erase_if(layout.columns, [](const LayoutColumn& column) {
        return QStringList{"SurName", "Initial", "Age", "AgeProof", "Medical", "LoanDate", "LoanAmt", "LoanRate", "FULI"}.contains(column.FieldName);
    });
    for (LayoutColumn& column : layout.columns) {
        column.Size = column.Precision = 0;
        column.Required &= column.FieldName != "AgencyCode" && column.FieldName != "Branch";
    }
    return layout;
}

}
