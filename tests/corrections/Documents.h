/*
 * Describes, document by document, what an agent enters: how a value is picked, how often, how it
 * is typed and read back where that takes more than setting a column, and what finishes the entry.
 * A Document joins a maker of new modules to a list of inputs. The order of that list matters,
 * since many picks look at what the record holds already: riders and premiums need the plan and
 * the sum first. Documents that keep their plans in lines share LineInputs and Post, and riders
 * are ticked in windows that a Looker answers. Line tables, screens and goals are captured by
 * reference, so they must outlive the documents.
 */
#pragma once
#include "clients/policies/Policy.h"
#include "core/Modes.h"
#include "corrections/Dialogs.h"
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/Goal.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/planning/Planning.h"
#include "quotations/Keyman.h"
#include "quotations/Quotation.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/proposals/ProposalRules.h"
#include "transactions/proposals/Proposals.h"

// How an agent fills in the documents that hold plans, and the commission bill.
namespace corrections {

using sample::Dice;

// He looks at the windows that open, and leaves them by OK.
struct Looker : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    // Declines to edit a record, while Choose below takes the first option. No call here waits for
    // a user.
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    int Choose(const QStringList&) override { return 0; }
    // Stands in for opening a window: the caller's begin sets it up after the refresh, then FillIn
    // makes its changes, then the window is saved. FillIn must come last before the save, or its
    // changes would be overridden by begin or lost.
    void Fill(const Entity& entity, bool, const Begin& begin) override
    {
        const auto window = MakeModule(Db(), entity);
        window->FormRefresh();
        if (begin) begin(*window);
        FillIn(*window);
        window->FormSave();
    }
    // The place for a derived desk to change the window. Left empty, the window is saved as it
    // opened, which is how the usual option is accepted.
    virtual void FillIn(EntityModule&) {}
};

// In the window of the riders, these of the life assured are ticked, with the sum after the colon or at their most, and no others.
struct RiderDesk : Looker {
    // Both arguments are copied into the members, as Riders passes temporaries that are gone
    // before the window opens.
    RiderDesk(const lines::PlanLine& line, const QStringList& riders) : line(line), riders(riders) {}
    void FillIn(EntityModule& window) override
    {
        // One desk answers whatever windows the options open. A window without a Rider field on
        // its pages is left as it is and then saved by Fill.
        if (std::ranges::none_of(window.entity.pages,
                                 [](const entity::Page& page) { return std::ranges::count(page.fields, QString("Rider"), &Field::column) > 0; }))
            return;
        for (const Row& rider : window.Set("Rider").Rows()) {
            const QString no = rider.Text("RiderInternalNo");
            // A wanted rider is written as number or number:sum, and only the part before the
            // colon is compared. With "7:150000" the row of rider 7 matches; a row that nobody
            // wants gets end() and is unticked.
            const auto wanted = std::ranges::find_if(riders, [&](const QString& one) { return one.section(':', 0, 0) == no; });
            // Assigned only where the tick differs, so a rider that already stands as wanted is
            // not set again.
            if (rider.Bit("Selected") != (wanted != riders.end())) rider["Selected"] = wanted != riders.end();
            if (wanted == riders.end()) continue;
            // "7:150000" gives the sum 150000. A plain "7" has no second part, so the rider gets
            // the most that this line allows for its holder, unless it is a waiver, whose sum is
            // left alone.
            if (const QString sum = wanted->section(':', 1); !sum.isEmpty())
                rider["SumAssured"] = Money(sum.toInt());
            else if (!lines::IsWaiver(no.toInt()))
                rider["SumAssured"] = lines::MostOfRider(line, line.HolderInternalNo, no.toInt()).RiderSumAssured;
        }
    }
    const lines::PlanLine line;
    const QStringList riders;
};

// The line of a document, whose first row is the one in edit.
inline Row LineOf(EntityModule& module, const lines::LineTable& table)
{
    // Adds a row if the set has no current one. Picking and reading riders come through here too,
    // so even a look at an empty document gives it a line.
    RecordSet& set = module.Set(table.name);
    return set.Current() ? set.Current() : set.Add();
}

// A quotation has riders at their most, and so have policies and proposals until less is chosen. In plans for a whole family the agent looks after
// the sums himself.
inline bool HasOwnSum(const lines::LineTable& table, Row rider) { return table.quoted ? !table.isQuotation : entity::IsTyped(rider, "SumAssured"); }

// Riders are no column, so this input has its own text: riders parted by blanks, each as number or
// number:sum. The picker, the reader and RiderDesk must keep to the same form. The table is held
// by reference.
inline Input Riders(const lines::LineTable& table)
{
    return {.name = "Riders",
            .pick = [&table](EntityModule& module, Dice& dice) -> QVariant {
                const lines::PlanLine line = table.Read(LineOf(module, table));
                // Nothing is picked until the line has a plan and a sum assured above zero, as the
                // most of a rider is worked out from the line. Plans with options and those for
                // several members get no riders here.
                if (!line.Plan() || line.SumAssured <= 0 || lines::HasOptions(line) || line.Plan()->traits.switches.FMultiMember) return {};
                const std::vector<int> riders = lines::RidersOfPlan(line.PlanInternalNo);
                if (riders.empty()) return {};
                // Picks a single rider. Outside quotations, in 30 of 100 cases, it gets a lower
                // sum of its own, but only if the line has more than that: with 2,00,000 assured
                // rider 7 may become "7:150000", with 1,00,000 it stays "7".
                return QString::number(dice.Pick(riders)) + (!table.isQuotation && dice.Chance(30) && line.SumAssured > 150'000 ? ":150000" : "");
            },
            .often = 40,
            .read = [&table](EntityModule& module) -> QVariant {
                QStringList riders;
                // The sum is added only where HasOwnSum says that it was chosen, so a rider at its
                // most reads back as the bare number that was picked.
                for (const Row& rider : table.RidersOf(LineOf(module, table)))
                    riders << rider.Text("RiderInternalNo") + (HasOwnSum(table, rider) ? ':' + rider.Amount("SumAssured").ToText() : QString());
                // Sorted as text, so the order of the rows makes no difference when two readings
                // are compared.
                riders.sort();
                return riders.join(' ');
            },
            .type =
                [&table](EntityModule& module, const QVariant& riders) {
                    const Row line = LineOf(module, table);
                    if (riders.toString().isEmpty() && table.RidersOf(line).empty()) return;    // He has no reason to open the window.
                    // An empty text gives an empty list, not a list with one empty rider. If the
                    // line still has riders, the window then opens and each of them is unticked.
                    RiderDesk desk(table.Read(line), riders.toString().split(' ', Qt::SkipEmptyParts));
                    table.quoted ? lines::EditOptions(table, line, desk) : lines::EditPlanOptions(table, line, desk);
                }};
}

// Only clients with a birth date, since ages are reckoned from it. The fixed order lets the same
// roll of the dice meet the same client while the data stay the same.
inline const Pick client = AnyFrom("select c.MemberInternalNo from Client c join Member m on m.MemberInternalNo = c.MemberInternalNo "
                                   "where BirthDate is not null order by 1");
// Prospects, too, and those of whom only the age is known, or not even that.
inline const Pick person = [](EntityModule& module, Dice& dice) { return AnyFrom(lines::PeopleToInsure())(module, dice); };
// An agency with no company name counts as one of the usual company, so a null there does not
// exclude it.
inline const Pick agency = AnyFrom("select AgencyInternalNo from Agency where InUse = 1 and coalesce(CompanyShortName, 'LIC') = 'LIC' order by 1");
// Digits are grouped the Indian way: 2'75'000 is 275000. Only the first of these sums is too small
// for a rider with the lower sum in Riders.
inline const Pick sum = AnyOf({1'00'000, 2'00'000, 2'75'000, 5'00'000, 10'00'000, 25'00'000});
// In 30 of 100 cases a name typed freely, otherwise the name of a client, so that nominees both
// known and unknown occur.
inline const Pick nominee = [](EntityModule& module, Dice& dice) {
    return dice.Chance(30) ? AnyOf({"Baby Aarav", "Kamala Devi"})(module, dice)
                           : AnyFrom("select Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo order by 1")(module, dice);
};
// The client chooses what he pays into a unit-linked plan. On an offer, the agent types the premium that the tariff lacks.
inline Pick PremiumOfFund(const QString& set = {})
{
    return [set](EntityModule& module, Dice& dice) -> QVariant {
        const Row row = module.Set(set).Current();
        const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
        // Without a set, as for policies and proposals, this is false, and only a unit-linked plan
        // gets a premium. In a named set the plan must also be no pension, have no rates, and have
        // a sum assured.
        const bool lacksRate = plan && !set.isEmpty() && !lines::IsPension(*plan) && !plans::HasRates(*plan) && row.Amount("SumAssured") > 0;
        // From 10,000 to 90,000 in steps of 10,000: a roll of 4 gives 40,000. With no plan, or one
        // whose tariff gives the premium, nothing is picked.
        return plan && (plan->traits.unitLinked || lacksRate) ? QVariant(10'000 * dice.Roll(1, 9)) : QVariant();
    };
}

inline Input Offered(const QString& column, int often = 100) { return {column, AnyOffered(column), often}; }

// Makes a function without arguments out of an entity function, as a Document wants for its maker.
// Each call builds the entity and a new module. Entities that need an argument, such as
// CommissionReceipt, use a lambda instead.
template<Entity (*entity)()> std::unique_ptr<EntityModule> Module() { return MakeModule(Db(), entity()); }

// A plan with options asks for one at once. He leaves the usual one.
inline Input PlanOfPolicy()
{
    Input plan = Offered("PlanInternalNo");
    // The plan is set first, because the line is read again from the record to see whether that
    // plan lacks an option. Only then does the window open, and the Looker saves it as it stands.
    plan.type = [](EntityModule& module, const QVariant& chosen) {
        const Row p = module.Set().Current();
        p["PlanInternalNo"] = chosen;
        Looker screens;
        if (PlanOf(p) && lines::LacksOption(lines::policyLine.Read(p))) lines::EditPlanOptions(lines::policyLine, p, screens);
    };
    return plan;
}

inline Document Policies()
{
    // Riders stand behind the plan and the sum assured, without which their pick gives nothing.
    // Premium also looks at the plan.
    return {"Policy",
            Module<Policy>,
            {{"InsuranceTransaction.Date", AnyDay(700)},
             {"HolderInternalNo", client},
             {"ProposerInternalNo", client, 10},
             PlanOfPolicy(),
             {"Term", AnyOfferedOr("Term", {12, 15, 20})},
             {"SumAssured", sum},
             {"PremiumPayiTerm", AnyOfferedOr("PremiumPayiTerm", {5, 10, 12})},
             Offered("Mode"),
             Riders(lines::policyLine),
             {"Premium", PremiumOfFund()},
             Offered("AnnuityOptionInternalNo"),
             Offered("AnnuityMode"),
             {"AgencyInternalNo", agency},
             Offered("SubAgencyInternalNo", 30),
             {"Nominee", nominee, 60},
             {"RelationWithNominee", AnyOf({"Wife", "Son", "Brother"}), 30},
             Offered("TaxBenefitTo", 30)}};
}

// The same with all fields that its dialog has.
inline Document WholePolicies(const Screens& screens)
{
    // The document refers to the entity, its pages and the screens, so the screens must live as
    // long as it does. They must know the entity Policy.
    Document document = RecordOf(*screens.Find("Policy"), screens);
    // Finds an input by its column. Only the loop below tests for end(); the single assignments
    // rely on the dialog having those fields. The iterator is good only until the list changes.
    const auto input = [&](const char* name) { return std::ranges::find(document.inputs, QString(name), &Input::name); };
    const auto policy = [](EntityModule& module) { return module.Set().Current(); };
    // The paper has a few rupees more than the tariff. What an annuity that begins at once costs is its sum assured.
    const auto figure = [=](const QString& name) {
        // Takes the suggested figure plus 0, 5, 10 or 15: from 8,000 and a roll of 2 comes 8,010.
        // If nothing is suggested, 12,000 is the start.
        return [=](EntityModule& module, Dice& dice) {
            const Row p = policy(module);
            const plans::TDMPlan* plan = PlanOf(p);
            if (plan && plan->traits.vesting.form == plans::Vesting::Start && name == "Premium" && p.Has("SumAssured")) return p.Value("SumAssured");
            const Money suggested = p.Amount("Suggested" + name);
            return QVariant::fromValue((suggested > 0 ? suggested : Money(12'000)) + dice.Roll(0, 3) * 5);
        };
    };
    // Takes over only the picks of the short policy; how often a field is filled and when it is
    // open stay as the dialog declares. This must run before the assignments below, which replace
    // some of these picks, Premium among them.
    for (const Input& usual : Policies().inputs)
        if (const auto own = input(qPrintable(usual.name)); own != document.inputs.end()) own->pick = usual.pick;
    // The loop copied the pick alone, so the typing that also answers the window of options is set
    // here.
    input("PlanInternalNo")->type = PlanOfPolicy().type;
    input("JointHolderInternalNo")->pick = [](EntityModule& module, Dice& dice) { return dice.Chance(25) ? client(module, dice) : QVariant(); };
    input("PolicyNo")->pick = AnyOf({"958999001", "958999017"});
    input("Premium")->pick = figure("Premium");
    input("Annuity")->pick = figure("Annuity");
    // None, a quarter, half or three quarters of the amount the policy has at that moment:
    // 2,00,000 and a roll of 3 give 1,50,000.
    input("AccidentAmount")->pick = [=](EntityModule& module, Dice& dice) {
        return QVariant::fromValue(policy(module).Amount("AccidentAmount") * dice.Roll(0, 3) / 4);
    };
    input("AgeOfNominee")->pick = [=](EntityModule& module, Dice& dice) {    // That of a client is known.
        return policy(module).Bit("IsNomineeClient") ? QVariant() : QVariant(dice.Roll(5, 60));
    };
    // One to four instalments after the date of the policy. If the mode has 3 months and the roll
    // is 2, that is six months later.
    input("LastUnPaidPremium")->pick = [=](EntityModule& module, Dice& dice) {
        return QVariant(
            module.Set("InsuranceTransaction").Current().Date("Date").addMonths(GetModeMonths(policy(module).Text("Mode")) * dice.Roll(1, 4)));
    };
    // The dialog's fields yield no input for riders, so it is added, ahead of Premium as in
    // Policies(). It comes last here because inserting makes earlier iterators invalid.
    document.inputs.insert(input("Premium"), Riders(lines::policyLine));
    return document;
}

// Somebody receives the money for a nominee who is a child.
inline Pick OfAMinor(const QVariantList& values)
{
    // Gives nothing when the age is not known or is 18 or more; at 17 it picks one of the values.
    return [values](EntityModule& module, Dice& dice) {
        const Row proposal = module.Set().Current();
        return proposal.Has("NomineeAge") && proposal.Int("NomineeAge") < 18 ? dice.Pick(values) : QVariant();
    };
}

inline Document Proposals()
{
    // The inputs of the appointee read NomineeAge and so stand behind the nominee. The column for
    // the years of payment is PremiumPayingTerm here, but PremiumPayiTerm in a policy.
    return {"Proposal",
            Module<Proposal>,
            {{"InsuranceTransaction.Date", AnyDay(300)},
             {"AgencyInternalNo", agency},
             {"RelationWithHolder", AnyOf({"S", "S", "C", "W", "O"})},
             {"ProposerInternalNo", client},
             {"ProposerEmploymentType", AnyOf({"EMG", "OTH", "SEL"}), 50},
             {"HolderInternalNo", client},
             {"Nominee", nominee, 60},
             {"NomineeRelationWithHolder", AnyOf({"Wife", "Son", "Brother"}), 30},
             {"Appointee", OfAMinor({"Kamala Devi"})},
             {"ApointeeAge", OfAMinor({50})},
             {"AppointeeRelationWithNominee", OfAMinor({"Aunt"})},
             Offered("PlanInternalNo"),
             {"Term", AnyOfferedOr("Term", {12, 15, 20})},
             {"PremiumPayingTerm", AnyOfferedOr("PremiumPayingTerm", {5, 10, 12})},
             Offered("Mode"),
             Offered("AnnuityOptionInternalNo"),
             Offered("AnnuityMode"),
             {"SumAssured", sum},
             Riders(proposal::planLine),
             {"Premium", PremiumOfFund(), 50},
             Offered("PendingApplications.No", 20)}};
}

// With what a confirmation asks for.
inline void CompleteProposal(Row proposal)
{
    // The values are all read before the first is written, and a column that has one already keeps
    // it. A premium that is neither typed nor suggested becomes 10,000; the annuity has no such
    // fallback.
    for (const auto& [column, value] : Values{{"DepositDate", proposal.Value("BackDating")},
                                              {"FatherName", "Anil"},
                                              {"ServiceLength", 5},
                                              {"Premium", proposal.Has("SuggestedPremium") ? proposal.Value("SuggestedPremium") : 10'000},
                                              {"Annuity", proposal.Value("SuggestedAnnuity")}})
        if (!proposal.Has(column)) proposal[column] = value;
}

inline Document Bills()
{
    // Static, because the maker below uses it after this function has returned.
    static Looker screens;
    return {"Commission bill",
            [] { return MakeModule(Db(), CommissionReceipt(screens)); },
            {{"AgencyInternalNo", agency},
             {"Month", AnyOf({"JAN", "MAR", "MAY", "AUG", "NOV", "DEC"})},
             {"Year", AnyOf({2027, 2028})},
             {"Fill", [](EntityModule&, Dice&) { return QVariant(true); }, 80,
              [](EntityModule& module) { return QVariant(module.Set("CommissionDetail").Count() > 0); },
              [](EntityModule& module, const QVariant& filled) {
                  // Whether the bill is filled is read from the number of its lines. So false has
                  // to remove every line, or it would still read back as true.
                  if (filled.toBool()) return FillPendingCommission(module.Set().Current());
                  for (const Row& line : module.Set("CommissionDetail").Rows()) line.In().Remove(line);
              }},
             {"TDS", AnyOf({100, 250}), 40}}};
}

inline std::vector<Input> LineInputs(const lines::LineTable& table)
{
    // Line tables name their columns differently, so the usual name is translated and put behind
    // the name of the set. The input then reaches the line and not the main record.
    const auto column = [&](const QString& usual) { return table.name + '.' + table.Column(usual); };
    return {{column("CommencementDate"), AnyDay(60), 20},
            Offered(column("PlanInternalNo")),
            Offered(column("Term")),
            Offered(column("PremiumPayiTerm")),
            Offered(column("Mode")),
            {column("SumAssured"), sum},
            {column("AccidentAmount"), AnyOf({0, 1'00'000, 2'00'000}), 20},
            Riders(table),
            {column("Premium"), PremiumOfFund(table.name)}};
}

// The line must pass its checks: a line that is not complete isn't stored.
inline std::function<void(EntityModule&)> Post(const lines::LineTable& table)
{
    // LineOf adds a line where there is none, so an untouched document is checked with an empty
    // line rather than passed over.
    return [&table](EntityModule& module) { module.Set(table.name).Post(LineOf(module, table)); };
}

inline Document Quotations()
{
    // The people belong to the quotation itself and come before the inputs of its line.
    Document document{
        "Quotation", Module<Quotation>, {{"HolderInternalNo", person}, {"JointHolderInternalNo", person, 20}, {"ProposerInternalNo", person, 10}}};
    for (const Input& input : LineInputs(quotationLines)) document.inputs.push_back(input);
    document.finish = Post(quotationLines);
    return document;
}

inline Document OfAFamily(const QString& name, const std::function<std::unique_ptr<EntityModule>()>& module, const lines::LineTable& lines)
{
    // The family comes first, as the holder is offered from its members. PlannerOffers also relies
    // on its being the first input.
    Document document{
        name, module, {{"FamilyInternalNo", AnyFrom("select FamilyInternalNo from Family order by 1")}, Offered(lines.name + ".HolderInternalNo")}};
    for (const Input& input : LineInputs(lines)) document.inputs.push_back(input);
    document.finish = Post(lines);
    return document;
}

inline Document Planners()
{
    const Pick amount = AnyOf({1'00'000, 4'00'000}), lastAge = AnyOf({80, 85});
    // A goal for retirement can be chosen only once the planner has a need to point to.
    const Pick isChosen = [](EntityModule& module, Dice&) { return module.Set("PlannerNeed").Count() ? QVariant(true) : QVariant(); };
    Document document{"Planner",
                      Module<planning::Planner>,
                      {{"InsuranceTransaction.Date", AnyDay(700), 50},
                       {"FamilyInternalNo", AnyFrom("select FamilyInternalNo from Family order by 1")},
                       {"ReturnRate", AnyOf({6, 8})},
                       {"PlannerIncome.IncomeName", AnyOf({"Salary", "Rent"})},
                       Offered("PlannerIncome.MemberInternalNo"),
                       {"PlannerIncome.Amount", amount},
                       {"PlannerIncome.Type", AnyOf({"A", "L"})},
                       {"PlannerNeed.GoalName", AnyOf({"Retirement", "Marriage", "Education"})},
                       Offered("PlannerNeed.MemberInternalNo"),
                       {"PlannerNeed.PaymentType", AnyOf({"A", "L"})},
                       {"PlannerNeed.RequiredAtAge", AnyOf({58, 60, 65, 70})},
                       {"PlannerNeed.ExpectedCost", amount},
                       {"PlannerNeed.UptoAge", lastAge, 50},
                       {.name = "Retirement goal",    // The only one, or none.
                        .pick = isChosen,
                        .often = 60,
                        .read = [](EntityModule& module) { return QVariant(module.Set().Current().Has("RetirementNeedInternalNo")); },
                        .type =
                            [](EntityModule& module, const QVariant& chosen) {
                                // Stores the key of the need in edit. If it is not chosen, or
                                // there is no need, the reference is cleared, and the reader above
                                // then gives false.
                                const Row need = module.Set("PlannerNeed").Current();
                                module.Set().Current()["RetirementNeedInternalNo"] =
                                    chosen.toBool() && need ? need.Value("PlannerNeedInternalNo") : QVariant();
                            }},
                       Offered("PremiumPaymentUpto", 40),
                       {"PlannerAsset.AssetName", AnyOf({"House", "Gold"})},
                       {"PlannerAsset.AssetType", AnyOf({"CAS", "FID"})},
                       {"PlannerAsset.PresentValue", amount}}};
    // Posts only rows that exist. Unlike Post, it adds none, so a planner may end without income,
    // needs or assets.
    document.finish = [](EntityModule& module) {
        for (const char* set : {"PlannerIncome", "PlannerNeed", "PlannerAsset"})
            if (const Row row = module.Set(set).Current()) module.Set(set).Post(row);
    };
    return document;
}

inline Document Keymen()
{
    // The plans are two fixed numbers and not those offered. The sums are 50 lakh and one crore.
    // The check at the end is called without asking whether there is one, so the entity must have
    // it.
    return {"Keyman",
            Module<Keyman>,
            {{"HolderInternalNo", person},
             {"CompanyName", AnyOf({"Patil Tools"})},
             {"CommencementDate", AnyDay(60), 20},
             {"PlanInternalNo", AnyOf({822, 823})},
             {"Term", AnyOfferedOr("Term", {12, 15, 20})},
             {"PremiumPayiTerm", AnyOfferedOr("PremiumPayiTerm", {5, 10, 12})},
             Offered("Mode"),
             {"SumAssured", AnyOf({50'00'000, 1'00'00'000})}},
            [](EntityModule& module) { module.entity.check(module.Set().Current()); }};
}

inline std::vector<Document> Goals()
{
    std::vector<Document> documents;
    for (const auto& goal : goals::Goals()) {
        // The maker keeps a reference to the goal, so the list from goals::Goals() must outlive
        // these documents.
        Document document{"Goal " + QString::number(goal->row.no),
                          [&goal] { return MakeModule(Db(), goals::GoalDialog(*goal)); },
                          {{"InsuranceTransaction.Date", AnyDay(700), 20}},
                          [](EntityModule& module) { module.entity.check(module.Set().Current()); }};
        for (const Field& field : goal->Inputs()) {
            if (field.column.isEmpty() || field.Is(entity::ReadOnly)) continue;
            // Any key but that of the plan is taken for a person; PlanInternalNo falls through to
            // what the dialog offers.
            const bool isPerson = field.column.endsWith("InternalNo") && field.column != "PlanInternalNo";
            const bool isAmount = QStringList{"Amount", "Budget", "RegularAmount", "RequiredRiskCover"}.contains(field.column);
            const bool isTick = QStringList{"IncludeAccidentBenefit", "ProposeMinPlan", "IncludeTermRider"}.contains(field.column);
            // The tests go in order. Budget is an amount and gets a sum, but its own test comes
            // first, so it is filled in 20 of 100 cases. A field that only begins with Amount
            // takes what is offered, yet is always tried.
            document.inputs.push_back({field.column,
                                       isPerson   ? person
                                       : isAmount ? sum
                                       : isTick   ? AnyOf({true, false})
                                                  : AnyOffered(field.column),
                                       field.column == "Budget"                                    ? 20
                                       : isPerson || isAmount || field.column.startsWith("Amount") ? 100
                                                                                                   : 70});    // Ages and years may follow.
            if (field.column == "Amount" || field.column == "Budget")    // What the plans reach takes the place of what was asked for.
                document.inputs.back().read = [asked = "Asked" + field.column](EntityModule& module) { return module.Set().Current().Value(asked); };
        }
        documents.push_back(document);
    }
    return documents;
}

inline Document GroupPresentations() { return OfAFamily("Group presentation", Module<planning::GroupPresentation>, planning::groupLines); }

inline Document Optaras()
{
    // The mix of plans is a column of the main record, though it is entered after the line.
    Document document = OfAFamily("Optara", Module<goals::Optara>, goals::combinationLines);
    document.inputs.push_back({"PlanMixInternalNo", AnyFrom("select PlanMixInternalNo from PlanMix order by 1")});
    return document;
}

// Beside the policies that its people have, a planner holds offers.
inline Document PlannerOffers()
{
    Document document = OfAFamily("Planner offers", Module<planning::Planner>, planning::plannerLines);
    // Setting the family comes first, then all lines in the set are removed. With the set empty,
    // LineOf starts a new line, so what is typed next becomes an offer and does not change a
    // policy.
    document.inputs[0].type = [](EntityModule& module, const QVariant& family) {
        module.Set().Current()["FamilyInternalNo"] = family;
        for (const Row& policy : module.Set(planning::plannerLines.name).Rows()) policy.In().Remove(policy);
    };
    document.inputs.push_back({"ReturnRate", AnyOf({6, 8})});
    return document;
}

inline std::vector<Document> DocumentsOfPlans()
{
    // Bills() and WholePolicies() are not in this list; a caller that wants them asks for them
    // separately.
    std::vector<Document> documents = Goals();
    documents.insert(documents.end(),
                     {Policies(), Proposals(), Quotations(), Keymen(), GroupPresentations(), Optaras(), Planners(), PlannerOffers()});
    return documents;
}

}
