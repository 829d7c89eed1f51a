#pragma once

#include <initializer_list>
#include <stdexcept>
#include <string>
#include <vector>

struct sqlite3;

/// An SQLite database. Values are always bound to the "?" of a statement, so that no text from outside can become SQL.
class Database {
public:
    /// The path of the file, or ":memory:" for a temporary database.
    explicit Database(const std::string& file);
    ~Database();
    Database(const Database&) = delete;

    struct Error : std::runtime_error {
        using std::runtime_error::runtime_error;
    };
    using Row = std::vector<std::string>;

    /// Runs one statement. The values replace its "?" in their order. Returns the rows as text.
    std::vector<Row> run(const char* statement, std::initializer_list<std::string> values = {});

    /// Reverts all changes when it is destroyed, unless `commit` was called.
    class Transaction {
    public:
        explicit Transaction(Database& database) : _database(database) { _database.run("BEGIN IMMEDIATE"); }
        ~Transaction();
        void commit();

    private:
        Database& _database;
        bool _isOpen = true;
    };

private:
    sqlite3* _connection = nullptr;
};
