/*
 * Connects presentations with stored quotations: a field to choose one, a loader that turns its
 * header and lines into an Offer, and the two reinvestment rates with their check. The fields'
 * column names must match those that CheckRates reads.
 */
#include "presentations/common/Quotations.h"
#include "clients/people/Lives.h"
#include "quotations/Quotation.h"

using namespace entity;

namespace presentations {

Field QuotationNumber(const QString& column, bool mayEdit)
{
    Field number{
        "Presentation No :", column, Start{0},
        Pick{"Quotation", mayEdit ? "The Quotation No " : "", R"(select q.QuotationInternalNo, q.QuotationNo || '  ' || m.Name as Name, t.Date
                     from Quotation as q join InsuranceTransaction as t on t.TransactionInternalNo = q.QuotationInternalNo
                     join Member as m on m.MemberInternalNo = q.HolderInternalNo order by q.QuotationNo)"}};
    // The link is added only where the user may edit, together with the caption for new numbers
    // above.
    if (mayEdit) number.traits.insert(Link);
    return number;
}

Offer LoadQuotation(int key)
{
    RecordSet header(Db(), R"(select q.QuotationNo, q.HolderIncomeTaxSlab, t.Date from Quotation as q
        join InsuranceTransaction as t on t.TransactionInternalNo = q.QuotationInternalNo where q.QuotationInternalNo = :key)");
    header.Open({{"key", key}});
    // An unknown key gives an empty offer, without number or lines, and no error.
    if (!header.Count()) return {};
    const Row quotation = header.At(0);
    Offer offer{.Number = quotation.Text("QuotationNo"), .Date = quotation.Date("Date")};
    // The tax slab belongs to the holder, so each line gets the same one.
    for (const lines::PlanLine& line : LinesAsShown(::Quotation(), quotationLines, key))
        offer.Lines.push_back({line, quotation.Amount("HolderIncomeTaxSlab")});
    return offer;
}

Field ReinvestmentRate(const QString& caption)
{
    return {caption, "reinvestmentRate", Start{QVariant::fromValue(Money())}, Kept{"Return ReInvestment Rate"}};
}

Field LoanRate(const QString& caption) { return {caption, "loanRate", Start{QVariant::fromValue(Money())}, Kept{"Loan ReInvestment Rate"}}; }

void CheckRates(Row settings)
{
    // Both limits are allowed: 0 and 100 pass, 100.01 is refused. The column's name goes along
    // with the message.
    for (const char* rate : {"reinvestmentRate", "loanRate"})
        Refuse(settings.Amount(rate) < 0 || settings.Amount(rate) > 100, "The rate must lie between 0 and 100", rate);
}

}
