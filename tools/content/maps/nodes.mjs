// The places of everything that the program puts on the ground: levels along the road, the rest beside it.

import { distanceTo } from './grid.mjs';
import { BEFORE_GATE, BEHIND_GATE } from './road.mjs';
import { placeGuide, placeParcels } from './tables.mjs';
import { roomAt } from './things.mjs';

/// Room that a node takes, as left, top, right, bottom from its place: the middle of a button, the foot of all else.
export const ROOM = {
    level: [-38, -36, 38, 56], house: [-60, -152, 66, 14], gate: [-116, -150, 120, 14], chest: [-98, -118, 98, 92],
    decor: [-20, -100, 44, 8], moreLevels: [-130, -172, 130, 10],
    previous: [-58, -58, 58, 66], next: [-58, -58, 58, 66],
};
const OVER_BRIDGE = 146, CHANNEL = 27; // from level to level where a channel crosses the road; half the channel
const BORDER = 62;

export const overlap = (a, b, gap = 0) =>
    a[0] < b[2] + gap && a[2] > b[0] - gap && a[1] < b[3] + gap && a[3] > b[1] - gap;

export function roomOf({ kind, x, y, size = 1 }) {
    const [left, top, right, bottom] = ROOM[kind];
    return [x + left * size, y + top * size, x + right * size, y + bottom * size];
}

/// Everything that later steps need: the road, how far it is (`away`, and `near` by zones), nodes and channels; and what has
/// found no room beside it.
export function layNodes(world, road) {
    const places = points => points.map(p => [p.x, p.y]), zones = [...world.zones.entries()];
    const away = distanceTo(places(road), world.size);
    const near = zones.map(([z, { heart }]) =>
        distanceTo([...places(road.filter(p => p.zone === z)), ...ring(heart, 60)], world.size, 500));
    const plan = { world, road, away, near, nodes: [], channels: [], lacking: [] }, last = zones.length - 1;

    layLevels(plan);
    for (const [, zone] of zones) fitLandmark(zone, plan.nodes);
    layEnds(plan);
    for (const [z, { number, gate: [x, y] }] of zones) plan.nodes.push({ kind: 'gate', number, x, y, zone: z });
    layBeside(plan, 'moreLevels', 1, last, .94, 1500);
    for (const [i, share] of [.2, .52, .84].entries())
        for (const [z, { number }] of zones) layBeside(plan, 'house', 3 * number - 2 + i, z, share, 340);
    for (const [z, { number }] of zones) layBeside(plan, 'chest', number, z, .66, 500);
    for (const [i, share] of [0, .04, .36, .7].entries())
        for (const [z] of zones) layBeside(plan, 'decor', world.decor[i % world.decor.length], z, share, 420);
    tellWrongSteps(world, plan.nodes.filter(n => n.kind === 'level'));
    return plan;
}

const ring = ([x, y], radius) => Array.from({ length: 12 }, (_, i) =>
    [x + radius * Math.cos(i * Math.PI / 6), y + radius * Math.sin(i * Math.PI / 6)]);

/// The buttons to the worlds before and after.
function layEnds({ world: { number, zones }, road, nodes }) {
    const last = zones.length - 1, [x, y] = zones[last].gate;
    if (number > 1) nodes.push({ kind: 'previous', number: number - 1, x: road[0].x, y: road[0].y, zone: 0 });
    if (number < 15) nodes.push({ kind: 'next', number: number + 1, x, y: y - BEHIND_GATE + 10, zone: last });
}

function tellWrongSteps({ number }, levels) {
    const wrong = levels.slice(1).flatMap((level, i) => {
        const before = levels[i], d = Math.hypot(level.x - before.x, level.y - before.y);
        return level.zone === before.zone && (d < 95 || d > 150) ? [`${before.number} (${Math.round(d)})`] : [];
    });
    if (wrong.length) console.warn(`world ${number}: not 95 to 150 units to the next level: ${wrong.join(', ')}`);
}

/// Levels stand evenly along the road, but a little further apart where a channel runs between them.
function layLevels(plan) {
    const { world, road, nodes, channels } = plan;
    let number = world.firstLevel, from = number > 1 ? 146 : 40;
    world.zones.forEach(({ levels, gate: [x, y] }, zone) => {
        const to = road.findLast(p => Math.abs(p.x - x) < 3 && Math.abs(p.y - y - BEFORE_GATE) < 7).walked;
        const { steps, cuts } = bestRow(plan, from, to, levels);
        channels.push(...cuts);
        for (const s of steps) {
            const p = pointAt(road, s);
            nodes.push({ kind: 'level', number: number++, x: p.x, y: p.y, zone, size: world.buttons });
        }
        from = to + BEFORE_GATE + BEHIND_GATE;
    });
}

/// Tries steps of all lengths, with as many bridges as may be, until the last level stands before the gate.
function bestRow(plan, from, to, levels) {
    const bridges = Math.floor(levels / (levels > 20 ? 10 : 7));
    let best = { miss: Infinity };
    const attempt = (step, most, bridged) => {
        const row = layRow(plan, { from, levels, step, most, bridged }), miss = Math.abs(row.steps.at(-1) - to);
        if (miss < best.miss) best = { ...row, miss, step };
    };
    for (let most = bridges; most >= 0 && best.miss > 14; most--)
        for (let step = 96; step < 146; step += .5) attempt(step, most);
    const { step, bridged } = best;
    for (let k = -40; k <= 40; k++) attempt(Math.max(95.2, step + k / 20), bridges, bridged); // a better fit
    best.steps.splice(-1, 1, to);
    return best;
}

/// A zone's levels, `step` apart as the bird flies: how far each is along the road, and the channels between them.
function layRow({ world, road, away }, { from, levels, step, most, bridged }) {
    const steps = [from], cuts = [], after = [];
    for (let since = 2; steps.length < levels; since++) {
        const s = steps.at(-1), n = steps.length;
        const mayCut = bridged ? bridged.includes(n) : cuts.length < most && since > 4 && levels - n > 2;
        const cut = mayCut && channelAt(world, road, away, s + OVER_BRIDGE / 2, bridged);
        if (cut) {
            cuts.push(cut);
            after.push(n);
            since = 0;
        }
        steps.push(stride(road, s, cut ? OVER_BRIDGE : step));
    }
    return { steps, cuts, bridged: after };
}

/// The place on the road that is so far along it.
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

/// Where the road is first so far from the place at `walked`.
function stride(road, walked, distance) {
    const start = pointAt(road, walked), farFrom = p => Math.hypot(p.x - start.x, p.y - start.y);
    let i = start.index;
    while (i < road.length - 1 && farFrom(road[i]) < distance) i++;
    const [a, b] = [road[i - 1], road[i]], near = farFrom(a), far = farFrom(b);
    if (far < distance) return walked + distance; // the road has ended; too far is too far
    return a.walked + (b.walked - a.walked) * Math.min(1, (distance - near) / (far - near || 1));
}

/// A channel across the road, if there the road is straight and has room on both sides; or anyway.
function channelAt({ keepFree }, road, away, walked, anyway) {
    const [a, p, b] = [-60, 0, 60].map(d => pointAt(road, walked + d)), length = Math.hypot(b.x - a.x, b.y - a.y);
    if (length < 112 && !anyway) return;
    const nx = (b.y - a.y) / length, ny = (a.x - b.x) / length;
    const isFree = (x, y, t) => away.at(x, y) > Math.min(t, 130) * .9
        && keepFree.every(([u, v, radius]) => Math.hypot(u - x, v - y) > radius - 20);
    const reach = [1, -1].map(side => {
        let t = 60;
        while (t < 190 && isFree(p.x + side * nx * t, p.y + side * ny * t, t)) t += 10;
        return t;
    });
    if (anyway || Math.min(...reach) >= 130) return { x: p.x, y: p.y, nx, ny, reach, half: CHANNEL };
}

/// Distance from the middle line of a channel.
export function alongChannel({ x, y, nx, ny, reach }, px, py) {
    const t = Math.max(-reach[1], Math.min(reach[0], (px - x) * nx + (py - y) * ny));
    return Math.hypot(px - x - nx * t, py - y - ny * t);
}

/// Puts a node beside the road of its zone, as near as may be to the given share of the zone's way.
function layBeside(plan, kind, number, zone, share, reach) {
    const { world, away, nodes } = plan, [width, height] = world.size;
    const own = nodes.filter(n => n.kind === 'level' && n.zone === zone);
    const goal = own[Math.round(share * (own.length - 1))];
    const taken = [...nodes.map(roomOf), ...landmarksOf(world)];
    let best, least = Infinity;
    for (let x = goal.x - reach; x <= goal.x + reach; x += 14)
        for (let y = goal.y - reach; y <= goal.y + reach; y += 14) {
            const room = roomOf({ kind, x, y }), [left, top, right, bottom] = room;
            const cost = Math.hypot(x - goal.x, y - goal.y) + away.at(x, y + 46) * .9 + (y > goal.y + 40 ? 30 : 0);
            if (cost >= least || Math.min(left, top, width - right, height - bottom) < BORDER) continue;
            if (taken.some(other => overlap(room, other, 6)) || isOnRoad(room, away)) continue;
            if (isInWater(plan, x, y, room, zone)) continue;
            best = { kind, number, x, y, zone };
            least = cost;
        }
    if (best) nodes.push(best);
    else if (reach < 1200) layBeside(plan, kind, number, zone, share, reach * 1.8);
    else if (kind === 'decor') console.warn(`world ${world.number}: no room for decor ${number}; widen the map or lessen "spacing"`);
    else plan.lacking.push(`${kind} ${number}`);
}

function isOnRoad([left, top, right, bottom], away) {
    const shares = [0, .25, .5, .75, 1];
    return shares.some(u => shares.some(v => away.at(left + (right - left) * u, top + (bottom - top) * v) < 24));
}

function isInWater({ near, channels }, x, y, [left, , right], zone) {
    const isNearOther = near.some((grid, z) => z !== zone && grid.at(x, y) < near[zone].at(x, y) + 90);
    return isNearOther || channels.some(c => [left, x, right].some(px => alongChannel(c, px, y) < c.half + 18));
}

/// Moves a landmark a little and, if that is not enough, makes it smaller until no level lies over it.
function fitLandmark(zone, levels) {
    const [x, y] = zone.heart, moves = [0, 14, -14, 28, -28, 42, -42, 56, -56, 70, -70, 84, -84];
    const taken = levels.map(roomOf).filter(([left, top]) => Math.hypot(left - x, top - y) < 500);
    for (let size = 1; size > .5; size -= .05)
        for (const dy of moves)
            for (const dx of moves) {
                const landmark = zone.landmark.map(([name, a, b, s]) => [name, a * size + dx, b * size + dy, s * size]);
                const rooms = landmarksOf({ zones: [{ ...zone, landmark }] });
                if (rooms.some(room => taken.some(other => overlap(room, other, 5)))) continue;
                zone.landmark = landmark;
                return;
            }
    console.warn(`"${zone.name}" has no room for its landmark; widen its heart`);
}

/// Room of the landmarks and of everything else that a designer has put in its place.
export const landmarksOf = ({ zones, things = [] }) => [
    ...zones.flatMap(({ heart: [x, y], landmark }) =>
        landmark.map(([name, dx, dy, size]) => roomAt(name, x + dx, y + dy, size))),
    ...things.map(thing => roomAt(...thing)),
];

/// The part of a thing on which nobody stands, such as a roof or a treetop.
function topOf({ name, x, y, size }) {
    const [left, top, right, bottom] = roomAt(name, x, y, size);
    return [left, top, right, bottom - (bottom - top) * .3];
}

/// Where the guide stands beside each level and house: 1 right, -1 left; on dry ground, not high up on something, and covering as
/// little as can be. Then where the merchant's parcels do. The screen's bars leave `free`.
export function placeGuides({ world, nodes, away }, { height }, { things }, silhouette, free) {
    const landmarks = landmarksOf(world), tops = things.map(topOf);
    const cost = (x, y) => {
        const feet = [x - 14, y - 2, x + 14, y + 6], body = [x - 40, y - 100, x + 40, y];
        const heights = tops.filter(room => overlap(feet, room)).map(([, top, , bottom]) => bottom - top);
        return (height.at(x, y - 4) < 10 ? 10 : 0) + Math.max(0, ...heights) / 20
            + (landmarks.some(room => overlap(body, room)) ? 1 : 0) + (away.at(x, y - 10) < 20 ? .5 : 0);
    };
    placeGuide(nodes, silhouette, free, cost);
    placeParcels(nodes, free, (x, y) => height.at(x, y) > 8);
}
