/*
 * Walks through the program's own sources, picks the message out of each call that speaks to the
 * user, and fails for each one that Tr leaves unchanged in Marathi. MessageIn does the picking
 * with a small scanner rather than a C++ parser, putting X for whatever is computed. The rows in
 * the table of texts must therefore carry X at the same places.
 */
#include "platform/system/Files.h"
#include "platform/system/Tr.h"
#include <QDirIterator>
#include <QRegularExpression>

namespace {
// The message in a call's arguments, such as `when, "No " + name + " here", field)`: "No X here", with X for what is worked out.
QString MessageIn(QString arguments, int which)
{
    // A part is a run of adjacent string literals, a character literal, one bracket or mark, or a
    // stretch of anything else. A seam is where two adjacent literals meet; an escaped quote is
    // not one.
    static const QRegularExpression part(R"((?:"(?:[^"\\]|\\.)*"\s*)+|'(?:[^'\\]|\\.)+'|[(){}\[\],?:+]|[^"'(){}\[\],?:+]+)"),
        seam(R"x((?<!\\)"\s*")x");
    QString message;
    bool isWorkedOut = false;
    int depth = 0;
    // Scope operators are taken out first, as their colons would otherwise pass for the colon of a
    // conditional.
    for (QRegularExpressionMatchIterator parts = part.globalMatch(arguments.remove("::")); parts.hasNext();) {
        const QString text = parts.next().captured().trimmed();
        if (text == '(' || text == '{' || text == '[') ++depth;
        if (text == ')' || text == '}' || text == ']') --depth;
        const bool isOutside = depth == 0, isWords = isOutside && (text.startsWith('"') || text.startsWith('\''));
        // A depth below zero is the bracket that closes the call. Commas count only outside inner
        // brackets: with which at 1, the first comma brings it to 0 and the message begins, the
        // second brings it to -1 and ends it.
        if (depth < 0 || (isOutside && ((text == ',' && --which < 0) || (text == ':' && !which)))) break;    // Of two messages the first is read.
        if (which || text.isEmpty() || text == ',' || text == '+') continue;
        // What was gathered so far was the condition, not the message: `late ? "Too late" : "Too
        // early"` gives "Too late".
        if (isOutside && text == '?')
            message.clear();
        else if (isWords)
            message += QString(text.mid(1, text.size() - 2)).remove(seam).replace("\\n", "\n").remove('\\');
        else if (!isWorkedOut)
            message += 'X';
        // Neighbouring computed parts share one X: `Name(id) + suffix` is a single X, since a plus
        // leaves this flag as it was.
        isWorkedOut = !isWords && !(isOutside && text == '?');
    }
    return message;
}
}

TEST(Messages, SpeakTheUsersLanguage)
{
    // Only messages with two neighbouring words of two or more letters are checked; a lone word or
    // a bare X is passed over.
    static const QRegularExpression call(R"(\b(Refuse|DatabaseError|ask->(?:Say|Yes|MayLose|GoesOn))[({])"),
        words(R"([A-Za-z']{2,}\W+[A-Za-z']{2,})");
    // What is worked out in these is the program's own words, so that each case has a row.
    const QStringList completed{"X not entered",
                                "New Name : X",
                                "Policy No : X has been skipped as it contains X",
                                "End X not entered",
                                "XDeposits are being made for future due date(s)  starting from X. Continue?",
                                "X. The program Trivenska Upgrade loads the insurer's tables",
                                "Deleting Member X will delete all the member related X do you really want to delete this record"};
    const InLanguage marathi("MAR");
    int count = 0;
    for (QDirIterator files(SOURCE_FOLDER "/src", {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        const QString file = files.next(), source = FileContent(file);
        for (QRegularExpressionMatchIterator calls = call.globalMatch(source); calls.hasNext();) {
            const QRegularExpressionMatch found = calls.next();
            // The scan starts just behind the opening bracket. Refuse has its message as second
            // argument, the other calls as first.
            const QString message = MessageIn(source.mid(found.capturedEnd(), 2'000), found.captured(1) == "Refuse" ? 1 : 0);
            if (!message.contains(words) || completed.contains(message)) continue;
            ++count;
            if (Tr(message) == message) ADD_FAILURE() << qPrintable(QFileInfo(file).fileName() + " needs a row in texts.tsv: " + message);
        }
    }
    // A wrong folder or a pattern that no longer matches would find nothing to complain of, and
    // the test would pass without having checked anything.
    EXPECT_GT(count, 400) << "the walk finds what the program says";
}
