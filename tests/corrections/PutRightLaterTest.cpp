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
// right, and the book must be the one in which the policy was right from the beginning. Or one of these documents was entered by mistake, for the
// wrong policy, or as a returned cheque, and is taken back while others stand behind it.

using namespace corrections;

namespace {
const QString policyKey = "PolicyPropInternalNo", date = "InsuranceTransaction.Date";

// What differs rightly. The dialog fills in some fields after the date, the life or the agency, in sight of whoever puts these right, and what an
// older record lacks. Riders cover and cost what the paper says. What a deposit was asked for, and what stood on the policy before a conversion, is
// history.
const QRegularExpression
    mayDiffer("PolicyProposal.(CompletionDate|AgeProof|EmployeeCode|PaysheetCode|BranchInternalNo|SubAgencyInternalNo|AgencyCode|DOCode|AgeOfNominee|"
              "RelationWithNominee|ProposerInternalNo) |PolicyProposalUnit.Date |stayed +(PolicyProposal.Annuity|PolicyProposalUnit.\\w+) "
              "|PolicyProposalRider.(SumAssured|Premium) |"
              "PremiumDeposit.(PremiumAmount|LateFee) |ConversionHistory.(Nominee|AgeOfNominee|RelationWithNominee|Appointee|PremiumPayingTerm) ");
// What a mistake leaves: a number that was given out is not given again. What a deposit was asked for is history.
const QRegularExpression mayStay("^LastTranNo.*|^(InsuranceTransaction .*)\\bNo \\d+|^(PremiumDeposit .*)\\bPremiumAmount [^,]+");
// Refusals that tell the user what stands in the way, and which later document has to go before a mistake.
const QRegularExpression namesTheCause("Use Policy Conversion|Premiums from before this Comm. Date were paid|Fund Details must be entered|"
                                       "Married must have a value"),
    namesTheLaterOne("delete the Premium Deposit first|Only the latest conversion can be|Loan Deposit details have been entered|"
                     "Loan Interest already received|is Surrendered|is Matured|already claimed under|No payment pending");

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
    QVariant key{};
};

void Return(const EntityModule& deposit)
{
    const auto again = MakeModule(Db(), deposit.entity);
    again->FormShowRecord(deposit.Key());
    again->Set().Current()["IsReturned"] = true;
    again->Set().Current()["BounceDate"] = Today();
    again->FormSave();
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

    static void TypeAny(Entry& entry, const QVariant& policy, Dice& dice)
    {
        const std::vector<Input>& inputs = entry.of.inputs;
        for (size_t field = 0; field < inputs.size(); ++field)
            if (inputs[field].name == policyKey)
                entry.Type(field, policy);
            else if (dice.Chance(inputs[field].often))
                entry.TypeAny(field, dice);
    }

    // Those that the dialogs take. Documents of one day would open each other.
    std::vector<Follower> AnyFollowers(const QVariant& policy, Dice& dice, QStringList& story)
    {
        std::vector<Follower> entered;
        std::set<std::pair<const Document*, QDate>> days;
        for (int attempt = dice.Roll(1, mostAttempts); attempt > 0; --attempt) {
            const Document& document = followers[size_t(dice.Roll(0, 4 * int(followers.size() - 1)) / 4)];
            QStringList typed{document.name};
            Entry entry(document, typed);
            TypeAny(entry, policy, dice);
            const QDate day = entry.module->Set("InsuranceTransaction").Current().Date("Date");
            if (!entry.module->IsNew() || !days.emplace(&document, day).second) continue;
            Follower follower{&document, Paper(entry), &document == &followers[0] && dice.Chance(20)};
            if (!db.Attempt([&] { Save(follower, entry); })) continue;
            follower.key = entry.module->Key();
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
    QVariant Enter(const Follower& follower, QDate begun, QStringList& story)
    {
        story << follower.document->name;
        Entry entry(*follower.document, story);
        Refuse(!follower.paper.CompareWith(entry) || !entry.module->IsNew(), "not as on the paper");
        if (follower.document->name == "Conversion" && !db.Attempt([&] { entry.module->FormSave(); })) {
            const Row header = entry.module->Set("InsuranceTransaction").Current();
            header["Date"] = GetNearestDueDate("M", begun, header.Date("Date"));
            story << "    on " + FormatDate(header.Date("Date"));
        }
        Save(follower, entry);
        return entry.module->Key();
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

    // The keys of the policy and of the documents that have followed so far.
    using Keys = std::vector<QVariant>;

    // Enters all from the papers, but for one field of the policy. It returns the policy's key.
    QVariant EnterBut(
        const Book& book, std::optional<size_t> slip, const QVariant& wrong, QStringList& story,
        const std::function<void(const Keys&)>& meanwhile = [](const Keys&) {})
    {
        if (book.isProposed) EnterProposal(book.seed, story);
        Entry policy(book.dialog, story);
        book.policy.CompareWith(policy);
        if (slip) policy.Type(*slip, wrong);
        Refuse(!book.policy.CompareWith(policy, slip), "not as on the paper");
        // Once other documents rest on its amounts, these were agreed. When a birth date is put right, no policy of that person is priced anew.
        for (const auto& [column, value] : book.figures.asKeyValueRange())
            if (!column.contains("Term") && (!slip || !book.others.empty())) Refuse(policy.module->Set().Current().Value(column) != value, "agreed");
        policy.module->FormSave();
        Keys keys{policy.module->Key()};
        meanwhile(keys);
        for (const Follower& other : book.others) {
            keys.push_back(Enter(other, policy.module->Set("InsuranceTransaction").Current().Date("Date"), story));
            meanwhile(keys);
        }
        return keys[0];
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
        for (size_t other = 0; other < door.inputs.size(); ++other) {    // What has been emptied is asked for, also in a box that was closed before.
            const auto value = stood.fields.find(other);
            const QVariant known = value == stood.fields.end() ? book.figures.value(door.inputs[other].name) : value->second;
            if (other != field && again.Read(door.inputs[other]).isNull() && !known.isNull()) again.Type(other, known);
        }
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
        QStringList differences = IsRefused(other) ? other : Differences(Cells(right, other), Cells(other, right));
        differences.removeIf([](const QString& one) { return one.contains(mayDiffer); });
        return {(isProposed ? "Proposed, " : "") + (isOfLife ? "BirthDate" : book.dialog.inputs[slip].name), differences};
    }

    // One of its proposer, whose death may waive premiums here, or any.
    QVariant OtherPolicy(const QVariant& policy, Dice& dice)
    {
        const QVariant ofProposer = db.Value("select min(p.PolicyPropInternalNo) from PolicyProposal p join PolicyProposal own on "
                                             "own.ProposerInternalNo = p.HolderInternalNo where own.PolicyPropInternalNo = :policy and "
                                             "p.PolicyPropInternalNo <> :policy",
                                             {{"policy", policy}});
        return ofProposer.isNull() || dice.Chance(50) ? dice.Pick(stored) : ofProposer;
    }

    // What was entered by mistake, for this policy or another, or as a document of its own.
    QVariant EnterAny(const Document& document, const QVariant& policy, Dice& dice, QStringList& story)
    {
        QVariant key;
        const auto enter = [&] {
            story << "by mistake: " + document.name;
            Entry entry(document, story);
            TypeAny(entry, dice.Chance(60) ? policy : OtherPolicy(policy, dice), dice);
            Refuse(!entry.module->IsNew(), "a stored one");
            if (&document == &proposals) CompleteProposal(entry.module->Set().Current());
            entry.module->FormSave();
            key = entry.module->Key();
        };
        for (int attempt = 0; attempt < 10 && !db.Attempt(enter);) ++attempt;
        Refuse(key.isNull(), "he can't enter it");
        return key;
    }

    // A document too many, one for another policy, or a cheque that was not returned. It is noticed once others have followed.
    std::pair<QString, QStringList> DifferencesOnceTakenBack(unsigned seed, QStringList& story)
    {
        Dice dice(seed);
        const bool isProposed = dice.Chance(25);
        Book book{seed, isProposed, isProposed ? confirmations : policies};
        if (IsRefused(saved->By([&] { Draw(book, dice, story); }))) return {};
        const QStringList right = saved->By([&] { EnterBut(book, {}, {}, story); });
        if (IsRefused(right)) return {};
        const int last = int(book.others.size());
        const size_t place = size_t(dice.Roll(0, last)), until = size_t(dice.Roll(int(place), last));
        Book wrong = book;
        const Follower* paper = place && dice.Chance(40) ? &book.others[place - 1] : nullptr;
        if (paper && paper->document->name == "Conversion") paper = nullptr;    // It can't be moved.
        const Document& document = paper ? *paper->document : dice.Chance(70) ? dice.Pick(followers) : *dice.Pick(mistakes);
        const bool isReturned = paper && &document == &followers[0] && !paper->isReturned && dice.Chance(50);
        if (isReturned)
            wrong.others[place - 1].isReturned = true;
        else if (paper)
            wrong.others[place - 1].paper.fields[FieldIn(document, policyKey)] = dice.Pick(stored);
        const QString name = document.name + (isReturned ? " returned" : paper ? " of another policy" : "");
        QVariant key;
        bool isNoticed = false, isTakenBack = false;
        story << "with a mistake:";
        const Answers answers;
        const QStringList other = saved->By([&] {
            EnterBut(wrong, {}, {}, story, [&](const Keys& keys) {
                if (keys.size() == place + 1) key = paper ? keys.back() : EnterAny(document, keys[0], dice, story);
                if (keys.size() != until + 1) return;
                story << "taken back: " + name;
                isNoticed = true;
                Entry again(document, story, key);
                if (isReturned) again.module->Set().Current()["BounceDate"] = QVariant();
                if (paper) paper->paper.CompareWith(again);
                paper ? again.module->FormSave() : again.module->entity.remove(db, key);
                isTakenBack = true;
            });
        });
        if (!isNoticed || (!isTakenBack && !(other + answers.said).filter(namesTheLaterOne).isEmpty())) return {};
        ++compared;
        const QStringList differences = IsRefused(other) ? other : Differences(WithoutHistory(right), WithoutHistory(other));
        return {name + (isTakenBack ? "" : " stays"), differences};
    }

    // All that was entered for a stored policy is deleted again, in any order that the dialogs allow.
    std::pair<QString, QStringList> TracesOnceAllIsDeleted(unsigned seed, QStringList& story)
    {
        Dice dice(seed);
        const QStringList traces = saved->By([&] {
            std::vector<Follower> entered = AnyFollowers(dice.Pick(stored), dice, story);
            std::ranges::shuffle(entered, std::mt19937(seed));
            const auto isDeleted = [&](const Follower& one) {
                return db.Attempt([&] {
                    const QString refusal = RefusalOf([&] { one.document->module()->entity.remove(db, one.key); });
                    story << "deleted: " + one.document->name + ' ' + refusal;
                    Refuse(!refusal.isEmpty(), refusal);
                });
            };
            for (bool isAnyGone = true; isAnyGone;) isAnyGone = std::erase_if(entered, isDeleted) > 0;
            Refuse(!entered.empty(), "none can be deleted");
        });
        return {"All deleted", WithoutHistory(traces)};
    }

    static QStringList WithoutHistory(QStringList changes)
    {
        changes.replaceInStrings(mayStay, "\\1\\2").removeAll("");
        return changes;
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
    int mostAttempts = 8;
    std::vector<const Document*> mistakes;    // of other kinds
    QVariantList stored;                      // policies
    std::optional<SavedChanges> saved;
    int compared = 0;
};
BOTH_ENGINES(PutRightLater);

TEST_P(PutRightLater, LeavesTheBookAsIfItHadAlwaysBeenRight)
{
    TryEach(20, [&](int seed, QStringList& story) { return DifferencesOnceRight(unsigned(seed), story); });
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}

TEST_P(PutRightLater, LeavesTheBookAsIfAMistakeHadNeverBeenEntered)
{
    followers.push_back(Followers(screens, "InterestPayment", {{date, 70}, {"NoOfInstallment", 70}, {"Principal", 40}}));
    followers.push_back(Followers(screens, "Claim", {{"MaturityType", 100}, {date, 50}, {"Amount", 80}}));
    Document others[]{RecordOf(*screens.Find("AgencyLoan"), screens), RecordOf(*screens.Find("OtherPremiumDeposit"), screens), Bills(), policies,
                      confirmations};
    InputOf(others[2], "Year").pick = AnyOf({2025, 2026});
    others[2].inputs.push_back({"ReceivedOn", [](EntityModule&, Dice&) { return QVariant(Today()); }});
    for (Document* document : {&others[3], &others[4]}) InputOf(*document, "PolicyNo").pick = AnyOf({"958999002"});
    InputOf(others[4], "FirstProposal").pick = AnyFrom("select ProposalInternalNo from Proposal where PolicyPropInternalNo is null");
    mostAttempts = 20;
    mistakes = {&proposals};
    for (const Document& document : others) mistakes.push_back(&document);
    for (QSqlQuery policy = db.Run("select PolicyPropInternalNo from PolicyProposal union all select PolicyPropInternalNo from Loan order by 1");
         policy.next();)
        stored << policy.value(0);
    TryEach(10, [&](int seed, QStringList& story) {
        return seed % 3 ? DifferencesOnceTakenBack(unsigned(seed), story) : TracesOnceAllIsDeleted(unsigned(seed), story);
    });
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}
