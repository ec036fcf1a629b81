#pragma once
#include "platform/forms/Dialog.h"
#include "platform/print/Pages.h"
class QCheckBox;
class QLineEdit;
class QRadioButton;

// Writes a report, or some of its pages, to a file of one of nine kinds.
class ExportDialog : public Dialog {
    Q_OBJECT
public:
    ExportDialog(const print::Pages& pages, int current, QWidget* parent);

private:
    void Generate();

    const print::Pages& pages;
    const int current;
    QRadioButton *all, *one, *some;
    QLineEdit *range, *file;
    QCheckBox* open;
};

// Asks where to write; a name without an ending gets that of the kind chosen.
QString AskForFile(QWidget* parent, const QString& name, const QString& kinds);
// With the programs that the system has for them.
void OpenFiles(const QStringList& files);
