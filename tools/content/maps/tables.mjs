// Makes the game's tables about the nodes of the maps. Also finds positions for what the game shows beside the nodes:
// the guide, the merchant's parcels, and the box with the items that a house needs.
import fs from 'fs';
import path from 'path';
import { WORLDS, ZONES } from '../levels/world.mjs';
import { SCREEN_BARS } from './grid.mjs';

/// The file with all nodes of a world. Each has { kind, number, x, y, size, zone }, and what `placeGuides` and
/// `placeParcels` set.
export const nodesFile = world => `parts/maps/nodes${world}.json`;
export const readNodes = out => WORLDS.map(({ world }) => JSON.parse(fs.readFileSync(path.join(out, nodesFile(world)), 'utf8')));

/// Offset from the position of a node in the game's tables to its position here. In the tables it is mostly the corner
/// of the node's picture; here it is the middle of a button, or the foot of anything else. A chest lies around its
/// position (layout "MapChest").
const PICTURE_ORIGIN = {
    level: [80, 80], house: [84, 176], gate: [118, 156], decor: [46, 100], chest: [0, 0], moreLevels: [128, 172],
    previous: [68, 66], next: [68, 66],
};

/// The bounds of what players have to read around a node: the number of a level, the sign that calls the player to a
/// house or gate, the counter of a chest. Left, top, right, bottom.
const READABLE_BOUNDS = { level: [-44, -28, 44, 30], house: [-36, -250, 36, -170], gate: [-36, -240, 36, -150], chest: [-72, 10, 72, 62],
    moreLevels: [-128, -172, 128, 0] };
/// The bounds of what reacts to taps.
const TAPPABLE_BOUNDS = {
    level: [-48, -48, 48, 60], house: [-84, -176, 84, 10], gate: [-118, -156, 118, 20], chest: [-98, -118, 98, 66],
    previous: [-68, -66, 68, 66], next: [-68, -66, 68, 66],
};
const LEVEL_BUTTON_BOUNDS = [-40, -40, 40, 44]; // the visible part of a level
const AREA_PER_COST = 800; // square units; covering an area of this size adds 1 to the cost of a position

const range = (from, to, step) => Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, i) => from + i * step);
/// Positions around the usual one, the nearest first, as [x, y, cost]. The cost grows with the distance.
export const positionsAround = ([x, y], farthest) => range(-farthest, farthest, 12)
    .flatMap(dx => range(-farthest, farthest, 12).map(dy => [x + dx, y + dy, Math.hypot(dx, dy) / 30]))
    .filter(([, , cost]) => cost * 30 <= farthest).sort((a, b) => a[2] - b[2]);

/// The usual position of the guide beside a level or a house, and the alternatives in case that something is there. A
/// position on the left mirrors one on the right.
const USUAL_GUIDE_POSITION = { level: [92, 30], house: [112, 8] };
const GUIDE_POSITIONS = { level: positionsAround(USUAL_GUIDE_POSITION.level, 132), house: positionsAround(USUAL_GUIDE_POSITION.house, 132) };
const overlapArea = (a, b) => Math.max(0, Math.min(a[2], b[2]) - Math.max(a[0], b[0])) * Math.max(0, Math.min(a[3], b[3]) - Math.max(a[1], b[1]));
const moveBounds = ([left, top, right, bottom], x, y) => [x + left, y + top, x + right, y + bottom];

const mirrorFor = ([left, top, right, bottom], side) => (side === 1 ? [left, top, right, bottom] : [-right, top, -left, bottom]);

/// How much of an area always stays behind the bars of the screen, which leave `freeArea` uncovered.
const areaBehindBars = (area, freeArea) => overlapArea(area, area) - overlapArea(area, freeArea);
// cost of what always stays behind the screen's bars; covering a button costs 2, covering a number or sign 8
const BEHIND_BARS_WEIGHT = 5;

const boundsOf = parts => [0, 1].map(i => Math.min(...parts.map(part => part[i])))
    .concat([2, 3].map(i => Math.max(...parts.map(part => part[i])))).map(Math.round);

/// The areas in which the arrow to the next level or house can move, relative to its node, with the cost of each: above
/// the number or sign, beside it, below it. The game takes the one that is covered least.
const ARROW_AREAS = {
    level: [[[-46, -180, 46, -30], 0], [[44, -32, 194, 60], 2], [[-194, -32, -44, 60], 2], [[-46, 72, 46, 222], 4]],
    house: [[[-46, -360, 46, -210], 0], [[44, -212, 194, -120], 2], [[-194, -212, -44, -120], 2], [[-46, 6, 46, 156], 4]],
};

/// Returns a function for the cost of a guide's shape at a node because it covers the areas for the arrow. Levels after
/// this one are not on the map yet.
function arrowCost(own, near, freeArea) {
    const covered = (parts, area, tolerated = 0) =>
        Math.max(0, parts.reduce((sum, part) => sum + overlapArea(part, area), 0) - tolerated) * 3 / AREA_PER_COST;
    const isThere = ({ kind, number }) => kind !== 'level' || own.kind !== 'level' || number < own.number;
    const others = near.filter(({ node, isTappable }) => isTappable && node !== own && isThere(node)).map(({ area }) => area);
    const places = ARROW_AREAS[own.kind].map(([area, cost]) => {
        const place = moveBounds(area, own.x, own.y);
        return [place, covered(others, place) + areaBehindBars(place, freeArea) * BEHIND_BARS_WEIGHT / AREA_PER_COST + cost];
    });
    return shape => Math.min(...places.map(([area, cost]) => cost + covered(shape, area, 1000)));
}

/// Returns a function for the additional cost of the guide's position at the last level. There he should be visible
/// together with the sign that promises more levels, on a phone that shows 700 units of the map, some of them behind
/// buttons. He also should not seem to stand at another level.
function lastLevelCost(own, nodes) {
    const MAX_DISTANCE = 570, STEP = 4; // units; each STEP beyond this distance adds 1 to the cost
    const moreLevelsSign = nodes.find(({ kind }) => kind === 'moreLevels'), levels = nodes.filter(({ kind }) => kind === 'level');
    if (!moreLevelsSign || own !== levels.at(-1)) return () => 0;
    const [left, , right] = moveBounds(READABLE_BOUNDS.moreLevels, moreLevelsSign.x, moreLevelsSign.y);
    return (shape, [x, y]) => {
        const [from, , to] = boundsOf(shape), away = level => Math.hypot(level.x - x, level.y - y);
        return Math.max(0, Math.max(right, to) - Math.min(left, from) - MAX_DISTANCE) / STEP
            + levels.filter(level => 1.5 * away(level) < away(own)).length * 10;
    };
}

/// Finds the best position of the guide at each level and house. Sets `guideSide` (1 right, -1 left), `guideOffset`
/// (position relative to the node) and `guideBounds` (the area that he covers, relative to the node). He should cover
/// as little as possible of what players have to see or tap, and leave an area for the arrow. `silhouette` is his
/// shape, `freeArea` the part of the ground that the screen's bars don't always hide, and `costAt` the cost of a
/// position for other reasons.
export function placeGuides(nodes, silhouette, freeArea, costAt) {
    const shapes = new Map([1, -1].map(side => [side, silhouette.map(part => mirrorFor(part, side))]));
    const areasOf = (boundsByKind, weight) => nodes.filter(node => boundsByKind[node.kind])
        .map(node => ({ node, weight, isTappable: boundsByKind === TAPPABLE_BOUNDS, area: moveBounds(boundsByKind[node.kind], node.x, node.y) }));
    const seen = [...areasOf(TAPPABLE_BOUNDS, 2), ...areasOf(READABLE_BOUNDS, 8)];
    for (const own of nodes.filter(node => USUAL_GUIDE_POSITION[node.kind])) {
        const near = seen.filter(({ area: [left, top] }) => Math.hypot(left - own.x, top - own.y) < 500);
        const costForArrow = arrowCost(own, near, freeArea), costAtLastLevel = lastLevelCost(own, nodes);
        let lowestCost = Infinity;
        for (const [x, y, cost] of GUIDE_POSITIONS[own.kind])
            for (const side of cost < lowestCost ? [1, -1] : []) {
                const position = [own.x + side * x, own.y + y], shape = shapes.get(side).map(part => moveBounds(part, ...position));
                const hiddenArea = ({ area }) => shape.reduce((sum, part) => sum + overlapArea(part, area), 0);
                const costBehindBars = BEHIND_BARS_WEIGHT * shape.reduce((sum, part) => sum + areaBehindBars(part, freeArea), 0);
                const total = near.reduce((sum, other) => sum + other.weight * hiddenArea(other), costBehindBars) / AREA_PER_COST + costAt(...position) + cost
                    + costForArrow(shape) + costAtLastLevel(shape, position);
                if (total >= lowestCost) continue;
                lowestCost = total;
                Object.assign(own, { guideSide: side, guideOffset: [side * x, y], guideBounds: moveBounds(boundsOf(shapes.get(side)), side * x, y) });
            }
    }
}

/// The bounds of a merchant's parcel with its clock and the area that reacts to taps, relative to its foot, and the
/// height of its middle. Both are scaled like the button of its level.
const PARCEL_BOUNDS = [-64, -132, 44, 0], PARCEL_MIDDLE_HEIGHT = 50;
const parcelBounds = ({ x, y, size }, [dx, dy]) => moveBounds(PARCEL_BOUNDS.map(side => side * size), x + dx, y + dy);
/// The distance from the middle of a level's parcel to the position `to`.
export const parcelDistance = ({ x, y, size }, [dx, dy], to) => Math.hypot(x + dx - to.x, y + dy - PARCEL_MIDDLE_HEIGHT * size - to.y);
const PARCEL_OFFSETS = range(-200, 200, 8).flatMap(x => range(-120, 220, 8).map(y => [x, y]));
const MIN_DISTANCE_RATIO = 1.05; // other levels must be further away from a parcel by this factor
const PARCEL_BEHIND_BARS_WEIGHT = 25; // high, so that hardly any parcel lies where the screen's bars always cover it
// cost of each tested point of a parcel's foot that is in the water; the middle is tested three times
const WATER_COST = 14;

/// The areas that a parcel near this level can cover or be covered by. `weight` is the cost, and `tolerated` the square
/// units that don't matter.
function areasAround(level, near) {
    const areasOf = (list, boundsByKind, weight) => list.filter(({ kind }) => boundsByKind[kind])
        .map(({ kind, x, y }) => ({ weight, area: moveBounds(boundsByKind[kind], x, y) }));
    const before = near.filter(({ kind, number }) => kind === 'level' && number <= level.number);
    const guided = [...before, ...near.filter(({ kind }) => kind === 'house')];
    return [
        ...areasOf(near.filter(node => node !== level), TAPPABLE_BOUNDS, 10),
        ...areasOf(near.filter(({ kind }) => kind !== 'level'), READABLE_BOUNDS, 15),
        { weight: 10, area: moveBounds(LEVEL_BUTTON_BOUNDS.map(side => side * level.size), level.x, level.y), tolerated: 1200 },
        ...guided.map(({ x, y, guideBounds }) => ({ weight: 20, area: moveBounds(guideBounds, x, y), tolerated: 2000 })),
        ...before.filter(({ number, parcelOffset }) => parcelOffset && number > level.number - 7)
            .map(other => ({ weight: 2, area: parcelBounds(other, other.parcelOffset) })),
    ];
}

/// Whether a position lies in an area or less than `margin` units beside it. A parcel there would take the taps of a
/// button at this position.
const isInside = ([left, top, right, bottom], { x, y }, margin = 12) =>
    x > left - margin && x < right + margin && y > top - margin && y < bottom + margin;

/// Finds the best position for the merchant's parcel at each level, and sets `parcelOffset`, relative to the level. The
/// parcel should be as close to its level as possible and closer than to any other, on dry ground, and in `freeArea`,
/// the part of the ground that the screen's bars don't always hide. Its level's button is drawn on top of it, and the
/// guide may cover a little of it, but the guide at a house must not cover its middle. Parcels of the levels shortly
/// before already have their positions.
export function placeParcels(nodes, freeArea, isDry) {
    for (const level of nodes.filter(({ kind }) => kind === 'level')) {
        const near = nodes.filter(node => Math.hypot(node.x - level.x, node.y - level.y) < 450), taken = areasAround(level, near);
        const others = near.filter(node => node.kind === 'level' && node !== level);
        const guides = near.filter(({ kind }) => kind === 'house').map(({ x, y, guideBounds }) => moveBounds(guideBounds, x, y));
        const offsets = PARCEL_OFFSETS.map(offset => ({ offset, distance: parcelDistance(level, offset, level) })).sort((a, b) => a.distance - b.distance);
        let lowestCost = Infinity;
        for (const { offset, distance } of offsets) {
            const cost = (distance / 35) ** 2, [x, y] = [level.x + offset[0], level.y + offset[1]];
            if (cost >= lowestCost) break;
            const bounds = parcelBounds(level, offset);
            if (others.some(other => parcelDistance(level, offset, other) < MIN_DISTANCE_RATIO * distance || isInside(bounds, other))) continue;
            if (guides.some(guide => isInside(guide, { x, y: y - PARCEL_MIDDLE_HEIGHT * level.size }, 0))) continue;
            const wetCount = [-30, 0, 0, 0, 30].filter(side => !isDry(x + side, y - 6)).length;
            const hiddenArea = taken.reduce((sum, { weight, area, tolerated = 0 }) => sum + weight * Math.max(0, overlapArea(area, bounds) - tolerated),
                PARCEL_BEHIND_BARS_WEIGHT * areaBehindBars(bounds, freeArea));
            const total = cost + hiddenArea / AREA_PER_COST + WATER_COST * wetCount;
            if (total < lowestCost) [lowestCost, level.parcelOffset] = [total, offset];
        }
    }
}

/// The numbers of the levels whose parcels can't be brought into view, because more than a quarter of their area always
/// stays behind the screen's bars.
export const hiddenParcels = (nodes, freeArea) => nodes.filter(({ parcelOffset }) => parcelOffset).filter(level => {
    const area = parcelBounds(level, level.parcelOffset);
    return areaBehindBars(area, freeArea) > overlapArea(area, area) / 4;
}).map(({ number }) => number);

/// The bounds of the box with the items that a house needs, relative to the middle of its lower edge. A padlock hangs
/// at its top.
const ITEM_BOX_BOUNDS = [[-130, -124, 130, 0], [-30, -164, 30, -124]];
// possible scales of the box, and the cost of each step to a smaller one
const ITEM_BOX_SCALES = [1, .9, .8, .7], SMALLER_BOX_COST = .6;

/// Finds the best position and size of the box with the items that a house needs, relative to the house. The usual
/// position is above its roof, at the height `top`. The box should cover no level, and no parcel, which would look as
/// if it needed the items. Levels and chests of later zones are not on the map yet.
export function placeItemBox(house, nodes, top, freeArea) {
    const there = nodes.filter(({ kind, zone }) => zone <= house.zone || (kind !== 'level' && kind !== 'chest'));
    const near = there.filter(node => TAPPABLE_BOUNDS[node.kind] && node !== house && Math.hypot(node.x - house.x, node.y - house.y) < 700)
        .map(({ kind, x, y }) => (kind === 'level' ? { weight: 20, area: moveBounds(LEVEL_BUTTON_BOUNDS, x, y) }
            : { weight: 8, area: moveBounds(TAPPABLE_BOUNDS[kind], x, y), tolerated: 1200 }));
    near.push({ weight: 8, area: moveBounds([-84, top, 84, 10], house.x, house.y) });
    near.push({ weight: 10, area: moveBounds(house.guideBounds, house.x, house.y) });
    near.push(...there.filter(({ parcelOffset }) => parcelOffset).map(level => ({ weight: 6, area: parcelBounds(level, level.parcelOffset), tolerated: 1500 })));
    const isOut = part => areaBehindBars(part, freeArea) > 0;
    let best, lowestCost = Infinity;
    ITEM_BOX_SCALES.forEach((size, step) => {
        const parts = ITEM_BOX_BOUNDS.map(part => part.map(side => side * size));
        for (const x of range(-220, 220, 10))
            for (const y of range(top - 300, top + 500, 10)) {
                const away = Math.hypot(x, y - top), cost = away / 30 + (away / 120) ** 2 + step * SMALLER_BOX_COST;
                if (cost >= lowestCost) continue;
                const shape = parts.map(part => moveBounds(part, house.x + x, house.y + y));
                const hiddenArea = near.reduce((sum, { weight, area, tolerated = 0 }) =>
                    sum + weight * Math.max(0, shape.reduce((total, part) => total + overlapArea(part, area), 0) - tolerated), 0);
                const total = hiddenArea / AREA_PER_COST + cost + (shape.some(isOut) ? 1000 : 0);
                if (total < lowestCost) [best, lowestCost] = [{ x, y, size }, total];
            }
    });
    return best;
}

export const pictureCorner = ({ kind, x, y }) => ({ x: x - PICTURE_ORIGIN[kind][0], y: y - PICTURE_ORIGIN[kind][1] });
const positionText = ({ x, y }) => `${x},${y}`;

/// The position at which the game shows a parcel whose level has no offset. The game scales both like the level's
/// button.
const DEFAULT_PARCEL_OFFSET = [30, -60];

/// Returns the position of each level and house, and the parameters of its row in the table LEVELS that say where the
/// guide stands and where the parcel lies, by keys such as "level7" and "house2". The game measures these offsets from
/// a point 4 units left of a level and 7 above it, or 26 below a house's foot.
export function levelPositions(worlds) {
    const guided = (node, x, y) => ({ chrOffsetX: x, chrOffsetY: y, chrDir: node.guideSide });
    return new Map(worlds.flatMap(nodes => nodes.flatMap(node => {
        const key = `${node.kind}${node.number}`, [x, y] = node.guideOffset ?? [];
        if (node.kind === 'level') {
            const [prOffsetX, prOffsetY] = node.parcelOffset.map((side, i) => Math.round(side / node.size) - DEFAULT_PARCEL_OFFSET[i]);
            return [[key, { place: positionText(node), params: { ...guided(node, x + 4, y + 7), prOffsetX, prOffsetY } }]];
        }
        if (node.kind === 'house')
            return [[key, { place: positionText(pictureCorner(node)), params: { ...guided(node, x, y - 26), prOffsetX: 54, prOffsetY: 100 } }]];
        return [];
    })));
}

/// Makes the tables LOCKS, CHESTS and DECOR from the nodes of all worlds.
export function makeMapTables(worlds) {
    const nodes = worlds.flatMap((list, i) => list.map(node => ({ ...node, map: i + 1 })));
    const rows = (kind, rowOf) => nodes.filter(node => node.kind === kind).sort((a, b) => a.zone - b.zone)
        .map(node => rowOf(node, positionText(pictureCorner(node)), ZONES[node.zone - 1]));
    return {
        LOCKS: rows('gate', ({ number, map }, place, zone) => [number, zone.last + 1, 3 * number, place, place, map]),
        CHESTS: rows('chest', ({ number, map }, place, zone) => [number, zone.first, zone.last, place, map]),
        DECOR: [
            ...rows('decor', ({ number, zone, map }, place) => [number, zone, place, map]),
            ...rows('moreLevels', ({ map }, place) => [0, 0, place, map]), // the sign at the last level
        ],
    };
}

/// Makes the part of the layout "MapScreen" that depends on the maps: the areas that its bars cover, and the positions
/// of the buttons to other worlds.
export function makeMapScreenLayout(worlds) {
    const places = kind => Object.fromEntries(worlds.flatMap((nodes, i) =>
        nodes.filter(node => node.kind === kind).map(node => [`map${i + 1}`, pictureCorner(node)])));
    const [x, y, right, bottom] = SCREEN_BARS;
    return { bars: { x, y, width: x + right, height: y + bottom }, previousMapButton: places('previous'), nextMapButton: places('next') };
}
