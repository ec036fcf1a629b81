/*
 * Keeps all settings as one INI text in the table Setting, so a change to one key reads, edits and
 * writes back the whole text.
 */
#include "core/Setting.h"
#include "platform/data/Database.h"
#include "platform/system/IniText.h"

namespace {
const QString section = "General";

IniText Stored() { return IniText(Db().Value("select Value from Setting").toString()); }
}

QString DatabaseSetting(const QString& key, const QString& start) { return Stored().Value(section, key, start); }

void SetDatabaseSetting(const QString& key, const QString& value)
{
    Db().Transaction([&] {
        Db().Run("update Setting set Value = Value");    // another desk waits here until this one has written
        // Read only after the update above, or a key that another desk has just stored would be
        // lost.
        IniText text = Stored();
        text.Set(section, key, value);
        Db().Run("update Setting set Value = :text", {{"text", text.ToText()}});
    });
}

// A database without this key counts as proper.
bool IsDataProper() { return DatabaseSetting("ProperData", "1") != "0"; }

void SetDataProper(bool proper, const QString& by)
{
    Db().Transaction([&] {
        SetDatabaseSetting("ProperData", proper ? "1" : "0");
        SetDatabaseSetting("ProperDataClearedBy", proper ? "" : by);
    });
}

QString WhoLeftDataImproper() { return IsDataProper() ? "" : DatabaseSetting("ProperDataClearedBy"); }
