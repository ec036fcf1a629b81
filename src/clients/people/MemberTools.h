#pragma once
#include "platform/entity/Entity.h"

// What the member register offers for many records at once.

// Hands policies and other records of one member to another with the same birth date.
void TransferMember(Row member, Screens& screens);
// Moves the surnames of all members to the front or to the back.
void SwapNames(Row member, Screens& screens);
QString SwappedName(const QString& name, bool lastWordIsSurname);
