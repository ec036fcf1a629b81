/*
 * Shows a row of letters, digits, months or years and turns the chosen one into parameters for the
 * list's query. The constructor finds the kind in the query's text and fills texts; from then on
 * chosen is an index into texts, and together with year it settles the parameters and the title.
 * Choose and TurnTo change them and emit Changed, on which Register reads its list anew. Painting
 * and the mouse share the rectangles from Places, so a click meets what is drawn.
 */
#include "platform/forms/register/RegisterFilter.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QMouseEvent>

using namespace entity;

using namespace look;

namespace {
constexpr int letter = 27, narrowLetter = 22;    // its width, and that on a small screen
}

RegisterFilter::RegisterFilter(const List& list, QWidget* parent) : QWidget(parent), list(list), year(Today().year())
{
    // The first parameter found decides: a query with both :sprmName and :dtprmStartDate is turned
    // by letters.
    const auto has = [&](const char* parameter) { return list.sql.contains(parameter, Qt::CaseInsensitive); };
    by = has(":sprmName") ? Letter : has(":sprmNo") ? Digit : has(":dtprmStartDate") ? Month : has(":dtprmFromDate") ? Year : Nothing;
    if (by == Letter || by == Digit) {
        texts << Tr("All");
        for (char c = by == Letter ? 'A' : '1'; c <= (by == Letter ? 'Z' : '9'); ++c) texts << QString(c);
        if (by == Digit) texts << "0";
        chosen = 1;
    } else if (by == Month || by == Year) {
        // Index 0 and 2 turn the year that stands between them, and months begin at 3, so March is
        // 5. A list by years keeps 1 chosen.
        texts << "<" << QString::number(year) << ">";
        for (int m = 1; m <= 12 && by == Month; ++m) texts << ShortMonthName(m);
        chosen = by == Month ? Today().month() + 2 : 1;
    }
    setVisible(by != Nothing);
    // Without it Qt sends moves only while a button is held, and nothing would light up under the
    // mouse.
    setMouseTracking(true);
    setSizePolicy(by == Letter ? QSizePolicy::Maximum : QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QDate RegisterFilter::First() const { return by == Month ? QDate(year, chosen - 2, 1) : QDate(year, 4, 1); }

Values RegisterFilter::Parameters() const
{
    Values values = Chosen();
    if (list.sql.contains(":today")) values.push_back({"today", Today()});
    return values;
}

Values RegisterFilter::WideOpen() const
{
    // The names stay and the values open up: the same query no longer narrows by letter or digit,
    // and by date only to 1850 until 2200.
    Values values = Parameters();
    for (auto& [name, value] : values) {
        if (name.startsWith("sprm")) value = "%";
        if (name.startsWith("dtprm")) value = QDate(name == "dtprmStartDate" || name == "dtprmFromDate" ? 1850 : 2200, 1, 1);
    }
    return values;
}

// The list doesn't say which column its query filters by, so each of the row's texts or dates is tried.
bool RegisterFilter::TurnTo(Row row, const std::function<bool(const Values&)>& holds)
{
    // A try has to set chosen and year, since Parameters reads them; if none holds, both go back.
    const std::pair before(chosen, year);
    for (int i = 0; i < row.In().columnCount(); ++i) {
        const QVariant& value = row.In().Value(row.In().IndexOf(row), i);
        if (const QDate day = value.typeId() == QMetaType::QDate ? value.toDate() : QDate(); (by == Month || by == Year) && day.isValid()) {
            year = by == Month ? day.year() : GetFinancialYear(day).StartDate.year();
            chosen = by == Month ? day.month() + 2 : 1;
        } else if ((by == Letter || by == Digit) && value.typeId() == QMetaType::QString && texts.contains(value.toString().left(1).toUpper())) {
            // Miller gives M, which is index 13 since All is 0. An empty text matches nothing in
            // the row and is passed over.
            chosen = int(texts.indexOf(value.toString().left(1).toUpper()));
        } else {
            continue;
        }
        if (!holds(Parameters())) continue;
        if (by == Month || by == Year) texts[1] = QString::number(year);
        update();
        emit Changed();
        return true;
    }
    std::tie(chosen, year) = before;
    return false;
}

Values RegisterFilter::Chosen() const
{
    // Only months and years have a first day. The last one is counted back from the next period:
    // February 2024 ends a day before 1 March, on the 29th, and the year from 1 April 2024 on 31
    // March 2025.
    const QDate first = by == Month || by == Year ? First() : QDate();
    switch (by) {
    case Letter: return {{"sprmName", chosen ? texts[chosen] + '%' : QString("%")}};
    case Digit: return {{"sprmNo", chosen ? texts[chosen] + '%' : QString("%")}};
    case Month: return {{"dtprmStartDate", first}, {"dtprmEndDate", first.addMonths(1).addDays(-1)}};
    case Year: return {{"dtprmFromDate", first}, {"dtprmToDate", first.addYears(1).addDays(-1)}};
    default: return {};
    }
}

// Register compares this with the title in sight and drops the ticks if they differ, so another
// choice must give another title.
QString RegisterFilter::Title() const
{
    switch (by) {
    case Letter:
    case Digit:
        if (!chosen) return Tr("View Details: All " + (list.all.isEmpty() ? QString("Clients") : list.all));
        return Tr("View Details: " + (list.title.isEmpty() ? QString("Client Name") : list.title) + " starting with " + texts[chosen]);
    case Month: return Tr(list.title) + ' ' + ShortMonthName(First().month()) + ", " + QString::number(year);
    case Year: return Tr(list.title + " From : " + FormatDate(First()) + " To : " + FormatDate(First().addYears(1).addDays(-1)));
    default: return {};
    }
}

bool RegisterFilter::Takes(QChar letter) const { return by == Letter && letter >= 'A' && letter <= 'Z'; }

void RegisterFilter::Choose(int index)
{
    // With 2024 shown, index 0 makes it 2023 and index 2 makes it 2025, while the chosen month
    // stays. The year itself does nothing, nor does a click beside the texts, which comes as -1.
    const bool turns = (by == Month || by == Year) && index < 3;
    if (index < 0 || index >= texts.size() || (turns && index == 1)) return;
    isMarked = true;
    if (turns)
        texts[1] = QString::number(year += index - 1);
    else
        chosen = index;
    update();
    emit Changed();
}

// Emits nothing: ShowRange has already filled the list with its own days, and Changed would have
// it read again by the old choice.
void RegisterFilter::ChooseNone()
{
    isMarked = false;
    update();
}

std::vector<QRect> RegisterFilter::Places() const { return Places(by == Letter && width() < sizeHint().width() ? narrowLetter : letter); }

std::vector<QRect> RegisterFilter::Places(int letterWidth) const
{
    const QFontMetrics metrics(Font(13, true));
    std::vector<QRect> places;
    int x = 0, i = 0;
    for (const QString& text : texts) {
        const int width = text.size() == 1 ? letterWidth : metrics.horizontalAdvance(text) + 18;
        places.push_back({x, 0, width, RowHeight() - 2});
        x += width + (i++ == 0 && texts[0].size() > 1 ? 6 : 0);    // after "All"
    }
    return places;
}

// Places gets a width here, since without one it asks for sizeHint and the two would call each
// other without end. QRect::right is the last pixel inside, hence the 1 added.
QSize RegisterFilter::sizeHint() const { return {texts.isEmpty() ? 0 : Places(letter).back().right() + 1, RowHeight() - 2}; }
QSize RegisterFilter::minimumSizeHint() const { return {texts.isEmpty() ? 0 : Places(narrowLetter).back().right() + 1, RowHeight() - 2}; }

int RegisterFilter::At(const QPoint& at) const
{
    const std::vector<QRect> places = Places();
    const auto found = std::find_if(places.begin(), places.end(), [&](const QRect& place) { return place.contains(at); });
    return found == places.end() ? -1 : int(found - places.begin());
}

void RegisterFilter::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setFont(Font(13, true));
    const std::vector<QRect> places = Places();
    const int marked = isMarked ? chosen : -1;
    for (int i = 0; i < texts.size(); ++i) {
        const QRect& place = places[size_t(i)];
        if (i == marked || i == under) PaintBox(painter, place.adjusted(1, 0, -1, 0), i == marked ? marigold : leafPale, marigold, 0);
        if (texts[i] == "<" || texts[i] == ">") {
            Icon(texts[i] == "<" ? "left" : "right", leaf).paint(&painter, place.adjusted(5, 4, -5, -4));
            continue;
        }
        painter.setPen(i == marked ? ink : leaf);
        DrawText(painter, place, Qt::AlignCenter, texts[i]);
    }
}

void RegisterFilter::mouseMoveEvent(QMouseEvent* event)
{
    under = At(event->position().toPoint());
    update();
}

void RegisterFilter::leaveEvent(QEvent*)
{
    // No move arrives once the mouse is outside, so the last text pointed at would stay lit.
    under = -1;
    update();
}

void RegisterFilter::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton) Choose(At(event->position().toPoint()));
}
