#pragma once
#include "platform/system/Mail.h"

namespace net {

// Opens the mail in the desktop's mail program, where the user presses Send. The attachments are copied to the folder Outbox, in which
// they stay for 7 days; the result is their folder, or empty without attachments. Throws when an address is unusable or when the desktop
// has no mail program.
QString HandToMailProgram(const Mail& mail);

// Whether the desktop has a program for addresses of this scheme: "mailto", "tel".
bool HasHandler(const QString& scheme);

}
