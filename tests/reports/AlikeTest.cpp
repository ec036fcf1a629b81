/*
 * Prints many reports from one book and checks that they do not contradict each other about a
 * policy. The blocks of a report go through Hear, which walks nested blocks, labelled fields and
 * table rows and files each printed value in told under policy, caption and value, with the name
 * of the paper. When all papers have been heard, the test goes through told and expects a single
 * value for each policy and caption. Its last two counts make sure that enough was really
 * compared.
 */
#include "reports/Paper.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"

using namespace reports;

// What papers tell of a policy as it stands today, whatever they call it.
class Alike : public PaperTest {
protected:
    // Values are compared as text, so differences of form are taken out first: "1,000.00" becomes
    // "1,000", and "0.00" becomes "0" and is dropped. A paper that tells the same value twice is
    // noted twice.
    void Hear(const QString& paper, const QString& policy, const QString& caption, const QString& text)
    {
        // On the left is the wording of one paper, on the right the caption under which told files
        // it. A caption that is not listed stands for itself, so a new synonym goes unnoticed
        // until it is added here.
        static const QHash<QString, QString> words{{"Md", "Mode"},
                                                   {"FUP Date", "FUP"},
                                                   {"Next Due", "FUP"},
                                                   {"F.U.P", "FUP"},
                                                   {"Comm Date", "Comm. Date"},
                                                   {"Date of Comm.", "Comm. Date"},
                                                   {"D.O.C.", "Comm. Date"},
                                                   {"Table Term PPT", "P/T/PT"},
                                                   {"Accident S.A.", "Accident Amount"},
                                                   {"Amt of Accident Benefit Taken", "Accident Amount"},
                                                   {"Mobile", "Mobile No"},
                                                   {"Balance Loan", "Loan Taken"},
                                                   {"Bal. Loan", "Loan Taken"},
                                                   {"Late Fee Upto", "Late Fee Valid Upto"},
                                                   {"Name of Policy Holder", "Name Of Policy Holder"}};
        const QString value = QString(text).remove(".00").remove(QChar::Nbsp).remove(' ');
        if (!value.isEmpty() && value != "0") told[policy][words.value(caption, caption)][value] << paper;    // Some leave a 0 out.
    }
    // A policy is named in one of two ways: by a field that holds for all fields of these blocks,
    // or by a column that holds for its row. Nested blocks are heard by recursion and look for a
    // number of their own.
    void Hear(const QString& paper, const print::Blocks& blocks)
    {
        const QString own = After(blocks, "Policy No :").value(0);    // of a data sheet
        for (const print::Block& block : blocks) {
            Hear(paper, block.blocks);
            // Cutting off the last two characters turns "Mode :" into "Mode", so that fields meet
            // the captions of table columns.
            for (const auto& [caption, cell] : block.fields)
                if (!own.isEmpty() && caption.endsWith(" :")) Hear(paper, own, caption.chopped(2), print::ShownText(cell.value, {}));
            if (!block.table) continue;
            const auto& columns = block.table->columns;
            const auto number = std::ranges::find_if(columns, [](const auto& c) { return c.caption == "Policy No" || c.caption == "PolicyNo"; });
            if (number == columns.end()) continue;
            for (const auto& row : block.table->rows)
                for (size_t c = 0; c < columns.size(); ++c)
                    Hear(paper, row[size_t(number - columns.begin())].value.toString(), columns[c].caption,
                         print::ShownText(row[c].value, columns[c].format));
        }
    }
    std::map<QString, std::map<QString, std::map<QString, QStringList>>> told;    // By policy, caption and value: the papers.
};
INSTANTIATE_TEST_SUITE_P(, Alike, testing::Values(Engine::BuiltIn));

TEST_P(Alike, NoTwoPapersTellOfAPolicyWhatCannotBothBeTrue)
{
    const QString statuses = "I,L,R,E,F,M,C,S", modes = "Y,H,Q,M,P,S,E";
    const QDate begin(2000, 1, 1);
    // The wide choices bring in as many policies as possible: ended ones by their statuses, and
    // with fiveYears off those pending for more than five years.
    const Values policies{{"statuses", statuses}, {"modes", modes}}, unpaid{{"modes", modes}, {"from", begin}, {"fiveYears", false}};
    // The list is taken by value, so unpaid stays as it is and can be extended differently for the
    // next report.
    const auto with = [](Values values, const Values& more) { return values.insert(values.end(), more.begin(), more.end()), values; };
    for (const auto& [report, chosen] :
         std::initializer_list<std::pair<Entity, Values>>{{PolicyRegister(), policies},
                                                          {PolicyStatus(), policies},
                                                          {PolicyDataSheet(), {{"commission", false}}},
                                                          {ClientDataSheet(), {}},
                                                          {PremiumDue(), with(unpaid, {{"statuses", statuses}})},
                                                          {PremiumOutstanding(), {{"modes", modes}, {"from", begin}}},
                                                          {PremiumReminder(), with(unpaid, {{"statuses", statuses}, {"to", day}})},
                                                          {MaturityRegister(), nextYears},
                                                          {MaturityIntimation(), nextYears},
                                                          {SurvivalBenefitRegister(), nextYears}})
        Hear(report.name, Make(report, chosen).body);
    // The annexure is made for one holder at a time, but all are filed under one name, so they
    // count as one paper below.
    for (QSqlQuery holder = db.Run("select distinct HolderInternalNo from PolicyProposal"); holder.next();)
        Hear("Annexure", Make(PolicyAnnexure(), {{"record", holder.value(0)}}).body);

    // Only papers with a fact that passes the list of exceptions get in here: the ten reports
    // above and the annexure make 11.
    std::set<QString> heard;
    int compared = 0;
    for (const auto& [policy, facts] : told)
        for (const auto& [fact, values] : facts) {
            // The register has what the policy pays, the letter what is left after the loan. Benefits and numbers of lines are many.
            if (QStringList{"Amount Receivable", "SNo", "S.B. Date", "S.B. No", "S.B. Amount"}.contains(fact)) continue;
            QString all;
            for (const auto& [value, papers] : values) {
                all += value + " (" + papers.join(", ") + ") ";
                heard.insert(papers.begin(), papers.end());
            }
            // Two values under one caption are the contradiction sought. The message names both
            // with their papers, since the map alone cannot tell which is right.
            EXPECT_EQ(values.size(), 1u) << qPrintable(policy + ", " + fact + ": " + all);
            // Adds one when the first value was told at least twice. Without this count the test
            // would also pass if captions no longer met and each fact stood alone.
            compared += values.begin()->second.size() > 1;
        }
    EXPECT_GT(compared, 1'000);
    EXPECT_EQ(heard.size(), 11u) << "each paper tells something";
}
