#include "communication/ClientText.h"
#include "communication/letters/Letter.h"
#include "core/MemberAddresses.h"
#include "core/NextPremium.h"
#include "core/PolicyBranch.h"
#include "core/PolicyStatus.h"
#include "ledger/TermsHeld.h"
#include "plans/premium/Arrears.h"
#include "platform/data/Show.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/common/Address.h"
#include "reports/common/Frame.h"
#include <QTextDocumentFragment>
#include <QTextTable>

namespace letters {
namespace {
using print::Block;

const QString addressColumns =
    "Letter.Add1, Letter.Add2, Letter.Add3, Letter.City, Letter.District, Letter.State, Letter.Zip, Letter.Fax, " + ChosenPhones();
const QString names = "m.MemberInternalNo, m.Name as HolderName, coalesce(nullif(m.PrintName, ''), m.Name) as PrintName, ";

// A policy on which nothing is owed any more has no next premium.
QString Policies()
{
    return "select p.PolicyPropInternalNo as LetterKey, " + names + addressColumns + R"(,
        a.AgencyCode, a.DOCode, b.BranchNo, c.IncomeTaxNo, c.AadharNo, p.PolicyNo, i.PlanNo, i.PlanName, nullif(p.Term, 0) as Term, p.Mode,
        t.Date as DOC, p.SumAssured,
        p.Nominee, p.AgeOfNominee, p.PolicyPropInternalNo, p.RelationWithNominee, p.Appointee, r.Name as ProposerName,
        )" +
           nextPremium + " as Premium, case when" + plans::OwesPremiums(FirstUnpaid()) + "then " + FirstUnpaid() +
           R"( end as DueDate,
        p.PremiumPayiTerm, p.AccidentAmount, j.Name as JointHolderName, p.PolicyStatus, y.Name as AnnuityOptionName, p.AnnuityMode, p.Annuity,
        p.TaxBenefitTo, p.CompletionDate, p.EmployeeCode, p.PaysheetCode,
        )" +
           MobileOfMember() + " as Cellular, " + EmailOfMember() + R"( as Email
    from PolicyProposal p
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join Agency a on a.AgencyInternalNo = p.AgencyInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    left join Member r on r.MemberInternalNo = p.ProposerInternalNo
    left join Member j on j.MemberInternalNo = p.JointHolderInternalNo
    left join AnnuityOption y on y.AnnuityOptionInternalNo = p.AnnuityOptionInternalNo)" +
           JoinBranch("p", "a") + JoinAddresses() + "where p.PolicyPropInternalNo in (:keys) order by m.Name, m.MemberInternalNo, t.Date, p.PolicyNo";
}

const QString people = "select m.MemberInternalNo as LetterKey, " + names + addressColumns + ", c.IncomeTaxNo, c.AadharNo, " + MobileOfMember() +
                       " as Cellular, " + EmailOfMember() + " as Email from Member m" + JoinAddresses() +
                       "where (c.MemberInternalNo is not null or Prospect.ProspectiveClientInternalNo is not null) and "
                       "m.MemberInternalNo in (:keys) order by m.Name, m.MemberInternalNo";

bool IsCurrentDate(const QString& tag) { return tag.compare("CurrentDate", Qt::CaseInsensitive) == 0; }

QString GetMergeValue(const QString& tag, Row row, const Blanks& blanks)
{
    if (IsCurrentDate(tag)) return FormatDate(Today());
    if (row.In().ColumnIndex(tag) >= 0) return ClientText(tag, row.Value(tag));
    return blanks.value(row.Int("LetterKey")).value(tag.toLower());
}

// The row of a table in which a position lies; -1 outside it.
int RowAt(const QTextTable& table, int position)
{
    return position < table.firstPosition() || position > table.lastPosition() ? -1 : table.cellAt(position).row();
}

// What a letter tells of a policy rather than of its holder, its agency or the day.
struct PolicyFields {
    QStringList known, typed;
};

PolicyFields PolicyFieldsOf(const Template& letter)
{
    if (!letter.isPolicyLetter) return {};
    PolicyFields fields{.typed = FillInNames(letter)};
    // A letter to all clients knows nothing of policies and would take these fields for blanks, too.
    const QStringList others = fields.typed + QStringList{"AgencyCode", "DOCode", "BranchNo"};
    for (const QString& tag : FillInNames({letter.name, letter.body, letter.letterHeadType, false}))
        if (!others.contains(tag, Qt::CaseInsensitive)) fields.known << tag;
    return fields;
}

// A table that has a row for each policy.
struct PolicyList {
    QTextTable* table;
    int first;    // The row of the first policy, below the heading if there is one.
    int alike;    // The number of rows with the same merge items, from the first on.
    // For each row, whether it can go: it has these items, too, or no words at all, or tells of one policy where several are listed. Other rows stand
    // beneath the list, as a total does.
    std::vector<bool> isSpare;
};

bool HasWords(const QTextDocument& letter, const QTextTable& table, int row)
{
    for (int column = 0; column < table.columns(); ++column) {
        const QTextTableCell cell = table.cellAt(row, column);
        for (int i = cell.firstPosition(); i < cell.lastPosition() && cell.row() == row; ++i)
            if (const QChar sign = letter.characterAt(i); sign.isLetter() || sign == QChar::ObjectReplacementCharacter) return true;
    }
    return false;
}

// A table lists the policies if the row below its heading tells of a policy, and no other row tells anything else of it. Otherwise each row may hold
// another particular of one policy, and the table stays as it is.
std::vector<PolicyList> PolicyLists(const QTextDocument& letter, const PolicyFields& fields, int policies)
{
    const std::vector<print::MergeItem> items = print::MergeItemsOf(letter);
    std::vector<PolicyList> lists;
    for (QTextFrame* frame : letter.rootFrame()->childFrames()) {
        auto* table = qobject_cast<QTextTable*>(frame);
        if (!table || table->rows() < 2) continue;
        const auto toldBy = [&](const QStringList& tags) {
            std::vector<QStringList> rows(size_t(table->rows()));
            for (const print::MergeItem& item : items)
                if (const int row = RowAt(*table, item.position); row >= 0 && tags.contains(item.tag, Qt::CaseInsensitive))
                    rows[size_t(row)] << item.tag.toLower();
            return rows;
        };
        std::vector<QStringList> told = toldBy(fields.known);
        if (std::ranges::all_of(told, &QStringList::isEmpty)) told = toldBy(fields.typed);
        const QStringList model = told[1];
        const auto tellsNoMore = [&](const QStringList& row) {
            return std::ranges::all_of(row, [&](const QString& tag) { return model.contains(tag); });
        };
        if (model.isEmpty() || !std::ranges::all_of(told, tellsNoMore)) continue;
        PolicyList list{table, told[0] == model ? 0 : 1, 0, {}};
        while (list.first + list.alike < table->rows() && told[size_t(list.first + list.alike)] == model) ++list.alike;
        for (int row = 0; row < table->rows(); ++row) {
            const QStringList& own = told[size_t(row)];
            list.isSpare.push_back(own == model || (policies > 1 && !own.isEmpty()) || !HasWords(letter, *table, row));
        }
        lists.push_back(list);
    }
    return lists;
}

// Leaves `count` rows for the policies, all like the first of them.
void Resize(const PolicyList& list, int count)
{
    QTextTable& table = *list.table;
    const int kept = list.alike < count ? 1 : count, next = list.first + kept;
    for (int row = table.rows() - 1; row >= next; --row)
        if (list.isSpare[size_t(row)]) table.removeRows(row, 1);
    if (kept == count) return;
    table.insertRows(next, count - 1);
    QTextBlockFormat onSamePage;
    onSamePage.setPageBreakPolicy(QTextFormat::PageBreak_Auto);
    for (int column = 0; column < table.columns(); ++column) {
        const QTextTableCell model = table.cellAt(list.first, column);
        QTextCursor whole = model.firstCursorPosition();
        const bool isList = whole.currentList();
        QTextBlockFormat paragraph = whole.blockFormat();
        paragraph.setObjectIndex(-1);
        whole.setPosition(model.lastPosition(), QTextCursor::KeepAnchor);
        const QTextDocumentFragment content = whole.selection();
        for (int row = next; row < list.first + count && model.column() == column; ++row) {
            table.mergeCells(row, column, 1, model.columnSpan());
            QTextTableCell cell = table.cellAt(row, column);
            if (cell.row() != row) continue;
            cell.setFormat(model.format());
            QTextCursor text = cell.firstCursorPosition();
            text.setBlockFormat(paragraph);
            print::InsertParagraphs(text, content, isList);
            cell.firstCursorPosition().mergeBlockFormat(onSamePage);
        }
    }
}

// `rows` are those of one holder or person.
print::RichText MergeItems(const QTextDocument& text, const std::vector<Row>& rows, const PolicyFields& fields, const Blanks& blanks)
{
    const print::RichText letter(text.clone());
    letter->setUndoRedoEnabled(false);
    const std::vector<PolicyList> lists = PolicyLists(*letter, fields, int(rows.size()));
    for (const PolicyList& list : lists) Resize(list, int(rows.size()));
    const std::vector<print::MergeItem> items = print::MergeItemsOf(*letter);
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        size_t policy = 0;
        for (const PolicyList& list : lists)
            if (const int row = RowAt(*list.table, item->position) - list.first; row > 0 && row < int(rows.size())) policy = size_t(row);
        print::FillMergeItem(*letter, *item, GetMergeValue(item->tag, rows[policy], blanks));
    }
    return letter;
}

Block LetterBlock(const Block& head, const print::RichText& text)
{
    return {.name = "Letter", .blocks = {head, {.rich = text, .space = 6}}, .start = print::Begin::NewRun};
}

Block OwnHead(const Template& letter) { return letter.letterHeadType == "M" ? reports::LetterHeadBlock(Db()) : Block(); }
}

Template Template::Of(Row row)
{
    return {row.Text("LetterName"), row.Value("LetterBody").toByteArray(), row.Text("LetterHeadType"), row.Text("ApplicableTo") != "A",
            row.Text("LetterType") == "A"};
}

Template Template::Stored(int key)
{
    RecordSet found(Db(), "select * from Letter where LetterInternalNo = :key", "Letter");
    found.Open({{"key", key}});
    Refuse(!found.Count(), "Please select a letter", "record");
    return Of(found.At(0));
}

std::unique_ptr<RecordSet> OpenLetterData(const Template& letter, const QVariantList& keys)
{
    auto data = std::make_unique<RecordSet>(Db(), letter.isPolicyLetter ? Policies() : people);
    data->Open(letter.isPolicyLetter ? Values{{"keys", keys}, {"today", Today()}} : Values{{"keys", keys}});
    if (letter.isPolicyLetter) ledger::SetSumsInForce(Db(), data->Rows());
    return data;
}

QStringList FillInNames(const Template& letter)
{
    const auto data = OpenLetterData(letter, {});
    QStringList found;
    for (const print::MergeItem& item : print::MergeItemsOf(*print::LoadRichText(letter.body)))
        if (!IsCurrentDate(item.tag) && data->ColumnIndex(item.tag) < 0 && !found.contains(item.tag, Qt::CaseInsensitive)) found << item.tag;
    return found;
}

print::Report MergedLetters(const Template& letter, const QVariantList& keys, const Blanks& blanks)
{
    const auto data = OpenLetterData(letter, keys);
    const print::RichText text = print::LoadRichText(letter.body);
    const InLanguage spoken(LanguageFor(text->toPlainText()));
    const Block ownHead = OwnHead(letter);
    const PolicyFields fields = PolicyFieldsOf(letter);
    Progress progress("Writing the letters", data->Count());
    const auto write = [&](const std::vector<Row>& rows) {
        progress.Step(qint64(rows.size()));
        const Block head =
            letter.letterHeadType == "C" ? reports::Addressed(rows[0].Text("PrintName"), reports::FormatDataSetAddress(rows[0])) : ownHead;
        return LetterBlock(head, MergeItems(*text, rows, fields, blanks));
    };
    return reports::LetterReport(letter.name, print::OnePer(
                                                  data->Rows(), [](Row row) { return row.Int("MemberInternalNo"); }, write));
}

print::Report LetterTo(const Template& letter, int member)
{
    if (!letter.isPolicyLetter) return MergedLetters(letter, {member});
    return MergedLetters(letter,
                         Db().Column("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo = :member", {{"member", member}}));
}

print::Report UnmergedLetter(const Template& letter)
{
    const Block head = letter.letterHeadType == "C" ? reports::Addressed("{Holder Print Name}", {"{Address}"}) : OwnHead(letter);
    return reports::LetterReport(letter.name, {LetterBlock(head, print::LoadRichText(letter.body))});
}

}
