#include "communication/sms/Subjects.h"
#include "communication/sms/Figures.h"
#include "platform/data/NamedValues.h"
#include "platform/system/Today.h"

namespace sms {
namespace {
enum class Topic { Premium, Interest, Policy, Deposit };
const QStringList topics{"Premium", "Interest", "Policy", "Deposit"};    // as the lines name them

struct Subject {
    size_t message;    // its place
    Topic topic;
    int key;                  // of the policy or deposit
    QDate since{}, upTo{};    // The message may ask for all that falls due between these days.
    QString note{};           // as WithNotes has added it
    QString policyNo{};       // Messages of former versions name no key, nor do those of some schedules.
};

QString LineAbout(Topic topic, int key, QDate since = {})
{
    return topics[int(topic)] + ' ' + QString::number(key) + (since.isValid() ? ' ' + since.toString(Qt::ISODate) : QString());
}

std::optional<Subject> SubjectIn(const QString& line, size_t message)
{
    static const QRegularExpression form("^(" + topics.join('|') + ") (\\d+)(?: (\\d{4}-\\d\\d-\\d\\d))?(?: (.+))?$"),
        former("^([PL]) (.+) (\\d{4}-\\d\\d-\\d\\d)(?: ([\\d.]+))?$");    // "P 957880892 2026-12-17 28124"
    const auto since = [](const QRegularExpressionMatch& found) { return QDate::fromString(found.captured(3), Qt::ISODate); };
    if (const QRegularExpressionMatch found = form.match(line); found.hasMatch())
        return Subject{message, Topic(topics.indexOf(found.captured(1))), found.captured(2).toInt(), since(found), {}, found.captured(4)};
    const QRegularExpressionMatch found = former.match(line);
    if (!found.hasMatch()) return {};
    const QString number = found.captured(2), sum = found.captured(4);
    return Subject{
        message, found.captured(1) == "L" ? Topic::Interest : Topic::Premium, 0, since(found), {}, sum.isEmpty() ? sum : sum + ' ' + number, number};
}

void AddSubjects(const QString& lines, size_t message, QDate written, std::vector<Subject>& subjects)
{
    for (const QString& line : lines.split('\n')) {
        std::optional<Subject> subject = SubjectIn(line, message);
        if (!subject) continue;
        // Interest that has fallen due since is asked for as well. Of premiums, OpenPremiums knows which of them the bank takes.
        if (subject->since.isValid()) subject->upTo = std::max(subject->since, subject->topic == Topic::Interest ? Today() : written);
        subjects.push_back(*subject);
    }
}

// What the book says today of the policies and deposits that messages are about.
class Facts {
public:
    explicit Facts(std::vector<Subject>& subjects);    // Those that name a policy by its number get its key.
    QString NoteOn(const Subject& subject) const;      // Empty: it isn't there any more.
    Standing StandingOf(const Subject& subject) const;

private:
    struct Policy {
        QString number, terms;
        std::map<QDate, Money> premiums{}, interest{};    // What is unpaid, by due date.

        const std::map<QDate, Money>& Dues(Topic topic) const { return topic == Topic::Interest ? interest : premiums; }
    };
    void ReadPolicies(std::vector<Subject>& subjects);
    void ReadDues(QDate upTo);
    void ReadDeposits(const QVariantList& keys);

    QHash<int, Policy> policies;
    QHash<int, QString> nextDues, deposits;
};

Facts::Facts(std::vector<Subject>& subjects)
{
    QVariantList told, paid;
    QDate upTo;
    for (const Subject& subject : subjects) {
        if (subject.topic == Topic::Policy) told << subject.key;
        if (subject.topic == Topic::Deposit) paid << subject.key;
        if (subject.upTo.isValid()) upTo = std::max({upTo, subject.upTo, Today()});
    }
    if (subjects.size() > size_t(paid.size())) ReadPolicies(subjects);
    if (upTo.isValid()) ReadDues(upTo);
    if (!told.isEmpty()) nextDues = NextDues(told);
    if (!paid.isEmpty()) ReadDeposits(paid);
}

void Facts::ReadPolicies(std::vector<Subject>& subjects)
{
    QVariantList keys;
    QStringList numbers;
    for (const Subject& subject : subjects) {
        if (!subject.policyNo.isEmpty()) numbers << subject.policyNo;
        if (subject.key && subject.topic != Topic::Deposit) keys << subject.key;
    }
    QHash<QString, int> keyOf;    // by the number in small letters
    RecordSet found(Db(), "select PolicyPropInternalNo, PolicyNo, Premium, Mode from PolicyProposal "
                          "where PolicyPropInternalNo in (:keys) or PolicyNo in (:numbers) union all "
                          "select OtherPolicyInternalNo, PolicyNo, Premium, Mode from OtherPolicy "
                          "where OtherPolicyInternalNo in (:keys) or PolicyNo in (:numbers)");
    found.Open({{"keys", keys}, {"numbers", numbers}});
    for (const Row& row : found.Rows()) {
        const int key = row.Int("PolicyPropInternalNo");
        const QString number = row.Text("PolicyNo");
        policies[key] = {number, row.Amount("Premium").ToText() + ' ' + row.Text("Mode")};
        if (!keyOf.contains(number.toLower())) keyOf[number.toLower()] = key;
    }
    for (Subject& subject : subjects)
        if (!subject.policyNo.isEmpty() && !policies.contains(subject.key)) subject.key = keyOf.value(subject.policyNo.toLower(), subject.key);
}

void Facts::ReadDues(QDate upTo)
{
    RecordSet dues(Db(),
                   "select 'P' as Kind, p.PolicyPropInternalNo, d.DueDate, d.PremiumAmount as Amount from PolicyProposal as p "
                   "join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                   "join PremiumDue as d on d.PolicyPropInternalNo = p.PolicyPropInternalNo where p.PolicyPropInternalNo in (:policies) "
                   "and d.DueDate <= :upTo and d.PremiumAmount > coalesce(d.AdjustAmount, 0) and " +
                       plans::OwesPremiums() +
                       " union all select 'L', p.PolicyPropInternalNo, d.DueDate, d.Amount from PolicyProposal as p "
                       "join Loan as l on l.PolicyPropInternalNo = p.PolicyPropInternalNo "
                       "join LoanInterestDue as d on d.LoanInternalNo = l.LoanInternalNo where p.PolicyPropInternalNo in (:policies) "
                       "and d.DueDate <= :upTo and p.PolicyStatus not in ('C', 'S') and d.InterestPaymentInternalNo is null and p.EndedOn is null "
                       "union all select 'P', OtherPolicyInternalNo, DueDate, Premium from OtherPolicyPremium "
                       "where OtherPolicyInternalNo in (:policies) and DueDate <= :upTo and OtherPremiumDepositInternalNo is null");
    QVariantList keys;
    for (const int key : policies.keys()) keys << key;
    dues.Open({{"policies", keys}, {"upTo", upTo}, {"today", Today()}});
    for (const Row& due : dues.Rows()) {
        Policy& policy = policies[due.Int("PolicyPropInternalNo")];
        (due.Text("Kind") == "L" ? policy.interest : policy.premiums)[due.Date("DueDate")] += due.Amount("Amount");
    }
}

void Facts::ReadDeposits(const QVariantList& keys)
{
    RecordSet found(Db(),
                    "select d.PremiumDepositInternalNo as Deposit, t.Date, p.PolicyNo, d.PremiumAmount + d.AdjustmentInDeposit + d.LateFee + "
                    "d.OtherAmount + coalesce(d.ServiceTax, 0) + coalesce(d.LateFeeServiceTax, 0) as Amount from PremiumDeposit as d "
                    "join InsuranceTransaction as t on t.TransactionInternalNo = d.PremiumDepositInternalNo "
                    "join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                    "where d.PremiumDepositInternalNo in (:deposits) and d.BounceDate is null "
                    "union all select d.OtherPremiumDepositInternalNo, t.Date, p.PolicyNo, d.PremiumAmount + d.LateFee + d.OtherAmount "
                    "from OtherPremiumDeposit as d join InsuranceTransaction as t on t.TransactionInternalNo = d.OtherPremiumDepositInternalNo "
                    "join OtherPolicy as p on p.OtherPolicyInternalNo = d.OtherPolicyInternalNo "
                    "where d.OtherPremiumDepositInternalNo in (:deposits) "
                    "union all select d.InterestPaymentInternalNo, t.Date, p.PolicyNo, d.InterestAmount + d.Principal from InterestPayment as d "
                    "join InsuranceTransaction as t on t.TransactionInternalNo = d.InterestPaymentInternalNo "
                    "join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                    "where d.InterestPaymentInternalNo in (:deposits)");
    found.Open({{"deposits", keys}});
    for (const Row& row : found.Rows())
        deposits[row.Int("Deposit")] = QStringList{row.Amount("Amount").ToText(), PlainText(row.Date("Date")), row.Text("PolicyNo")}.join(' ');
}

Money SumUpTo(const std::map<QDate, Money>& dues, QDate day)
{
    Money sum;
    for (const auto& [due, amount] : dues)
        if (due <= day) sum += amount;
    return sum;
}

QString Facts::NoteOn(const Subject& subject) const
{
    if (subject.topic == Topic::Deposit) return deposits.value(subject.key).trimmed();
    const auto policy = policies.constFind(subject.key);
    if (policy == policies.cend()) return {};
    const QString figures = subject.topic == Topic::Policy ? policy->terms + ' ' + nextDues.value(subject.key)
                                                           : SumUpTo(policy->Dues(subject.topic), subject.upTo).ToText();
    return (figures + ' ' + policy->number).trimmed();
}

Standing Facts::StandingOf(const Subject& subject) const
{
    const QString note = NoteOn(subject);
    const bool isSame = note == subject.note;
    if (subject.topic == Topic::Deposit && isSame) return Standing::Right;    // A message may also tell that the cheque has come back.
    if (note.isEmpty()) return subject.key ? Standing::Gone : Standing::Changed;
    if (!subject.since.isValid()) return isSame ? Standing::Right : Standing::Changed;
    const std::map<QDate, Money>& dues = policies.constFind(subject.key)->Dues(subject.topic);
    if (dues.empty() || dues.begin()->first > subject.upTo) return Standing::Settled;
    const bool isPaidInPart = dues.begin()->first > subject.since;
    return isPaidInPart || !(isSame || subject.note.isEmpty()) ? Standing::Changed : Standing::Right;
}

// A schedule names its dues by member, policy and date, and asks for each of them by a message of its own. The policy is its key, or its number where
// the list gives no key.
std::vector<Subject> SubjectsOf(const std::vector<Row>& messages)
{
    std::vector<Subject> subjects;
    for (size_t place = 0; place < messages.size(); ++place) {
        const Row& message = messages[place];
        const QString type = message.Text("Type"), lines = message.Text("Subject");
        if (!message.Has("SMSScheduleID")) AddSubjects(lines, place, message.Value("QueuedOn").toDateTime().date(), subjects);
        if (type != "P" && type != "L") continue;
        for (const QString& line : lines.split('\n', Qt::SkipEmptyParts)) {
            const QDate day = QDate::fromString(line.section(' ', -1), Qt::ISODate);
            if (const QString policy = line.section(' ', 1, -2); !policy.isEmpty() && day.isValid())
                subjects.push_back({place, type == "L" ? Topic::Interest : Topic::Premium, policy.toInt(), day, day, {}, policy});
        }
    }
    return subjects;
}
}

QString AboutPremium(int policy, QDate unpaidSince)
{
    return policy && unpaidSince.isValid() ? LineAbout(Topic::Premium, policy, unpaidSince) : QString();
}

QString AboutInterest(int policy, QDate unpaidSince)
{
    return policy && unpaidSince.isValid() ? LineAbout(Topic::Interest, policy, unpaidSince) : QString();
}

QString AboutPolicy(int policy) { return policy ? LineAbout(Topic::Policy, policy) : QString(); }
QString AboutDeposit(int key) { return key ? LineAbout(Topic::Deposit, key) : QString(); }

std::vector<Message> WithNotes(std::vector<Message> messages)
{
    std::vector<Subject> subjects;
    for (size_t place = 0; place < messages.size(); ++place)
        if (!messages[place].schedule) AddSubjects(messages[place].subject, place, Today(), subjects);
    const Facts facts(subjects);
    for (const Subject& subject : subjects) messages[subject.message].subject.clear();
    for (const Subject& subject : subjects) {
        QString& lines = messages[subject.message].subject;
        if (!lines.isEmpty()) lines += '\n';
        lines += (LineAbout(subject.topic, subject.key, subject.since) + ' ' + facts.NoteOn(subject)).trimmed();
    }
    return messages;
}

std::vector<Standing> StandingsOf(const std::vector<Row>& messages)
{
    std::vector<Subject> subjects = SubjectsOf(messages);
    const Facts facts(subjects);
    const auto written = [&](const Subject& subject) { return messages[subject.message].Value("QueuedOn").toDateTime().date(); };
    QVariantList waiting;    // Policies whose late fee or debit may be another one by now.
    for (const Subject& subject : subjects)
        if (subject.key && subject.topic == Topic::Premium && written(subject) < Today()) waiting << subject.key;
    const OpenPremiums premiums(waiting, Today());

    std::vector<std::optional<Standing>> standings(messages.size());
    for (const Subject& subject : subjects) {
        Standing standing = facts.StandingOf(subject);
        if (standing == Standing::Right && subject.topic == Topic::Premium && premiums.HaveChanged(subject.key, subject.since, written(subject)))
            standing = Standing::Changed;
        // Of the dues of one message, some may be paid.
        std::optional<Standing>& all = standings[subject.message];
        all = all.value_or(standing) == standing ? standing : Standing::Changed;
    }
    std::vector<Standing> result;
    for (const std::optional<Standing>& standing : standings) result.push_back(standing.value_or(Standing::Right));
    return result;
}

}
