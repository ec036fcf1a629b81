#include "platform/system/Files.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <QNetworkInterface>
#include <QSslKey>
#include <QSslSocket>
#include <QTcpServer>
#include <future>
#include <gmock/gmock.h>
#include <openssl/x509.h>

namespace {
// An identity that anybody can make up.
struct Identity {
    Identity()
    {
        X509* made = X509_new();
        X509_gmtime_adj(X509_getm_notBefore(made), 0);
        X509_gmtime_adj(X509_getm_notAfter(made), 3'600);
        X509_set_pubkey(made, key);
        X509_sign(made, key, EVP_sha256());
        uchar* bytes = nullptr;
        const int size = i2d_X509(made, &bytes);
        certificate = QSslCertificate(QByteArray(reinterpret_cast<const char*>(bytes), size), QSsl::Der);
        OPENSSL_free(bytes);
        X509_free(made);
    }
    EVP_PKEY* const key = EVP_PKEY_Q_keygen(nullptr, nullptr, "EC", "P-256");    // Its line takes it over.
    QSslCertificate certificate;
};

// Takes a server's place in the office's network, and asks who logs in for the password.
struct Impostor : QTcpServer {
    void incomingConnection(qintptr line) override { caller = line; }
    qintptr caller = -1;

    // What the caller says when he is asked for the password, in clear or for a proof that he knows it. Without a question, he is offered no TLS.
    QByteArray Listen(const QByteArray& question)
    {
        waitForNewConnection(20'000);
        QSslSocket line;
        line.setSocketDescriptor(caller);
        const auto heard = [&](const QByteArray& say) {
            line.write(say);
            if (!line.bytesAvailable()) line.waitForReadyRead(5'000);
            return line.readAll();
        };
        heard("");    // The wish for TLS
        if (question.isEmpty()) return heard("N");
        line.write("S");
        const Identity own;
        line.setLocalCertificate(own.certificate);
        line.setPrivateKey(QSslKey(own.key));
        line.startServerEncryption();
        if (!line.waitForEncrypted(5'000)) return "no TLS";
        heard("");    // User and database
        return heard(question);
    }
};
}

namespace {
const QByteArray inClear("R\0\0\0\x8\0\0\0\x3", 9);
const QByteArray byProof("R\0\0\0\x2a\0\0\0\xaSCRAM-SHA-256-PLUS\0SCRAM-SHA-256\0\0", 43);
}

TEST(Server, AnImpostorGetsNoPassword)
{
    QString here;
    for (const QHostAddress& address : QNetworkInterface::allAddresses())
        if (!address.isLoopback() && address.protocol() == QAbstractSocket::IPv4Protocol) here = address.toString();
    if (here.isEmpty()) GTEST_SKIP() << "this machine has no network";
    const QTemporaryDir folder;
    const QString known = folder.filePath("office.crt");
    ReplaceFile(known, Identity().certificate.toPem());
    // From a proof he could find out a password that can be guessed.
    for (const auto& [question, certificate, refusal, heard] :
         std::vector<std::tuple<QByteArray, QString, QString, QByteArray>>{{inClear, "", "The server can't prove who it is", ""},
                                                                           {"", "", "The server can't prove who it is", ""},
                                                                           {byProof, known, "Another server answers in place of", "no TLS"}}) {
        std::promise<int> port;
        auto said = std::async(std::launch::async, [&] {
            Impostor impostor;
            impostor.listen();
            port.set_value(impostor.serverPort());
            return impostor.Listen(question);
        });
        const DatabasePlace place{
            .server = here, .name = "trivenska", .user = "asha", .password = "monsoon", .port = port.get_future().get(), .certificate = certificate};
        EXPECT_THAT(RefusalOf([&] { Database desk(place); }).toStdString(), testing::StartsWith(refusal.toStdString()));
        EXPECT_EQ(said.get(), heard);
    }
}
