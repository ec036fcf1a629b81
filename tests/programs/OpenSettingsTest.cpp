/*
 * Opens the settings of reports, makes the reports and compares their texts or refusals. Open
 * fills in chosen values, Printed turns the result into a list of texts, and ChoicesOf finds
 * values with which a report can be tried. The tests check that printing leaves the stored
 * settings alone, that settings left open print the same as newly opened ones after records
 * change, and that a record that does not exist is refused at its own box.
 */
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/preview/ReportSettings.h"
#include "platform/system/Settings.h"
#include "programs/MainScreens.h"
#include "programs/ReportChoices.h"
#include "support/Refusal.h"
#include "support/Texts.h"

// The settings of a report stay open while records are put right in other windows, or at another desk.
class OpenSettings : public sample::SampleTest {
protected:
    // The values go in one by one in the order given, so a look-up chosen first can be followed by
    // an amount that belongs to it.
    std::unique_ptr<ReportSettings> Open(const Entity& report, const Values& chosen)
    {
        auto settings = std::make_unique<ReportSettings>(db, report, screens);
        settings->showReport = [] { return true; };
        for (const auto& [field, value] : chosen) settings->Chosen().Set(field, value);
        return settings;
    }
    static QStringList Printed(ReportSettings& settings)
    {
        QStringList texts;
        settings.Confirm();
        const QString refusal = RefusalOf([&] {
            const print::Report report = settings.Make();
            for (const print::Blocks* part : {&report.firstHeader, &report.header, &report.cover, &report.body})
                EachText(*part, [&](const QString& where, const QString& text) { texts << where + ": " + text; });
        });
        // The refusal is added even when it is empty, so the list has at least one text and its
        // last one tells whether the report was made.
        return texts << refusal;
    }
    // The first record of each look-up. Two letters are also written for a policy that is typed in.
    std::vector<Values> ChoicesOf(const Entity& report)
    {
        ReportSettings settings(db, report, screens);
        ChooseRecords(report, settings.Chosen(), screens);
        // The lowest quotation without a row among the riders; it replaces the one picked by
        // ChooseRecords wherever a quotation is looked up.
        const QVariant withoutRiders = db.Value("select min(QuotationInternalNo) from Quotation where QuotationInternalNo not in "
                                                "(select QuotationInternalNo from QuotationDetailRider)");
        Values records;
        bool takesPolicy = false;
        for (const entity::Page& page : report.pages)
            EachField(page.fields, [&](const Field& field) {
                takesPolicy |= field.column == "FUP";
                if (!field.pick) return;
                const bool isQuotation = field.pick->entity == "Quotation";    // Some leave plans with riders out.
                records.push_back({field.column, isQuotation ? withoutRiders : settings.Chosen().Value(field.column)});
            });
        // A negative index means that this report has no such field, and the amount is left out.
        for (const auto& [field, value] : Values{{"mode", "Y"}, {"term", 20}, {"sum", 5'00'000}, {"sum1", 5'00'000}, {"premium", 1'00'000}})
            if (settings.Chosen().In().ColumnIndex(field) >= 0) records.push_back({field, value});    // Some want an amount first.
        if (!takesPolicy) return {records};
        const Values typed{{"HolderInternalNo", db.Value("select min(HolderInternalNo) from Quotation")},
                           {"PlanInternalNo", 14},
                           {"DOC", day.addYears(-6)},
                           {"Term", 20},
                           {"PremiumPayiTerm", 20},
                           {"Mode", "Y"},
                           {"SumAssured", 5'00'000},
                           {"FUP", day.addYears(-1)}};
        Values withPremium = typed;
        withPremium.push_back({"Premium", 30'000});
        // Three ways to fill in such a report: the record of its first look-up alone, a typed
        // policy without a premium, and the same policy with a premium of 30,000. Look-ups are
        // pushed before the amounts, so records[0] is the first look-up of the pages.
        return {{records[0]}, typed, withPremium};
    }

    ScreenWindows screens;
};
BOTH_ENGINES(OpenSettings);

// What a document asks for holds for its own paper. All others share the user's settings.
TEST_P(OpenSettings, KeepOnlyWhatTheUserEntersHimself)
{
    AddMainScreens(screens);
    QStringList kept;
    // Holds copies of the fields: the conditional in the loop below makes a temporary vector of
    // pages, and pointers into it would dangle.
    std::vector<std::pair<const Entity*, Field>> lookUps;
    for (const Entity* report : screens.Entities()) {
        const qsizetype others = kept.size();
        std::vector<Field> own;
        for (const entity::Page& page : report->report ? report->pages : std::vector<entity::Page>())
            EachField(page.fields, [&](const Field& field) {
                if (!field.kept.isEmpty()) kept << field.kept;
                if (field.pick && !field.pick->sql.isEmpty()) own.push_back(field);
            });
        // Look-ups are tried just for reports that keep settings. If kept held 4 names before this
        // report and 6 after it, its look-ups are added; if it still holds 4, none are.
        for (const Field& lookUp : kept.size() > others ? own : std::vector<Field>()) lookUps.emplace_back(report, lookUp);
    }
    const auto stored = [&] {
        QStringList values;
        // A setting that is not stored yet reads as "none", so storing a value for the first time
        // also shows up as a change.
        for (const QString& name : std::as_const(kept)) values << name + ": " + PeekRegValue(name, "none").toString();
        return values;
    };
    const QStringList before = stored();
    QSet<QString> printed;
    for (const auto& [report, lookUp] : lookUps) {
        RecordSet records(db, lookUp.pick->sql);
        records.Open();
        for (int i = 0; i < records.Count(); ++i) {
            const QStringList paper = Printed(*Open(*report, {{lookUp.column, records.Value(i, 0)}}));
            // Refused papers do not count here; otherwise the test could pass without a single
            // report having been made.
            if (paper.last().isEmpty()) printed << report->name;
            // Stops at the first difference, since the later comparisons with before would most
            // likely fail for the same reason.
            ASSERT_EQ(stored(), before) << qPrintable(report->name + " of " + records.Value(i, 1).toString());
        }
    }
    EXPECT_GE(printed.size(), 6) << qPrintable(printed.values().join(", "));
}

TEST_P(OpenSettings, PrintWhatIsTrueNow)
{
    AddMainScreens(screens);
    // The changes add up, as none is undone before the next. Policy 12 becomes 712, a sum of
    // 5,00,000 becomes 10,00,000, and members become three years older.
    const std::pair<QString, QString> changes[]{
        {"Member", "Name = 'New ' || Name, PrintName = 'New ' || PrintName, BirthDate = AddMonths(BirthDate, -36)"},
        {"PolicyProposal", "PolicyNo = '7' || PolicyNo, SumAssured = SumAssured * 2, Premium = Premium * 2"},
        {"QuotationDetail", "SumAssured = SumAssured * 2, Premium = Premium * 2"},
        {"InsurancePlan", "PlanName = 'New ' || PlanName"}};
    std::vector<std::tuple<const Entity*, Values, std::unique_ptr<ReportSettings>>> open;
    for (const Entity* report : screens.Entities())
        for (const Values& chosen : report->report ? ChoicesOf(*report) : std::vector<Values>()) {
            open.emplace_back(report, chosen, Open(*report, chosen));
            // Prints once before the changes, so that whatever the settings hold on to from a
            // first print is already there when the records change.
            Printed(*std::get<2>(open.back()));
        }
    for (const auto& [table, change] : changes) {
        db.Run("update " + table + " set " + change);
        // Names the changed table before the open settings print again; the update itself is plain
        // SQL.
        db.Tell({table});
        for (const auto& [report, chosen, settings] : open) {
            // The same choices are printed from the settings left open and from new ones. Refusals
            // are part of the lists, so a report refused in both must give the same reason.
            const QStringList then = Printed(*settings), now = Printed(*Open(*report, chosen));
            // Finds the first difference for the message. When one list is merely longer, the
            // iterator of the shorter stands at its end, which is why both are checked before they
            // are read.
            const auto [old, right] = std::ranges::mismatch(then, now);
            EXPECT_TRUE(then == now) << qPrintable(report->name + " after a change of " + table + ": " + (old == then.end() ? "" : *old) + " / " +
                                                   (right == now.end() ? "" : *right));
        }
    }
}

// Another desk may delete it, or join it with another.
TEST_P(OpenSettings, PrintNothingForARecordThatIsGone)
{
    AddMainScreens(screens);
    for (const Entity* report : screens.Entities())
        for (const entity::Page& page : report->report ? report->pages : std::vector<entity::Page>())
            EachField(page.fields, [&](const Field& field) {
                if (!field.pick || field.pick->entity.isEmpty()) return;
                const auto settings = Open(*report, {});
                // A refusal while the key is being entered is dropped on purpose: the one that
                // counts must come from Make.
                RefusalOf([&] { settings->Chosen().In().Quietly([&] { settings->Chosen()[field.column] = 9'999'999; }); });
                // Asked after the key is entered, because the condition looks at the chosen
                // values; a box that does not apply need not refuse.
                if (field.only && !field.only->holds(settings->Chosen())) return;
                // The refusal must end with the column of this very box. No refusal, or one that
                // points to another box, fails.
                EXPECT_TRUE(RefusalWithField([&] { settings->Make(); }).endsWith('@' + field.column)) << qPrintable(report->name);
            });
}
