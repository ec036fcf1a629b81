#include "platform/entity/Screens.h"
#include "platform/system/Resource.h"
#include "platform/system/Settings.h"
#include <QRegularExpression>

namespace {
bool Same(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

template<class T> const T* In(const std::vector<std::unique_ptr<const T>>& all, const QString& name)
{
    for (const auto& one : all)
        if (Same(one->name, name)) return one.get();
    return nullptr;
}
}

Screens::Screens(const QString& menus)
{
    for (const QString& line : ResourceLines(menus).mid(1)) {
        const QStringList cells = line.split('\t');
        // Few desks have use for these.
        if (const QString setting = cells.value(3); !setting.isEmpty() && !ReadRegValue(setting, false).toBool()) continue;
        places.push_back({cells[0], cells[1], cells.value(2)});
    }
}

void Screens::Add(Entity entity) { entities.push_back(std::make_unique<const Entity>(std::move(entity))); }
void Screens::AddReport(Entity settings) { reports.push_back(std::make_unique<const Entity>(std::move(settings))); }
void Screens::Add(Tool tool) { tools.push_back(std::make_unique<const Tool>(std::move(tool))); }

const Screens::Place* Screens::FindPlace(const QString& name) const
{
    for (const Place& place : places)
        if (!place.name.isEmpty() && Same(place.name, name)) return &place;
    for (const Place& place : places)
        if (!place.name.isEmpty() && Same(MenuText(place.menu), name)) return &place;
    return nullptr;
}

QString Screens::NameOf(const QString& text) const
{
    const Place* place = FindPlace(text);
    return place ? place->name : text;
}

const Entity* Screens::Find(const QString& name) const { return In(entities, NameOf(name)); }
const Screens::Tool* Screens::FindTool(const QString& name) const { return In(tools, NameOf(name)); }
const Entity* Screens::FindReport(const QString& name) const { return In(reports, name); }

std::vector<const Entity*> Screens::Entities() const
{
    std::vector<const Entity*> all;
    for (const auto* kind : {&entities, &reports})
        for (const auto& entity : *kind) all.push_back(entity.get());
    return all;
}

QStringList Screens::MenuPath(const QString& menu)
{
    static const QRegularExpression slash("(?<! )/(?! )");
    return menu.split(slash);
}

QString Screens::MenuText(const QString& menu)
{
    QString text = MenuPath(menu).last().remove('&');
    while (text.endsWith('.') || text.endsWith(' ')) text.chop(1);
    return text;
}

void Screens::Hand(const QString& name, const QVariant& what)
{
    const Tool* tool = FindTool(name);
    if (!tool) throw ProgramFault("There is no tool " + name);
    tool->openFor(*this, what);
}
