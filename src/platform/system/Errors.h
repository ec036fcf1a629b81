#pragma once
#include <QString>
#include <exception>
#include <stdexcept>

// The three ways in which a step ends early. All are caught in one place, where Qt calls the program (Try, Application).

// A refusal, in words for the user: a wrong value, a full disk, a lost connection. The field gets the focus.
struct DatabaseError : std::exception {
    DatabaseError(const QString& message, const QString& field = {}) : message(message), field(field), utf8(message.toUtf8()) {}
    const char* what() const noexcept override { return utf8.constData(); }
    QString message, field;

private:
    QByteArray utf8;
};

// A mistake in the program itself, in words for its developers: an unknown column, a statement that the database doesn't understand. The
// text goes to the log and must hold no secret; the user sees one plain sentence.
struct ProgramFault : std::logic_error {
    explicit ProgramFault(const QString& text) : std::logic_error(text.toStdString()) {}
};

// Ends a step silently, because the user has been told or has said No.
struct Abort {};
