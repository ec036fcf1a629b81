#pragma once
#include "platform/entity/Entity.h"

// What a conversion offers and shows while it is entered, and the dates that it must keep to.
namespace conversion {

std::vector<entity::Rule> Rules();
void Check(Row conversion);
void Recheck(Row conversion);
void Delete(Database& db, const QVariant& key);

}
