/*
 * Cuts salutations off the front of names, and finds a short form for one that is too long for a
 * record. Both work on one list, which OfBook reads from the open book on first use and keeps
 * until another book is open. Rules that change in the meantime aren't seen.
 */
#include "import/analysis/Salutations.h"
#include "import/analysis/Likeness.h"
#include "platform/data/Database.h"
#include <QPointer>

namespace importing {
namespace {
struct Salutation {
    QString written, sex;
};

struct Salutations {
    std::vector<Salutation> all{};
    QRegularExpression beforeName{};
};

// Those of the book that is open. They are read once, since an import compares names by the thousand.
const Salutations& OfBook()
{
    // A QPointer turns null once its database is destroyed, so a later one at the same address
    // isn't taken for it.
    static QPointer<const Database> book;
    static Salutations list;
    if (book == &Db()) return list;
    list = {};
    QStringList patterns;
    for (QSqlQuery rule = Db().Run("select CheckFor, ReplaceWith from CheckImportData where Type = 'S' order by CheckImportDataInternalNo");
         rule.next();) {
        const QString written = rule.value(0).toString();
        list.all.push_back({written, rule.value(1).toString()});
        // The word boundary keeps MR from cutting into MRIDULA. After a full stop it would fail
        // before a space.
        patterns << QRegularExpression::escape(written) + (written.endsWith('.') ? "" : "\\b");
    }
    // Several in a row go, with their brackets, but two word characters side by side must remain:
    // a name that is nothing but MR. stays whole.
    list.beforeName.setPattern("^(\\(?(" + patterns.join('|') + ")[.)\\s]*)+(?=.*\\w{2})");
    book = &Db();
    return list;
}

// KUM. is short for KUMARI: its letters stand there in this order.
bool IsShortFor(const QString& shortForm, const QString& word)
{
    qsizetype at = -1;
    return shortForm.endsWith('.') && shortForm.front() == word.front() &&
           std::ranges::all_of(QStringView(shortForm).chopped(1), [&](QChar letter) { return (at = word.indexOf(letter, at + 1)) >= 0; });
}
}

QString WithoutSalutations(QString name) { return name.remove(OfBook().beforeName); }

QString ShortSalutation(const QString& written)
{
    constexpr qsizetype longest = 5;
    const QString word = written.trimmed().toUpper().remove('.');
    for (const QString& text : {written.trimmed(), word})
        if (text.size() <= longest) return CapitaliseWords(text);
    const std::vector<Salutation>& all = OfBook().all;
    const auto listed = std::ranges::find(all, word, &Salutation::written);
    QString best;
    for (const Salutation& one : all) {
        // A word that isn't listed has no sex to compare, so the short forms of each are open to
        // it.
        const bool isOfThisSex = listed == all.end() || one.sex == listed->sex;
        // Of equally long ones the first in the list wins.
        if (isOfThisSex && one.written.size() <= longest && one.written.size() > best.size() && IsShortFor(one.written, word)) best = one.written;
    }
    return CapitaliseWords(best);
}

}
