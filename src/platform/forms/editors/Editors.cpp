#include "platform/forms/editors/Editors.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/Calendar.h"
#include "platform/forms/editors/ListBox.h"
#include "platform/forms/editors/Values.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Ask.h"
#include "platform/system/Secrets.h"
#include "platform/system/Tr.h"
#include <QAction>
#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTimer>

using namespace entity;

namespace {
// A record's own name is free: "Patil" is a new family, though "Ramesh Patil" is offered. A nominee is mostly one of the names offered.
ListBox::Kind KindOf(const Field& field)
{
    if (field.pick || (field.Is(Recalls) && !field.names.isEmpty())) return ListBox::Names;
    return !field.codes.empty() ? ListBox::Closed : field.Is(Recalls) ? ListBox::Recalled : ListBox::Free;
}

constexpr int longestSecret = 20;
const QString sealedElsewhere =
    "This password was stored on another computer, which can't read one from here. To share it, copy the file Secrets.key "
    "from there. Do you want to replace it all the same?";

// A parameter ":Column" or ":Table.Column" stands for the number or the day that the record in edit has there.
QString ForRecord(QString sql, const Editor::Place& place)
{
    static const QRegularExpression column(":([\\w.]+)");
    for (auto hit = column.match(sql); hit.hasMatch(); hit = column.match(sql)) {
        const Row row = place.module.SetOf(hit.captured(1)).Current();
        const QString name = EntityModule::ColumnOf(hit.captured(1));
        const bool isDay = row.In().ColumnType(row.In().ColumnIndex(name)) == Type::Date;
        const QDate day = isDay ? row.Date(name) : QDate();
        sql.replace(hit.captured(), !isDay ? QString::number(row.Int(name)) : day.isValid() ? day.toString("''yyyy-MM-dd''") : "null");
    }
    return sql;
}

QString PickSql(const Field& field, const Editor::Place& place)
{
    if (!field.pick->sql.isEmpty()) return ForRecord(field.pick->sql, place);
    const Entity* other = place.screens.Find(field.pick->entity);
    const Field* name = other ? NameLists::OwnName(*other) : nullptr;
    if (!name) throw DatabaseError{"There are no names of " + field.pick->entity};
    return NameLists::SqlOfNames(*other, *name);
}

// The name of a record, also of one that the list of names leaves out.
QString NameOf(const Field& field, const Editor::Place& place, const QVariant& key)
{
    const NameLists::List& names = NameLists::Of(place.module.Base()).Get(PickSql(field, place));
    if (const int line = names.Find(key); line >= 0) return names.texts[line];
    const Entity* other = key.isNull() ? nullptr : place.screens.Find(field.pick->entity);
    const Field* name = other ? NameLists::OwnName(*other) : nullptr;
    if (!name) return {};
    // A prospect has his name in the table of members, under the same key.
    const QString table = name->column.contains('.') ? name->column.section('.', 0, 0) : other->MainTable()->name,
                  column = name->column.section('.', -1);
    return place.module.Base()
        .Value("select " + column + " from " + table + " where " + Schema::Get().Find(table)->Keys()[0]->name + " = :key", {{"key", key}})
        .toString();
}

// Beside a translation stands the English, since most keyboards have English letters.
void OfferTranslated(ListBox& box, const QStringList& texts, QStringList beside = {})
{
    beside.resize(texts.size());
    QStringList shown;
    for (const QString& text : texts) {
        shown << Tr(text);
        if (shown.last() != text) beside[shown.size() - 1] = text;
    }
    box.SetList(shown, beside);
}

void Offer(ListBox& box, const Field& field, const NameLists::List& names)
{
    field.Is(Translated) ? OfferTranslated(box, names.texts, names.beside) : box.SetList(names.texts, names.beside);
}
}

QString BrokenCaption(const QString& caption, int room)
{
    const QFontMetrics metrics(look::Font());
    QStringList lines;
    for (const QString& word : caption.split(' ', Qt::SkipEmptyParts)) {
        if (lines.isEmpty() || metrics.horizontalAdvance(lines.back() + ' ' + word) > room)
            lines << word;
        else
            lines.back() += ' ' + word;
    }
    return lines.join('\n');
}

QString ShownText(const Field& field, const Editor::Place& place, Row row)
{
    const QString column = EntityModule::ColumnOf(field.column);
    const QVariant& value = row.Value(column);
    if (field.pick) return ShownText(field, QVariant(NameOf(field, place, value)));
    if (value.typeId() == QMetaType::QDate) return ShownText(field, value);    // A date shows as itself, so its choices need not be read.
    if (const Codes* offered = place.module.Offered(row, column))
        for (const auto& [text, code] : *offered)
            if (code == value) return Tr(text);
    return ShownText(field, value);
}

// ---- Typed fields

TextEditor::TextEditor(const Field& field, const Place& place, QWidget* parent) : Editor(field, place, new ListBox(::KindOf(field)), parent)
{
    box = static_cast<ListBox*>(control);
    const auto type = [this] {
        typed = true;
        look::SetRefused(box, false);
    };
    connect(box, &QLineEdit::textEdited, this, type);
    connect(box, &ListBox::Taken, this, type);
    connect(box, &ListBox::Picked, this, [this] {
        typed = true;
        TakeOver();
    });
    if (field.Is(Words)) box->setValidator(new Capitals(box));
    if (field.Is(Secret)) box->setEchoMode(QLineEdit::Password);
}

// Does what depends on the column's type, which is known only after the editor was made.
void TextEditor::Prepare()
{
    prepared = true;
    if (type == Type::Money && field.codes.empty()) box->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    if (type == Type::Date) {
        auto* calendar = box->addAction(Icon("date", look::softInk), QLineEdit::TrailingPosition);
        connect(calendar, &QAction::triggered, this, &TextEditor::OpenCalendar);
    }
    if (field.Is(Secret)) box->setMaxLength(longestSecret);
}

// No text may be longer than its column. Where a code is stored in its place, it may.
void TextEditor::LimitLength()
{
    constexpr int none = 32'767;
    const int most = type == Type::Text && stored && stored->length && !IsClosed() ? stored->length : none;
    if (box->maxLength() != most) box->setMaxLength(most);    // It sets the text anew, so the next key would no longer replace what is selected.
}

void TextEditor::SetOn(bool on)
{
    const bool readOnly = field.Is(ReadOnly);
    box->setReadOnly(readOnly);
    box->setEnabled(on || readOnly);
}

QString TextEditor::NamesFor(Row shown) const
{
    if (field.pick) return place.module.Offered(shown, ColumnName()) ? QString() : PickSql(field, place);
    return field.Is(OwnName)   ? NameLists::SqlOfNames(place.module.entity, field)
           : field.Is(Recalls) ? NameLists::SqlOfEarlier(shown.Table(), field)
                               : QString();
}

NameLists::List& TextEditor::Names() const { return NameLists::Of(place.module.Base()).Get(field.pick ? PickSql(field, place) : NamesFor(row)); }

// What is stored under a code or key can't be typed freely; a number or a date that a rule only offers can.
bool TextEditor::IsClosed() const
{
    const Codes& choices = Choices();
    return field.pick || !field.codes.empty() || (stored && !stored->refTable.isEmpty()) ||
           std::any_of(choices.begin(), choices.end(),
                       [this](const auto& choice) { return type != Type::Date && choice.first != choice.second.toString(); });
}

// A list that is open stays as the user reads it.
void TextEditor::OfferChoices()
{
    if (!prepared) Prepare();
    if (field.Is(Secret) || box->IsOpen()) return;
    if (field.pick && !place.module.Offered(row, ColumnName())) return Offer(*box, field, Names());
    if (!field.pick && (field.Is(OwnName) || field.Is(Recalls))) {
        LimitLength();
        return Offer(*box, field, Names());
    }
    const Codes& choices = Choices();
    QStringList texts;
    for (const auto& [text, code] : choices) texts << text;
    if (type == Type::Date) box->actions().last()->setVisible(choices.empty());    // The list takes the place of the calendar.
    box->SetKind(IsClosed() ? ListBox::Closed : ListBox::Free);
    LimitLength();
    OfferTranslated(*box, texts);
    if (type != Type::Date && place.module.Offered(row, ColumnName())) box->KeepArrow();
}

void TextEditor::ShowValue()
{
    const QVariant value = Value();
    const Codes& choices = Choices();
    if (field.Is(Secret)) {
        const std::optional<QString> secret = Unseal(value.toString());
        box->setText(secret.value_or(QString()));
        box->setPlaceholderText(secret ? QString() : Tr("stored elsewhere"));
    } else if (field.pick && !place.module.Offered(row, ColumnName())) {
        box->Choose(Names().Find(value), ShownText(field, place, row));
    } else if (field.Is(OwnName) || field.Is(Recalls)) {
        box->Choose(-1, ShownText(field, value));
    } else {
        const auto chosen = std::ranges::find_if(choices, [&](const auto& choice) { return Normal(type, choice.second) == value; });
        const bool isListed = chosen != choices.end();
        box->Choose(isListed ? int(chosen - choices.begin()) : -1, isListed ? Tr(chosen->first) : ShownText(field, value));
    }
}

void TextEditor::Enter()
{
    OfferChoices();    // The lines of the box are counted in the lists below.
    const QString typed = box->text().trimmed();
    if (field.Is(Secret)) {
        if (Unseal(Value().toString()) || ask->MayLose(sealedElsewhere)) row.Set(ColumnName(), Seal(box->text()));
        return;
    }
    if (field.pick) return EnterPick(typed);
    if (field.Is(OwnName)) return EnterName(typed);
    const int line = box->Chosen();
    if (typed.isEmpty()) return row.Set(ColumnName(), {});
    if (line >= 0 && !field.Is(Recalls)) return row.Set(ColumnName(), Choices()[size_t(line)].second);
    if (line >= 0 && field.Is(Translated)) return row.Set(ColumnName(), Names().texts[line]);
    if (const QString why = field.unlisted ? field.unlisted->why(row, typed) : QString(); !why.isEmpty()) throw DatabaseError{why, field.column};
    if (IsClosed()) throw DatabaseError{Tr("\"%1\" is not in the list").arg(typed), field.column};
    row.Set(ColumnName(), TypedValue(type, typed));
}

// The names that read as typed. Another desk may just have entered one that this one doesn't offer yet.
std::vector<int> TextEditor::LinesOf(const QString& typed)
{
    std::vector<int> lines;
    const auto find = [&] {
        const QStringList& texts = Names().texts;
        for (int i = 0; i < texts.size(); ++i)
            if (texts[i].compare(typed, Qt::CaseInsensitive) == 0) lines.push_back(i);
        return !lines.empty();
    };
    if (!typed.isEmpty() && !find()) {
        place.module.Base().Hear();
        find();
    }
    return lines;
}

// The name of a stored record opens it.
void TextEditor::EnterName(const QString& typed)
{
    const bool isTaken = box->TakenLine() >= 0;
    const std::vector<int> lines = isTaken ? std::vector{box->TakenLine()} : LinesOf(typed);
    const bool isOwn = std::ranges::any_of(lines, [this](int line) { return Names().Key(line) == place.module.Key(); });
    const bool asks = field.Is(Namesakes) && !isTaken;
    if (lines.empty() || isOwn || (asks && !MeansStored(lines))) return row.Set(ColumnName(), typed);
    place.module.ShowOther(Names().Key(lines[0]), field.column, isTaken || asks ? EntityModule::Chosen : EntityModule::Typed);
}

// Whether the name typed is that of a person who is stored, not of another one.
bool TextEditor::MeansStored(const std::vector<int>& namesakes)
{
    const QString name = Names().texts[namesakes[0]], date = Names().beside.value(namesakes[0]).simplified(),
                  person = date.isEmpty() ? name : name + " (" + date + ')';
    if (namesakes.size() == 1)
        return ask->Yes(person + " is entered already. Do you want to open this record? If you answer No, another one of this name is entered.");
    if (!ask->Yes(name + " is entered already, more than once. Do you want to choose a record from the list? "
                         "If you answer No, another one of this name is entered."))
        return false;
    OfferNamesakes();
    throw Abort{};
}

// Opens the list once the field has the cursor again, but not over a question that stands there.
void TextEditor::OfferNamesakes()
{
    QTimer::singleShot(0, box, [this] {
        const QWidget* front = QApplication::activeModalWidget();
        if (!front || front == box->window()) box->Help();
    });
}

// What stands beside them in the list tells namesakes apart, a typed name doesn't. Whom the record has already stays.
int TextEditor::NamesakeMeant(int line)
{
    const std::vector<int> namesakes = LinesOf(Names().texts[line]);
    if (namesakes.size() < 2) return line;
    const auto own = std::ranges::find(namesakes, Value(), [this](int at) { return Names().Key(at); });
    if (own != namesakes.end()) return *own;
    ask->Say(Tr("%1 is entered more than once. Please choose from the list").arg(Names().texts[line]), Ask::Warning);
    OfferNamesakes();
    throw Abort{};
}

void TextEditor::EnterPick(const QString& typed)
{
    if (typed.isEmpty()) return row.Set(ColumnName(), {});
    NameLists::List* names = &Names();
    int line = box->Chosen();
    if (const Codes* offered = place.module.Offered(row, ColumnName())) {    // a name beyond them is for the rules to refuse, who know why
        if (line >= 0) return row.Set(ColumnName(), (*offered)[size_t(line)].second);
    }
    if (line < 0)
        if (const std::vector<int> lines = LinesOf(typed); !lines.empty()) line = lines[0];
    if (line >= 0 && box->TakenLine() < 0) line = NamesakeMeant(line);
    QVariant key = line >= 0 ? names->Key(line) : QVariant();
    if (key.isNull()) {
        if (const QString why = field.unlisted ? field.unlisted->why(row, typed) : QString(); !why.isEmpty()) throw DatabaseError{why, field.column};
        if (field.pick->question.isEmpty()) throw DatabaseError{Tr("\"%1\" is not in the list").arg(typed), field.column};
        if (!ask->Yes(field.pick->question + typed + " does not exist. Do You want to create ?")) throw Abort{};
        const Screens::Begin begin = [this](EntityModule& created) {
            if (field.pick->begin) field.pick->begin(row, created);
        };
        if (!place.screens.Edit(field.pick->entity, {}, typed, begin)) throw Abort{};
        key = place.screens.Saved();
        names = &Names();
    }
    if (const int found = names->Find(key); field.pick->chosen && found >= 0 && key != Value())
        field.pick->chosen(names->set.At(found), place.screens);
    row.Set(ColumnName(), key);
}

void TextEditor::OpenCalendar()
{
    if (!IsOn()) return;
    PickDate(box, Value().toDate(), [this](const QDate& date) {
        box->setText(ShownText(field, date));
        typed = true;
        TakeOver();
    });
}

bool TextEditor::eventFilter(QObject* watched, QEvent* event)
{
    // Whoever clicks into an amount or a chosen name wants to type another one, as after Tab. A second click sets the cursor.
    if (event->type() == QEvent::FocusIn)
        comesByMouse = (type != Type::Text || field.pick) && static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason;
    if (event->type() == QEvent::MouseButtonRelease && std::exchange(comesByMouse, false) && !box->hasSelectedText()) box->selectAll();
    if (type == Type::Date && event->type() == QEvent::KeyPress && Choices().empty())
        if (const int key = static_cast<QKeyEvent*>(event)->key(); key == Qt::Key_F4 || key == Qt::Key_Down) return OpenCalendar(), true;
    return Editor::eventFilter(watched, event);
}

// ---- Ticks and memos

TickEditor::TickEditor(const Field& field, const Place& place, QWidget* parent)
    : Editor(field, place, new QCheckBox(BrokenCaption(Tr(field.caption), place.room - 30)), parent)
{
    box = static_cast<QCheckBox*>(control);
    connect(box, &QCheckBox::clicked, this, [this] {
        typed = true;
        if (TakeOver()) return;
        typed = false;
        ShowValue();
    });
}

void TickEditor::ShowValue() { box->setChecked(Value().toBool()); }
void TickEditor::Enter() { row.Set(ColumnName(), box->isChecked()); }

MemoEditor::MemoEditor(const Field& field, const Place& place, QWidget* parent) : Editor(field, place, new QPlainTextEdit, parent)
{
    box = static_cast<QPlainTextEdit*>(control);
    box->setTabChangesFocus(true);
    box->document()->setDocumentMargin(6);
    box->setMinimumHeight(4 * look::LineHeight() + 20);
    connect(box, &QPlainTextEdit::textChanged, this, [this] {
        if (!box->hasFocus()) return;
        typed = true;
        look::SetRefused(box, false);
        if (IsTemplate()) Try([this] { Enter(); });
    });
    box->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(box, &QWidget::customContextMenuRequested, this, &MemoEditor::ShowMenu);
}

void MemoEditor::ShowMenu(const QPoint& at)
{
    const std::unique_ptr<QMenu> menu(box->createStandardContextMenu());
    QAction* first = menu->actions().first();
    for (const auto& [name, text] : Choices()) {
        auto* insert = new QAction(name, menu.get());
        connect(insert, &QAction::triggered, this, [this, inserted = text.toString()] {
            box->insertPlainText(inserted);
            typed = true;
            Try([this] { Enter(); });
        });
        menu->insertAction(first, insert);
    }
    menu->insertSeparator(first);
    menu->exec(box->viewport()->mapToGlobal(at));
}

QSize MemoEditor::sizeHint() const { return {Editor::sizeHint().width(), box->minimumHeight()}; }

void MemoEditor::SetOn(bool on)
{
    box->setReadOnly(field.Is(ReadOnly));
    box->setEnabled(on || field.Is(ReadOnly));
}

void MemoEditor::ShowValue()
{
    const QSignalBlocker quiet(box);
    if (box->toPlainText() != Value().toString()) box->setPlainText(Value().toString());
}

void MemoEditor::Enter() { row.Set(ColumnName(), box->toPlainText()); }

// Enter begins a line, but moves on from an empty text: whoever only passes by would leave blank lines in it.
bool MemoEditor::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::KeyPress && box->document()->isEmpty())
        if (const int key = static_cast<QKeyEvent*>(event)->key(); key == Qt::Key_Return || key == Qt::Key_Enter) {
            event->ignore();    // so the page gets it
            return true;
        }
    return Editor::eventFilter(watched, event);
}

// ---- Pictures

PictureView::PictureView(const Field& field, const Place& place, QWidget* parent) : Editor(field, place, new QLabel, parent)
{
    setFocusProxy(nullptr);
}

void PictureView::ShowValue()
{
    if (Value().toByteArray() == shown) return;
    QPixmap picture;
    picture.loadFromData(shown = Value().toByteArray());
    picture.setDevicePixelRatio(2);
    static_cast<QLabel*>(control)->setPixmap(picture);
}
