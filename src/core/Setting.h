#pragma once
#include <QString>

// Settings that belong to the database and hold for every desk. They are read anew at every use.
QString DatabaseSetting(const QString& key, const QString& start = {});
void SetDatabaseSetting(const QString& key, const QString& value);

// False while an import or an upgrade may have left the data inconsistent: no backup replaces a good one then. `by` is who works on it.
bool IsDataProper();
void SetDataProper(bool proper, const QString& by = {});
QString WhoLeftDataImproper();
