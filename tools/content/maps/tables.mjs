// What the game's tables say of the maps' nodes.
import fs from 'fs';
import path from 'path';
import { WORLDS, ZONES } from '../levels/world.mjs';
import { BARS } from './grid.mjs';

/// Where the compiler keeps the nodes of a world: [{ kind, number, x, y, guide, stand, covers, parcel, size, zone }].
export const nodesOf = world => `parts/maps/nodes${world}.json`;
export const readNodes = out => WORLDS.map(({ world }) => JSON.parse(fs.readFileSync(path.join(out, nodesOf(world)), 'utf8')));

/// From what the game calls a node's place, mostly the corner of its picture, to ours: the middle of a button, the foot of
/// all else. A chest lies around its place (layout "MapChest").
const PLACE = {
    level: [80, 80], house: [84, 176], gate: [118, 156], decor: [46, 100], chest: [0, 0], moreLevels: [128, 172],
    previous: [68, 66], next: [68, 66],
};

/// What has to be read around a node's place: a level's number, the sign that calls the player to a house or gate, a chest's
/// counter; left, top, right, bottom.
const SIGN = { level: [-44, -28, 44, 30], house: [-36, -250, 36, -170], gate: [-36, -240, 36, -150], chest: [-72, 10, 72, 62],
    moreLevels: [-128, -172, 128, 0] };
/// What takes taps there.
const ROOM = {
    level: [-48, -48, 48, 60], house: [-84, -176, 84, 10], gate: [-118, -156, 118, 20], chest: [-98, -118, 98, 66],
    previous: [-68, -66, 68, 66], next: [-68, -66, 68, 66],
};
const BUTTON = [-40, -40, 40, 44]; // what is seen of a level
const LITTLE = 800; // square units that are hardly seen

const range = (from, to, step) => Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, i) => from + i * step);
/// Places around the usual one, the nearest first, and how odd each is: as much as covering so often LITTLE.
export const placesAround = ([x, y], farthest) => range(-farthest, farthest, 12)
    .flatMap(dx => range(-farthest, farthest, 12).map(dy => [x + dx, y + dy, Math.hypot(dx, dy) / 30]))
    .filter(([, , odd]) => odd * 30 <= farthest).sort((a, b) => a[2] - b[2]);

/// Where the guide stands beside a level or a house, seen from its place, unless something is there: at its right or left.
const STAND = { level: [92, 30], house: [112, 8] };
const STANDS = { level: placesAround(STAND.level, 132), house: placesAround(STAND.house, 132) };
const overlap = (a, b) => Math.max(0, Math.min(a[2], b[2]) - Math.max(a[0], b[0])) * Math.max(0, Math.min(a[3], b[3]) - Math.max(a[1], b[1]));
const around = ([left, top, right, bottom], x, y) => [x + left, y + top, x + right, y + bottom];

const facing = ([left, top, right, bottom], side) => (side === 1 ? [left, top, right, bottom] : [-right, top, -left, bottom]);

/// How much of the room the screen's bars cover wherever the ground is dragged; they leave `free`.
const behindBars = (room, free) => overlap(room, room) - overlap(room, free);
const BEHIND_BARS = 5; // times worse than behind anything hardly seen

const boundsOf = parts => [0, 1].map(i => Math.min(...parts.map(part => part[i])))
    .concat([2, 3].map(i => Math.max(...parts.map(part => part[i])))).map(Math.round);

/// Where the arrow may hop that shows the way on, seen from a level or a house, and how odd each place is: above the number or
/// sign, beside it, below. The game takes the freest.
const ARROWS = {
    level: [[[-46, -180, 46, -30], 0], [[44, -32, 194, 60], 2], [[-194, -32, -44, 60], 2], [[-46, 72, 46, 222], 4]],
    house: [[[-46, -360, 46, -210], 0], [[44, -212, 194, -120], 2], [[-194, -212, -44, -120], 2], [[-46, 6, 46, 156], 4]],
};

/// How bad it is for the arrow at the node when the guide there has the given shape. Further levels are not yet on the map.
function arrowCost(own, near, free) {
    const covered = (parts, room, hardly = 0) =>
        Math.max(0, parts.reduce((sum, part) => sum + overlap(part, room), 0) - hardly) * 3 / LITTLE;
    const isThere = ({ kind, number }) => kind !== 'level' || own.kind !== 'level' || number < own.number;
    const others = near.filter(({ node, isFace }) => isFace && node !== own && isThere(node)).map(({ room }) => room);
    const places = ARROWS[own.kind].map(([room, odd]) => {
        const place = around(room, own.x, own.y);
        return [place, covered(others, place) + behindBars(place, free) * BEHIND_BARS / LITTLE + odd];
    });
    return shape => Math.min(...places.map(([room, cost]) => cost + covered(shape, room, 1000)));
}

/// At the last level the guide waits for more: he is seen beside the sign that promises it on an upright phone, which shows
/// 700 units, some of them behind buttons; and he does not seem to stand at another level.
function lastCost(own, nodes) {
    const MOST = 570, STEP = 4; // units apart; each step beyond that is as odd as one away from his usual place
    const promise = nodes.find(({ kind }) => kind === 'moreLevels'), levels = nodes.filter(({ kind }) => kind === 'level');
    if (!promise || own !== levels.at(-1)) return () => 0;
    const [left, , right] = around(SIGN.moreLevels, promise.x, promise.y);
    return (shape, [x, y]) => {
        const [from, , to] = boundsOf(shape), away = level => Math.hypot(level.x - x, level.y - y);
        return Math.max(0, Math.max(right, to) - Math.min(left, from) - MOST) / STEP
            + levels.filter(level => 1.5 * away(level) < away(own)).length * 10;
    };
}

/// Sets where the guide stands at each level and house, `guide` telling at which side, and what he `covers` around the node:
/// as little as can be of all that has to be seen, and not every place of the arrow. He is as large as his `silhouette`; the
/// screen's bars leave `free`, and `cost` tells what else speaks against a place.
export function placeGuide(nodes, silhouette, free, cost) {
    const shapes = new Map([1, -1].map(side => [side, silhouette.map(part => facing(part, side))]));
    const placed = (rooms, weight) => nodes.filter(node => rooms[node.kind])
        .map(node => ({ node, weight, isFace: rooms === ROOM, room: around(rooms[node.kind], node.x, node.y) }));
    const seen = [...placed(ROOM, 2), ...placed(SIGN, 8)];
    for (const own of nodes.filter(node => STAND[node.kind])) {
        const near = seen.filter(({ room: [left, top] }) => Math.hypot(left - own.x, top - own.y) < 500);
        const ofArrow = arrowCost(own, near, free), atEnd = lastCost(own, nodes);
        let least = Infinity;
        for (const [x, y, odd] of STANDS[own.kind])
            for (const side of odd < least ? [1, -1] : []) {
                const feet = [own.x + side * x, own.y + y], shape = shapes.get(side).map(part => around(part, ...feet));
                const hidden = ({ room }) => shape.reduce((sum, part) => sum + overlap(part, room), 0);
                const unseen = BEHIND_BARS * shape.reduce((sum, part) => sum + behindBars(part, free), 0);
                const all = near.reduce((sum, other) => sum + other.weight * hidden(other), unseen) / LITTLE + cost(...feet) + odd
                    + ofArrow(shape) + atEnd(shape, feet);
                if (all >= least) continue;
                least = all;
                Object.assign(own, { guide: side, stand: [side * x, y], covers: around(boundsOf(shapes.get(side)), side * x, y) });
            }
    }
}

/// What a merchant's parcel takes, with its clock and the room that takes taps, from where it stands; how high its middle is.
/// All this is as large as its level's button.
const PARCEL = [-64, -132, 44, 0], MIDDLE = 50;
const parcelAt = ({ x, y, size }, [dx, dy]) => around(PARCEL.map(side => side * size), x + dx, y + dy);
/// How far its middle is from the place `to`.
export const parcelAway = ({ x, y, size }, [dx, dy], to) => Math.hypot(x + dx - to.x, y + dy - MIDDLE * size - to.y);
const PARCEL_SPOTS = range(-200, 200, 8).flatMap(x => range(-120, 220, 8).map(y => [x, y]));
const FURTHER = 1.05; // any other level is
const NEVER_SEEN = 25; // times worse than hardly seen
const WET = 14; // how odd each dip of its foot into the water is; the middle counts three times

/// What a parcel near the level would cover, or lie behind, and how bad that is; so much of it, `hardly`, does no harm.
function roomsAround(level, near) {
    const rooms = (list, own, weight) => list.filter(({ kind }) => own[kind])
        .map(({ kind, x, y }) => ({ weight, room: around(own[kind], x, y) }));
    const before = near.filter(({ kind, number }) => kind === 'level' && number <= level.number);
    const guided = [...before, ...near.filter(({ kind }) => kind === 'house')];
    return [
        ...rooms(near.filter(node => node !== level), ROOM, 10),
        ...rooms(near.filter(({ kind }) => kind !== 'level'), SIGN, 15),
        { weight: 10, room: around(BUTTON.map(side => side * level.size), level.x, level.y), hardly: 1200 },
        ...guided.map(({ x, y, covers }) => ({ weight: 20, room: around(covers, x, y), hardly: 2000 })),
        ...before.filter(({ number, parcel }) => parcel && number > level.number - 7)
            .map(other => ({ weight: 2, room: parcelAt(other, other.parcel) })),
    ];
}

/// Whether the middle of something lies there, or no further away than that: one that takes taps takes those of a button.
const isOver = ([left, top, right, bottom], { x, y }, away = 12) =>
    x > left - away && x < right + away && y > top - away && y < bottom + away;

/// Sets where the merchant's `parcel` stands at each level, seen from there: as near as can be, nearer than to any other level,
/// on dry ground, and in the part of it that the screen's bars leave `free`. Its own level's button lies before it, and so may the
/// guide, a little; at a house he hides no parcel's middle. Parcels of levels shortly before have their places already.
export function placeParcels(nodes, free, isDry) {
    for (const level of nodes.filter(({ kind }) => kind === 'level')) {
        const near = nodes.filter(node => Math.hypot(node.x - level.x, node.y - level.y) < 450), taken = roomsAround(level, near);
        const others = near.filter(node => node.kind === 'level' && node !== level);
        const guides = near.filter(({ kind }) => kind === 'house').map(({ x, y, covers }) => around(covers, x, y));
        const spots = PARCEL_SPOTS.map(spot => ({ spot, away: parcelAway(level, spot, level) })).sort((a, b) => a.away - b.away);
        let least = Infinity;
        for (const { spot, away } of spots) {
            const odd = (away / 35) ** 2, [x, y] = [level.x + spot[0], level.y + spot[1]];
            if (odd >= least) break;
            const parcel = parcelAt(level, spot);
            if (others.some(other => parcelAway(level, spot, other) < FURTHER * away || isOver(parcel, other))) continue;
            if (guides.some(guide => isOver(guide, { x, y: y - MIDDLE * level.size }, 0))) continue;
            const wet = [-30, 0, 0, 0, 30].filter(side => !isDry(x + side, y - 6)).length;
            const hidden = taken.reduce((sum, { weight, room, hardly = 0 }) => sum + weight * Math.max(0, overlap(room, parcel) - hardly),
                NEVER_SEEN * behindBars(parcel, free));
            const all = odd + hidden / LITTLE + WET * wet;
            if (all < least) [least, level.parcel] = [all, spot];
        }
    }
}

/// The levels whose parcels nobody can bring into view, since a good part of them stays behind the screen's bars.
export const unseenParcels = (nodes, free) => nodes.filter(({ parcel }) => parcel).filter(level => {
    const room = parcelAt(level, level.parcel);
    return behindBars(room, free) > overlap(room, room) / 4;
}).map(({ number }) => number);

/// What the box with a house's slots takes, seen from the middle of its lower edge; a padlock hangs at its top.
const SLOTS = [[-130, -124, 130, 0], [-30, -164, 30, -124]];
const SLOT_SIZES = [1, .9, .8, .7], SMALLER = .6; // how odd each step is

/// Where the box opens, seen from its house, and how large: above `top`, the house's roof, or as near to it as leaves all levels
/// free, and the merchant's parcels, which would seem to want its things. Levels and chests of later zones are not yet on the map.
export function placeSlots(house, nodes, top, free) {
    const there = nodes.filter(({ kind, zone }) => zone <= house.zone || (kind !== 'level' && kind !== 'chest'));
    const near = there.filter(node => ROOM[node.kind] && node !== house && Math.hypot(node.x - house.x, node.y - house.y) < 700)
        .map(({ kind, x, y }) => (kind === 'level' ? { weight: 20, room: around(BUTTON, x, y) }
            : { weight: 8, room: around(ROOM[kind], x, y), hardly: 1200 }));
    near.push({ weight: 8, room: around([-84, top, 84, 10], house.x, house.y) });
    near.push({ weight: 10, room: around(house.covers, house.x, house.y) });
    near.push(...there.filter(({ parcel }) => parcel).map(level => ({ weight: 6, room: parcelAt(level, level.parcel), hardly: 1500 })));
    const isOut = part => behindBars(part, free) > 0;
    let best, least = Infinity;
    SLOT_SIZES.forEach((size, step) => {
        const parts = SLOTS.map(part => part.map(side => side * size));
        for (const x of range(-220, 220, 10))
            for (const y of range(top - 300, top + 500, 10)) {
                const away = Math.hypot(x, y - top), odd = away / 30 + (away / 120) ** 2 + step * SMALLER;
                if (odd >= least) continue;
                const shape = parts.map(part => around(part, house.x + x, house.y + y));
                const hidden = near.reduce((sum, { weight, room, hardly = 0 }) =>
                    sum + weight * Math.max(0, shape.reduce((all, part) => all + overlap(part, room), 0) - hardly), 0);
                const all = hidden / LITTLE + odd + (shape.some(isOut) ? 1000 : 0);
                if (all < least) [best, least] = [{ x, y, size }, all];
            }
    });
    return best;
}

export const cornerOf = ({ kind, x, y }) => ({ x: x - PLACE[kind][0], y: y - PLACE[kind][1] });
const text = ({ x, y }) => `${x},${y}`;

/// Where the game puts a parcel whose level has no offset; it makes both as small as the level's button.
const BESIDE = [30, -60];

/// By the numbers of levels and houses, "level7" and "house2": the place of the node, and the parameters of its row in
/// LEVELS that tell where the guide stands. The game counts from the level, 4 to its left and 7 above, or from 26 below a
/// house's foot.
export function placesOf(worlds) {
    const guided = (node, x, y) => ({ chrOffsetX: x, chrOffsetY: y, chrDir: node.guide });
    return new Map(worlds.flatMap(nodes => nodes.flatMap(node => {
        const key = `${node.kind}${node.number}`, [x, y] = node.stand ?? [];
        if (node.kind === 'level') {
            const [prOffsetX, prOffsetY] = node.parcel.map((side, i) => Math.round(side / node.size) - BESIDE[i]);
            return [[key, { place: text(node), params: { ...guided(node, x + 4, y + 7), prOffsetX, prOffsetY } }]];
        }
        if (node.kind === 'house')
            return [[key, { place: text(cornerOf(node)), params: { ...guided(node, x, y - 26), prOffsetX: 54, prOffsetY: 100 } }]];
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

/// What the layout "MapScreen" has of the maps: what its bars cover, and the places of the buttons to other worlds.
export function screenOf(worlds) {
    const places = kind => Object.fromEntries(worlds.flatMap((nodes, i) =>
        nodes.filter(node => node.kind === kind).map(node => [`map${i + 1}`, cornerOf(node)])));
    const [x, y, right, bottom] = BARS;
    return { bars: { x, y, width: x + right, height: y + bottom }, previousMapButton: places('previous'), nextMapButton: places('next') };
}
