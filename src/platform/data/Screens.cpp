/*
 * Keeps entities and tools for whoever opens them, with a menu place for each, and finds them by
 * name or menu text.
 */
#include "platform/data/Screens.h"
#include <QRegularExpression>

namespace {
// Two rounds, so that a name anywhere goes before a menu text.
template<class T> const T* In(const std::vector<std::unique_ptr<const T>>& all, const QString& name)
{
    for (const auto& one : all)
        if (one->name.compare(name, Qt::CaseInsensitive) == 0) return one.get();
    for (const auto& one : all)
        if (Screens::MenuText(one->menu).compare(name, Qt::CaseInsensitive) == 0) return one.get();
    return nullptr;
}
}

void Screens::Add(Entity entity)
{
    // Must come before the move, which may leave `entity` without its name and menu.
    places.push_back({entity.name, entity.menu});
    entities.push_back(std::make_unique<const Entity>(std::move(entity)));
}

void Screens::Add(Tool tool)
{
    places.push_back({tool.name, tool.menu});
    tools.push_back(std::make_unique<const Tool>(std::move(tool)));
}

const Entity* Screens::Find(const QString& name) const { return In(entities, name); }
const Screens::Tool* Screens::FindTool(const QString& name) const { return In(tools, name); }

QStringList Screens::MenuPath(const QString& menu)
{
    // Only a slash without a blank on either side parts entries.
    static const QRegularExpression slash("(?<! )/(?! )");
    return menu.split(slash);
}

QString Screens::MenuText(const QString& menu)
{
    QString text = MenuPath(menu).last().remove('&');
    while (text.endsWith('.')) text.chop(1);
    return text;
}
