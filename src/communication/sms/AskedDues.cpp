#include "communication/sms/AskedDues.h"
#include "communication/sms/Figures.h"
#include "communication/sms/Templates.h"
#include "core/People.h"
#include "platform/system/Today.h"

namespace sms {
namespace {

struct AskedDue {
    size_t message;            // its place
    QString kind, policyNo;    // P for a premium, L for the interest of a loan
    QDate since, upTo;         // The message may ask for all that falls due between these days.
    QString sum{};             // as WithSums has noted it
};

// The lines are like "P 957880892 2026-12-17", with or without a sum.
void AddDuesIn(const QString& subject, size_t message, QDate written, std::vector<AskedDue>& dues)
{
    static const QRegularExpression form("^([PL]) (.+) (\\d{4}-\\d\\d-\\d\\d)(?: ([\\d.]+))?$", QRegularExpression::MultilineOption);
    for (auto lines = form.globalMatch(subject); lines.hasNext();) {
        const QRegularExpressionMatch line = lines.next();
        const QString kind = line.captured(1);
        const QDate since = QDate::fromString(line.captured(3), Qt::ISODate);
        // Interest that has fallen due since is asked for as well. Of premiums, FiguresSince knows which of them the bank takes.
        const QDate upTo = std::max(since, kind == "L" ? Today() : written);
        dues.push_back({message, kind, line.captured(2), since, upTo, line.captured(4)});
    }
}

// What is unpaid on a policy, by due date. That of another insurer has no key here.
struct Unpaid {
    int policy = 0;
    std::map<QDate, Money> premiums{}, interest{};

    const std::map<QDate, Money>& Of(const QString& kind) const { return kind == "L" ? interest : premiums; }
};

class UnpaidPolicies {
public:
    explicit UnpaidPolicies(const std::vector<AskedDue>& asked);
    const Unpaid* Find(const QString& policyNo) const
    {
        const auto found = byNumber.constFind(policyNo.toLower());
        return found == byNumber.cend() ? nullptr : &*found;
    }

private:
    QHash<QString, Unpaid> byNumber;    // in small letters
};

UnpaidPolicies::UnpaidPolicies(const std::vector<AskedDue>& asked)
{
    if (asked.empty()) return;
    QSet<QString> numbers;
    QDate upTo = Today();
    for (const AskedDue& due : asked) {
        numbers << due.policyNo;
        upTo = std::max(upTo, due.upTo);
    }
    QVariantList policies, others;
    QHash<int, QString> numberOf, numberOfOther;
    QSqlQuery found = Db().Run("select PolicyNo, PolicyPropInternalNo, 0 from PolicyProposal where PolicyNo in (:numbers) union all "
                               "select PolicyNo, OtherPolicyInternalNo, 1 from OtherPolicy where PolicyNo in (:numbers)",
                               {{"numbers", QStringList(numbers.values())}});
    while (found.next()) {
        const QString number = found.value(0).toString().toLower();
        const bool isOther = found.value(2).toBool();
        (isOther ? others : policies) << found.value(1).toInt();
        (isOther ? numberOfOther : numberOf)[found.value(1).toInt()] = number;
        Unpaid& policy = byNumber[number];
        if (!isOther) policy.policy = found.value(1).toInt();
    }
    RecordSet dues(Db(), "select 'P' as Kind, p.PolicyPropInternalNo, d.DueDate, d.PremiumAmount as Amount from PolicyProposal as p "
                         "join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                         "join PremiumDue as d on d.PolicyPropInternalNo = p.PolicyPropInternalNo where p.PolicyPropInternalNo in (:policies) "
                         "and d.DueDate <= :upTo and d.PremiumAmount > coalesce(d.AdjustAmount, 0) and " +
                             plans::OwesPremiums() + "and not " + isLeftToClaim +
                             " union all select 'L', p.PolicyPropInternalNo, d.DueDate, d.Amount from PolicyProposal as p "
                             "join Loan as l on l.PolicyPropInternalNo = p.PolicyPropInternalNo "
                             "join LoanInterestDue as d on d.LoanInternalNo = l.LoanInternalNo where p.PolicyPropInternalNo in (:policies) "
                             "and d.DueDate <= :upTo and p.PolicyStatus not in ('C', 'S') and d.InterestPaymentInternalNo is null and not " +
                             isLeftToClaim +
                             " union all select 'O', OtherPolicyInternalNo, DueDate, Premium from OtherPolicyPremium "
                             "where OtherPolicyInternalNo in (:others) and DueDate <= :upTo and OtherPremiumDepositInternalNo is null");
    dues.Open({{"policies", policies}, {"others", others}, {"upTo", upTo}, {"today", Today()}});
    for (const Row& due : dues.Rows()) {
        const int key = due.Int("PolicyPropInternalNo");
        Unpaid& policy = byNumber[due.Text("Kind") == "O" ? numberOfOther[key] : numberOf[key]];
        (due.Text("Kind") == "L" ? policy.interest : policy.premiums)[due.Date("DueDate")] += due.Amount("Amount");
    }
}

Money SumUpTo(const std::map<QDate, Money>& dues, QDate day)
{
    Money sum;
    for (const auto& [due, amount] : dues)
        if (due <= day) sum += amount;
    return sum;
}

Standing StandingOf(const AskedDue& asked, const Unpaid* policy)
{
    if (!policy) return Standing::Changed;    // Its number was put right, or it was deleted.
    const std::map<QDate, Money>& dues = policy->Of(asked.kind);
    if (dues.empty() || dues.begin()->first > asked.upTo) return Standing::Settled;
    const bool isPaidInPart = dues.begin()->first > asked.since;
    return isPaidInPart || (!asked.sum.isEmpty() && SumUpTo(dues, asked.upTo) != Money::FromText(asked.sum)) ? Standing::Changed : Standing::Right;
}

// A schedule names its dues by member, policy and date, and asks for each of them by a message of its own.
std::vector<AskedDue> DuesOf(const std::vector<Row>& messages)
{
    std::vector<AskedDue> dues;
    std::vector<std::pair<int, AskedDue>> scheduled;    // by the keys of their policies
    QVariantList policies;
    for (size_t place = 0; place < messages.size(); ++place) {
        const Row& message = messages[place];
        const QString type = message.Text("Type"), subject = message.Text("Subject");
        if (!message.Has("SMSScheduleID")) AddDuesIn(subject, place, message.Value("QueuedOn").toDateTime().date(), dues);
        if (type != "P" && type != "L") continue;
        for (const QString& line : subject.split('\n', Qt::SkipEmptyParts)) {
            const int policy = line.section(' ', 1, -2).toInt();
            const QDate day = QDate::fromString(line.section(' ', -1), Qt::ISODate);
            policies << policy;
            scheduled.push_back({policy, {place, type, {}, day, day}});
        }
    }
    if (scheduled.empty()) return dues;
    QHash<int, QString> numbers;
    QSqlQuery found =
        Db().Run("select PolicyPropInternalNo, PolicyNo from PolicyProposal where PolicyPropInternalNo in (:policies)", {{"policies", policies}});
    while (found.next()) numbers[found.value(0).toInt()] = found.value(1).toString();
    for (auto& [policy, due] : scheduled)
        if (due.policyNo = numbers.value(policy); !due.policyNo.isEmpty()) dues.push_back(due);
    return dues;
}
}

std::vector<Message> WithSums(std::vector<Message> messages)
{
    std::vector<AskedDue> asked;
    for (size_t place = 0; place < messages.size(); ++place)
        if (!messages[place].schedule) AddDuesIn(messages[place].subject, place, Today(), asked);
    const UnpaidPolicies policies(asked);
    for (const AskedDue& due : asked) messages[due.message].subject.clear();
    for (const AskedDue& due : asked) {
        QString& subject = messages[due.message].subject;
        if (!subject.isEmpty()) subject += '\n';
        subject += DueOn(due.kind[0].toLatin1(), due.policyNo, due.since);
        if (const Unpaid* policy = policies.Find(due.policyNo)) subject += ' ' + SumUpTo(policy->Of(due.kind), due.upTo).ToText();
    }
    return messages;
}

std::vector<Standing> StandingsOf(const std::vector<Row>& messages)
{
    const std::vector<AskedDue> asked = DuesOf(messages);
    const UnpaidPolicies policies(asked);
    const auto written = [&](const AskedDue& due) { return messages[due.message].Value("QueuedOn").toDateTime().date(); };
    QVariantList waiting;    // Policies whose late fee or debit may be another one by now.
    for (const AskedDue& due : asked)
        if (const Unpaid* policy = policies.Find(due.policyNo); policy && policy->policy && due.kind == "P" && written(due) < Today())
            waiting << policy->policy;
    const FiguresSince figures(waiting);

    std::vector<std::optional<Standing>> standings(messages.size());
    for (const AskedDue& due : asked) {
        const Unpaid* policy = policies.Find(due.policyNo);
        Standing standing = StandingOf(due, policy);
        if (standing == Standing::Right && due.kind == "P" && figures.HaveChanged(policy->policy, due.since, written(due)))
            standing = Standing::Changed;
        // Of the dues of one message, some may be paid.
        std::optional<Standing>& all = standings[due.message];
        all = all.value_or(standing) == standing ? standing : Standing::Changed;
    }
    std::vector<Standing> result;
    for (const std::optional<Standing>& standing : standings) result.push_back(standing.value_or(Standing::Right));
    return result;
}

}
