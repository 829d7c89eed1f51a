// Which parts of a picture take touches, and where the game puts things beside it.
import path from 'path';
import { blank, encode } from '../art/png.mjs';
import { draw, frameOf } from '../art/svg.mjs';
import { WORLDS } from '../levels/world.mjs';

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

/// The table HIT_AREAS, and the places beside houses and gates: layout "MapOffsets".
export async function shapesOfNodes(art, definitions, out) {
    const areas = [], offsets = {}, add = (name, shape, size) => areas.push({ name, data: maskOf(shape, size) });
    for (const { gate, house } of WORLDS) {
        for (const number of house) {
            const shape = await shapeOf(art, `poi${number}`, definitions, out), { top } = shape;
            add(`poi${number}`, shape);
            offsets[`poi${number}`] = { center: { x: 84, y: 110 }, tooltip: { x: 84, y: top }, sign: { x: 84, y: top - 40 } };
        }
        for (const number of gate) {
            const shape = await shapeOf(art, `lock${number}Closed`, definitions, out);
            add(`lock${number}`, shape);
            offsets[`lock${number}`] = { center: { x: 118, y: 104 }, sign: { x: 118, y: shape.top - 40 } };
        }
    }
    for (const [name, [picture, size]] of Object.entries(OTHERS)) add(name, await shapeOf(art, picture, definitions, out), size);
    return { areas, offsets };
}
