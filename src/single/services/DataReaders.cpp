/*
 * Collects function pointers from the constructors of the reader objects and calls them when data
 * has been loaded. Readers have to be registered before the data is read; later ones miss that
 * pass.
 */
#include "services/DataReaders.h"

#include <map>
#include <vector>

namespace {

struct PlayerReaders {
    DataReaders::Reader fromServer, fromDevice;
};

struct Readers {
    std::vector<DataReaders::Reader> tuning, tables;
    std::map<DataReaders::LoadingStep, std::vector<PlayerReaders>> player;
};

Readers& registeredReaders()
{
    // Created on first use, because static readers in other source files may register before a
    // global of this file would be initialized.
    static Readers all;
    return all;
}

} // namespace

DataReaders::TuningReader::TuningReader(Reader read)
{
    registeredReaders().tuning.push_back(read);
}

DataReaders::TablesReader::TablesReader(Reader read)
{
    registeredReaders().tables.push_back(read);
}

DataReaders::PlayerReader::PlayerReader(LoadingStep step, Reader fromServer, Reader fromDevice)
{
    registeredReaders().player[step].push_back({fromServer, fromDevice});
}

void DataReaders::readTuning(const Value& data)
{
    for (const Reader read : registeredReaders().tuning)
        read(data);
}

void DataReaders::readTables(const Value& data)
{
    for (const Reader read : registeredReaders().tables)
        read(data);
}

void DataReaders::readServerPlayer(const Value& answer)
{
    // The map is sorted by `LoadingStep`, so `ACCOUNT` runs before `POSSESSIONS`. `fromServer` is
    // called unchecked and must not be null.
    for (const auto& [step, all] : registeredReaders().player)
        for (const PlayerReaders& each : all)
            each.fromServer(answer);
}

void DataReaders::readStoredPlayer(const Value& record)
{
    // Readers without a `fromDevice` are skipped.
    for (const auto& [step, all] : registeredReaders().player)
        for (const PlayerReaders& each : all)
            if (each.fromDevice)
                each.fromDevice(record);
}
