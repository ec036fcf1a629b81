#pragma once
#include "platform/data/Database.h"
#include "platform/data/Schema.h"

// One value of one record, by a question to the open database: GetMemberName(key). Each look-up is its own statement; the arguments
// are its parameters in the order in which they stand there. When nothing is found the answer is 0, empty or no date.
template<class Result, class... Keys> struct LookUp {
    const char* sql;
    Result operator()(const Keys&... keys) const;
};

// clang-format off

// Members
inline constexpr LookUp<QString, int>
    GetMemberName        {"select Name from Member where MemberInternalNo = :member"},
    GetMemberDisplayName {"select coalesce(nullif(PrintName, ''), Name) from Member where MemberInternalNo = :member"},
    GetMemberSex         {"select Sex from Member where MemberInternalNo = :member"};
inline constexpr LookUp<QDate, int>
    GetMemberBirthDate   {"select BirthDate from Member where MemberInternalNo = :member"};
inline constexpr LookUp<bool, int>
    IsClient             {"select count(*) from Client where MemberInternalNo = :member"};

// Policies
inline constexpr LookUp<int, int>
    GetPolicyHolder      {"select HolderInternalNo from PolicyProposal where PolicyPropInternalNo = :policy"};
inline constexpr LookUp<QDate, int>
    // The end of the premium-paying term when all premiums are paid.
    GetFirstUnpaidDueDate{"select coalesce((select min(DueDate) from PremiumDue where PolicyPropInternalNo = :policy and PremiumAmount > AdjustAmount), "
                          "AddMonths(Date, 12 * PremiumPayiTerm)) from PolicyProposal "
                          "join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo where PolicyPropInternalNo = :policy"};

// Loans: the one running when the date began, and the one that begins on it or before
inline constexpr LookUp<Money, int, QDate>
    GetLoanAmountOnDate  {"select Amount from Loan join InsuranceTransaction on TransactionInternalNo = LoanInternalNo "
                          "where PolicyPropInternalNo = :policy and Date < :date order by Date desc, LoanInternalNo desc limit 1"};
inline constexpr LookUp<QDate, int, QDate>
    GetLoanDateOnDate    {"select max(Date) from Loan join InsuranceTransaction on TransactionInternalNo = LoanInternalNo "
                          "where PolicyPropInternalNo = :policy and Date <= :date"};

// Plans, funds and riders
inline constexpr LookUp<Money, int, int, QDate>
    GetFundNAVOnDate     {"select NAV from InsurancePlanNAV where PlanInternalNo = :plan and FundInternalNo = :fund and Date <= :day "
                          "order by Date desc limit 1"};
inline constexpr LookUp<QDate>
    GetLastBonusValuationDate{"select max(ValuationOn) from Bonus"};
inline constexpr LookUp<QString, int>
    GetAnnuityOptionName {"select Name from AnnuityOption where AnnuityOptionInternalNo = :option"},
    GetRiderName         {"select Name from Rider where RiderInternalNo = :rider"},
    GetUnderwritingRemark{"select LongRemark from Underwritting where IndexNo = :number"};

// Messages: a summary message replaces many of its kind
inline constexpr LookUp<QString, int>
    GetSummarySMSMessage {"select Message from SMS where SummarySMSOfSMSID = :sms"};

// The database itself
inline constexpr LookUp<int>
    GetLetterHeadCount   {"select count(*) from LetterHead"};
inline constexpr LookUp<QString>
    GetLetterHeadName    {"select Name from LetterHead order by LetterHeadInternalNo limit 1"};
inline constexpr LookUp<Money>
    GetDatabaseVersion   {"select Version from Setting"};

// clang-format on

// By the birth date, known or assumed (core/People.h), else the age that was entered.
int GetMemberAge(bool nearBirthday, int memberInternalNo, QDate asOnDate);

struct PendingInterest {
    int Count = 0;
    QDate FULI{};    // the first one's date
    Money Amount{};
};
PendingInterest GetPendingLoanInterest(int policyPropInternalNo, QDate date);

struct TProspectiveClientDetail {
    int AddressInternalNo = 0;
    QDate WeddingAnniversary{};
    QString Cellular{}, Pager{}, Email{};
};
std::optional<TProspectiveClientDetail> GetProspectiveClientDetail(int prospectiveClientInternalNo);

// The record that a register opens for a member and a policy.
int GetRegisterRecordNo(const QString& registerName, int memberInternalNo, int policyPropInternalNo);

// What is printed for a stored code, found in any case.
QString GetOccupationText(const QString& code);
QString GetAgeProofText(const QString& code);
// The rule for a record's AgeProof. Older records name their proof by another code, which stays among the choices until the user chooses anew.
void OfferAgeProofs(Row record);

// ---- how a look-up asks ----
QVariant FirstValue(const char* sql, const QVariantList& keys);

template<class Result, class... Keys> Result LookUp<Result, Keys...>::operator()(const Keys&... keys) const
{
    const QVariant value = FirstValue(sql, {QVariant::fromValue(keys)...});
    if constexpr (std::is_same_v<Result, Money>)
        return Normal(Type::Money, value).template value<Money>();
    else if constexpr (std::is_same_v<Result, QDate>)
        return Normal(Type::Date, value).toDate();
    else if constexpr (std::is_same_v<Result, QString>)
        return Normal(Type::Text, value).toString();
    else
        return value.value<Result>();
}
