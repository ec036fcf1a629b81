/*
 * Checks how rows of a record set become the lines of a grid: sorted, grouped, searched and
 * filtered, and how a row is put into words. A test opens a small query through the fixture,
 * changes the choice in force, and compares what Read gives back as plain texts with the lines
 * expected. Because each change starts from the choice already made, sorts, searches and hidden
 * columns stay in force from one step of a test to the next. Cases with columns of their own build
 * a second Lines beside the fixture's and show another record set in it.
 */
#include "platform/forms/grid/Lines.h"
#include "platform/forms/PolicyList.h"
#include "support/Print.h"
#include "support/TestDatabase.h"

namespace {
class LinesOf : public testing::Test {
protected:
    int At(const QString& column) const { return ColumnOf(lines.Columns(), column); }
    // The lines as one reads them: a name, "# head" or "= figures".
    QStringList Read(const QString& column = "Name") const
    {
        QStringList texts;
        for (int i = 0; i < lines.Count(); ++i) {
            if (lines.At(i).kind == Lines::Head) texts << "# " + lines.HeadText(i);
            // The foot under PlanNo gives the number of rows and the one under SumAssured their
            // sum, so two rows with 100000 and null read as "= 2 1,00,000".
            if (lines.At(i).kind == Lines::Foot) texts << "= " + lines.FootText(i, At("PlanNo")) + ' ' + lines.FootText(i, At("SumAssured"));
            if (lines.At(i).kind == Lines::Record) texts << lines.Text(lines.At(i).index, At(column));
        }
        return texts;
    }
    void Choose(const std::function<void(Lines::Choice&)>& change)
    {
        // Works on a copy of the choice in force, so what a change doesn't mention is kept. A test
        // that wants an earlier search gone has to clear it itself.
        Lines::Choice choice = lines.Chosen();
        change(choice);
        lines.Choose(choice);
    }
    void Open(const QString& sql)
    {
        set.SetSql(sql);
        set.Open();
        // A test's query names just the columns it cares about. The others of PolicyColumns are
        // added as texts after the opening, so that each column of the lines is found in the set
        // before it is shown.
        for (const Field& field : lines.Columns())
            if (set.ColumnIndex(field.column) < 0) set.AddColumn(field.column, Type::Text);
        lines.Show(&set);
    }

    TestDatabase db{Engine::BuiltIn};
    RecordSet set{*db, {}};
    // Shown sets are handed over by pointer. Standing last, the lines are destroyed before the set
    // they show, and the set before its database.
    Lines lines{PolicyColumns()};
};
}

TEST_F(LinesOf, SortsAsPeopleDo)
{
    Open("select '149' as PlanNo, 'shinde' as Name, '2020-02-01' as DOC, 'H' as Mode union all select '14', 'Patil', null, 'Y' "
         "union all select '836', 'Agrawal', '2019-12-31', 'H' union all select '96F', '', '2021-01-01', 'Q'");
    const std::pair<const char*, QStringList> cases[] = {{"PlanNo", {"14", "149", "836", "96F"}},    // numbers by their size, other texts behind them
                                                         {"Name", {"", "Agrawal", "Patil", "shinde"}},               // nothing first, in any case
                                                         {"DOC", {"", "31/12/2019", "01/02/2020", "01/01/2021"}},    // by date, not by text
                                                         {"Mode", {"Hly", "Hly", "Qly", "Yly"}}};    // by what is shown, not by the code
    for (const auto& [column, order] : cases) {
        Choose([&](Lines::Choice& c) { c.sorts = {{At(column)}}; });
        EXPECT_EQ(Read(column), order) << column;
        // The same column downwards must give the exact reverse. The two rows with "Hly" can't
        // tell which of them comes first, as both read the same.
        Choose([&](Lines::Choice& c) { c.sorts = {{At(column), true}}; });
        EXPECT_EQ(Read(column), QStringList(order.rbegin(), order.rend())) << column;
    }
    // Equals keep the order they had before.
    Choose([&](Lines::Choice& c) { c.sorts = {{At("Mode")}, {At("Name")}}; });
    // The two half-yearly rows come first and are put in order by name, Agrawal before shinde. The
    // quarterly row without a name follows, then Patil with his yearly one.
    EXPECT_EQ(Read(), (QStringList{"Agrawal", "shinde", "", "Patil"}));
}

// A question before a delete has no column headings beside it.
TEST_F(LinesOf, AreNamedByTextsAndByNumbersWithTheirCaption)
{
    RecordSet plans(*db, "select PlanNo, MinimumTerm, MaximumTerm, PlanName from InsurancePlan where PlanInternalNo = 814");
    plans.Open();
    // Set in the row itself, so the text expected below doesn't hang on the term the database has
    // for this plan. The name is read from the row for the same reason.
    plans.At(0)["MinimumTerm"] = 12;
    Lines named({{"Plan", "PlanNo"}, {"Term|Least", "MinimumTerm"}, {"Name", "PlanName"}});
    named.Show(&plans);
    // The plan number is a text and stands bare, while 12 would mean nothing without its caption.
    // The bar in "Term|Least" becomes a space.
    EXPECT_EQ(named.Naming(0), "814, Term Least 12, " + plans.At(0).Text("PlanName"));
}

TEST_F(LinesOf, AreToldApartByTheirNames)
{
    RecordSet deposits(*db, "select '101' as PolicyNo, '2026-06-01' as Date, 'Patil' as Name, 500 as PremiumAmount, 'SBI' as BankName "
                            "union all select '101', '2026-06-01', 'Patil', 700, 'SBI' union all select '102', '2026-06-02', 'Shah', 700, 'SBI'");
    deposits.Open();
    Lines named({{"Policy No", "PolicyNo"}, {"Date", "Date"}, {"Name", "Name"}, {"Net Amount", "PremiumAmount"}, {"Bank", "BankName"}});
    named.Show(&deposits);
    // The first two rows agree in policy, date and name, and just the amounts 500.00 and 700.00
    // tell them apart. The bank comes after the amount and is left out.
    EXPECT_EQ(named.Naming(std::vector{0, 1, 2}),
              (QStringList{"101, 01/06/2026, Patil, 500.00", "101, 01/06/2026, Patil, 700.00", "102, 02/06/2026, Shah, 700.00"}));
}

TEST_F(LinesOf, ABitWithCodesShowsTheirTexts)
{
    RecordSet groups(*db, "select AllowChange from (select 1 as AllowChange union all select 0 as AllowChange) as kinds");
    groups.Open();
    Lines kinds({{"Type", "AllowChange", Codes{{"User Defined", true}, {"System Defined", false}}}});
    kinds.Show(&groups);
    EXPECT_EQ(kinds.Text(0, 0) + ", " + kinds.Text(1, 0), "User Defined, System Defined");
    // The codes are keyed by true and false, but the column may not count as a bit, or the two
    // texts would not be seen.
    EXPECT_NE(kinds.ColumnType(0), Type::Bit) << "it would show as a tick";
}

TEST_F(LinesOf, GroupsHaveHeadsAndTotals)
{
    Open("select 'S. V. Kulkarni' as AgencyName, 'Y' as Mode, 'Asha' as Name, 100000 as SumAssured union all select 's. v. kulkarni', 'H', 'Bina', "
         "50000.5 "
         "union all select 'R. D. Ahire', 'Y', 'Chetan', 9900000 union all select 'S. V. Kulkarni', 'Y', 'Dina', null");
    // Agencies run downwards, S before R, and the modes within each run upwards by the text shown,
    // Hly before Yly.
    Choose([&](Lines::Choice& c) { c.groups = {{At("AgencyName"), true}, {At("Mode")}}; });
    // The two spellings of Kulkarni make one group, and its head takes the spelling of the row
    // that comes first, which is Bina's. Dina has no sum assured: she is counted but adds nothing,
    // so the agency has 3 rows and 150000.5, shown rounded as 1,50,001.
    EXPECT_EQ(Read(),
              (QStringList{"# Agency Name :  s. v. kulkarni", "# Mode :  Hly", "Bina", "= 1 50,001", "# Mode :  Yly", "Asha", "Dina", "= 2 1,00,000",
                           "= 3 1,50,001", "# Agency Name :  R. D. Ahire", "# Mode :  Yly", "Chetan", "= 1 99,00,000", "= 1 99,00,000"}));
    EXPECT_EQ(lines.Total(At("SumAssured")), "1,00,50,001");

    // A closed group stays closed when the rows are read anew, and its rows still count.
    lines.Toggle(0);
    // The set is read again without another call of Show, so the lines have to follow it by
    // themselves and still know which group was closed.
    set.Reopen();
    // A closed group leaves just its head: the next agency follows at once, with no foot between
    // them. Rows still gives all four.
    EXPECT_EQ(Read().mid(0, 2), (QStringList{"# Agency Name :  s. v. kulkarni", "# Agency Name :  R. D. Ahire"}));
    EXPECT_EQ(lines.Rows().size(), 4u);
    lines.Toggle(0);
    EXPECT_EQ(Read().size(), 14);
}

TEST_F(LinesOf, SearchAndFilters)
{
    Open(PolicyRows());
    const std::tuple<QString, int, const char*> searches[] = {{"PATIL", 2, "in any case"},      {"5,00,000", 4, "an amount as shown"},
                                                              {"500000", 4, "and as typed"},    {"/2004", 1, "a date as shown"},
                                                              {"ECS", 1, "the text of a code"}, {"nobody", 0, "no row"}};
    for (const auto& [text, count, why] : searches) {
        Choose([&, text = text](Lines::Choice& c) { c.search = text; });
        EXPECT_EQ(lines.Count(), count) << why;
    }
    // Of a choice, a word must begin with what was typed.
    const std::pair<const char*, int> choices[] = {{"male", 1}, {"FEM", 1}, {"ecs", 1}, {"l", 0}};
    Lines kinds({{"Kind", "Kind", Codes{{"Male", "M"}, {"Female", "F"}, {"Mly (ECS)", "E"}}}});
    RecordSet three(*db, "select 'M' as Kind union all select 'F' union all select 'E'");
    three.Open();
    kinds.Show(&three);
    for (const auto& [text, count] : choices) {
        Lines::Choice choice = kinds.Chosen();
        choice.filters[0] = text;
        kinds.Choose(choice);
        EXPECT_EQ(kinds.Count(), count) << text;
    }
    Lines claims({{"Claim Amount", "Premium", Format{"#,0.00;n/a"}}});
    RecordSet amounts(*db, "select 500.0 as Premium union all select null");
    amounts.Open();
    claims.Show(&amounts);
    Lines::Choice unknown = claims.Chosen();
    // An amount that is null reads "n/a" by its format, and the search goes by that text, in any
    // case.
    unknown.search = "N/A";
    claims.Choose(unknown);
    EXPECT_EQ(claims.Count(), 1) << "amounts that are not known";

    // Hidden columns are not searched, but they can be filtered by.
    Choose([&](Lines::Choice& c) {
        c.search = "Agrawal";
        c.hidden[size_t(At("FamilyName"))] = c.hidden[size_t(At("Name"))] = true;
    });
    EXPECT_EQ(lines.Count(), 0);
    Choose([&](Lines::Choice& c) {
        // The columns hidden in the step before are still hidden here, as just the search is
        // cleared. Both filters must hold, and in a name "ar" counts anywhere, as in Bhaskar or
        // Aparna.
        c.search.clear();
        c.filters[size_t(At("AgencyName"))] = "v. s.";
        c.filters[size_t(At("Name"))] = "ar";
    });
    EXPECT_EQ(Read(), (QStringList{"Ajay Bhaskar Pawar", "Aparna Gopal Pillai", "Archana Eknath Kadam"}));
    // Under a text column the total is the number of rows left, here the three names above.
    EXPECT_EQ(lines.Total(At("PolicyNo")), "3");
}
