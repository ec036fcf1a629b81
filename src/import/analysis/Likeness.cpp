/*
 * Compares texts by their longest common piece, then does the same with what stands left and right
 * of it. Similarity sums up the pieces, while Replaced counts what lies between them. Soundex
 * gives a short key instead, and the last two functions tidy text.
 */
#include "import/analysis/Likeness.h"

namespace importing {
namespace {
constexpr qsizetype longest = 255;

struct Piece {
    qsizetype size = 0, inA = 0, inB = 0;
};
Piece LongestCommon(QStringView a, QStringView b)
{
    Piece best;
    // Stops where no longer piece fits. Of equally long ones the first found stays.
    for (qsizetype i = 0; i + best.size < a.size(); ++i)
        for (qsizetype j = 0; j + best.size < b.size(); ++j) {
            qsizetype size = 0;
            while (i + size < a.size() && j + size < b.size() && a[i + size] == b[j + size]) ++size;
            if (size > best.size) best = {size, i, j};
        }
    return best;
}

qsizetype Matched(QStringView a, QStringView b)
{
    const auto [size, inA, inB] = LongestCommon(a, b);
    return size ? size + Matched(a.left(inA), b.left(inB)) + Matched(a.mid(inA + size), b.mid(inB + size)) : 0;
}

qsizetype ReplacedIn(QStringView a, QStringView b)
{
    constexpr int leastPiece = 4;    // Fewer letters are the same by chance.
    const auto [size, inA, inB] = LongestCommon(a, b);
    // The shorter side counts, so a gap against nothing adds 0. 12MGROAD and 14MGROAD share
    // MGROAD, which leaves 12 against 14 and gives 2.
    if (size < leastPiece) return std::min(a.size(), b.size());
    return ReplacedIn(a.left(inA), b.left(inB)) + ReplacedIn(a.mid(inA + size), b.mid(inB + size));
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
    // A text without Latin letters gives "0000", an empty one stays empty.
    return text.isEmpty() ? code : code.leftJustified(4, '0');
}

int Similarity(const QString& first, const QString& second)
{
    if (first.isEmpty() || second.isEmpty() || std::max(first.size(), second.size()) > longest) return 0;
    // Rounds by way of tenths: 2 matched of 3 and 3 characters give 666, then 67.
    return int((2 * Matched(first, second) * 1000 / (first.size() + second.size()) + 5) / 10);
}

int Replaced(const QString& first, const QString& second) { return int(ReplacedIn(OnlyLetters(first), OnlyLetters(second))); }

QString OnlyLetters(QString text)
{
    return text.removeIf([](QChar c) { return !c.isLetterOrNumber() && !c.isMark(); });
}

QString CapitaliseWords(QString text)
{
    bool afterLetter = false;
    for (QChar& c : text) {
        c = afterLetter ? c.toLower() : c.toUpper();
        // An apostrophe also starts a word: D'SOUZA gives D'Souza.
        afterLetter = c.isLetter();
    }
    return text;
}

}
