#pragma once
#include "platform/entity/Entity.h"
#include "presentations/goals/Fit.h"

namespace goals {

// What a goal is in plain values. The rows stand in GoalTable.cpp.
struct GoalRow {
    enum Second { Nobody, Child, Proposer };
    int no;
    QDate earliest;
    plans::Years entryAges{};    // {0, 0}: those of its plan.
    Second second = Nobody;
    bool nearBirthday = true;    // Ages go by the nearer birthday, else by the last one.
    bool allowsAccident = true;
    bool needsCover = false;        // What it provides is cover from the first day on, and not an amount at an age.
    bool endsYearBefore = false;    // Its last payment comes a year before the last age that it stores.
    bool showsResults = true;       // If not, the amount reached and the premium take the place of the amount and the budget.
    Steps steps{};                  // Of the search for a budget.
    QString budgetColumn{};         // The column of BestCombination that keeps the budget, if one does.
    // The inputs that start a calculation besides amount and budget. The others leave it for the save or for the plan details.
    QStringList atOnce{};
    QString tooYoung{};    // In place of the usual message.
    QString noAmount = "Required Amount / Premium Budget must be entered";
    QRgb band = 0x000000, text = 0xFFFFFF;    // The colours of its picture.
    QString smsText{};
};

// A goal as the tables of a combination keep it.
struct StoredGoal {
    struct Member {
        int MemberInternalNo;
        QString Relationship;
        Money MinRiskCover{}, TaxSlab{};
    };
    struct Need {
        QString GoalName{};    // Empty: the goal's caption.
        int MemberInternalNo = 0, RequiredAtAge = 0;
        Money ExpectedCost{};
        QString PaymentType = "L";
        int UptoAge = 0;
        bool IncreaseWithInflation = true;
    };
    std::vector<Member> members{};
    std::vector<Need> needs{};
    Money SA{};
    int PremiumPaymentUpto = 0;

    Need& PayYearly(int fromAge, int uptoAge);    // Makes the first need a yearly one.
};

struct Outcome {
    Money ComputedReturn, ComputedPremium;    // 0: there is none.
    std::vector<Milestone> milestones{};      // What falls due at each, in a goal that works that out.
};

// One of the things that a client saves for, and how to make a set of policies for it. A goal keeps nothing between calls.
class Goal {
public:
    explicit Goal(GoalRow row) : row(std::move(row)) {}
    virtual ~Goal() = default;
    const GoalRow row;

    // Refuses with the first rule that the wish breaks.
    virtual void Validate(const Wish& wish) const;
    // Those of its rules that tell for whom the goal is. They hold at every save, since a birth date may have been put right.
    virtual void CheckPeople(const Wish& wish) const;
    // Refuses a person as soon as he is chosen, where the goal does.
    virtual void CheckChosen(const Wish&, const Person&) const {}
    // The policies for a valid wish: for its amount, else for its budget.
    Proposal Calculate(const Wish& wish) const;
    virtual Outcome OutcomeOf(const Wish& wish, const Proposal& proposal) const;
    // The amount for which the goal would propose these policies, where a budget was asked for and this amount reached.
    virtual Money AskedFor(const Proposal&, Money reached) const { return reached; }
    // The lines that the user has changed by hand, with what follows from that for the others.
    virtual Proposal FollowChanges(const Proposal& /*before*/, Proposal changed) const { return changed; }
    int GetHolderAge(const Wish& wish) const { return row.nearBirthday ? wish.Age(wish.holder) : wish.AgeLastBirthday(wish.holder); }

    // The dialog's fields below number and date, and the choices that they offer.
    virtual Fields Inputs() const = 0;
    virtual void Offer(Row, const Wish&) const {}
    virtual std::vector<Milestone> Milestones() const { return {}; }    // Those of a new combination.

    // The inputs that no column of their own keeps are stored in members and needs, and found there again.
    StoredGoal Keep(const Wish& wish, const Proposal& proposal) const;
    // The needs as the presentation tells them to the client: who named a budget has no amount but the one that it reaches.
    virtual std::vector<StoredGoal::Need> NeedsOnPaper(const Wish& wish, const Proposal& proposal) const;
    // Years come from the policies where they can: the needs have ages, and one of the birth dates may have been corrected since.
    virtual void Restore(const StoredGoal&, const Proposal&, Wish&) const {}

protected:
    virtual Proposal ForAmount(const Wish& wish, Money amount) const = 0;    // For 0, the least proposal.
    virtual Proposal ForBudget(const Wish& wish) const;
    // Completes the one need, which has the life assured and the amount, and whatever else the goal keeps. Ages that the user doesn't enter are
    // those at which the policies pay.
    virtual void KeepNeeds(const Wish& wish, const Proposal& proposal, StoredGoal& stored) const = 0;

    // The rules of Validate.
    void CheckDate(const Wish& wish) const;
    static void CheckEntered(const Person& person, const QString& message, const QString& field);
    static void CheckChild(const Wish& wish, const QString& message);
    static void CheckHolder(const Wish& wish);
    void CheckAges(const Wish& wish, plans::Years ages) const;
    static plans::Years EntryAgesOf(int plan);    // Its rates tell them; without rates, any age passes.
    void CheckAmount(const Wish& wish) const;
    // Refuses an age that is not among those offered, naming the first and the last.
    static void CheckOffered(int age, const std::vector<int>& offered, const QString& what, const QString& field);
    // Where a plan offers no terms because its rates are not loaded, names the rate that is missing.
    static void CheckRates(const Wish& wish, int plan, int term);

    // For an age or a number of years that follows from other inputs: `offered` gives what is proposed for 0, and else what these inputs leave of
    // the number that the user has typed. It comes back with the inputs that allow it.
    static void Propose(Row entry, const QStringList& inputs, const QString& column, const std::function<int(int typed)>& offered);
};

std::vector<int> Plus(std::vector<int> terms, int age);

const std::vector<std::unique_ptr<const Goal>>& Goals();
const Goal* FindGoal(int no);    // Null for a number without a goal.
QString GetCombinationCaption(int goal);

}
