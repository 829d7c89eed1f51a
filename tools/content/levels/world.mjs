// How the numbers of levels and houses lie in the worlds. A zone is the part of a world that a gate closes.
import fs from 'fs';

/// From the program's own table, which may be written in any way that is valid there: each world begins with its last level
/// and the size of its zones.
export function planOf(table) {
    const COLUMNS = 7, numbers = table.replace(/\/\/.*/g, '').trim().replace(/,$/, '').split(',').map(Number);
    if (numbers.length % COLUMNS || !numbers.every(Number.isInteger))
        throw Error(`each world has ${COLUMNS} whole numbers; mend src/rules/model/worlds.csv`);
    return Array.from({ length: numbers.length / COLUMNS }, (_, i) => (
        { end: numbers[COLUMNS * i], size: numbers[COLUMNS * i + 1] }));
}

const PLAN = planOf(fs.readFileSync(new URL('../../../src/rules/model/worlds.csv', import.meta.url), 'utf8'));

export const ZONES = PLAN.flatMap(({ end, size }, i) => {
    const begin = (PLAN[i - 1]?.end ?? 0) + 1;
    return Array.from({ length: (end - begin + 1) / size }, (_, k) => {
        const first = begin + k * size;
        return { map: i + 1, first, last: first + size - 1 };
    });
}).map((zone, i) => ({ ...zone, number: i + 1, items: [1, 2, 3].map(k => `item${3 * i + k}`) }));

/// The numbers of all worlds, of their gates and of their houses, as pictures bear them.
export const WORLDS = PLAN.map((_, i) => {
    const gates = ZONES.filter(zone => zone.map === i + 1).map(zone => zone.number);
    return { world: i + 1, gate: gates, house: gates.flatMap(gate => [3 * gate - 2, 3 * gate - 1, 3 * gate]) };
});

/// None for a number beyond the last world.
export const zoneOfLevel = number => ZONES.find(zone => number <= zone.last);

const FIRST_STAGE = 30001, STAGES = 3, HOUSES = 3; // a house has up to three stages, a zone three houses

/// A house is what the program calls a point of interest. None for the number of a level.
export function houseOf(number) {
    if (number < FIRST_STAGE) return undefined;
    const index = Math.floor((number - FIRST_STAGE) / STAGES), zone = ZONES[Math.floor(index / HOUSES)];
    return zone && { number: index + 1, stage: 1 + (number - FIRST_STAGE) % STAGES, zone, inZone: 1 + index % HOUSES };
}
