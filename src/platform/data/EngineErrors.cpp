/*
 * Turns the errors of both engines into messages for the user, returned rather than thrown.
 * Explained takes failed statements and tests from the particular to the general: named columns
 * first, then known conditions, then whole classes of codes. RefusedLogin does the same for failed
 * connections, where the text tells more than the code.
 */
#include "platform/data/EngineErrors.h"
#include "platform/data/Schema.h"
#include "platform/data/ServerResult.h"
#include <QRegularExpression>
#include <QSqlError>

// An empty answer means that the statement or its call is at fault, so there is nothing to tell
// the user. Otherwise the error carries a sentence and, for a refused column, also its name in the
// database.
std::optional<DatabaseError> Explained(const QSqlError& error)
{
    const QString text = error.databaseText().trimmed(), code = error.nativeErrorCode();
    static const QRegularExpression sqliteColumn("(UNIQUE|NOT NULL) constraint failed: \\w+\\.(\\w+)"), key("Key \\((\\w+)"),
        nullColumn("null value in column \"(\\w+)\"");
    // SQLite lists all columns of a broken unique index; the first one found stands for them.
    if (const auto hit = sqliteColumn.match(text); hit.hasMatch())
        return hit.captured(1) == "UNIQUE" ? DatabaseError{ColumnCaption(hit.captured(2)) + " exists already", hit.captured(2)}
                                           : DatabaseError{ColumnCaption(hit.captured(2)) + " must have a value", hit.captured(2)};
    // The code is needed besides the text, since PostgreSQL also writes "Key (" when a foreign key
    // is violated.
    if (const auto hit = key.match(text); code == "23505" && hit.hasMatch())
        return DatabaseError{ColumnCaption(hit.captured(1)) + " exists already", hit.captured(1)};
    if (const auto hit = nullColumn.match(text); hit.hasMatch())
        return DatabaseError{ColumnCaption(hit.captured(1)) + " must have a value", hit.captured(1)};
    if (text.contains("database or disk is full") || code == "53100") return DatabaseError{"The disk is full. Nothing was saved."};
    if (text.contains("database is locked") || code == "40P01" || code == "55P03")    // deadlock, waited too long
        return DatabaseError{"Somebody else is writing to the database. Please try again."};
    if (text.contains("readonly database")) return DatabaseError{"The database can only be read."};
    if (text.contains("unable to open database"))
        return DatabaseError{"The database can't be opened. Please check that its folder exists and can be written."};
    if (text.contains("malformed") || text == "unsupported file format" || text == "file is not a database")
        return DatabaseError{"The database is damaged. Please restore a backup."};
    if (text.contains("disk I/O error")) return DatabaseError{"The disk with the database can't be read or written. Nothing was saved."};
    // This code and the two number and date codes below belong to the classes 42 and 22, and
    // SQLite reports an integer overflow as its general error. After the test for faults they
    // would never be reached.
    if (code == "42501") return DatabaseError{"You have no right to do this in the database. Please ask your administrator"};
    if (code == "22003" || code == "22008" || text == "integer overflow") return DatabaseError{"A number or a date is too large for the database"};
    // The classes of a wrong statement, wrong data and a wrong call on the server; the general error, a type mismatch and misuse in SQLite.
    const bool isFault =
        code.size() == 5 ? QStringList{"42", "22", "21", "0A", "25"}.contains(code.left(2)) : QStringList{"", "1", "20", "21"}.contains(code);
    if (isFault) return std::nullopt;
    return DatabaseError{text.isEmpty() ? error.text() : text.section('\n', 0, 0)};    // The server's further lines can be hundreds.
}

LoginRefused RefusedLogin(const QString& server, const QSqlError& error)
{
    // The text can report several attempts, so what follows the last "FATAL:" counts, or all of it
    // without that word. Tabs and the final line break must go, because the next test looks at how
    // the last line starts.
    const QString text = error.databaseText().section("FATAL:", -1).remove('\t').trimmed();
    const bool isOff = text.section('\n', -1).startsWith("Is the server running");    // The driver asks so when nobody takes its call.
    if (isOff || error.nativeErrorCode() == ServerResult::givenUp || text.endsWith("timeout expired"))
        return {"The server " + server + " doesn't answer"};
    static const QRegularExpression wrongPassword("^password authentication failed for user \"(.*)\"");
    // Only this answer sets isWrongPassword, by which a caller can tell that other login data may
    // help.
    if (const auto hit = wrongPassword.match(text); hit.hasMatch()) return LoginRefused::WrongPassword(hit.captured(1));
    if (text.contains("no password supplied")) return {"Please enter the password"};
    if (text.contains("channel binding") || text.contains("SSL was required"))
        return {"The server can't prove who it is, so it did not get your password. It must offer TLS and check passwords by scram-sha-256."};
    if (text.contains("certificate verify failed"))
        return {"Another server answers in place of " + server +
                ", so it did not get your password. Its certificate is not the one that the "
                "connection file names."};
    return {text};
}
