#include "platform/forms/TfrmBase.h"
#include "platform/system/Settings.h"
#include "platform/system/Signals.h"

namespace {
const QString none = "-";    // The user has emptied the list. Where nothing is stored, he has never chosen.
}

QString TfrmBase::FavoriteValue(int number) const { return objectName() + "Favorite " + QString::number(number); }

QStringList TfrmBase::ChosenFavorites() const
{
    QStringList names;
    if (ReadRegValue(FavoriteValue(1), "") == none) return names;
    for (int i = 1; i <= MaxFavorites; ++i)
        if (const QString name = ReadRegValue(FavoriteValue(i), "").toString(); !name.isEmpty()) names << name;
    return names.isEmpty() ? defaultFavorites : names;
}

// A page hands the focus on to its list. Qt would follow it there each time round, and never come to what stands above the list.
bool TfrmBase::focusNextPrevChild(bool next)
{
    QWidget* from = window()->focusWidget();
    if (!next || !from) return QWidget::focusNextPrevChild(next);
    const auto stops = [&](const QWidget* w) {
        return w->focusPolicy() & Qt::TabFocus && !w->focusProxy() && w->isEnabled() && w->isVisibleTo(window());
    };
    QWidget* to = from->nextInFocusChain();
    while (to != from && !stops(to)) to = to->nextInFocusChain();
    to->setFocus(Qt::TabFocusReason);
    return to != from;
}

QStringList TfrmBase::Favorites() const
{
    QStringList names = ChosenFavorites();
    if (firstFavorite.isEmpty()) return names;
    names.removeAll(firstFavorite);
    names.prepend(firstFavorite);
    return names.mid(0, MaxFavorites);
}

void TfrmBase::SetFavorites(const QStringList& names)
{
    for (int i = 1; i <= MaxFavorites; ++i) WriteRegValue(FavoriteValue(i), names.value(i - 1));
    if (names.isEmpty()) WriteRegValue(FavoriteValue(1), none);
}

void TfrmBase::SetHint(const QString& text)
{
    hint = text;
    if (isVisible()) TSignalClient().Send(Signal::DisplayHint, hint, 0, this);
}
