/*
 * Runs the main window on the book that the base class fills, so that tests work through menus,
 * keys and buttons and then read the screen or the tables. The constructor closes the fixture's
 * own connection and leads the program to the same data, by a copied file or by a connection file,
 * so later queries go through Db(). Pages are opened first, then read with Shown or changed with
 * Add, and Stored tells what reached the tables.
 */
#pragma once
#include "clients/policies/PolicyBook.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/editors/Values.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "programs/MainScreens.h"
#include "shell/PageStack.h"
#include "shell/TfrmMain.h"
#include "support/Keys.h"
#include <QLineEdit>
#include <QPushButton>

// The main window on the book of one client, for tests that work in it by keys and clicks.
class Road : public PolicyBook {
protected:
    Road()
    {
        ApplyLook(*qApp);
        WriteRegValue("LastVersionUsed", Database::Version);
        WriteRegValue("Due", 0);
        // A counter that is already at 100 or more keeps its value, so no key is given twice.
        db->Run("update IdGenerator set Id = 100 where Id < 100");    // past the keys of the book's own rows
        const DatabasePlace place = db.Place();
        // Closed before the file is copied, while the place was noted beforehand for both
        // branches.
        db.Close();
        if (place.server.isEmpty()) {
            WriteRegValue("ConnectionFile1", "");
            // QFile::copy does not overwrite, so a file left by an earlier test has to go first.
            QFile::remove(DataFolder() + "/Trivenska.db");
            QFile::copy(place.file, DataFolder() + "/Trivenska.db");
        } else {
            const QString file = DataFolder() + "/office.ini";
            ReplaceFile(file, ("[General]\nServerName=" + place.server + "\nDatabaseName=" + place.name + '\n').toUtf8());
            WriteRegValue("ConnectionFile1", file);
        }
        window.Start();
        EXPECT_EQ(Db().Place().server, place.server) << "the program works on the engine under test";
        window.showNormal();
        window.resize(1440, 900);
        Activate();
    }
    // Otherwise the next test would start on the server of this one.
    ~Road() override { WriteRegValue("ConnectionFile1", ""); }

    void Activate()    // as a window manager does once a dialog has closed
    {
        window.activateWindow();
        QApplication::processEvents();
    }
    TfrmBase* Page() { return window.findChild<PageStack*>()->Active(); }
    // What the list on the page in sight shows in some columns, row by row.
    QString Shown(const QStringList& columns)
    {
        // Goes through the rows, and in each through the columns in the order asked for: two rows
        // with PolicyNo and FUP give number, date, number, date. A column that the list lacks adds
        // nothing.
        const Lines& lines = Page()->findChild<Grid*>()->Shown();
        QStringList texts;
        for (const int row : lines.Rows())
            for (const QString& column : columns)
                for (size_t c = 0; c < lines.Columns().size(); ++c)
                    if (lines.Columns()[c].column == column) texts << lines.Text(row, int(c));
        return texts.join(' ');
    }
    QString Register(const QString& name, Qt::Key letter, const QStringList& columns)
    {
        Activate();
        name.startsWith("Family") ? ChooseEntry(Qt::Key_G, {"Masters", name}) : ChooseEntry(Qt::Key_G, {name});
        // A zero letter leaves the list as it opens.
        if (letter) PressKey(letter, Qt::ControlModifier);
        KeepPicture(window, "road-" + name);
        return Shown(columns);
    }
    QString Home()
    {
        TSignalClient().Send(Signal::Home);
        return Shown({"PolicyNo", "FUP"});
    }
    static QString Stored(const QString& sql)
    {
        RecordSet rows(Db(), sql);
        rows.Open();
        QStringList texts;
        for (int row = 0; row < rows.Count(); ++row)
            for (int column = 0; column < rows.columnCount(); ++column) texts << ShownText({"", ""}, rows.Value(row, column));
        return texts.join(' ');
    }

    void Click(const QString& button)
    {
        // Hidden buttons may have the same text, so the first visible one is taken.
        for (QPushButton* b : Page()->findChildren<QPushButton*>())
            if (b->text() == button && b->isVisible()) return QTest::mouseClick(b, Qt::LeftButton);
        FAIL() << "There is no button " << button.toStdString();
    }
    static QLineEdit* Box(const QString& column) { return TopWindow()->findChild<QLineEdit*>(column); }
    // Goes on with Tab to each field and types there.
    static void Type(const std::vector<std::pair<QString, QString>>& texts)
    {
        for (const auto& [column, text] : texts) {
            // At most 30 steps, so a field that Tab does not reach fails the test instead of
            // keeping it in the loop.
            for (int i = 0; i < 30 && Focused() != column; ++i) PressKey(Qt::Key_Tab);
            ASSERT_EQ(Focused(), column);
            EnterText(text);
        }
    }
    // In the register in sight.
    static void Add(const std::vector<std::pair<QString, QString>>& texts)
    {
        // Arranged before the button is pressed, because the press opens the window in which this
        // runs. Escape then leaves the window after the record was added.
        InNextWindow([&] {
            Type(texts);
            PressButton(Qt::Key_A);
            PressKey(Qt::Key_Escape);
        });
        PressButton(Qt::Key_A);
    }

    TfrmMain window{AddMainScreens};
};
