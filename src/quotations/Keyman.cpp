/*
 * Describes the keyman quotation as an entity: its tables, pages, register, rules and checks.
 * While the user edits, the rules keep age, terms and premium in step with what he changes, and
 * Check judges the whole before it is saved. Pricing and checking work on a PlanLine that
 * keymanLine reads from the row, so changes to that line reach the row only where they are written
 * back. When a member's record is saved elsewhere, FollowMemberRecord brings an open quotation up
 * to date.
 */
#include "quotations/Keyman.h"
#include "clients/Address.h"
#include "clients/people/Lives.h"
#include "clients/policies/PolicyParties.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "lines/Checks.h"
#include "lines/LinePrice.h"
#include "lines/OfferRules.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "platform/entity/Screens.h"
#include "platform/system/Today.h"
#include "quotations/Parties.h"

using namespace entity;
using namespace lines;

// The day of quotation is kept in InsuranceTransaction, not in the quotation's own table.
const LineTable keymanLine{.name = "KeymanQuotation", .columns = {{"QuotedOn", "InsuranceTransaction.Date"}}, .quoted = true};

namespace {
// A change in one of these makes the premium stale. The premium itself is not among them, so that
// a typed one is not overwritten at once.
const QStringList ofPremium{"HolderInternalNo", "CommencementDate", "PlanInternalNo", "Term", "PremiumPayiTerm", "Mode", "SumAssured"};

void StartKeyman(Row k)
{
    k["CommencementDate"] = k.In("InsuranceTransaction").Value("Date");
    // These start as null rather than 0, so that Check can tell what has not been filled in.
    for (const char* column : {"PlanInternalNo", "Term", "PremiumPayiTerm", "SumAssured", "Premium"}) k[column] = QVariant();
}

void CheckNumbers(Row k)
{
    CheckTypedAmounts(k, {"SumAssured"});
    CheckTaxSlabs(k, {"HolderIncomeTaxSlab", "CorporateIncomeTaxSlab"});
}

void FollowDate(Row k)
{
    // A commencement that is wiped out falls back to the date of quotation. This comes before the
    // age, which is reckoned at the commencement.
    if (!k.Has("CommencementDate")) k["CommencementDate"] = k.In("InsuranceTransaction").Value("Date");
    k["HolderAge"] = ShownAge(k.Int("HolderInternalNo"), k.Date("CommencementDate"), 19);
    // Remembers the life as it stands now; FollowMemberRecord compares it with the saved record to
    // see whether anything changed.
    k["Lives"] = LifeOf(k.Int("HolderInternalNo"));
}

// Null where the tariff has no rate.
QVariant PremiumOf(const PlanLine& line)
{
    // Without a valid birth date no price is sought, and the premium is null as if there were no
    // rate.
    const std::optional<PlanLine> priced = line.HolderBirthDate.isValid() ? Price(line) : std::nullopt;
    return priced ? QVariant::fromValue(priced->Premium) : QVariant();
}

// Without a rate the premium is left to the user; that of the terms before goes. One that he wipes out is worked out anew.
void PriceKeyman(Row k)
{
    // Three cases are told apart: a typed amount wakes only Premium and stands, an emptied one is
    // priced anew, and a later change of, say, the term replaces even a typed amount.
    const bool isEmptied = k.Woke("Premium") && k.Value("Premium").isNull();
    if (!isEmptied && !keymanLine.Woke(k, ofPremium)) return;
    // A new sum drops the accident amount, and does so before the row is read for pricing.
    if (k.Woke("SumAssured")) k["AccidentAmount"] = Money();
    k["Premium"] = PremiumOf(keymanLine.Read(k));
}

// Age, offered terms and premium follow the keyman's saved record. A premium that was typed for want of rates stays.
void FollowMemberRecord(Row k, const SavedPeople& people)
{
    // Nothing is done when the life is still the one FollowDate noted, unless the people were put
    // right.
    if (!people.arePutRight && k.Text("Lives") == LifeOf(k.Int("HolderInternalNo"))) return;
    PlanLine line = keymanLine.Read(k);
    // Without a plan or a term there is no list, and the paying term below is left alone.
    const Allowed years = line.Plan() && line.Term ? AllowedPayingTerms(line) : Allowed();
    // An empty paying term becomes the full term if the plan allows it: with a term of 15 and 5,
    // 10 and 15 allowed, it becomes 15. The line is set along with the row, since the premium
    // below is worked out from the line.
    if (!k.Has("PremiumPayiTerm") && years && std::ranges::count(*years, line.Term))
        k["PremiumPayiTerm"] = line.PremiumPayingTerm = line.Term;    // The former age had none.
    k.In().Quietly([&] {
        if (line.Plan() && HadRate(line, people.former)) k["Premium"] = PremiumOf(line);
    });
}

void Check(Row k)
{
    PlanLine line = keymanLine.Read(k);
    // The keyman counts as his own proposer in the checks that follow. Only this local line is
    // changed, not the row.
    line.ProposerInternalNo = line.HolderInternalNo;
    line.ProposerBirthDate = line.HolderBirthDate;
    Refuse(!k.In("InsuranceTransaction").Has("Date"), "Date must have a value", "InsuranceTransaction.Date");
    Refuse(!line.HolderInternalNo, "Keyman must be entered", "HolderInternalNo");
    Refuse(!line.HolderBirthDate.isValid(), "Keyman Birth date not entered. Please make sure Birth date of Keyman is entered in Family member",
           "HolderInternalNo");
    // This must come before the plan is used at the end of the method, which takes it for granted
    // that there is one.
    CheckPlan(line);
    for (const char* column : {"Term", "PremiumPayiTerm"}) Refuse(!k.Has(column), k.In().captionOf(column) + " must have a value", column);
    CheckMode(line);
    for (const char* column : {"SumAssured", "CompanyName"}) Refuse(!k.Has(column), k.In().captionOf(column) + " must have a value", column);
    // A price is sought only if the premium is empty. Where there is no rate the message says so;
    // otherwise the next check deals with the amount.
    Refuse(k.Value("Premium").isNull() && !Price(line), NoPrice(line), "Premium");
    Refuse(line.Premium <= 0, "Invalid Premium Amount", "Premium");
    // The question comes only when the date was changed, so saving an old quotation again does not
    // repeat it.
    if (k.Changed("CommencementDate") && line.DOC > Today()) AskOfDayAhead(line.DOC);
    // The warnings come last, so the user is not asked to weigh them for a quotation that would be
    // refused anyway.
    WarnOfUnderwriting(line.Plan()->ValidatePolicy(line), ObjectionsToBackdating(line.DOC, line.QuotedOn));
}

std::vector<Rule> Rules()
{
    std::vector<Rule> rules{{{"QuotationNo"}, TakeNumber},
                            {{keymanLine.name}, CheckNumbers},
                            {{"CommencementDate", "HolderInternalNo", "InsuranceTransaction.Date"}, FollowDate},
                            Pins("Address")};
    for (const Rule& rule : OfferRules(keymanLine)) rules.push_back(rule);
    // Premium is added to the list here so that wiping it out wakes PriceKeyman, which then works
    // it out again.
    rules.push_back({ofPremium + QStringList("Premium"), PriceKeyman});
    return rules;
}

Page MainPage()
{
    // The condition is tested for each row and holds while the column is not yet settled, so a
    // field with nothing left to choose drops out.
    const auto choice = [](const char* column) { return If{[column](Row k) { return !k.IsSettled(column); }}; };
    return {"Main",
            {NumberField("KeymanQuotation"),
             {"Date :", "InsuranceTransaction.Date"},
             LifeField("Keyman :", "HolderInternalNo", "The Record of "),
             {"Age :", "HolderAge", ReadOnly},
             {"Designation :", "HolderDesignation", Recalls, Words},
             {"Company :", "CompanyName", Words},
             {"I.T. Slab :", "HolderIncomeTaxSlab"},
             {"Corporate Tax :", "CorporateIncomeTaxSlab"},
             {"", "",
              Fields{{"Date Of Comm :", "CommencementDate"},
                     {"Plan :", "PlanInternalNo", Codes{{"822", 822}, {"823", 823}}},
                     {"Term :", "Term", choice("Term")},
                     {"PP Term :", "PremiumPayiTerm", choice("PremiumPayiTerm")},
                     {"Mode :", "Mode", choice("Mode")},
                     {"Sum Assured :", "SumAssured", Format{"#,0"}},
                     {"Premium :", "Premium"}}}}};
}

List Register()
{
    const Format rupees{"#,0"};
    // A quotation has the same key as its transaction, which supplies the date. The name is
    // matched as a pattern, and the inner joins list only quotations whose member, plan and
    // transaction exist.
    return {.caption = "Key Man Presentation Register",
            .sql = "select k.*, t.Date as PresentationDate, m.Name, i.PlanNo from KeymanQuotation k "
                   "join Member m on m.MemberInternalNo = k.HolderInternalNo join InsurancePlan i on i.PlanInternalNo = k.PlanInternalNo "
                   "join InsuranceTransaction t on t.TransactionInternalNo = k.KeymanQuotationInternalNo "
                   "where m.Name like :sprmName order by m.Name, k.QuotationNo",
            .columns = {{"No", "QuotationNo", Count},
                        {"Date", "PresentationDate"},
                        {"Name", "Name"},
                        {"Company Name", "CompanyName"},
                        {"Holder Designation", "HolderDesignation"},
                        {"Plan", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayiTerm"},
                        {"Sum Assured", "SumAssured", rupees},
                        {"Mode", "Mode", codes::longModes},
                        {"Premium", "Premium", rupees},
                        {"Accident Amount", "AccidentAmount", rupees, Hidden},
                        {"Term Rider Amount", "TermRiderAmount", rupees, Hidden},
                        {"Holder Income Tax Slab", "HolderIncomeTaxSlab"},
                        {"Corporate Income Tax Slab", "CorporateIncomeTaxSlab"}},
            .buttons = {{"Keyman Presentation",
                         [](Row k, Screens& screens) { screens.ShowReport("Keyman Presentation", k.Value("KeymanQuotationInternalNo")); }, "print"}},
            .firstFavourite = "Keyman Presentation"};
}
}

Entity Keyman()
{
    // HolderAge and Lives are extra columns beside those of the table, and FollowDate fills them.
    // The module's function calls Keyman again, but only when a module is made, so building the
    // entity does not call itself without end.
    return {.name = "Keyman",
            .caption = "Keyman Presentation",
            .tables = {{"Address", {}, ByAll}, {.name = "KeymanQuotation", .extra = {{"HolderAge", Type::Int}, {"Lives", Type::Text}}}},
            .document = "KEY",
            .number = "QuotationNo",
            .newRow = StartKeyman,
            .check = Check,
            .rules = Rules(),
            .remove = ledger::spdKeymanQuotation,
            .saved = SayNumber(keymanLine),
            .beginAt = "HolderInternalNo",
            .pages = {MainPage(), {"Address", {PostalFields("Address")}}, {"Remark", {{"Remark :", "InsuranceTransaction.Remark", Memo}}}},
            .list = Register(),
            .module = [](Database& db) { return ListeningModule(db, Keyman(), FollowMemberRecord); }};
}
