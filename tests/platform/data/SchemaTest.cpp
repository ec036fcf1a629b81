/*
 * Checks that the tables keep, find and sort values alike on both engines. Sample supplies an
 * awkward value for each column type; the first test walks through the schema itself, so a new
 * table or column is covered without a change here, then inserts, reads back and updates one row.
 * The others compare amounts and texts inside queries, and fix one sort order.
 */
#include "platform/data/RecordSet.h"
#include "support/TestDatabase.h"
#include <QDateTime>

class Tables : public DatabaseTest {};
BOTH_ENGINES(Tables);

namespace {
// The hardest value that a column must keep.
QVariant Sample(const ColumnInfo& column)
{
    switch (column.type) {
    case Type::Int: return 2'000'000'000;
    case Type::Bit: return true;
    case Type::Money: return QVariant::fromValue(Money::FromText("-99999999999.9999"));
    case Type::Number: return 0.1 + 0.2;
    // The quotes, backslash, placeholder signs, line break and wildcards have to arrive as plain
    // text. A column without a length gets the whole string.
    case Type::Text: return QString("O'Neil\\:a?\"म\n%_").left(column.length ? column.length : 100);
    case Type::Date: return QDate(2024, 2, 29);
    case Type::DateTime: return QDateTime(QDate(2024, 2, 29), QTime(23, 59, 58));
    // The length is given because the first byte is zero; the backslash and x41 are four literal
    // bytes, not a letter.
    case Type::Blob: return QByteArray("\0\xff'\\x41", 7);
    }
    return {};
}
}

// Also found again by each of these values: saving the second change compares them all.
TEST_P(Tables, KeepEveryValueOfEveryColumn)
{
    for (const TableInfo& table : Schema::Get().Tables()) {
        SCOPED_TRACE(table.name.toStdString());
        db->Run("delete from " + table.name);
        RecordSet set(*db, "select * from " + table.name, table.name, ByAll);
        set.Open();
        const Row row = set.Add();
        for (const ColumnInfo& c : table.columns) row[c.name] = Sample(c);
        const auto save = [&] {
            db->NoteEdition();    // One of the tables tells the version of the book.
            db->ApplyUpdatesInTransaction({&set});
        };
        save();
        ASSERT_EQ(set.Count(), 1);
        for (const ColumnInfo& c : table.columns) EXPECT_EQ(set.At(0).Value(c.name), Sample(c)) << c.name.toStdString();
        const ColumnInfo& last = table.columns.back();
        // Only the last column changes, yet matching by all columns puts every sample into the
        // search for the old row.
        set.At(0)[last.name] = last.type == Type::Text ? QVariant("x") : QVariant(0);
        if (last.type == Type::Date) set.At(0)[last.name] = QDate(2024, 3, 1);
        ASSERT_NO_THROW(save());
    }
}

TEST_P(Tables, FindAmountsAndTextsByValue)
{
    // Stored with two trailing blanks and asked for below with one and in capitals: neither
    // counts.
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Asha  "}, {"AgencyCode", "AB12"}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", 1}, {"Premium", QVariant::fromValue(Money::FromText("99999999999.9999"))}});
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal where Premium = :p", {{"p", QVariant::fromValue(Money::FromText("99999999999.9999"))}}),
              1);
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal where Premium = :p", {{"p", QVariant::fromValue(Money::FromText("99999999999.9998"))}}),
              0);
    EXPECT_EQ(db->Amount("select sum(Premium) from PolicyProposal"), Money::FromText("99999999999.9999"));
    EXPECT_EQ(db->Int("select count(*) from Agency where AgencyName = :n and AgencyCode like :c", {{"n", "ASHA "}, {"c", "ab%"}}), 1);
}

// A list reads the same on both.
TEST_P(Tables, SortTextsAlike)
{
    db->Run("delete from Caption");
    int key = 0;
    for (const char* name : {"de Souza", "Desai", "DESAI B", "D'Cruz", "अमर", "Zaveri", "_x", "10", "9", "a-b", "ab"})
        Put(*db, "Caption", {{"CaptionInternalNo", ++key}, {"ShortCaption", name}});
    QSqlQuery query = db->Run("select ShortCaption from Caption order by ShortCaption");
    QStringList names;
    while (query.next()) names << query.value(0).toString();
    // Digits sort as text, so 10 precedes 9; punctuation counts, so a-b precedes ab; case doesn't,
    // so de Souza stands between D'Cruz and Desai.
    EXPECT_EQ(names.join('|'), "10|9|_x|a-b|ab|D'Cruz|de Souza|Desai|DESAI B|Zaveri|अमर");
}
