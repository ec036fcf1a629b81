#pragma once
#include "platform/forms/dialogs/Dialog.h"
class DocumentView;
class QTreeWidget;

// Shows, prints and exports the insurer's forms. They are the files Forms/<group>/<key> <name>.pdf of the data folder.
class TrfmLICForm : public Dialog {
    Q_OBJECT
public:
    explicit TrfmLICForm(QWidget* parent = nullptr);
    void ShowForm(int key, const QString& name);

private:
    QString ChosenFile() const;    // Empty while no form is chosen.
    QByteArray Content() const;

    QTreeWidget* tree;
    DocumentView* view;
};
