#include "platform/system/Log.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <QFile>
#include <QMutex>

namespace {
constexpr qint64 Full = 1'000'000;
QtMessageHandler console;

void Write(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    // Qt tries the font for Latin letters on Indian ones as well, and tells of each text that another font has them.
    if (message.contains("OpenType support missing for")) return;
    static QMutex one;
    static QFile file(DataFolder() + "/Trivenska.log");
    {
        const QMutexLocker locked(&one);
        if (file.isOpen() || file.open(QIODevice::WriteOnly | QIODevice::Append)) {
            file.write((Now().toString("yyyy-MM-dd HH:mm:ss ") + qFormatLogMessage(type, context, message) + '\n').toUtf8());
            file.flush();
        }
    }
    console(type, context, message);
}
}

void KeepLog()
{
    const QString name = DataFolder() + "/Trivenska.log";
    if (QFile(name).size() > Full) {
        QFile::remove(name + ".old");
        QFile::rename(name, name + ".old");
    }
    console = qInstallMessageHandler(Write);
}
