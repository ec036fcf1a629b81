#include "platform/forms/editors/Editors.h"
#include "platform/data/Show.h"
#include "platform/data/TextLength.h"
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
#include <QScopedValueRollback>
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

// Two blanks between words are a slip.
bool IsSameName(const QString& a, const QString& b) { return a.simplified().compare(b.simplified(), Qt::CaseInsensitive) == 0; }

// Beside a translation stands the English, since most keyboards have English letters. Without `values`, it is what a line stands for.
void OfferTranslated(ListBox& box, const QStringList& texts, QStringList beside, const QVariantList& values)
{
    beside.resize(texts.size());
    QStringList shown;
    for (const QString& text : texts) {
        shown << Tr(text);
        if (shown.last() != text) beside[shown.size() - 1] = text;
    }
    box.SetList(shown, beside, values.isEmpty() ? QVariantList(texts.begin(), texts.end()) : values);
}

QString TextOfChoice(const Field& field, const QString& text) { return field.Is(AsTyped) ? text : Tr(text); }

void Offer(ListBox& box, const Field& field, const NameLists::List& names)
{
    const QVariantList keys = field.pick || field.Is(OwnName) ? names.keys : QVariantList();    // What is recalled is a text.
    field.Is(Translated) ? OfferTranslated(box, names.texts, names.beside, keys) : box.SetList(names.texts, names.beside, keys);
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
            if (code == value) return TextOfChoice(field, text);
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

void TextEditor::OfferChoices()
{
    if (!prepared) Prepare();
    if (field.Is(Secret)) return;
    if (field.pick && !place.module.Offered(row, ColumnName())) return Offer(*box, field, Names());
    if (field.Is(OwnName) || field.Is(Recalls)) return Offer(*box, field, Names());
    QStringList texts;
    QVariantList codes;
    for (const auto& [text, code] : Choices()) {
        texts << text;
        codes << code;
    }
    if (type == Type::Date) box->actions().last()->setVisible(texts.isEmpty());    // The list takes the place of the calendar.
    box->SetKind(IsClosed() ? ListBox::Closed : ListBox::Free);
    field.Is(AsTyped) ? box->SetList(texts, {}, codes) : OfferTranslated(*box, texts, {}, codes);
    if (type != Type::Date && place.module.Offered(row, ColumnName())) box->KeepArrow();
}

void TextEditor::ShowValue()
{
    const QVariant value = Value();
    if (field.Is(Secret)) {
        const std::optional<QString> secret = Unseal(value.toString());
        box->setText(secret.value_or(QString()));
        box->setPlaceholderText(secret ? QString() : Tr("stored elsewhere"));
    } else if (field.pick && !place.module.Offered(row, ColumnName())) {
        const NameLists::List& names = Names();
        box->Choose(names.keys.value(names.Find(value)), ShownText(field, place, row));
    } else if (field.Is(OwnName) || field.Is(Recalls)) {
        box->Choose({}, ShownText(field, value));
    } else {
        const Codes& choices = Choices();
        const auto chosen = std::ranges::find_if(choices, [&](const auto& choice) { return Normal(type, choice.second) == value; });
        const bool isListed = chosen != choices.end();
        box->Choose(isListed ? chosen->second : QVariant(), isListed ? TextOfChoice(field, chosen->first) : ShownText(field, value));
    }
}

void TextEditor::Enter()
{
    const QString typed = box->text().trimmed();
    if (field.Is(Secret)) {
        if (stored && box->text().size() > longestSecret)    // Its column keeps it in a longer form.
            throw DatabaseError{row.In().captionOf(ColumnName()) + QString(" may have at most %1 characters").arg(longestSecret)};
        if (Unseal(Value().toString()) || ask->MayLose(sealedElsewhere)) row.Set(ColumnName(), Seal(box->text()));
        return;
    }
    if (field.pick) return EnterPick(PlainNumber(typed).simplified());
    if (field.Is(OwnName)) return EnterName(PlainNumber(typed).simplified());
    if (typed.isEmpty()) return row.Set(ColumnName(), {});
    if (const auto chosen = box->Chosen(); chosen && (!field.Is(Recalls) || field.Is(Translated))) return row.Set(ColumnName(), *chosen);
    if (const QString why = field.unlisted ? field.unlisted->why(row, typed) : QString(); !why.isEmpty()) throw DatabaseError{why, field.column};
    if (IsClosed()) throw DatabaseError{Tr("\"%1\" is not in the list").arg(typed), field.column};
    row.Set(ColumnName(), TypedValue(type, type == Type::Text && stored ? WithoutGaps(*stored, typed) : typed));
}

// The records whose names read as typed. Another desk may just have entered one that this one doesn't offer yet.
QVariantList TextEditor::KeysOf(const QString& typed)
{
    QVariantList keys;
    const auto find = [&] {
        const NameLists::List& names = Names();
        for (int i = 0; i < names.texts.size(); ++i)
            if (IsSameName(names.texts[i], typed)) keys << names.keys[i];
        return !keys.isEmpty();
    };
    if (!typed.isEmpty() && !find()) {
        place.module.Base().Hear();
        find();
    }
    return keys;
}

// The name of a stored record opens it.
void TextEditor::EnterName(const QString& typed)
{
    const bool isTaken = !box->TakenValue().isNull();
    const QVariantList keys = isTaken ? QVariantList{box->TakenValue()} : KeysOf(typed);
    const bool asks = field.Is(Namesakes) && !isTaken;
    if (keys.isEmpty() || keys.contains(place.module.Key()) || (asks && !MeansStored(keys))) return row.Set(ColumnName(), typed);
    place.module.ShowOther(keys[0], field.column, isTaken || asks ? EntityModule::Chosen : EntityModule::Typed);
}

// Whether the name typed is that of a person who is stored, not of another one.
bool TextEditor::MeansStored(const QVariantList& namesakes)
{
    const int line = Names().Find(namesakes[0]);
    const QString name = Names().texts[line], date = Names().beside.value(line).simplified(),
                  person = date.isEmpty() ? name : name + " (" + date + ')';
    if (namesakes.size() == 1)
        return ask->YesOrNo(person + " is entered already. Do you want to open this record? If you answer No, another one of this name is entered.");
    if (!ask->YesOrNo(name + " is entered already, more than once. Do you want to choose a record from the list? "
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

// What stands beside them in the list tells namesakes apart, a typed name doesn't.
QVariant TextEditor::NamesakeMeant(const QVariant& key)
{
    const QString name = Names().texts.value(Names().Find(key));
    const QVariantList namesakes = KeysOf(name);
    if (namesakes.size() < 2) return key;
    ask->Say(Tr("%1 is entered more than once. Please choose from the list").arg(name), Ask::Warning);
    OfferNamesakes();
    throw Abort{};
}

void TextEditor::EnterPick(const QString& typed)
{
    if (typed.isEmpty()) return row.Set(ColumnName(), {});
    // Whom the record has already is meant, also where the list leaves him out, such as one who has died.
    if (!box->IsMeant() && !Value().isNull() && IsSameName(ShownText(field, place, row), typed)) return;
    const std::optional<QVariant> chosen = box->Chosen();
    // A name beyond those that a rule offers is for the rules to refuse, who know why.
    if (chosen && place.module.Offered(row, ColumnName())) return row.Set(ColumnName(), *chosen);
    QVariant key = box->TakenValue();
    if (key.isNull()) key = NamesakeMeant(chosen ? *chosen : KeysOf(typed).value(0));
    // The same goes for whom it had, if the list has nobody of that name.
    if (const QVariant& had = row.Before(ColumnName()); key.isNull() && !had.isNull() && IsSameName(NameOf(field, place, had), typed))
        return row.Set(ColumnName(), had);
    if (Names().Find(key) < 0) {
        if (const QString why = field.unlisted ? field.unlisted->why(row, typed) : QString(); !why.isEmpty()) throw DatabaseError{why, field.column};
        // The caption of an empty field opens a new record.
        const char* refusal =
            field.Is(Link) ? "\"%1\" is not in the list. To add it, empty this field and click on its caption" : "\"%1\" is not in the list";
        if (field.pick->question.isEmpty()) throw DatabaseError{Tr(refusal).arg(typed), field.column};
        if (!ask->Yes(field.pick->question + typed + " does not exist. Do You want to create ?")) throw Abort{};
        const Screens::Begin begin = [this](EntityModule& created) {
            if (field.pick->begin) field.pick->begin(row, created);
        };
        const Entity* entity = place.screens.Find(field.pick->entity);
        if (entity && entity->pages.size() == 1 && entity->pages[0].fields.size() == 1) {    // The user has entered all there is.
            EntityModule created(place.module.Base(), *entity);
            created.FormRefresh();
            created.Set().Current()[entity->pages[0].fields[0].column] = typed;
            created.FormSave();
            key = created.Key();
        } else {
            if (!place.screens.Edit(field.pick->entity, {}, typed, begin)) throw Abort{};
            key = place.screens.Saved();
        }
    }
    if (const int found = Names().Find(key); field.pick->chosen && found >= 0 && key != Value())
        field.pick->chosen(Names().set.At(found), place.screens);
    row.Set(ColumnName(), key);
}

void TextEditor::OpenCalendar()
{
    if (!IsOn()) return;
    const QDate asTyped = ParseDate(box->text());
    PickDate(box, asTyped.isValid() ? asTyped : Value().toDate(), [this](const QDate& date) {
        box->setText(ShownText(field, date));
        box->selectAll();    // as after a click into the box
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
    // By itself, a double click would select what stands between the "," and "." of an amount. The box must know of it for a third click.
    if (event->type() == QEvent::MouseButtonDblClick && (type == Type::Money || type == Type::Number)) {
        watched->event(event);
        box->selectAll();
        return true;
    }
    if (type == Type::Date && event->type() == QEvent::KeyPress && Choices().empty())
        if (const int key = static_cast<QKeyEvent*>(event)->key(); key == Qt::Key_F4 || key == Qt::Key_Down) return OpenCalendar(), true;
    return Editor::eventFilter(watched, event);
}

// ---- Ticks and memos

TickEditor::TickEditor(const Field& field, const Place& place, QWidget* parent)
    : Editor(field, place, new QCheckBox(BrokenCaption(Tr(field.caption), place.room - 30)), parent)
{
    box = static_cast<QCheckBox*>(control);
    connect(box, &QCheckBox::clicked, this, &TickEditor::TakeClick);
}

void TickEditor::ShowValue() { box->setChecked(Value().toBool()); }

// What the filters of a list show and hide is no change that a question need save.
void TickEditor::Enter()
{
    const bool isFilter = ColumnName() == "EnableFilter";
    const QScopedValueRollback shown(row.In().onlyExtra, isFilter || row.In().onlyExtra);
    row.Set(ColumnName(), box->isChecked());
}

MemoEditor::MemoEditor(const Field& field, const Place& place, QWidget* parent) : Editor(field, place, new QPlainTextEdit, parent)
{
    box = static_cast<QPlainTextEdit*>(control);
    box->setTabChangesFocus(true);
    box->document()->setDocumentMargin(6);
    box->setMinimumHeight(4 * look::LineHeight() + 20);
    connect(box, &QPlainTextEdit::textChanged, this, [this] {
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

void MemoEditor::Enter()
{
    const QString text = box->toPlainText();
    row.Set(ColumnName(), text.isEmpty() ? QVariant() : text);
}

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
