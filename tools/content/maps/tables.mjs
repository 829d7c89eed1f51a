// What the game's tables say of the maps' nodes.
import fs from 'fs';
import path from 'path';
import { WORLDS, ZONES } from '../levels/world.mjs';

/// Where the compiler keeps the nodes of a world: [{ kind, number, x, y, guide, zone }].
export const nodesOf = world => `parts/maps/nodes${world}.json`;
export const readNodes = out => WORLDS.map(({ world }) => JSON.parse(fs.readFileSync(path.join(out, nodesOf(world)), 'utf8')));

/// From the corner of a node's picture to its place: the middle of a button, the foot of all else.
const PLACE = {
    level: [80, 80], house: [84, 176], gate: [118, 156], decor: [46, 100], chest: [81, 130], moreLevels: [128, 172],
    previous: [68, 66], next: [68, 66],
};

export const cornerOf = ({ kind, x, y }) => ({ x: x - PLACE[kind][0], y: y - PLACE[kind][1] });
const text = ({ x, y }) => `${x},${y}`;

/// By the numbers of levels and houses, "level7" and "house2": the place of the node, and the parameters of its row in
/// LEVELS that tell where the guide stands. The game moves him a little by itself: 4 left and 7 up beside a level, 92 down
/// beside a house.
export function placesOf(worlds) {
    const guided = (node, x, y, reach) => ({ chrOffsetX: x + reach * node.guide, chrOffsetY: y, chrDir: node.guide });
    return new Map(worlds.flat().flatMap(node => {
        const key = `${node.kind}${node.number}`, [x, y] = PLACE[node.kind] ?? [];
        if (node.kind === 'level') return [[key, { place: text(node), params: guided(node, 4, 37, 92) }]];
        if (node.kind === 'house')
            return [[key, { place: text(cornerOf(node)), params: { ...guided(node, x, y - 84, 108), prOffsetX: 54, prOffsetY: 100 } }]];
        return [];
    }));
}

/// LOCKS, CHESTS and DECOR, from the nodes of each world.
export function tablesOf(worlds) {
    const nodes = worlds.flatMap((list, i) => list.map(node => ({ ...node, map: i + 1 })));
    const rows = (kind, rowOf) => nodes.filter(node => node.kind === kind).sort((a, b) => a.zone - b.zone)
        .map(node => rowOf(node, text(cornerOf(node)), ZONES[node.zone - 1]));
    return {
        LOCKS: rows('gate', ({ number, map }, place, zone) => [number, zone.last + 1, 3 * number, place, place, map]),
        CHESTS: rows('chest', ({ number, map }, place, zone) => [number, zone.first, zone.last, place, map]),
        DECOR: [
            ...rows('decor', ({ number, zone, map }, place) => [number, zone, place, map]),
            ...rows('moreLevels', ({ map }, place) => [0, 0, place, map]), // the sign where the levels end
        ],
    };
}

/// Where the buttons to the worlds before and after lie on each map.
export function buttonsOf(worlds) {
    const places = kind => Object.fromEntries(worlds.flatMap((nodes, i) =>
        nodes.filter(node => node.kind === kind).map(node => [`map${i + 1}`, cornerOf(node)])));
    return { previousMapButton: places('previous'), nextMapButton: places('next') };
}
