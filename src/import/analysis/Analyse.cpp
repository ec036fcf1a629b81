#include "core/Modes.h"
#include "import/Import.h"
#include "import/analysis/Likeness.h"
#include "import/analysis/Matcher.h"
#include "import/analysis/Salutations.h"
#include "import/save/Steps.h"
#include "ledger/Follow.h"
#include "plans/premium/Arrears.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Schema.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace importing {
namespace {
struct FormerTerms {
    Money premium, sumAssured;
    QDate until;     // the last day before a conversion
    bool byAgent;    // who has entered it
};
QMultiHash<int, FormerTerms> TermsBeforeConversions()    // by policy
{
    const auto amount = [](const QVariant& value) { return Normal(Type::Money, value).value<Money>(); };
    QMultiHash<int, FormerTerms> terms;
    for (QSqlQuery row = Db().Run("select h.PolicyPropInternalNo, h.Premium, h.SumAssured, h.ApplicableTo, ConversionType from ConversionHistory h "
                                  "join Conversion c on c.ConversionInternalNo = h.ConversionInternalNo");
         row.next();)
        terms.insert(row.value(0).toInt(),
                     {amount(row.value(1)), amount(row.value(2)), Normal(Type::Date, row.value(3)).toDate(), row.value(4) != fromFile});
    return terms;
}

// The first due, by policy, that the agent's own deposits have paid since that day.
QHash<int, QDate> PaidSince(QDate day)
{
    QHash<int, QDate> dues;
    for (QSqlQuery row = Db().Run("select d.PolicyPropInternalNo, min(d.DueDate) from PremiumDue as d join PremiumDeposit as x on "
                                  "x.PremiumDepositInternalNo = d.PremiumDepositInternalNo and x.PremiumDepositDetailInternalNo = "
                                  "d.PremiumDepositDetailInternalNo join InsuranceTransaction on TransactionInternalNo = x.PremiumDepositInternalNo "
                                  "where x.PaidWhenDue = 0 and Date >= :day group by d.PolicyPropInternalNo",
                                  {{"day", day}});
         row.next();)
        dues[row.value(0).toInt()] = Normal(Type::Date, row.value(1)).toDate();
    return dues;
}

// What the agent has entered since a month before the day of a file. The file may have been written without it.
struct Unknown {
    Unknown(QDate day, bool isSure) : day(day), isSure(isSure), since(day.addMonths(-1)) {}

    // The last day on which the policy had the terms of the file, if that may be older than the conversion since. A policy in arrears may be
    // converted from a day long past. As long as no premium is paid behind that day, a file needn't be newer.
    QDate FormerTermsUntil(const PolicyChange& change) const
    {
        const TPolicyRecord& record = change.record;
        QDate last;
        for (const FormerTerms& terms : formerTerms.values(change.stored.key)) {
            if (isSure && !terms.byAgent) continue;    // It comes from an older file.
            const bool mayBeOlder =
                terms.until >= since || (terms.byAgent && record.FUP.isValid() && MonthsBetween(terms.until.addDays(1), record.FUP) <= 0);
            if (mayBeOlder && terms.premium == record.premium && terms.sumAssured == record.sumAssured) last = std::max(last, terms.until);
        }
        return last;
    }

    QDate day;
    bool isSure;    // Else it is only that of the import.
    QDate since;
    QMultiHash<int, FormerTerms> formerTerms = TermsBeforeConversions();
    QHash<int, QDate> paid = PaidSince(since);
};

PolicyChange ChangeOf(const StoredPolicy& stored, const TPolicyRecord& record, const Unknown& unknown)
{
    PolicyChange change{stored, record};
    const QDate toldOn = stored.toldOn <= Today() ? stored.toldOn : QDate();    // A clock was wrong that has put it into the future.
    const bool isOlder = unknown.day < toldOn;                                  // Then nothing changes unless the user ticks it.
    change.record.toldOn = std::max(unknown.day, toldOn);
    // Where the premiums fall due by a commencement that was typed in another month, the file's date moves by as many months as they do.
    if (const int months = GetModeMonths(stored.mode); months && MonthsBetween(record.DOC, stored.firstUnpaid) % months)
        change.record.FUP = record.FUP.addMonths(MonthsBetween(record.DOC, stored.commencement) -
                                                 ledger::MonthsSkipped(stored.mode, record.DOC, stored.commencement));
    change.mayBeOlder = isOlder || (stored.lastReturned.isValid() && stored.lastReturned >= unknown.since);
    change.PayAgain = !change.MayBePaidAgain();
    // Files write 0 where nothing is paid any more, and may not know of the latest conversion yet. Neither is a new premium. If they don't know of it
    // for long, the user may take it back.
    const QDate asBefore = change.InstalmentsPaid() || change.MovesBack() ? QDate() : unknown.FormerTermsUntil(change);
    if (record.premium == 0 || asBefore >= unknown.since) change.record.premium = stored.nextPremium;
    const QDate paid = unknown.paid.value(stored.key);
    change.GoBack = !isOlder && (!paid.isValid() || MonthsBetween(paid, change.record.FUP) < 0);
    change.Convert = !isOlder && !asBefore.isValid() && (change.GoBack || !change.HasEarlierDate());    // An old file has old terms, too.
    return change;
}

// The line of a transferred policy stays as it was then.
bool TellsNothingNew(const PolicyChange& change)
{
    const bool isOld = change.record.isTransferred && MonthsBetween(change.stored.firstUnpaid, change.record.FUP) <= 0;
    return isOld || !change.ChangesAnything();
}

// Files don't tell the day of a death. The policy that it has closed may have been paid up for years, but he has lived as long as premiums of any of
// his policies were paid. Where none can be paid any more, he has lived as long as files had his policies in force.
void DateDeaths(WorkBook& book, const QHash<QString, StoredPolicy>& stored)
{
    std::map<int, QDate> lived;    // by the keys of members, or their places in the book with a minus
    std::set<int> paying;
    QDate lastFile;
    const auto note = [&](int holder, QDate unpaid) { lived[holder] = std::max(lived[holder], std::min(unpaid, Today())); };
    const auto holderOf = [&](const WorkPolicy& policy) {
        const int key = book.members[size_t(policy.holder)].stored;
        return key ? key : -policy.holder - 1;
    };
    for (const StoredPolicy& policy : stored) {
        note(policy.holder, policy.firstUnpaid);
        lastFile = std::max(lastFile, policy.toldOn);
        if (policy.owes && !plans::UnpaidPolicy{{.FUP = policy.firstUnpaid}}.IsOver(Today())) paying.insert(policy.holder);
    }
    for (const StoredPolicy& policy : stored)
        if (!policy.hasEnded && !paying.contains(policy.holder)) note(policy.holder, lastFile);
    for (const PolicyChange& change : book.changes) note(change.stored.holder, change.record.FUP);
    for (const WorkPolicy& policy : book.policies) note(holderOf(policy), policy.record.FUP);
    const auto date = [&](TPolicyRecord& r, int holder) { r.lived = r.term ? std::min(lived[holder], r.DOC.addYears(r.term)) : lived[holder]; };
    for (PolicyChange& change : book.changes) date(change.record, change.stored.holder);
    for (WorkPolicy& policy : book.policies) date(policy.record, holderOf(policy));
}

// Neither their names nor their birth dates are the same. Where only an age is known, it may be out of date.
bool AreOfTwoPeople(const TPolicyRecord& a, const TPolicyRecord& b)
{
    const auto born = [](const TPolicyRecord& r) { return r.DOB.isValid() ? r.DOB : r.age ? r.DOC.addYears(-*r.age) : QDate(); };
    const int mostDays = a.DOB.isValid() && b.DOB.isValid() ? 0 : 2 * 366;
    return born(a).isValid() && born(b).isValid() && std::abs(born(a).daysTo(born(b))) > mostDays && BareName(a.holder) != BareName(b.holder);
}

// ADITHYA P may be the proposer of a child that the first line of his address names, or a child with the initial P. Then the line is his house, and
// his parents, brothers and sisters have it, too. Two children of one name live at two addresses.
void FindSharedLines(std::vector<std::optional<TPolicyRecord>>& records)
{
    static const QRegularExpression marker("\\bPR?\\W*$", QRegularExpression::CaseInsensitiveOption);
    const auto placeOf = [](const Address& a) { return OnlyLetters(a.Add1.toUpper()) + '\n' + (a.Zip.isEmpty() ? OnlyLetters(a.Lines()) : a.Zip); };
    QHash<QString, std::vector<const TPolicyRecord*>> byPlace;
    for (const auto& record : records)
        if (record && !record->address.Add1.isEmpty()) byPlace[placeOf(record->address)].push_back(&*record);
    for (auto& record : records)
        if (record && record->holder.contains(marker))
            record->sharesFirstLine = std::ranges::any_of(byPlace[placeOf(record->address)], [&](const TPolicyRecord* other) {
                const bool mayNameAChild = other->holder.contains(marker);
                return (!mayNameAChild || other->address.Lines() == record->address.Lines()) && AreOfTwoPeople(*record, *other);
            });
}

// The proposer is the holder where nobody else is named. The sex may stay open.
void CleanRecord(TPolicyRecord& r, const Keywords& keywords)
{
    if (r.MayBeMinor() || r.plan.JointLife) keywords.SplitHolderAndProposer(r);
    const Keywords::Salutation holder = keywords.CleanName(r.holder), proposer = keywords.CleanName(r.proposer);
    static const QRegularExpression wifeOf("\\b[DW]/O\\b", QRegularExpression::CaseInsensitiveOption);
    const bool isWoman = r.plan.forWomenOnly || (holder.sex.isEmpty() && (r.holder + ' ' + r.address.Add1).contains(wifeOf));
    r.sex = isWoman ? "F" : holder.sex;
    r.holderSalutation = isWoman && holder.sex == "M" ? QString() : ShortSalutation(holder.written);
    r.proposerSalutation = ShortSalutation(proposer.written);
    if (r.proposer.isEmpty()) r.proposer = r.holder;
    keywords.ExtractCityDistrictState(r.address);
    r.address = Tidy(r.address);
    for (QString* text : {&r.holder, &r.proposer, &r.nominee}) *text = CapitaliseWords(text->simplified()).left(nameLength);
}

// A policy that the book lacks, with the premium that it had. Throws a DatabaseError if it can't be taken over.
TPolicyRecord NewPolicy(TPolicyRecord record, bool isFromFile)
{
    const QString policy = "Policy No : " + record.policyNo;
    if (record.DOC > Today().addYears(1)) throw DatabaseError{Tr(policy + " has been skipped as it contains invalid DOC")};
    if (record.DOB > record.DOC) throw DatabaseError{Tr(policy + " has been skipped as it contains invalid DOB")};
    if (isFromFile && record.agencyCode.isEmpty()) throw DatabaseError{Tr(policy + " skipped as the policy is new & does not have agencycode")};
    if (record.premium != 0) return record;
    // Files write 0 where nothing is paid any more. Dues of 0 would count as paid.
    const std::optional<Money> premium = TariffPremium(record);
    if (!premium)
        throw DatabaseError{Tr(policy + " has been skipped as its premium is 0 and the tariff has no rate for it. Please enter the policy "
                                        "by hand, with the premium that it had.")};
    record.premium = *premium;
    return record;
}

// The policies of a source. All are read before the first is taken into the book, since they tell of each other's names and addresses.
class SourcePolicies {
public:
    SourcePolicies(const SourceRows& source, const Layout& layout, const FileOptions& options, const Keywords& keywords)
        : source(source), options(options), keywords(keywords), records(source.rows.size())
    {
        const RecordReader reader(layout, source, options.modeInCharacters, stored);
        ForEachRow([&](size_t row) { records[row] = reader.ReadPolicyRecord(source.rows[row]); });
        FindSharedLines(records);
        for (auto& record : records)
            if (record) CleanRecord(*record, keywords);
    }

    std::vector<Names::Bearer> People() const
    {
        std::vector<Names::Bearer> people;
        for (const auto& record : records) {
            if (!record) continue;
            people.push_back({record->holder, record->sex});
            for (QString other : {record->proposerSalutation + ' ' + record->proposer, record->nominee})
                if (const QString sex = keywords.CleanName(other).sex; !sex.isEmpty()) people.push_back({other, sex, false});
        }
        return people;
    }

    void AddTo(WorkBook& book, Matcher& matcher)
    {
        for (auto& record : records)
            if (record && record->plan.JointLife) matcher.ShareSurname(*record);
        ForEachRow([&](size_t row) {
            if (records[row]) Take(*records[row], IsExcluded(row) || records[row]->DOC <= options.commencedAfter, book, matcher);
        });
        for (const auto& [row, error] : errors) book.errors << error;
        // A file that is older than a policy in it was saved by a computer whose clock was wrong.
        const bool isSure = options.savedOn.isValid() && options.savedOn >= newest;
        const Unknown unknown(isSure ? std::min(options.savedOn, Today()) : Today(), isSure);
        book.toldOn = unknown.day;
        for (PolicyChange& change : book.changes) {
            change = ChangeOf(change.stored, change.record, unknown);
            const QDate unpaid = change.record.FUP;
            if (isSure && !change.record.isTransferred && unpaid.isValid() && unpaid <= unknown.day) book.unpaid.insert(change.stored.key);
        }
        for (TPolicyRecord& record : added) {
            if (isSure) record.toldOn = unknown.day;
            matcher.AddImportedPolicy(record);
        }
        matcher.Finish();
        DateDeaths(book, stored);
        book.unchanged = int(std::erase_if(book.changes, TellsNothingNew));
    }

private:
    bool IsFile() const { return !source.lines.empty(); }

    bool IsExcluded(size_t row) const    // by its status
    {
        constexpr int inForce = 21;
        bool isNumber = false;
        const int status = source.Text(source.rows[row], "Status").toInt(&isNumber);
        return options.excludedStatuses.contains(isNumber ? status : inForce);
    }

    // A row that can't be used is an error, unless nobody wants it.
    void ForEachRow(const std::function<void(size_t)>& step)
    {
        for (size_t row = 0; row < source.rows.size(); ++row, progress.Step()) {
            try {
                step(row);
            } catch (const ConnectionLost&) {
                throw;
            } catch (const DatabaseError& error) {
                if (!IsExcluded(row)) errors[row] = (IsFile() ? Tr("Line " + QString::number(source.lines[row])) + ": " : QString()) + error.message;
            }
        }
    }

    void Take(const TPolicyRecord& record, bool isLeftOut, WorkBook& book, Matcher& matcher)
    {
        const auto known = stored.find(record.policyNo);
        const bool isStored = known != stored.end(), isAnother = isStored && matcher.IsAnother(record, *known);
        if (!isLeftOut) {
            const QString policy = "Policy No : " + record.policyNo;
            if (taken.contains(record.policyNo)) throw DatabaseError{Tr(policy + " has been skipped as it comes a second time")};
            if (isAnother)
                throw DatabaseError{Tr(policy + " has been skipped as your data has another policy of this number, that of " + known->holderName)};
            if (isStored)
                book.changes.push_back({*known, record});
            else
                added.push_back(NewPolicy(record, IsFile()));
            taken << record.policyNo;
            if (record.DOC <= Today()) newest = std::max(newest, record.DOC);
        }
        // One that is left out still tells what the source calls its holder, whom the user may have put right in the book.
        if (isStored && !isAnother) matcher.Recognise(record, *known);
    }

    const SourceRows& source;
    const FileOptions& options;
    const Keywords& keywords;
    const QHash<QString, StoredPolicy> stored = ReadStoredPolicies();
    std::vector<std::optional<TPolicyRecord>> records;    // none where a row can't be read
    std::vector<TPolicyRecord> added{};                   // They come once the stored ones have told where their holders live now.
    QSet<QString> taken{};                                // the numbers of both
    QDate newest{};                                       // the last commencement of both
    std::map<size_t, QString> errors{};                   // by rows
    Progress progress{"Verifying & Grouping Data...", 2 * std::ssize(source.rows)};
};

// A stored client keeps what the book has of him.
void LeaveNewDetails(WorkBook& book)
{
    RecordSet clients(Db(), "select * from Client");
    clients.Open();
    QHash<int, Row> stored;
    for (const Row& client : clients.Rows()) stored.insert(client.Int("MemberInternalNo"), client);
    for (WorkMember& member : book.members)
        if (const auto client = stored.constFind(member.stored); client != stored.constEnd())
            std::erase_if(member.details, [&](const auto& detail) { return client->Has(detail.first); });
}
}

WorkBook Analyse(const QStringList& lines, const Layout& layout, const FileOptions& options)
{
    const Keywords keywords = Keywords::Load();
    const SourceRows source = layout.Cut(lines);
    SourcePolicies policies(source, layout, options, keywords);
    WorkBook book;
    Matcher matcher(book, keywords, policies.People(), options.developmentOfficer);
    policies.AddTo(book, matcher);
    return book;
}

WorkBook Analyse(const OtherBook& other)
{
    WorkBook book;
    book.listsPeople = true;
    std::vector<Names::Bearer> names;
    for (const QStringList& row : other.members.rows) names.push_back({other.members.Text(row, "HolderName")});
    const Keywords keywords = Keywords::Load();
    Matcher matcher(book, keywords, names, false);
    Progress progress("Checking Family Details...");
    matcher.ImportOtherFamilies(other.families);
    progress.SetText("Checking Family Member Details...");
    for (const QStringList& row : other.members.rows) {
        try {
            matcher.ImportOtherMember(other.members, row);
        } catch (const ConnectionLost&) {
            throw;
        } catch (const DatabaseError& error) {
            book.errors << other.members.Text(row, "HolderName") + ' ' + Tr("cann't be imported.") + " (" + Tr(error.message) + ')';
        }
        progress.Step();
    }
    SourcePolicies(other.policies, OtherProgramLayout(), {}, keywords).AddTo(book, matcher);
    LeaveNewDetails(book);
    return book;
}

}
