#include "platform/system/Settings.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/IniText.h"
#include <QDir>
#include <QLockFile>
#include <QSettings>
#include <QStandardPaths>

namespace {
// The maker's folder is closed to other users of the machine, and with it the database, the documents and the settings.
QString Home(QStandardPaths::StandardLocation kind)
{
    const QString folder = QStandardPaths::writableLocation(kind) + "/Korvell";
    constexpr auto owner = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner, others = QFile::ExeGroup | QFile::ExeOther;
    if (QDir().mkpath(folder) && QFile::permissions(folder) & others) QFile::setPermissions(folder, owner);
    return folder + "/Trivenska";
}

QString SettingsFile() { return Home(QStandardPaths::GenericConfigLocation) + ".conf"; }

QString InData(const QString& file) { return file.contains('/') ? file : DataFolder() + '/' + file; }

IniText Read(const QString& file)
{
    QFile f(InData(file));
    if (!f.exists()) return IniText();
    if (!f.open(QIODevice::ReadOnly)) throw DatabaseError{f.fileName() + " can't be read"};
    return IniText(QString::fromUtf8(f.readAll()));
}

// Reads, changes and writes a file while the other programs wait.
void Change(const QString& file, const std::function<void(IniText&)>& change)
{
    constexpr int patience = 5'000;
    const QString name = InData(file);
    QLockFile lock(name + ".lock");
    if (!lock.tryLock(patience) && lock.error() == QLockFile::LockFailedError) throw DatabaseError{name + " can't be written"};
    IniText ini = Read(file);    // Where no lock can be made, the write below fails and says why.
    change(ini);
    ReplaceFile(name, ini.ToText().toUtf8());
}
}

QVariant PeekRegValue(const QString& name, const QVariant& start)
{
    const QSettings settings(SettingsFile(), QSettings::IniFormat);    // opened anew each time: the other programs write it too
    QVariant value = settings.value(name, start);
    return value.convert(start.metaType()) ? value : start;
}

QVariant ReadRegValue(const QString& name, const QVariant& start)
{
    if (QSettings(SettingsFile(), QSettings::IniFormat).contains(name)) return PeekRegValue(name, start);
    try {
        WriteRegValue(name, start);
    } catch (const DatabaseError&) {    // a file that can only be read serves as well
    }
    return start;
}

void WriteRegValue(const QString& name, const QVariant& value)
{
    // QSettings reads the file before it locks it, and would take back what another program writes in between.
    QLockFile writing(SettingsFile() + ".writing");
    writing.lock();
    QSettings settings(SettingsFile(), QSettings::IniFormat);
    settings.setValue(name, value);
    settings.sync();
    if (settings.status() != QSettings::NoError) throw DatabaseError{WhyNotWritten(settings.fileName(), settings.fileName() + " can't be written")};
}

QString DataFolder(const QString& inner)
{
    const QString folder = QDir::cleanPath(Home(QStandardPaths::GenericDataLocation) + '/' + inner);
    if (!QDir().mkpath(folder)) throw DatabaseError{"The folder " + folder + " can't be made"};
    return folder;
}

// Earlier versions wrote the folder in the data folder into the settings by themselves. Copied to another computer, these name a home that isn't
// there. If it is there, an office shares the folder of its first desk.
QString GetDocumentsFolder()
{
    const QString chosen = PeekRegValue("DocumentsFolder", "").toString();
    const bool isOfFormerHome = chosen.endsWith("/.local/share/Korvell/Trivenska/Documents") && !QFileInfo(chosen).isDir();
    return chosen.isEmpty() || isOfFormerHome ? DataFolder("Documents") : chosen;
}

QString ReadIniString(const QString& file, const QString& section, const QString& key, const QString& start)
{
    const IniText ini = Read(file);
    if (!ini.Has(section)) {
        try {
            Change(file, [&](IniText& now) {
                if (!now.Has(section)) now.Set(section, key, start);
            });
        } catch (const DatabaseError&) {    // a file that can only be read serves as well
        }
    }
    return ini.Value(section, key, start);
}

void WriteIniString(const QString& file, const QString& section, const QString& key, const QString& value)
{
    Change(file, [&](IniText& ini) { ini.Set(section, key, value); });
}

QString GetConnectionFileName() { return ReadRegValue("ConnectionFile1", "").toString(); }

QString ConnectionValue(const QString& key, const QString& start)
{
    const QString file = GetConnectionFileName();
    return QFile::exists(file) ? ReadIniString(file, "General", key, start) : start;
}

namespace {
QString GeneralFile() { return QFile::exists(GetConnectionFileName()) ? GetConnectionFileName() : "Trivenska.ini"; }
}

bool IsShowPresentationOnSave() { return Read(GeneralFile()).Value("General", "ShowPresentationOnSave") == "True"; }
void SetShowPresentationOnSave(bool on) { WriteIniString(GeneralFile(), "General", "ShowPresentationOnSave", on ? "True" : "False"); }
