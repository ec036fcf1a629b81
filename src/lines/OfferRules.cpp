#include "lines/OfferRules.h"
#include "core/Amounts.h"
#include "core/Codes.h"
#include "core/InstalmentInMode.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

namespace lines {
namespace {

// The spouse of a former life assured may be a parent of the new one, and a parent his spouse. Their ages tell.
void FollowGeneration(std::vector<plans::THolderDetail>& members, int lifeAssured)
{
    constexpr int generation = 15;    // years at least
    const QDate born = GetBirthDateForAges(lifeAssured);
    std::vector<plans::THolderDetail*> peers;
    for (plans::THolderDetail& member : members) {
        if (member.Relationship != "S" && member.Relationship != "L") continue;
        const QDate its = GetBirthDateForAges(member.HolderInternalNo);
        if (!born.isValid() || !its.isValid()) return;
        const bool isOlder = its.addYears(generation) <= born;
        if (isOlder) member.Relationship = "L";
        if (!isOlder && member.Relationship == "L") peers.push_back(&member);
    }
    if (peers.size() == 1) peers.front()->Relationship = "S";    // Of two, one is an in-law.
}

// What the lives were given in the option dialog makes up the sum.
void FollowLives(const LineTable& table, Row row)
{
    const PlanLine line = table.Read(row);
    const Money sum = line.Plan() ? line.Plan()->GetSAOfMembers(line) : Money();
    if (sum > 0) entity::SetOver(row, "SumAssured", QVariant::fromValue(sum));
}

bool CoversSeveral(const PlanLine& line) { return line.Plan() && line.Plan()->traits.switches.FMultiMember; }

// With a wrong plan for several lives go these, and the sum that the user had typed comes back.
void DropMembers(const LineTable& table, Row row)
{
    if (table.lives.isEmpty() || !row.Woke("PlanInternalNo")) return;
    PlanLine line = table.Read(row);
    if (line.Members.empty() || CoversSeveral(line)) return;
    line.Members.clear();
    if (!table.quoted) entity::SetOver(row, "SumAssured", row.In().host->TypedValue(row, "SumAssured"));
    line.SumAssured = row.Amount("SumAssured");
    table.Write(row, line);
}

// A plan for several lives covers the life assured as its principal member, whose sum makes up the line's.
void FollowMembers(const LineTable& table, Row row)
{
    if (table.lives.isEmpty() || !table.Woke(row, {"PlanInternalNo", "HolderInternalNo", "SumAssured"})) return;
    PlanLine line = table.Read(row);
    if (!CoversSeveral(line)) return;
    auto& members = line.Members;
    if (!line.HolderInternalNo) {
        std::erase_if(members, [](const auto& m) { return m.Relationship == "P"; });
    } else {
        const auto isPrincipal = [](const auto& m) { return m.Relationship == "P"; };
        auto principal = std::ranges::find_if(members, isPrincipal);
        // Whoever was insured beside the former life assured changes places with him. Typed back, all is as it was.
        const auto other =
            std::ranges::find_if(members, [&](const auto& m) { return m.HolderInternalNo == line.HolderInternalNo && !isPrincipal(m); });
        if (principal != members.end() && other != members.end()) {
            other->HolderInternalNo = principal->HolderInternalNo;
            principal->HolderInternalNo = line.HolderInternalNo;
            if (other->Relationship == "C" || other->Relationship == "L") {
                other->Relationship = other->Relationship == "C" ? "L" : "C";
                FollowGeneration(members, line.HolderInternalNo);
            }
        }
        std::erase_if(members, [&](const auto& m) { return m.HolderInternalNo == line.HolderInternalNo && !isPrincipal(m); });
        principal = std::ranges::find_if(members, isPrincipal);
        if (principal == members.end()) principal = members.insert(members.begin(), {.Relationship = "P"});
        principal->HolderInternalNo = line.HolderInternalNo;
        const Money ofOthers = line.Plan()->GetSAOfMembers(line) - principal->SumAssured;
        if (line.SumAssured > ofOthers) principal->SumAssured = line.SumAssured - ofOthers;
    }
    table.Write(row, line);
}

// A rider goes with the plan that offers it and, on an offer, with the life that it covers. On a paper it covers the right life once that is named.
void FollowRiders(const LineTable& table, Row row)
{
    if (table.riders.isEmpty() || !table.Woke(row, {"PlanInternalNo", "HolderInternalNo"})) return;
    PlanLine line = table.Read(row);
    if (line.Riders.empty() || (table.quoted && !line.PlanInternalNo)) return;    // The next plan may have them too.
    const std::vector<int> offered = RidersOfPlan(line.PlanInternalNo);
    if (!table.quoted && line.Members.empty()) {
        for (const Row& rider : table.RidersOf(row))    // The same rows go on, with what was typed into them.
            if (rider.In().ColumnIndex("HolderInternalNo") >= 0) rider.In().Quietly([&] { rider["HolderInternalNo"] = line.HolderInternalNo; });
        for (plans::TRider& rider : line.Riders) rider.HolderInternalNo = line.HolderInternalNo;
    }
    std::erase_if(line.Riders, [&](const plans::TRider& rider) {
        const int life = rider.HolderInternalNo;
        const bool isInsured = life == line.HolderInternalNo || std::ranges::count(line.Members, life, &plans::THolderDetail::HolderInternalNo);
        return !isInsured || !std::ranges::count(offered, rider.RiderInternalNo);
    });
    table.Write(row, line);
}

// Clients choose a term by the age at which the policy matures, so each term of an offer names it.
Codes NamingMaturityAges(const std::vector<int>& terms, int entryAge)
{
    Codes choices;
    for (const int term : terms) choices.push_back({term ? Tr("%1 (age %2)").arg(term).arg(entryAge + term) : QString("0"), term});
    return choices;
}

// The tariff may have rates of the plan, but none for policies of that time.
QString WhyNoTerm(const PlanLine& line)
{
    const QString plan = line.Plan()->Row().PlanNo;
    const auto& rates = plans::Rows<plans::tariff::BasicPremium>(line.Plan()->traits.tariffPlan);
    const bool isOfAge = rates.empty() || std::ranges::any_of(rates, [&](const auto& rate) { return rate.Start_End.Has(line.DOC); });
    return isOfAge ? "Plan " + plan + " is not applicable for members of age " + QString::number(EntryAge(line))
                   : "The tariff has no rates of plan " + plan + " for policies that begin on " + FormatDate(line.DOC);
}

void OfferTerms(const LineTable& table, Row row)
{
    const PlanLine line = table.Read(row);
    const Allowed terms = line.Plan() ? AllowedTerms(line) : Allowed();
    RecordSet::Host& host = *row.In().host;
    const QVariant chosen = row.IsNew() || table.quoted ? host.TypedValue(row, "Term") : QVariant();
    // Nobody has chosen what another plan or life alone offered.
    const bool wasOnlyOne = row.IsNew() && row.IsSettled("Term");
    if (wasOnlyOne && (!terms || terms->size() != 1)) entity::SetOver(row, "Term", chosen);
    if (!terms) {
        entity::FillIn(row, "Term", {});    // It may have been the only one of another plan.
        return row.Suggest("Term", {});
    }
    const Codes choices = table.quoted && line.HolderBirthDate.isValid() ? NamingMaturityAges(*terms, EntryAge(line)) : Numbers(*terms);
    const plans::TDMPlan& plan = *line.Plan();
    const bool awaitsChild = plan.traits.switches.FNeedsDependantAge && table.Has("HandicapChildAge") && row.Value("HandicapChildAge").isNull();
    const bool refused = terms->empty() && !awaitsChild && table.Woke(row, {"PlanInternalNo", "HolderInternalNo", "HandicapChildAge"});
    const bool isOfOther = table.Woke(row, {"HolderInternalNo", "HandicapChildAge"}) && !IsOffered(choices, row.Value("Term"));
    if (refused || isOfOther) {
        row["Term"] = QVariant();
        entity::SetOver(row, table.Column("PremiumPayiTerm"), {});
    }
    if (refused && !table.quoted) ask->Say(WhyNoTerm(line));
    if (!chosen.isNull() && IsOffered(choices, chosen)) row["Term"] = chosen;
    awaitsChild ? row.Suggest("Term", choices) : row.Offer("Term", choices);
    if (!chosen.isNull() && row.Value("Term") != chosen) host.NoteTyped(row, "Term", chosen);
}

// Offers choices that follow from something else than before. What the user has typed comes back where it is offered. Else what stands stays, unless
// nobody has chosen it, or the usual choice takes its place.
void OfferAnew(Row row, const QString& column, const Codes& choices, const QVariant& typed, bool isChosen, const QVariant& usual)
{
    if (!typed.isNull() && IsOffered(choices, typed))
        row[column] = typed;
    else if (!isChosen || !IsOffered(choices, row.Value(column)))
        row[column] = IsOffered(choices, usual) ? usual : QVariant();
    row.Offer(column, choices);
    if (!typed.isNull() && row.Value(column) != typed) row.In().host->NoteTyped(row, column, typed);
}

void OfferPayingTerms(const LineTable& table, Row row)
{
    const PlanLine line = table.Read(row);
    const QString column = table.Column("PremiumPayiTerm");
    const Allowed allowed = line.Plan() && !row.Value("Term").isNull() ? AllowedPayingTerms(line) : Allowed();
    const Codes terms = Numbers(allowed.value_or(std::vector<int>()));
    const bool isOpen = row.IsNew() || table.quoted;    // A stored policy keeps what was entered.
    const bool isOther = table.Woke(row, {"PlanInternalNo", "Term"}) || (isOpen && table.Woke(row, {"HolderInternalNo"}));
    const bool isLeftOver = isOpen && row.Woke("PlanInternalNo");    // It goes also where no other term is known.
    if (terms.empty() ? !isLeftOver : !isOther) return row.Offer(column, terms);
    // Most are paid to the end. Nobody has chosen what the former plan or term alone offered.
    const bool isOfOther = row.Woke("Term") || row.IsSettled(column);
    const bool isChosen = !isOpen || !isOfOther || entity::IsTyped(row, column);
    OfferAnew(row, column, terms, isOpen ? row.In().host->TypedValue(row, column) : QVariant(), isChosen, isOpen ? row.Value("Term") : QVariant());
}

// Most policies are paid yearly.
void OfferModes(const LineTable& table, Row row)
{
    const Codes& names = &table == &policyLine ? codes::modes : codes::longModes;
    if (!row.Has("PlanInternalNo")) return row.Suggest("Mode", names);
    PlanLine line;
    line.PlanInternalNo = row.Int("PlanInternalNo");
    line.PremiumPayingTerm = row.Int(table.Column("PremiumPayiTerm"));
    const bool isOpen = row.IsNew() || table.quoted;
    const Codes modes = AllowedModes(line, names, table.quoted || row.Changed("PlanInternalNo") ? QVariant() : row.Before("Mode"));
    if (!table.Woke(row, {"PlanInternalNo", "PremiumPayiTerm"})) return row.Offer("Mode", modes);
    OfferAnew(row, "Mode", modes, row.In().host->TypedValue(row, "Mode"), true, isOpen ? QVariant("Y") : QVariant());
}

// Each plan has keys of its own for the same annuity options.
QVariant SameOption(const Codes& options, int ofOtherPlan)
{
    const auto same = std::ranges::find(options, GetAnnuityOptionName(ofOtherPlan), &Codes::value_type::first);
    return same == options.end() ? QVariant() : same->second;
}

// An offered line has its annuity chosen in the option dialog.
void OfferAnnuities(const LineTable& table, Row row)
{
    if (table.quoted || !table.Has("AnnuityMode")) return;
    const auto offer = [&](const char* column, Codes (*allowed)(const PlanLine&)) {
        const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
        const Codes choices = plan && IsPension(*plan) ? allowed(table.Read(row)) : Codes();
        // Nobody has chosen what another life alone was offered.
        const Codes* former = row.In().host->Offered(row, column);
        const bool wasOnlyOne = row.IsNew() && former && former->size() == 1 && choices.size() > 1 && !entity::IsTyped(row, column);
        if (wasOnlyOne)
            row[column] = QVariant();
        else if (row.Woke("PlanInternalNo") && !IsOffered(choices, row.Value(column)))
            row[column] = allowed == AllowedAnnuityOptions ? SameOption(choices, row.Int(column)) : QVariant();
        row.Offer(column, choices);
    };
    offer("AnnuityOptionInternalNo", AllowedAnnuityOptions);
    offer("AnnuityMode", AllowedAnnuityModes);
}

// Options are chosen in a window. One that was chosen for another plan goes with it.
void OfferOptions(const LineTable&, Row row)
{
    for (const char* column : {"SurvivalBenefitOption", "CancerCoverOption"}) row.Suggest(column, OptionsOfPlan(row.Int("PlanInternalNo")));
}

// What an annuity that begins at once costs stands in two boxes, as the sum assured and as the premium. It is the figure that was typed last. With
// another plan, each box has its own again.
void FollowPrice(const LineTable& table, Row row)
{
    const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
    if (table.quoted || !plan || !table.Woke(row, {"PlanInternalNo", "SumAssured", "Premium"})) return;
    if (plan->traits.vesting.form == plans::Vesting::Start) {
        const bool isPremium = row.Woke("Premium");
        const char *last = isPremium ? "Premium" : "SumAssured", *other = isPremium ? "SumAssured" : "Premium";
        if (row.Has(last) && row.Has(other)) entity::SetOver(row, other, row.Value(last));
    } else if (row.IsNew() && row.Woke("PlanInternalNo")) {
        for (const char* column : {"SumAssured", "Premium"})
            if (const QVariant typed = row.In().host->TypedValue(row, column); !typed.isNull()) entity::SetOver(row, column, typed);
    }
}

// Riders have the term and the most that the line's terms and sum allow, or less where the user has chosen less.
void FitRiders(const LineTable& table, Row row)
{
    const PlanLine line = table.Read(row);
    for (size_t i = 0; const Row& rider : table.RidersOf(row)) {
        const plans::TRider& now = line.Riders[i++];
        const plans::TRider most = MostOfRider(line, now.HolderInternalNo, now.RiderInternalNo);
        // The save tells what the plan has against a rider. Until then it keeps its figures, but no longer than the policy's.
        const auto fit = [&](const char* column, Money is, Money usual, Money highest) {
            if (highest <= 0) return;
            if (is <= 0) rider[column] = usual;    // It was not offered when it was ticked.
            if (usual > 0 || is > highest) entity::FillInUpTo(rider, column, usual > 0 ? usual : highest, highest);
        };
        // A waiver has terms of its own, and its sum is the premium.
        const bool isWaiver = IsWaiver(now.RiderInternalNo);
        fit("Term", now.RiderTerm, most.RiderTerm, isWaiver ? INT_MAX : line.Term);
        fit("PremiumPayingTerm", now.RiderPremiumPayingTerm, most.RiderPremiumPayingTerm, isWaiver ? INT_MAX : line.PremiumPayingTerm);
        // A sum that was typed from the policy's paper stays until the policy gets another plan, term or sum.
        const bool isRefitted = table.Woke(row, {"PlanInternalNo", "Term", "SumAssured"});
        const Money highest = isRefitted ? most.RiderSumAssured : std::max(most.RiderSumAssured, now.RiderSumAssured);
        if (!isWaiver) fit("SumAssured", now.RiderSumAssured, most.RiderSumAssured, highest);
    }
}
}

void SuggestRiders(const LineTable& table, Row row, bool anew)
{
    FitRiders(table, row);
    PlanLine line = table.Read(row);
    for (plans::TRider& rider : line.Riders) rider.RiderPremium = 0;
    PriceRiders(line);
    for (size_t i = 0; const Row& rider : table.RidersOf(row)) {
        const plans::TRider& priced = line.Riders[i++];
        const bool isWaiver = IsWaiver(priced.RiderInternalNo);
        if (isWaiver) rider["SumAssured"] = priced.RiderSumAssured;
        if ((anew || isWaiver) && priced.RiderPremium > 0) rider["Premium"] = priced.RiderPremium;
        // Where the tariff has none for these terms, that of the former ones goes. But in another mode a rider costs as much a year, unless it is
        // paid at once.
        Money premium = priced.RiderPremium;
        if (anew && premium <= 0 && !rider.IsNew() && !rider.Changed("Premium")) {
            const QString before = row.Before("Mode").toString();
            const bool isSplitAnew = row.Woke("Mode") && before != "P" && line.Mode != "P" && GetModeMonths(before) && GetModeMonths(line.Mode);
            if (isSplitAnew) premium = RoundAmount(InstalmentInMode(rider.Amount("Premium"), before, line.Mode));
            rider["Premium"] = QVariant();
        }
        entity::FillIn(rider, "Premium", QVariant::fromValue(premium));
    }
}

std::vector<entity::Rule> OfferRules(const LineTable& table)
{
    const auto rule = [&](const QStringList& when, void (*then)(const LineTable&, Row)) {
        QStringList names = table.When(when);
        if (!table.quoted && when.contains("HolderInternalNo")) names << table.name + ".Lives";    // whose records may be put right meanwhile
        return entity::Rule{names, [&table, then](Row row) { then(table, row); }};
    };
    std::vector<entity::Rule> rules{
        rule({"PlanInternalNo"}, DropMembers),
        rule({"PlanInternalNo", "SumAssured", "Premium"}, FollowPrice),
        rule({"PlanInternalNo", "HolderInternalNo", "SumAssured"}, FollowMembers),
        rule({"PlanInternalNo", "HolderInternalNo"}, FollowRiders),
        rule({"PlanInternalNo", "HolderInternalNo", "JointHolderInternalNo", "HandicapChildAge", "CommencementDate"}, OfferTerms),
        rule({"PlanInternalNo", "HolderInternalNo", "JointHolderInternalNo", "Term", "CommencementDate"}, OfferPayingTerms),
        rule({"PlanInternalNo", "PremiumPayiTerm"}, OfferModes),
        rule({"PlanInternalNo"}, OfferOptions),
        rule({"PlanInternalNo", "HolderInternalNo", "Term", "AnnuityOptionInternalNo", "CommencementDate"}, OfferAnnuities)};
    if (!table.quoted && !table.lives.isEmpty())
        rules.insert(rules.begin(), entity::Rule{{table.lives}, [&table](Row life) { FollowLives(table, life.In(table.name)); }});
    return rules;
}

}
