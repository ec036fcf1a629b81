#include "session/Users.h"
#include "platform/data/Database.h"
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

namespace {
constexpr auto role = "insuranceuser";    // holds the program's rights on a server; PostgreSQL writes it so

uchar* Bytes(QByteArray& data) { return reinterpret_cast<uchar*>(data.data()); }

// 32 MB and about 0.1 s for each guess.
QByteArray Hash(const QString& password, const QByteArray& salt)
{
    const QByteArray text = password.normalized(QString::NormalizationForm_KC).toUtf8();
    QByteArray key(32, 0);
    if (EVP_PBE_scrypt(text.constData(), size_t(text.size()), reinterpret_cast<const uchar*>(salt.constData()), size_t(salt.size()), 1 << 15, 8, 1,
                       64 << 20, Bytes(key), size_t(key.size())) != 1)
        throw DatabaseError{"The password can't be checked: not enough memory"};
    return key;
}

// Salt and hash.
QString Sealed(const QString& password)
{
    QByteArray salt(16, 0);
    if (RAND_bytes(Bytes(salt), int(salt.size())) != 1) throw DatabaseError{"This computer gives no random numbers to protect the password with"};
    return salt.toBase64() + '$' + Hash(password, salt).toBase64();
}

bool Fits(const QString& password, const QString& sealed)
{
    const QList<QByteArray> parts = sealed.toLatin1().split('$');
    const QByteArray stored = QByteArray::fromBase64(parts.value(1)), typed = Hash(password, QByteArray::fromBase64(parts[0]));
    return stored.size() == typed.size() && CRYPTO_memcmp(stored.constData(), typed.constData(), size_t(typed.size())) == 0;
}

bool Exists(Database& db, const QString& name)
{
    return db.Int(db.IsServer() ? "select count(*) from pg_roles where lower(rolname) = lower(:name)"
                                : "select count(*) from DatabaseUser where UserName = :name",
                  {{"name", name}});
}

// The server itself puts names and passwords into statements that take no values.
void ExecuteFormatted(Database& db, const QString& statement, const Values& values)
{
    db.Execute(db.Value("select format(" + statement + ')', values).toString());
}

void AddRole(Database& db, const QString& name, const QString& password)
{
    if (!Exists(db, role)) db.Execute(QString("create role %1 nologin").arg(role));
    db.Execute(QString("grant usage on schema public to %1").arg(role));
    db.Execute(QString("grant select, insert, update, delete on all tables in schema public to %1").arg(role));
    ExecuteFormatted(db, "'create role %I login password %L in role insuranceuser', cast(:name as text), cast(:password as text)",
                     {{"name", name.toLower()}, {"password", password}});
}
}

void CheckPassword(Database& db, const QString& user, const QString& password)
{
    if (!db.Int("select count(*) from DatabaseUser")) return;
    const QString stored = db.Value("select PasswordHash from DatabaseUser where UserName = :name", {{"name", user}}).toString();
    if (stored.isEmpty() || !Fits(password, stored)) throw LoginRefused{"Login failed for user " + user};
}

bool IsAdministrator(Database& db)
{
    if (db.IsServer()) return db.Value("select rolsuper or rolcreaterole from pg_roles where rolname = current_user").toBool();
    // Whoever came in before there were users is one, too.
    return !db.Int("select count(*) from DatabaseUser where UserName = :name and IsAdministrator = 0", {{"name", db.Place().user}});
}

QString CurrentUser(Database& db) { return db.IsServer() ? db.Value("select current_user").toString() : db.Place().user; }

QString UsersSql(const Database& db)
{
    if (!db.IsServer()) return "select UserName, 'InsuranceUser' as GroupName from DatabaseUser order by UserName";
    return "select u.rolname as UserName, case when m.member is null then 'Administrator' else 'InsuranceUser' end as GroupName from pg_roles u "
           "left join pg_auth_members m on m.member = u.oid and m.roleid = (select oid from pg_roles where rolname = 'insuranceuser') "
           "where u.rolcanlogin and (m.member is not null or "
           "pg_has_role(u.oid, (select datdba from pg_database where datname = current_database()), 'member')) order by UserName";
}

void AddUser(Database& db, const QString& name, const QString& password)
{
    if (name.contains('\\')) throw DatabaseError{"Invalid characters in user name", "UserName"};
    if (password.isEmpty()) throw DatabaseError{"Please enter the password", "Password"};
    if (password.size() > 128) throw DatabaseError{"Password length excedes maximum limit.", "Password"};
    if (!IsAdministrator(db)) throw DatabaseError{"Only an administrator can create a user"};
    if (Exists(db, name)) throw DatabaseError{"The user " + name + " already exists", "UserName"};
    try {
        db.Transaction([&] {
            if (db.IsServer()) return AddRole(db, name, password);
            db.Run("insert into DatabaseUser (UserName, PasswordHash, IsAdministrator) select :name, :hash, count(*) = 0 from DatabaseUser",
                   {{"name", name}, {"hash", Sealed(password)}});
        });
    } catch (const DatabaseError& error) {
        qWarning().noquote() << error.message;
        throw DatabaseError{"Could not Create user " + name};
    }
}

void DeleteUser(Database& db, const QString& name)
{
    if (CurrentUser(db).compare(name, Qt::CaseInsensitive) == 0)
        throw DatabaseError{"Can't delete the current user. Log in as a diffrent user and then delete this user"};
    if (!IsAdministrator(db)) throw DatabaseError{"Only an administrator can delete a user"};
    db.IsServer() ? ExecuteFormatted(db, "'drop role %I', cast(:name as text)", {{"name", name}})
                  : void(db.Run("delete from DatabaseUser where UserName = :name", {{"name", name}}));
}
