// How the numbers of levels and houses lie in the worlds. A zone is the part of a world that a gate closes.

/// Of each world.
const LAST_LEVELS = [100, 200, 300, 450, 600, 780, 960, 1140, 1340, 1540, 1740, 1940, 2140, 2340, 2540];
const zoneSizeIn = map => (map <= 3 ? 20 : map >= 6 && map <= 8 ? 45 : 50);

export const ZONES = LAST_LEVELS.flatMap((end, i) => {
    const begin = (LAST_LEVELS[i - 1] ?? 0) + 1, size = zoneSizeIn(i + 1);
    return Array.from({ length: (end - begin + 1) / size }, (_, k) => {
        const first = begin + k * size;
        return { map: i + 1, first, last: first + size - 1 };
    });
}).map((zone, i) => ({ ...zone, number: i + 1, items: [1, 2, 3].map(k => `item${3 * i + k}`) }));

/// The numbers of all worlds, of their gates and of their houses, as pictures bear them.
export const WORLDS = LAST_LEVELS.map((_, i) => {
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
