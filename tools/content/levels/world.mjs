// Which levels, gates and houses belong to which world and zone. A zone is a part of a world that ends at a gate.
import fs from 'fs';

/// Reads worlds.csv, a table that is also part of the game's C++ code and may have any spacing and comments. Each
/// world's row begins with its last level and the number of levels in each of its zones.
export function readWorldsTable(table) {
    const COLUMNS = 7, numbers = table.replace(/\/\/.*/g, '').trim().replace(/,$/, '').split(',').map(Number);
    if (numbers.length % COLUMNS || !numbers.every(Number.isInteger))
        throw Error(`each world has ${COLUMNS} whole numbers; correct src/rules/model/worlds.csv`);
    return Array.from({ length: numbers.length / COLUMNS }, (_, i) => (
        { end: numbers[COLUMNS * i], size: numbers[COLUMNS * i + 1] }));
}

const WORLD_RANGES = readWorldsTable(fs.readFileSync(new URL('../../../src/rules/model/worlds.csv', import.meta.url), 'utf8'));

export const ZONES = WORLD_RANGES.flatMap(({ end, size }, i) => {
    const begin = (WORLD_RANGES[i - 1]?.end ?? 0) + 1;
    return Array.from({ length: (end - begin + 1) / size }, (_, k) => {
        const first = begin + k * size;
        return { map: i + 1, first, last: first + size - 1 };
    });
}).map((zone, i) => ({ ...zone, number: i + 1, items: [1, 2, 3].map(k => `item${3 * i + k}`) }));

/// The number of each world with the numbers of its gates and houses, which appear in the names of pictures.
export const WORLDS = WORLD_RANGES.map((_, i) => {
    const gates = ZONES.filter(zone => zone.map === i + 1).map(zone => zone.number);
    return { world: i + 1, gate: gates, house: gates.flatMap(gate => [3 * gate - 2, 3 * gate - 1, 3 * gate]) };
});

/// The zone of a level, or undefined for a number after the last level.
export const zoneOfLevel = number => ZONES.find(zone => number <= zone.last);

// The files of houses are numbered from 30001 on. Each house has a number for every stage that it could have.
const FIRST_STAGE = 30001, STAGES_PER_HOUSE = 3, HOUSES_PER_ZONE = 3;

/// The house and stage to which a file's number belongs; undefined for the number of a level. In the game's code a
/// house is called `Poi`, "point of interest".
export function houseOf(number) {
    if (number < FIRST_STAGE) return undefined;
    const index = Math.floor((number - FIRST_STAGE) / STAGES_PER_HOUSE), zone = ZONES[Math.floor(index / HOUSES_PER_ZONE)];
    return zone && { number: index + 1, stage: 1 + (number - FIRST_STAGE) % STAGES_PER_HOUSE, zone, numberInZone: 1 + index % HOUSES_PER_ZONE };
}
