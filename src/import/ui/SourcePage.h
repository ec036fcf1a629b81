#pragma once
#include "import/sources/OtherProgram.h"
#include "import/ui/Panel.h"
class FileBox;
class QButtonGroup;
class QCheckBox;
class QLabel;
class QStackedWidget;

namespace importing {

// The wizard's first page: the kind of source and its file.
class SourcePage : public QWidget {
    Q_OBJECT
public:
    SourcePage();

    bool IsDataFile() const;
    bool IsSalarySavings() const;
    bool IsDevelopmentOfficer() const;
    QString File() const;
    void ChooseDataFile(const QString& file);
    // Reads the file unless that has been done. Throws a DatabaseError if it can't be read, and Abort without its password.
    void Read();
    // Differs whenever something else was read.
    const QString& Edition() const { return edition; }
    QDate SavedOn() const;    // When the file was last changed.

    QStringList lines;    // Of a data file.
    OtherBook other;      // Of another program's database.

signals:
    void Changed();
    void PortalChosen();

private:
    enum Kind { DataFile, Magic, Bix, Portal };
    void FollowKind();
    void Forget();

    QButtonGroup* kinds;
    QCheckBox *salarySavings, *developmentOfficer;
    FileBox* file;
    QStackedWidget* views;
    QPlainTextEdit* text;
    SourceGrid* grid;
    QLabel* total;
    QString edition;
};

}
