#include "session/Users.h"
#include "platform/data/Database.h"
#include "platform/system/Ask.h"
#include "platform/system/Secrets.h"
#include <QCryptographicHash>
#include <libpq-fe.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>

namespace {
// The role that holds the program's rights in this book. Roles belong to the whole server, so each book has one of its own.
QString RoleOf(const Database& db)
{
    return "insuranceuser_" + QCryptographicHash::hash(db.Place().name.toUtf8(), QCryptographicHash::Sha256).toHex().left(12);
}

// What the server keeps in place of the password. It is worked out here, so that the password stands in no statement and in no log.
QString Verifier(Database& db, const QString& name, const QString& password)
{
    const std::unique_ptr<char, void (*)(void*)> verifier(
        PQencryptPasswordConn(db.Native<PGconn>(), password.toUtf8().constData(), name.toUtf8().constData(), "scram-sha-256"), PQfreemem);
    if (!verifier) throw DatabaseError{"The password can't be checked: not enough memory"};
    return verifier.get();
}

// 32 MB and about 0.1 s for each guess.
QByteArray Hash(const QString& password, const QByteArray& salt)
{
    const QByteArray text = password.normalized(QString::NormalizationForm_KC).toUtf8();
    QByteArray key(32, 0);
    if (EVP_PBE_scrypt(text.constData(), size_t(text.size()), reinterpret_cast<const uchar*>(salt.constData()), size_t(salt.size()), 1 << 15, 8, 1,
                       64 << 20, reinterpret_cast<uchar*>(key.data()), size_t(key.size())) != 1)
        throw DatabaseError{"The password can't be checked: not enough memory"};
    return key;
}

// Salt and hash.
QString Sealed(const QString& password)
{
    const QByteArray salt = RandomBytes(16);
    return salt.toBase64() + '$' + Hash(password, salt).toBase64();
}

bool Fits(const QString& password, const QString& sealed)
{
    const QList<QByteArray> parts = sealed.toLatin1().split('$');
    const QByteArray stored = QByteArray::fromBase64(parts.value(1)), typed = Hash(password, QByteArray::fromBase64(parts[0]));
    return stored.size() == typed.size() && CRYPTO_memcmp(stored.constData(), typed.constData(), size_t(typed.size())) == 0;
}

// The server itself puts names and passwords into statements that take no values.
void ExecuteFormatted(Database& db, const QString& statement, const Values& values)
{
    db.Execute(db.Value("select format(" + statement + ')', values).toString());
}

// From PostgreSQL 16 on, only who has the admin option on a role may grant or drop it. The owner of the book should have it on the book's role and
// on the staff, since the other administrators have his rights. This is the grant that he lacks, or empty: a server that was upgraded brings
// none, and earlier releases left it with whoever added the first of the staff. `own` leaves out what the current user can't pass on.
QString MissingGrant(Database& db, bool own)
{
    return db
        .Value("select format('grant %s to %I with admin option', string_agg(quote_ident(r.rolname), ', ' order by r.rolname), o.rolname) "
               "from pg_database as d join pg_roles as o on o.oid = d.datdba cross join pg_roles as r where d.datname = current_database() "
               "and cast(current_setting('server_version_num') as int) >= 160000 and not pg_has_role(o.oid, r.oid, 'member with admin option') "
               "and (r.rolname = :role or not pg_has_role(r.oid, o.oid, 'member') and exists (select 1 from pg_auth_members as m "
               "join pg_roles as b on b.oid = m.roleid where m.member = r.oid and b.rolname = :role and m.grantor <> o.oid)) "
               "and (not :own or pg_has_role(r.oid, 'member with admin option')) group by o.rolname",
               {{"role", RoleOf(db)}, {"own", own}})
        .toString();
}

DatabaseError LeftToTheServersAdministrator(const QString& statement)
{
    return {"The server doesn't let you change these users. Please ask its administrator to run this there, as the user postgres:\n\n" + statement +
            ';'};
}

void RefuseWithoutGrant(Database& db)
{
    if (const QString grant = MissingGrant(db, false); !grant.isEmpty()) throw LeftToTheServersAdministrator(grant);
}

// The role of a new user, or one that works in another book of the server already.
void AddRole(Database& db, const QString& name, const QString& password, bool exists)
{
    const QString role = RoleOf(db);
    if (const QString grant = MissingGrant(db, true); !grant.isEmpty()) db.Execute(grant);
    // Made in the owner's name, the roles are every administrator's to change.
    const QString owner = db.Value("select quote_ident(o.rolname) from pg_database as d join pg_roles as o on o.oid = d.datdba where "
                                   "d.datname = current_database() and (o.rolcreaterole or o.rolsuper) and pg_has_role(o.oid, 'member')")
                              .toString();
    if (!owner.isEmpty()) db.Execute("set local role " + owner);
    if (!db.Int("select count(*) from pg_roles where rolname = :role", {{"role", role}})) db.Execute(QString("create role %1 nologin").arg(role));
    if (exists)
        ExecuteFormatted(db, "'grant %I to %I', cast(:role as text), cast(:name as text)", {{"role", role}, {"name", name}});
    else
        ExecuteFormatted(db, "'create role %I login password %L in role %I', cast(:name as text), cast(:verifier as text), cast(:role as text)",
                         {{"name", name}, {"verifier", Verifier(db, name, password)}, {"role", role}});
    db.Execute("set local role none");
    db.Execute(QString("grant usage on schema public to %1").arg(role));
    db.Execute(QString("grant select, insert, update, delete on all tables in schema public to %1").arg(role));
}

// Newer servers take back only what the named role has granted, and are silent when that is nothing.
void RevokeBook(Database& db, const QString& name)
{
    const Values names = {{"role", RoleOf(db)}, {"name", name}};
    ExecuteFormatted(db, "'revoke %I from %I', cast(:role as text), cast(:name as text)", names);
    QStringList others;
    QSqlQuery left = db.Run(
        "select format('revoke %I from %I granted by %I', r.rolname, u.rolname, g.rolname), pg_has_role(g.oid, 'usage') from pg_auth_members as m "
        "join pg_roles as r on r.oid = m.roleid join pg_roles as u on u.oid = m.member join pg_roles as g on g.oid = m.grantor "
        "where r.rolname = :role and u.rolname = :name",
        names);
    while (left.next()) {
        others << left.value(0).toString();
        if (!left.value(1).toBool()) throw LeftToTheServersAdministrator(others.last());
    }
    for (const QString& revoke : others) db.Execute(revoke);
}

// Who has other work on the server than this book keeps his login.
void RemoveRole(Database& db, const QString& name)
{
    const QString role = RoleOf(db);
    if (db.Int("select count(*) from pg_database where datname = current_database() and pg_get_userbyid(datdba) = :name", {{"name", name}}))
        throw DatabaseError{"The user " + name + " owns the database and can't be deleted"};
    // An administrator may be one by the role that owns this book. That is other work only if it owns another book as well.
    QSqlQuery user = db.Run("select u.rolcreaterole or u.rolcreatedb or u.rolsuper or exists (select 1 from pg_auth_members as o "
                            "join pg_roles as r on r.oid = o.roleid where o.member = u.oid and r.rolname <> :role and r.oid not in "
                            "(select datdba from pg_database group by datdba having count(*) = 1 and min(datname) = current_database())), "
                            "pg_has_role(u.oid, (select datdba from pg_database where datname = current_database()), 'member') "
                            "from pg_roles as u where u.rolname = :name",
                            {{"name", name}, {"role", role}});
    if (!user.next()) return;    // Another administrator was faster.
    const bool hasOtherWork = user.value(0).toBool(), isAdministrator = user.value(1).toBool();
    if (!hasOtherWork) {
        try {
            return ExecuteFormatted(db, "'drop role %I', cast(:name as text)", {{"name", name}});
        } catch (const DatabaseError&) {    // Newer servers let only the administrator drop him who has added him.
            if (isAdministrator) throw;
        }
    }
    // Without the role of this book he would still be in it.
    if (isAdministrator) throw DatabaseError{"The user " + name + " is an administrator of the server and can't be deleted here"};
    try {
        RevokeBook(db, name);
    } catch (const DatabaseError&) {
        RefuseWithoutGrant(db);
        throw;
    }
}
}

void CheckPassword(Database& db, const QString& user, const QString& password)
{
    if (!db.Int("select count(*) from DatabaseUser")) return;
    const QString stored = db.Value("select PasswordHash from DatabaseUser where UserName = :name", {{"name", user}}).toString();
    if (stored.isEmpty() || !Fits(password, stored)) throw LoginRefused::WrongPassword(user);
}

bool IsAdministrator(Database& db)
{
    if (db.IsServer()) return db.Value("select rolsuper or rolcreaterole from pg_roles where rolname = current_user").toBool();
    // Whoever came in without a name, while there were no users, is one too.
    return db.Place().user.isEmpty() || !db.Int("select count(*) from DatabaseUser") ||
           db.Int("select IsAdministrator from DatabaseUser where UserName = :name", {{"name", db.Place().user}});
}

QString CurrentUser(Database& db) { return db.IsServer() ? db.Value("select current_user").toString() : db.Place().user; }

QString UsersSql(const Database& db)
{
    if (!db.IsServer())
        return "select UserName, case when IsAdministrator = 1 then 'Administrator' else 'InsuranceUser' end as GroupName from DatabaseUser "
               "order by UserName";
    // Newer servers make whoever creates the book's role a member of it, and a member can have been let in by several.
    return "select UserName, case when IsOwner then 'Administrator' else 'InsuranceUser' end as GroupName from (select u.rolname as UserName, "
           "pg_has_role(u.oid, (select datdba from pg_database where datname = current_database()), 'member') as IsOwner, "
           "exists (select 1 from pg_auth_members as m join pg_roles as r on r.oid = m.roleid where m.member = u.oid and r.rolname = '" +
           RoleOf(db) + "') as IsStaff from pg_roles as u where u.rolcanlogin) as known where IsOwner or IsStaff order by UserName";
}

void ShareWithAdministrators(Database& db)
{
    if (!db.IsServer()) return;
    // In a book of somebody else it is the owner who gets what this user has made there. His own book goes to the administrator whose rights he has,
    // and who has those of no other. The server's administrator has everybody's rights and keeps his books.
    const QVariant first =
        db.Value("select f.rolname from pg_database as d join pg_roles as u on u.rolname = current_user "
                 "join pg_roles as f on f.oid <> u.oid and pg_has_role(f.oid, 'usage') where d.datname = current_database() and "
                 "case when d.datdba = u.oid then f.rolcreaterole and f.rolcreatedb and not f.rolsuper and not u.rolsuper else f.oid = d.datdba end "
                 "order by (select count(*) from pg_roles as a where a.rolcreaterole and pg_has_role(f.oid, a.oid, 'usage')) limit 1");
    if (first.isNull()) return;
    const auto statements = db.Column<QStringList>(
        "select format('alter database %I owner to %I', datname, cast(:first as text)), 1 as place from pg_database "
        "where datname = current_database() and pg_get_userbyid(datdba) = current_user union all "
        "select format('alter table %s owner to %I', cast(oid as regclass), cast(:first as text)), 2 from pg_class "
        "where relkind = 'r' and relnamespace = to_regnamespace(current_schema()) and pg_get_userbyid(relowner) = current_user union all "
        "select format('alter function %s owner to %I', cast(f.oid as regprocedure), cast(:first as text)), 2 from pg_proc as f "
        "where pronamespace = to_regnamespace(current_schema()) and pg_get_userbyid(proowner) = current_user "
        "and not exists (select 1 from pg_depend where objid = f.oid and deptype = 'e') order by place",
        {{"first", first}});
    if (statements.isEmpty()) return;
    try {
        db.Transaction([&] {
            db.Execute("set local lock_timeout = '3s'; " + statements.join("; "));    // Another desk may be reading for long.
            if (const QString grant = MissingGrant(db, true); !grant.isEmpty()) db.Execute(grant);
        });
    } catch (const DatabaseError& error) {    // He can work all the same, and the next login tries again.
        qWarning().noquote() << error.message;
    }
}

void AddUser(Database& db, const QString& name, const QString& password)
{
    if (name.contains('\\')) throw DatabaseError{"Invalid characters in user name", "UserName"};
    if (password.isEmpty()) throw DatabaseError{"Please enter the password", "Password"};
    if (password.size() > 128) throw DatabaseError{"Password length excedes maximum limit.", "Password"};
    if (!IsAdministrator(db)) throw DatabaseError{"Only an administrator can create a user"};
    const bool isListed = db.Int("select count(*) from (" + UsersSql(db) + ") as listed where lower(UserName) = lower(:name)", {{"name", name}});
    // The program logs in with small letters. True: a login of another book.
    const QVariant onServer =
        db.IsServer() ? db.Value("select rolcanlogin and rolname = lower(:name) from pg_roles where lower(rolname) = lower(:name)", {{"name", name}})
                      : QVariant();
    if (isListed || (onServer.isValid() && !onServer.toBool())) throw DatabaseError{"The user " + name + " already exists", "UserName"};
    if (onServer.toBool() &&
        !ask->Yes(name + " has a login on the server already. Do you want to open this database to that user? The password stays the same."))
        throw Abort{};
    if (db.IsServer() &&
        db.Int("select count(*) from pg_roles where rolname = :role and cast(current_setting('server_version_num') as int) >= 160000 "
               "and not pg_has_role(oid, 'member with admin option')",
               {{"role", RoleOf(db)}}))
        RefuseWithoutGrant(db);
    try {
        db.Transaction([&] {
            if (db.IsServer()) return AddRole(db, name.toLower(), password, onServer.toBool());
            db.Run("insert into DatabaseUser (UserName, PasswordHash, IsAdministrator) select :name, :hash, count(*) = 0 from DatabaseUser",
                   {{"name", name}, {"hash", Sealed(password)}});
        });
    } catch (const CommitUnanswered&) {
        throw;
    } catch (const std::exception& error) {
        qWarning().noquote() << error.what();
        throw DatabaseError{"Could not Create user " + name};
    }
}

void DeleteUser(Database& db, const QString& name)
{
    if (CurrentUser(db).compare(name, Qt::CaseInsensitive) == 0)
        throw DatabaseError{"Can't delete the current user. Log in as a diffrent user and then delete this user"};
    if (!IsAdministrator(db)) throw DatabaseError{"Only an administrator can delete a user"};
    if (db.IsServer()) return RemoveRole(db, name);
    // Who came in without a name isn't among the users. On a server the one who deletes is an administrator who stays. The only user may go, since
    // without users everybody is an administrator: his password may have been mistyped, and nobody could log in any more.
    db.Transaction([&] {
        db.Run("delete from DatabaseUser where UserName = :name", {{"name", name}});
        if (db.Int("select count(*) from DatabaseUser") && !db.Int("select count(*) from DatabaseUser where IsAdministrator = 1"))
            throw DatabaseError{"The last administrator can't be deleted"};
    });
}
