/*
 * Seals texts and opens them again with the key kept in the data folder. Seal makes that key if
 * there is none, Unseal never does, and whatever can't be opened comes back as nullopt.
 */
#include "platform/system/Secrets.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "support/Print.h"
#include "support/Refusal.h"
#include <QFile>
#include <gtest/gtest.h>

TEST(Secrets, OpenOnlyWithTheKeyAndUnchanged)
{
    for (const QString text : {"", "p", "पासवर्ड १२३", "12345678901234567890"}) {
        const QString sealed = Seal(text);
        EXPECT_EQ(Unseal(sealed), text);
        EXPECT_LE(sealed.size(), 255);    // the columns' width
    }
    const QString sealed = Seal("secret");
    // The same text sealed twice must differ, or equal passwords could be seen in the table.
    EXPECT_NE(sealed, Seal("secret"));
    const QByteArray bytes = QByteArray::fromBase64(sealed.toLatin1());
    // One bit is turned in each byte in turn. Every position must be covered by the check, so that
    // a change gives nullopt and not a wrong text.
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        QByteArray changed = bytes;
        changed[i] = char(changed[i] ^ 1);
        EXPECT_EQ(Unseal(QString::fromLatin1(changed.toBase64())), std::nullopt) << i;
    }
    EXPECT_EQ(Unseal("secret"), std::nullopt);    // stored in the clear by mistake
}

TEST(Secrets, AnotherDeskAsksAgain)
{
    // Seal comes first, as it makes the key file that is looked at next.
    const QString sealed = Seal("secret"), file = DataFolder() + "/Secrets.key";
    EXPECT_EQ(QFile::permissions(file) & (QFile::ReadGroup | QFile::ReadOther | QFile::WriteGroup | QFile::WriteOther), 0);
    ASSERT_TRUE(QFile::rename(file, file + ".other"));
    EXPECT_EQ(Unseal(sealed), std::nullopt);
    EXPECT_FALSE(QFile::exists(file));    // asking makes no key
    EXPECT_EQ(Unseal(Seal("typed again")), "typed again");
    // The new key doesn't open what the old one sealed; both can't be in use at once.
    EXPECT_EQ(Unseal(sealed), std::nullopt);

    // The first desk's key, brought over.
    ASSERT_TRUE(QFile::remove(file) && QFile::rename(file + ".other", file));
    EXPECT_EQ(Unseal(sealed), "secret");
}

TEST(Secrets, ADamagedKeyIsKeptForMending)
{
    const QString sealed = Seal("secret"), file = DataFolder() + "/Secrets.key";
    const QByteArray key = FileContent(file);
    ReplaceFile(file, key + '\n');    // saved with an editor
    EXPECT_EQ(Unseal(sealed), std::nullopt);
    // Making a new key here would lose all that was sealed before. Seal therefore refuses and
    // leaves the file as it is, and once the extra line end is gone the old texts open again.
    EXPECT_TRUE(RefusalOf([] { Seal("typed again"); }).startsWith("The file " + file + " is damaged"));
    EXPECT_EQ(FileContent(file), key + '\n');
    ReplaceFile(file, key);
    EXPECT_EQ(Unseal(sealed), "secret");
}
