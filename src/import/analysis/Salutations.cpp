#include "import/analysis/Salutations.h"
#include "import/analysis/Likeness.h"
#include "platform/data/NewDatabase.h"
#include "platform/data/TableFile.h"

namespace importing {
namespace {
struct Salutation {
    QString written, sex;
};

const std::vector<Salutation>& Salutations()
{
    static const std::vector<Salutation> all = [] {
        const TableFile rules = CarriedRows("data/CheckImportData.tsv");
        const auto text = [&](const QVariantList& row, const char* column) { return row[rules.IndexOf(column)].toString(); };
        std::vector<Salutation> salutations;
        for (const QVariantList& row : rules.rows)
            if (text(row, "Type") == "S") salutations.push_back({text(row, "CheckFor"), text(row, "ReplaceWith")});
        return salutations;
    }();
    return all;
}

// KUM. is short for KUMARI: its letters stand there in this order.
bool IsShortFor(const QString& shortForm, const QString& word)
{
    qsizetype at = -1;
    return shortForm.endsWith('.') && shortForm.front() == word.front() &&
           std::ranges::all_of(QStringView(shortForm).chopped(1), [&](QChar letter) { return (at = word.indexOf(letter, at + 1)) >= 0; });
}
}

QString WithoutSalutations(QString name)
{
    static const QRegularExpression salutations = [] {
        QStringList all;
        for (const Salutation& one : Salutations()) all << QRegularExpression::escape(one.written) + (one.written.endsWith('.') ? "" : "\\b");
        return QRegularExpression("^(\\(?(" + all.join('|') + ")[.)\\s]*)+(?=.*\\w{2})");
    }();
    return name.remove(salutations);
}

QString ShortSalutation(const QString& written)
{
    constexpr qsizetype longest = 5;
    const QString word = written.trimmed().toUpper().remove('.');
    for (const QString& text : {written.trimmed(), word})
        if (text.size() <= longest) return CapitaliseWords(text);
    const auto listed = std::ranges::find(Salutations(), word, &Salutation::written);
    QString best;
    for (const Salutation& one : Salutations()) {
        const bool isOfThisSex = listed == Salutations().end() || one.sex == listed->sex;
        if (isOfThisSex && one.written.size() <= longest && one.written.size() > best.size() && IsShortFor(one.written, word)) best = one.written;
    }
    return CapitaliseWords(best);
}

}
