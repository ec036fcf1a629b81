#include "quotations/Parties.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"

using namespace entity;

Field LifeField(const QString& caption, const QString& column, const QString& question)
{
    const Press open{
        [column](Row row, Screens& screens) { screens.Open(IsClient(row.Int(column)) ? "Member" : "ProspectiveClient", row.Value(column)); }};
    return {caption, column, Link, open, Pick{"ProspectiveClient", question, peopleInUse}};
}

QVariant ShownAge(int member, QDate date, int adultFrom)
{
    if (!member) return {};
    const int completed = GetMemberAge(false, member, date);
    if (!completed && !GetBirthDateForAges(member).isValid()) return {};    // Nobody knows it.
    return completed < adultFrom ? completed : GetMemberAge(true, member, date);
}

Field NumberField(const QString& table)
{
    return {"Presentation No :", "QuotationNo", OwnName,
            Names{"select q." + table + "InternalNo, q.QuotationNo, t.Date, m.Name from " + table + " q join InsuranceTransaction t on " +
                  "t.TransactionInternalNo = q." + table +
                  "InternalNo join Member m on m.MemberInternalNo = q.HolderInternalNo order by q.QuotationNo"}};
}

void TakeNumber(Row document)
{
    document["QuotationNo"] = document.IsNew() ? document.In("InsuranceTransaction").Text("No").toInt() : document.Before("QuotationNo").toInt();
}

void SayNumber(Row document) { ask->Say("Presentation saved as No. " + document.Text("QuotationNo")); }

QString ModeAndPhones()
{
    return R"(case d.Mode when 'P' then 'Single Premium' when 'S' then 'SSS' when 'E' then 'Mly (ECS)' when 'M' then 'Monthly'
            when 'Q' then 'Quaterly' when 'H' then 'Halfly' when 'Y' then 'Yearly' end as Mode,
        Letter.Phone1, Letter.Phone2, )" +
           MobileOfMember() + " as Mobile";
}

Field ModeColumn()
{
    Codes texts;
    for (const char* text : {"Single Premium", "SSS", "Mly (ECS)", "Monthly", "Quaterly", "Halfly", "Yearly"}) texts.push_back({text, text});
    return {"Mode", "Mode", texts};
}
