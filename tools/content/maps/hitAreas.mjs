// Finds which parts of the pictures on a map react to touches, and where the game shows signs and boxes beside houses
// and gates.
import path from 'path';
import { blank, encode } from '../art/png.mjs';
import { draw, sizeOf } from '../art/svg.mjs';
import { WORLDS } from '../levels/world.mjs';
import { pictureCorner, positionsAround, placeItemBox } from './tables.mjs';

const CELL_SIZE = 8; // stage units; smaller cells would make no difference to a finger

/// Reads the shape of a picture: its size in units, the `top` of its visible part, and `isSolid(x, y)`, which is true
/// where something can be seen.
async function readShape(art, name, definitions, out) {
    const file = path.join(art, `${name}.svg`), { width, height } = sizeOf(file);
    const { width: columns, height: rows, data } = await draw(file, 1 / CELL_SIZE, definitions, out);
    const isSolid = (x, y) => x >= 0 && y >= 0 && x < columns && y < rows && data[4 * (y * columns + x) + 3] > 100;
    let top = 0;
    while (top < rows && !Array.from({ length: columns }).some((_, x) => isSolid(x, top))) top++;
    return { width, height, isSolid: (x, y) => isSolid(Math.floor(x / CELL_SIZE), Math.floor(y / CELL_SIZE)), top: top * CELL_SIZE };
}

/// The shape without gaps such as the opening of a well, since a player who taps there means the whole.
function withoutGaps(shape) {
    const { width, height, isSolid } = shape, across = Array.from({ length: Math.ceil(width / CELL_SIZE) }, (_, x) => x * CELL_SIZE);
    const sides = Array.from({ length: Math.ceil(height / CELL_SIZE) }, (_, row) => {
        const solid = across.filter(x => isSolid(x, row * CELL_SIZE));
        return [solid[0], solid.at(-1) + CELL_SIZE];
    });
    const isBetween = (x, [left, right] = []) => x >= left && x < right;
    return { ...shape, isSolid: (x, y) => isBetween(x, sides[Math.floor(y / CELL_SIZE)]) };
}

/// Encodes a shape as a PNG picture of the same size, in which the solid parts are white. `size` scales the shape
/// around its middle.
function encodeMask({ width, height, isSolid }, size = 1) {
    const mask = blank(width, height), from = (at, middle) => middle + (at - middle) / size;
    for (let y = 0, at = 0; y < height; y++)
        for (let x = 0; x < width; x++, at += 4)
            if (isSolid(from(x, width / 2), from(y, height / 2))) mask.data.fill(255, at, at + 4);
    return encode(mask).toString('base64');
}

/// Further pictures on maps whose transparent parts don't react to touches, and the scale of their shape: the game
/// shows some shapes at twice their size.
const OTHER_PICTURES = {
    mapLevel: ['mapLevelPassed', 0.75],
    mapBottomBar: ['bars/bottomBarSupport'],
    liveOpsMapLevelCart: ['liveopsEx/cart_resetLevelButtonCurrentCart'],
    liveOpsMapLevelCave: ['liveopsEx/cave_resetLevel', 0.5],
};

export const picturesWithHitAreas = () => [
    ...WORLDS.flatMap(({ gate, house }) => [...house.map(number => `poi${number}`), ...gate.map(number => `lock${number}Closed`)]),
    ...Object.values(OTHER_PICTURES).map(([picture]) => picture),
];

/// The position of the sign that calls the player to a house or gate, relative to the corner of the picture. It is
/// above the picture if there is enough ground. Otherwise it is as close to that as possible without covering a level
/// that the player can have reached by then.
function signPosition(node, nodes, middle, top) {
    const corner = pictureCorner(node), usual = [middle, Math.max(top - 40, 52 - corner.y)];
    const levels = nodes.filter(({ kind, zone }) => kind === 'level' && zone <= node.zone);
    const isFree = ([x, y]) => levels.every(level => Math.abs(corner.x + x - level.x) > 70 || Math.abs(corner.y + y - level.y) > 78);
    // a sign below its usual position hides the roof
    const awayOf = ([x, y]) => Math.hypot(x - usual[0], Math.max(usual[1] - y, 2 * (y - usual[1])));
    const [x, y] = positionsAround(usual, 72).filter(isFree).sort((a, b) => awayOf(a) - awayOf(b))[0] ?? usual;
    return { x, y };
}

/// Makes the rows of the table HIT_AREAS and the records of the layout "MapOffsets". For each world, `worlds` has its
/// nodes and the part of its ground that the bars of the screen don't always hide.
export async function hitAreasAndOffsets(art, definitions, out, worlds) {
    const areas = [], offsets = {}, add = (name, shape, size) => areas.push({ name, data: encodeMask(shape, size) });
    for (const { world, gate, house } of WORLDS) {
        const { nodes, free } = worlds[world - 1];
        for (const number of house) {
            const shape = await readShape(art, `poi${number}`, definitions, out), { top } = shape;
            add(`poi${number}`, withoutGaps(shape));
            const node = nodes.find(({ kind, number: own }) => kind === 'house' && own === number), corner = pictureCorner(node);
            const slots = placeItemBox(node, nodes, corner.y - node.y + top, free);
            offsets[`poi${number}`] = {
                center: { x: 84, y: 110 },
                tooltip: { x: node.x - corner.x + slots.x, y: node.y - corner.y + slots.y, scaleX: slots.size, scaleY: slots.size },
                sign: signPosition(node, nodes, 84, top),
            };
        }
        for (const number of gate) {
            const shape = await readShape(art, `lock${number}Closed`, definitions, out);
            const node = nodes.find(({ kind, number: own }) => kind === 'gate' && own === number);
            add(`lock${number}`, withoutGaps(shape));
            offsets[`lock${number}`] = { center: { x: 118, y: 104 }, sign: signPosition(node, nodes, 118, shape.top) };
        }
    }
    for (const [name, [picture, size]] of Object.entries(OTHER_PICTURES)) add(name, await readShape(art, picture, definitions, out), size);
    return { areas, offsets };
}
