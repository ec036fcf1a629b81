/*
 * Supplies the fields, rules and register columns that quotations of different kinds share. The
 * fields and TakeNumber go into an entity's pages and rules, while the function that SayNumber
 * returns runs once a document is saved. It reads the lines back, asks NoteOnMaturity about those
 * that have a plan and are no annuity, and tells everything in one message.
 */
#include "quotations/Parties.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

using namespace entity;

Field LifeField(const QString& caption, const QString& column, const QString& question)
{
    const Press open{
        [column](Row row, Screens& screens) { screens.Open(IsClient(row.Int(column)) ? "Member" : "ProspectiveClient", row.Value(column)); }};
    return {caption, column, Link, open, Pick{"ProspectiveClient", question, lines::PeopleToInsure()}};
}

QVariant ShownAge(int member, QDate date, int adultFrom)
{
    if (!member) return {};
    // With `adultFrom` 18, someone of 17 years and 8 months shows 17, while someone of 18 years
    // and 8 months shows 19. A baby with a known birth date shows 0, not null.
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
    // A new document takes the number of its transaction; a stored one gets back the number it had
    // before the typing.
    document["QuotationNo"] = document.IsNew() ? document.In("InsuranceTransaction").Text("No").toInt() : document.Before("QuotationNo").toInt();
}

std::function<void(Row)> SayNumber(const lines::LineTable& table)
{
    // The table is captured by reference, so it must outlive the entity that keeps this function.
    return [&table](Row document) {
        QStringList told{Tr("Presentation saved as No. " + document.Text("QuotationNo"))};
        // A table without a key has its single line in the document itself.
        for (const Row& row : table.key.isEmpty() ? std::vector{document} : document.Lines(table.name).Rows()) {
            const lines::PlanLine line = table.Read(row);
            if (!line.Plan() || line.Plan()->IsAnnuity()) continue;
            const QString note = NoteOnMaturity(line, Rated([&] { return lines::MaturityOf(line); }));
            if (!note.isEmpty() && !told.contains(note)) told << note;
        }
        ask->Say(told.join('\n'));
    };
}

QString NoteOnMaturity(const lines::PlanLine& line, const Figure& maturity)
{
    if (const QString charges = lines::NoCharges(*line.Plan()); !charges.isEmpty()) return charges;
    const bool hasBonus = !maturity && line.BonusRate > 0;    // A rate that was typed is as good as the tariff's.
    return maturity.LacksRates() && !hasBonus ? Tr(MissingRates({line.Plan()->Row().PlanNo})) : QString();
}

QString ModeAndPhones()
{
    return R"(case d.Mode when 'P' then 'Single Premium' when 'S' then 'SSS' when 'E' then 'Mly (ECS)' when 'M' then 'Monthly'
            when 'Q' then 'Quaterly' when 'H' then 'Halfly' when 'Y' then 'Yearly' end as Mode,
        )" +
           ChosenPhones() + ", " + MobileOfMember() + " as Mobile";
}

Field ModeColumn()
{
    // These texts must match those of ModeAndPhones letter for letter, since the text itself
    // serves as the code.
    Codes texts;
    for (const char* text : {"Single Premium", "SSS", "Mly (ECS)", "Monthly", "Quaterly", "Halfly", "Yearly"}) texts.push_back({text, text});
    return {"Mode", "Mode", texts};
}
