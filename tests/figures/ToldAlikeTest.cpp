#include "fixtures/SampleTest.h"
#include "presentations/family/Presentation.h"
#include "reports/Settings.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"

using namespace reports;

namespace {
// What papers tell of a policy, under the captions that they have for it.
const std::map<QString, QStringList> questions{{"commencement", {"Comm Date", "Comm. Date", "Date of Comm.", "Date Of Comm.", "D.O.C.", "D.O.C"}},
                                               {"plan", {"P/T/PT", "P/T/PPT", "Plan Det.", "Plan/Term/PPT"}},
                                               {"mode", {"Mode", "Md"}},
                                               {"sum", {"Sum Assured", "SA/ NCO", "SA/NCO"}},
                                               {"premium", {"Premium", "Premium*"}},
                                               {"first unpaid", {"FUP Date", "F.U.P", "Next Due", "Unpaid Since"}},
                                               {"status", {"Status"}},
                                               {"mobile", {"Mobile No", "Mobile"}},
                                               {"paid", {"Premium Paid", "Total Prem. Paid"}},
                                               {"cover", {"Risk Cover"}},
                                               {"bonus", {"Vested Bonus"}},
                                               {"surrender value", {"Surr. Value"}},
                                               {"loan", {"Loan Taken", "Balance Loan", "Bal. Loan"}},
                                               {"loan available", {"Loan Available", "Tot.Loan Available"}}};

QString Plain(const print::Cell& cell, const QString& format)
{
    const QVariant& value = cell.value;
    return value.typeId() == qMetaTypeId<Money>() ? QString::number(qRound64(value.value<Money>().ToDouble())) : print::ShownText(value, format);
}

class ToldAlike : public sample::SampleTest {
protected:
    // With all that it can list between these days.
    void ReadReport(const Entity& report, QDate from, QDate to)
    {
        EntityModule settings(db, report);
        settings.FormRefresh();
        const Row row = settings.Set().Current();
        for (const auto& [field, value] : std::initializer_list<std::pair<QString, QVariant>>{{"agencies", everything},
                                                                                              {"modes", "Y,H,Q,M,P,S,E"},
                                                                                              {"statuses", "I,L,R,E,F,M,C,S"},
                                                                                              {"fiveYears", false},
                                                                                              {"from", from},
                                                                                              {"to", to}})
            if (settings.Set().ColumnIndex(field) >= 0) row[field] = value;
        Read(report.name, report.report(row).body);
    }
    void Read(const QString& paper, const print::Blocks& blocks)
    {
        for (const print::Block& block : blocks) {
            Read(paper, block.blocks);
            if (block.table) Read(paper, *block.table);
        }
    }
    void Read(const QString& paper, const print::Sheet& list)
    {
        const auto columnOf = [&](const QStringList& captions) {
            return size_t(std::ranges::find_if(list.columns, [&](const auto& c) { return captions.contains(c.caption); }) - list.columns.begin());
        };
        const size_t number = columnOf({"Policy No", "PolicyNo"}), count = list.columns.size();
        if (number == count || columnOf({"Annuity"}) < count) return;    // An annuity has a mode of its own.
        for (const auto& row : list.rows)
            for (const auto& [question, captions] : questions)
                if (const size_t column = columnOf(captions); column < count)
                    if (const QString answer = Plain(row[column], list.columns[column].format); !answer.isEmpty())
                        told[row[number].value.toString().left(9)][question][answer] << paper;
    }

    std::map<QString, std::map<QString, std::map<QString, QSet<QString>>>> told;    // Of each policy: question, answers, and who gives them.
};
INSTANTIATE_TEST_SUITE_P(, ToldAlike, testing::Values(Engine::BuiltIn));
}

TEST_P(ToldAlike, OfEveryPolicy)
{
    for (const Entity& report : {PolicyRegister(), PolicyStatus(), PremiumCalendar()}) ReadReport(report, {}, {});
    for (const Entity& report : {PremiumDue(), PremiumOutstanding(), PremiumDepositRegister(), PremiumReminder()})
        ReadReport(report, day.addYears(-10), day);
    for (const Entity& report : {LoanReminder(), MaturityRegister(), MaturityIntimation(), SurvivalBenefitRegister(), SurvivalBenefitIntimation()})
        ReadReport(report, day.addYears(-1), day.addYears(4));
    for (QSqlQuery family = db.Run("select distinct FamilyInternalNo from Member join PolicyProposal on HolderInternalNo = MemberInternalNo");
         family.next();)
        Read("Family", Make(family::PolicyPresentation(), {{"record", family.value(0)}}).body);

    EXPECT_GT(told.size(), 200u);
    for (const auto& [policy, asked] : told)
        for (const auto& [question, answers] : asked) {
            QStringList texts;
            for (const auto& [answer, papers] : answers) texts << answer + " (" + QStringList(papers.begin(), papers.end()).join(", ") + ')';
            EXPECT_EQ(answers.size(), 1u) << qPrintable(question + " of " + policy + ": " + texts.join(", "));
        }
}
