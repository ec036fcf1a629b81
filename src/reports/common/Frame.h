#pragma once
#include "platform/print/Table.h"
#include "reports/common/LetterHead.h"

// What stands around lists and letters.
namespace reports {

// The words that reports are declared with.
using print::Add, print::Begin, print::Block, print::Blocks, print::Cell, print::Column, print::Foot, print::Group, print::MakeTable, print::OnePer,
    print::Report, print::Role;
inline constexpr auto Portrait = QPageLayout::Portrait, Landscape = QPageLayout::Landscape;

// Letterhead, title and today's date on the first page, and again where a group begins a new run of pages; captions and page numbers at
// the foot, below the note. Throws when there is no letterhead.
Report ListReport(const QString& title, QPageLayout::Orientation orientation, Blocks body, const QString& note = {});
// Repeats letterhead and title on every page of such a report.
void HeadEveryPage(Report& report);
// Wider margins and the same foot. Each letter brings its own letterhead.
Report LetterReport(const QString& name, Blocks letters);

// Of letters:
Block Boxed(const QString& title);
Block Dated();
// Names a letter, a form or a data sheet above its further pages.
Blocks Continued(const QStringList& names);
Block Addressed(const QString& name, const QStringList& address);
// Captions with their values under a heading, so many in a line.
Block Section(const QString& heading, std::vector<std::pair<QString, Cell>> fields, int across = 1);

struct Letter {
    QString title, to;
    QStringList address;
    QString greeting = "Dear Sir/Madam,";
    QString opening{};
    Blocks body{};
    QString regards{};      // Without them the letter is not signed.
    bool ownPage = true;    // Else it follows the one before, but stays together.
};

// Puts letters on the agent's letterhead. Throws when there is none.
struct Stationery {
    Stationery();
    Block Write(const Letter& letter) const;

    Block letterhead;
    QString signature;
};

}
