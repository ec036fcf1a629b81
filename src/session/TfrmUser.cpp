/*
 * Lists those who may log in, and adds or deletes them. TfrmUser reads its rows with UsersSql and
 * reads them again after each change, while TfrmUserDlg takes one user after another and stays
 * open. The rules about names, passwords and rights are kept by AddUser and DeleteUser, which
 * throw. Try catches that, and in the dialog the field named in the error decides which box gets
 * the focus.
 */
#include "session/TfrmUser.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/ListBox.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Signals.h"
#include "platform/system/Tr.h"
#include "session/Users.h"
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

TfrmUser::TfrmUser(Database& db, QWidget* parent)
    : TfrmBase(parent), db(db), users(db, UsersSql(db)),
      grid(new Grid({{"Login Name", "UserName"}, {"Group Name", "GroupName", entity::Translated}})), remove(look::Button(Tr("&Delete"), "delete"))
{
    setWindowTitle(Tr("User Register"));
    auto* title = new QLabel(windowTitle());
    title->setFont(look::Font(18, true));
    QPushButton* add = look::Button(Tr("&Add"), "add", look::Main);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(look::margin, 14, look::margin, 14);
    row->setSpacing(8);
    row->addWidget(title, 1);
    row->addWidget(add);
    row->addWidget(remove);
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addLayout(row);
    all->addWidget(grid, 1);
    setFocusProxy(grid);
    grid->SetEmptyIcon("family");
    connect(add, &QPushButton::clicked, this, &TfrmUser::Add);
    connect(remove, &QPushButton::clicked, this, &TfrmUser::Delete);
    // Delete can be pressed only while the grid stands on a user.
    connect(grid, &Grid::Moved, this, [this] { remove->setEnabled(bool(grid->Current())); });
    Reload();
    grid->Show(&users, "UserName");
}

// Opens the same RecordSet again that the grid was given in the constructor, so it must not be
// replaced by another one.
void TfrmUser::Reload()
{
    Try([this] { users.Open(); });
}

void TfrmUser::Add()
{
    TfrmUserDlg(db, this).exec();
    // Read again however the dialog was closed: several users may have been added before Cancel.
    Reload();
}

void TfrmUser::Delete()
{
    const Row user = grid->Current();
    if (!user || !ask->MayLose(Tr("Do you Really want to delete this user") + '\n' + user.Text("UserName"))) return;
    // DeleteUser refuses, for example, the current user and the last administrator while others
    // remain. The list and the hint then stay as they are.
    if (!Try([&] { DeleteUser(db, user.Text("UserName")); })) return;
    Reload();
    SetHint(Hint());    // He may just have been saved.
}

TfrmUserDlg::TfrmUserDlg(Database& db, QWidget* parent)
    : Dialog("User", parent), db(db), name(new ListBox(ListBox::Free)), password(new QLineEdit), confirm(new QLineEdit)
{
    name->setObjectName("cbUser");
    name->setValidator(new Capitals(name));
    password->setObjectName("edtPassword");
    confirm->setObjectName("edtConfirm");
    for (QLineEdit* secret : {password, confirm}) secret->setEchoMode(QLineEdit::Password);
    auto* fields = new QFormLayout;
    fields->setLabelAlignment(Qt::AlignRight | Qt::AlignVCenter);
    fields->addRow(Tr("User Name :"), name);
    fields->addRow(Tr("Password :"), password);
    fields->addRow(Tr("Confirm Password :"), confirm);
    name->setMinimumWidth(240);
    for (QLineEdit* box : std::initializer_list<QLineEdit*>{name, password, confirm}) box->setPlaceholderText(Tr("required"));
    content->addLayout(fields);
    // Called before the first user as well as after each one, so the dialog always starts from the
    // same state.
    FormRefresh();
    // FormSave does the work and doesn't close the dialog; "&Cancel" is the way out, also after
    // users have been added.
    connect(AddButton("&Add", -1, true), &QPushButton::clicked, this, &TfrmUserDlg::FormSave);
    AddButton("&Cancel", Rejected);
}

// Enter moves on; after the last field it adds the user.
void TfrmUserDlg::keyPressEvent(QKeyEvent* event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (enter && (name->hasFocus() || password->hasFocus()))
        focusNextChild();
    else
        Dialog::keyPressEvent(event);
}

void TfrmUserDlg::FormSave()
{
    // A name of nothing but blanks ends here, before the passwords are compared.
    if (name->text().trimmed().isEmpty()) return;
    Try(
        [this] {
            // AddUser gets only one password, so the two boxes have to be compared here. "Confirm"
            // is the name by which the handler below finds the box.
            if (password->text() != confirm->text())
                throw DatabaseError{"Confirm password is not same as new password. Please Retype password.", "Confirm"};
            AddUser(db, name->text().trimmed(), password->text());
            // The hint needs the name, so it is sent before FormRefresh empties the boxes.
            TSignalClient().Send(Signal::DisplayHint, Tr("Saved: %1").arg(name->text().trimmed()));
            FormRefresh();
        },
        [this](const QString& field) {
            // AddUser names "UserName" or "Password". Whatever is neither "UserName" nor "Confirm"
            // leads to the password box.
            QLineEdit* wrong = field == "UserName" ? name : field == "Confirm" ? confirm : password;
            wrong->setFocus();
            wrong->selectAll();
        });
}

// Reads the users again, so that the one just added is in the list of names, and empties all boxes
// for the next. Column 0 of UsersSql must remain the user's name.
void TfrmUserDlg::FormRefresh()
{
    QStringList known;
    QSqlQuery users = db.Run(UsersSql(db));
    while (users.next()) known << users.value(0).toString();
    name->SetList(known);
    for (QLineEdit* box : std::initializer_list<QLineEdit*>{name, password, confirm}) box->clear();
    name->setFocus();
}
