// Places the nodes of a map, which are all things that the game shows on the ground: levels along the road, and houses,
// gates, chests and others beside it.

import { distanceTo } from './grid.mjs';
import { DISTANCE_BEFORE_GATE, DISTANCE_BEHIND_GATE } from './road.mjs';
import { placeGuides, placeParcels } from './tables.mjs';
import { boundsOfThing } from './things.mjs';

/// The bounds of each kind of node (left, top, right, bottom), relative to its position. That is the middle of a
/// button, or the foot of anything else.
export const NODE_BOUNDS = {
    level: [-38, -36, 38, 56], house: [-60, -152, 66, 14], gate: [-116, -150, 120, 14], chest: [-98, -118, 98, 92],
    decor: [-20, -100, 44, 8], moreLevels: [-130, -172, 130, 10],
    previous: [-58, -58, 58, 66], next: [-58, -58, 58, 66],
};
// units between two levels if a channel runs between them; half the width of a channel
const BRIDGE_DISTANCE = 146, CHANNEL_HALF_WIDTH = 27;
const MIN_BORDER_DISTANCE = 62;

export const overlap = (a, b, gap = 0) =>
    a[0] < b[2] + gap && a[2] > b[0] - gap && a[1] < b[3] + gap && a[3] > b[1] - gap;

export function boundsOf({ kind, x, y, size = 1 }) {
    const [left, top, right, bottom] = NODE_BOUNDS[kind];
    return [x + left * size, y + top * size, x + right * size, y + bottom * size];
}

/// Places all nodes. Returns what later steps need: the nodes and channels, `roadDistance` and `zoneDistances`, grids
/// with the distance to the road and to the road of each zone, and `notPlaced`, the nodes for which there was no free
/// area.
export function placeNodes(world, road) {
    const places = points => points.map(p => [p.x, p.y]), zones = [...world.zones.entries()];
    const roadDistance = distanceTo(places(road), world.size);
    const zoneDistances = zones.map(([z, { heart }]) =>
        distanceTo([...places(road.filter(p => p.zone === z)), ...pointsAround(heart, 60)], world.size, 500));
    const plan = { world, road, roadDistance, zoneDistances, nodes: [], channels: [], notPlaced: [] }, last = zones.length - 1;

    placeLevels(plan);
    for (const [, zone] of zones) fitLandmark(zone, plan.nodes);
    placeWorldButtons(plan);
    for (const [z, { number, gate: [x, y] }] of zones) plan.nodes.push({ kind: 'gate', number, x, y, zone: z });
    placeBesideRoad(plan, 'moreLevels', 1, last, .94, 1500);
    for (const [i, share] of [.2, .52, .84].entries())
        for (const [z, { number }] of zones) placeBesideRoad(plan, 'house', 3 * number - 2 + i, z, share, 340);
    for (const [z, { number }] of zones) placeBesideRoad(plan, 'chest', number, z, .66, 500);
    for (const [i, share] of [0, .04, .36, .7].entries())
        for (const [z] of zones) placeBesideRoad(plan, 'decor', world.decor[i % world.decor.length], z, share, 420);
    warnOfWrongDistances(world, plan.nodes.filter(n => n.kind === 'level'));
    return plan;
}

const pointsAround = ([x, y], radius) => Array.from({ length: 12 }, (_, i) =>
    [x + radius * Math.cos(i * Math.PI / 6), y + radius * Math.sin(i * Math.PI / 6)]);

/// Places the buttons that lead to the previous and the next world.
function placeWorldButtons({ world: { number, zones }, road, nodes }) {
    const last = zones.length - 1, [x, y] = zones[last].gate;
    if (number > 1) nodes.push({ kind: 'previous', number: number - 1, x: road[0].x, y: road[0].y, zone: 0 });
    if (number < 15) nodes.push({ kind: 'next', number: number + 1, x, y: y - DISTANCE_BEHIND_GATE + 10, zone: last });
}

function warnOfWrongDistances({ number }, levels) {
    const wrong = levels.slice(1).flatMap((level, i) => {
        const before = levels[i], d = Math.hypot(level.x - before.x, level.y - before.y);
        return level.zone === before.zone && (d < 95 || d > 150) ? [`${before.number} (${Math.round(d)})`] : [];
    });
    if (wrong.length) console.warn(`world ${number}: not 95 to 150 units to the next level: ${wrong.join(', ')}`);
}

/// Places the levels at equal distances along the road, but further apart where a channel runs between them.
function placeLevels(plan) {
    const { world, road, nodes, channels } = plan;
    let number = world.firstLevel, from = number > 1 ? 146 : 40;
    world.zones.forEach(({ levels, gate: [x, y] }, zone) => {
        const to = road.findLast(p => Math.abs(p.x - x) < 3 && Math.abs(p.y - y - DISTANCE_BEFORE_GATE) < 7).walked;
        const { steps, cuts } = findBestDistance(plan, from, to, levels);
        channels.push(...cuts);
        for (const s of steps) {
            const p = pointAt(road, s);
            nodes.push({ kind: 'level', number: number++, x: p.x, y: p.y, zone, size: world.buttonScale });
        }
        from = to + DISTANCE_BEFORE_GATE + DISTANCE_BEHIND_GATE;
    });
}

/// Finds the distance between levels at which the last level stands just before the gate, with as many bridges as
/// possible.
function findBestDistance(plan, from, to, levels) {
    const bridges = Math.floor(levels / (levels > 20 ? 10 : 7));
    let best = { miss: Infinity };
    const attempt = (step, maxBridges, bridged) => {
        const result = spaceLevels(plan, { from, levels, step, maxBridges, bridged }), miss = Math.abs(result.steps.at(-1) - to);
        if (miss < best.miss) best = { ...result, miss, step };
    };
    for (let maxBridges = bridges; maxBridges >= 0 && best.miss > 14; maxBridges--)
        for (let step = 96; step < 146; step += .5) attempt(step, maxBridges);
    const { step, bridged } = best;
    // tries slightly different distances, with the same bridges
    for (let k = -40; k <= 40; k++) attempt(Math.max(95.2, step + k / 20), bridges, bridged);
    best.steps.splice(-1, 1, to);
    return best;
}

/// Places a zone's levels `step` units apart in a straight line. Returns how far along the road each one stands, and
/// the channels between them.
function spaceLevels({ world, road, roadDistance }, { from, levels, step, maxBridges, bridged }) {
    const steps = [from], cuts = [], after = [];
    for (let since = 2; steps.length < levels; since++) {
        const s = steps.at(-1), n = steps.length;
        const mayCut = bridged ? bridged.includes(n) : cuts.length < maxBridges && since > 4 && levels - n > 2;
        const cut = mayCut && findChannel(world, road, roadDistance, s + BRIDGE_DISTANCE / 2, bridged);
        if (cut) {
            cuts.push(cut);
            after.push(n);
            since = 0;
        }
        steps.push(pointInDistance(road, s, cut ? BRIDGE_DISTANCE : step));
    }
    return { steps, cuts, bridged: after };
}

/// The point that lies `walked` units along the road.
export function pointAt(road, walked) {
    let a = 0, b = road.length - 1;
    while (b - a > 1) {
        const middle = (a + b) >> 1;
        if (road[middle].walked < walked) a = middle;
        else b = middle;
    }
    const p = road[a], q = road[b], t = Math.min(1, (walked - p.walked) / (q.walked - p.walked || 1));
    return { x: p.x + (q.x - p.x) * t, y: p.y + (q.y - p.y) * t, zone: q.zone, index: b };
}

/// How far along the road the first point lies that is `distance` units away, in a straight line, from the point at
/// `walked`.
function pointInDistance(road, walked, distance) {
    const start = pointAt(road, walked), farFrom = p => Math.hypot(p.x - start.x, p.y - start.y);
    let i = start.index;
    while (i < road.length - 1 && farFrom(road[i]) < distance) i++;
    const [a, b] = [road[i - 1], road[i]], nearDistance = farFrom(a), farDistance = farFrom(b);
    if (farDistance < distance) return walked + distance; // beyond the end of the road
    return a.walked + (b.walked - a.walked) * Math.min(1, (distance - nearDistance) / (farDistance - nearDistance || 1));
}

/// Returns a channel, which is water below a bridge of the road, if the road is straight there and both sides are free.
/// With `anyway` it always returns one.
function findChannel({ keepFree }, road, roadDistance, walked, anyway) {
    const [a, p, b] = [-60, 0, 60].map(d => pointAt(road, walked + d)), length = Math.hypot(b.x - a.x, b.y - a.y);
    if (length < 112 && !anyway) return;
    const nx = (b.y - a.y) / length, ny = (a.x - b.x) / length;
    const isFree = (x, y, t) => roadDistance.at(x, y) > Math.min(t, 130) * .9
        && keepFree.every(([u, v, radius]) => Math.hypot(u - x, v - y) > radius - 20);
    const reach = [1, -1].map(side => {
        let t = 60;
        while (t < 190 && isFree(p.x + side * nx * t, p.y + side * ny * t, t)) t += 10;
        return t;
    });
    if (anyway || Math.min(...reach) >= 130) return { x: p.x, y: p.y, nx, ny, reach, half: CHANNEL_HALF_WIDTH };
}

/// The distance from a point to the middle line of a channel.
export function distanceToChannel({ x, y, nx, ny, reach }, px, py) {
    const t = Math.max(-reach[1], Math.min(reach[0], (px - x) * nx + (py - y) * ny));
    return Math.hypot(px - x - nx * t, py - y - ny * t);
}

/// Places a node beside the road of its zone. `share` says at which part of the zone's road, from 0 to 1; `reach`
/// limits the distance from there.
function placeBesideRoad(plan, kind, number, zone, share, reach) {
    const { world, roadDistance, nodes } = plan, [width, height] = world.size;
    const own = nodes.filter(n => n.kind === 'level' && n.zone === zone);
    const goal = own[Math.round(share * (own.length - 1))];
    const taken = [...nodes.map(boundsOf), ...landmarkBounds(world)];
    let best, lowestCost = Infinity;
    for (let x = goal.x - reach; x <= goal.x + reach; x += 14)
        for (let y = goal.y - reach; y <= goal.y + reach; y += 14) {
            const bounds = boundsOf({ kind, x, y }), [left, top, right, bottom] = bounds;
            const cost = Math.hypot(x - goal.x, y - goal.y) + roadDistance.at(x, y + 46) * .9 + (y > goal.y + 40 ? 30 : 0);
            if (cost >= lowestCost || Math.min(left, top, width - right, height - bottom) < MIN_BORDER_DISTANCE) continue;
            if (taken.some(other => overlap(bounds, other, 6)) || isOnRoad(bounds, roadDistance)) continue;
            if (isNearWater(plan, x, y, bounds, zone)) continue;
            best = { kind, number, x, y, zone };
            lowestCost = cost;
        }
    if (best) nodes.push(best);
    else if (reach < 1200) placeBesideRoad(plan, kind, number, zone, share, reach * 1.8);
    else if (kind === 'decor') console.warn(`world ${world.number}: no room for decor ${number}; make the map wider or reduce "spacing"`);
    else plan.notPlaced.push(`${kind} ${number}`);
}

function isOnRoad([left, top, right, bottom], roadDistance) {
    const shares = [0, .25, .5, .75, 1];
    return shares.some(u => shares.some(v => roadDistance.at(left + (right - left) * u, top + (bottom - top) * v) < 24));
}

function isNearWater({ zoneDistances, channels }, x, y, [left, , right], zone) {
    const isNearOther = zoneDistances.some((grid, z) => z !== zone && grid.at(x, y) < zoneDistances[zone].at(x, y) + 90);
    return isNearOther || channels.some(c => [left, x, right].some(px => distanceToChannel(c, px, y) < c.half + 18));
}

/// Moves a zone's landmark a little, or makes it smaller, until it covers no level.
function fitLandmark(zone, levels) {
    const [x, y] = zone.heart, moves = [0, 14, -14, 28, -28, 42, -42, 56, -56, 70, -70, 84, -84];
    const taken = levels.map(boundsOf).filter(([left, top]) => Math.hypot(left - x, top - y) < 500);
    for (let size = 1; size > .5; size -= .05)
        for (const dy of moves)
            for (const dx of moves) {
                const landmark = zone.landmark.map(([name, a, b, s]) => [name, a * size + dx, b * size + dy, s * size]);
                const allBounds = landmarkBounds({ zones: [{ ...zone, landmark }] });
                if (allBounds.some(bounds => taken.some(other => overlap(bounds, other, 5)))) continue;
                zone.landmark = landmark;
                return;
            }
    console.warn(`"${zone.name}" has no room for its landmark; make the radius of its "heart" larger`);
}

/// The bounds of all landmarks and of the things that the world's description places by hand.
export const landmarkBounds = ({ zones, things = [] }) => [
    ...zones.flatMap(({ heart: [x, y], landmark }) =>
        landmark.map(([name, dx, dy, size]) => boundsOfThing(name, x + dx, y + dy, size))),
    ...things.map(thing => boundsOfThing(...thing)),
];

/// The upper part of a thing, such as a roof or a treetop, on which the guide must not stand.
function upperPartOf({ name, x, y, size }) {
    const [left, top, right, bottom] = boundsOfThing(name, x, y, size);
    return [left, top, right, bottom - (bottom - top) * .3];
}

/// Sets the positions of the guide beside each level and house, and those of the merchant's parcels. The guide stands
/// on dry ground, not on roofs or treetops, and covers as little as possible. `freeArea` is the part of the ground that
/// the screen's bars don't always hide.
export function placeGuidesAndParcels({ world, nodes, roadDistance }, { height }, { things }, silhouette, freeArea) {
    const landmarks = landmarkBounds(world), upperParts = things.map(upperPartOf);
    const cost = (x, y) => {
        const feet = [x - 14, y - 2, x + 14, y + 6], body = [x - 40, y - 100, x + 40, y];
        const heights = upperParts.filter(bounds => overlap(feet, bounds)).map(([, top, , bottom]) => bottom - top);
        return (height.at(x, y - 4) < 10 ? 10 : 0) + Math.max(0, ...heights) / 20
            + (landmarks.some(bounds => overlap(body, bounds)) ? 1 : 0) + (roadDistance.at(x, y - 10) < 20 ? .5 : 0);
    };
    placeGuides(nodes, silhouette, freeArea, cost);
    placeParcels(nodes, freeArea, (x, y) => height.at(x, y) > 8);
}
