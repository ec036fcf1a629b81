#include "core/Modes.h"
#include "corrections/Dialogs.h"
#include "corrections/Documents.h"
#include "corrections/SavedChanges.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// A policy was entered with a slip. Premiums, conversions, loans and returned cheques have followed, as their papers have them. Then the slip is put
// right, and the book must be the one in which the policy was right from the beginning.

using namespace corrections;

namespace {
const QString policyKey = "PolicyPropInternalNo", date = "InsuranceTransaction.Date";

// What differs rightly. The dialog fills in some fields after the date, the life or the agency, in sight of whoever puts these right, and what an
// older record lacks. Riders stay as they were sold. What a deposit was asked for, and what stood on the policy before a conversion, is history.
const QRegularExpression mayDiffer(
    "PolicyProposal.(CompletionDate|AgeProof|EmployeeCode|PaysheetCode|BranchInternalNo|SubAgencyInternalNo|AgencyCode|DOCode|AgeOfNominee|"
    "RelationWithNominee|ProposerInternalNo) |PolicyProposalUnit.Date |stayed +(PolicyProposal.Annuity|PolicyProposalUnit.\\w+) |PolicyProposalRider|"
    "PremiumDeposit.(PremiumAmount|LateFee) |ConversionHistory.(Nominee|AgeOfNominee|RelationWithNominee|Appointee|ECS|PremiumPayingTerm) ");
// Refusals that tell the user what stands in the way.
const QRegularExpression namesTheCause("Use Policy Conversion|Premiums from before this Comm. Date were paid|Fund Details must be entered|"
                                       "Married must have a value");

// A short month would leave later dues on an earlier day.
QDate NotAtMonthEnd(QDate day) { return day.addDays(std::min(0, 28 - day.day())); }

Input& InputOf(Document& document, const QString& name) { return *std::ranges::find(document.inputs, name, &Input::name); }

// Who enters it types these fields, each in so many of a hundred records.
Document Followers(const Screens& screens, const QString& name, const std::map<QString, int>& often)
{
    Document document = RecordOf(*screens.Find(name), screens);
    for (Input& input : document.inputs) input.often = often.contains(input.name) ? often.at(input.name) : 0;
    return document;
}

struct Follower {
    const Document* document;
    Paper paper;
    bool isReturned;    // its cheque
};

void Return(const EntityModule& deposit)
{
    const auto again = MakeModule(Db(), deposit.entity);
    again->FormShowRecord(deposit.Key());
    again->Set().Current()["IsReturned"] = true;
    again->Set().Current()["BounceDate"] = Today();
    again->FormSave();
}

// The columns of new rows one by one.
QStringList Cells(const QStringList& changes)
{
    QStringList cells;
    std::map<QString, int> rows;
    for (const QString& change : changes) {
        const QString table = change.section(' ', 0, 0);
        if (!change.startsWith(table + " row added = ")) {
            cells << change;
            continue;
        }
        const QString row = QString::number(++rows[table]) + ". ";
        for (const QString& cell : change.section(" = ", 1).split(", "))
            cells << table + '.' + cell.section(' ', 0, 0) + " = " + row + cell.section(' ', 1);
    }
    return cells;
}
}

class PutRightLater : public sample::SampleTest {
protected:
    PutRightLater()
    {
        if (db.inSave.empty()) {
            ledger::Attach(db);
            sample::LoadTariffOfEveryPlan(db);
        }
        saved.emplace(db);
        AddMainScreens(screens);
        policies = WholePolicies(screens);
        InputOf(policies, "LastUnPaidPremium").often = 20;
        InputOf(policies, date).pick = [](EntityModule&, Dice& dice) { return NotAtMonthEnd(Today().addDays(-dice.Roll(0, 4'000))); };
        Input& plan = InputOf(policies, "PlanInternalNo");    // Many are plans with a later premium.
        plan.pick = [any = plan.pick](EntityModule& module, Dice& dice) {
            return dice.Chance(30) ? QVariant(dice.Pick(std::array{95, 136, 186, 271})) : any(module, dice);
        };
        followers = {Followers(screens, "PremiumDeposit", {{date, 30}, {"NoOfInstallment", 80}, {"LateFee", 30}}),
                     Followers(screens, "Conversion",
                               {{"Mode", 40}, {"Premium", 60}, {"SumAssured", 30}, {"Term", 10}, {"PremiumPayingTerm", 10}, {"Nominee", 10}}),
                     Followers(screens, "Loan", {{date, 50}, {"Amount", 100}, {"FirstInstallment", 100}, {"RemainingInstallment", 100}})};
        InputOf(followers[0], "NoOfInstallment").pick = [](EntityModule&, Dice& dice) { return QVariant(dice.Roll(1, 8)); };
        InputOf(followers[1], "Premium").pick = [](EntityModule&, Dice& dice) { return QVariant(dice.Roll(40, 90) * 100); };
        InputOf(followers[1], "SumAssured").pick = sum;
    }

    // Those that the dialogs take. Documents of one day would open each other.
    std::vector<Follower> AnyFollowers(const QVariant& policy, Dice& dice, QStringList& story)
    {
        std::vector<Follower> entered;
        std::set<QDate> days;
        for (int attempt = dice.Roll(1, 8); attempt > 0; --attempt) {
            const Document& document = followers[size_t(std::min(dice.Roll(0, 8) / 4, 2))];
            QStringList typed{document.name};
            Entry entry(document, typed);
            for (size_t field = 0; field < document.inputs.size(); ++field)
                if (document.inputs[field].name == policyKey)
                    entry.Type(field, policy);
                else if (dice.Chance(document.inputs[field].often))
                    entry.TypeAny(field, dice);
            if (!entry.module->IsNew() || !days.insert(entry.module->Set("InsuranceTransaction").Current().Date("Date")).second) continue;
            const Follower follower{&document, Paper(entry), &document == &followers[0] && dice.Chance(20)};
            if (!db.Attempt([&] { Save(follower, entry); })) continue;
            entered.push_back(follower);
            story += typed;
        }
        return entered;
    }

    static void Save(const Follower& follower, Entry& entry)
    {
        entry.module->FormSave();
        if (follower.isReturned) Return(*entry.module);
    }

    // Where the dialog refuses the day of a conversion by the wrong calendar, it is entered for the nearest one.
    void Enter(const Follower& follower, QDate begun, QStringList& story)
    {
        story << follower.document->name;
        Entry entry(*follower.document, story);
        Refuse(!follower.paper.CompareWith(entry), "not as on the paper");
        if (follower.document->name == "Conversion" && !db.Attempt([&] { entry.module->FormSave(); })) {
            const Row header = entry.module->Set("InsuranceTransaction").Current();
            header["Date"] = GetNearestDueDate("M", begun, header.Date("Date"));
            story << "    on " + FormatDate(header.Date("Date"));
        }
        Save(follower, entry);
    }

    // A policy as its papers have it, entered in its own dialog or confirmed from a proposal.
    struct Book {
        unsigned seed;
        bool isProposed;
        const Document& dialog;
        Paper policy{};
        QHash<QString, QVariant> figures{};    // of the policy, which the dialog may have worked out
        std::vector<Follower> others{};
    };

    static size_t FieldIn(const Document& dialog, const QString& name)
    {
        return size_t(std::ranges::find(dialog.inputs, name, &Input::name) - dialog.inputs.begin());
    }

    void Draw(Book& book, Dice& dice, QStringList& story)
    {
        if (book.isProposed) EnterProposal(book.seed, story);
        Entry policy(book.dialog, story);
        policy.TypeAll(dice);
        book.policy = Paper(policy);
        for (const char* column : {"Premium", "Premium2", "Annuity", "Term", "PremiumPayiTerm"})
            book.figures[column] = policy.module->Set().Current().Value(column);
        policy.module->FormSave();
        book.others = AnyFollowers(policy.module->Key(), dice, story);
    }

    // What was paid or converted by the calendar of another year than that of the proposal stays in that year.
    static QDate WrongDay(const Book& book, QDate day, Dice& dice)
    {
        const bool isNear = dice.Chance(50) || (book.isProposed && !book.others.empty());
        return NotAtMonthEnd(isNear ? day.addDays(dice.Roll(-12, 12)) : day.addYears(dice.Roll(-2, 2)));
    }

    // Enters all from the papers, but for one field of the policy. It returns the policy's key.
    QVariant EnterBut(const Book& book, std::optional<size_t> slip, const QVariant& wrong, QStringList& story)
    {
        if (book.isProposed) EnterProposal(book.seed, story);
        Entry policy(book.dialog, story);
        book.policy.CompareWith(policy);
        if (slip) policy.Type(*slip, wrong);
        Refuse(!book.policy.CompareWith(policy, slip), "not as on the paper");
        // Once other documents rest on its amounts, these were agreed. When a birth date is put right, no policy of that person is worked out anew.
        for (const auto& [column, value] : book.figures.asKeyValueRange())
            if (!slip || (!book.others.empty() && !column.contains("Term"))) Refuse(policy.module->Set().Current().Value(column) != value, "agreed");
        policy.module->FormSave();
        for (const Follower& other : book.others) Enter(other, policy.module->Set("InsuranceTransaction").Current().Date("Date"), story);
        return policy.module->Key();
    }

    // `isWrong`: the slip was saved and can still be seen.
    void SlipInPolicy(const Book& book, size_t slip, Dice& dice, QStringList& story, bool& isWrong)
    {
        const Input& input = book.dialog.inputs[slip];
        const QVariant right = book.policy.fields.at(slip);
        QStringList unheard;
        Entry any(book.dialog, unheard);
        if (!book.isProposed) book.policy.CompareWith(any);
        const QVariant wrong = input.name == date ? WrongDay(book, right.toDate(), dice) : input.pick(*any.module, dice);
        if (wrong.isNull() || wrong == right) return;
        const QVariant key = EnterBut(book, slip, wrong, story);

        story << "put right:";
        const Document& door = dice.Chance(50) ? book.dialog : policies;
        const size_t field = FieldIn(door, input.name);
        Entry again(door, story, key);
        if (again.Read(door.inputs[field]) != wrong) return;    // A conversion has set it since.
        isWrong = true;
        const Paper stood(again);
        again.Type(field, right);
        for (const auto& [other, value] : stood.fields)    // What has been emptied is asked for.
            if (other != field && again.Read(door.inputs[other]).isNull() && !value.isNull()) again.Type(other, value);
        again.module->FormSave();
    }

    void SlipInBirthDate(const Book& book, Dice& dice, QStringList& story, bool& isWrong)
    {
        const QVariant life = book.policy.fields.at(FieldIn(book.dialog, "HolderInternalNo"));
        const QDate right = db.Date("select BirthDate from Member where MemberInternalNo = :life", {{"life", life}});
        const auto type = [&](QDate day) {
            story << "born on " + FormatDate(day);
            const auto member = MakeModule(db, *screens.Find("Member"));
            member->FormShowRecord(life);
            member->Set().Current()["BirthDate"] = day;
            member->FormSave();
        };
        type(WrongDay(book, right, dice));
        EnterBut(book, {}, {}, story);
        isWrong = true;
        type(right);
    }

    std::pair<QString, QStringList> DifferencesOnceRight(unsigned seed, QStringList& story)
    {
        Dice dice(seed);
        const bool isProposed = dice.Chance(25);
        Book book{seed, isProposed, isProposed ? confirmations : policies};
        const QStringList right = saved->By([&] { Draw(book, dice, story); });
        if (IsRefused(right)) return {};
        std::vector<size_t> fields(1, FieldIn(book.dialog, date));
        if (dice.Chance(50) && !isProposed)
            for (const auto& [field, value] : book.policy.fields) fields.push_back(field);
        const size_t slip = dice.Pick(fields);
        const bool isOfLife = !isProposed && dice.Chance(20);
        bool isWrong = false;
        story << "with a slip:";
        const QStringList other =
            saved->By([&] { isOfLife ? SlipInBirthDate(book, dice, story, isWrong) : SlipInPolicy(book, slip, dice, story, isWrong); });
        if (!isWrong || !other.filter(namesTheCause).isEmpty()) return {};
        ++compared;
        QStringList differences = IsRefused(other) ? other : Differences(Cells(right), Cells(other));
        differences.removeIf([](const QString& one) { return one.contains(mayDiffer); });
        return {(isProposed ? "Proposed, " : "") + (isOfLife ? "BirthDate" : book.dialog.inputs[slip].name), differences};
    }
    static bool IsRefused(const QStringList& changes) { return changes.value(0).startsWith("refused"); }

    void EnterProposal(unsigned seed, QStringList& story)
    {
        Dice dice(seed);
        Entry proposal(proposals, story);
        proposal.TypeAll(dice);
        CompleteProposal(proposal.module->Set().Current());
        proposal.module->FormSave();
    }

    ScreenWindows screens;
    const Document proposals = Proposals();
    const Document confirmations{"PolicyConfirmation",
                                 [this] { return MakeModule(Db(), *screens.Find("PolicyConfirmation")); },
                                 {{"PolicyNo", AnyOf({"958999001"})},
                                  {"FirstProposal", AnyFrom("select max(ProposalInternalNo) from Proposal")},
                                  {date, [](EntityModule& module, Dice&) { return NotAtMonthEnd(RowOf(module, date).Date("Date")); }}}};
    Document policies;
    std::vector<Document> followers;
    std::optional<SavedChanges> saved;
    int compared = 0;
};
BOTH_ENGINES(PutRightLater);

TEST_P(PutRightLater, LeavesTheBookAsIfItHadAlwaysBeenRight)
{
    TryEach(20, [&](int seed, QStringList& story) { return DifferencesOnceRight(unsigned(seed), story); });
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}
