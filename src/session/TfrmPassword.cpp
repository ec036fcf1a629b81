/*
 * Tries the given name and password without a window and, if they are refused, asks for others in
 * a dialog. The dialog's OK opens the database itself and keeps it in `db`, from where
 * LoginToAnyVersion moves it to the caller.
 */
#include "session/TfrmPassword.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/Messages.h"
#include "session/Login.h"
#include <QKeyEvent>
#include <QLineEdit>

namespace {
class TfrmPassword : public Dialog {
public:
    explicit TfrmPassword(QWidget* parent)
        : Dialog("Login", parent), user(AddBox("&User Name:", "edtUser")), password(AddBox("&Password:", "edtPassword"))
    {
        password->setEchoMode(QLineEdit::Password);
        AddAction("&OK", [this] {
            try {
                const BusyCursor busy;
                db = OpenDatabase(user->text().trimmed(), password->text(), Database::AnyVersion);
            } catch (const LoginRefused& refused) {
                // The focus is set before the error goes on, so the user can type at once when he
                // has read it. Errors other than a refusal leave the focus where it was.
                user->setFocus();
                user->selectAll();
                if (refused.isWrongPassword) throw DatabaseError{"Invalid User name or password."};
                throw;
            }
        });
        AddButton("Cancel", Rejected);
        user->setFocus();
    }
    // Null until OK has succeeded.
    std::unique_ptr<Database> db;

protected:
    // Enter moves on from the name to the password.
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        isEnter && user->hasFocus() ? password->setFocus() : Dialog::keyPressEvent(event);
    }

private:
    // Called from the initializer list, where the base class and its `content` are complete
    // already. Members are initialized in the order of their declaration, so `user` must stay
    // before `password` for the name to stand on top.
    QLineEdit* AddBox(const QString& caption, const QString& name)
    {
        auto* box = new QLineEdit;
        box->setObjectName(name);
        box->setMinimumWidth(320);
        AddCaption(caption, box);
        content->addWidget(box);
        return box;
    }

    QLineEdit *user, *password;
};
}

std::unique_ptr<Database> LoginToAnyVersion(QWidget* parent, const QString& user, const QString& password)
{
    // Only a refused login leads to the dialog. Other errors, such as a missing connection file,
    // go straight to the caller.
    try {
        return OpenDatabase(user, password, Database::AnyVersion);
    } catch (const LoginRefused&) {    // It takes a name and a password.
    }
    TfrmPassword dialog(parent);
    if (!dialog.exec()) throw Abort{};
    return std::move(dialog.db);
}
