#include "platform/entity/Typing.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/TextLength.h"
#include "platform/system/Signals.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"

using namespace entity;

namespace {
constexpr size_t mostKept = 200'000;    // changes, of some hundred bytes each
constexpr size_t mostAgain = 200;       // Nobody types more before he notices a slip. It was a sweep over a list.

// A field with a first value of its own tells the dialog what to show, and is no part of the record.
bool IsSetting(const Entity& entity, const QString& column)
{
    return std::ranges::any_of(entity.pages, [&](const Page& page) {
        return std::ranges::any_of(page.fields, [&](const Field& field) { return field.column == column && field.start.isValid(); });
    });
}

// The dictionary tells how large a number can be: "years" for ages and terms, "numeric(4,2)" for a percentage. A sum typed into such a box is a
// slip that comes easily, and must not be reckoned with. Nor is a text taken that its column would cut. A field that goes into no table has no save
// that would object to a date in the year 9021.
void CheckSize(Row row, const QString& column)
{
    const ColumnInfo* stored = column.isEmpty() ? nullptr : row.In().Stored(row.In().ColumnIndex(column));
    if (column.isEmpty() || !row.Has(column)) return;
    if (!stored) return Refuse(IsOutOfRange(row.Value(column)), row.In().captionOf(column) + " is out of range");
    if (stored->type == Type::Text) return RefuseTooLong(*stored, row.Text(column), row.In().captionOf(column));
    if (stored->kind == "years")
        Refuse(row.Int(column) < 0 || row.Int(column) > 120, row.In().captionOf(column) + " must be between 0 and 120 years");
    if (!stored->kind.startsWith("numeric(")) return;
    const QStringList digits = stored->kind.mid(8).chopped(1).split(',');
    Money most = 1;
    for (int digit = digits[0].toInt() - digits[1].toInt(); digit > 0; --digit) most = most * 10;
    Refuse(row.Amount(column) >= most || row.Amount(column) <= -most, row.In().captionOf(column) + " is out of range");
}

// The user stays where he is while lines go and come.
void GoTo(const std::vector<Row>& lines)
{
    for (const Row& line : lines)
        if (const int place = line && !line.IsStale() ? line.In().IndexOf(line) : -1; place >= 0) line.In().SetCurrent(place);
}

bool IsOffered(const Codes* offered, const Entry& entry)
{
    const Type type = entry.row.In().ColumnType(entry.row.In().ColumnIndex(entry.column));
    return offered && std::ranges::any_of(*offered, [&](const auto& choice) { return Normal(type, choice.second) == entry.value; });
}
}

EntityModule::Typing::Typing(EntityModule& module) : module(module), entity(module.entity), undo(*module.undo) {}

void EntityModule::Typing::Forget()
{
    entries = {};
    wayBack.reset();
    answers.clear();
    undo.Clear();
    settled = 0;
}

// Windows and buttons fill in many values at once and tell nobody.
void EntityModule::Typing::NoteFilled(UndoLog::Place until)
{
    if (until > settled) entries.Settle();
}

void EntityModule::Typing::Take(Row row, const QString& column, const QVariant& old)
{
    NoteFilled(undo.began);
    const bool isLine = column.isEmpty();
    Entry entry{&row.In(), row, column, isLine ? !row.IsRemoved() : row.Value(column), isLine ? row.IsRemoved() : old, undo.began};
    entry.isChoice = !isLine && IsOffered(module.Offered(row, column), entry);
    entry.names = NamesOf(row, column);
    entry.chosen = ChosenLine(row, column);
    if (Part& part = module.PartOf(row.In()); entity.HasRecord() && !isLine) part.linesEntered |= part.IsLines();
    const auto done = [this] {
        if (!repeats && (!CanGoBack() || undo.Now() > mostKept)) {
            undo.Clear();
            entries.Settle();
            wayBack.reset();
        }
        settled = undo.Now();
        if (repeats) return;
        undo.awaited.clear();
        emit module.Waved();
    };
    try {
        if (std::optional<WayBack> last = std::exchange(wayBack, std::nullopt); last && Revokes(entry, *last)) {
            Revoke(*last);
            if (entry.IsBackAt(last->entry.before)) return done();    // That stands there again.
            entry = Put(entry);
        }
        if (const std::optional<size_t> slip = SlipOf(entry); slip && GoesBack(*slip, entry))
            GoBack(*slip, entry);
        else
            Follow(entry);
    } catch (...) {
        done();
        throw;
    }
    done();
}

bool EntityModule::Typing::WakesRule(const Entry& entry) const
{
    const Wave::Step step{entry.row, module.PartOf(entry.row.In()).Name(), entry.column};
    return std::ranges::any_of(entity.rules, [&](const Rule& rule) {
        return std::ranges::any_of(rule.when, [&](const QString& name) { return Wave::Names(name, module.main->Name(), step); });
    });
}

// What the entry puts right. Whoever enters a new record means each value for what stands there now, so that only a value that he takes back was a
// slip, or one that he types over at once. Without a record, such as in the calculator, he may well want to see the fund that he has entered on
// another day.
std::optional<size_t> EntityModule::Typing::SlipOf(const Entry& entry) const
{
    if (undo.withoutSlips.contains({entry.set, entry.column})) return {};
    // Where nothing is stored, a setting of the form that wakes no rule only tells how later values are taken. They stay when it is typed back.
    if (!entity.HasRecord() && entry.set == module.main->set.get() && !WakesRule(entry)) return {};
    const std::optional<size_t> first = entries.FirstOf(entry);
    const std::vector<Entry>& all = entries.All();
    // What he has chosen since for a wrong age was no slip, until that is right again.
    if (first && IsHeard(entry) && !entry.IsBackAt(all[*first].before)) return all.back().IsOf(entry) ? std::optional(all.size() - 1) : std::nullopt;
    if (!first || (entity.HasRecord() && !module.IsNew()) || IsHeard(entry)) return first;
    if (!entity.HasRecord() && entry.IsBackAt(all[*first].before)) return first;
    size_t last = all.size() - 1;
    while (!all[last].IsOf(entry)) --last;
    if (entry.column.isEmpty()) return {};
    if (entity.HasRecord() && last == all.size() - 1) return last;
    // Lines that were begun since may stand for those that the slip has taken away.
    const bool hasLines = std::ranges::any_of(all.begin() + qsizetype(last), all.end(), [](const Entry& e) { return e.column.isEmpty(); });
    return entry.IsBackAt(all[last].before) && !hasLines ? std::optional(last) : std::nullopt;
}

bool EntityModule::Typing::GoesBack(size_t first, const Entry& entry) const
{
    if (repeats || isChecking || !CanGoBack()) return false;
    if (entries.All().size() - first > mostAgain) return false;
    // It may name another stored record now.
    if (module.IsAmong(entity.same, entry.row, entry.column) && !module.FindSame().isNull()) return false;
    const std::vector<Entry> later = entries.After(first, entry);
    // The value can't stand where the line that it names wasn't there yet.
    if (std::ranges::any_of(later, [&](const Entry& e) { return e.column.isEmpty() && e.row == entry.chosen; })) return false;
    // Ticks in a list are set side by side, often all at once.
    const auto isBeside = [&](const Entry& e) { return e.column == entry.column && !e.row.IsStale() && &e.row.In() == &entry.row.In(); };
    return later.empty() || entry.column.isEmpty() || !std::ranges::all_of(later, isBeside);
}

// A report is only shown.
bool EntityModule::Typing::CanGoBack() const { return !entity.report; }

// Runs the rules that an entry wakes. A refusal takes all of it back. False: another record is in edit now.
bool EntityModule::Typing::Follow(const Entry& entered)
{
    const Entry entry = entered;    // The list of entries changes.
    const auto& [set, row, column, value, before, began, isChoice, names, chosen, isSuggested] = entry;
    const bool isNamed = module.IsAmong(entity.same, row, column);
    const bool leaves = !module.IsNew() && !column.isEmpty() && value != before &&
                        ((module.found && module.IsAmong(module.found->by, row, column)) || (entity.sameIsFixed && isNamed));
    const size_t known = entries.All().size();
    if (!isChecking) entries.Add(entry).isSuggested = !value.isNull() && entry.Suggestion() == value;
    module.wave = std::make_unique<Wave>();
    module.wave->steps.push_back({row, module.PartOf(row.In()).Name(), column});
    module.wave->isEmptied = !column.isEmpty() && !row.Has(column);
    try {
        const AskedBefore asks(answers, repeats);
        CheckSize(row, column);
        if (!column.isEmpty()) module.typedValues.Note(undo, row, column, value);
        if (isNamed) module.OpenSame();
        if (module.wave->other.isNull()) leaves ? module.AskForLines() : module.RunRules();
        const auto isNamedToo = [this](const Wave::Step& step) { return module.IsAmong(entity.same, step.row, step.column); };
        if (isNamed && std::ranges::count_if(module.wave->steps, isNamedToo) > 1) module.OpenSame();    // A rule has named it anew.
    } catch (...) {
        module.wave.reset();
        undo.TakeBack(entry.place);
        entries.CutTo(known);
        throw;
    }
    const std::unique_ptr<Wave> over = std::move(module.wave);
    if (over->filledQuietly) module.ShowRules();
    if (!over->other.isNull())
        module.ShowFound(over->other, isNamed ? entity.same : QStringList());
    else if (leaves)
        LeaveFound(row, column);
    return over->other.isNull() && !leaves;
}

std::vector<Row> EntityModule::Typing::CurrentLines() const
{
    std::vector<Row> lines;
    for (const auto& part : module.parts) lines.push_back(part->set->Current());
    return lines;
}

// He had typed back what stood there before, so that the record went back past all that he had entered since. That was a slip if he now types the
// other value again. Or he had only emptied the field, to type a new one.
bool EntityModule::Typing::Revokes(const Entry& entry, const WayBack& last) const
{
    return last.until == undo.began && last.entry.IsOf(entry) && (entry.IsBackAt(last.entry.before) || last.entry.IsBackAt({}));
}

// Brings the record back to before that entry.
void EntityModule::Typing::Revoke(WayBack& last)
{
    const auto stay = qScopeGuard([lines = CurrentLines()] { GoTo(lines); });
    undo.TakeBack(last.from);
    undo.DoAgain(std::move(last.taken));
    undo.TakeBack(last.entry.place);
    undo.awaited.clear();
    entries = std::move(last.entries);
}

// The field that `entry` is about was entered before.
void EntityModule::Typing::GoBack(size_t first, const Entry& entry)
{
    const auto stay = qScopeGuard([lines = CurrentLines()] { GoTo(lines); });
    const QScopedValueRollback rightNow(putRight, &entry);
    const Entries typed = entries;
    const Entry former = typed.All()[first];
    std::vector<Entry> later = entries.After(first, entry);
    NameAnew(later, entry);
    // A field that is only emptied puts no slip right, so what was taken over from its suggestions stays.
    if (entry.value.isNull())
        for (Entry& e : later) e.isSuggested = false;
    const bool goesPast = !later.empty(), isBack = entry.IsBackAt(former.before);
    // A record without a value has nothing that was said of it either, also where it had none before.
    const bool isEmptied = entity.HasRecord() && !entry.column.isEmpty() && entry.IsBackAt({}), isTried = goesPast && (!isBack || isEmptied);
    // Where nothing is stored, a rule may keep what it was told outside the form: the layout of an import.
    if (isBack && !entity.HasRecord()) {
        try {
            Follow(entry);
        } catch (const DatabaseError&) {    // The form goes back all the same.
        } catch (const Abort&) {
        }
    }
    if (isTried) {    // What the new value empties now was entered for the former one, and stays away.
        if (!Follow(entry)) return;
        std::erase_if(later, [](const Entry& e) { return e.IsLost(); });
        DropFilledIn(later, entry);
    }
    const Entries known = entries;
    undo.awaited.clear();
    const auto takeBack = [&] {
        std::vector<UndoLog::Turn> taken = undo.TakeBack(former.place);
        entries.CutTo(first);
        for (const Entry& e : later)    // He adds these himself.
            if (e.column.isEmpty()) std::erase(undo.awaited, e.row);
        return taken;
    };
    std::vector<UndoLog::Turn> taken = takeBack();
    if (isBack) DropFilledIn(later, entry);
    const auto enterAnew = [&](const std::vector<Entry>& again) {
        try {
            return EnterAnew(again);
        } catch (const ConnectionLost&) {    // This entry is refused, and all others stay.
            takeBack();
            undo.DoAgain(std::move(taken));
            undo.TakeBack(entry.place);
            entries = typed;
            throw;
        }
    };
    const auto stands = [&](const QVariant& value) { return entry.column.isEmpty() || (entry.IsThere() && entry.row.Value(entry.column) == value); };

    // Perhaps the value stands there by itself, as it would if he had never typed another.
    if (isBack || isTried) {
        const bool isWhole = enterAnew(later);
        if (isBack && !stands(entry.value)) enterAnew({entry});
        if (isBack && goesPast && entity.HasRecord() && !entry.column.isEmpty())
            wayBack = WayBack{entry, former.place, undo.Now(), std::move(taken), typed};
        if (isBack || (stands(entry.value) && isWhole)) return;
        takeBack();
    }
    try {
        const QScopedValueRollback knownAnswers(repeats, isTried);
        if (!Follow(Put(entry))) return;
    } catch (...) {
        undo.DoAgain(std::move(taken));
        entries = known;
        if (isTried) return;    // It holds where he has typed it.
        undo.TakeBack(entry.place);
        throw;
    }
    const QVariant value = entry.row.Value(entry.column);
    enterAnew(later);
    if (!stands(value)) enterAnew({entry});    // What he has typed last stands, whatever follows from the rest.
}

// Sets the value without waking a rule.
Entry EntityModule::Typing::Put(Entry entry)
{
    const QScopedValueRollback silent(module.quiet, true);
    entry.place = undo.Now();
    entry.before = entry.row.Value(entry.column);
    entry.row[entry.column] = entry.value;
    return entry;
}

// Its rows are a list, in which another line may stand by now where the user has typed.
bool EntityModule::Typing::IsList(const Part& part) const { return &part != module.main && !part.companion && !part.single; }

// A line is known by the records that it refers to: the rider, the life, the due.
QStringList EntityModule::Typing::ColumnsOfNames(Row row, const QString& butNot) const
{
    const Part& part = module.PartOf(row.In());
    QStringList columns;
    if (IsList(part))
        for (int i = 0; i < part.set->columnCount(); ++i) {
            const QString& column = part.set->ColumnName(i);
            const bool isOwnKey = row.IsNew() && part.set->Stored(i) && part.set->Stored(i)->key;
            if (column.endsWith("InternalNo") && column != butNot && column != part.link && !isOwnKey) columns << column;
        }
    return columns;
}

QVariantList EntityModule::Typing::NamesOf(Row row, const QString& butNot) const
{
    QVariantList names;
    for (const QString& column : ColumnsOfNames(row, butNot)) names << row.Value(column);
    return names;
}

// The line of the entry still is about the same records. One that it names only now or then tells nothing: while a birth date is wrong, a line may
// have no proposer. Nor does one that it has taken over from the field that is being put right, such as the fund of a policy.
bool EntityModule::Typing::IsSameLine(const Entry& entry) const
{
    if (!entry.IsThere()) return false;
    const QStringList columns = ColumnsOfNames(entry.row, entry.column);
    const auto isSame = [&](const QString& column, const QVariant& then) {
        const QVariant now = entry.row.Value(column);
        return now == then || !now.toInt() || !then.toInt() ||
               (putRight && column == putRight->column && then == putRight->before && now == putRight->value);
    };
    return std::ranges::equal(columns, entry.names, isSame);
}

// A rule may have listed the lines anew since the entry, perhaps others.
Row EntityModule::Typing::LineOf(const Entry& entry) const
{
    if (entry.column.isEmpty() || IsSameLine(entry)) return entry.row;
    if (!IsList(module.PartOf(*entry.set))) return entry.set->Current();
    std::vector<Row> alike = entry.names.isEmpty() ? std::vector<Row>() : entry.set->Rows();
    std::erase_if(alike, [&](const Row& row) { return NamesOf(row, entry.column) != entry.names; });
    return alike.size() == 1 ? alike[0] : Row();
}

Row EntityModule::Typing::ChosenLine(Row row, const QString& column) const
{
    const ColumnInfo* stored = column.isEmpty() ? nullptr : row.In().Stored(row.In().ColumnIndex(column));
    const Part* lines = stored && !stored->refTable.isEmpty() && row.Has(column) ? module.Find(stored->refTable) : nullptr;
    return lines && lines->IsLines() ? lines->set->Find({{stored->refColumn, row.Value(column)}}) : Row();
}

// What he has entered in the line of `entry` is about the record that it names now.
void EntityModule::Typing::NameAnew(std::vector<Entry>& later, const Entry& entry) const
{
    for (Entry& e : later)
        if (const qsizetype name = e.row == entry.row ? ColumnsOfNames(e.row, e.column).indexOf(entry.column) : -1; name >= 0)
            e.names[name] = entry.value;
}

// The right choice stands there by now. What its record has itself was typed for the wrong one. If there is none, what was typed is all that is
// known.
void EntityModule::Typing::DropFilledIn(std::vector<Entry>& later, const Entry& choice) const
{
    if (choice.column.isEmpty() || !choice.row.Has(choice.column)) return;
    std::erase_if(later, [&](const Entry& e) {
        const auto known = undo.choices.find({e.set, e.column});
        return e.row == choice.row && known != undo.choices.end() && known->second == choice.column && !IsTyped(e.row, e.column);
    });
}

// False: something of it can't be entered any more. While the server is away, nobody can tell.
bool EntityModule::Typing::EnterAnew(std::vector<Entry> again)
{
    const QScopedValueRollback anew(repeats, true);
    const AskedBefore silent(answers, true);
    bool isWhole = true;
    std::exception_ptr lost;
    const auto enter = [&](const Entry& entry, bool comes) {
        try {
            if (comes)
                entry.row.In().AddAnew(entry.row);
            else if (entry.column.isEmpty())
                entry.row.In().Remove(entry.row);
            else if (entry.isSuggested && !entry.Suggestion().isNull()) {
                // He has only taken over what was suggested for a slip. What stood there before it must not lead to the suggestion.
                entry.row[entry.column] = QVariant();
                const QVariant suggested = entry.Suggestion();
                entry.row[entry.column] = suggested.isNull() ? entry.value : suggested;
            } else
                entry.row[entry.column] = entry.value;
        } catch (const ConnectionLost&) {
            lost = std::current_exception();
        }
    };
    for (Entry& entry : again) {
        const bool isLine = entry.column.isEmpty(), comes = isLine && entry.value.toBool();
        entry.row = LineOf(entry);
        if (entry.row && entry.chosen && !entry.chosen.IsStale() && !entry.chosen.IsRemoved()) {
            entry.value = entry.chosen.Value(entry.set->Stored(entry.set->ColumnIndex(entry.column))->refColumn);
            NameAnew(again, entry);
        }
        isWhole &=
            entry.row && !entry.row.IsStale() && (isLine ? entry.row.IsRemoved() == comes : CanEnter(entry)) && Try([&] { enter(entry, comes); });
        if (lost) std::rethrow_exception(lost);
    }
    return isWhole;
}

// One of the boxes of the column is open, and a choice is still offered.
bool EntityModule::Typing::CanEnter(const Entry& entry) const
{
    if (!entry.IsThere()) return false;
    if (const Codes* offered = module.Offered(entry.row, entry.column); entry.isChoice && offered && !IsOffered(offered, entry)) return false;
    const Part& part = module.PartOf(*entry.set);
    bool hasBox = false;
    for (const Page& page : entity.pages)
        for (const Field* box : BoxesOf(page.fields, part.Name(), entry.column, &part == module.main)) {
            hasBox = true;
            if ((!page.shown || page.shown->holds(module.main->set->Current())) && (!box->only || box->only->holds(entry.row))) return true;
        }
    return !hasBox;
}

// Nobody has typed it here: it tells what became of another record, such as a birth date that was put right.
bool EntityModule::Typing::IsHeard(const Entry& entry) const
{
    if (!entity.HasRecord() || entry.column.isEmpty()) return false;
    const Part& part = module.PartOf(*entry.set);
    return !part.set->Stored(part.set->ColumnIndex(entry.column)) && std::ranges::all_of(entity.pages, [&](const Page& page) {
        return BoxesOf(page.fields, part.Name(), entry.column, &part == module.main).empty();
    });
}

// A value that the user has entered and that still stands there. It counts also where it isn't stored, such as the wishes from which a plan is
// worked out: the save uses them all the same. Lines count by themselves.
bool EntityModule::Typing::Stands(const Entry& entry) const
{
    if (!entity.HasRecord() || entry.column.isEmpty() || !entry.IsThere() || IsSetting(entity, entry.column) || IsHeard(entry)) return false;
    const Part& part = module.PartOf(*entry.set);
    const bool isStored = part.set->Stored(part.set->ColumnIndex(entry.column));
    if (isStored && part.IsLines()) return false;
    const Entry& first = *std::ranges::find_if(entries.All(), [&](const Entry& e) { return e.IsOf(entry); });
    return entry.row.Value(entry.column) != (isStored && !entry.row.IsNew() ? entry.row.Before(entry.column) : first.before);
}

// But for the columns named.
bool EntityModule::Typing::HasEntered(const Part& part, const QStringList& butIn) const
{
    return std::ranges::any_of(entries.All(), [&](const Entry& entry) {
        return Stands(entry) && &module.PartOf(*entry.set) == &part && !butIn.contains(entry.column, Qt::CaseInsensitive);
    });
}

// The record in edit came up by itself, and the user has typed another policy, date or name over its own. It stays as it is stored. He goes
// on with the record that he had before, and all that he has typed is entered there, as if he had named the right one at once.
void EntityModule::Typing::LeaveFound(Row row, const QString& column)
{
    const QStringList names = module.found ? module.found->by : entity.same;
    const QVariant before = module.found ? module.found->before : QVariant();
    RecordSet& set = row.In();
    const QVariant typed = row.Value(column);
    std::vector<Entry> first, others;
    for (const QString& name : names)
        if (const Row named = module.SetOf(name).Current(); named != row || ColumnOf(name) != column)
            first.push_back({&named.In(), named, ColumnOf(name), named.Value(ColumnOf(name))});
    for (const Entry& entry : entries.All())
        if (Stands(entry) && !module.IsAmong(names, entry.row, entry.column))
            if (const Part& part = module.PartOf(*entry.set); !part.IsLines() && !part.onlyShown) others.push_back(entry);
    const auto show = [&](const QVariant& record) {
        const QString place = &set == module.main->set.get() ? column : module.PartOf(set).Name() + '.' + column;
        const QScopedValueRollback goesOn(module.entity.beginAt, place);    // The user is at this field.
        record.isNull() ? module.FormRefresh() : module.FormShowRecord(record);
    };
    const QVariant left = module.key;
    show(before);
    EnterAnew(first);
    std::exception_ptr refusal;
    try {
        if (const Entry last{&set, set.Current(), column, typed}; CanEnter(last)) last.row[column] = typed;
    } catch (...) {
        refusal = std::current_exception();
    }
    // What stands there now may name another stored record, also after a refusal.
    if (!module.found)
        if (const QVariant same = module.FindSame(); !same.isNull()) module.ShowFound(same, entity.same);
    if (module.key == before || module.key == left) EnterAnew(others);
    if (refusal) std::rethrow_exception(refusal);
    if (module.IsNew()) TSignalClient().Send(Signal::DisplayHint, Tr("The stored record stays as it is. This is a new one"));
}
