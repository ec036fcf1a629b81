/*
 * Describes the pages that show a family, a member or a policy at a glance, each as a caption, a
 * heading, columns and a function that fills a record set. Computed pages write out lines built
 * from the policies that TDmFamilyGlance reads once and keeps; listed pages run a query made for
 * the present selection. GlancePage::MakeSet has to prepare the set with its additional columns
 * before the page's fill opens it. The pages hold no data of their own, so one list of them serves
 * every selection.
 */
#include "presentations/family/GlancePages.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/PolicyBranch.h"
#include "core/PolicyStatus.h"
#include "ledger/Loans.h"
#include "plans/premium/Arrears.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "presentations/family/Returns.h"

using namespace entity;

namespace family {
namespace {

// Headings are functions because that of Premiums changes with the day. The text is captured by
// value, since the page outlives the call, and its %1 is left in place.
std::function<QString()> Fixed(const QString& heading)
{
    return [heading] { return heading; };
}

// ---- Pages that are worked out

template<class Line> struct Figure {
    // Its column name also names the column of the record set, so it must be unique within a page.
    Field field;
    Type type;
    // Gives the cell for one line; a null QVariant leaves it without a value.
    std::function<QVariant(const Line&)> value;
};

// The two overloads below win over this template for an exact QDate or ::Figure, so invalid dates
// and unknown amounts become null instead of being stored as they are.
template<class T> QVariant Plain(const T& value) { return QVariant::fromValue(value); }
QVariant Plain(QDate date) { return date.isValid() ? date : QVariant(); }
// The leading colons are needed: within this namespace, Figure is the column template above and
// not the amount that may be unknown.
QVariant Plain(const ::Figure& amount) { return amount ? QVariant::fromValue(*amount) : QVariant(); }

// A column that shows what `get` gives for a line. Amounts are added up in the foot, unless the column is given a format of its own.
template<class Line, class Get, class... Special> Figure<Line> Shows(const QString& caption, const QString& name, Get get, const Special&... special)
{
    using Result = std::remove_cvref_t<std::invoke_result_t<Get, const Line&>>;
    using Value = std::conditional_t<std::same_as<Result, ::Figure>, Money, Result>;
    // What the caller passes on, such as Sum or a Format, goes into the field first, because the
    // lines below look at the format to decide on the total.
    Field field{caption, name, ReadOnly, special...};
    // Whatever is not Money, a date or an int becomes Text, including a getter that returns a
    // QVariant. Such a column must be put together by hand, as the age in Claims is.
    const Type type = std::same_as<Value, Money>   ? Type::Money
                      : std::same_as<Value, QDate> ? Type::Date
                      : std::same_as<Value, int>   ? Type::Int
                                                   : Type::Text;
    // This has to come before the next line, which sets a format itself: the other way round,
    // columns of ::Figure would count as having their own format and lose their total.
    if (std::same_as<Value, Money> && field.format.isEmpty()) field.traits.insert(Sum);
    // Value and Result differ only for ::Figure, so this format goes to the amounts that can be
    // unknown, and it replaces one passed by the caller.
    if (!std::same_as<Value, Result>) field.format = "#,0.00;n/a";
    // std::invoke lets `get` be a pointer to a field, a pointer to a method such as &S::Total, or
    // a lambda.
    return {field, type, [get](const Line& line) { return Plain(std::invoke(get, line)); }};
}

// Makes a page from a list of columns and a function that gives its lines. Nothing is worked out
// here; `lines` runs anew each time the page is filled.
template<class Line> GlancePage Computed(const QString& caption, const QString& heading, const std::vector<Figure<Line>>& figures,
                                         const std::function<std::vector<Line>(TDmFamilyGlance&)>& lines)
{
    GlancePage page{.caption = caption, .heading = Fixed(heading), .computed = true};
    QStringList names;
    // Columns, extra and names are filled in the same order. The values of a row are later matched
    // to the names by position alone.
    for (const Figure<Line>& figure : figures) {
        page.columns.push_back(figure.field);
        page.extra.push_back({figure.field.column, figure.type});
        names << figure.field.column;
    }
    // Everything is captured by copy, because the arguments are gone when the page is filled. The
    // set must already have the columns in extra, which MakeSet adds.
    page.fill = [=](RecordSet& set, TDmFamilyGlance& glance) {
        std::vector<QVariantList> rows;
        for (const Line& line : lines(glance)) {
            QVariantList& row = rows.emplace_back();
            for (const Figure<Line>& figure : figures) row << figure.value(line);
        }
        set.Open();
        set.Append(names, rows);
    };
    return page;
}

GlancePage Summary()
{
    using S = HolderSummary;
    // The number of policies is an int, so it needs Sum to be totalled; the amounts get it from
    // Shows. A bar in a caption parts the heading of a group from that of its column.
    return Computed<S>("Summary", "Policy Summary of %1",
                       {Shows<S>("Holder", "HolderName", &S::holder), Shows<S>("Birth Date", "BirthDate", &S::birthDate),
                        Shows<S>("Policies", "NoOfPolicies", &S::policies, Sum), Shows<S>("Sum Assured", "SumAssured", &S::sumAssured),
                        Shows<S>("Risk Cover|Normal", "NormalRiskCover", &S::riskCover),
                        Shows<S>("Risk Cover|Accident", "AccidentRiskCover", &S::accidentCover),
                        Shows<S>("Maturity Amt", "MatAmt", &S::maturityAmount), Shows<S>("Survival Amt", "SurvivalAmt", &S::survivalAmount),
                        Shows<S>("Total Amt", "TotalAmt", &S::Total), Shows<S>("Premium p.a.", "Premium", &S::premium)},
                       [](TDmFamilyGlance& glance) { return BuildPolicySummary(glance.Details()); });
}

GlancePage Details()
{
    using D = PolicyDetail;
    // These two make getters for fields that lie deeper than the line itself, in its policy or in
    // the policy's args, where a plain pointer to a member of PolicyDetail cannot reach.
    const auto of = [](auto member) { return [member](const D& d) { return d.policy.*member; }; };
    const auto term = [](auto member) { return [member](const D& d) { return d.policy.args.*member; }; };
    using Terms = plans::TPolicyDetail;
    // Term, PPT and mode come from policy.next, while DOC is that of args. F. U. P shows nextDue
    // if the policy has a valid unpaid day, and else the FUP of args. Premium has a format of its
    // own and so no total: instalments of different modes, say a monthly and a yearly one, do not
    // add up to anything useful, whereas annual premiums do.
    return Computed<D>("Details", "Policy Details of %1",
                       {Shows<D>("Holder", "HolderName", &D::holder),
                        Shows<D>("Policy No", "PolicyNo", of(&StoredPolicy::policyNo)),
                        Shows<D>("DOC", "DOC", term(&Terms::DOC)),
                        Shows<D>("Plan Name", "PlanName", of(&StoredPolicy::planName)),
                        Shows<D>("Plan", "PlanNo", of(&StoredPolicy::planNo)),
                        Shows<D>("Term", "Term", [](const D& d) { return d.policy.next.term; }),
                        Shows<D>("PPT", "PPT", [](const D& d) { return d.policy.next.payingYears; }),
                        Shows<D>("Sum Assured", "SumAssured", &D::sumAssured),
                        Shows<D>("Mode", "StrMode", [](const D& d) { return GetModeName(d.policy.next.mode, d.policy.ecs); }),
                        Shows<D>("Premium", "ActPremium", &D::instalment, Format{"#,0.00"}),
                        Shows<D>("Annual Premium", "Premium", &D::annualPremium),
                        Shows<D>("Mat.Date", "MatDate", &D::maturityDate),
                        Shows<D>("Payment Upto", "MaxPaymentDate", &D::lastPremiumDate),
                        Shows<D>("Maturity Amt", "MatAmt", &D::maturityAmount),
                        Shows<D>("Survival Amt", "SurvivalAmt", &D::survivalAmount),
                        Shows<D>("F. U. P", "FUP", [](const D& d) { return d.policy.unpaid.isValid() ? d.nextDue : d.policy.args.FUP; }),
                        Shows<D>("Status", "Status", [](const D& d) { return GetPolicyStatusText(d.policy.status); }),
                        Shows<D>("Total Prem. Paid", "PremiumPaid", &D::premiumPaid),
                        Shows<D>("Risk Cover", "RiskCover", &D::riskCover),
                        Shows<D>("Vested Bonus", "VestedBonus", &D::vestedBonus),
                        Shows<D>("Surr. Value", "SurrValue", &D::surrenderValue),
                        Shows<D>("Loan Available", "TotLoanAvailable", &D::loanAvailable),
                        Shows<D>("Loan Taken", "LoanTaken", &D::loanTaken)},
                       &TDmFamilyGlance::Details);
}

GlancePage Claims()
{
    using R = Return;
    // An age of 0 leaves the cell empty. As this gives a QVariant, Shows would make the column
    // Text, so the entry below names Type::Int itself.
    const auto age = [](const R& r) { return r.age ? QVariant(r.age) : QVariant(); };
    // The returns are worked out at each filling, but from the policies and details that the
    // glance keeps. The type is translated here, as a value and not as a caption.
    return Computed<R>("Claim", "Policy Maturity details of %1",
                       {Shows<R>("Return Date", "ReturnDt", &R::date),
                        Shows<R>("Holder Name", "HolderName", &R::holder),
                        {{"Age", "Age", ReadOnly}, Type::Int, age},
                        Shows<R>("Policy No", "PolicyNo", &R::policyNo),
                        Shows<R>("Type", "Type", [](const R& r) { return Tr(r.type); }),
                        Shows<R>("Return Amt", "ReturnAmt", &R::amount)},
                       [](TDmFamilyGlance& glance) { return BuildReturns(glance.Policies(), glance.Details()).rows; });
}

// ---- Pages that are queries

using Sql = std::function<QString(const Selection&)>;

// Needs both Mode and ECS in the row. Queries on tables without an ECS therefore select 0 under
// that name.
void NameMode(Row row) { row["StrMode"] = GetModeName(row.Text("Mode"), row.Bit("ECS")); }

// A conversion leaves the premiums before it as they were.
void TakeTermsOfDues(RecordSet& dues)
{
    // The terms of all policies in the set are read in one go, by the key PolicyPropInternalNo,
    // which the query must select even though no column shows it.
    const auto terms = ledger::ReadTerms(dues.Base(), KeysOf(dues.Rows(), "PolicyPropInternalNo"));
    for (const Row& due : dues.Rows()) {
        const ledger::TermsHeld& held = *terms.constFind(due.Int("PolicyPropInternalNo"));
        // Without a conversion the values that the query took from the policy hold for each due,
        // and the row stays as it is.
        if (!held.HaveChanged()) continue;
        const ledger::Terms& then = held.On(due.Date("DueDate"));
        due["ECS"] = then.ecs;
        due["PlanNo"] = plans::PlanRow(then.plan).PlanNo;
        due["Term"] = then.term;
        // For mode P the row keeps the paying term that the query gave.
        if (then.mode != "P") due["PremiumPayiTerm"] = then.payingYears;
        due["Mode"] = then.mode;
        // Comes last, since it makes the name from the Mode and ECS just written; otherwise
        // StrMode would still name the policy's own mode.
        NameMode(due);
    }
}

// The query gets the selection's key as :key, this day as :today and that a year from now as :inAYear. A column StrMode shows the row's mode by its
// name, and what falls due on a DueDate has the terms of that day.
GlancePage Listed(const QString& caption, const std::function<QString()>& heading, const Fields& columns, const Sql& sql)
{
    // The function for the SQL is kept and not its text, so the query is made afresh for whatever
    // selection the glance has when the page is filled.
    return {caption, heading, columns, [sql](RecordSet& set, TDmFamilyGlance& glance) {
                set.SetSql(sql(glance.selection));
                // All three values are passed for every query, also where its text names fewer of
                // them. From 29 February, addYears gives 28 February of the next year.
                set.Open({{"key", glance.selection.key}, {"today", Today()}, {"inAYear", Today().addYears(1)}});
                // The mere presence of the column DueDate switches this on. A query that selects
                // it must also give PolicyPropInternalNo, PlanNo, Term, PremiumPayiTerm, Mode and
                // ECS, which are read or overwritten there.
                if (set.ColumnIndex("DueDate") >= 0) TakeTermsOfDues(set);
            }};
}

// The query has to call its main table p, whether that is PolicyProposal or Proposal. The blanks
// at both ends keep it apart from the text that it is joined to.
const QString withHolder = " join Member as h on h.MemberInternalNo = p.HolderInternalNo ";

// A premium that went with the proposal has no deposit. Open ones stand here as long as somebody owes them.
GlancePage Premiums()
{
    // Worked out when the heading is asked for, so the day moves on while the list of pages stays
    // the same.
    const auto heading = [] { return "Premium deposit details and dues till " + FormatDate(Today().addYears(1)) + " of %1"; };
    return Listed("Premium", heading,
                  {{"Holder Name", "HolderName"},
                   {"Policy No", "PolicyNo"},
                   {"D.O.C", "DOC"},
                   {"Plan", "PlanNo"},
                   {"Term", "Term"},
                   {"P.P.T", "PremiumPayiTerm"},
                   {"Mode", "StrMode"},
                   {"Premium", "PremiumAmount"},
                   {"Due Date", "DueDate"},
                   {"Payment Date", "PaidOn"},
                   {"Branch No", "BranchNo"},
                   {"ECS", "ECS"}},
                  [](const Selection& selection) {
                      // PaidOn is the day of payment or, failing that, the due date if the premium
                      // is fully adjusted: 1000 adjusted against 1000 counts as paid, 400 does
                      // not. A due that is not fully adjusted appears only if OwesPremiums holds.
                      // The brackets around the two cases matter, since the `or` would otherwise
                      // let rows past the limit of a year, the waiver and the selection.
                      return R"(select h.Name as HolderName, p.PolicyNo, t.Date as DOC, i.PlanNo, p.Term, p.PremiumPayiTerm, p.Mode, p.ECS,
                          p.PolicyPropInternalNo, d.PremiumAmount, d.DueDate, b.BranchNo,
                          coalesce()" +
                             PaymentDay("d") +
                             R"(, case when d.AdjustAmount >= d.PremiumAmount then d.DueDate end) as PaidOn from PolicyProposal as p)" + withHolder +
                             R"(join PremiumDue as d on d.PolicyPropInternalNo = p.PolicyPropInternalNo
                          join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
                          join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo
                          left join Agency as g on g.AgencyInternalNo = p.AgencyInternalNo)" +
                             JoinBranch("p", "g") + R"(where d.DueDate <= :inAYear and not )" + IsWaived("d") +
                             " and (d.AdjustAmount >= d.PremiumAmount or (" + plans::OwesPremiums() + ")) and " + selection.Condition() +
                             " order by d.DueDate desc, h.Name, p.PolicyNo";
                  });
}

GlancePage Proposals()
{
    return Listed("Pend. Proposal", Fixed("Pending Proposals of %1"),
                  {{"Holder Name", "HolderName"},
                   {"Birth Date", "BirthDate"},
                   {"Proposal No", "ProposalNo"},
                   {"Prop.Date", "Date"},
                   {"Plan", "PlanNo"},
                   {"Term", "Term"},
                   {"P.P.T", "PremiumPayingTerm"},
                   {"Mode", "StrMode"},
                   {"Sum Assured", "SumAssured"},
                   {"Premium", "Premium"}},
                  [](const Selection& selection) {
                      // A proposal is pending while its PolicyPropInternalNo is null, that is, as
                      // long as it is not tied to a policy. The 0 as ECS is there for NameMode.
                      // Proposals of the same date follow in the order of their keys.
                      return R"(select h.PrintName as HolderName, h.BirthDate, p.ProposalNo, t.Date, i.PlanNo, p.Term, p.PremiumPayingTerm, p.Mode,
                          0 as ECS, p.SumAssured, p.Premium from Proposal as p)" +
                             withHolder + R"(join InsuranceTransaction as t on t.TransactionInternalNo = p.ProposalInternalNo
                          join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo where p.PolicyPropInternalNo is null and )" +
                             selection.Condition() + " order by t.Date, p.ProposalInternalNo";
                  });
}

GlancePage Conversions()
{
    return Listed("Conversion", Fixed("Policy Conversion details of %1"),
                  {{"Holder Name", "HolderName"},
                   {"Policy No", "PolicyNo"},
                   {"Date", "Date"},
                   {"New|Plan", "PlanNo"},
                   {"New|Term", "Term"},
                   {"New|PPT", "PremiumPayingTerm"},
                   {"New|Mode", "StrMode"},
                   {"New|S.A.", "SumAssured"},
                   {"New|Premium", "Premium"},
                   {"New|Nominee", "Nominee"},
                   {"Relation With Nominee", "RelationWithNominee"},
                   {"Nominee Age", "AgeOfNominee"},
                   {"Appointee", "Appointee"}},
                  [](const Selection& selection) {
                      // The inner join to Conversion gives one row for each conversion: a policy
                      // converted twice stands here twice, by date, and one never converted not at
                      // all. The plan is joined with a left join, so a conversion without one
                      // keeps its row with an empty plan number.
                      return R"(select h.PrintName as HolderName, p.PolicyNo, t.Date, i.PlanNo, c.Term, c.PremiumPayingTerm, c.Mode, 0 as ECS,
                          c.SumAssured, c.Premium, c.Nominee, c.RelationWithNominee, c.AgeOfNominee, c.Appointee from PolicyProposal as p)" +
                             withHolder + R"(join Conversion as c on c.PolicyPropInternalNo = p.PolicyPropInternalNo
                          join InsuranceTransaction as t on t.TransactionInternalNo = c.ConversionInternalNo
                          left join InsurancePlan as i on i.PlanInternalNo = c.PlanInternalNo where )" +
                             selection.Condition() + " order by h.Name, p.PolicyNo, t.Date";
                  });
}

// What a surrender, a death or the maturity has settled is no debt any more.
GlancePage Loans()
{
    return Listed("Loan", Fixed("Loan details of %1"), {{"Holder", "HolderName"}, {"Policy No", "PolicyNo"}, {"Loan Amount", "Amount", Sum}},
                  [](const Selection& selection) {
                      // The loans are summed in a subquery, so each policy has one row however
                      // many loans it has. Where no loan meets the conditions the sum is null, not
                      // 0, and the policy's row remains. Entries that carry an
                      // InterestPaymentInternalNo are left out of the sum.
                      return R"(select h.PrintName as HolderName, p.PolicyNo, (select sum(l.Amount) from Loan as l
                          join InsuranceTransaction as g on g.TransactionInternalNo = l.LoanInternalNo
                          where l.PolicyPropInternalNo = p.PolicyPropInternalNo and l.InterestPaymentInternalNo is null and )" +
                             ledger::OwesInterest("g.Date") + ") as Amount from PolicyProposal as p" + withHolder +
                             "join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo where " + selection.Condition() +
                             " order by h.Name, p.PolicyNo";
                  });
}

GlancePage Messages()
{
    return Listed("Communication", Fixed("Messages to %1"),
                  {{"Name", "Name"},
                   {"Mobile No", "MobileNo"},
                   {"Message", "Message"},
                   {"Received On", "QueuedOn"},
                   {"Sent On", "SentOn"},
                   {"Remark", "Remark"},
                   {"Scheduled For", "ScheduleOn"}},
                  [](const Selection& selection) {
                      // The kind of the selection is the index, so the entries must keep the order
                      // family, member, policy. Messages are tied to a member or a family, and for
                      // a policy 1 = 0 gives an empty page.
                      const QStringList conditions{
                          "FamilyInternalNo = :key or MemberInternalNo in (select MemberInternalNo from Member where FamilyInternalNo = :key)",
                          "MemberInternalNo = :key", "1 = 0"};
                      // The condition stands alone after `where`; a further `and` would need
                      // brackets around it, because that of a family contains an `or`. Messages
                      // without a SentOn come first.
                      return "select Name, MobileNo, Message, ReceivedOn as QueuedOn, SentOn, Remark, ScheduleOn from SMSQueue where " +
                             conditions[selection.kind] + " order by SentOn nulls first, Name";
                  });
}

// A member has only his own documents; a family has those of its members and of their policies.
GlancePage Attachments()
{
    return Listed(
        "Attachment", Fixed("Documents of %1"),
        {{"Name", "Name"}, {"Policy No", "PolicyNo"}, {"Description", "Description"}, {"Last Modified", "LastModify"}},
        [](const Selection& selection) {
            // Both halves of the union share this list and so agree in number and order of
            // columns. The aliases are needed too, as the order of the whole union goes by the
            // names of its result.
            const QString document =
                              "a.AttachmentInternalNo as AttachmentInternalNo, a.Description, a.LastModify as LastModify, a.Extension, a.SavedAs",
                          attached = " join Attachment as a on a.AttachmentInternalNo = x.AttachmentInternalNo where " + selection.Condition();
            QStringList parts;
            // A family passes both tests and gets both halves, a member only this one and a policy
            // only the next, so at least one part is there to join. The empty PolicyNo fills the
            // place that the other half has for its number.
            if (selection.kind != Selection::Policy)
                parts << "select h.Name, '' as PolicyNo, " + document +
                             " from Member as h join MemberAttachment as x on x.MemberInternalNo = h.MemberInternalNo" + attached;
            if (selection.kind != Selection::Member)
                parts << "select h.Name, p.PolicyNo, " + document + " from PolicyProposal as p" + withHolder +
                             "join TransactionAttachment as x on x.TransactionInternalNo = p.PolicyPropInternalNo" + attached;
            // With `union all` nothing is merged: a document attached to two policies of the
            // family is listed once for each.
            return parts.join(" union all ") + " order by LastModify, AttachmentInternalNo";
        });
}

}

// Reads the policies on the first call and hands out the same ones afterwards, so a later change
// of the selection does not show as long as they are kept. The fund values are put in within the
// same step, so that all pages work with the same figures.
const std::vector<StoredPolicy>& TDmFamilyGlance::Policies()
{
    if (!policies) {
        policies = ReadPolicies(selection);
        UseFundValues(*policies, BuildPlanNAVReturn(selection));    // As the family's printed presentation does.
    }
    return *policies;
}

// Goes through Policies(), so it does not matter which of the two is called first, and both rest
// on the same reading of the data.
const std::vector<PolicyDetail>& TDmFamilyGlance::Details()
{
    if (!details) details = BuildPolicyDetail(Policies());
    return *details;
}

// Makes the record set that suits this page but does not open it; the page's fill does that. The
// caller owns the set.
std::unique_ptr<RecordSet> GlancePage::MakeSet(Database& db) const
{
    auto set = std::make_unique<RecordSet>(db, QString());
    for (const auto& [name, type] : extra) set->AddColumn(name, type);
    // Only query pages need this. A computed page may have a StrMode as well, as Details does, but
    // it is already among extra, arrives with its text and has no Mode or ECS for NameMode to
    // read.
    if (!computed && std::ranges::count(columns, "StrMode", &Field::column)) {
        set->AddColumn("StrMode", Type::Text);
        set->readRow = NameMode;
    }
    return set;
}

// The list is built on the first call and then shared, in the order given here. A new page needs
// its function in this list and nothing else in it, because selection and data reach a page only
// through the glance passed to its fill.
const std::vector<GlancePage>& GlancePages()
{
    static const std::vector pages{Summary(), Details(), Premiums(), Proposals(), Claims(), Conversions(), Loans(), Messages(), Attachments()};
    return pages;
}

}
