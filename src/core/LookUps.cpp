/*
 * Answers single questions about members, loans and registers from the open database, and turns
 * stored codes into printed texts. The look-up constants of the header run through FirstValue,
 * which binds their arguments; the longer questions run their own statements.
 */
#include "core/LookUps.h"
#include "core/Codes.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include <QRegularExpression>

QVariant FirstValue(const char* sql, const QVariantList& keys)
{
    static const QRegularExpression parameter(":(\\w+)");
    const QString text = QString::fromUtf8(sql);
    Values values;
    // Keys go to distinct names in the order of first appearance: GetLoanAmountOnDate(7, day)
    // binds :policy to 7 and :date to day. A repeated name takes no further key. A colon before a
    // word inside quoted SQL text could take one too, so look-ups must do without it.
    for (auto names = parameter.globalMatch(text); names.hasNext() && values.size() < size_t(keys.size());) {
        const QString name = names.next().captured(1);
        const bool known = std::any_of(values.begin(), values.end(), [&](const auto& v) { return v.first == name; });
        if (!known) values.emplace_back(name, keys[qsizetype(values.size())]);
    }
    return Db().Value(text, values);
}

int GetMemberAge(bool nearBirthday, int memberInternalNo, QDate asOnDate)
{
    const QDate birthDate = GetBirthDateForAges(memberInternalNo);
    if (birthDate.isValid()) return GetAgeOnDate(nearBirthday, birthDate, asOnDate);
    // The entered age is returned as it stands, whatever date and way of counting were asked for.
    return Db().Int("select Age from Member where MemberInternalNo = :member", {{"member", memberInternalNo}});
}

PendingInterest GetPendingLoanInterest(int policyPropInternalNo, QDate date)
{
    // Covers the unpaid dues of all loans of the policy, the date itself included.
    QSqlQuery dues =
        Db().Run("select count(*), min(DueDate), sum(d.Amount) from LoanInterestDue d join Loan on Loan.LoanInternalNo = d.LoanInternalNo "
                 "where PolicyPropInternalNo = :policy and d.InterestPaymentInternalNo is null and DueDate <= :date",
                 {{"policy", policyPropInternalNo}, {"date", date}});
    // An aggregate without grouping gives one row even when nothing matches: the count is then 0,
    // the date and the sum null.
    dues.next();
    return {dues.value(0).toInt(), Normal(Type::Date, dues.value(1)).toDate(), Normal(Type::Money, dues.value(2)).value<Money>()};
}

std::optional<TProspectiveClientDetail> GetProspectiveClientDetail(int prospectiveClientInternalNo)
{
    QSqlQuery client = Db().Run("select AddressInternalNo, WeddingAnniversary, Cellular, Pager, Email from ProspectiveClient "
                                "where ProspectiveClientInternalNo = :client",
                                {{"client", prospectiveClientInternalNo}});
    if (!client.next()) return {};
    // Filled by position, so the select must keep the order of the struct's fields; swapping
    // Cellular and Pager would still compile.
    return TProspectiveClientDetail{client.value(0).toInt(), Normal(Type::Date, client.value(1)).toDate(), client.value(2).toString(),
                                    client.value(3).toString(), client.value(4).toString()};
}

int GetRegisterRecordNo(const QString& registerName, int memberInternalNo, int policyPropInternalNo)
{
    const QString name = registerName.toUpper();
    if (name == "FAMILY MEMBER" || name == "PROSPECTIVE CLIENT") return memberInternalNo;
    if (name == "FAMILY") return Db().Int("select FamilyInternalNo from Member where MemberInternalNo = :member", {{"member", memberInternalNo}});
    if (name == "POLICY" || name == "POLICY CONFIRMATION" || name == "MATURITY / CLAIM") return policyPropInternalNo;

    const auto ofPolicy = [&](const QString& sql) { return Db().Int(sql, {{"policy", policyPropInternalNo}}); };
    if (name == "PROPOSAL") return ofPolicy("select ProposalInternalNo from Proposal where PolicyPropInternalNo = :policy");
    // What a loan deposit left of a loan has no record of its own.
    if (name == "POLICY LOAN")
        return ofPolicy("select LoanInternalNo from Loan join InsuranceTransaction on TransactionInternalNo = LoanInternalNo "
                        "where PolicyPropInternalNo = :policy and Type = 'PLN' order by Date desc, LoanInternalNo desc limit 1");
    if (name == "PREMIUM DEPOSIT")
        return ofPolicy(
            "select TransactionInternalNo from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
            "where PolicyPropInternalNo = :policy order by Date desc, TransactionInternalNo desc limit 1");
    // A register that isn't named above gives 0.
    return 0;
}

QString GetOccupationText(const QString& code) { return codes::Text(codes::printedOccupations, code.toUpper()); }

QString GetAgeProofText(const QString& code)
{
    // PASS is found here; PANCA isn't and falls through to the present list.
    const QString older = codes::Text(codes::olderAgeProofs, code.toUpper());
    return older.isEmpty() ? codes::Text(codes::ageProofs, code.toUpper()) : older;
}

void OfferAgeProofs(Row record)
{
    // A copy, so that the change for one record leaves the shared list alone.
    Codes choices = codes::ageProofs;
    const QString own = record.Text("AgeProof"), text = GetAgeProofText(own);
    const auto same = std::ranges::find(choices, text, &Codes::value_type::first);
    // Stored PASS: its text Passport is found, and that choice now carries PASS instead of PASSP.
    // Stored E: its text isn't in the present list and is added at the end. An unknown or empty
    // code adds nothing.
    if (same != choices.end())
        same->second = own;
    else if (!text.isEmpty())
        choices.push_back({text, own});
    record.Suggest("AgeProof", choices);
}
