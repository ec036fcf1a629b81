#pragma once
#include <QWidget>
class QLineEdit;

// The door: what stands in the window until a database is open. It asks for name and password only where one is needed.
class LoginPanel : public QWidget {
    Q_OBJECT
public:
    explicit LoginPanel(QWidget* parent = nullptr);

    void AskForUser(bool on);

signals:
    void Login(const QString& user, const QString& password);

protected:
    void paintEvent(QPaintEvent*) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Go();

    QWidget* form;
    QLineEdit *user, *password;
};
