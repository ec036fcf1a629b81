#include "core/Namesakes.h"
#include "platform/data/Database.h"

namespace {
// Without a title. The same sounds are written in several ways: Pooja and Puja, Laxmi and Lakshmi, Geeta and Gita.
QStringList WordsOf(const QString& name)
{
    static const QStringList titles{"mr", "mrs", "ms", "miss", "smt", "shri", "kum", "dr"};
    QString text = name.toLower().replace('.', ' ');
    for (const auto& [one, other] : {std::pair("ksh", "x"), {"ee", "i"}, {"oo", "u"}, {"aa", "a"}, {"w", "v"}}) text.replace(one, other);
    QStringList words = text.split(' ', Qt::SkipEmptyParts);
    if (words.size() > 1 && titles.contains(words[0])) words.removeFirst();
    return words;
}

// An initial, one letter more, less or another, or two in the wrong order.
bool IsSlip(QStringView word, QStringView other)
{
    if (word[0] != other[0]) return false;
    if (word.size() == 1 || other.size() == 1) return true;
    const auto cut = [&](auto end, auto chopped) {
        while (!word.isEmpty() && !other.isEmpty() && end(word) == end(other)) {
            word = chopped(word);
            other = chopped(other);
        }
    };
    cut([](QStringView w) { return w.front(); }, [](QStringView w) { return w.mid(1); });
    cut([](QStringView w) { return w.back(); }, [](QStringView w) { return w.chopped(1); });
    return std::max(word.size(), other.size()) <= 1 || (word.size() == 2 && other.size() == 2 && word[0] == other[1] && word[1] == other[0]);
}
}

MemberFound MemberNamed(const QString& name, int life)
{
    if (name.isEmpty()) return {};
    QSqlQuery found = Db().Run("select m.MemberInternalNo, " + isOfFamily +
                                   " from Member as m left join Member as l on l.MemberInternalNo = :life where m.Name = :name order by " +
                                   namesakesInOrder + " limit 2",
                               {{"life", life}, {"name", name}});
    if (!found.next()) return {};
    const MemberFound first{found.value(0).toInt(), found.value(1).toBool()};
    return {first.key, first.isCertain && !(found.next() && found.value(1).toBool())};
}

bool IsAnotherPerson(const QString& before, const QString& now)
{
    const QStringList former = WordsOf(before), present = WordsOf(now);
    if (former.isEmpty() || present.isEmpty()) return false;
    QStringList gone = former, come = present;
    for (const QString& word : former)
        if (come.removeOne(word)) gone.removeOne(word);
    // Many are called after a father or husband. So a name that only lacks its first word is his.
    if (gone.isEmpty() || come.isEmpty()) return gone.contains(former[0]) || come.contains(present[0]);
    if (gone.size() > come.size()) gone.swap(come);
    return !std::ranges::all_of(
        gone, [&](const QString& word) { return std::ranges::any_of(come, [&](const QString& other) { return IsSlip(word, other); }); });
}
