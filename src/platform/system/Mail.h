#pragma once
#include <QStringList>

// An e-mail as it is handed to the tool that sends it.
struct Mail {
    static constexpr auto Sender = "Send E-mail";
    QString to, cc, subject, text;
    QStringList attachments;    // files
};
