#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "ledger/PlainAccount.h"
#include "plans/premium/Arrears.h"
#include "transactions/claims/Claims.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/deposits/FupUpdates.h"
#include "transactions/deposits/RandomHistories.h"

// What a client pays over the years, as agents enter it: late, with slips that are put right, deleted and entered again, with cheques that come back
// and terms that change. Held against a plain account of the papers.
class RandomPayments : public RandomHistories {
protected:
    using Paper = plain::Paper;
    char AnyMode() { return "YHQE"[Below(4)]; }

    // Sold lately, with the first premium, or taken over with the first unpaid one as the insurer's paper has it.
    void Sell()
    {
        const bool isNew = Below(2);
        policy = {};
        policy.terms = {.mode = AnyMode(), .term = 20, .years = 20, .premium = 10'000};
        const int months = policy.terms.Months();
        policy.begun = Today().addDays(-Below(isNew ? 400 : 2'000));
        policy.firstUnpaid = policy.begun.addMonths(months);
        for (const QDate unpaid = Today().addMonths(-Below(30)); !isNew && policy.firstUnpaid < unpaid;)
            policy.firstUnpaid = policy.firstUnpaid.addMonths(months);
        isNew ? EnterAsProposed() : TakeOver();
        Tell(QString("begun %1, %2, unpaid %3").arg(FormatDate(policy.begun), QChar(policy.terms.mode), FormatDate(policy.firstUnpaid)));
    }
    // Perhaps with a lower premium later on.
    void TakeOver()
    {
        key = AddPolicy(policy.begun, policy.firstUnpaid, QString(policy.terms.mode));
        if (Below(3)) return;
        policy.terms.later = 8'000;
        policy.terms.laterFrom = policy.firstUnpaid.addMonths(policy.terms.Months() * (1 + Below(3)));
        db->Run("update PolicyProposal set Premium2 = 8000, Premium2DOC = :from where PolicyPropInternalNo = :policy",
                {{"from", policy.terms.laterFrom}, {"policy", key}});
        ledger::spPostPremiumDue(*db, {key});
        Tell("8000 from " + FormatDate(policy.terms.laterFrom));
    }
    // The first unpaid premium is left as the program proposes it, also where the mode or the date is put right later.
    void EnterAsProposed()
    {
        const QString mode(policy.terms.mode), wrongMode = Below(4) ? mode : QString(AnyMode());
        const QDate wrongDay = Below(4) ? policy.begun : policy.begun.addYears(Below(2) ? 1 : -1);
        EntityModule module(*db, Policy());
        Enter(module, "95899900" + QString::number(++policies), wrongDay);
        Fill(module, {{"Mode", wrongMode}, {"Premium", 10'000}});
        module.FormSave();
        key = module.Key().toInt();
        if (wrongMode == mode && wrongDay == policy.begun) return;
        Tell("entered with " + wrongMode + ' ' + FormatDate(wrongDay));
        Do("put right", [&] { PutRight({{"Date", policy.begun}, {"Mode", mode}, {"Premium", 10'000}}); });
    }
    // Types the first unpaid premium only where the program asks about it.
    void PutRight(const Values& values)
    {
        EntityModule module(*db, Policy());
        module.FormShowRecord(key);
        Fill(module, values);
        reader.isAsked = false;
        const QString refusal = Save(module);
        if (!refusal.isEmpty() && !refusal.contains("enter an F. U. P.")) throw DatabaseError{refusal};
        if (!reader.isAsked && refusal.isEmpty()) return;
        Fill(module, {{"LastUnPaidPremium", policy.firstUnpaid}});
        module.FormSave();
    }

    // As it stood before a paper was entered.
    plain::Policy Before(int paper) const
    {
        plain::Policy then = policy;
        then.papers.erase(std::ranges::find(then.papers, paper, &Paper::key), then.papers.end());
        return then;
    }
    // The premiums as the receipts tell of them.
    std::vector<plain::Premium> Premiums(int before = INT_MAX) const { return Reckon(Before(before), plain::Returned::PaidAnew).premiums; }
    // A cheque came back for premiums before others that are paid. No conversion is tried until they are paid, too.
    bool HasGap() const
    {
        std::vector<plain::Premium> premiums = Premiums();
        return plain::FirstUnpaid(premiums) < plain::AfterLastPaid(premiums);
    }
    int Owed(QDate day, int before = INT_MAX) const
    {
        return int(std::ranges::count_if(Reckon(Before(before)).premiums, [&](const plain::Premium& p) { return !p.paidBy && p.due <= day; }));
    }
    static QString Shown(int count, Money premium, Money fee) { return QString("%1 for %2 + %3").arg(count).arg(premium.ToText(), fee.ToText()); }
    // "2 for 20000 + 475": so many unpaid premiums with their late fee. That is reckoned on all from the first unpaid one on.
    QString Price(QDate day, int count, int before = INT_MAX) const
    {
        std::vector<plain::Premium> premiums = Premiums(before);
        premiums.erase(premiums.begin(), plain::FirstUnpaid(premiums));
        if (premiums.empty()) return Shown(0, {}, {});
        plans::TPolicyDetail terms;
        terms.DOC = policy.begun;
        terms.AsOnDate = day;
        terms.Mode = QString(premiums[0].terms.mode);
        std::vector<plans::Flow> dues;
        for (const plain::Premium& p : premiums) dues.push_back({p.due, p.amount});
        const std::vector<Money> fees = CalcLateFees(*plans::FindPlan(814), terms, dues);
        Money premium, fee;
        int paid = 0;
        for (size_t i = 0; i < premiums.size() && paid < count; ++i) {
            if (premiums[i].paidBy) continue;
            premium += dues[i].Amount;
            fee += fees[i];
            ++paid;
        }
        return Shown(paid, premium, fee);
    }
    static QString Price(EntityModule& deposit)
    {
        const Row d = deposit.Set().Current();
        return Shown(d.Int("NoOfInstallment"), d.Amount("PremiumAmount"), d.Amount("LateFee"));
    }
    QString StoredPrice(int deposit)
    {
        EntityModule module(*db, PremiumDeposit());
        module.FormShowRecord(deposit);
        return Price(module);
    }

    // Whether the dialog opens a deposit of that day rather than begin one.
    bool HasPaid(QDate day) const
    {
        bool hasPaid = false;
        for (const Paper& paper : policy.papers)
            hasPaid = paper.kind != Paper::Conversion && (hasPaid || (paper.kind == Paper::Deposit && !paper.isTold && paper.date == day));
        return hasPaid;
    }
    void Pay()
    {
        const QDate day = Today().addDays(Below(2) ? 0 : -Below(10));
        const int owed = Owed(day), payable = Owed(day.addMonths(2));
        if (!payable || HasPaid(day)) return;
        const int count = owed && Below(2) ? owed : 1 + Below(payable);
        EntityModule module(*db, PremiumDeposit());
        if (Done(QString("pays %1 on %2").arg(count).arg(FormatDate(day)), [&] {
                Begin(module, {{"Date", day}, {policyKey, key}});
                Expect("deposit", module.IsNew() ? "new" : "stored", "new");
                Expect("proposed", Price(module), Price(day, owed));
                Fill(module, {{"NoOfInstallment", count}});
                Expect("typed", Price(module), Price(day, count));
                module.FormSave();
            }))
            policy.papers.push_back({.kind = Paper::Deposit, .key = module.Key().toInt(), .date = day, .instalments = count});
    }

    bool IsLevel() const { return !policy.terms.later && !std::ranges::count(policy.papers, Paper::Conversion, &Paper::kind); }
    // Later receipts would be for the premiums of a returned cheque, which may have another price. That isn't refused.
    bool WouldMoveReceipts(const Paper& paper) const
    {
        const auto latest =
            std::find_if(policy.papers.rbegin(), policy.papers.rend(), [](const Paper& p) { return p.isTold || p.kind == Paper::Return; });
        const bool hasReturn = latest != policy.papers.rend() && latest->kind == Paper::Return;
        return hasReturn && !IsLevel() &&
               std::ranges::any_of(policy.papers, [&](const Paper& p) { return p.kind == Paper::Deposit && p.key > paper.key; });
    }
    // One that has paid something, and that no file of the insurer has followed. Nor has a returned cheque where the premium changes: corrections
    // that would leave later receipts with another price are refused only as long as none came back.
    Paper* AnyDeposit()
    {
        const bool isLevel = IsLevel();
        std::vector<Paper*> deposits;
        for (Paper& paper : policy.papers) {
            if (paper.isTold || (paper.kind == Paper::Return && !isLevel)) deposits.clear();
            if (paper.kind == Paper::Deposit && !paper.isTold && !paper.isReturned) deposits.push_back(&paper);
        }
        return deposits.empty() ? nullptr : deposits[size_t(Below(int(deposits.size())))];
    }
    // Premiums beyond the day of a later conversion were paid on the old terms. Once the cheque is back, they fall due on the new ones.
    bool ArePaidBeyondAConversion() const
    {
        return std::ranges::any_of(Premiums(), [&](const plain::Premium& p) {
            return p.paidBy && std::ranges::any_of(policy.papers, [&](const Paper& paper) {
                       return paper.kind == Paper::Conversion && paper.key > p.paidBy && paper.date <= p.due;
                   });
        });
    }
    void ReturnCheque(Paper& paper)
    {
        if (ArePaidBeyondAConversion()) return;
        const int deposit = paper.key;
        if (!Done(QString("cheque of %1 returned").arg(deposit), Putting(PremiumDeposit(), deposit, {{"BounceDate", Today()}}))) return;
        paper.isReturned = true;
        policy.papers.push_back({.kind = Paper::Return, .key = deposit});
    }
    void Delete(Paper& paper)
    {
        if (WouldMoveReceipts(paper)) return;
        const int deposit = paper.key;
        if (Done(QString("deletes %1").arg(deposit), Deleting(PremiumDeposit(), deposit)))
            std::erase_if(policy.papers, [&](const Paper& one) { return one.key == deposit; });
    }
    void CorrectNumber(Paper& paper)
    {
        if (WouldMoveReceipts(paper)) return;
        const int count = paper.instalments == 1 ? 2 + Below(3) : 1;
        if (!Done(QString("corrects %1 to %2 premiums").arg(paper.key).arg(count),
                  Putting(PremiumDeposit(), paper.key, {{"NoOfInstallment", count}})))
            return;
        paper.instalments = count;
        Expect("with the right number", StoredPrice(paper.key), Price(paper.date, count, paper.key));
    }
    // What was paid for other premiums than the deposit has now stays as the receipt says.
    void CorrectDate(Paper& paper)
    {
        const bool followsDay = StoredPrice(paper.key) == Price(paper.date, paper.instalments, paper.key);
        const QDate day = std::min(Today(), paper.date.addDays(Below(60) - 40));
        if (!Done(QString("corrects %1 to %2").arg(paper.key).arg(FormatDate(day)), Putting(PremiumDeposit(), paper.key, {{"Date", day}}))) return;
        paper.date = day;
        if (followsDay) Expect("with the right date", StoredPrice(paper.key), Price(day, paper.instalments, paper.key));
    }
    // It is saved for another policy by mistake, and given back.
    void MoveAway(Paper& paper)
    {
        const bool isAhead = paper.instalments > Owed(paper.date, paper.key);
        if (isAhead || std::ranges::count(policy.papers, Paper::Return, &Paper::kind)) return;    // It may be refused then.
        const auto give = [&](int to) { return Putting(PremiumDeposit(), paper.key, {{policyKey, to}, {"NoOfInstallment", paper.instalments}}); };
        const QString before = StoredPrice(paper.key);
        const bool isOwnPrice = before == Price(paper.date, paper.instalments, paper.key);
        if (!Done(QString("moves %1 to another policy").arg(paper.key), give(other))) return;
        Do("moves it back", give(key));
        if (isOwnPrice) Expect("moved back", StoredPrice(paper.key), before);
    }
    void CorrectDeposit()
    {
        Paper* paper = AnyDeposit();
        if (!paper) return;
        using Step = void (RandomPayments::*)(Paper&);
        constexpr std::array<Step, 6> steps{&RandomPayments::ReturnCheque, &RandomPayments::ReturnCheque,  &RandomPayments::Delete,
                                            &RandomPayments::MoveAway,     &RandomPayments::CorrectNumber, &RandomPayments::CorrectDate};
        (this->*steps[size_t(Below(int(steps.size())))])(*paper);
    }

    void Convert()
    {
        if (HasGap()) return;
        const char any = AnyMode(), mode = any == Reckon(policy).Now().mode ? 0 : any;    // Or the premium alone changes.
        const int premium = 3'000 + 100 * Below(50);
        EntityModule module(*db, Conversion());
        QDate day;
        if (Done(QString("converts to %1 at %2").arg(QChar(any)).arg(premium), [&] {
                Begin(module, {{policyKey, key}});
                if (!module.IsNew()) throw Abort{};    // There is one of the day proposed.
                if (mode) Fill(module, {{"Mode", QString(mode)}});
                Fill(module, {{"Premium", premium}});
                day = module.Set("InsuranceTransaction").Current().Date("Date");
                module.FormSave();
            }))
            policy.papers.push_back({.kind = Paper::Conversion, .key = module.Key().toInt(), .date = day, .mode = mode, .premium = premium});
    }
    void CorrectConversion()
    {
        const auto latest = std::ranges::find(policy.papers.rbegin(), policy.papers.rend(), Paper::Conversion, &Paper::kind);
        if (latest == policy.papers.rend() || HasGap()) return;
        const int premium = 3'000 + 100 * Below(50);
        if (Below(2)) {
            if (Done("deletes the conversion", Deleting(Conversion(), latest->key))) policy.papers.erase(std::next(latest).base());
        } else if (Done(QString("converts at %1").arg(premium), Putting(Conversion(), latest->key, {{"Premium", premium}}))) {
            latest->premium = premium;
        }
    }

    // A line of a commission bill pays the premiums up to its own. After a slip the program names the deposit, and that is put right, too.
    void EnterCommission()
    {
        std::vector<plain::Premium> premiums = Reckon(policy).premiums;
        const int owed = Owed(Today());
        if (!owed) return;
        const int wrong = 1 + Below(owed), right = Below(2) ? wrong : Below(wrong);
        const auto first = plain::FirstUnpaid(premiums);
        const QDate day = first[wrong - 1].due;
        if (std::ranges::any_of(policy.papers, [&](const Paper& paper) { return paper.kind == Paper::Deposit && paper.date >= day; })) return;
        EntityModule bill(*db, CommissionReceipt(dialogs));
        if (!Done(QString("commission on %1").arg(FormatDate(day)), [&] {
                Begin(bill, {{"AgencyInternalNo", agency},
                             {"Month", QLocale::c().toString(Today(), "MMM").toUpper()},
                             {"Year", Today().year()},
                             {"ReceivedOn", Today()}});
                RecordSet& lines = bill.Set("CommissionDetail");
                const Row line = lines.Add();
                line[policyKey] = key;
                line["DueDate"] = day;
                lines.Post(line);
                if (!right)
                    lines.Remove(line);
                else if (right < wrong)
                    line["DueDate"] = first[right - 1].due;
                reader.said.clear();
                bill.FormSave();
                bill.entity.saved(bill.Set().Current());
            }))
            return;
        const int deposit = db->Int("select max(PremiumDepositInternalNo) from PremiumDeposit");
        const bool isNamed = !reader.said.filter("stay deposited").isEmpty();
        if (isNamed && !right) Do("deletes the deposit", Deleting(PremiumDeposit(), deposit));
        if (isNamed && right) Do(QString("corrects it to %1 premiums").arg(right), Putting(PremiumDeposit(), deposit, {{"NoOfInstallment", right}}));
        ledger::spdcommissionreceipt(*db, bill.Key());
        if (!right) return;
        policy.papers.push_back({.kind = Paper::Deposit, .key = deposit, .date = day, .instalments = right});
        Expect("deposit of the bill", StoredPrice(deposit), Price(day, right, deposit));
    }

    // The insurer tells which premium is the first unpaid one. Where the program has the same, that is news only after a returned cheque.
    void ReadFile()
    {
        const int owed = Owed(Today().addDays(-1));
        if (!owed) return;
        const int count = Below(1 + owed);
        std::vector<plain::Premium> premiums = Reckon(policy).premiums;
        const auto next = plain::FirstUnpaid(premiums) + count;
        if (next == premiums.end()) return;
        QStringList skipped;
        if (Done("file: unpaid " + FormatDate(next->due), [&] { skipped = SaveFupUpdates({{key, next->due}}); }) && skipped.isEmpty())
            policy.papers.push_back({.kind = Paper::Deposit,
                                     .key = count ? db->Int("select max(PremiumDepositInternalNo) from PremiumDeposit") : 0,
                                     .date = Today(),
                                     .instalments = count,
                                     .isTold = true});
    }

    // A premium is paid while the policy has a wrong commencement. A receipt keeps the price that a second premium had on the wrong date, and
    // premiums whose day a short month had cut come back to their own, so neither is tried.
    void PayDuringASlip()
    {
        if (policy.terms.later || policy.begun.day() > 28) return;
        const QDate wrong = Below(2) ? policy.begun.addYears(Below(2) ? 1 : -1) : policy.begun.addDays(Below(20) - 10);
        if (!Done("Comm. Date " + FormatDate(wrong), [&] { PutRight({{"Date", wrong}}); })) return;
        isUnchecked = true;
        Pay();
        isUnchecked = false;
        Do("Comm. Date " + FormatDate(policy.begun), [&] { PutRight({{"Date", policy.begun}}); });
    }

    void Live()
    {
        SetDay(Today().addDays(Below(4) ? Below(150) : 0));
        ledger::SetStatus(*db);
        using Step = void (RandomPayments::*)();
        constexpr std::array<Step, 5> others{&RandomPayments::Convert, &RandomPayments::CorrectConversion, &RandomPayments::EnterCommission,
                                             &RandomPayments::ReadFile, &RandomPayments::PayDuringASlip};
        const int what = Below(12);
        what < 5 ? Pay() : what < 8 ? CorrectDeposit() : (this->*others[size_t(Below(5))])();
        Check();
    }

    void Check()
    {
        Expect("first unpaid", FormatDate(GetFirstUnpaidDueDate(key)), FormatDate(Reckon(policy).Unpaid()));
        const plans::Arrears listed = plans::GetArrears(plans::ReadUnpaidPolicies({key}, Today()).value(key), Today());
        Expect("lists and letters", Shown(listed.Count, listed.Premiums, listed.LateFee), Price(Today(), Owed(Today())));
        std::map<int, int> paid = Reckon(policy, plain::Returned::PaidAnew).receipts;
        QStringList receipts;
        for (const Paper& paper : policy.papers)
            if (paper.kind == Paper::Deposit && !paper.isReturned && !paper.isTold) receipts << QString("%1 %2").arg(paper.key).arg(paid[paper.key]);
        Expect("receipts", Receipts("PremiumDeposit", QString("PolicyPropInternalNo = %1 and BounceDate is null and PaidWhenDue = 0").arg(key)),
               receipts.join(", "));
    }

    struct Reader : Answers {
        bool PassesOver(const std::vector<Objection>& objections) override
        {
            isAsked |= std::ranges::any_of(objections, [](const Objection& one) { return one.full.contains("the F. U. P. is"); });
            return true;
        }
        bool isAsked = false;
    } reader;
    Dialogs dialogs;
    plain::Policy policy;
    int key = 0, other = 0;
};
INSTANTIATE_TEST_SUITE_P(BuiltIn, RandomPayments, testing::Values(Engine::BuiltIn));

TEST_P(RandomPayments, CostWhatThePapersTell)
{
    Play(
        30,
        [&] {
            SetDay({2025, 1, 1});
            other = AddPolicy({2020, 3, 15}, {2022, 3, 15}, "E");
            Sell();
        },
        [&] { Live(); });
}
