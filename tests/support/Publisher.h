/*
 * Makes an Ed25519 key pair, stores its public half as PEM text in the settings and writes the
 * signature next to the file, with .sig added to its name.
 */
#pragma once
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include <openssl/evp.h>
#include <openssl/x509.h>

// Signs a file with a key that the settings then hold as the publisher's. Gives the signature.
inline QByteArray SignAsPublisher(const QString& file)
{
    // Kept for the whole process, so files signed earlier still match the stored key.
    static EVP_PKEY* const key = EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519");
    // The call with null only measures; the second one moves `at`, not known.
    QByteArray known(i2d_PUBKEY(key, nullptr), 0), signature(64, 0);
    auto* at = reinterpret_cast<uchar*>(known.data());
    i2d_PUBKEY(key, &at);
    WriteRegValue("PublisherKey", "-----BEGIN PUBLIC KEY-----\n" + QString(known.toBase64()) + "\n-----END PUBLIC KEY-----");

    const QByteArray content = FileContent(file);
    size_t size = 64;
    EVP_MD_CTX* context = EVP_MD_CTX_new();
    EVP_DigestSignInit(context, nullptr, nullptr, nullptr, key);
    EVP_DigestSign(context, reinterpret_cast<uchar*>(signature.data()), &size, reinterpret_cast<const uchar*>(content.constData()),
                   size_t(content.size()));
    EVP_MD_CTX_free(context);
    ReplaceFile(file + ".sig", signature);
    return signature;
}
