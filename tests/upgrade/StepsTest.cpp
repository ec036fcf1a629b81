/*
 * Compares the last row of the upgrade steps with the schema, the program's version and the
 * version history, so that a change to one of them without the others fails here.
 */
#include "upgrade/steps/Steps.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "platform/system/Resource.h"
#include <QCryptographicHash>
#include <gmock/gmock.h>

using namespace upgrade;

// A book of a released version gets new tables and columns only when a step of a new version runs on it.
TEST(Steps, TheNewestKnowsTheTables)
{
    const QString row = ResourceLines("upgrade/steps.tsv").last();
    QCryptographicHash hash(QCryptographicHash::Sha1);
    // Both sets of statements go into one hash, first with server false, then true, and the first
    // 8 hex digits are kept. The order and the line breaks between statements are part of the
    // value, so changing either changes the digits expected in the row's sixth cell.
    for (const bool server : {false, true}) hash.addData(Schema::Get().Statements(server).join('\n').toUtf8());
    const QString tables = hash.result().toHex().left(8);
    EXPECT_EQ(row.section('\t', 5, 5).toStdString(), tables.toStdString())
        << "The tables, columns or indexes in resources/schema have changed, and the books that exist must follow.\n"
        << "If version " << Database::Version << " is released (git tag -l v" << Database::Version
        << "), begin the next one first: docs/recipes.md, \"A release\".\n"
        << "Then write " << qPrintable(tables)
        << " at the end of the last row of resources/upgrade/steps.tsv. Its operation \"tables\" adds what is new;\n"
        << "for any other change see docs/recipes.md, \"A column, a table or an index\".";
}

TEST(Steps, LeadToTheVersionOfTheProgram)
{
    EXPECT_EQ(AllSteps().back().writes, Money::FromText(Database::Version));
    for (const Step& step : AllSteps()) {
        std::vector<QString> operations;
        for (const Operation& operation : step.operations) operations.push_back(operation.name);
        // The last step is known by its address, which works only while AllSteps hands out the
        // same container at each call. It may hold further operations, but these four must be
        // among them.
        if (&step == &AllSteps().back()) {
            EXPECT_THAT(operations, testing::IsSupersetOf({"tables", "newplans", "newrows", "dues"}));
        } else {
            EXPECT_THAT(operations, testing::Not(testing::Contains("dues"))) << "The dues are worked out by the last row only.";
        }
    }
    const QString page = QString::fromUtf8(Resource("version-history.html"));
    EXPECT_TRUE(page.startsWith(QString("<h3>Trivenska %1</h3>").arg(Database::Version)))
        << "resources/version-history.html tells the user what is new; it must begin with version " << Database::Version;
}
