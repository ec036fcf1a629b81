/*
 * Lays out a report's settings as form pages above a row of buttons and turns the choices into a
 * report. Confirm makes the pages take over what is being typed and then calls showReport, which
 * must be set before OK is pressed. Make refuses picked records that no longer exist, then hands
 * the module's current row to the entity. Spread counts the columns that fit and keeps their width
 * in wanted, which sizeHint gives to the surrounding layout.
 */
#include "platform/forms/preview/ReportSettings.h"
#include "platform/forms/dialogs/FormPages.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/Editors.h"
#include "platform/forms/look/Look.h"
#include "platform/print/Report.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QPushButton>
#include <QStyle>

using namespace entity;

namespace {
// The scroll bar is counted once, whatever the columns: with panels of 300 and a bar of 16, two
// columns take 616 and none take 16.
int WidthOf(int columns) { return columns * Form::WidthOfPanel() + QApplication::style()->pixelMetric(QStyle::PM_ScrollBarExtent); }

// A record that was chosen may have been deleted since, or joined with another.
void RefuseDeleted(const Fields& fields, const Editor::Place& place)
{
    const Row chosen = place.module.Set().Current();
    for (const Field& field : fields) {
        if (field.column.isEmpty()) RefuseDeleted(field.fields, place);
        // Zero means that nothing was picked, and a field whose condition does not hold for this
        // row doesn't count, so neither is refused.
        if (!field.pick || !chosen.Int(field.column) || (field.only && !field.only->holds(chosen))) continue;
        Refuse(ShownText(field, place, chosen).isEmpty(), field.unlisted ? field.unlisted->why(chosen, {}) : "This record does not exist any more",
               field.column);
    }
}
}

ReportSettings::ReportSettings(Database& db, const Entity& report, Screens& screens, QWidget* parent)
    : QWidget(parent), screens(screens), module(MakeModule(db, report)), pages(new FormPages({*module, screens}, Form::PanelWidth)),
      bottom(new QWidget), wanted(WidthOf(1))
{
    setMinimumWidth(wanted);
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    look::SetGround(this, look::paper);
    look::SetGround(bottom, look::canvas);
    auto* row = new QHBoxLayout(bottom);
    row->setContentsMargins(20, 12, 20, 12);
    std::vector<QWidget*> buttons;
    const auto add = [&](const QString& text, const QString& icon, look::Kind kind, const std::function<void()>& press) {
        QPushButton* button = look::Button(Tr(text), icon, kind);
        button->setMinimumWidth(84);
        connect(button, &QPushButton::clicked, this, press);
        row->addWidget(button);
        buttons.push_back(button);
    };
    // These work on the report as it is chosen now.
    for (const Button& button : module->entity.list.buttons)
        add(button.caption, button.icon, look::Plain, [this, &button, &screens] {
            // Confirm comes first, so the action gets a row that holds what was being typed, and
            // doesn't run if that was refused or no report came of it.
            if (Confirm()) Try([&] { button.press(Chosen(), screens); });
        });
    row->addStretch();
    add("&OK", {}, look::Main, [this] { Confirm(); });
    add("&Cancel", {}, look::Plain, [this] { Cancel(); });
    // The pages get OK and Cancel first, while the row on screen keeps its order: Print, OK,
    // Cancel becomes OK, Cancel, Print.
    std::rotate(buttons.begin(), buttons.end() - 2, buttons.end());
    pages->SetButtons(buttons);

    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addWidget(pages, 1);
    all->addWidget(bottom);
    // A report ticks what it leaves out while it is written, maybe in another language.
    connect(module.get(), &EntityModule::Waved, pages, [this, language = LanguageCode()] {
        const InLanguage speaking(language);
        pages->Follow();
    });
    module->FormRefresh();
    pages->Follow();
}

ReportSettings::~ReportSettings() = default;

Row ReportSettings::Chosen() const { return module->Set().Current(); }

print::Report ReportSettings::Make() const
{
    for (const Page& page : module->entity.pages) RefuseDeleted(page.fields, {*module, screens});
    return module->entity.report(Chosen());
}

bool ReportSettings::Confirm()
{
    module->Base().Hear();    // What other desks have entered may lie below a tick.
    return pages->TakeOver() && showReport();
}

// What is being typed goes. Else it would be checked when the panel is no longer in sight.
void ReportSettings::Cancel()
{
    pages->Forget();
    pages->Follow();
    emit Closed();
}

void ReportSettings::GoTo(const QString& field) { pages->GoTo(field); }

// Needs a parent that has a layout. The flag stays set, so from here on Spread counts no free
// room.
void ReportSettings::StandBesideReport()
{
    isBesideReport = true;
    Spread();
    parentWidget()->layout()->activate();    // Its pages are fitted into what is left.
}

void ReportSettings::Spread()
{
    const int room = isBesideReport || !parentWidget() ? 0 : parentWidget()->width();
    // With panels of 300, a parent 1000 wide passes the test for 900, and the height above the
    // buttons is the limit. One of 800 fails, and the height counts as unlimited.
    const bool hasRoom = room >= 3 * Form::WidthOfPanel();
    wanted = WidthOf(pages->SpreadIn({room - WidthOf(0), hasRoom ? height() - bottom->sizeHint().height() : QWIDGETSIZE_MAX}));
    updateGeometry();
}

void ReportSettings::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    Spread();
}

void ReportSettings::focusInEvent(QFocusEvent*)
{
    pages->Begin();
    pages->BeginAt(module->entity.beginAt);
}

void ReportSettings::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape) return Cancel();
    if (!pages->Takes(*event)) QWidget::keyPressEvent(event);
}

// True tells Qt that the focus has been dealt with, so Tab follows MoveOn and not Qt's own chain.
bool ReportSettings::focusNextPrevChild(bool next)
{
    pages->MoveOn(next);
    return true;
}
