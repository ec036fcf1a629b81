#pragma once
#include <QString>

// The file's signature (its name and ".sig") fits the publisher's key, which stands in the settings.
bool IsSigned(const QString& file);
