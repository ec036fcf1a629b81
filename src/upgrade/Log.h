#pragma once
#include <QString>
#include <functional>

namespace upgrade {

// What a run has done, line by line: for the window and, once it is opened, for the file UpgradeVersion.log.
class Log {
public:
    // Appends the day and the time to the file in this folder.
    void CreateUpgradeLog(const QString& folder);
    void LogLine(const QString& text) const;
    // Runs `work` and logs `done` unless that is empty. If it fails, the reason and `failed` are logged and the error goes on.
    void Logged(const QString& done, const QString& failed, const std::function<void()>& work) const;
    // The same with "Successfully " and "Could not " before the message.
    void Logged(const QString& message, const std::function<void()>& work) const;

    std::function<void(const QString& line)> show;

private:
    bool Append(const QString& text) const;
    QString file;
};

}
