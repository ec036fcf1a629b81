/*
 * Types into the boxes and grid cells of the entity dialogs as a user would and compares the
 * record with what was typed. The first two tests enter awkward texts into new records and accept
 * either the same value or a visible refusal. The third types stored values again and expects an
 * unchanged record, and the last does so for a person who is out of use. A box is found through
 * the keyboard focus, so a dialog has to be shown on top and BeginAt or OpenCell called before a
 * key is pressed.
 */
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/editors/ListBox.h"
#include "platform/forms/editors/Values.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/RegisterFilter.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include <QClipboard>

using namespace entity;

// What is typed into a box is what its record gets, or a message tells why not.
class TypedTexts : public sample::SampleTest {
protected:
    TypedTexts()
    {
        ApplyLook(*qApp);
        AddMainScreens(screens);
        // An offer to create an unknown name is declined. It still lands in answers.said, which
        // the tests count as having told the user.
        answers.yes = false;
    }
    ScreenWindows screens;
    Answers answers;
};
INSTANTIATE_TEST_SUITE_P(On, TypedTexts, testing::Values(Engine::BuiltIn));    // Nothing is saved.

namespace {
// Column and children tell the fields apart: a box has a column and no children, a grid has both,
// and a group has children but no column. Groups are walked into; grids are left to EachGrid.
void EachBox(const Fields& fields, const std::function<void(const Field&)>& visit)
{
    for (const Field& field : fields)
        if (field.fields.empty() && !field.column.isEmpty())
            visit(field);
        else if (field.column.isEmpty())
            EachBox(field.fields, visit);
}

// The visitor gets the grid itself and has to go through its cells on its own.
void EachGrid(const Fields& fields, const std::function<void(const Field&)>& visit)
{
    for (const Field& field : fields)
        if (!field.fields.empty()) field.column.isEmpty() ? EachGrid(field.fields, visit) : visit(field);
}

// Whether the value is what the text says. Capitals and the gaps of a code don't matter.
bool Says(const QVariant& value, Type type, const QString& text)
{
    // "4821 7734 9056" and "482177349056" are the same to this comparison, as are "b wing" and "B
    // Wing".
    const auto plain = [](const QVariant& any) { return any.toString().remove(' ').toLower(); };
    bool same = false;
    // If the text can't be read as this type, the refusal ends the lambda early and same stays
    // false. A value that a box took in silence from such a text is therefore reported.
    RefusalOf([&] {
        const QVariant meant = Normal(type, TypedValue(type, text));
        same = type == Type::Text ? plain(meant) == plain(value) : meant == value;
    });
    return same;
}
}

TEST_P(TypedTexts, AreTakenWholeOrRefused)
{
    // Each text strains some kind of box: a number with gaps, a long line, a third decimal, and a
    // day that February doesn't have.
    const QStringList texts{"4821 7734 9056", "Flat No 1203, B Wing, Ganesh Heights Housing Society, Nashik Road, Nashik", "172.545", "31/2/2020"};
    QStringList wrong;
    int asked = 0;
    // Setting the variable DIALOG to an entity's name limits the walk to that one dialog.
    const QString only = qEnvironmentVariable("DIALOG");
    for (const Entity* entity : screens.Entities()) {
        if (entity->report || !entity->HasRecord() || entity->pages.empty() || (!only.isEmpty() && entity->name != only)) continue;
        for (const QString& text : texts) {
            EntityDialog dialog(screens, *entity);
            // A dialog that refuses to begin a new record does so whatever the text, so the other
            // texts are dropped as well.
            if (!RefusalOf([&] { dialog.FormRefresh(); }).isEmpty()) break;
            ShowOnTop(dialog);
            for (const Page& page : entity->pages)
                EachBox(page.fields, [&](const Field& field) {
                    dialog.BeginAt(field.column);
                    // The box may be destroyed by what typing or Tab sets off. QPointer becomes
                    // null then, and isRefused below tests it again.
                    const QPointer<ListBox> box = qobject_cast<ListBox*>(QApplication::focusWidget());
                    const QString column = EntityModule::ColumnOf(field.column);
                    if (!box || box->objectName() != column || !box->isEnabled() || box->isReadOnly() || field.Is(Secret) || column == entity->number)
                        return;    // A number that is free is replaced by the next one.
                    ++asked;
                    answers.said.clear();
                    box->selectAll();
                    TypeText(text);
                    PressKey(Qt::Key_Tab);
                    // The value is read after Tab, because leaving the box is what hands its text
                    // to the record.
                    RecordSet& set = dialog.Module().SetOf(field.column);
                    const QVariant value = set.Current().Value(column);
                    const bool isRefused = box && box->property("refused").toBool() && box->text() == text;
                    // Three outcomes are right: the box keeps the text and is marked as refused, a
                    // message was given, or the record says what was typed. What remains is a
                    // silent change, as if "172.545" became "172.55".
                    if (!isRefused && answers.said.isEmpty() && !Says(value, set.ColumnType(set.ColumnIndex(column)), text))
                        wrong << entity->name + ' ' + field.column + ": \"" + text + "\" became \"" +
                                     (value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText() : value.toString()) + '"';
                    if (isRefused) {
                        box->clear();
                        // Qt sends textEdited for a user's edits but not for clear(), so it is
                        // sent by hand. The emptied box can then be left for the next one.
                        emit box->textEdited({});
                        PressKey(Qt::Key_Tab);
                    }
                });
            dialog.Module().FormRefresh();
        }
    }
    // Guards the walk itself: if the focus stopped reaching the boxes, wrong would be empty and
    // the test would pass without having typed anything.
    EXPECT_GT(asked, 500);
    EXPECT_TRUE(wrong.isEmpty()) << qPrintable(wrong.join('\n'));
}

TEST_P(TypedTexts, AreTakenWholeOrRefusedByCells)
{
    QStringList wrong;
    int asked = 0;
    // Needs the dialog on top, as OpenCell must put the focus into the cell's box. A cell without
    // such a box is passed over and not counted.
    const auto type = [&](GridCells& cells, Row row, const Field& cell, const QString& text) {
        cells.OpenCell(row, cell.column);
        const QPointer<ListBox> box = qobject_cast<ListBox*>(QApplication::focusWidget());
        if (!box || box->objectName() != cell.column || cell.column.endsWith("InternalNo")) return;    // It has the key of what is named.
        ++asked;
        answers.said.clear();
        box->selectAll();
        TypeText(text);
        PressKey(Qt::Key_Tab);
        const QVariant value = row.Value(cell.column);
        if (answers.said.isEmpty() && !Says(value, row.In().ColumnType(row.In().ColumnIndex(cell.column)), text))
            wrong << row.In().Description() + ' ' + cell.column + ": \"" + text + "\" became \"" + value.toString() + '"';
        // Drops the cell's editor once the value has been compared, so the next text starts from a
        // newly opened cell.
        cells.Forget();
    };
    for (const Entity* entity : screens.Entities()) {
        if (entity->report || !entity->HasRecord() || entity->pages.empty()) continue;
        EntityDialog dialog(screens, *entity);
        if (!RefusalOf([&] { dialog.FormRefresh(); }).isEmpty()) continue;
        ShowOnTop(dialog);
        for (const Page& page : entity->pages)
            EachGrid(page.fields, [&](const Field& grid) {
                dialog.BeginAt(grid.column);
                const auto* shown = dialog.findChild<Grid*>(EntityModule::ColumnOf(grid.column));
                auto* cells = shown && shown->isVisible() ? shown->findChild<GridCells*>() : nullptr;
                // A grid may be missing, or stand hidden when the focus is sent to it; neither can
                // be typed into.
                if (!cells) return;
                for (const Field& cell : grid.fields)
                    for (const QString text : {"Flat No 1203, B Wing, Ganesh Heights Housing Society, Nashik Road, Nashik", "172.545", "31/2/2020"})
                        RefusalOf([&] {
                            RecordSet& set = dialog.Module().Set(grid.column);
                            // The first line is used again for each cell and text; a line is added
                            // only while the grid is empty.
                            type(*cells, set.Count() ? set.At(0) : set.Add(), cell, text);
                        });
            });
        dialog.Module().FormRefresh();
    }
    EXPECT_GT(asked, 30);
    EXPECT_TRUE(wrong.isEmpty()) << qPrintable(wrong.join('\n'));
}

// Whoever types over a value what stood there already changes nothing.
TEST_P(TypedTexts, AStoredValueTypedAgainLeavesItsRecordAsItWas)
{
    QStringList wrong;
    int asked = 0;
    // Puts back into the focused box exactly what it shows. A box that is read-only, disabled or
    // hides its characters is passed over.
    const auto typeAgain = [&](EntityDialog& dialog, Row row, const QString& column) {
        const QPointer<ListBox> box = qobject_cast<ListBox*>(QApplication::focusWidget());
        if (!box || box->objectName() != column || !box->isEnabled() || box->isReadOnly() || box->echoMode() != QLineEdit::Normal) return;
        ++asked;
        answers.said.clear();
        const QString text = box->text();
        // Typing into a box may bring up another record. The key is kept to notice that, and to
        // find the way back after a failure.
        const QVariant record = dialog.Module().Key();
        box->selectAll();
        // With nothing to paste, an empty box gets the Delete key instead.
        if (text.isEmpty()) {
            PressKey(Qt::Key_Delete);
        } else {
            QGuiApplication::clipboard()->setText(text);
            box->paste();
        }
        for (int i = 0; i < 2 && QApplication::focusWidget() == box; ++i) PressKey(Qt::Key_Tab);    // The first may only tell namesakes apart.
        if (dialog.Module().Key() == record && !dialog.Module().Changed() && answers.said.isEmpty()) return;
        wrong << row.Table() + ' ' + record.toString() + ' ' + column + ": \"" + text + "\" " + answers.said.join(" / ");
        // Shows the record afresh, so that one failure doesn't make the following boxes look
        // changed as well.
        RefusalOf([&] { dialog.FormShowRecord(record); });
    };
    const QString only = qEnvironmentVariable("DIALOG");
    for (const Entity* entity : screens.Entities()) {
        if (entity->report || !entity->HasRecord() || entity->pages.empty() || entity->list.sql.isEmpty() ||
            (!only.isEmpty() && entity->name != only))
            continue;
        RecordSet list(db, entity->list.sql);
        list.Open(RegisterFilter(entity->list).WideOpen());
        const QString key = Schema::Get().Find(entity->MainTable()->name)->Keys()[0]->name;
        // Takes at most four records spread over the list: of 10 the step is 10 / 4 + 1 = 3, which
        // gives 0, 3, 6 and 9; of 3 the step is 1, which gives them all.
        for (int i = 0; i < list.Count(); i += list.Count() / 4 + 1) {
            if (!list.At(i).Has(key)) continue;
            EntityDialog dialog(screens, *entity);
            if (!RefusalOf([&] { dialog.FormShowRecord(list.At(i).Value(key)); }).isEmpty()) break;
            ShowOnTop(dialog);
            for (const Page& page : entity->pages) {
                EachBox(page.fields, [&](const Field& field) {
                    dialog.BeginAt(field.column);
                    typeAgain(dialog, dialog.Module().SetOf(field.column).Current(), EntityModule::ColumnOf(field.column));
                });
                EachGrid(page.fields, [&](const Field& grid) {
                    dialog.BeginAt(grid.column);
                    const auto* shown = dialog.findChild<Grid*>(EntityModule::ColumnOf(grid.column));
                    auto* cells = shown && shown->isVisible() ? shown->findChild<GridCells*>() : nullptr;
                    for (const Field& cell : grid.fields) {
                        // What the grid shows first needn't be the set's first row: Rows() holds
                        // positions in the set. Without a visible grid the line is an empty Row,
                        // and the test below it then also keeps the null cells from being used.
                        const Row line =
                            cells && shown->Shown().Rows().size() ? dialog.Module().Set(grid.column).At(shown->Shown().Rows()[0]) : Row();
                        if (!line || cell.Is(Hidden)) continue;
                        cells->OpenCell(line, cell.column);
                        typeAgain(dialog, line, cell.column);
                        cells->Forget();
                    }
                });
            }
            dialog.Module().FormRefresh();
        }
    }
    EXPECT_GT(asked, 500);
    EXPECT_TRUE(wrong.isEmpty()) << qPrintable(wrong.join('\n'));
}

// He isn't offered any more. Creating him, as the program asked, would enter him twice.
TEST_P(TypedTexts, WhoStoodThereCanBeTypedAgainOnceHeIsOutOfUse)
{
    // A policy whose proposer is out of use, so that the record holds a person who is missing from
    // the choice.
    const int policy =
        db.Int("select min(PolicyPropInternalNo) from PolicyProposal join Member on MemberInternalNo = ProposerInternalNo where InUse = 0");
    EntityDialog dialog(screens, *screens.Find("Policy"));
    dialog.FormShowRecord(policy);
    ShowOnTop(dialog);
    const Row row = dialog.Module().Set().Current();
    const QVariant stored = row.Value("ProposerInternalNo");
    const QString name = db.Value("select Name from Member where MemberInternalNo = :stored", {{"stored", stored}}).toString();
    // First a name that exactly one member in use bears, which must replace the proposer, then the
    // old name, which must bring the stored key back. A name borne twice would raise the question
    // of which one is meant.
    for (const QString& typed : {db.Value("select Name from Member where InUse = 1 group by Name having count(*) = 1 order by 1").toString(), name}) {
        dialog.BeginAt("ProposerInternalNo");
        EnterText(typed);
        // Both sides are false for the other name and true for the stored one.
        EXPECT_EQ(row.Value("ProposerInternalNo") == stored, typed == name);
    }
    EXPECT_EQ(answers.said, QStringList());
}
