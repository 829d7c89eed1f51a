#pragma once

#include <initializer_list>
#include <stdexcept>
#include <string>
#include <vector>

struct sqlite3;

/// One SQLite file. Values from outside only ever fill the places that a statement leaves for them.
class Database {
public:
    /// ":memory:" for one that goes with this object.
    explicit Database(const std::string& file);
    ~Database();
    Database(const Database&) = delete;

    struct Error : std::runtime_error {
        using std::runtime_error::runtime_error;
    };
    using Row = std::vector<std::string>;

    /// Carries out one statement; each "?" takes the next value.
    std::vector<Row> run(const char* statement, std::initializer_list<std::string> values = {});

    /// All or nothing: what was written is taken back unless `commit` was called.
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
    sqlite3* _file = nullptr;
};
