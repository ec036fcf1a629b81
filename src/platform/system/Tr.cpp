/*
 * Finds program texts in a table that is read once, and gives them in the active language. Tr
 * tries the text as it stands, then without mnemonic and closing signs, then the rows with places,
 * and at last without a number at its end. FindBuilt calls Tr again for places that hold words of
 * the program. SetLanguage and InLanguage change the same index, but InLanguage sends the widgets
 * no notice.
 */
#include "platform/system/Tr.h"
#include "platform/system/Resource.h"
#include <QCoreApplication>
#include <QRegularExpression>
#include <QTranslator>

namespace {
// In the order of the table's columns after the key. English must stay first: Tr skips the table
// for index 0, and Find falls back on it.
const QStringList codes = {"ENG", "MAR", "GUJ", "HIN"};
int active = 0;

class Texts {
public:
    Texts()
    {
        for (QString line : ResourceLines("translations/texts.tsv").mid(1)) {
            const QStringList cells = line.replace("\\n", "\n").split('\t'), row = cells.mid(1, codes.size());
            if (!cells[0].isEmpty()) rows.insert(cells[0].toCaseFolded(), row);
            // Of several rows with the same English text the first answers for it; the others are
            // found by their keys.
            if (const QString english = row[0].toCaseFolded(); !rows.contains(english)) rows.insert(english, row);
            if (!row[0].contains("%1")) continue;
            // escape() has put a backslash before the percent sign, so the place to replace reads
            // "\%1".
            static const QRegularExpression place("\\\\%\\d");
            patterns.push_back({QRegularExpression('^' + QRegularExpression::escape(row[0]).replace(place, "(.*)") + '$',
                                                   QRegularExpression::DotMatchesEverythingOption),
                                row, cells.value(row.size() + 1).split(' ')});
        }
        // FindBuilt relies on the longest English text coming first.
        std::stable_sort(patterns.begin(), patterns.end(), [](auto& a, auto& b) { return a.row[0].size() > b.row[0].size(); });
    }

    // Null when there is none.
    QString Find(const QString& text) const
    {
        const auto row = rows.find(text.toCaseFolded());
        return row == rows.end() ? QString() : row->value(active, row->at(0));
    }
    // Of several rows the one that leaves least of the message as it is; of two alike, the longer.
    QString FindBuilt(const QString& message) const
    {
        QString best;
        qsizetype least = 0;
        for (const auto& [english, row, translated] : patterns) {
            const auto parts = english.match(message);
            if (!parts.hasMatch()) continue;
            static const QRegularExpression place("%(\\d)");
            QString text;
            qsizetype at = 0, kept = 0;
            for (const auto& found : place.globalMatch(row[active])) {
                // The digit serves as the number of the group, so the English text must have its
                // places in the order %1, %2. A translation may turn them round.
                const QString given = parts.captured(found.captured(1).toInt());
                const QString value = translated.contains(found.captured(1)) ? Tr(given) : given;
                text += row[active].mid(at, found.capturedStart() - at) + value;
                at = found.capturedEnd();
                if (value == given) kept += given.size();
            }
            // An equal count must not replace the earlier find, which has the longer English text.
            if (!best.isNull() && kept >= least) continue;
            best = text + row[active].mid(at);
            least = kept;
        }
        return best;
    }

private:
    struct Pattern {
        QRegularExpression english;
        QStringList row, translated;    // the places, by their digits
    };
    QHash<QString, QStringList> rows;    // by key and by English text
    std::vector<Pattern> patterns;
};

const Texts& All()
{
    static const Texts texts;
    return texts;
}

// Qt asks it for the texts of its own buttons and menus; the names of keys stay.
struct QtTexts : QTranslator {
    // A translator without a loaded file counts as empty, and installing an empty one would tell
    // no widget.
    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override
    {
        return active && qstrcmp(context, "QShortcut") != 0 ? Tr(QString::fromUtf8(text)) : QString();
    }
};

int NumberOf(const QString& code)
{
    const int number = int(codes.indexOf(code));
    return number < 0 ? active : number;
}
}

QString Tr(const QString& text)
{
    if (active == 0 && !text.contains("IDS_")) return text;
    if (const QString found = All().Find(text); !found.isNull()) return found;

    // Leading blanks, words, closing signs: " Sa&ve..." gives " ", "Sa&ve" and "...".
    static const QRegularExpression caption("^(\\s*)(.*?)(\\s*(?:\\.\\.\\.|:)?\\s*)$", QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression mnemonic("(?<!&)&([^\\s&]|$)");    // "&&" is the sign itself
    const auto parts = caption.match(text);
    const QString given = parts.captured(2);
    QString words = given;
    const auto letter = mnemonic.match(words);
    // "Sa&ve" is looked up as "Save", and its translation gets " (&V)" at the end.
    if (letter.hasMatch()) words.remove(letter.capturedStart(), 1);
    words.replace("&&", "&");
    QString found = All().Find(words);
    // The message is first matched with its & signs, since one may belong to a name in a place
    // rather than mark a shortcut.
    if (found.isNull())
        if (const QString message = All().FindBuilt(given); !message.isNull()) return parts.captured(1) + message + parts.captured(3);
    if (found.isNull() && words != given) found = All().FindBuilt(words);
    static const QRegularExpression numbered("^(.*[^\\s\\d])\\s*(\\d+)$");    // "Brother 2", "JAN 2026"
    if (const auto last = numbered.match(words); found.isNull() && last.hasMatch())
        if (const QString name = All().Find(last.captured(1)); !name.isNull()) found = name + ' ' + last.captured(2);
    if (found.isNull()) return text;
    // The shortcuts stay, though the letter isn't in the word any more.
    if (!letter.captured(1).isEmpty()) found += " (&" + letter.captured(1).toUpper() + ')';
    return parts.captured(1) + found + parts.captured(3);
}

QString LanguageCode() { return codes[active]; }

QLocale LanguageLocale() { return QLocale(LanguageCode().toLower()); }

void SetLanguage(const QString& code)
{
    const int number = NumberOf(code);
    if (number == active) return;
    active = number;
    static QtTexts texts;
    // Taken out first, so that a second change of language doesn't install it twice.
    QCoreApplication::removeTranslator(&texts);
    QCoreApplication::installTranslator(&texts);    // which tells every widget
}

InLanguage::InLanguage(const QString& code) : before(active) { active = NumberOf(code); }

InLanguage::~InLanguage() { active = before; }
