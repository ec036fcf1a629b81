/*
 * Verifies a file's detached signature with OpenSSL: the public key is decoded from the settings,
 * and one call checks the whole content against it.
 */
#include "platform/system/Signature.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include <openssl/evp.h>
#include <openssl/x509.h>

bool IsSigned(const QString& file)
{
    // As a PEM file has it, with or without its first and last line.
    static const QRegularExpression frame("-----[^-]*-----|\\s");
    const QByteArray key = QByteArray::fromBase64(ReadRegValue("PublisherKey", "").toString().remove(frame).toLatin1()), content = FileContent(file),
                     signature = FileContent(file + ".sig");
    const auto bytes = [](const QByteArray& data) { return reinterpret_cast<const uchar*>(data.constData()); };
    // d2i_PUBKEY moves the pointer that it is given, so it gets one of its own.
    const uchar* at = bytes(key);
    const std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> publisher(d2i_PUBKEY(nullptr, &at, key.size()), EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    if (!publisher || signature.isEmpty()) return false;
    // Ed25519 does its own hashing and must get no digest; other keys verify over SHA-256. It also
    // needs the one-shot EVP_DigestVerify, as it can't take the content in pieces.
    const EVP_MD* digest = EVP_PKEY_id(publisher.get()) == EVP_PKEY_ED25519 ? nullptr : EVP_sha256();
    return EVP_DigestVerifyInit(context.get(), nullptr, digest, nullptr, publisher.get()) == 1 &&
           EVP_DigestVerify(context.get(), bytes(signature), size_t(signature.size()), bytes(content), size_t(content.size())) == 1;
}
