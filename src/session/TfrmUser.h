/*
 * Declares the register of users and the dialog that adds to it. Both keep only a reference to the
 * Database, which must outlive them.
 */
#pragma once
#include "platform/data/RecordSet.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/dialogs/Dialog.h"
class Grid;
class ListBox;
class QLineEdit;

// The register of those who may log in.
class TfrmUser : public TfrmBase {
    Q_OBJECT
public:
    explicit TfrmUser(Database& db, QWidget* parent = nullptr);
    void Reload() override;

private:
    void Add();
    void Delete();

    Database& db;
    // The grid shows this set, so it is kept as long as the window.
    RecordSet users;
    Grid* grid;
    QPushButton* remove;
};

// Enters one after the other.
class TfrmUserDlg : public Dialog {
    Q_OBJECT
public:
    explicit TfrmUserDlg(Database& db, QWidget* parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void FormSave();
    void FormRefresh();

    Database& db;
    ListBox* name;
    QLineEdit *password, *confirm;
};
