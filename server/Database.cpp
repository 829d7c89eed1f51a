/*
 * Opens one SQLite connection and runs statements on it, each prepared, bound, stepped to its end
 * and finalized within a single call of `run`. A transaction uses the same connection, so
 * statements run while it is open are committed or reverted with it.
 */
#include "Database.h"

#include <memory>
#include <sqlite3.h>

Database::Database(const std::string& file)
{
    if (sqlite3_open(file.c_str(), &_connection) != SQLITE_OK ||
        sqlite3_exec(_connection, "PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL", nullptr, nullptr, nullptr) !=
            SQLITE_OK) {
        // Copied before closing, because the message belongs to the connection.
        const std::string reason = sqlite3_errmsg(_connection);
        sqlite3_close(_connection);
        throw Error(file + ": " + reason);
    }
}

Database::~Database()
{
    sqlite3_close(_connection);
}

std::vector<Database::Row> Database::run(const char* statement, std::initializer_list<std::string> values)
{
    sqlite3_stmt* prepared = nullptr;
    if (sqlite3_prepare_v2(_connection, statement, -1, &prepared, nullptr) != SQLITE_OK)
        throw Error(sqlite3_errmsg(_connection));
    // Finalizes the statement on exceptions too; `sqlite3_close` refuses to close a connection
    // with unfinalized statements.
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> owner(prepared, sqlite3_finalize);
    int place = 0;
    // SQLite numbers parameters from 1, so the first value gets place 1.
    for (const std::string& value : values)
        sqlite3_bind_text(prepared, ++place, value.data(), static_cast<int>(value.size()), SQLITE_TRANSIENT);

    std::vector<Row> rows;
    int result;
    while ((result = sqlite3_step(prepared)) == SQLITE_ROW) {
        Row& row = rows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(prepared); ++i) {
            const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(prepared, i));
            // NULL becomes "".
            row.emplace_back(text ? text : "", static_cast<size_t>(sqlite3_column_bytes(prepared, i)));
        }
    }
    if (result != SQLITE_DONE)
        throw Error(sqlite3_errmsg(_connection));
    return rows;
}

Database::Transaction::~Transaction()
{
    // ignores the result, because SQLite may have reverted the transaction by itself already
    if (_isOpen)
        sqlite3_exec(_database._connection, "ROLLBACK", nullptr, nullptr, nullptr);
}

void Database::Transaction::commit()
{
    _database.run("COMMIT");
    // Reached only if COMMIT succeeded; if it throws, the destructor still rolls back.
    _isOpen = false;
}
