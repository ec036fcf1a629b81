#pragma once
class Database;

// Copies a server's database into a file of the built-in engine and back, cell for cell.
namespace backup {
class SqliteFile;

// The copy is the database as it was at one moment. Any user may take it, while others write.
void CopyServerToFile(Database& db, SqliteFile& file);
// Replaces all tables, in a transaction of the caller. The new ones get the owner and the rights that the old ones had.
void CopyFileToServer(SqliteFile& file, Database& db);

}
