#pragma once
#include <QString>
#include <optional>

// Passwords are stored sealed (AES-256-GCM). The key is the file Secrets.key in the data folder, readable by its user only and made
// when first needed; desks that share a database read each other's passwords once they have the same file. An empty text stays empty.
QString Seal(const QString& text);
// Nothing when it was changed, or sealed with a key that this desk doesn't have: the user must enter the password again.
std::optional<QString> Unseal(const QString& sealed);

// For keys, nonces and salts.
QByteArray RandomBytes(int count);
