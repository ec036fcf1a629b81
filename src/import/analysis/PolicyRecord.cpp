/*
 * Turns one row of an import source into a policy record, or refuses the row with a message that
 * names the policy and the field. The layout's columns are read and checked one at a time, each on
 * its own. What depends on several of them follows in a fixed order: the name, the mode, the terms
 * and last the date of the next unpaid premium. Plans are loaded once from the database, and the
 * policies already stored help to settle what the source leaves open. A mode can also be changed
 * afterwards, because a record keeps the terms as they were read beside those worked out from
 * them.
 */
#include "import/analysis/PolicyRecord.h"
#include "core/Modes.h"
#include "import/WorkBook.h"
#include "plans/Plan.h"
#include "plans/Tariff.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QRegularExpression>

namespace importing {
namespace {
// A date up to this day counts as none, so callers refuse it even where it is a valid calendar
// date.
const QDate dayZero(1899, 12, 30);

// Takes ASCII digits only, while QChar::isDigit would let those of other scripts through as well.
// An empty text is no number.
bool IsDigits(QStringView text)
{
    return !text.isEmpty() && std::ranges::all_of(text, [](QChar c) { return c >= '0' && c <= '9'; });
}

// Numbers stand at the right of their column. A blank behind one shows that the layout doesn't fit.
int WholeNumber(const QString& text)
{
    const QString digits = text.trimmed();
    // Nine digits always fit into an int, so toInt can't overflow. " 12" gives 12, but "12 " is
    // refused.
    if (!IsDigits(digits) || digits.size() > 9 || !text.endsWith(digits)) throw DatabaseError{'\'' + text + "' is not a valid integer value"};
    return digits.toInt();
}

// A precision above 0 means that the last digits are decimals and the point isn't written: with 2,
// "0012345" is 123.45 and "5" becomes ".05". Otherwise the text is parsed as it stands, with its
// own point.
Money Amount(const QString& text, int precision)
{
    QString number = text.trimmed();
    // Where the point is only implied, a blank behind the digits would mean that the column is
    // shifted, and the amount would be wrong by a power of ten.
    const bool fits = precision < 1 || (IsDigits(number) && text.endsWith(number));
    if (precision > 0) number = number.rightJustified(precision, '0').insert(std::max<qsizetype>(0, number.size() - precision), '.');
    const std::optional<Money> amount = ParseAmount(number);
    if (!fits || !amount || *amount < 0 || number.contains(' ')) throw DatabaseError{'\'' + text + "' is not a valid amount"};
    return *amount;
}

// Gives the one-letter code of a mode that is written as a name, as a letter or as the number of
// months between premiums. The names must be tried first, or SSS would be taken for a code of its
// own.
QString ModeOf(const QString& text, bool inCharacters)
{
    static const QHash<QString, QString> names{{"Yearly", "Y"},   {"Half-Yearly", "H"}, {"Monthly", "M"}, {"Quarterly", "Q"},
                                               {"Quaterly", "Q"}, {"Single", "P"},      {"SSS", "S"}};
    if (names.contains(text)) return names[text];
    // As a letter, S stands for a single premium here, and so does O. Where it meant salary
    // savings, SettleMode turns it back.
    if (inCharacters || std::ranges::all_of(text, [](QChar c) { return c.isLetter(); }))
        return text.toUpper() == "S" || text.toUpper() == "O" ? "P" : text.toUpper();
    // 1 becomes S only for the time being, since SettleMode exchanges it for a monthly mode that
    // the plan offers. A number not listed, such as 12, is yearly.
    static const QHash<int, QString> byMonths{{6, "H"}, {3, "Q"}, {1, "S"}, {0, "P"}};
    return byMonths.value(WholeNumber(text), "Y");
}

[[noreturn]] void Reject(const QString& policyNo, const QString& what)
{
    throw DatabaseError{"Policy No : " + policyNo + " has been skipped as it contains " + what};
}

// True for an empty text too, and for 00/00/0000.
bool IsNoDate(const QString& text) { return QString(text).remove('0').remove('/').trimmed().isEmpty(); }

QDate DateOf(const QString& text, const TPolicyRecord& record, const QString& field)
{
    const QDate date = ParseImportDate(text);
    if (date <= dayZero) Reject(record.policyNo, "invalid " + field);
    return date;
}
}

// It is the age at commencement that counts, not today's. Where neither birth date nor age is
// known, he counts as a minor.
bool TPolicyRecord::MayBeMinor() const { return (DOB.isValid() ? GetAgeOnDate(false, DOB, DOC) : age.value_or(0)) < 18; }

// A PIN of zeros only, such as 000000, becomes empty, so that it isn't taken for a real one.
QString KnownPin(const QString& text) { return text.count('0') == text.size() ? QString() : text; }

// Reads day, month and year by their places, so each needs its leading zeros: 01/05/2020 or
// 01052020. Day 00 becomes the first, and year 0 the default year. Two digits of a year are not
// completed: 20 is the year 20, which the callers refuse as too early.
QDate ParseImportDate(QString text, int defaultYear)
{
    text.remove('/');
    const int day = WholeNumber(text.left(2)), month = WholeNumber(text.mid(2, 2)), year = WholeNumber(text.mid(4, 4));
    const QDate date(year ? year : defaultYear, month, std::max(day, 1));
    if (!date.isValid()) throw DatabaseError{'\'' + text + "' is not a valid date"};
    return date;
}

RecordReader::RecordReader(const Layout& layout, const SourceRows& source, bool modeInCharacters, const QHash<QString, StoredPolicy>& stored)
    : layout(layout), source(source), modeInCharacters(modeInCharacters), stored(stored)
{
    // Where several plans share a number, the first holds.
    for (QSqlQuery plan = Db().Run("select PlanInternalNo, PlanNo, JointLife, ApplicableFemale, ApplicableMale, NearBirthday, PlanType, Category "
                                   "from InsurancePlan order by PlanInternalNo desc");
         plan.next();)
        plans[plan.value(1).toString()] = {plan.value(0).toInt(),  plan.value(1).toString(),
                                           plan.value(2).toBool(), plan.value(3).toBool() && !plan.value(4).toBool(),
                                           plan.value(5).toBool(), plan.value(6) != "A" && plan.value(7) != "D",
                                           plan.value(7) == "C"};
}

// Reads one column into the record. FUP gets only the general checks here, as its value depends on
// other columns.
void RecordReader::ReadField(const LayoutColumn& column, const QString& value, TPolicyRecord& r) const
{
    const QString text = QString(value).remove('~').trimmed();
    const auto is = [&](const char* field) { return column.FieldName.compare(QLatin1String(field), Qt::CaseInsensitive) == 0; };
    // A number that is cut off at the end of a line would still look valid, only smaller: 000500
    // cut to 0005 would be 5.
    const auto whole = [&]() -> const QString& {
        if (value.size() < column.Size) throw DatabaseError{"The line ends too early"};
        return value;
    };
    if (column.Required && text.isEmpty()) Reject(r.policyNo, "empty value in " + column.FieldName);
    // This character stands where bytes could not be decoded, so the value is damaged.
    if (text.contains(QChar::ReplacementCharacter)) Reject(r.policyNo, "invalid " + column.FieldName);
    if (is("AgencyCode")) r.agencyCode = text;
    if (is("DevelopmentOfficer")) r.doCode = text;
    if (is("HolderName")) r.holder = text;
    if (is("SurName")) r.surname = text;
    if (is("Initial")) r.initial = text;
    if (is("Add1")) r.address.Add1 = text;
    if (is("Add2")) r.address.Add2 = text;
    if (is("Add3")) r.address.Add3 = text;
    if (is("PinCode")) r.address.Zip = KnownPin(text);
    if (is("Nominee")) r.nominee = text;
    if (is("Status")) {
        r.closingClaim = text == "71" ? "DT" : text == "81" ? "SU" : "";
        r.isTransferred = text == "85" || text == "87";
    }
    if (is("AccidentBenefit")) r.accidentBenefit = text.toUpper() == "Y";
    if (is("Term")) r.termRead = WholeNumber(whole());
    if (is("PPT")) r.payingTermRead = WholeNumber(whole());
    if (is("Age") && !text.isEmpty()) r.age = WholeNumber(value);
    if (is("SA")) r.sumAssured = Amount(whole(), column.Precision);
    if (is("Premium")) r.premium = Amount(whole(), column.Precision);
    if (is("DOC")) r.DOC = DateOf(value, r, "DOC");
    // Zeros mean that the birth date is unknown. It stays invalid then, and the age that was read
    // is used.
    if (is("DOB") && !IsNoDate(text)) {
        r.DOB = DateOf(value, r, "DOB");
        if (r.DOB > Today()) Reject(r.policyNo, "invalid DOB");
    }
    if (is("PolicyNo") && (!IsDigits(text) || text.size() > 20)) throw DatabaseError{'\'' + text + "' is not a valid integer value"};
    // The number is looked up without leading zeros: 014 finds plan 14. An unknown one gives an
    // empty plan, whose internal number is 0.
    if (is("PlanNo") && !(r.plan = plans.value(QString::number(WholeNumber(whole())))).PlanInternalNo)
        Reject(r.policyNo, "a plan which is not supported  in the software ");
    if (is("Mode") && !GetModeMonths(r.mode = ModeOf(text, modeInCharacters))) Reject(r.policyNo, "invalid Mode");
    if (r.termRead > 150 || r.payingTermRead > 150) Reject(r.policyNo, "invalid " + column.FieldName);
}

namespace {
// " S V KULKARNI " for "S.V.Kulkarni".
QString Words(QString name)
{
    // Marks are kept with the letters, or the vowel signs of Indian scripts would split a word.
    // The blanks around the result let a search find whole words only: RAO is not in RAOJI.
    static const QRegularExpression between("[^\\p{L}\\p{M}]+");
    return ' ' + name.toUpper().replace(between, " ").trimmed() + ' ';
}

// Some files have surname and initials in columns of their own.
void CompleteName(TPolicyRecord& r)
{
    // ANIL with V and RAO becomes ANIL V RAO. ANIL RAO stays as it is, and the initial is then
    // left out too.
    if (const QString more = (r.initial + ' ' + r.surname).trimmed(); !more.isEmpty() && !Words(r.holder).contains(Words(r.surname)))
        r.holder += ' ' + more;
}

// Starts from termRead and payingTermRead each time, never from its own results, so it may run
// again after the mode has changed.
void CompleteTerms(TPolicyRecord& r)
{
    const plans::TDMPlan* plan = plans::FindPlan(r.plan.PlanInternalNo);
    const bool isSingle = r.mode == "P";
    r.term = r.termRead;
    r.payingTerm = isSingle ? 1 : r.payingTermRead;
    if (!isSingle && plan && Answer(plan->traits.termIsPpt, {.ppt = r.payingTerm})) r.term = r.payingTerm;
    if (r.term) r.payingTerm = std::min(r.payingTerm, r.term);    // No premium falls due after the term.
    if (r.age == 0 && !r.plan.forChildren) r.age.reset();         // Nobody has entered it.
    if (r.DOB.isValid()) r.age = GetAgeOnDate(r.plan.NearBirthday, r.DOB, r.DOC);
    // Files write 00 for a policy that runs for the whole life, which is to the age of 100, and also where its premiums are paid as long.
    if (r.term || !r.age || !r.plan.needsSum) return;
    // At the age of 35 the term is 65 years, and so is the paying term if none was read. A single
    // premium keeps its 1.
    r.term = 100 - *r.age;
    if (!r.payingTerm) r.payingTerm = r.term;
}

// A plan without any rows of modes is taken to allow all of them.
bool Offers(const TPolicyRecord& r, const QString& mode)
{
    const int plan = r.plan.PlanInternalNo;
    return plans::Rows<plans::tariff::Mode>(plan).empty() || !plans::Rows<plans::tariff::Mode>(plan, mode).empty();
}

// A day that was cut at the end of a short month stays cut in some programs.
bool HasDueDate(const TPolicyRecord& r)
{
    if (r.mode == "P" || !r.FUP.isValid()) return true;
    const bool isCut = r.FUP.day() >= 28 && r.FUP.day() < r.DOC.day();
    // Commencement on the 31st and a date of 28 March are compared as 31 March. Only the check
    // uses the moved day; the record keeps the one it has.
    return IsPremiumDueDate(r.mode, r.payingTerm, r.DOC, isCut ? r.FUP.addDays(std::min(r.DOC.day(), r.FUP.daysInMonth()) - r.FUP.day()) : r.FUP);
}
}

// Works on a copy, so the record is unchanged if either check throws. The terms must be completed
// before the due date is checked, since a single premium has a paying term of 1 and the other
// modes have the one that was read.
void ChangeMode(TPolicyRecord& record, const QString& mode)
{
    TPolicyRecord changed = record;
    changed.mode = mode;
    CompleteTerms(changed);
    if (!Offers(record, mode)) throw DatabaseError{"Please enter correct Mode. This plan does not allow the selected mode", "Mode"};
    if (!HasDueDate(changed))
        throw DatabaseError{"By Comm. Date and Mode no premium falls due on the F. U. P. Please compare them with the policy.", "Mode"};
    record = changed;
}

// Many sources write salary savings and a single premium alike, and one mode for all monthly premiums. What is stored, and what the plan offers,
// tells which it is. Newer plans are paid monthly by the bank or the employer only, and an employer has a mode of his own in most sources.
void RecordReader::SettleMode(const QStringList& row, TPolicyRecord& r) const
{
    // The order is the preference: the first that the plan offers is taken.
    const QStringList monthly{"E", "S", "M"};
    const auto offered = std::ranges::find_if(monthly, [&](const QString& mode) { return Offers(r, mode); });
    // In another program a policy without that date is fully paid, in any mode.
    const bool isPaidAtOnce = !source.lines.empty() && IsNoDate(source.Text(row, "FUP"));
    const bool mayBeSingle = source.Text(row, "Mode").trimmed() == "Single" || r.payingTermRead == 1 || Offers(r, "P") || isPaidAtOnce;
    // S is set even if the plan lacks it, because the last step exchanges it for the monthly mode
    // offered. With any hint of a single premium P stays, unless the stored policy is in salary
    // savings.
    if (r.mode == "P" && (stored.value(r.policyNo).mode == "S" || (!mayBeSingle && offered != monthly.end()))) r.mode = "S";
    if (Offers(r, r.mode)) return;
    if (plans::Rows<plans::tariff::Mode>(r.plan.PlanInternalNo).size() == 1 && Offers(r, "P")) r.mode = "P";
    if (monthly.contains(r.mode) && offered != monthly.end()) r.mode = *offered;
}

// It is read last, since it needs the commencement, the mode and the term.
void RecordReader::ReadFup(const QStringList& row, TPolicyRecord& r) const
{
    const auto column = std::ranges::find_if(layout.columns, [](const auto& c) { return c.FieldName.compare("FUP", Qt::CaseInsensitive) == 0; });
    const QString text = source.Text(row, "FUP").trimmed();
    const bool hasNoColumn = column == layout.columns.end() || (!source.lines.empty() && column->Size == 0);
    // The date stays unset here, which HasDueDate accepts.
    if (hasNoColumn || (IsNoDate(text) && (r.mode == "P" || stored.value(r.policyNo).mode == "S"))) return;
    if (text.isEmpty() && source.lines.empty()) {    // In another program it is fully paid.
        // Commencement on 1 May 2010 with 20 years to pay gives 1 May 2030, the day after which
        // nothing more is due.
        if (r.mode != "P") r.FUP = r.DOC.addYears(r.payingTerm);
        return;
    }
    if (!text.isEmpty() && QString(text).remove('/').size() < 6) Reject(r.policyNo, "invalid FUP");    // It was cut within its year.
    if (text.size() < 8) {
        const QDate month = ParseImportDate("01" + text, Today().year());
        // Only month and year were told, so the day is that of the commencement, cut to the month:
        // the 31st gives 28 in February 2023.
        r.FUP = month.addDays(std::min(r.DOC.day(), month.daysInMonth()) - 1);
    } else {
        r.FUP = ParseImportDate(text, Today().year());
    }
    if (r.FUP <= dayZero) Reject(r.policyNo, "invalid FUP");
    if (!HasDueDate(r))
        Reject(r.policyNo, "invalid FUP.   Doc : " + FormatDate(r.DOC) + " Mode : " + GetModeName(r.mode) +
                               " Premium Paying Term : " + QString::number(r.payingTerm) + " Fup : " + FormatDate(r.FUP));
}

// The insurer's numbers have nine digits. Older books and some programs keep them as figures, which have no leading zeros.
QString RecordReader::StoredNumber(const QString& read) const
{
    static const QRegularExpression zeros("^0+");
    const QString figure = QString(read).remove(zeros);
    // 012345678 also finds a stored 12345678, and the other way round. A policy that isn't stored
    // keeps its number as read.
    for (const QString& number : {read, figure, figure.rightJustified(9, '0')})
        if (stored.contains(number)) return number;
    return read;
}

TPolicyRecord RecordReader::ReadPolicyRecord(const QStringList& row) const
{
    // The number comes first, since the messages and the look into the stored policies need it
    // while the columns are read.
    TPolicyRecord r{.policyNo = StoredNumber(source.Text(row, "PolicyNo").trimmed().remove('~'))};
    QString field;
    try {
        for (const LayoutColumn& column : layout.columns) {
            field = column.FieldName;
            ReadField(column, source.Text(row, field), r);
        }
        // A layout may lack a column altogether.
        field = r.policyNo.isEmpty()                   ? "PolicyNo"
                : !r.plan.PlanInternalNo               ? "PlanNo"
                : !r.DOC.isValid()                     ? "DOC"
                : r.mode.isEmpty()                     ? "Mode"
                : r.sumAssured == 0 && r.plan.needsSum ? "SA"
                                                       : "FUP";
        // FUP means here that nothing is missing. It also stays as the field that a message names
        // if one of the next steps fails.
        if (field != "FUP") Reject(r.policyNo, "empty value in " + field);
        CompleteName(r);
        // The mode must be settled before the terms, which depend on whether the premium is
        // single, and both before the FUP is checked against them.
        SettleMode(row, r);
        CompleteTerms(r);
        ReadFup(row, r);
    } catch (const ConnectionLost&) {
        // A lost connection is no fault of this row, so it must not be reported as a bad value.
        throw;
    } catch (const DatabaseError& error) {
        throw DatabaseError{r.policyNo + " (" + Tr("During importing value " + field) + '-' + Tr(error.message)};
    }
    r.familyCode = source.Text(row, "FamilyCode");
    r.personCode = source.Text(row, "PersCode");
    return r;
}

}
