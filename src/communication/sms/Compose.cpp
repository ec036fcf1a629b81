#include "communication/sms/Figures.h"
#include "communication/sms/SmsScreens.h"
#include "communication/sms/Subjects.h"
#include "communication/sms/TdmMobile.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "core/SmsRequest.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/TextFile.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace sms {
namespace {
const QString grid = "Recipients";

bool AreDues(const QVariantList& given) { return given.value(0).toMap().contains("PolicyNo"); }

QString FullText(Row form) { return Signed(form.Text("message").trimmed(), form.Bit("signature")); }

void OfferTemplates(Row form)
{
    if (form.Woke("template") && form.Has("template")) {
        const TSMSMessage chosen = GetSMSTemplateById(form.Int("template"));
        form["message"] = chosen.Message;
        form["signature"] = chosen.AddSignature;
        form["group"] = Db().Int("select SMSGroupInternalNo from SMS where SMSInternalNo = :key", {{"key", form.Int("template")}});
    } else if (form.Woke("group")) {
        form["template"] = QVariant();
    }
    form.Suggest("template", TemplatesOf(form.Int("group")));
}

void ChooseList(Row form)
{
    if (!form.Woke("list") || !form.Has("list")) return;
    const Values list{{"list", form.Value("list")}};
    RecordSet chosen(Db(), "select Name, Query from EmailSMSQuery where EmailSMSInternalNo = :list");
    chosen.Open(list);
    const auto [table, key] = ExclusionsOf(chosen.Current().Text("Name"));
    const auto leftOut = Db().Column<QSet<int>>("select " + key + " from " + table + " where EmailSMSInternalNo = :list", list);
    FillRecipients(form.Lines(grid), chosen.Current(), leftOut);
    form["all"] = leftOut.isEmpty();
    form["areFamilies"] = chosen.Current().Text("Name") == allFamilies;    // The lines stay when the box is emptied.
}

// Where several members bear the name, the user chooses among their numbers, and the family tells him whose it is.
void FindMobile(Row line)
{
    if (!line.Woke("Name") && line.Has("MemberInternalNo")) return;    // He is of a list, and only his number was changed.
    Codes numbers;
    QHash<QString, QString> families;
    QSqlQuery found = Db().Run("select m.MemberInternalNo, " + familyInTree +
                                   " from Member as m left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo where m.Name = :name",
                               {{"name", line.Value("Name")}});
    while (found.next()) {
        const QString number = GetMemberMobileNo(found.value(0).toInt());
        if (number.isEmpty() || families.contains(number)) continue;
        numbers.push_back({number, number});
        families[number] = found.value(1).toString();
    }
    if (line.Woke("Name")) {
        line["Cellular"] = QVariant();
        line["MemberInternalNo"] = QVariant();
        line.Offer("Cellular", numbers);
    }
    line["Family"] = families.value(line.Text("Cellular"));
}

// Those that a filter hides are not meant.
std::vector<Row> TickedLines(Row form)
{
    std::vector<Row> lines = form.Lines(grid).Rows();
    std::erase_if(lines, [](Row line) { return !line.Bit("Select") || line.Bit("IsFilteredOut") || line.IsUntouched(); });
    return lines;
}

void CountTicked(Row form) { form["count"] = Tr("%1 Person(s) selected").arg(TickedLines(form).size()); }

void ImportRecipients(Row form, Screens&)
{
    const QString file = ask->FileName("Import", {}, "Text File (*.txt)", Ask::ToRead);
    if (file.isEmpty()) return;
    const QStringList lines = ReadTextLines(file);
    Refuse(!lines.value(0).contains('\t'),
           "File does not contain minimum 2 columns. The First column must be name & second column must be mobile no");
    QSet<QString> known{""}, read;
    for (const Row& line : form.Lines(grid).Rows()) known << line.Text("Name").toLower();
    std::vector<QVariantList> added;
    for (const QString& line : lines) {
        const QStringList cells = CellsOf(line);
        const QString name = cells[0], mobile = cells.value(1),
                      person = name.toLower() + '\t' + NormaliseMobileNo(mobile);    // A file may name two people alike.
        if (known.contains(name.toLower()) || read.contains(person)) continue;
        read << person;
        added.push_back({name, mobile});
    }
    form.Lines(grid).Append({"Name", "Cellular"}, added);
    CountTicked(form);
}

void ShowDues(Row form, const QVariantList& dues)
{
    if (form.Has("count")) return;    // They are there already.
    const QVariantList dead = KeysIn(Db(), peopleWhoDied);
    const Payers payers(Db());
    QVariantList policies;
    for (const QVariant& due : dues) policies << due.toMap().value("PolicyPropInternalNo").toInt();
    const ledger::PremiumPayers premiums(policies);
    QHash<QString, bool> notAsked;    // The client wants no reminder, or (true) his employer pays. The user may tick them all the same.
    QSqlQuery found = Db().Run("select PolicyNo, PolicyStatus, SendPremiumDueReminderSMS from PolicyProposal "
                               "where Mode = 'S' or SendPremiumDueReminderSMS = 0");
    while (found.next())
        if (!found.value(2).toBool() || !HasStoppedPaying(found.value(1).toString())) notAsked[found.value(0).toString()] = found.value(2).toBool();
    std::vector<QVariantList> rows;
    bool areAll = true;
    for (int number = 1; const QVariant& due : dues) {
        NamedValues row(due.toMap());
        payers.Address(row);
        const auto why = notAsked.constFind(row.Text("PolicyNo"));
        const int policy = row.Int("PolicyPropInternalNo");
        const bool paysAgain = policy && premiums.Of(policy, row.Date("DueDate")) != ledger::Payer::Employer;    // He has left his employer.
        const bool isAsked = why == notAsked.cend() || (*why && paysAgain);
        if (!dead.contains(row.Int("MemberInternalNo"))) {
            rows.push_back({isAsked, row.Value("HolderName"), row.Value("PolicyNo"), MobileOf(row), row.Value("MemberInternalNo"), number});
            areAll &= isAsked;
        }
        ++number;
    }
    form.Lines(grid).Append({"Select", "Name", "PolicyNo", "Cellular", "MemberInternalNo", "due"}, rows);
    form["all"] = areAll;
}

// The list may ask for the premiums of several months, which the bank takes one by one.
void AddNextDebit(NamedValues& row)
{
    const QString policyNo = row.Text("PolicyNo");
    const QDate first = row.Date("FUP"), last = row.Date("DueDate");
    if (!IsPaidByBank(policyNo, last)) return;
    row.Set("ECSDate", GetDebitDay(policyNo, first.isValid() && IsPaidByBank(policyNo, first) ? first : last));
    if (const plans::Arrears debit = GetDebit(row, row.Date("ECSDate")); debit.Count) SetOwed(row, debit);
}

// The ticked lines that have a number, with all that a message may say of them.
std::vector<NamedValues> RecipientsOf(Row form, const std::vector<Row>& ticked, const QVariantList& dues)
{
    std::vector<NamedValues> rows;
    for (int place = 0; const Row& line : ticked) {
        const int own = place++;
        if (!line.Has("Cellular")) continue;
        NamedValues listed(dues.value(line.Int("due") - 1).toMap());
        listed.Set(placeInList, own);
        for (const char* column : {"Name", "MemberName"}) listed.Set(column, line.Value("Name"));
        listed.Set("Cellular", line.Value("Cellular"));
        listed.Set(form.Bit("areFamilies") ? "FamilyInternalNo" : "MemberInternalNo", line.Value("MemberInternalNo"));
        if (!listed.Knows("PolicyNo")) {
            rows.push_back(listed);
            continue;
        }
        listed.Set("NetPremium", listed.Value("NetAmount"));
        const bool isReminder = form.Int("group") == PremiumDueSms;
        for (NamedValues& row : isReminder ? ForEachPayer(listed) : std::vector{listed}) {
            row.Set("ActualPremium", row.Value("Premium"));
            row.Set(about, AboutPremium(row.Int("PolicyPropInternalNo"), row.Date("FUP")));
            if (isReminder) AddNextDebit(row);
            rows.push_back(row);
        }
    }
    return rows;
}

// Each premium paid by ECS has a message of its own; the others of one number share one.
std::vector<Message> Summaries(const std::vector<NamedValues>& rows, const TSMSMessage& text, const PremiumText& texts, const QString& summary)
{
    std::vector<Message> messages;
    std::vector<NamedValues> others;
    for (const NamedValues& row : rows) texts.IsByBank(row) ? messages.push_back(MessageTo(row, texts.For(row))) : others.push_back(row);
    for (std::vector<NamedValues> own : ByMobile(others, "DueDate")) {
        // Whoever was added by hand owes nothing, but may have the number of one who does.
        const auto owes = [](const NamedValues& row) { return row.Knows("PolicyNo"); };
        if (std::ranges::any_of(own, owes)) std::erase_if(own, std::not_fn(owes));
        messages.push_back(own.size() == 1 ? MessageTo(own[0], text) : SummaryOf(own, "DueDate", {summary, text.AddSignature}));
    }
    return messages;
}

void Send(Row form, const QVariantList& dues)
{
    QStringList texts;
    if (form.Bit("random"))
        for (const auto& [name, key] : TemplatesOf(form.Int("group"), true)) texts << GetSMSTemplateById(key.toInt()).Message.trimmed();
    texts.removeAll("");
    // The group's texts take turns, unless the user has written one of his own.
    if (const QString own = form.Text("message").trimmed(); texts.isEmpty() || !(own.isEmpty() || texts.contains(own))) texts = {own};
    Refuse(texts[0].isEmpty(), "Message must be entered", "message");
    const std::vector<Row> ticked = TickedLines(form);
    const std::vector<NamedValues> rows = RecipientsOf(form, ticked, dues);
    Refuse(rows.empty(), "Cannot send sms. Mobile No does not exist");
    RefuseTooLong(Signed(texts[0], form.Bit("signature")), "message");
    ConfirmLength(Signed(texts[0], form.Bit("signature")));

    std::vector<Message> messages;
    const bool areReminders = AreDues(dues) && !IsTyped(texts[0], form.Int("template"));
    const TSMSMessage first{texts[0], form.Bit("signature")};
    const PremiumText reminder(first, !areReminders);
    if (const QString summary = areReminders ? GetSummarySMSMessage(form.Int("template")) : QString(); IsSummary(summary))
        messages = Summaries(rows, first, reminder, summary);
    else
        for (const NamedValues& row : rows)
            messages.push_back(MessageTo(
                row, reminder.IsByBank(row) ? reminder.For(row) : TSMSMessage{texts[qsizetype(messages.size()) % texts.size()], first.AddSignature}));
    ConfirmFields(messages);

    const TdmMobile mobile(Db(), messages);
    Refuse(!mobile.IsUsable(),
           (Tr("Unable to connect / insufficient Balance. Please verify your sms setting.") + '\n' + Tr(mobile.Problem())).trimmed());
    Outcome outcome = mobile.Send(messages);
    outcome.skipped += int(std::ranges::count_if(ticked, [](const Row& line) { return !line.Has("Cellular"); }));
    outcome.Tell("Message Successfully send.");
    if (outcome.stopped.isEmpty()) return;
    // What was typed stays for those whom it hasn't reached.
    const QSet<int> unreached = outcome.Unreached(messages);
    for (int place = 0; const Row& line : ticked) line["Select"] = unreached.contains(place++);
    CountTicked(form);
    throw Abort{};
}
}

Entity Compose(const QVariantList& dues)
{
    const auto start = [dues](Row form) {
        if (!AreDues(dues)) return form.Set("template", {});
        const TSMSMessage text = GetSMSTemplateById(premiumDueTemplate);
        form["group"] = int(PremiumDueSms);
        form["template"] = premiumDueTemplate;
        form["message"] = text.Message;
        form["signature"] = text.AddSignature;
    };
    const auto beginTemplate = [](Row form, EntityModule& created) {
        const Row row = created.Set().Current();
        row["Message"] = form.Value("message");
        if (form.Has("group")) row["SMSGroupInternalNo"] = form.Value("group");
    };
    const auto count = [](Row form) {
        form.Suggest("message", {{"Name", "{Name} "}});
        form["counter"] = LengthText(FullText(form), "SMS");
    };
    Field policyNo{"Policy No", "PolicyNo", ReadOnly}, family{"Family", "Family", ReadOnly};
    if (!AreDues(dues)) policyNo.traits.insert(Hidden);
    if (!dues.isEmpty()) family.traits.insert(Hidden);    // Only a stored list tells it.
    return {.name = "ImmediateSMS",
            .caption = "SMS",
            .newRow = start,
            .rules = {{{"group", "template"}, OfferTemplates},
                      {{"message", "signature"}, count},
                      SelectAllRule("all", grid),
                      {{"list"}, [dues](Row form) { dues.isEmpty() ? ChooseList(form) : ShowDues(form, dues); }},
                      {{grid + ".Name", grid + ".Cellular"}, FindMobile},
                      {{"list", "all", grid}, CountTicked}},
            .save = [dues](Row form) { Send(form, dues); },
            .button = "S&end",
            .pages = {{"Main",
                       {{"SMS Group :", "group", Translated, Pick{"SMSGroup"}, Start{0}},
                        {"SMS Name :", "template", Pick{.entity = "SMS", .question = "The SMS Name ", .begin = beginTemplate}, Start{0}},
                        {"Message :", "message", Memo},
                        {"", "counter", ReadOnly},
                        {"Mobile Settings...", "", Press{[](Row, Screens& screens) { screens.Show("MobileSetting"); }}},
                        {"Send Random SMS From SMS Group", "random", Start{false}},
                        {"Add Signature", "signature", Start{true}},
                        {"Recipient Group :", "list", Translated, Pick{"EmailSMSMember", "The Recipient List "}, Start{0},
                         If{[plain = dues.isEmpty()](Row) { return plain; }}},
                        {"", "areFamilies", Hidden, Start{false}},
                        {"Import From Text File...", "", Press{ImportRecipients}},
                        {"Select All", "all", Start{true}},
                        {"Enable Filter", "EnableFilter", Start{false}},
                        {"", grid,
                         Fields{{"", "Select", Start{true}},
                                {"Name", "Name", Recalls, Names{"select distinct Name from Member order by Name"}},
                                family,
                                policyNo,
                                {"Mobile", "Cellular"},
                                {"", "Email", Hidden},
                                {"", "MemberInternalNo", Hidden},
                                {"", "due", Hidden, Start{0}},
                                {"", "IsFilteredOut", Hidden, Start{false}}}},
                        {"", "count", ReadOnly}}}}};
}

}
