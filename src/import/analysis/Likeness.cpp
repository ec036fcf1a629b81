#include "import/analysis/Likeness.h"

namespace importing {
namespace {
constexpr qsizetype longest = 255;

qsizetype Matched(QStringView a, QStringView b)
{
    qsizetype best = 0, inA = 0, inB = 0;
    for (qsizetype i = 0; i + best < a.size(); ++i)
        for (qsizetype j = 0; j + best < b.size(); ++j) {
            qsizetype length = 0;
            while (i + length < a.size() && j + length < b.size() && a[i + length] == b[j + length]) ++length;
            if (length > best) std::tie(best, inA, inB) = std::tuple(length, i, j);
        }
    return best ? best + Matched(a.left(inA), b.left(inB)) + Matched(a.mid(inA + best), b.mid(inB + best)) : 0;
}
}

QString Soundex(const QString& text)
{
    static constexpr char digits[] = "-123-12--22455-12623-1-2-2";    // For A to Z.
    QString code;
    for (const QChar c : text) {
        if (c < 'A' || c > 'z' || code.size() == 4) continue;
        const QChar digit = c.isLetter() ? digits[c.toUpper().unicode() - 'A'] : '-';
        if (code.isEmpty())
            code += c.toUpper();
        else if (digit != '-' && digit != code.back())
            code += digit;
    }
    return text.isEmpty() ? code : code.leftJustified(4, '0');
}

int Similarity(const QString& first, const QString& second)
{
    if (first.isEmpty() || second.isEmpty() || std::max(first.size(), second.size()) > longest) return 0;
    return int((2 * Matched(first, second) * 1000 / (first.size() + second.size()) + 5) / 10);
}

QString CapitaliseWords(QString text)
{
    bool afterLetter = false;
    for (QChar& c : text) {
        c = afterLetter ? c.toLower() : c.toUpper();
        afterLetter = c.isLetter();
    }
    return text;
}

}
