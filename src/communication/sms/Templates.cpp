#include "communication/sms/Templates.h"
#include "communication/ClientText.h"
#include "communication/sms/Figures.h"
#include "core/Amounts.h"
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "core/People.h"
#include "platform/entity/Entity.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Tr.h"

namespace sms {
namespace {
constexpr int ecsTemplate = 234;

QString FirstOf(const NamedValues& row, const QStringList& columns)
{
    for (const QString& column : columns)
        if (const QString text = row.Text(column).trimmed(); !text.isEmpty()) return text;
    return {};
}

QString ValueFor(const QString& field, const NamedValues& row)
{
    const QString text = ClientText(field, row.Value(field)), mode = row.Text(row.Knows("ShortMode") ? "ShortMode" : "Mode");
    if (field.compare("MaturityAmount", Qt::CaseInsensitive) == 0) {
        // "You get Rs.58000 Yearly": it isn't all that the policy pays.
        if (row.Value("IsPension").toBool()) return (text + ' ' + ClientText("AnnuityMode", row.Value("AnnuityMode"))).trimmed();
        // The paid-up share of a sum has paise, which no claim pays.
        return text.contains('.') ? ClientText(field, QVariant::fromValue(RoundAmount(row.Amount(field)))) : text;
    }
    if (field.compare("Mode", Qt::CaseInsensitive) != 0 || mode.size() != 1 || text == "ECS") return text;
    return row.Value("ECS").toBool() ? GetModeName(mode, true) : ClientText(field, mode);
}
}

TSMSMessage GetSMSTemplateById(int key)
{
    QSqlQuery found = Db().Run("select Message, AddSignature from SMS where SMSInternalNo = :key", {{"key", key}});
    return found.next() ? TSMSMessage{found.value(0).toString(), found.value(1).toBool()} : TSMSMessage{};
}

bool IsTyped(const QString& text, int templateKey) { return text.trimmed() != GetSMSTemplateById(templateKey).Message.trimmed(); }

Values TemplatesOf(int group, bool onlyInUse)
{
    Values names;
    QSqlQuery found = Db().Run("select Name, SMSInternalNo from SMS where SMSGroupInternalNo = :group and InUse >= :inUse order by Name",
                               {{"group", group}, {"inUse", onlyInUse}});
    while (found.next()) names.push_back({found.value(0).toString(), found.value(1).toInt()});
    return names;
}

QString Signed(const QString& text, bool addSignature)
{
    const QString signature = addSignature ? Setting("Signature") : QString();
    if (signature.isEmpty() || text.contains(". - " + signature) || text.endsWith(" - " + signature)) return text;
    static const QRegularExpression sentence("[.!?\\x{964}]$");    // or with the danda of Hindi
    return text + (text.contains(sentence) ? " - " : ". - ") + signature;
}

QString LengthText(const QString& text, const QString& unit)
{
    const qsizetype left = longestMessage - text.size();
    return Tr(QString("%1 char (%2%3)").arg(text.size()).arg(CountSms(text)).arg(unit)) + ", " +
           Tr(left < 0 ? "%1 too many" : "%1 left").arg(std::abs(left));
}

void RefuseTooLong(const QString& text, const QString& field)
{
    Refuse(text.size() > longestMessage,
           QString("With the signature the message has %1 characters, and an SMS holds %2").arg(text.size()).arg(longestMessage), field);
}

void ConfirmLength(const QString& text)
{
    const QString question = "This message is %1 char and will be treated as %2 sms. Do you really want to save?";
    if (CountSms(text) > 1 && !ask->Yes(question.arg(text.size()).arg(CountSms(text)))) throw Abort{};
}

QString FillTemplate(const QString& message, const NamedValues& row)
{
    static const QRegularExpression field("\\{([^{}]+)\\}");
    const InLanguage spoken(LanguageFor(message));    // not that of the screen
    QString filled;
    qsizetype at = 0;
    for (auto all = field.globalMatch(message); all.hasNext();) {
        const QRegularExpressionMatch found = all.next();
        if (!row.Knows(found.captured(1))) continue;
        filled += message.mid(at, found.capturedStart() - at) + ValueFor(found.captured(1), row);
        at = found.capturedEnd();
    }
    return filled + message.mid(at);
}

QString FieldWithoutValue(const QString& message, const NamedValues& row, FieldKind kind)
{
    static const QRegularExpression field("\\{([\\w\\p{L}\\p{M} ]+)\\}");
    for (auto all = field.globalMatch(message); all.hasNext();) {
        const QRegularExpressionMatch found = all.next();
        if (kind == KnownField && !row.Knows(found.captured(1))) continue;
        const QString value = row.Text(found.captured(1)).trimmed();
        if (value.isEmpty() || value == notAvailable) return found.captured();
    }
    return {};
}

void ConfirmFields(const std::vector<Message>& messages)
{
    const auto lacks = [](const Message& message) { return !message.lacks.isEmpty(); };
    const auto first = std::ranges::find_if(messages, lacks);
    if (first == messages.end()) return;
    const QString question = "%1 cannot be filled in for %2 message(s). Do you want to send?";
    if (!ask->Yes(question.arg(first->lacks).arg(std::ranges::count_if(messages, lacks)))) throw Abort{};
}

QString MobileOf(const NamedValues& row) { return FirstOf(row, {"Mobile", "Cellular", "MobileNo"}); }

Payers::Payers(Database& db)
{
    RecordSet lives(db, "select p.PolicyPropInternalNo, m.MemberInternalNo, m.Name, " + MobileOfMember() +
                            " as MobileNo from PolicyProposal as p join PolicyProposalHolder as life on life.PolicyPropInternalNo = "
                            "p.PolicyPropInternalNo join Member as m on m.MemberInternalNo = life.HolderInternalNo" +
                            JoinAddresses("m") + "where p.HolderInternalNo in " + peopleWhoDied +
                            " and p.EndedOn is null and m.DiedOn is null order by case life.Relationship when 'S' then 0 else 1 end, " +
                            BirthDateForAges("m") + " nulls last, m.MemberInternalNo");
    lives.Open();
    for (const Row& life : lives.Rows())
        if (const int policy = life.Int("PolicyPropInternalNo"); !inPlace.contains(policy)) inPlace[policy] = NamedValues(life);
}

void Payers::Address(NamedValues& row) const
{
    const auto payer = inPlace.constFind(row.Int("PolicyPropInternalNo"));
    if (payer == inPlace.cend()) return;
    for (const auto& [value, columns] : {std::pair("MemberInternalNo", QStringList{"MemberInternalNo"}),
                                         {"Name", {"Name", "MemberName", "HolderName"}},
                                         {"MobileNo", {"Mobile", "Cellular", "MobileNo"}}})
        for (const QString& column : columns)
            if (row.Knows(column)) row.Set(column, payer->Value(value));
}

Message MessageTo(const NamedValues& row, const TSMSMessage& text)
{
    return {.text = Signed(FillTemplate(text.Message, row), text.AddSignature),
            .name = FirstOf(row, {"Name", "MemberName", "HolderName"}),
            .mobile = MobileOf(row),
            .member = row.Int("MemberInternalNo"),
            .family = row.Int("FamilyInternalNo"),
            .subject = row.Text(about),
            .places = row.Knows(placeInList) ? QList{row.Int(placeInList)} : QList<int>(),
            .lacks = FieldWithoutValue(text.Message, row)};
}

PremiumText::PremiumText(const TSMSMessage& text, bool isTyped)
    : own(text), byBank{isTyped ? QString() : GetSMSTemplateById(ecsTemplate).Message, text.AddSignature}
{
}

std::vector<std::vector<NamedValues>> ByMobile(const std::vector<NamedValues>& rows, const QString& dateColumn)
{
    std::map<QString, std::vector<NamedValues>> byNumber;
    for (const NamedValues& row : rows) byNumber[NormaliseMobileNo(MobileOf(row))].push_back(row);
    std::vector<std::vector<NamedValues>> groups;
    for (auto& [number, own] : byNumber) {
        std::ranges::stable_sort(own, {}, [&](const NamedValues& row) { return row.Date(dateColumn); });
        groups.push_back(std::move(own));
    }
    return groups;
}

bool IsSummary(const QString& message) { return message.contains("{No Of Policy}") && message.contains("{DueDateActualPremium}"); }

Message SummaryOf(const std::vector<NamedValues>& rows, const QString& dateColumn, const TSMSMessage& summary)
{
    std::map<QDate, Money> sums;
    std::set<std::pair<int, QString>> policies;    // Another insurer's may have no number, and some lists give no key.
    for (const NamedValues& row : rows) {
        sums[row.Date(dateColumn)] += row.Amount("NetPremium");
        policies.emplace(row.Int("PolicyPropInternalNo"), row.Text("PolicyNo"));
    }
    QStringList days;
    for (const auto& [day, sum] : sums) days << day.toString(" d/M/yy") + "-Rs." + ClientText({}, QVariant::fromValue(sum));
    NamedValues first = rows.front();
    first.Set("No Of Policy", int(first.Knows("PolicyNo") ? policies.size() : rows.size()));
    first.Set("DueDateActualPremium", days.join(','));
    Message message = MessageTo(first, summary);
    message.places.clear();
    QStringList subjects;
    for (const NamedValues& row : rows) {
        if (row.Knows(placeInList)) message.places << row.Int(placeInList);
        if (row.Knows(about)) subjects << row.Text(about);
    }
    message.subject = subjects.join('\n');
    return message;
}

}
