/*
 * Enters policies in many states and checks that the places which tell their worth agree. A place
 * is a function from a policy's key to texts by question, so a printed list, a dialog and a letter
 * can be compared alike; `everywhere` holds them. AskEverywhere sets the clock for each policy,
 * takes the first answer to a question as the measure and hands differences to a Complaints
 * object, which reports them when it is destroyed. ExpectOneAnswerOrNone repeats this while it
 * deletes rates step by step. What a place tells depends on the book and the clock, so the tests
 * set both before they ask.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "figures/PolicyStates.h"
#include "fixtures/SampleTest.h"
#include "home/HomeList.h"
#include "illustration/Steps.h"
#include "ledger/Deletes.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"
#include "platform/system/Resource.h"
#include "presentations/family/CashFlow.h"
#include "presentations/family/Returns.h"
#include "reports/premiums/Reports.h"
#include "transactions/loans/Loans.h"
#include <random>

namespace {

// What a place says of a policy, as it shows it: whole rupees, a date, or n/a. It leaves out what it doesn't tell. Under `note` stands what it
// says about missing rates and estimates, where it has room for that.
using Answers = std::map<QString, QString>;
// Stands in the same map as the figures, so a comparison that isn't meant for it has to skip it or
// take it out.
const QString note = "note";
// `ask` gets no date: the places answer for the day of the clock, which the caller must have set.
struct TellingPlace {
    QString name;
    std::function<Answers(int policy)> ask;
};

// Lets "n/a" through, since it is an answer of its own and not a zero. Other texts are read and
// rounded, so a place that prints paise can agree with one that prints whole rupees.
QString Whole(const QString& printed) { return printed == "n/a" ? printed : RoundAmount(places::Read(printed)).ToText(); }
// By way of the paise that papers print: half a rupee there may be a little more here.
QString Whole(const Figure& figure) { return figure ? Whole(FormatAmount("#,0.00", *figure)) : "n/a"; }
// An empty column means that the value isn't known, which must not pass for 0.
QString Whole(Row row, Name column) { return row.Value(column).isNull() ? "n/a" : Whole(Figure(row.Amount(column))); }

// Searches depth first. An empty note inside a nested block doesn't end the search; the blocks
// after it are still looked through.
QString NoteIn(const print::Blocks& body)
{
    for (const print::Block& block : body) {
        if (block.name == "FigureNotes") return block.text;
        if (const QString inside = NoteIn(block.blocks); !inside.isEmpty()) return inside;
    }
    return {};
}

// What a list prints of the policy, under some of its captions. Nothing: it isn't listed.
Answers Listed(const print::Blocks& body, const QString& numberCaption, int policy, const std::map<QString, QString>& captions)
{
    // The sheets print the number of the policy and not its key.
    const QString number = Db().Value("select PolicyNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}).toString();
    for (const print::Sheet* table : TablesIn(body))
        for (const auto& row : table->rows) {
            // By caption and not by position, so the order of the columns doesn't matter. A
            // caption that the sheet lacks gives an empty text.
            QHash<QString, QString> texts;
            for (size_t c = 0; c < table->columns.size(); ++c)
                texts[table->columns[c].caption] = print::ShownText(row[c].value, table->columns[c].format);
            if (texts[numberCaption] != number) continue;
            // The note is that of the whole report. It is entered even when empty, so a caller who
            // passes no captions can still tell a listed policy from one that isn't: the answers
            // are empty just for the latter.
            Answers answers{{note, NoteIn(body)}};
            // Dates are compared as printed; Whole would try to read them as amounts.
            for (const auto& [question, caption] : captions) answers[question] = question.endsWith("date") ? texts[caption] : Whole(texts[caption]);
            return answers;
        }
    return {};
}

// The annuity that begins when a pension vests, or what it pays on that day in place of one. Where the premiums have stopped, it began earlier.
bool BeginsAnnuity(const family::PolicyDetail& d)
{
    // An unknown annuity counts as one that begins, because an empty figure differs from 0. Its
    // amount is then told as "n/a" instead of the maturity amount.
    return d.policy.IsAnnuity() && !d.policy.plan->traits.payingYears && d.annuity != Figure(0) && !d.policy.HeldPension();
}

Answers AskFamily(int policy)
{
    const auto details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy}));
    // No answers at all: the comparison then has nothing to hold against this place.
    if (details.empty()) return {};
    const family::PolicyDetail& d = details[0];
    Answers answers{{"surrender value", Whole(d.surrenderValue)},
                    {"loan", Whole(d.loanAvailable)},
                    {"cover", Whole(d.riskCover)},
                    {"bonus", Whole(d.vestedBonus)},
                    {"maturity date", FormatDate(d.maturityDate)},
                    {note, family::NotesOn(details).Text()}};
    if (!d.policy.MaturityClaim()) answers["maturity amount"] = Whole(BeginsAnnuity(d) ? d.annuity : d.maturityAmount);    // Else it was paid.
    return answers;
}

Answers AskReturns(int policy)
{
    const auto policies = family::ReadPolicies({family::Selection::Policy, policy});
    // Empty answers, and not "0", because the paper isn't expected to tell of these policies. A
    // closed policy is still asked about where its status is "C".
    if (policies.empty() || policies[0].MaturityClaim() || (policies[0].IsClosed() && policies[0].status != "C")) return {};
    const auto details = family::BuildPolicyDetail(policies);
    const family::Returns returns = family::BuildReturns(policies, details);
    // The paper lists such a policy among the annuities and not with the returns, so the first
    // instalment stands for the amount. AskFamily makes the same choice, without which the two
    // would compare different things.
    if (!details.empty() && BeginsAnnuity(details[0]))
        return {{"maturity amount", returns.annuities.empty() ? "0" : Whole(returns.annuities[0].instalment)}};
    for (const family::Return& row : returns.rows)
        if (row.type == "Maturity") return {{"maturity amount", Whole(row.amount)}, {"maturity date", FormatDate(row.date)}};
    // The policy is open and yet no maturity is shown. That is told as "0", so it clashes with a
    // place that does name an amount.
    return {{"maturity amount", "0"}};
}

Answers AskStatusReport(int policy)
{
    // The captions must match the printed ones to the letter, as Listed looks them up by their
    // text.
    return Listed(Make(reports::PolicyStatus(), {{"policies", policy}, {"address", false}}).body, "Policy No", policy,
                  {{"surrender value", "Surr. Value"}, {"loan", "Tot.Loan Available"}, {"cover", "Risk Cover"}, {"bonus", "Vested Bonus"}});
}

// Takes its own day, since the letter can be dated back: one test asks for an earlier day after
// later payments have been entered.
Answers AskSurrenderLetter(int policy, QDate day)
{
    EntityModule letter(Db(), reports::SurrenderValueLetter());
    letter.FormRefresh();
    const Row form = letter.Set().Current();
    // Record and date are both set before the values are read, because the form works them out
    // from these two.
    form["record"] = policy;
    form["date"] = day;
    Answers answers{{"surrender value", Whole(form.Text("surrender"))}, {"bonus", Whole(form.Text("vested"))}};
    // Printing may be refused where the form still shows values. The answers then keep their
    // figures and have no note.
    RefusalOf([&] { answers[note] = NoteIn(letter.entity.report(form).body); });
    return answers;
}

Answers AskCalculator(int policy)
{
    calculator::Calculator pages(Db());
    pages.Refresh();
    pages.ShowPolicy(policy);
    const auto page = [&](const char* name) { return pages.Module(pages.IndexOf(name)).Set().Current(); };
    // The note joins those of both pages, so a warning on either is found by a search in the text.
    return {{"surrender value", Whole(page("tsSurrenderValue"), "SurrenderValue")},
            {"loan", Whole(page("tsSurrenderValue"), "LoanAvailable")},
            {"bonus", Whole(page("tsVestedBonus"), "VestedBonus")},
            {note, page("tsSurrenderValue").Text("Note") + page("tsVestedBonus").Text("Note")}};
}

Answers AskLoanDialog(int policy)
{
    Answers answers;
    // A refusal leaves `answers` empty, and the dialog isn't compared. The form is filled but not
    // saved, so asking enters no loan.
    RefusalOf([&] {
        EntityModule loan(Db(), Loan());
        loan.FormRefresh();
        const Row row = loan.Set().Current();
        row["PolicyPropInternalNo"] = policy;
        answers = {{"loan", Whole(row, "TotalLoan")}, {note, row.Text("Lacking")}};
    });
    return answers;
}

// A period of one day, so that the registers print what matures on that day. The callers first
// check that the policy has a valid maturity date.
Values AroundMaturity(int policy)
{
    const QDate day = TdmPolicy(policy).GetMaturityDate();
    return {{"from", day}, {"to", day}};
}

Answers AskRegister(int policy)
{
    if (!TdmPolicy(policy).GetMaturityDate().isValid()) return {};
    return Listed(Make(reports::MaturityRegister(), AroundMaturity(policy)).body, "PolicyNo", policy,
                  {{"maturity amount", "Amount Receivable"}, {"maturity date", "Maturity Date"}});
}

Answers AskMaturityLetter(int policy)
{
    if (!TdmPolicy(policy).GetMaturityDate().isValid()) return {};
    return Listed(Make(reports::MaturityIntimation(), AroundMaturity(policy)).body, "Policy No", policy, {{"maturity amount", "Maturity Amount"}});
}

// The list has what falls due in the current month.
Answers AskHomePage(int policy)
{
    // On other days the place says nothing, which differs from the "0" at the end: on the day
    // itself a policy that the list leaves out is told as one without an amount, and clashes with
    // places that promise one.
    if (TdmPolicy(policy).GetMaturityDate() != Today()) return {};
    const HomeList list = ClaimList();
    const auto set = list.MakeSet(Db());
    list.read(*set, {{"Claim", 30}});
    for (const Row& row : set->Rows())
        if (row.Int("PolicyPropInternalNo") == policy && row.Text("ClaimType") == "Maturity")
            return {
                {"maturity amount", Whole(row, "MaturityAmount")}, {"maturity date", FormatDate(row.Date("MaturityDate"))}, {note, list.note(*set)}};
    return {{"maturity amount", "0"}};
}

// The order matters: the first place that answers a question gives the measure for the others, so
// for most questions that is the family's paper. A place may leave questions out; it is then
// compared on the rest.
const std::vector<TellingPlace> everywhere{{"family", AskFamily},
                                           {"family's returns", AskReturns},
                                           {"status report", AskStatusReport},
                                           {"surrender letter", [](int policy) { return AskSurrenderLetter(policy, Today()); }},
                                           {"calculator", AskCalculator},
                                           {"loan dialog", AskLoanDialog},
                                           {"maturity register", AskRegister},
                                           {"maturity letter", AskMaturityLetter},
                                           {"home page", AskHomePage}};

// `today` is the day on which the places are asked. `state` heads the lines of a complaint, but
// some checks also compare it with fixed names, so a state can't be renamed here alone.
struct AskedPolicy {
    int key, plan;
    QString state;
    QDate today;
};
using Told = std::map<std::pair<int, QString>, QString>;    // by policy and question

// One failure for each fault, with the plans and states that show it.
class Complaints {
public:
    // `how` holds the two answers. Policies with the same fault and state are gathered in one
    // line, such as "  matured: 814 (10 and 12), 133 (7 and 9)".
    void Add(const QString& fault, const AskedPolicy& policy, const QString& how)
    {
        found[fault][policy.state] << QString::number(policy.plan) + " (" + how + ')';
    }
    // Reports when the object goes out of scope, so one that is shared by several rounds gives a
    // fault once, with the cases of all rounds.
    ~Complaints()
    {
        for (const auto& [fault, states] : found) {
            QStringList lines;
            for (const auto& [state, plans] : states) lines << "  " + state + ": " + plans.join(", ");
            ADD_FAILURE() << qPrintable(fault + '\n' + lines.join('\n'));
        }
    }

private:
    std::map<QString, std::map<QString, QStringList>> found;
};

// Without the tariff's prices a value may rest on the premium that was paid, which is rounded.
bool IsRight(const QString& answer, const QString& right)
{
    // The tolerance is a thousandth: for 50,000 an answer of 50,049 passes and 50,050 doesn't.
    // "n/a" reads as 0 and is therefore right only where "n/a" is expected; so is "0" for any
    // other amount.
    const double value = answer.toDouble(), wanted = right.toDouble();
    return answer == right || (value > 0 && std::abs(value - wanted) < wanted / 1'000);
}

// All places must give the answer of the first one, and say so where rates are missing for it: then it isn't the one that all rates give.
Told AskEverywhere(const std::vector<AskedPolicy>& policies, Complaints& complaints, const Told& withAllRates = {})
{
    // Grows over the policies and is returned, so that a later round with fewer rates can be held
    // against it.
    Told told;
    for (const AskedPolicy& policy : policies) {
        const ClockAt then(policy.today);
        // Which place gave the measure for each question, to name both sides in a complaint. It
        // starts anew for each policy.
        std::map<QString, QString> first;
        for (const TellingPlace& place : everywhere) {
            Answers answers = place.ask(policy.key);
            // Takes the note out of the answers, so that the loop below compares figures and dates
            // alone. A place that has no note at all gives an empty handle, and isn't expected to
            // warn.
            const auto said = answers.extract(note);
            // True where an answer differs from the one given with all rates by more than IsRight
            // allows. Without `withAllRates` it stays false, as that round is the measure itself.
            const bool lacksRates = !withAllRates.empty() && std::ranges::any_of(answers, [&](const auto& answer) {
                const auto right = withAllRates.find({policy.key, answer.first});
                return right != withAllRates.end() && !IsRight(answer.second, right->second);
            });
            const bool saysSo = !said.empty() && said.mapped().contains("lacks rates");
            // A warning is asked for only where rates change this place's own answers. Somebody
            // who reads the paper would otherwise take the lower amount for the full one.
            if (!said.empty() && !saysSo && lacksRates) complaints.Add(place.name + " doesn't say that rates are missing", policy, "");
            // An empty `withAllRates` stands for a full tariff, where a warning is itself a fault.
            // A caller who can't promise a full tariff passes a map with a dummy entry.
            if (saysSo && withAllRates.empty()) complaints.Add(place.name + " misses rates, although all are loaded", policy, said.mapped());
            for (const auto& [question, answer] : answers) {
                // Both insertions keep what is there already, so the first place meets its own
                // answer and passes. From the second place on, `right` and `before` belong
                // together.
                const QString& right = told.try_emplace({policy.key, question}, answer).first->second;
                const QString& before = first.try_emplace(question, place.name).first->second;
                if (answer != right) complaints.Add(place.name + " and " + before + " on the " + question, policy, answer + " and " + right);
            }
        }
    }
    return told;
}

// What is paid on the way stands in the register as in the family's paper. Only the sum that some plans pay when their cover ends, long after the
// maturity, has no row there.
void ExpectBenefitsAsInTheRegister(const std::vector<AskedPolicy>& policies, Complaints& complaints)
{
    std::map<QString, std::map<QString, QString>> listed;    // by policy and date
    // Made once for a period wide enough to serve all the policies, and then looked up by number
    // and date.
    const print::Report always =
        Make(reports::SurvivalBenefitRegister(), {{"order", "D"}, {"from", Today().addYears(-60)}, {"to", Today().addYears(110)}});
    for (const print::Sheet* table : TablesIn(always.body))
        for (const auto& row : table->rows) {
            QHash<QString, QString> texts;
            for (size_t c = 0; c < table->columns.size(); ++c)
                texts[table->columns[c].caption] = print::ShownText(row[c].value, table->columns[c].format);
            // Rows of no amount are passed over, as they would otherwise look like benefits that
            // the family's paper lacks.
            if (const QString amount = Whole(texts["S.B. Amount"]); amount != "0") listed[texts["Policy No"]][texts["S.B. Date"]] = amount;
        }
    for (const AskedPolicy& policy : policies) {
        const auto stored = family::ReadPolicies({family::Selection::Policy, policy.key});
        // The maturity plus the years for which the cover goes on: a maturity in 2030 with ten
        // more years gives 2040. With no such years it is the maturity date.
        const QDate coverEnd = stored.at(0).Matures().addYears(stored[0].plan->GetExtendedCoverYears(stored[0].args));
        std::map<QString, QString> told, registered = listed[stored[0].policyNo];
        for (const family::Return& row : family::BuildReturns(stored, family::BuildPolicyDetail(stored)).rows)
            if (row.type == "Survival Benefit") told[FormatDate(row.date)] = Whole(row.amount);
        // Excuses the sum at the end of the cover only where the register has no row for that day.
        // If it has one, the two are compared like the others.
        if (!registered.contains(FormatDate(coverEnd))) told.erase(FormatDate(coverEnd));
        // Reading a date that `registered` lacks adds an empty entry, which is then complained of.
        // The loop after this one passes it over, because `told` has that date, so no benefit is
        // reported twice.
        for (const auto& [date, amount] : told)
            if (registered[date] != amount)
                complaints.Add("register and family on a benefit", policy, date + ": " + registered[date] + " and " + amount);
        for (const auto& [date, amount] : registered)
            if (!told.contains(date)) complaints.Add("a benefit in the register alone", policy, date + ": " + amount);
    }
}

// The list of covers by financial years begins with that of its first day. It takes all premiums as paid, so policies that still pay may differ.
void ExpectCoverOfTheYearAsToday(Database& db, const std::vector<AskedPolicy>& policies, Complaints& complaints)
{
    // A year ahead falls into the next financial year, whose first day becomes today. The yearly
    // list and today's cover then speak of the same day.
    const ClockAt firstDay(GetFinancialYear(Today().addYears(1)).StartDate);
    // The stored statuses are brought up to the new date before the policies are read.
    ledger::SetStatus(db);
    for (const AskedPolicy& policy : policies) {
        const auto details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy.key}));
        if (details.empty() || details[0].policy.status == "I") continue;
        for (const family::YearCover& year : family::BuildRiskCover(details)) {
            const QString listed = Whole(year.normal) + ", " + Whole(year.accident),
                          now = Whole(details[0].riskCover) + ", " + Whole(details[0].accidentCover);
            // The list goes on for later years, in which the cover may well change; only its entry
            // for today can be compared with today's cover.
            if (year.date == Today() && listed != now) complaints.Add("the year's cover and today's", policy, listed + " and " + now);
        }
    }
}

// Leaves only those rates that a new book has.
void ForgetMostRates(Database& db)
{
    // For each table the columns that together name a rate. An empty list means that a new book
    // has none of that table at all, and no resource is read for it.
    const std::vector<std::pair<QString, QStringList>> rates{{"BasicPremium", {"PlanInternalNo", "Age", "Term", "PremiumPayingTerm"}},
                                                             {"BasicPremium905", {"CancerCoverOption", "Age", "Term"}},
                                                             {"RiderPremium", {"RiderInternalNo", "Age", "Term"}},
                                                             {"Bonus", {"BonusType"}},
                                                             {"SurrenderGsv", {"PlanInternalNo", "Term"}},
                                                             {"SurrenderGsvBonus", {"PlanInternalNo", "Term"}},
                                                             {"Surrender", {}},
                                                             {"Mortality", {}},
                                                             {"BasicPremiumAnnuity", {}},
                                                             {"AnnuityCashOption", {}},
                                                             {"ChildRiderPremium", {}}};
    for (const auto& [table, key] : rates) {
        std::set<QStringList> carried;
        // The first line of the resource holds the column names. For a table without key columns a
        // single empty line stands in, so the loop below has no lines, `carried` stays empty and
        // the whole table is deleted.
        const QStringList lines = key.isEmpty() ? QStringList("") : ResourceLines("tariff/" + table + ".tsv"), columns = lines[0].split('\t');
        for (const QString& line : lines.mid(1)) {
            QStringList cells;
            // Takes the cells in the order of `key` and not of the resource, because they are
            // compared with rows that are selected in that order.
            for (const QString& column : key) cells << line.split('\t').value(columns.indexOf(column));
            carried.insert(cells);
        }
        if (carried.empty()) {
            db.Run("delete from " + table);
            continue;
        }
        QStringList conditions;
        for (const QString& column : key) conditions << column + " = :" + column;
        // The rows to be deleted are collected first, so that the table isn't changed while the
        // query still reads from it.
        std::vector<Values> missing;
        for (QSqlQuery rows = db.Run("select distinct " + key.join(", ") + " from " + table); rows.next();) {
            QStringList cells;
            Values values;
            for (int c = 0; c < key.size(); ++c) {
                // Compared as text, since the resource has nothing but text.
                cells << rows.value(c).toString();
                values.push_back({key[c], rows.value(c)});
            }
            if (!carried.contains(cells)) missing.push_back(values);
        }
        // Deletes all rows with that key. For RiderPremium, the rates of a rider at age 30 for 20
        // years stay only if the resource has a line with these three.
        for (const Values& row : missing) db.Run("delete from " + table + " where " + conditions.join(" and "), row);
    }
    plans::ForgetTariff();
}

// With all rates, then without those of final bonus and loyalty additions, which amounts leave out, and at last with those of a new book.
void ExpectOneAnswerOrNone(Database& db, const std::vector<AskedPolicy>& policies)
{
    // One object for the three rounds, so that a fault which shows in more than one of them is
    // reported together.
    Complaints complaints;
    const auto expectAnswers = [&](const Told& told, const QString& when) {
        // An empty question sorts before the others, so the search starts at the first answer of
        // the policy; the loop ends where the key changes.
        for (const AskedPolicy& policy : policies)
            for (auto at = told.lower_bound({policy.key, ""}); at != told.end() && at->first.first == policy.key; ++at)
                if (at->second == "n/a") complaints.Add("no " + at->first.second + when, policy, at->second);
    };
    // This round needs the full tariff. Its answers are the measure for both rounds below, so it
    // has to run before anything is deleted.
    const Told told = AskEverywhere(policies, complaints);
    expectAnswers(told, ", although all rates are loaded");
    for (const AskedPolicy& policy : policies) {
        // A question that no place answered counts as "0", so the checks below pass for it.
        const auto answer = [&](const char* question) { return told.contains({policy.key, question}) ? told.at({policy.key, question}) : "0"; };
        // Plans that lend on the sum assured may lend before the policy has a surrender value; for
        // others a loan without one would have no cover.
        const bool isLentOnSum = plans::FindPlan(policy.plan)->traits.loan.of == plans::Loan::SumAssured;
        if (answer("surrender value") == "0" && answer("loan") != "0" && !isLentOnSum)
            complaints.Add("a loan on a policy without a value", policy, answer("loan"));
        // Takes the names of the states from one fixture and the letters of the stored status from
        // the other, as both come through here.
        if (!QStringList{"surrendered", "claimed", "S", "C"}.contains(policy.state)) continue;
        for (const char* question : {"surrender value", "loan", "cover", "bonus"})
            if (answer(question) != "0") complaints.Add(QString(question) + " of a policy that has ended", policy, answer(question));
    }
    for (const char* table : {"FinalAdditionalBonus", "Loyalty"}) db.Run(QString("delete from ") + table);
    plans::ForgetTariff();
    // The places must still agree, and where an answer is lower than in the first round they must
    // say that rates are missing.
    const Told withoutAdditions = AskEverywhere(policies, complaints, told);
    // Even so no value may be "n/a": without these two tables an amount is told without its
    // additions.
    expectAnswers(withoutAdditions, " for want of final bonus or loyalty");
    ForgetMostRates(db);
    const Told inANewBook = AskEverywhere(policies, complaints, told);
    for (const AskedPolicy& policy : policies)
        for (auto at = inANewBook.lower_bound({policy.key, ""}); at != inANewBook.end() && at->first.first == policy.key; ++at) {
            // The measure is the second round, because final bonus and loyalty are still deleted
            // here. Where that round had no answer, "nothing" can't match any amount.
            const QString right = withoutAdditions.contains(at->first) ? withoutAdditions.at(at->first) : "nothing";
            // A place may admit that it doesn't know, but a number must be the right one. A wrong
            // one can't be told from a right one by the reader.
            if (at->second != "n/a" && !IsRight(at->second, right))
                complaints.Add("a new book's " + at->first.second + " is neither right nor n/a", policy, at->second + " for " + right);
        }
}
}

// In its tests, Enter may give no policy for a sale that doesn't go with a state, and they pass
// over it. Several therefore count what they compared and demand a minimum; without that, a test
// that skipped everything would succeed.
class WhatAPolicyIsWorth : public PolicyStates {
protected:
    // Whether each place asks for the one instalment of interest that is due.
    static std::string AskedForInterest(int policy)
    {
        const HomeList list = LoanInterestList();
        const auto home = list.MakeSet(Db());
        list.read(*home, {{"Loan", 0}, {"ExcludeOthers", 0}});
        // The message has its query as text in the database, and is run here with the period and
        // day as its parameters.
        RecordSet messages(Db(), Db().Value("select SQLStatement from SQLStatement where SQLStatementID = 5").toString());
        messages.Open({{"FromDay", Today().addYears(-1)}, {"UptoDay", Today()}, {"ExecOn", Today()}});
        const auto count = [&](RecordSet& set) {
            return std::ranges::count(set.Rows(), policy, [](Row row) { return row.Int("PolicyPropInternalNo"); });
        };
        const print::Report reminder = Make(reports::LoanReminder(), {{"order", "P"}, {"from", Today().addYears(-1)}, {"to", Today()}});
        const QVariant number = Db().Value("select PolicyNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}});
        // Looks for the policy number in any cell of a row, so it doesn't depend on the layout of
        // the reminder.
        const auto names = [&](const auto& row) { return std::ranges::any_of(row, [&](const auto& cell) { return cell.value == number; }); };
        const bool isPrinted = std::ranges::any_of(TablesIn(reminder.body), [&](auto* table) { return std::ranges::any_of(table->rows, names); });
        // Home page and messages are counted, so an instalment that is asked for twice shows as 2.
        // For the reminder it is just 1 or 0, printed or not.
        return QString("home page %1, reminder %2, messages %3").arg(count(*home)).arg(isPrinted).arg(count(messages)).toStdString();
    }
};
INSTANTIATE_TEST_SUITE_P(On, WhatAPolicyIsWorth, testing::Values(Engine::BuiltIn));

TEST_P(WhatAPolicyIsWorth, IsOneAnswerAndWithoutItsRatesNone)
{
    std::vector<AskedPolicy> policies;
    for (const PolicyInState& policy : InEveryState()) {
        // On the day of its maturity a policy is told about in more places than later.
        const QDate today = policy.state.startsWith("matured") ? policy.today.addDays(-46) : policy.today;
        policies.push_back({policy.key, policy.sale->plan->traits.planNo, policy.state, today});
    }
    // Entered apart from the other states and for the unit-linked plans alone, since other plans
    // have no units that could be left out.
    const StateOfPolicy withoutUnits{"paying, its units not entered", "Y", 84, {}, [](int policy) {
                                         Db().Run("update PolicyProposal set Unit = 0 where PolicyPropInternalNo = :policy", {{"policy", policy}});
                                     }};
    for (const Sale& sale : sales)
        if (const auto policy = sale.plan->traits.unitLinked ? Enter(withoutUnits, sale) : std::nullopt)
            policies.push_back({policy->key, sale.plan->traits.planNo, policy->state, policy->today});
    ExpectOneAnswerOrNone(*db, policies);
}

// What holds on a day doesn't change by documents that take effect later: neither today nor when somebody looks back.
TEST_P(WhatAPolicyIsWorth, RestsOnTheTermsOfTheDay)
{
    Complaints complaints;
    const StateOfPolicy paid{"paid up to the next year", "Y", 96};
    // Maturities are left out because the coming conversion may rightly change them. Cover, bonus,
    // surrender value and loan must stay. A question that wasn't answered before makes `at` throw.
    const auto compare = [&](const TellingPlace& place, const AskedPolicy& policy, const std::map<QString, QString>& before) {
        for (const auto& [question, answer] : place.ask(policy.key))
            if (question != note && !question.startsWith("maturity") && answer != before.at(question))
                complaints.Add(place.name + " on the " + question, policy, answer + " and before " + before.at(question));
    };
    int asked = 0;
    for (const Sale& sale : sales) {
        const auto entered = Enter(paid, sale);
        if (!entered) continue;
        const AskedPolicy policy{entered->key, sale.plan->traits.planNo, "a conversion begins next year", day};
        // Asks for `day` whatever the clock says, so the same call can be repeated a year later
        // and must give the same.
        const auto onDay = [&] { return Worth::Of(policy.key, day); };
        const auto values = [&] {
            const Worth worth = onDay();
            return QStringList{Whole(worth.RiskCover()), Whole(worth.VestedBonus()), Whole(worth.SurrenderValue()), Whole(worth.Loan())}.join(", ");
        };
        QString told;
        {
            const ClockAt then(day);
            std::vector<std::map<QString, QString>> before;
            // Has to run before the conversion is entered. The answers stand in the order of
            // `everywhere`, by which the loop below finds them again.
            for (const TellingPlace& place : everywhere) before.push_back(place.ask(policy.key));
            told = values();
            // The conversion takes effect 96 months after the start, which is still ahead on
            // `day`: it is in the book but not yet in force.
            Reduce(policy.key, 96);
            for (size_t i = 0; i < everywhere.size(); ++i) compare(everywhere[i], policy, before[i]);
        }
        // A month after the conversion began. The premium paid here and the new terms belong to
        // the time after `day` and mustn't reach back.
        const ClockAt later(AfterMonths(97));
        Pay(policy.key, 1);
        if (const QString again = values(); again != told && !sale.plan->traits.unitLinked)
            complaints.Add("asked a year later", policy, again + " and before " + told);
        ++asked;
    }
    EXPECT_GT(asked, 20);
}

// A bank asks what a policy was worth in March, and its arrears were paid in June. A family pays them after the holder's death, which revives
// nothing.
TEST_P(WhatAPolicyIsWorth, HoldsNoPremiumThatWasPaidLater)
{
    using Told = std::map<QString, QString>;
    Complaints complaints;
    // `told` is a copy, because looking up a question that it lacks adds an empty entry. An answer
    // that turns up only the second time therefore counts as a difference.
    const auto compare = [&](const QString& place, const AskedPolicy& policy, Told told, const Told& again) {
        for (const auto& [question, answer] : again)
            if (question != note && answer != told[question])
                complaints.Add(place + " on the " + question, policy, answer + " and before " + told[question]);
    };
    const TellingPlace ofTheDead[] = {{"family", AskFamily}, {"family's returns", AskReturns}, {"status report", AskStatusReport}};
    int asked = 0;
    for (const StateOfPolicy& state : {StateOfPolicy{"unpaid for a year", "H", 72}, {"unpaid for three years", "Y", 48}, {"in its grace", "Y", 84}})
        for (const Sale& sale : sales) {
            // Two policies of the same sale and so of the same holder. The death is entered on
            // `claimed`, while the questions are about `late`, which has no claim of its own.
            const auto late = Enter(state, sale), claimed = Enter(state, sale);
            if (!late || !claimed) continue;
            const AskedPolicy policy{late->key, sale.plan->traits.planNo, state.name, day};
            Told letter, ofDead[std::size(ofTheDead)];
            {
                const ClockAt then(day);
                // Asked before the claim is put in, because it is compared at the end, when the
                // claim is gone again.
                letter = AskSurrenderLetter(late->key, day);
                // The fixed number 900000 is what the deletion further down goes by; it must be
                // gone before the next sale uses it again.
                PutClaim(*db, 900'000, claimed->key, "DT", day.addDays(-1), sale.wish.HolderInternalNo);
                for (size_t i = 0; i < std::size(ofTheDead); ++i) ofDead[i] = ofTheDead[i].ask(late->key);
            }
            const ClockAt later(day.addDays(90));
            // Counts the dues that are open by then, because the number depends on the mode: after
            // the same time, half-yearly premiums leave twice as many as yearly ones.
            Pay(late->key, db->Int("select count(*) from PremiumDue where PolicyPropInternalNo = :key and AdjustAmount = 0 and DueDate < :today",
                                   {{"key", late->key}, {"today", Today()}}));
            // The death still stands in the book here, so the arrears that were paid after it must
            // change nothing.
            for (size_t i = 0; i < std::size(ofTheDead); ++i)
                compare(ofTheDead[i].name + " after a death", policy, ofDead[i], ofTheDead[i].ask(late->key));
            // The key column is named after the table in one case and not in the other:
            // MaturityInternalNo, but TransactionInternalNo for InsuranceTransaction.
            for (const char* table : {"Maturity", "InsuranceTransaction"})
                db->Run(QString("delete from %1 where %2InternalNo = 900000").arg(table, table[0] == 'M' ? "Maturity" : "Transaction"));
            // With the claim deleted the holder counts as living again. The letter must then say
            // for the earlier day what it said before, although the arrears are paid by now.
            FollowClaims(*db);
            compare("surrender letter", policy, letter, AskSurrenderLetter(late->key, day));
            ++asked;
        }
    EXPECT_GT(asked, 60);
}

// When premiums stop, the insurer discontinues the policy soon and pays the fund out. It holds that until the first five years are over.
TEST_P(WhatAPolicyIsWorth, OfAStoppedFundIsToldOnTheDayOnWhichItIsPaid)
{
    sample::LoadTariffOfEveryPlan(*db);
    sample::LoadZeroDeaths(*db, {801, 804, 811});
    plans::ForgetTariff();
    // One sale serves for all the plans below; `enter` exchanges the plan after the policy is
    // saved.
    Sale sale = *std::ranges::find(sales, 835, [](const Sale& sale) { return sale.plan->traits.planNo; });
    // Counted from the first premium: five years, six years and 60 days of notice, and the full
    // term. `noMore` is left invalid and stands for a policy that pays nothing any more.
    const QDate afterFiveYears = AfterMonths(60), afterNotice = AfterMonths(72).addDays(60), atTheEnd = firstDay.addYears(sale.wish.Term), noMore;
    // `asked` is the day of the question and `pays` the maturity date expected then. `after` is
    // what happens to the policy once it is entered.
    struct Case {
        QString name;
        int paidMonths;
        QDate asked, pays;
        std::function<void(int policy)> after{};
    };
    // Changes the first unpaid premium through the form of the policy, as against the case
    // "revived", where premiums are paid. Both must lead back to the full term.
    const auto correct = [](int policy) {
        EntityModule module(Db(), Policy());
        module.FormShowRecord(policy);
        module.Set().Current()["LastUnPaidPremium"] = AfterMonths(60);
        module.FormSave();
    };
    // With 36 months paid the fund is held until month 60. With 72 paid the five years are over,
    // so it is paid after the notice: on the last day of that the policy still counts to its end,
    // two days later it doesn't.
    const std::vector<Case> cases{
        {"paid up to date", 60, AfterMonths(54), atTheEnd},
        {"stopped after a year", 12, AfterMonths(54), afterFiveYears},
        {"stopped after three years", 36, AfterMonths(54), afterFiveYears},
        {"the same, its units not entered", 36, AfterMonths(54), afterFiveYears,
         [](int policy) {
             Db().Run("update PolicyProposal set Unit = 0 where PolicyPropInternalNo = :policy", {{"policy", policy}});
         }},
        {"a month late after six years", 72, afterNotice, atTheEnd},
        {"stopped after six years", 72, afterNotice.addDays(2), afterNotice},
        {"revived", 36, AfterMonths(54), atTheEnd, [](int policy) { Pay(policy, 2); }},
        {"typed wrong and corrected", 36, AfterMonths(54), atTheEnd, correct},
        {"paid out", 36, AfterMonths(61), afterFiveYears, [](int policy) { Claim(policy, "MA", AfterMonths(60)); }},
        {"surrendered", 36, AfterMonths(54), noMore, [](int policy) { Claim(policy, "SU", AfterMonths(53)); }},
    };
    // Older plans wait two years, or one, and until the first three are over. With three years paid some go on, with two the others.
    const QDate afterThree = AfterMonths(36);
    // Two years from a premium unpaid at month 24 end a day before month 48, and from month 36 a
    // day before month 60. For one unpaid at month 12, the end of the first three years at month
    // 36 counts instead.
    const std::pair<std::vector<int>, Case> older[] = {
        {{191, 193, 194, 197, 805, 806, 901}, {"stopped after a year", 12, afterThree.addDays(-9), afterThree}},
        {{191, 193, 194, 197, 901}, {"stopped after two years", 24, afterThree, AfterMonths(48).addDays(-1)}},
        {{193, 194, 197, 805, 806}, {"stopped after three years", 36, AfterMonths(63), atTheEnd}},
        {{191, 901}, {"stopped after three years", 36, AfterMonths(61), AfterMonths(60).addDays(-1)}},
    };
    // Gives each policy a number of its own: F1, F2 and so on.
    int number = 0;
    std::vector<AskedPolicy> asked;
    std::map<int, QDate> pays;
    // The policy is entered on the day of the question, and `after` runs while it still has the
    // plan of the sale. Only then does it get the plan under test, with that plan's default fund,
    // and the status is worked out last, from the final data.
    const auto enter = [&](int plan, const Case& c) {
        const ClockAt then(c.asked);
        EntityModule policy(Db(), Policy());
        places::BeginPolicy(policy, sale, "F" + QString::number(++number))["LastUnPaidPremium"] = AfterMonths(c.paidMonths);
        policy.FormSave();
        const int key = policy.Key().toInt();
        if (c.after) c.after(key);
        db->Run("update PolicyProposal set PlanInternalNo = :plan, FundInternalNo = null where PolicyPropInternalNo = :key",
                {{"plan", plan}, {"key", key}});
        db->Run("update PolicyProposalUnit set FundInternalNo = :fund where PolicyPropInternalNo = :key",
                {{"fund", plans::FindPlan(plan)->GetDefaultFund()}, {"key", key}});
        ledger::SetStatus(*db, {key});
        asked.push_back({key, plan, c.name, Today()});
        pays[key] = c.pays == afterNotice && plan == 811 ? c.pays.addDays(1) : c.pays;    // A month of 31 days and 30 more.
    };
    for (const int plan : {802, 804, 811, 835})
        for (const Case& c : cases) enter(plan, c);
    enter(835, {"stopped when a single premium was to pay the rest", 72, afterNotice.addDays(2), afterNotice,
                [](int policy) { Convert(policy, 72, "P", 50'000); }});
    for (const auto& [plans, c] : older)
        for (const int plan : plans) enter(plan, c);

    Complaints complaints;
    const auto expectPayday = [&] {
        // The clock is set for each policy inside, so the messages below need it set again.
        const Told told = AskEverywhere(asked, complaints);
        for (const AskedPolicy& policy : asked) {
            const auto answer = [&](const char* question) { return told.contains({policy.key, question}) ? told.at({policy.key, question}) : ""; };
            const QDate matures = pays.at(policy.key);
            // For an invalid date the places must show what FormatDate makes of it, and no amount.
            // A valid one requires an amount above 0.
            if (answer("maturity date") != FormatDate(matures)) complaints.Add("maturity date", policy, answer("maturity date"));
            if ((answer("maturity amount").toDouble() > 0) != matures.isValid()) complaints.Add("maturity amount", policy, answer("maturity amount"));
            const ClockAt then(policy.today);
            RecordSet messages(*db, db->Value("select SQLStatement from SQLStatement where SQLStatementID = 4").toString());
            // The period is the expected day alone, so a message that has another date isn't
            // found. A fund that was paid out already mustn't be announced.
            messages.Open({{"FromDay", matures}, {"UptoDay", matures}, {"ExecOn", Today()}});
            if (bool(messages.Find({{"PolicyPropInternalNo", policy.key}})) != (matures.isValid() && policy.state != "paid out"))
                complaints.Add("messages", policy, FormatDate(matures));
        }
    };
    expectPayday();
    // Moves the clock on to the payday of those that are paid before the end of the term, but not
    // back where the question came later anyway. On that day they must tell the same as before it.
    for (AskedPolicy& policy : asked)
        if (pays[policy.key].isValid() && pays[policy.key] < atTheEnd && policy.state != "paid out")
            policy.today = std::max(policy.today, pays[policy.key]);
    expectPayday();

    // Leaves those that are paid out early. Half a year after that day they must have neither
    // value nor cover, whether or not somebody entered the payment.
    std::erase_if(asked, [&](const AskedPolicy& policy) { return !pays[policy.key].isValid() || pays[policy.key] == atTheEnd; });
    for (AskedPolicy& policy : asked) policy.today = pays[policy.key].addMonths(6);
    for (const auto& [question, answer] : AskEverywhere(asked, complaints))
        if ((question.second == "surrender value" || question.second == "cover") && answer != "0")
            complaints.Add(question.second + " after it was paid", *std::ranges::find(asked, question.first, &AskedPolicy::key), answer);
    for (const AskedPolicy& policy : asked) {
        const ClockAt then(policy.today);
        RecordSet reminders(*db, db->Value("select SQLStatement from SQLStatement where SQLStatementID = 1").toString());
        // Covers the whole time since the first premium, so any unpaid due that is still asked for
        // would be found.
        reminders.Open({{"FromDay", firstDay}, {"UptoDay", Today()}, {"ExecOn", Today()}});
        if (reminders.Find({{"PolicyPropInternalNo", policy.key}})) complaints.Add("reminded of premiums after it was paid", policy, "");
    }
}

// Until the insurer's rates are loaded, an agent may enter the addition that he expects of a plan.
TEST_P(WhatAPolicyIsWorth, CountsTheLoyaltyAdditionThatStandsOnThePolicy)
{
    db->Run("delete from Loyalty");
    plans::ForgetTariff();
    // 1200 months are a hundred years, more than a term has, so no premium is left unpaid.
    const StateOfPolicy plain{.name = "matured", .mode = "Y", .paidMonths = 1200, .hasMatured = true};
    StateOfPolicy typed = plain;
    typed.typed = [](Row p) {
        p["LoyaltyAddition"] = 200;    // ‰ of the sum assured
        p["LoyaltyBasedOn"] = "S";
    };
    Complaints complaints;
    int compared = 0;
    for (const Sale& sale : sales) {
        if (sale.plan->Row().LoyaltyAdditionType.isEmpty()) continue;
        // The two policies differ in the typed addition alone, so the difference in the answers
        // must be that addition.
        const auto without = Enter(plain, sale), with = Enter(typed, sale);
        if (!without || !with) continue;
        // The state is entered as 46 days after the maturity; these are taken off to reach the day
        // itself, on which more places tell the amount.
        const ClockAt maturity(with->today.addDays(-46));
        const AskedPolicy policy{with->key, sale.plan->traits.planNo, with->state, Today()};
        // 200 ‰ are a fifth: a sum assured of 500,000 adds 100,000 to the maturity amount.
        const double added = (sale.wish.SumAssured / 5).ToDouble();
        for (const TellingPlace& place : everywhere) {
            const auto less = place.ask(without->key), more = place.ask(with->key);
            // Places that don't tell a maturity amount are passed over and not counted.
            const auto told = more.find("maturity amount");
            if (told == more.end()) continue;
            if (told->second.toDouble() != less.at(told->first).toDouble() + added) complaints.Add(place.name, policy, told->second);
            ++compared;
        }
    }
    EXPECT_GT(compared, 10);
}

TEST_P(WhatAPolicyIsWorth, IsTheSameWhereItsPremiumsAreWaived)
{
    Complaints complaints;
    // The first has paid for the year from month 84 to 96. For the second that year is waived
    // after the proposer's loss, and it must be worth as much.
    const StateOfPolicy paid{"paid up to the next year", "Y", 96}, waived{"waived", "Y", 84, {}, LoseProposer};
    int compared = 0;
    for (const Sale& sale : sales) {
        if (sale.plan->traits.unitLinked) continue;    // No units are bought without a deposit.
        const auto one = Enter(paid, sale), other = Enter(waived, sale);
        if (!one || !other) continue;
        const ClockAt then(day);
        for (const TellingPlace& place : everywhere) {
            auto right = place.ask(one->key);
            // Here the notes are compared as well. A question that the paid policy didn't answer
            // reads as empty and so counts as a difference.
            for (const auto& [question, answer] : place.ask(other->key))
                if (answer != right[question])
                    complaints.Add(place.name + " on the " + question, {other->key, sale.plan->traits.planNo, waived.name, day},
                                   answer + " and not " + right[question]);
        }
        ++compared;
    }
    EXPECT_GT(compared, 15);
}

TEST_P(WhatAPolicyIsWorth, IsToldAfterItsTermToo)
{
    // Kept in a variable of its own, since `matured` refers to an element of it.
    const std::vector<StateOfPolicy> states = States();
    const StateOfPolicy& matured = *std::ranges::find(states, QString("matured"), &StateOfPolicy::name);
    int goOn = 0;
    for (const Sale& sale : sales) {
        if (!sale.plan->traits.surrenderToAge || lines::IsPension(*sale.plan)) continue;
        const auto policy = Enter(matured, sale);
        if (!policy) continue;
        const ClockAt then(policy->today);
        const Worth worth = Worth::Of(policy->key, Today());
        // An unknown value counts as none. What is left goes on after its term, and for that the
        // paid-up value must be the cover.
        if (worth.SurrenderValue().value_or(0) <= 0) continue;
        ++goOn;
        EXPECT_EQ(worth.PaidUpValue(), worth.RiskCover()) << sale.plan->traits.planNo;
        // An empty refusal means that the letter can still be printed after the term.
        EXPECT_EQ(RefusalOf([&] { Make(reports::SurrenderValueLetter(), {{"record", policy->key}}); }), "") << sale.plan->traits.planNo;
    }
    EXPECT_GT(goOn, 0);
}

// Who is offered another plan sees beside it what he has already, as it stands in his family's paper.
TEST_P(WhatAPolicyIsWorth, StandsSoInAPresentationToo)
{
    std::vector<StateOfPolicy> states = States();
    // A negative number counts back from the end of the term: all is paid but for the last six
    // months.
    states.push_back({.name = "matured with its last half year unpaid", .mode = "H", .paidMonths = -6, .hasMatured = true});
    states.push_back({.name = "matured and paid out",
                      .mode = "Y",
                      .paidMonths = 1200,
                      .after = [](int policy) { Claim(policy, "MA", TdmPolicy(policy).GetMaturityDate()); },
                      .hasMatured = true});
    states.push_back({"reduced to a third since its anniversary", "E", 85, {}, [](int policy) { Reduce(policy, 85); }});
    // The premium is paid first, then the conversion for month 96 is entered, and at last the
    // newest deposit, found by its highest number, is taken back. The conversion thus outlives the
    // payment it was entered after.
    states.push_back({"to be reduced to a third, its last cheque returned", "Y", 84, {}, [](int policy) {
                          Pay(policy, 1);
                          Reduce(policy, 96);
                          ledger::spdpremiumdeposit(Db(), Db().Int("select max(PremiumDepositInternalNo) from PremiumDeposit"));
                      }});
    Complaints complaints;
    int compared = 0;
    for (const StateOfPolicy& state : states)
        for (const Sale& sale : sales) {
            const auto entered = Enter(state, sale);
            if (!entered) continue;
            // Matured policies are asked about twice. With 0 the clock goes back 46 days to the
            // maturity, with 46 it stays where the state has put it; for the others just the
            // latter applies.
            for (const int sinceMaturity : state.hasMatured ? std::vector{0, 46} : std::vector{46}) {
                const ClockAt then(entered->today.addDays(sinceMaturity - 46));
                const AskedPolicy policy{entered->key, sale.plan->traits.planNo, state.name, Today()};
                std::vector<illustration::Line> lines = illustration::StoredPolicies(sale.wish.HolderInternalNo, false);
                // The holder may have more policies; the figures below must come from the one
                // under test.
                std::erase_if(lines, [&](const auto& line) { return line.Key != policy.key; });
                if (lines.empty()) continue;
                const auto stored = family::ReadPolicies({family::Selection::Policy, policy.key});
                const auto details = family::BuildPolicyDetail(stored);
                // The year of the supposed death and disability, counted from the start: after
                // seven whole years it is the ninth.
                const int soon = WholeYears(lines[0].DOC, Today()) + 2;
                const illustration::Illustration figures =
                    illustration::Illustrate(lines, {.EarlyDeathYears = {soon}, .DisabilityPeriod = soon, .EarlyDeath = true, .Disability = true});
                const illustration::LineRow& line = figures.Lines.at(0);
                std::map<QDate, Money> paid, shown;
                // The presentation has one row for a year, so a payment is put on the anniversary
                // at or before it. With a start on 10 May 2020, one of 3 August 2025 counts for 10
                // May 2025. Several in one year are added up.
                for (const family::Return& row : family::BuildReturns(stored, details).rows)
                    paid[line.DOC.addYears(WholeYears(line.DOC, row.date))] += row.amount.value_or(0);
                for (const illustration::LineYear& year : line.Years)
                    if (year.LicReturn > 0) shown[year.Date] = year.LicReturn;
                // Allows two rupees, as both sides round their parts.
                for (const auto& [date, amount] : paid)
                    if (!stored[0].MaturityClaim() && std::abs((shown[date] - amount).ToDouble()) > 2)
                        complaints.Add("returns", policy, FormatDate(date) + ": " + shown[date].ToText() + " and " + amount.ToText());
                // The years start at index 0, so the number of whole years passed is the index of
                // the current one. `at` throws if the presentation ends before today.
                const Money cover = line.Years.at(size_t(WholeYears(line.DOC, Today()))).NormalRiskCover, right = *details.at(0).riskCover;
                // Where the family's paper tells no maturity amount, the text is empty and reads
                // as 0.
                const Money matures = AskFamily(policy.key)["maturity amount"].toDouble();
                if (!stored[0].MaturityClaim() && std::abs((line.FullMaturityAmount - matures).ToDouble()) > 2)
                    complaints.Add("maturity amount", policy, line.FullMaturityAmount.ToText() + " and " + matures.ToText());
                // A few covers rest on the time that is left, and the year is shown with its premiums.
                if (std::abs((cover - right).ToDouble()) > right.ToDouble() / 20)
                    complaints.Add("cover", policy, cover.ToText() + " and " + right.ToText());
                // Two rupees more are allowed for rounding. One year is enough to complain of, so
                // the loop stops at the first.
                for (size_t i = 0; i < std::min(figures.Disability.size(), figures.Years.size()); ++i)
                    if (const Money usual = figures.Years[i].AnnualPremium, asked = figures.Disability[i].AnnualPremium; asked > usual + 2) {
                        complaints.Add("a disability costs more", policy, asked.ToText() + " for " + usual.ToText());
                        break;
                    }
                // What the heirs should get in all: the cover in the year of the death, none if
                // the policy ends before it, and the returns of the years up to then. For the
                // ninth year the cover is at index 8. The scenario may differ from this by a
                // fiftieth; one without any return isn't compared.
                Money left, due = size_t(soon) <= line.Years.size() ? line.Years[size_t(soon - 1)].NormalRiskCover : Money();
                for (const illustration::ScenarioRow& row : figures.EarlyDeath) left += row.Cases[0].Return;
                for (size_t i = 0; i < std::min(size_t(soon), line.Years.size()); ++i) due += line.Years[i].LicReturn;
                if (left != 0 && std::abs((left - due).ToDouble()) > due.ToDouble() / 50)
                    complaints.Add("an early death", policy, left.ToText() + " for " + due.ToText());
                ++compared;
            }
            // Passes the policy on to another holder, so that the next one is presented without
            // it.
            db->Run("update PolicyProposal set HolderInternalNo = :other where PolicyPropInternalNo = :policy",
                    {{"other", wife}, {"policy", entered->key}});
        }
    EXPECT_GT(compared, 200);
}

// Plan 173 is a fund without a term.
TEST_P(WhatAPolicyIsWorth, StandsSoForAConvertedFundWithoutATerm)
{
    const Sale& fund = *std::ranges::find_if(sales, [](const Sale& sale) { return sale.plan->traits.unitLinked; });
    const auto policy = Enter({"reduced to a third, and paid since",
                               "Y",
                               84,
                               {},
                               [](int policy) {
                                   Reduce(policy, 84);
                                   Pay(policy, 1);
                               }},
                              fund);
    ASSERT_TRUE(policy);
    // Both the policy and its periods name a plan and a term, so both are changed.
    for (const QString table : {"PolicyProposal", "PolicyPeriod"})
        db->Run("update " + table + " set PlanInternalNo = 173, Term = 0 where PolicyPropInternalNo = :key", {{"key", policy->key}});
    const ClockAt then(policy->today);
    const illustration::Illustration figures = illustration::Illustrate(illustration::StoredPolicies(fund.wish.HolderInternalNo, false), {});
    // Without a term the number of years shown can't come from it, yet the row for the current
    // year must be there; `at` throws if it isn't.
    const Money cover = figures.Lines.at(0).Years.at(size_t(WholeYears(firstDay, Today()))).NormalRiskCover;
    EXPECT_GT(cover, 0);
    EXPECT_EQ(cover, RoundAmount(*Worth::Of(policy->key, Today()).RiskCover()));
}

// Plan 149 is sold no more, but covers its holders up to the age of 100. What it lends after the term is asked for by all who ask for interest.
TEST_P(WhatAPolicyIsWorth, IsLentAfterItsTermToo)
{
    // The plan is replaced further down, so the sale must fit it: yearly premiums that are paid
    // through the whole term.
    const Sale& endowment = *std::ranges::find_if(sales, [](const Sale& sale) {
        return !sale.plan->traits.unitLinked && sale.wish.Mode == "Y" && sale.wish.Term == sale.wish.PremiumPayingTerm;
    });
    for (StateOfPolicy state : States()) {
        if (!state.hasMatured) continue;
        SCOPED_TRACE(qPrintable(state.name));
        state.mode = "Y";
        const auto policy = Enter(state, endowment);
        ASSERT_TRUE(policy);
        const ClockAt then(policy->today);
        db->Run("update PolicyProposal set PlanInternalNo = 149 where PolicyPropInternalNo = :key", {{"key", policy->key}});
        // The plan was changed past the form, so the status is worked out again before the loan is
        // asked for.
        ledger::SetStatus(*db, {policy->key});
        const Figure lent = Worth::Of(policy->key, Today()).Loan();
        ASSERT_GT(lent.value_or(0), 0);
        // Takes the whole amount that may be lent.
        Enter(::Loan(), {{"PolicyPropInternalNo", policy->key}, {"Amount", QVariant::fromValue(*lent)}});
        // Six months on, one instalment of interest is due, so each place should ask for just one.
        const ClockAt oneDueLater(Today().addMonths(6));
        EXPECT_EQ(AskedForInterest(policy->key), "home page 1, reminder 1, messages 1");
        Claim(policy->key, "DT", Today());
        EXPECT_EQ(AskedForInterest(policy->key), "home page 0, reminder 0, messages 0");
        db->Run("delete from Maturity where MaturityType = 'DT'");    // The other policy is his, too.
        FollowClaims(*db);
    }
}

TEST_P(WhatAPolicyIsWorth, OwesNoInterestOnceItsFundWasPaidOut)
{
    const Sale& linked = *std::ranges::find(sales, 835, [](const Sale& sale) { return sale.plan->traits.planNo; });
    const int policy = Enter({"stopped after six years", "Y", 72}, linked)->key;
    db->Run("update PolicyProposal set PlanInternalNo = 802 where PolicyPropInternalNo = :key", {{"key", policy}});
    {
        // The loan is entered in month 66, while the premiums are still paid; the clock goes back
        // to later days only after this block.
        const ClockAt before(AfterMonths(66));
        Enter(::Loan(), {{"PolicyPropInternalNo", policy}, {"Amount", 1'000}});
    }
    // The premium of month 72 is unpaid and its notice of 60 days ends about month 74. In month 73
    // the policy still owes interest, in month 75 the fund has been paid out and the loan is
    // settled with it.
    for (const auto& [months, asked] : {std::pair(73, "home page 1, reminder 1, messages 1"), {75, "home page 0, reminder 0, messages 0"}}) {
        const ClockAt then(AfterMonths(months));
        ledger::SetStatus(*db);
        EXPECT_EQ(AskedForInterest(policy), asked) << months;
    }
}

// Another of his policies tells that he has died. What fell due before is still theirs.
TEST_P(WhatAPolicyIsWorth, IsLeftToTheHeirsToClaim)
{
    const Sale& endowment = *std::ranges::find(sales, 814, [](const Sale& sale) { return sale.plan->traits.planNo; });
    // Two policies of one holder. The death is claimed on one, and the other is the one asked
    // about.
    const int open = Enter(States()[0], endowment)->key, claimed = Enter(States()[0], endowment)->key;
    const QDate matures = TdmPolicy(open).GetMaturityDate();
    // Gives the number of places, from 0 to 3, that still ask for premiums: the home page, the
    // printed report and the family's paper.
    const auto askingForPremiums = [&] {
        const ClockAt then(AfterMonths(97));
        const HomeList list = PremiumDueList();
        HomeChosen chosen;
        // The list is read with the choices it starts with, as somebody sees it who has changed
        // nothing.
        for (const HomeChoice& choice : list.choices) chosen[choice.kept] = choice.start;
        const auto home = list.MakeSet(Db());
        list.read(*home, chosen);
        const Values year{{"order", "P"}, {"from", AfterMonths(90)}, {"to", Today()}};
        const auto family = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, open}));
        // No captions are asked for, so Listed tells just whether the policy is in the report.
        return int(bool(home->Find({{"PolicyPropInternalNo", open}}))) +
               !Listed(Make(reports::PremiumDue(), year).body, "Policy No", open, {}).empty() + !family::BuildPremiumDue(family).dues.empty();
    };
    const auto promisingMaturity = [&] {
        const ClockAt then(matures);
        // A place that gives no maturity amount yields an empty text, which reads as 0 and isn't
        // counted.
        return std::ranges::count_if(std::vector{AskFamily, AskReturns, AskRegister, AskMaturityLetter, AskHomePage},
                                     [&](auto ask) { return ask(open)["maturity amount"].toDouble() > 0; });
    };
    // Shows first that all places do ask and promise while he lives. Without this the zeros after
    // the death would prove nothing.
    EXPECT_EQ(askingForPremiums(), 3);
    EXPECT_EQ(promisingMaturity(), 5);
    {
        const ClockAt then(day);
        Claim(claimed, "DT", day);
    }
    EXPECT_EQ(askingForPremiums(), 0);
    EXPECT_EQ(promisingMaturity(), 0);
    EXPECT_EQ(family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, open})).size(), 1u) << "they must know of it";
    Put(*db, "Member", {{"MemberInternalNo", 99}, {"Name", "Wife"}});
    // With a partner the policy becomes one of plan 89, which is held by two; with none it goes
    // back to plan 814. FollowClaims then applies the death to the changed policy.
    const auto isJoint = [&](const QVariant& with) {
        db->Run("update PolicyProposal set PlanInternalNo = :plan, JointHolderInternalNo = :with where PolicyPropInternalNo = :open",
                {{"plan", with.isNull() ? 814 : 89}, {"with", with}, {"open", open}});
        FollowClaims(*db);
    };
    isJoint(99);
    EXPECT_EQ(askingForPremiums(), 0) << "The first death of a couple ends their premiums.";
    EXPECT_EQ(promisingMaturity(), 5) << "It is hers.";
    // Names on the claim who of the couple has died. An empty value takes the name off again.
    const auto died = [&](const QVariant& who) {
        db->Run("update Maturity set DiedInternalNo = :who", {{"who", who}});
        FollowClaims(*db);
    };
    died(99);
    EXPECT_EQ(askingForPremiums(), 0) << "whoever of them it was";
    EXPECT_EQ(promisingMaturity(), 5);
    // Both changes are undone, so that what follows speaks of a single holder again.
    died({});
    isJoint({});
    // Moves the death to the day of the maturity. What falls due on that day is still paid, so all
    // five places must promise it again.
    db->Run("update InsuranceTransaction set Date = :later where TransactionInternalNo in (select MaturityInternalNo from Maturity)",
            {{"later", matures}});
    FollowClaims(*db);
    EXPECT_EQ(promisingMaturity(), 5);
}

// All who tell of benefits and maturities tell it.
TEST_P(WhatAPolicyIsWorth, IsStillPaidToTheHeirsOfAFewPlans)
{
    const Sale& endowment = *std::ranges::find_if(sales, [](const Sale& sale) {
        return !sale.plan->traits.unitLinked && sale.wish.Mode == "Y" && sale.wish.Term == sale.wish.PremiumPayingTerm;
    });
    // The last one, 814, is the counterpart that pays nothing on after a death; the others go on
    // with their benefits.
    for (const int plan : {833, 807, 168, 90, 89, 194, 814}) {
        SCOPED_TRACE(plan);
        const int policy = Enter(States()[0], endowment)->key;
        db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :key", {{"plan", plan}, {"key", policy}});
        const ClockAt then(day);
        Claim(policy, "DT", day);
        const auto policies = family::ReadPolicies({family::Selection::Policy, policy});
        const auto rows = family::BuildReturns(policies, family::BuildPolicyDetail(policies)).rows;
        // One row is the most that is left for plan 814. The others must have several, so that the
        // loop below has something to check.
        EXPECT_EQ(rows.size() > 1, plan != 814);
        for (const family::Return& row : rows) {
            // Payments up to the day of the death don't tell whether the plan goes on paying.
            if (row.date <= day) continue;
            const ClockAt onItsDay(row.date);
            const Values dates{{"from", row.date}, {"to", row.date}};
            const bool atEnd = row.type == "Maturity";
            // Asks for the single day of the row, so the list can't show another payment of the
            // same policy instead.
            const auto printed = [&](const Entity& report, const char* number, const char* amount) {
                auto answers = Listed(Make(report, dates).body, number, policy, {{"amount", amount}});
                return answers["amount"];
            };
            const HomeList list = ClaimList();
            const auto home = list.MakeSet(Db());
            list.read(*home, {{"Claim", 30}});
            // Stays empty if the home page doesn't list the payment, and then fails the comparison
            // below.
            QString atHome;
            for (const Row& claim : home->Rows())
                if (claim.Int("PolicyPropInternalNo") == policy && claim.Text("ClaimType") == row.type) atHome = Whole(claim, "MaturityAmount");
            const QStringList told{atHome,
                                   atEnd ? printed(reports::MaturityRegister(), "PolicyNo", "Amount Receivable")
                                         : printed(reports::SurvivalBenefitRegister(), "Policy No", "S.B. Amount"),
                                   atEnd ? printed(reports::MaturityIntimation(), "Policy No", "Maturity Amount")
                                         : printed(reports::SurvivalBenefitIntimation(), "Policy No", "S.B. Amount")};
            // All three must print the amount of the family's paper, so the expected list has it
            // three times.
            EXPECT_EQ(told, QStringList(3, Whole(row.amount))) << qPrintable(FormatDate(row.date));
        }
    }
}

class WorthInTheSampleBook : public sample::SampleTest {
protected:
    // A policy of each plan that was ever sold, in each status.
    std::vector<AskedPolicy> OneOfEachKind()
    {
        std::vector<AskedPolicy> policies;
        // The lowest key stands for its plan and status. Policies whose plan the program doesn't
        // know are left out. The status letter serves as the state, which is why
        // ExpectOneAnswerOrNone also knows "S" and "C".
        for (QSqlQuery row =
                 db.Run("select min(PolicyPropInternalNo), PlanInternalNo, PolicyStatus from PolicyProposal group by PlanInternalNo, PolicyStatus");
             row.next();)
            if (plans::FindPlan(row.value(1).toInt()))
                policies.push_back({row.value(0).toInt(), row.value(1).toInt(), row.value(2).toString(), Today()});
        EXPECT_GT(policies.size(), 80u);
        return policies;
    }
};
INSTANTIATE_TEST_SUITE_P(On, WorthInTheSampleBook, testing::Values(Engine::BuiltIn));

// Of many clients only an age is known, and the day on which it held. That tells all that a birth date tells, whenever they are asked about.
TEST_P(WorthInTheSampleBook, IsTheSameWhereOnlyTheAgeIsKnown)
{
    const std::vector<AskedPolicy> policies = OneOfEachKind();
    Complaints complaints;
    // Today, the next day and four years on, since an age that is reckoned from another day could
    // differ on some days and agree on others.
    for (const QDate today : {Today(), Today().addDays(1), Today().addYears(4)}) {
        const ClockAt then(today);
        const auto ask = [&] {
            // Keyed by place too: each is compared with itself here, and not with the others.
            std::map<std::pair<int, QString>, std::map<QString, QString>> told;
            for (const AskedPolicy& policy : policies)
                for (const TellingPlace& place : everywhere) told[{policy.key, place.name}] = place.ask(policy.key);
            return told;
        };
        const auto known = ask();
        db.Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null where ActualBirthDate is not null");
        const auto assumed = ask();
        // The same condition as above must find the same clients again, so that the next day
        // starts with the birth dates as they were.
        db.Run("update Member set BirthDate = AssumedBirthDate, AssumedBirthDate = null where ActualBirthDate is not null");
        for (const AskedPolicy& policy : policies)
            for (const TellingPlace& place : everywhere)
                for (const auto& [question, answer] : known.at({policy.key, place.name})) {
                    const auto& others = assumed.at({policy.key, place.name});
                    // A question that is no longer answered counts as a difference as well.
                    const QString other = others.contains(question) ? others.at(question) : "nothing";
                    if (other != answer) complaints.Add(place.name + " on the " + question, policy, other + " for " + answer);
                }
    }
}

// Else a client takes the value of a fund for known to the rupee whose price or units nobody has entered.
TEST_P(WorthInTheSampleBook, IsCalledAnEstimateWhereTheFundIsAssumed)
{
    const int policy = db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 802 and PolicyStatus = 'I'");
    // Gives the names of the places that call the values estimates, in the order of `everywhere`.
    const auto callIt = [&] {
        QStringList places;
        for (const TellingPlace& place : everywhere)
            if (place.ask(policy)[note].contains("The values of plan 802 are estimates")) places << place.name;
        return places;
    };
    // Two places aren't in it: AskReturns gives no note, and the home page tells of the policy
    // only on the day it matures.
    const QStringList all{"family", "status report", "surrender letter", "calculator", "loan dialog", "maturity register", "maturity letter"};
    // With units and prices in the book nobody may speak of estimates. Without this check, a place
    // that says so in any case would pass the rest.
    EXPECT_EQ(callIt(), QStringList());
    const QVariant units = db.Value("select Unit from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}});
    // First the units are set to 0 while the prices stay; then the units are put back and the
    // prices deleted. Either lack alone must bring the warning.
    for (const QVariant& held : {QVariant(0), units}) {
        if (held == units) db.Run("delete from InsurancePlanNAV where PlanInternalNo = 802");
        db.Run("update PolicyProposal set Unit = :units where PolicyPropInternalNo = :key", {{"units", held}, {"key", policy}});
        plans::ForgetTariff();
        EXPECT_EQ(callIt(), all) << qPrintable(held.toString()) << " units";
    }
}

TEST_P(WorthInTheSampleBook, IsOneAnswerAndWithoutItsRatesNone)
{
    const std::vector<AskedPolicy> policies = OneOfEachKind();
    // Plan 150 pays the premiums of the tariff back, or where that has none, those that were paid. They differ a little in this book.
    for (const AskedPolicy& policy : policies)
        if (policy.plan == 150)
            db.Run("update PolicyProposal set Premium = :premium where PolicyPropInternalNo = :key",
                   {{"premium", QVariant::fromValue(plans::FindPlan(150)->CalcPremiumWithWorking(TdmPolicy(policy.key)))}, {"key", policy.key}});
    ExpectOneAnswerOrNone(db, policies);
}

// Half of them are funds and pensions, which have rules of their own for the time after their premiums have stopped. Some have a rider, or were
// converted. Another SEED asks about other policies.
TEST_P(WorthInTheSampleBook, IsOneAnswerHoweverAPolicyStands)
{
    std::vector<int> special, others;
    QVariantList funds;
    for (const int plan : plans::PlansWhere([](const plans::PlanTraits&) { return true; })) {
        // Passes over plans that have no row in the book's table.
        if (!plans::PlanRow(plan).PlanInternalNo) continue;
        const bool isSpecial = plans::FindPlan(plan)->traits.unitLinked || plans::FindPlan(plan)->IsAnnuity();
        (isSpecial ? special : others).push_back(plan);
        if (isSpecial) funds << plan;
    }
    sample::LoadTariffOfEveryPlan(db);
    sample::LoadZeroDeaths(db, funds);

    // Without SEED the value is 0, so a plain run draws the same policies each time. The
    // generator's sequence is fixed by the standard, and the remainder is taken directly, so a
    // failure can be repeated with its seed.
    std::mt19937 random(uint(qEnvironmentVariableIntValue("SEED")));
    // Each call takes one number from the sequence. A call that is added or left out changes all
    // the policies drawn after it.
    const auto one = [&]<class T>(std::initializer_list<T> of) { return of.begin()[random() % of.size()]; };
    // Ends of months and a leap day are among them, since dates that are reckoned in months are
    // most likely to go apart there.
    const ClockAt someDay(one({Today(), QDate(2027, 2, 28), QDate(2028, 2, 29), QDate(2026, 12, 31), QDate(2027, 4, 30)}));
    std::vector<AskedPolicy> policies;
    // Ordered by key, so that the same draws go to the same policies.
    for (QSqlQuery row = db.Run("select PolicyPropInternalNo from PolicyProposal order by PolicyPropInternalNo"); row.next();) {
        const std::vector<int>& plans = random() % 2 ? special : others;
        const int key = row.value(0).toInt(), plan = plans[random() % plans.size()], anyTerm = one({10, 15, 20});
        const plans::PlanTraits& traits = plans::FindPlan(plan)->traits;
        const bool isImmediate = traits.vesting.form == plans::Vesting::Start;
        const int term = isImmediate ? traits.payingYears : anyTerm;
        // The mode is drawn even where it isn't used, like the term above, so that the sequence
        // goes on alike for both kinds of plan.
        const QString anyMode = one({"Y", "H", "Q", "E", "P"}), mode = isImmediate ? "P" : anyMode;
        const QDate anyDay = Today().addDays(-int(random() % (365 * 22)));
        // A start just `term` years ago matures today; a day more or less puts that on the day
        // after or before. Five years ago does the same for the limit of the funds.
        const QDate paidNow = one({Today().addYears(-term), Today().addYears(-5)}),
                    doc = one({anyDay, paidNow, paidNow.addDays(1), paidNow.addDays(-1)});
        // For half-yearly premiums and 40 whole months, 40 / 6 + 2 gives 8, so 1 to 8 premiums are
        // paid, or 6 to 48 months. Seven are due by then: the policy ranges from long unpaid to
        // one premium ahead.
        const int step = GetModeMonths(mode), paid = step * int(1 + random() % (WholeMonths(doc, Today()) / step + 2));
        const int payingTerm = mode == "P" ? 1 : isImmediate ? term : one({term, term - 5});
        // Left invalid where nothing remains to be paid: for a single premium, or once the paid
        // months reach the paying term, as 240 do for 20 years.
        const QDate unpaid = mode == "P" || paid >= 12 * payingTerm ? QDate() : doc.addMonths(paid);
        db.Run("update InsuranceTransaction set Date = :doc where TransactionInternalNo = :key", {{"doc", doc}, {"key", key}});
        // Clears what the book held for the policy, as it would contradict the terms that are
        // drawn.
        for (const char* table : {"PremiumDue", "PremiumDeposit", "Maturity", "PolicyProposalRider", "PolicyProposalUnit", "Conversion",
                                  "ConversionHistory", "PolicyPeriod", "Loan"})
            db.Run(QString("delete from %1 where PolicyPropInternalNo = :key").arg(table), {{"key", key}});
        db.Run("update PolicyProposal set PlanInternalNo = :plan, Term = :term, PremiumPayiTerm = :payingTerm, Mode = :mode, "
               "LastUnPaidPremium = :unpaid, Premium = 40000, SumAssured = 400000, AccidentAmount = 0, Unit = :units, FundInternalNo = :fund, "
               "CashOption = :cash, AgeOfNominee = 5, AnnuityMode = :annuityMode, Annuity = :annuity, AnnuityOptionInternalNo = null "
               "where PolicyPropInternalNo = :key",
               {{"plan", plan},
                {"term", term},
                {"payingTerm", payingTerm},
                {"mode", mode},
                {"unpaid", unpaid},
                {"units", one({0, 5'000})},
                {"fund", one({QVariant(), QVariant(), QVariant(999)})},    // That one has no price.
                {"cash", one({0, 1})},
                {"annuityMode", one({"Y", "M"})},
                {"annuity", one({QVariant(), QVariant(7'000)})},
                {"key", key}});
        // The first open premium must stand in the dues as well; it was deleted above with the
        // others.
        if (unpaid.isValid())
            Put(db, "PremiumDue",
                {{"PolicyPropInternalNo", key}, {"PremiumDueInternalNo", 9'000'000 + key}, {"DueDate", unpaid}, {"PremiumAmount", 40'000}});
        QString rider;
        if (random() % 3 == 0) {
            const int kind = one({plans::termRider, plans::newTermRider, plans::criticalIllness, plans::accidentRider, plans::premiumWaiver});
            const int riderTerm = one({term, 5, 8}), sum = one({100'000, 400'000});
            rider = QString(", rider %1 of %2 for %3 years").arg(kind).arg(sum).arg(riderTerm);
            Put(db, "PolicyProposalRider",
                {{"PolicyPropInternalNo", key},
                 {"PolicyProposalRiderInternalNo", 9'000'000 + key},
                 {"RiderInternalNo", kind},
                 {"SumAssured", sum},
                 {"Term", riderTerm},
                 {"PremiumPayingTerm", std::min(riderTerm, payingTerm)},
                 {"Premium", 700},
                 {"HolderInternalNo", db.Int("select HolderInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", key}})}});
        }
        // The state spells out what was drawn, so that a complaint tells enough to find the case.
        policies.push_back(
            {key, plan, QString("%1, %2 years from %3, unpaid %4").arg(mode).arg(term).arg(FormatDate(doc), FormatDate(unpaid)) + rider, Today()});
    }
    for (AskedPolicy& policy : policies) {
        const QDate unpaid =
            db.Date("select LastUnPaidPremium from PolicyProposal where PolicyPropInternalNo = :key and Mode <> 'P'", {{"key", policy.key}});
        // Takes about one in three of the policies that still have a premium to pay. For the
        // others no number is drawn at all.
        if (!unpaid.isValid() || random() % 3) continue;
        // The conversion starts at the first unpaid premium or 6, 12 or 18 months after it, so
        // some policies have lapsed for a while before it.
        const QDate from = unpaid.addMonths(6 * int(random() % 4));
        if (from >= TdmPolicy(policy.key).GetMaturityDate()) continue;
        const QString mode = one({"Y", "H", "Q"});
        const int key = db.GetNextId("InsuranceTransaction");
        // Plans that pay benefits on the way have only one term.
        const TdmPolicy sold(policy.key);
        const bool isShortened = random() % 2 && sold.Term > 0 && plans::Rows<plans::tariff::SurvivalBenefit>(policy.plan).empty();
        // Takes four years off, but keeps at least two after the conversion. A term of 20 becomes
        // max(9, 16) = 16 if seven whole years have passed, and max(17, 16) = 17 after fifteen.
        const int term = isShortened ? std::max(WholeYears(sold.DOC, from) + 2, sold.Term - 4) : sold.Term;
        // Conversion and transaction share one key, by which the date belongs to the conversion.
        Put(db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", from}, {"Type", "CON"}});
        Put(db, "Conversion",
            {{"ConversionInternalNo", key},
             {"PolicyPropInternalNo", policy.key},
             {"ApplicableFrom", from},
             {"Mode", mode},
             {"Term", isShortened ? QVariant(term) : QVariant()},
             {"PremiumPayingTerm", isShortened ? QVariant(std::min(term, sold.PremiumPayingTerm)) : QVariant()},
             {"Premium", 20'000},
             {"SumAssured", one({300'000, 400'000})}});
        // The dues are posted again, because mode, term and premium have changed.
        ledger::spPostPremiumDue(db, {policy.key});
        policy.state += QString(", %1 for %2 years from %3").arg(mode).arg(term).arg(FormatDate(from));
    }
    // Comes after all conversions, so that the stored statuses rest on the final terms. The loop
    // below holds them against what the valuation reckons for itself.
    ledger::SetStatus(db);
    plans::ForgetTariff();
    Complaints complaints;
    for (const AskedPolicy& policy : policies) {
        const QString status =
            db.Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy.key}}).toString();
        const Worth worth = Worth::Of(policy.key, Today());
        const QString valued = plans::Timeline(worth.args, worth.plan->traits).status;
        if (valued != status && !worth.plan->IsAnnuity()) complaints.Add("valued in another status", policy, valued + " and " + status);
    }
    RecordSet messages(db, db.Value("select SQLStatement from SQLStatement where SQLStatementID = 4").toString());
    // A hundred years around today take in the maturities of the policies drawn. The date in a
    // message must be the one the policy itself gives.
    messages.Open({{"FromDay", Today().addYears(-50)}, {"UptoDay", Today().addYears(50)}, {"ExecOn", Today()}});
    for (const Row& message : messages.Rows())
        if (const int key = message.Int("PolicyPropInternalNo"); TdmPolicy(key).GetMaturityDate() != message.Date("MaturityDate"))
            complaints.Add("maturity in messages", *std::ranges::find(policies, key, &AskedPolicy::key), FormatDate(message.Date("MaturityDate")));
    // The dummy entry belongs to no policy. It makes the map non-empty, so that a place may say
    // that rates are missing, while no answer is held against it.
    AskEverywhere(policies, complaints, {{{0, ""}, ""}});
    ExpectBenefitsAsInTheRegister(policies, complaints);
    // Must come last, as it moves the clock for itself and writes the stored statuses anew for
    // that day.
    ExpectCoverOfTheYearAsToday(db, policies, complaints);
}
