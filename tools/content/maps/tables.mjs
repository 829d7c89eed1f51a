// What the game's tables say of the maps' nodes.
import fs from 'fs';
import path from 'path';
import { WORLDS, ZONES } from '../levels/world.mjs';

/// Where the compiler keeps the nodes of a world: [{ kind, number, x, y, guide, stand, zone }].
export const nodesOf = world => `parts/maps/nodes${world}.json`;
export const readNodes = out => WORLDS.map(({ world }) => JSON.parse(fs.readFileSync(path.join(out, nodesOf(world)), 'utf8')));

/// From what the game calls a node's place, mostly the corner of its picture, to ours: the middle of a button, the foot of
/// all else. A chest lies around its place (layout "MapChest").
const PLACE = {
    level: [80, 80], house: [84, 176], gate: [118, 156], decor: [46, 100], chest: [0, 0], moreLevels: [128, 172],
    previous: [68, 66], next: [68, 66],
};

/// What a parcel of the merchant must not lie on, around a node's place: left, top, right, bottom.
const ROOM = {
    level: [-48, -48, 48, 60], house: [-84, -176, 84, 10], gate: [-118, -156, 118, 20], chest: [-60, -120, 60, 10],
    previous: [-68, -66, 68, 66], next: [-68, -66, 68, 66],
};
/// The same of the parcel, with its clock and the room that takes taps.
const PARCEL = [-64, -132, 44, 0];
/// Where it can stand beside its level. The game puts it at the first one, and the table moves it from there.
const SPOTS = [[30, -60], [-20, -60], [112, 40], [-92, 40], [10, 190], [112, -30], [-92, -30], [112, 110], [-92, 110]];

const LITTLE = 800; // square units that are hardly seen

/// Where the guide can stand beside his level, seen from it, and how odd it is there: at its right, and the same at its left.
/// Some have long beaks, which cover no number.
const STANDS = [[92, 30, 0], [92, -8, .5], [84, -50, 1], [116, 34, 1], [116, 66, 1], [116, -20, 1.5], [116, 96, 1.5],
    [134, 20, 2.5], [70, 156, 4]];
/// Where he takes taps, around his feet.
const GUIDE = [-40, -115, 40, -5];

const overlap = (a, b) => Math.max(0, Math.min(a[2], b[2]) - Math.max(a[0], b[0])) * Math.max(0, Math.min(a[3], b[3]) - Math.max(a[1], b[1]));
const around = ([left, top, right, bottom], x, y) => [x + left, y + top, x + right, y + bottom];

function parcelOffsets(node, nodes) {
    const near = nodes.filter(other => other !== node && ROOM[other.kind] && Math.hypot(other.x - node.x, other.y - node.y) < 400)
        .map(other => around(ROOM[other.kind], other.x, other.y));
    const covered = ([x, y]) =>
        Math.round(near.reduce((sum, room) => sum + overlap(room, around(PARCEL, node.x + x, node.y + y)), 0) / LITTLE);
    const best = SPOTS.reduce((best, spot) => covered(spot) < covered(best) ? spot : best);
    return best === SPOTS[0] ? {} : { prOffsetX: best[0] - SPOTS[0][0], prOffsetY: best[1] - SPOTS[0][1] };
}

/// Where the parcel of a level stands, with the room that it takes.
const parcelOf = (node, nodes) => {
    const { prOffsetX = 0, prOffsetY = 0 } = parcelOffsets(node, nodes);
    return around(PARCEL, node.x + SPOTS[0][0] + prOffsetX, node.y + SPOTS[0][1] + prOffsetY);
};

/// Sets where the guide stands at each level, `guide` telling at which side: where he covers as little as can be of all
/// that can be tapped. `cost` tells what else speaks against a place.
export function placeAtLevels(nodes, cost) {
    const tapped = nodes.flatMap(node => [
        ...(ROOM[node.kind] ? [{ room: around(ROOM[node.kind], node.x, node.y) }] : []),
        ...(node.kind === 'level' ? [{ room: parcelOf(node, nodes), before: node.number }] : []),
    ]);
    for (const level of nodes.filter(node => node.kind === 'level')) {
        const near = tapped.filter(({ room: [left, top] }) => Math.hypot(left - level.x, top - level.y) < 400);
        // Levels are always there; parcels now and then, ahead of the player, and seldom behind him.
        const weight = ({ before }) => !before ? 3 : before > level.number ? 1 : .2;
        let least = Infinity;
        for (const [x, y, odd] of STANDS)
            for (const side of [1, -1]) {
                const feet = [level.x + side * x, level.y + y], guide = around(GUIDE, ...feet);
                const covered = near.reduce((sum, other) => sum + weight(other) * overlap(guide, other.room), 0) / LITTLE;
                const all = covered + cost(...feet) + odd;
                if (all >= least) continue;
                least = all;
                Object.assign(level, { guide: side, stand: [side * x, y] });
            }
    }
}

export const cornerOf = ({ kind, x, y }) => ({ x: x - PLACE[kind][0], y: y - PLACE[kind][1] });
const text = ({ x, y }) => `${x},${y}`;

/// By the numbers of levels and houses, "level7" and "house2": the place of the node, and the parameters of its row in
/// LEVELS that tell where the guide stands. The game moves him a little by itself: 4 left and 7 up beside a level, 92 down
/// beside a house.
export function placesOf(worlds) {
    const guided = (node, x, y) => ({ chrOffsetX: x, chrOffsetY: y, chrDir: node.guide });
    return new Map(worlds.flatMap(nodes => nodes.flatMap(node => {
        const key = `${node.kind}${node.number}`, [x, y] = PLACE[node.kind] ?? [];
        if (node.kind === 'level') return [[key, { place: text(node), params: { ...guided(node, node.stand[0] + 4, node.stand[1] + 7), ...parcelOffsets(node, nodes) } }]];
        if (node.kind === 'house')
            return [[key, { place: text(cornerOf(node)), params: { ...guided(node, x + 108 * node.guide, y - 84), prOffsetX: 54, prOffsetY: 100 } }]];
        return [];
    })));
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
