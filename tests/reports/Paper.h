#pragma once
#include "fixtures/SampleTest.h"
#include "platform/print/writers/Write.h"
#include "reports/Settings.h"
#include "support/Readable.h"

// Prints reports from the sample book. With the folder PICTURES set they stay there, for people to look at.
class PaperTest : public sample::SampleTest {
protected:
    // Some clients write their names in their own scripts.
    PaperTest()
    {
        const QStringList names = {"लक्ष्मीबाई श्रीकृष्ण कुर्‍हाडे", "રમેશભાઈ શ્રીકૃષ્ણ ત્રિવેદી",
                                   "Venkatanarasimha Subrahmanyam Chandrasekharan Iyer"};
        for (int i = 0; i < names.size(); ++i) {
            db.Run("update Member set PrintName = :name where MemberInternalNo % 11 = :i", {{"name", names[i]}, {"i", i}});
            db.Run("update Family set PrintName = :name where FamilyInternalNo % 11 = :i", {{"name", names[i]}, {"i", i}});
        }
    }
    // The tree of agencies starts with all but "Others" ticked; it is the screen that sees to this.
    print::Report Make(const Entity& report, Values chosen = {})
    {
        const auto own = db.Column<QStringList>("select AgencyInternalNo from Agency where AgencyName <> 'Others'");
        if (std::ranges::count(report.pages[0].fields, "agencies", &Field::column)) chosen.insert(chosen.begin(), {"agencies", own.join(',')});
        return ::Make(report, chosen);
    }
    void Check(const QString& name, const print::Report& report)
    {
        SCOPED_TRACE(qPrintable(name));
        ASSERT_FALSE(print::IsEmpty(report));
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
        ExpectReadable(report, pages, smallestPrint);
        const QString folder = qEnvironmentVariable("PICTURES");
        if (folder.isEmpty() || GetParam() != Engine::BuiltIn) return;
        print::Write(pages, folder + '/' + name + ".pdf");
    }
    // The report as it starts, and then with each combination of these values.
    using Choices = std::vector<std::pair<QString, QVariantList>>;
    void CheckAll(const QString& name, const Entity& report, const Choices& choices = {}, const Values& chosen = {})
    {
        EXPECT_FALSE(print::IsEmpty(Make(report))) << qPrintable(name) << " as it starts";
        CheckEach(name, report, choices, chosen);
    }
    void CheckEach(const QString& name, const Entity& report, std::span<const Choices::value_type> choices, const Values& chosen)
    {
        if (choices.empty()) return Check(name, Make(report, chosen));
        for (const QVariant& value : choices[0].second) {
            Values more = chosen;
            more.push_back({choices[0].first, value});
            CheckEach(name + '-' + value.toString(), report, choices.subspan(1), more);
        }
    }
    double smallestPrint = 6.5;    // In points.
    const Values year{{"from", day.addYears(-1)}, {"to", day}}, nextYears{{"from", day}, {"to", day.addYears(3)}};
    const Values quarter{{"from", day.addMonths(-3)}, {"to", day}};
};
