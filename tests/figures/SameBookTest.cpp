/*
 * Enters one drawn set of policies, documents and a commission bill in three ways: begun on the
 * 28th, begun on the 31st, and through another agency with extra documents that are deleted again.
 * Each time it collects what reports, home lists and statuses tell as lines of text, then deletes
 * the business before the next way. The first way's lines are the measure, and the others must
 * hold the same ones in whatever order. This works only because each way seeds the dice anew and
 * draws the same numbers for the same documents, and because Shown strips what may differ.
 */
#include "communication/SmsDesk.h"
#include "core/Modes.h"
#include "figures/PolicyStates.h"
#include "home/HomeList.h"
#include "ledger/Deletes.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/Reports.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/loans/Loans.h"
#include <random>

// The same business is entered in several ways: all papers, home lists and statuses must tell the same of it. SEED=2 draws other documents and
// another day.
class SameBook : public PolicyStates {
protected:
    struct Way {
        QString name;
        int day = 28;    // of the month, on which the policies begin
        int agency = 1;
        bool hadMistakes = false;    // Documents were entered by mistake and deleted again.
    };
    using Told = std::map<QString, QStringList>;    // the lines of each paper

    // n must be above 0. The numbers of mt19937 are the same with every standard library, which
    // isn't promised for the library's distributions, so a SEED draws alike with each of them.
    int Below(int n) { return int(dice() % unsigned(n)); }

    // Of each plan a policy in each mode, taken over with up to five years paid.
    void SellAll(const Way& way)
    {
        for (const Sale& sale : sales)
            for (const QString mode : {"M", "Q", "H", "Y"}) {
                if (sale.wish.Mode == "P" || plans::Rows<plans::tariff::Mode>(sale.plan->traits.planNo, mode).empty()) continue;
                // The month is 1, 3, 5 or 7, which all have 31 days. In April a way that begins on
                // the 31st would get an invalid date.
                const QDate begun(2027, 1 + 2 * Below(4), way.day);
                // At least one instalment and at most 60 months are paid: with a step of 3,
                // Below(20) gives 0 to 19, and so 60 down to 3 months.
                const int step = GetModeMonths(mode), paidMonths = 60 - step * Below(60 / step);
                Sale inMode = sale;
                inMode.wish.Mode = mode;
                EntityModule policy(Db(), Policy());
                // Numbered by position and not by key, since the number is printed. ToldOf leaves
                // the list empty, so the first policy is P0 again in the next way, whatever its
                // key.
                const Row p = places::BeginPolicy(policy, inMode, "P" + QString::number(policies.size()), begun);
                p["AgencyInternalNo"] = way.agency;
                // A plan with premiums for 3 years is paid for 36 months at most, even if 60 were
                // drawn.
                p["LastUnPaidPremium"] = begun.addMonths(std::min(12 * sale.wish.PremiumPayingTerm, paidMonths));
                policy.FormSave();
                policies.push_back(policy.Key().toInt());
            }
    }

    // A document of any kind, which may be refused, as for the agent. Its day comes before that of the dues in each month.
    void EnterAny(int policy, bool isMistake)
    {
        // Count, both days and the kind are drawn in every call, needed or not. Each call so takes
        // six numbers from the dice, and a refusal in one way can't shift the documents after it.
        const int count = 1 + Below(4);
        // The test holds the clock on the 10th, so neither the 5th to 8th nor the 1st to 4th, the
        // days of mistakes, lies ahead, and a mistake never has the day of a right document. With
        // 20 months it reaches back 19 at most.
        const auto anyDay = [&](int months) {
            return QDate(Today().year(), Today().month(), (isMistake ? 1 : 5) + Below(4)).addMonths(-Below(months));
        };
        const QDate day = anyDay(20), recently = anyDay(2);
        const Values changes{{"Mode", "H"}, {"Mode", "P"}, {"SumAssured", 2'00'000}, {"Term", 18}};
        const std::pair<Entity, Values> documents[]{
            {PremiumDeposit(), {{"Date", day}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", count}}},
            {PremiumDeposit(), {{"Date", recently}, {"PolicyPropInternalNo", policy}}},
            {Loan(), {{"Date", day}, {"PolicyPropInternalNo", policy}, {"Amount", 5'000}, {"FirstInstallment", 100}}},
            {InterestPayment(), {{"Date", recently}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", 1}}},
            {::Claim(),
             {{"Date", recently},
              {"PolicyPropInternalNo", policy},
              {"MaturityType", QStringList{"DT", "SU", "SB", "SB"}[count - 1]},
              {"Amount", 1'000}}},
            {Conversion(), {{"PolicyPropInternalNo", policy}, changes[count - 1]}}};
        // All six are built and one is picked. Count has also chosen the type of a claim and the
        // change of a conversion: 3 gives SB, or a new sum of 2,00,000.
        const auto& [document, values] = documents[Below(6)];
        const QString refusal = RefusalOf([&] {
            const auto module = MakeModule(Db(), document);
            module->FormRefresh();
            for (const auto& [column, value] : values) module->Set(column == "Date" ? "InsuranceTransaction" : "").Current()[column] = value;
            if (isMistake && !module->IsNew()) return;    // Policy and date have opened the one that is right.
            module->FormSave();
            if (isMistake) document.remove(Db(), module->Key());
        });
        // Counts what met no refusal, even a mistake that returned early. The test reads it after
        // the first way, which has no mistakes.
        saved += refusal.isEmpty();
    }

    // The bill of last month, with all commission that is pending.
    static int EnterBill(int agency)
    {
        FormFiller screens;
        const QDate month = Today().addMonths(-1);
        EntityModule receipt(Db(), CommissionReceipt(screens));
        receipt.FormRefresh();
        const Row r = receipt.Set().Current();
        r["AgencyInternalNo"] = agency;
        // The C locale gives English names whatever the language of the machine: June becomes JUN.
        r["Month"] = QLocale::c().toString(month, "MMM").toUpper();
        r["Year"] = month.year();
        r["ReceivedOn"] = Today();
        FillPendingCommission(r);
        receipt.FormSave();
        return receipt.Key().toInt();
    }

    // As it is printed, but without what the ways differ in: days of a month, and the agency's code.
    static QString Shown(const QVariant& value, const QString& format = {})
    {
        if (value.typeId() == QMetaType::QDate) return value.toDate().toString("MM/yyyy");
        if (value.typeId() == QMetaType::QDateTime) return value.toDateTime().toString("MM/yyyy");
        // The first alternative cuts the day off a full date: 28/07/2030 becomes /07/2030. The
        // second removes a bare 28 to 31, as its group is empty; all four are needed because what
        // is due on the 31st falls on the 28th, 29th or 30th in shorter months. Digits, commas and
        // points beside it protect amounts such as 1,280 or 28.50.
        static const QRegularExpression day(R"(\b\d\d?(/\d\d/\d{4})|(?<![\d,.])(28|29|30|31)(?![\d,.]))");
        return print::ShownText(value, format).replace(day, "\\1").replace("0123B", "0123A");
    }

    // Goes depth first: a block's text, fields and table, then the blocks inside it. A table row
    // becomes one line, so one changed cell makes the whole row differ.
    static void AddLines(QStringList& lines, const print::Blocks& blocks)
    {
        for (const print::Block& block : blocks) {
            if (!block.text.isEmpty()) lines << Shown(block.text);
            for (const auto& [caption, cell] : block.fields) lines << caption + ' ' + Shown(cell.value);
            if (block.table)
                for (const auto& row : block.table->rows) {
                    QStringList cells;
                    for (size_t c = 0; c < row.size(); ++c) cells << Shown(row[c].value, block.table->columns[c].format);
                    lines << cells.join(" | ");
                }
            AddLines(lines, block.blocks);
        }
    }

    static void AskReports(Told& told, int agency)
    {
        using namespace reports;
        // The first of the month: on the 10th, 1 - 10 goes back 9 days.
        const QDate thisMonth = Today().addDays(1 - Today().day());
        const Values choices{
            {"agencies", QString::number(agency)}, {"from", thisMonth.addMonths(-6)}, {"to", Today().addMonths(6)}, {"statuses", "I,L,R,E,F,M,C,S"}};
        for (const Entity& report :
             {PremiumDue(),         PremiumOutstanding(), LoanReminder(),         PremiumDepositRegister(),  PremiumReminder(),
              PremiumCertificate(), PremiumCalendar(),    LoanInterestCalendar(), PolicyRegister(),          PolicyStatus(),
              PolicyDataSheet(),    MaturityRegister(),   MaturityIntimation(),   SurvivalBenefitRegister(), SurvivalBenefitIntimation(),
              CommissionCalendar(), CommissionBill(),     CommissionRegister(),   CommissionOutstanding(),   ShortCommission(),
              GapCommission(),      AgencyPerformance(),  ActivitiesSummary(),    ClientDataSheet()}) {
            EntityModule settings(Db(), report);
            settings.FormRefresh();
            const Row chosen = settings.Set().Current();
            // A report has only some of these fields. Its other settings stay as FormRefresh left
            // them.
            for (const auto& [field, value] : choices)
                if (settings.Set().ColumnIndex(field) >= 0) chosen[field] = value;
            // This makes the entry even if nothing is printed. The test relies on it when it calls
            // at() for each paper of the first way.
            QStringList& lines = told[report.name];
            const QString refusal = RefusalOf([&] { AddLines(lines, report.report(chosen).body); });
            // A refusal counts as a line, so a report that is refused in one way only shows as a
            // difference.
            if (!refusal.isEmpty()) lines << refusal;
        }
    }

    static void AskHomeLists(Told& told)
    {
        for (const HomeList& list : HomeLists()) {
            if (!list.read) continue;
            HomeChosen chosen;
            for (const HomeChoice& choice : list.choices) chosen[choice.kept] = choice.start;
            if (chosen.contains(list.name)) chosen[list.name] = 45;    // days ahead
            const auto set = list.MakeSet(Db());
            list.read(*set, chosen);
            QStringList& lines = told["home list " + list.name];
            for (const Row& row : set->Rows()) {
                QStringList cells;
                for (const Field& field : list.columns)
                    if (set->ColumnIndex(field.column) >= 0 && field.column != "ExpiryDate") cells << Shown(row.Value(field.column));
                lines << cells.join(" | ");
            }
        }
    }

    static void AskStatuses(Told& told)
    {
        // The counts reveal dues that are left over or doubled. A policy without any still gets
        // its line, with 0.
        QSqlQuery policy = Db().Run("select PolicyNo, PolicyStatus, (select count(*) from PremiumDue as d where d.PolicyPropInternalNo = "
                                    "p.PolicyPropInternalNo), (select count(*) from LoanInterestDue as d join Loan as l on l.LoanInternalNo = "
                                    "d.LoanInternalNo where l.PolicyPropInternalNo = p.PolicyPropInternalNo) from PolicyProposal as p");
        while (policy.next())
            told["statuses"] << QString("%1 has status %2, %3 premiums and %4 dues of interest")
                                    .arg(policy.value(0).toString(), policy.value(1).toString(), policy.value(2).toString(),
                                         policy.value(3).toString());
    }

    // The whole business is entered, asked about and deleted.
    Told ToldOf(const Way& way)
    {
        // Without this the second way would go on where the first left the dice, and enter other
        // business.
        dice.seed(seed);
        SellAll(way);
        for (const int policy : policies)
            for (int documents = Below(4); documents > 0; --documents) EnterAny(policy, false);
        // Mistakes follow all the right documents, so their extra draws change none of those.
        if (way.hadMistakes) {
            for (const int policy : policies) EnterAny(policy, true);
            // The bill entered next must find the same commission pending as if this one had never
            // been.
            ledger::spdcommissionreceipt(Db(), EnterBill(way.agency));
        }
        const int bill = EnterBill(way.agency);
        Told told;
        AskReports(told, way.agency);
        AskHomeLists(told);
        AskStatuses(told);
        // The comparison doesn't depend on the order, but a failure shows only the first four
        // lines of each side, and sorted ones are easier to match.
        for (auto& [paper, lines] : told) lines.sort();
        ledger::spdcommissionreceipt(Db(), bill);
        for (const int policy : std::exchange(policies, {})) ledger::spdPolicyProposal(Db(), policy);
        return told;
    }

    // Their interest and fund values grow every day.
    const QStringList valued{"Loan Reminder", "Policy Datasheet", "Policy Status Report", "Policy Maturity Register", "Policy Maturity Intimation"};
    // Text that is no number gives 0, which also serves as a seed.
    const unsigned seed = qEnvironmentVariable("SEED", "1").toUInt();
    std::mt19937 dice;
    std::vector<int> policies;
    int saved = 0;
};
// PolicyStates takes its engine as a parameter, so the suite needs an instance even for a single
// engine.
INSTANTIATE_TEST_SUITE_P(, SameBook, testing::Values(Engine::BuiltIn));

TEST_P(SameBook, TellsTheSameHoweverItCameAbout)
{
    // Name and branch are those of agency 1, so only the code differs, and Shown turns that into
    // 0123A.
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Sunil Kulkarni"}, {"AgencyCode", "0123B"}, {"BranchInternalNo", 1}});
    // Seed 1 gives 10 October 2030, seed 6 the latest day, 10 January 2032. EnterAny needs the
    // 10th: it is past the days of all documents.
    const ClockAt then(QDate(2030, 7, 10).addMonths(3 * (seed % 7)));
    const Told right = ToldOf({});
    // Empty papers would agree in every way. These bounds make sure that there is something to
    // compare.
    EXPECT_GT(right.at("Premium Due").size(), 20);
    EXPECT_GT(saved, 30);
    for (const Way& way : {Way{"begun on the 31st", 31}, {"of another agency, with deleted mistakes", 28, 2, true}}) {
        const Told other = ToldOf(way);
        for (const auto& [paper, lines] : right) {
            // Each line is struck off once per occurrence, so duplicates count: a, a, b against a,
            // b, c leaves a missing and c more.
            QStringList missing = lines, more = other.at(paper);
            for (const QString& line : lines)
                if (more.removeOne(line)) missing.removeOne(line);
            // With another first day the amounts in these papers may change, but not the number of
            // lines. A way that begins on the 28th gets no such allowance.
            if (way.day != 28 && missing.size() == more.size() && valued.contains(paper)) continue;
            if (!missing.isEmpty() || !more.isEmpty())
                ADD_FAILURE() << qPrintable(way.name + ", " + paper + ":\n  " + missing.mid(0, 4).join("\n  ") + "\nbecame\n  " +
                                            more.mid(0, 4).join("\n  "));
        }
    }
}
