#include "communication/sms/ListSms.h"
#include "communication/sms/Figures.h"
#include "communication/sms/Subjects.h"
#include "communication/sms/TdmMobile.h"
#include "core/People.h"
#include "plans/premium/Arrears.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace sms {
namespace {
const QString noMobile = "Cannot send sms. Mobile No does not exist", noCellular = "Cannot send sms. Cellular does not exist";

QString TickOf(Row row) { return row.In().ColumnIndex("Selected") >= 0 ? "Selected" : "Delete"; }

// Takes the ticks away before anything is sent, since the list may be read anew meanwhile, and gives them back if nothing was.
class TicksOff {
public:
    explicit TicksOff(const std::vector<Row>& rows)
    {
        for (int place = 0; const Row& row : rows) {
            if (row.In().ColumnIndex(TickOf(row)) >= 0 && row.Bit(TickOf(row))) ticked.emplace(place, row);
            ++place;
        }
        Set(false);
    }
    ~TicksOff() { Set(true); }
    TicksOff(const TicksOff&) = delete;
    TicksOff& operator=(const TicksOff&) = delete;
    // Those who were not reached before a Cancel get them back all the same.
    void KeepBut(const QSet<int>& unreached)
    {
        std::erase_if(ticked, [&](const auto& one) { return !unreached.contains(one.first); });
    }

private:
    void Set(bool on) const
    {
        for (const auto& [place, row] : ticked)
            if (!row.IsStale()) row[TickOf(row)] = on;
    }

    std::map<int, Row> ticked;    // by their places in the list
};

// Takes away the rows to whose clients the message would say what isn't true. The question tells how many they are.
QString LeaveOut(ChosenRows& chosen, const QString& why, const std::function<bool(const NamedValues&)>& isWrong)
{
    const auto count = std::erase_if(chosen.rows, [&](const Row& row) { return isWrong(NamedValues(row)); });
    const QString note = ("%1 Record(s) left out, since " + why).arg(count);
    Refuse(chosen.rows.empty(), note);
    return count ? Tr(note) : QString();
}

QString LeaveOutTheDead(ChosenRows& chosen, const std::function<bool(const NamedValues&)>& isPaidByOthers = {})
{
    const QVariantList dead = KeysIn(Db(), peopleWhoDied);
    return LeaveOut(chosen, "the client has died",
                    [&](const NamedValues& row) { return dead.contains(row.Int("MemberInternalNo")) && !(isPaidByOthers && isPaidByOthers(row)); });
}

struct Wording {
    QString noNumber = noMobile;
    QString before = "Following message is being sent ", after = "Do you want to send?";    // Without them nothing is asked.
    QString success = "Message Sent Successfully";
    QStringList notes{};    // What else the question says, in the user's language.
};

// The messages name their places in `rows`.
void Send(std::vector<Message> messages, const std::vector<Row>& rows, const Wording& words, Screens& screens)
{
    const auto withoutNumber = std::erase_if(messages, [](const Message& message) { return message.mobile.isEmpty(); });
    Refuse(messages.empty(), words.noNumber);
    ConfirmFields(messages);
    QStringList question = QStringList{Tr(words.before), messages[0].text} + words.notes + QStringList{Tr(words.after)};
    question.removeAll({});
    if (!words.before.isEmpty() && !ask->Yes(question.join('\n'))) return;
    Refuse(std::ranges::any_of(rows, &Row::IsStale), "Another user has changed this list. Please choose again.");
    TicksOff ticks(rows);
    const TdmMobile mobile(Db(), messages);
    mobile.RequireGateway(screens);
    Outcome outcome = mobile.Send(messages);
    outcome.skipped += int(withoutNumber);
    ticks.KeepBut(outcome.Unreached(messages));
    outcome.Tell(words.success);
}

// Texts also call some columns by another name than the list does.
NamedValues ColumnsOf(Row row)
{
    NamedValues columns(row);
    for (const auto& [name, column] : {std::pair("DateOFCommencement", "DOC"),
                                       {"SubAgency", "SubAgencyName"},
                                       {"AgencyName", "Agency"},
                                       {"PrintName", "MemberName"},
                                       {"DueAmount", "Amount"}})
        if (!columns.Knows(name) && columns.Knows(column)) columns.Set(name, columns.Value(column));
    return columns;
}

// What a message to this row tells and may have to be taken back.
QString SubjectOf(const NamedValues& row)
{
    const int policy = row.Int("PolicyPropInternalNo");
    QStringList lines;
    if (row.Knows("NoOfInterestPending")) lines << AboutInterest(policy, row.Date("FUP"));
    if (row.Knows("NextDue")) lines << AboutPolicy(policy);
    for (const char* deposit : {"PremiumDepositInternalNo", "OtherPremiumDepositInternalNo", "InterestPaymentInternalNo"})
        lines << AboutDeposit(row.Int(deposit));
    lines.removeAll({});
    return lines.join('\n');
}

std::vector<Message> MessagesTo(const std::vector<Row>& rows, int templateKey)
{
    const TSMSMessage text = GetSMSTemplateById(templateKey);
    Refuse(text.Message.isEmpty(), "Message must be entered");
    QVariantList policies;    // whose next premium the text names
    if (text.Message.contains("{NextDue}"))
        for (const Row& row : rows)
            if (const int policy = NamedValues(row).Int("PolicyPropInternalNo")) policies << policy;
    const QHash<int, QString> nextDues = NextDues(policies);
    std::vector<Message> messages;
    for (const Row& row : rows) {
        NamedValues values = ColumnsOf(row);
        values.Set(placeInList, int(messages.size()));
        if (const auto next = nextDues.constFind(values.Int("PolicyPropInternalNo")); next != nextDues.cend()) values.Set("NextDue", *next);
        if (values.Value("LacksRates").toBool()) values.Set("MaturityAmount", notAvailable);
        if (values.Knows("NoOfInterestPending")) values.Set("FULI", values.Value("FUP"));
        values.Set(about, SubjectOf(values));
        messages.push_back(MessageTo(values, text));
    }
    return messages;
}

// Gives 0 if the user chooses none, or if the register is empty.
int ChooseTemplate(const Values& templates, const SmsRequest& request, Screens& screens)
{
    Refuse(templates.empty(), request.missing);
    QStringList names;
    for (const auto& [name, key] : templates) names << name;
    const int chosen = names.size() == 1 ? 0 : screens.Choose(names);
    return chosen < 0 || request.chosen.rows.empty() ? 0 : templates[size_t(chosen)].second.toInt();
}

// What a deposit of today would pay; a first unpaid premium that lies ahead counts, too.
plans::Arrears OwedOn(Row row)
{
    const int key = row.Int("PolicyPropInternalNo");
    const QDate upTo = std::max(row.Date("FUP"), Today());
    if (row.Has("PlanInternalNo")) return plans::GetArrears(plans::ReadUnpaidPolicies({key}, upTo).value(key), upTo);
    plans::UnpaidPolicy ofOtherInsurer{{.AsOnDate = Today(), .FUP = row.Date("FUP")}};
    QSqlQuery dues = Db().Run("select DueDate, Premium from OtherPolicyPremium where OtherPolicyInternalNo = :policy "
                              "and OtherPremiumDepositInternalNo is null order by DueDate",
                              {{"policy", key}});
    // The renewal of a general insurance may be that of a later year than the one open in the book.
    while (dues.next())
        ofOtherInsurer.Dues.push_back(
            {std::max(ofOtherInsurer.FUP, Normal(Type::Date, dues.value(0)).toDate()), Normal(Type::Money, dues.value(1)).value<Money>()});
    return plans::GetArrears(ofOtherInsurer, upTo);
}

// When the bank takes this premium. Other insurers take theirs on its due date; what is overdue there, the client pays himself.
QVariant DebitDayOf(Row row, QDate due)
{
    if (row.Has("PlanInternalNo")) return IsPaidByBank(row.Text("PolicyNo"), due) ? GetDebitDay(row.Text("PolicyNo"), due) : QDate();
    const bool isByBank = row.Text("ShortMode") == "E" || row.Bit("ECS");
    return isByBank && due >= Today() ? due : QVariant();
}

// A row of the home page's premiums, with what there is to collect: today, or when the bank takes it. Where the client pays only some of them, the
// bank's have a row of their own.
std::vector<NamedValues> DuesOf(Row row)
{
    const bool isStored = row.Has("PlanInternalNo");
    NamedValues all(row);
    all.Set("Name", row.Text("MemberName"));
    all.Set("PPT", row.Int("PremiumPayiTerm"));
    all.SetAmount("Premium", row.Amount("PremiumAmount"));
    SetOwed(all, OwedOn(row));    // Another user may just have taken the money.
    std::vector<NamedValues> dues = isStored ? ForEachPayer(all) : std::vector{all};
    for (NamedValues& due : dues) {
        due.Set("ECSDate", DebitDayOf(row, due.Date("DueDate")));
        if (isStored)
            if (const plans::Arrears debit = GetDebit(due, due.Date("ECSDate")); debit.Count) SetOwed(due, debit);
        due.Set(about, AboutPremium(row.Int("PolicyPropInternalNo"), due.Date("FUP")));
        due.SetAmount("ActualPremium", due.Amount("TotalPremiumWithoutTax") + due.Amount("ServiceTax"));
    }
    return dues;
}
}

void SendFromRegister(const SmsRequest& request, Screens& screens)
{
    const int templateKey = ChooseTemplate(TemplatesOf(request.group), request, screens);
    if (!templateKey) return;
    ChosenRows chosen = request.chosen;
    QStringList leftOut{LeaveOutTheDead(chosen)};
    const QString text = GetSMSTemplateById(templateKey).Message;
    // A loan can be repaid on a day on which no interest is due.
    if (text.contains("{InterestAmount}", Qt::CaseInsensitive))
        leftOut << LeaveOut(chosen, "no interest was paid",
                            [](const NamedValues& row) { return row.Knows("InterestAmount") && row.Amount("InterestAmount") == 0; });
    // The texts of deposits give thanks for the premium, unless they tell of the cheque itself.
    if (!text.contains("{BounceDate}", Qt::CaseInsensitive))
        leftOut << LeaveOut(chosen, "the cheque came back", [](const NamedValues& row) { return row.Date("BounceDate").isValid(); });
    Send(MessagesTo(chosen.rows, templateKey), chosen.rows, {.notes = QStringList{chosen.HowMany()} + leftOut}, screens);
}

// The first of a client's numbers that is a mobile. A telephone with its area code has as many digits, and is taken where there is no other.
static QString AnyMobileOf(const Row& row)
{
    QStringList numbers;
    for (const char* column : {"Mobile", "Phone1", "Phone2"})
        if (IsValidMobileNo(row.Text(column))) numbers << row.Text(column);
    return numbers.isEmpty() ? QString() : NormaliseMobileNo(numbers.join('/'));
}

void SendPromotion(const SmsRequest& request, Screens& screens)
{
    const int templateKey = ChooseTemplate(TemplatesOf(request.group, true), request, screens);
    if (!templateKey) return;
    ChosenRows chosen = request.chosen;
    const QString leftOut = LeaveOutTheDead(chosen);
    std::vector<Message> messages = MessagesTo(chosen.rows, templateKey);
    for (size_t i = 0; i < messages.size(); ++i) messages[i].mobile = AnyMobileOf(chosen.rows[i]);
    Send(messages, chosen.rows, {.noNumber = "SMS cannot be send. Mobile no not found.", .notes = {chosen.HowMany(), leftOut}}, screens);
}

void SendTemplate(ChosenRows chosen, int templateKey, Screens& screens)
{
    const QString leftOut = LeaveOutTheDead(chosen);
    Send(MessagesTo(chosen.rows, templateKey), chosen.rows, {.noNumber = noCellular, .notes = {chosen.HowMany(), leftOut}}, screens);
}

void SendPremiumDue(ChosenRows chosen, int templateKey, Screens& screens)
{
    const TSMSMessage text = GetSMSTemplateById(templateKey);
    Refuse(text.Message.isEmpty(), "Premium Due SMS not defined. Please create SMS related to Premium Due");
    const Payers payers(Db());
    const QString leftOut = LeaveOutTheDead(chosen, [&](const NamedValues& row) { return payers.Have(row); });
    std::vector<NamedValues> dues;
    for (int place = 0; const Row& row : chosen.rows) {
        for (NamedValues& due : DuesOf(row)) {
            payers.Address(due);
            due.Set(placeInList, place);
            dues.push_back(due);
        }
        ++place;
    }
    const PremiumText texts(text);
    const auto byBank = std::ranges::stable_partition(dues, [&](const NamedValues& due) { return !texts.IsByBank(due); });
    // A text that names no sums of several days would tell a client of his first policy alone.
    const bool isSummary = templateKey == dueSummaryTemplate && text.Message.contains("{DueDateActualPremium}");
    std::vector<Message> messages;
    if (isSummary)
        for (const auto& own : ByMobile({dues.begin(), byBank.begin()}, "DueDate"))
            messages.push_back(SummaryOf(own, "DueDate", {text.Message, true}));
    for (auto due = isSummary ? byBank.begin() : dues.begin(); due != dues.end(); ++due) messages.push_back(MessageTo(*due, texts.For(*due)));
    Send(messages, chosen.rows,
         isSummary ? Wording{.noNumber = noCellular, .before = {}, .success = {}}
                   : Wording{.noNumber = noCellular, .notes = {chosen.HowMany(), leftOut}},
         screens);
}

// A wish that was sent can't be taken back: to how many it goes, and how early, if it isn't for today.
static QStringList NotesOnWishes(const ChosenRows& chosen)
{
    const std::vector<Row>& rows = chosen.rows;
    QStringList notes{chosen.HowMany("%1 Person(s) selected")};
    const auto date = [](Row row) { return row.Date("Date"); };
    const QDate first = date(std::ranges::min(rows, {}, date)), last = date(std::ranges::max(rows, {}, date));
    if (last > Today())
        notes << Tr("The SMS goes out today, though the day is still to come (%1).")
                     .arg(first < last ? FormatDate(first) + " - " + FormatDate(last) : FormatDate(last));
    return notes;
}

void SendWishes(ChosenRows chosen, int templateKey, Screens& screens)
{
    const QString kind = chosen.rows[0].Text("LetterType");
    // Those of the first one's kind come first, so that they have the same places in both lists.
    const auto others = std::ranges::stable_partition(chosen.rows, [&](Row row) { return row.Text("LetterType") == kind; });
    ChosenRows wished = chosen;
    wished.rows.resize(chosen.rows.size() - others.size());
    if (!others.empty())
        ask->Say(kind == "B" ? "You are sending birthday sms but you have also selected wedding anniversary members. "
                               "However sms will be send to birthday members only"
                             : "You are Wedding Anniversary sms but you have also selected birthday members. However "
                               "sms will be send to wedding anniversary members only");
    std::vector<Message> messages = MessagesTo(wished.rows, templateKey);
    // One that has to wait for the gateway is no wish for any later day.
    for (size_t i = 0; i < messages.size(); ++i) messages[i].lastDateToSchedule = std::max(wished.rows[i].Date("Date"), Today()).startOfDay();
    Send(messages, chosen.rows,
         {noMobile, "Following Message is being send to selected recipient. ", "Do you want to send this message?", "Message sent Successfully",
          NotesOnWishes(wished)},
         screens);
}

}
