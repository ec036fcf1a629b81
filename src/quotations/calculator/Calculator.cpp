/*
 * Holds the calculator's pages with a module for each, and spreads a policy chosen on one page to
 * those that have a `load`. The policy is read once and given to them in turn. A snapshot of its
 * record, kept as texts, shows after later saves whether it has really changed, so that what the
 * user typed isn't overwritten without need.
 */
#include "quotations/calculator/Calculator.h"
#include "ledger/TermsHeld.h"
#include <QSqlQuery>
#include <QSqlRecord>

namespace calculator {

namespace {
// These values are only compared, not shown. Whatever should bring a policy up anew has to be
// selected here: when a premium is fully paid, for example, the earliest open due date moves on.
const QString recordOfPolicy = R"(select p.*, t.Date, h.BirthDate, h.AssumedBirthDate, h.Sex, r.BirthDate, j.BirthDate,
    (select min(DueDate) from PremiumDue as d where d.PolicyPropInternalNo = p.PolicyPropInternalNo and d.AdjustAmount < d.PremiumAmount),
    (select sum(PremiumAmount) from PremiumDue as d where d.PolicyPropInternalNo = p.PolicyPropInternalNo),
    (select sum(r.SumAssured) from PolicyProposalRider as r where r.PolicyPropInternalNo = p.PolicyPropInternalNo)
    from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join Member as h on h.MemberInternalNo = p.HolderInternalNo left join Member as r on r.MemberInternalNo = p.ProposerInternalNo
    left join Member as j on j.MemberInternalNo = p.JointHolderInternalNo where p.PolicyPropInternalNo = :policy)";

// Texts let two snapshots be compared with a single !=. A key without a record gives an empty
// list.
QStringList RecordOf(Database& db, int policy)
{
    QStringList texts;
    QSqlQuery query = db.Run(recordOfPolicy, {{"policy", policy}});
    while (query.next())
        for (int i = 0; i < query.record().count(); ++i) texts << query.value(i).toString();
    return texts;
}
}

Calculator::Calculator(Database& db)
    : db(db), pages{PremiumPage(), BonusPage(), SurrenderPage(), MedicalPage(), YieldPage(), LateFeePage(), BackDatingPage()}
{
    const entity::Rule spread{{"PolicyPropInternalNo"}, [this](Row page) {
                                  if (page.Woke("PolicyPropInternalNo")) ShowPolicy(page.Int("PolicyPropInternalNo"));
                              }};
    // The rule has to be in the entity before its module is made. Pages and modules share their
    // index.
    for (Page& page : pages) {
        // It stands first, so that the page's own rules work on what was loaded.
        if (page.entity.pages[0].fields[0].column == spread.when[0]) page.entity.rules.insert(page.entity.rules.begin(), spread);
        modules.push_back(MakeModule(db, page.entity));
    }
    // The calculator stays open beside the main window. What the user has typed over a policy is kept until that itself is another.
    db.OnSave(modules.front().get(), [this](const Changes& changes) {
        // The query runs last, after the two cheaper tests.
        if (chosen && changes.Touch(recordOfPolicy) && RecordOf(this->db, chosen) != record) ShowPolicy(chosen);
    });
    Refresh();
}

int Calculator::IndexOf(const QString& name) const
{
    // An unknown name gives Count(), which must not be passed to Module().
    return int(std::ranges::find_if(pages, [&](const Page& page) { return page.entity.name == name; }) - pages.begin());
}

void Calculator::ShowPolicy(int key)
{
    TdmPolicy policy(key);
    // An unknown key sets this to 0. The pages keep their figures, but later saves no longer
    // reload them.
    chosen = policy.PolicyPropInternalNo;
    if (!chosen) return;
    record = RecordOf(db, chosen);
    ledger::ReadTerms(db, {key}).value(key).FitRiders(policy);
    for (int i = 0; i < Count(); ++i)
        if (const auto& load = pages[size_t(i)].load) Module(i).Set().Quietly([&] { load(Module(i).Set().Current(), policy); });
}

void Calculator::Refresh()
{
    // Forgotten first, so that a later save can't bring the policy back onto emptied pages.
    chosen = 0;
    for (const auto& module : modules) module->FormRefresh();
}

}
