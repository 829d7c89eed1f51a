// Which parts of a picture take touches, and where the game puts things beside it.
import path from 'path';
import { blank, encode } from '../art/png.mjs';
import { draw, frameOf } from '../art/svg.mjs';
import { WORLDS } from '../levels/world.mjs';
import { cornerOf, placesAround, placeSlots } from './tables.mjs';

const CELL = 8; // stage units: a finger does not feel finer edges

/// The cells of a picture in which there is something to see, and its size in units.
async function shapeOf(art, name, definitions, out) {
    const file = path.join(art, `${name}.svg`), { width, height } = frameOf(file);
    const { width: columns, height: rows, data } = await draw(file, 1 / CELL, definitions, out);
    const isSolid = (x, y) => x >= 0 && y >= 0 && x < columns && y < rows && data[4 * (y * columns + x) + 3] > 100;
    let top = 0;
    while (top < rows && !Array.from({ length: columns }).some((_, x) => isSolid(x, top))) top++;
    return { width, height, isSolid: (x, y) => isSolid(Math.floor(x / CELL), Math.floor(y / CELL)), top: top * CELL };
}

/// Without the gaps between its sides, such as the opening of a well: who taps there means the whole.
function withoutGaps(shape) {
    const { width, height, isSolid } = shape, across = Array.from({ length: Math.ceil(width / CELL) }, (_, x) => x * CELL);
    const sides = Array.from({ length: Math.ceil(height / CELL) }, (_, row) => {
        const solid = across.filter(x => isSolid(x, row * CELL));
        return [solid[0], solid.at(-1) + CELL];
    });
    const isBetween = (x, [left, right] = []) => x >= left && x < right;
    return { ...shape, isSolid: (x, y) => isBetween(x, sides[Math.floor(y / CELL)]) };
}

/// A picture of the same size, solid where the shape is. `size` makes the shape smaller, about the middle.
function maskOf({ width, height, isSolid }, size = 1) {
    const mask = blank(width, height), from = (at, middle) => middle + (at - middle) / size;
    for (let y = 0, at = 0; y < height; y++)
        for (let x = 0; x < width; x++, at += 4)
            if (isSolid(from(x, width / 2), from(y, height / 2))) mask.data.fill(255, at, at + 4);
    return encode(mask).toString('base64');
}

/// Other pictures on maps whose clear parts take no touches. The program shows some of these shapes at twice their size.
const OTHERS = {
    mapLevel: ['mapLevelPassed', 0.75],
    mapBottomBar: ['bars/bottomBarSupport'],
    liveOpsMapLevelCart: ['liveopsEx/cart_resetLevelButtonCurrentCart'],
    liveOpsMapLevelCave: ['liveopsEx/cave_resetLevel', 0.5],
};

export const picturesWithShapes = () => [
    ...WORLDS.flatMap(({ gate, house }) => [...house.map(number => `poi${number}`), ...gate.map(number => `lock${number}Closed`)]),
    ...Object.values(OTHERS).map(([picture]) => picture),
];

/// Where the sign hangs, seen from the corner of its house or gate: above it as far as the ground reaches, or as near to that as
/// the levels that the player has reached by then leave it free.
function signPlace(node, nodes, middle, top) {
    const corner = cornerOf(node), usual = [middle, Math.max(top - 40, 52 - corner.y)];
    const levels = nodes.filter(({ kind, zone }) => kind === 'level' && zone <= node.zone);
    const isFree = ([x, y]) => levels.every(level => Math.abs(corner.x + x - level.x) > 70 || Math.abs(corner.y + y - level.y) > 78);
    const awayOf = ([x, y]) => Math.hypot(x - usual[0], Math.max(usual[1] - y, 2 * (y - usual[1]))); // it hides the roof
    const [x, y] = placesAround(usual, 72).filter(isFree).sort((a, b) => awayOf(a) - awayOf(b))[0] ?? usual;
    return { x, y };
}

/// The table HIT_AREAS, and the places beside houses and gates: layout "MapOffsets". `worlds` has the nodes of each world, and
/// what the screen's bars leave free of its ground.
export async function shapesOfNodes(art, definitions, out, worlds) {
    const areas = [], offsets = {}, add = (name, shape, size) => areas.push({ name, data: maskOf(shape, size) });
    for (const { world, gate, house } of WORLDS) {
        const { nodes, free } = worlds[world - 1];
        for (const number of house) {
            const shape = await shapeOf(art, `poi${number}`, definitions, out), { top } = shape;
            add(`poi${number}`, withoutGaps(shape));
            const node = nodes.find(({ kind, number: own }) => kind === 'house' && own === number), corner = cornerOf(node);
            const slots = placeSlots(node, nodes, corner.y - node.y + top, free);
            offsets[`poi${number}`] = {
                center: { x: 84, y: 110 },
                tooltip: { x: node.x - corner.x + slots.x, y: node.y - corner.y + slots.y, scaleX: slots.size, scaleY: slots.size },
                sign: signPlace(node, nodes, 84, top),
            };
        }
        for (const number of gate) {
            const shape = await shapeOf(art, `lock${number}Closed`, definitions, out);
            const node = nodes.find(({ kind, number: own }) => kind === 'gate' && own === number);
            add(`lock${number}`, withoutGaps(shape));
            offsets[`lock${number}`] = { center: { x: 118, y: 104 }, sign: signPlace(node, nodes, 118, shape.top) };
        }
    }
    for (const [name, [picture, size]] of Object.entries(OTHERS)) add(name, await shapeOf(art, picture, definitions, out), size);
    return { areas, offsets };
}
