#pragma once
#include <QString>
#include <exception>

// What went wrong, in words for the user; shown once, at the border to the screen. `field` gets the focus.
struct DatabaseError : std::exception {
    DatabaseError(const QString& message, const QString& field = {}) : message(message), field(field), utf8(message.toUtf8()) {}
    const char* what() const noexcept override { return utf8.constData(); }
    QString message, field;

private:
    QByteArray utf8;
};
// Ends a step silently: the user has been told, or said No.
struct Abort {};
