/*
 * Checks how the application's look draws and changes Qt's own controls. Applying it to the
 * running application before each test lets plain Qt widgets take it on, and the tests then
 * measure them or send them events. One large sheet shows the controls side by side, keeps a
 * picture of them and compares their heights. The others each take one habit: the colour of icons,
 * the width of a file's time, the wheel, the space bar, a button with a menu, and digits typed in
 * Indian scripts.
 */
#include "platform/forms/look/Look.h"
#include "platform/forms/look/Controls.h"
#include "platform/system/Resource.h"
#include "support/Pictures.h"
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>
#include <QTabBar>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QTreeView>
#include <gtest/gtest.h>

namespace {
class Look : public testing::Test {
protected:
    // Done anew for each test, before its widgets are made.
    Look() { ApplyLook(*qApp); }
};

// Rows of controls, each under its name.
class Sheet : public QWidget {
public:
    Sheet() : all(new QVBoxLayout(this)) { all->setSpacing(12); }
    QHBoxLayout* Row(const QString& title)
    {
        auto* head = new QLabel(title);
        head->setFont(look::Font(13, true));
        all->addWidget(head);
        auto* row = new QHBoxLayout;
        row->setSpacing(16);
        // Joining the sheet's own layout gives the controls added to the row the sheet as their
        // parent, so they are deleted with it and no test has to do so.
        all->addLayout(row);
        return row;
    }
    QVBoxLayout* all;
};

QLineEdit* Text(const QString& value)
{
    auto* box = new QLineEdit(value);
    // One width for all the fields, so that they differ in the picture by their state alone.
    box->setFixedWidth(170);
    return box;
}
}

TEST_F(Look, PartsSheet)
{
    Sheet sheet;
    auto* row = sheet.Row("Buttons");
    auto* main = look::Button("&Add", "add", look::Main);
    auto* plain = look::Button("&Modify", "edit");
    auto* focus = look::Button("&Delete", "delete");
    auto* off = look::Button("&Modify", "edit");
    off->setEnabled(false);
    auto* flat = look::Button("Reminder", "bell", look::Flat);
    auto* on = look::Button("Group Box", "group", look::Flat);
    on->setCheckable(true);
    on->setChecked(true);
    for (auto* b : {main, plain, focus, off, flat, on, look::Button("...", {}, look::Aside)}) row->addWidget(b);
    row->addStretch();

    row = sheet.Row("Fields");
    QLineEdit *text = Text("Sunita Ramesh Patil"), *chosen = Text("Sunita Ramesh Patil"), *refused = Text("31/02/2026"), *readOnly = Text("15"),
              *empty = Text("");
    look::SetRefused(refused, true);
    readOnly->setReadOnly(true);
    empty->setPlaceholderText("Search");
    auto* disabled = Text("Accident Benefit");
    disabled->setEnabled(false);
    for (auto* box : {text, chosen, refused, readOnly, disabled, empty}) row->addWidget(box);
    row->addStretch();
    row = sheet.Row("Look-ups");
    auto *list = new QComboBox, *typed = new QComboBox, *offList = new QComboBox;
    for (auto* box : {list, typed, offList}) {
        box->addItems({"Jeevan Labh", "Jeevan Anand"});
        box->setFixedWidth(170);
        row->addWidget(box);
    }
    typed->setEditable(true);
    offList->setEnabled(false);
    row->addStretch();

    row = sheet.Row("Ticks, choices and a link");
    auto* tick = new QCheckBox("ECS");
    tick->setChecked(true);
    auto* radio = new QRadioButton("Detailed");
    radio->setChecked(true);
    auto* offTick = new QCheckBox("Cash Option");
    offTick->setEnabled(false);
    for (QWidget* w : std::initializer_list<QWidget*>{tick, new QCheckBox("NEFT Submitted"), offTick, radio, new QRadioButton("Page Saving"),
                                                      new LinkLabel("Suggested Premium :")})
        row->addWidget(w);
    row->addStretch();

    row = sheet.Row("One of a few");
    auto* few = new Segments({"Today's", "Next 7 days", "Next 15 days", "Next 30 days", "Next 45 days"});
    few->Choose(1);
    row->addWidget(few);
    row->addStretch();

    row = sheet.Row("Pages of a dialog");
    auto* tabs = new QTabBar;
    // A doubled ampersand shows as one; a single one would mark a shortcut letter.
    for (auto* page : {"Main", "Agency && Nominee", "Unit Details"}) tabs->addTab(page);
    tabs->setDrawBase(false);
    tabs->setExpanding(false);
    auto* strip = new QWidget;
    strip->setAutoFillBackground(true);
    // The tabs have no base line of their own here, so the strip behind them is filled with the
    // canvas colour.
    strip->setPalette(QPalette(look::canvas));
    auto* inStrip = new QHBoxLayout(strip);
    inStrip->setContentsMargins(8, 4, 8, 0);
    inStrip->addWidget(tabs);
    row->addWidget(strip);

    row = sheet.Row("Long work");
    auto* bar = new QProgressBar;
    bar->setValue(42);
    auto* scroll = new QScrollBar(Qt::Horizontal);
    scroll->setRange(0, 100);
    // The length of the handle follows from the page step: 80 of 100 + 80, a little under half of
    // the bar.
    scroll->setPageStep(80);
    row->addWidget(bar);
    row->addWidget(scroll);

    auto* icons = new QGridLayout;
    sheet.Row("Icons");
    sheet.all->addLayout(icons);
    int count = 0;
    for (const QString& file : ResourceNames("icons")) {
        auto* picture = new QLabel;
        const QString name = file.section('.', 0, 0);
        picture->setPixmap(Icon(name).pixmap(QSize(18, 18), sheet.devicePixelRatio()));
        picture->setAlignment(Qt::AlignCenter);
        auto* caption = new QLabel(name);
        caption->setAlignment(Qt::AlignCenter);
        // Each icon takes two grid rows, the picture above its name, and 14 stand side by side.
        // Number 14, counted from 0, begins the next pair: its picture is in row 2 and its name in
        // row 3, both in column 0.
        icons->addWidget(picture, count / 14 * 2, count % 14);
        icons->addWidget(caption, count / 14 * 2 + 1, count % 14);
        ++count;
    }
    sheet.show();
    sheet.activateWindow();
    // Comes after the window is active, so that the picture shows this field as the one being
    // typed in.
    chosen->setFocus();
    // The layout has to be done and the controls drawn before the picture is taken and the heights
    // are read.
    QApplication::processEvents();
    KeepPicture(sheet, "parts");

    // Fields and buttons of one row stand level, and flat buttons fit between them.
    EXPECT_EQ(text->height(), 32);
    EXPECT_EQ(main->height(), text->height());
    EXPECT_EQ(list->height(), text->height());
    EXPECT_EQ(flat->height(), 30);
    EXPECT_EQ(look::RowHeight(), 28);
}

TEST_F(Look, IconsTakeTheColourAsked)
{
    for (const QString& file : ResourceNames("icons")) {
        // At a ratio of 2 an icon of 18 by 18 has 36 by 36 real pixels.
        const QImage image = Icon(file.section('.', 0, 0), look::red).pixmap(QSize(18, 18), 2).toImage();
        ASSERT_EQ(image.size(), QSize(36, 36));
        int inked = 0, other = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (const QColor at = image.pixelColor(x, y); at.alpha() == 255) ++(std::abs(at.red() - look::red.red()) < 4 ? inked : other);
        // Without this an icon that came out empty would pass, having no pixel of another colour
        // either.
        EXPECT_GT(inked, 20) << qPrintable(file);
        EXPECT_EQ(other, 0) << qPrintable(file);
    }
}

// Backups of one day differ only in their time.
TEST_F(Look, TheFileDialogShowsTheWholeTimeOfAFile)
{
    const QTemporaryDir folder;
    // Opening the file for writing makes it, empty, and it is closed again at the end of this
    // line.
    QFile(folder.filePath("Trivenska.Bak")).open(QFile::WriteOnly);
    QFileDialog dialog(nullptr, {}, folder.path());
    // Qt's own dialog is needed, since a native one has no tree view to look into.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.show();
    const auto* files = dialog.findChild<QTreeView*>("treeView");
    // The dialog's model reads the folder in the background, so the row may come some time after
    // the dialog is shown.
    EXPECT_TRUE(QTest::qWaitFor([&] { return files->model()->rowCount(files->rootIndex()) == 1; }));
    QApplication::processEvents();
    // The model of Qt's file dialog has name, size, type and time of change in this order, counted
    // from 0.
    constexpr int modified = 3;
    const QString time = files->model()->index(0, modified, files->rootIndex()).data().toString();
    // The column must be wider than the bare text, or the time would be cut off with dots.
    EXPECT_GT(files->columnWidth(modified), files->fontMetrics().horizontalAdvance(time)) << qPrintable(time);
}

TEST_F(Look, TheWheelChoosesNothingInAClosedList)
{
    QComboBox box;
    box.addItems({"All", "Call first"});
    // One notch downwards, which would take a plain combo box from "All" to "Call first".
    QWheelEvent wheel({5, 5}, box.mapToGlobal(QPoint(5, 5)), {}, {0, -120}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&box, &wheel);
    EXPECT_EQ(box.currentText(), "All");
}

TEST_F(Look, TheSpaceBarTicksALineOnceHoweverLongItIsHeld)
{
    QListWidget list;
    auto* line = new QListWidgetItem("Anil Rao", &list);
    line->setCheckState(Qt::Unchecked);
    list.setCurrentItem(line);
    list.show();
    // The first press is a real one, the rest are what the keyboard repeats while the key is down.
    // The tick is looked at after each, since a line that changed with every repeat would be
    // ticked again after the third event.
    for (const bool isHeld : {false, true, true, true}) {
        QKeyEvent blank(QEvent::KeyPress, Qt::Key_Space, {}, " ", isHeld);
        QApplication::sendEvent(&list, &blank);
        EXPECT_EQ(line->checkState(), Qt::Checked);
    }
}

TEST_F(Look, AButtonWhoseMenuTheMouseHasLeftIsNotLitAnyMore)
{
    QPushButton button("SMS");
    button.move(200, 200);
    button.show();
    QCursor::setPos(0, 0);
    QApplication::processEvents();
    // Set by hand, with the cursor far off in the corner: the state a button is left in when its
    // menu opened under the mouse and the mouse then went away.
    button.setAttribute(Qt::WA_UnderMouse);
    QMenu menu;
    QAction* entry = menu.addAction("Premium Due", [&] { EXPECT_FALSE(button.underMouse()) << "while the entry is at work"; });
    // Has to be arranged beforehand, because OpenMenu comes back when the menu is closed. The
    // timer runs inside the menu's own loop.
    QTimer::singleShot(0, &menu, [&] {
        menu.setActiveAction(entry);
        QTest::keyClick(&menu, Qt::Key_Return);
    });
    // The button is looked at twice, by the entry while it runs and again once the menu is gone.
    EXPECT_EQ(OpenMenu(menu, button, {0, 50}), entry);
    EXPECT_FALSE(button.underMouse());
}

TEST_F(Look, NumbersMayBeTypedOnAnIndianKeyboard)
{
    const struct {
        // An empty field turns Devanagari and Gujarati digits into 0 to 9, with the signs between
        // them kept. Behind Marathi words the digits stay as typed, so १२ is still १२ after घर
        // क्र.
        QString before, typed, text;
    } cases[] = {{"", "२९/१२/२०२६", "29/12/2026"}, {"", "૫૦,૦૦૦", "50,000"}, {"घर क्र. ", "१२", "घर क्र. १२"}};
    // Some keyboards send a key for each letter, others have an input method hand over finished
    // text. Both ways must end in the same text.
    for (const bool composed : {false, true})
        for (const auto& c : cases) {
            QLineEdit box(c.before);
            // The box isn't shown, and showing is what would otherwise have the style polish it.
            box.ensurePolished();
            // Letter by letter, as a person types, so each digit is judged by what stands in the
            // box at that moment.
            for (const QChar letter : c.typed) {
                QKeyEvent key(QEvent::KeyPress, letter.unicode(), Qt::NoModifier, letter);
                QInputMethodEvent input;
                input.setCommitString(letter);
                QCoreApplication::sendEvent(&box, composed ? static_cast<QEvent*>(&input) : &key);
            }
            EXPECT_EQ(box.text(), c.text) << composed;
        }
}
