#pragma once
#include "platform/entity/Entity.h"

// The fields of an address in a box of their own, with the captions that most dialogs share.
Field AddressFields(const QString& set);
// Street and town alone, as families and prospects have them.
Field PostalFields(const QString& set);
// A city offers its pins and brings its district and state along.
entity::Rule Pins(const QString& set);
// For the number that SMS go to: none will reach another text.
entity::Rule AsksOfMobile(const QString& column);
