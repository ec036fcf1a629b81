/*
 * Encrypts texts with a key kept in a file. Seal takes a new nonce, fetches the key or makes it,
 * lets Crypt change the bytes in place, and joins nonce, ciphertext and tag into one Base64 text.
 * Unseal cuts these parts out again and returns nothing if the tag doesn't fit. Only sealing
 * creates a key; unsealing without one just fails.
 */
#include "platform/system/Secrets.h"
#include "platform/system/Errors.h"
#include "platform/system/Settings.h"
#include <QTemporaryFile>
#include <memory>
#include <openssl/evp.h>
#include <openssl/rand.h>

namespace {
constexpr int KeySize = 32, NonceSize = 12, TagSize = 16;

uchar* Bytes(QByteArray& data) { return reinterpret_cast<uchar*>(data.data()); }
const uchar* Bytes(const QByteArray& data) { return reinterpret_cast<const uchar*>(data.data()); }

// Empty when there is none, or a damaged one.
QByteArray StoredKey(const QString& name)
{
    QFile file(name);
    if (!file.exists()) return {};
    // A key that exists but can't be read must not look like a missing one, so this throws instead
    // of returning empty.
    if (!file.open(QIODevice::ReadOnly)) throw DatabaseError{name + " can't be read"};
    const QByteArray key = file.readAll();
    return key.size() == KeySize ? key : QByteArray();
}

QString KeyFile() { return DataFolder() + "/Secrets.key"; }

QByteArray KeyToSealWith()
{
    const QString name = KeyFile();
    if (const QByteArray key = StoredKey(name); !key.isEmpty()) return key;
    // Often it can be mended, as where an editor has added a line end. A new key would make all stored passwords worthless.
    if (QFile::exists(name))
        throw DatabaseError{"The file " + name +
                            " is damaged, so no password can be stored. Please bring it back from a copy or from another desk. "
                            "If there is none, delete it and enter all passwords again."};
    // Complete before it takes its name. When another program was quicker, its key holds.
    QTemporaryFile fresh(name + ".XXXXXX");
    // The flush brings the key into the file before the rename. QFile::rename doesn't replace an
    // existing file, so the key of a quicker program stays.
    if (fresh.open() && fresh.write(RandomBytes(KeySize)) == KeySize && fresh.flush()) QFile::rename(fresh.fileName(), name);
    // Read back from the file, so that both programs go on with the same key, whichever made it.
    const QByteArray key = StoredKey(name);
    if (key.isEmpty()) throw DatabaseError{name + " can't be written"};
    return key;
}

// Both ways; fails when the tag doesn't fit.
bool Crypt(bool seal, const QByteArray& key, const QByteArray& nonce, QByteArray& text, QByteArray& tag)
{
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int size = 0, rest = 0;
    // The order is fixed by GCM: for opening, the tag must be set before the final call, which
    // checks it; for sealing, it exists only after that call. Ciphertext and text have the same
    // length, so one buffer serves for both.
    return EVP_CipherInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, Bytes(key), Bytes(nonce), seal) == 1 &&
           EVP_CipherUpdate(context.get(), Bytes(text), &size, Bytes(text), int(text.size())) == 1 &&
           (seal || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, TagSize, tag.data()) == 1) &&
           EVP_CipherFinal_ex(context.get(), Bytes(text) + size, &rest) == 1 &&
           (!seal || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, TagSize, tag.data()) == 1);
}
}

QByteArray RandomBytes(int count)
{
    QByteArray bytes(count, 0);
    if (RAND_bytes(Bytes(bytes), count) != 1) throw DatabaseError{"This computer gives no random numbers to protect the password with"};
    return bytes;
}

QString Seal(const QString& text)
{
    if (text.isEmpty()) return {};
    // Using a nonce twice with the same key breaks GCM, so each call draws a new one. The same
    // text therefore seals differently each time.
    const QByteArray nonce = RandomBytes(NonceSize);
    QByteArray bytes = text.toUtf8(), tag(TagSize, 0);
    if (!Crypt(true, KeyToSealWith(), nonce, bytes, tag)) throw DatabaseError{"The password can't be protected"};
    // "abc" gives 12 + 3 + 16 = 31 bytes, or 44 Base64 characters.
    return QString::fromLatin1((nonce + bytes + tag).toBase64());
}

std::optional<QString> Unseal(const QString& sealed)
{
    if (sealed.isEmpty()) return QString();
    const QByteArray key = StoredKey(KeyFile()), all = QByteArray::fromBase64(sealed.toLatin1());
    // 28 bytes or fewer hold no ciphertext beside nonce and tag.
    if (key.isEmpty() || all.size() <= NonceSize + TagSize) return {};
    QByteArray bytes = all.mid(NonceSize, all.size() - NonceSize - TagSize), tag = all.right(TagSize);
    if (!Crypt(false, key, all.left(NonceSize), bytes, tag)) return {};
    return QString::fromUtf8(bytes);
}
