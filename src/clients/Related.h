#pragma once
#include "platform/entity/Screens.h"

// What the Go menu of a dialog opens: the family of the member on show, the loan of the policy. None for a new record.
QVariant RelatedRecord(const Screens& screens, const QString& entity, Row shown);
