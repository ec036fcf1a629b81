/*
 * Writes the policies of the ticked agencies to a text file with one line for each policy and a
 * tab between the cells. The query, the header and the loop are tied together by the position of
 * the columns, not by their names. The dialog keeps the file name that was agreed on, Save checks
 * the input and asks about replacing, and ExportPolicies does the reading and writing without
 * needing the dialog.
 */
#include "communication/contact/Contact.h"
#include "core/Agencies.h"
#include "core/NextPremium.h"
#include "core/PolicyBranch.h"
#include "ledger/TermsHeld.h"
#include "platform/data/NamedValues.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include "platform/system/Settings.h"
#include <QDir>
#include <QStringEncoder>

using namespace entity;

namespace contact {
namespace {
// The columns up to Unit must match the header one by one; a new column has to be added to both at
// the same place. The two after Unit are not written. A policy without family or fund stays in
// with empty cells, while one without holder, plan or agency drops out through the inner joins.
const QString policies = R"(
    select p.PolicyNo, m.Name, m.BirthDate, f.Name as FamilyName, t.Date as DOC, i.PlanNo, p.Term, p.PremiumPayiTerm, p.Mode, p.SumAssured,
        )" + nextPremium +
                         R"( as Premium, case when a.AgencyName = 'Others' then 'Others' else a.AgencyCode end as AgencyCode, b.BranchNo,
        p.LastUnPaidPremium as FUP, p.PolicyStatus, u.Name as FundName, p.Unit, p.PolicyPropInternalNo, p.AccidentAmount
    from PolicyProposal p
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    join Agency a on a.AgencyInternalNo = p.AgencyInternalNo
    left join Family f on f.FamilyInternalNo = m.FamilyInternalNo
    left join Fund u on u.FundInternalNo = p.FundInternalNo)" +
                         JoinBranch("p", "a") + R"(where p.PolicyNo <> '' and p.AgencyInternalNo in (:agencies) order by p.PolicyNo)";
const auto header = "PolicyNo\tname\tDob\tFamilyName\tDoc\tPlanNo\tTerm\tPPT\tMode\tSumAssured\tPremium\tAgencyCode\tBranchNo\tFUP\tPolicyStatus\t"
                    "FundName\tUnit\r\n";

// Tabs and line breaks inside a value would shift the columns, so control characters are dropped.
// Quotes are doubled and the cell is enclosed: A "B" becomes "A ""B""".
QString Cell(QString text)
{
    static const QRegularExpression control("[\\x00-\\x1f\\x7f]");
    text.remove(control);
    return text.contains('"') ? '"' + text.replace('"', "\"\"") + '"' : text;
}

void Save(Row form, const QString& agreed)
{
    Refuse(!form.Has("file"), "Please enter/select file name", "file");
    Refuse(Ticked(form, "agencies").isEmpty(), "No Agency Selected");
    // A bare name lands in the Backup folder; an absolute path is taken as it is.
    const QString file = QDir(DataFolder("Backup")).absoluteFilePath(form.Text("file"));
    AskToReplace({file}, agreed);
    const int count = ExportPolicies(Ticked(form, "agencies"), file);
    ask->Say(QString("Exported %1 records to file %2").arg(count).arg(file));
}
}

int ExportPolicies(const QVariantList& agencies, const QString& file)
{
    RecordSet set(Db(), policies);
    set.Open({{"agencies", agencies}});
    // This has to come before the text is built, as the cells are read from the same rows.
    ledger::SetSumsInForce(Db(), set.Rows());
    QString text = header;
    // The header's 16 tabs give 17 columns.
    const qsizetype columns = text.count('\t') + 1;    // The query's last ones are for the sums.
    for (Progress progress("Export To Mobile", set.Count()); const Row& row : set.Rows()) {
        QStringList cells;
        for (int i = 0; i < columns; ++i) cells << Cell(PlainText(row.Value(set.ColumnName(i))));
        text += cells.join('\t') + "\r\n";
        progress.Step();
    }
    // This creates just the last folder of the path, not its missing parents.
    QDir().mkdir(QFileInfo(file).path());
    QByteArray bytes = QStringEncoder("windows-1252")(text);    // The mobile's program reads one byte for each letter.
    // The encoder's mark for a letter that it cannot write. Cell has removed this character from
    // the values, so each one found here comes from the encoding. The search must come before the
    // replacing, which changes the bytes in place.
    const char letterWithoutByte = '\x1A';
    const bool lacksLetters = bytes.contains(letterWithoutByte);
    ReplaceFile(file, bytes.replace(letterWithoutByte, '?'));
    if (lacksLetters) ask->Say("The mobile's program knows no Indian letters. They are question marks in the file.", Ask::Warning);
    return set.Count();
}

Entity ExportToMobile()
{
    // The file that may be replaced: that of the last export, or one that the user has chosen.
    const auto agreed = std::make_shared<QString>();
    const auto choose = [agreed](Row form, Screens&) {
        const QString file = ask->FileName("Export To Mobile", form.Text("file"), "Data Files (*.txt);;All Files (*)", Ask::ToWrite);
        if (!file.isEmpty()) form["file"] = *agreed = file;
    };
    return {.name = "ExportToMobile",
            .caption = "Export To Mobile",
            .newRow = [agreed](Row form) { form["file"] = *agreed = DataFolder("Backup") + "/TrivenskaMobile.txt"; },
            .save = [agreed](Row form) { Save(form, *agreed); },
            .pages = {{"Main", {{"File Name :", "file", Wide, Press{choose}}, {"Select All Agency", "agencies", Tree{{agencyTree}}}}}}};
}

}
