// How much of a map the guide of a world covers.
import fs from 'fs';
import path from 'path';
import { guidesIn } from '../art/guides.mjs';
import { Definitions, draw } from '../art/svg.mjs';
import { lineAt, Mistake } from '../mistake.mjs';

const SIZE = 0.6, FEET = [190, 292]; // as the clip "idle" of Zone1 shows the drawing
const CELL = 12; // units of the map

const worldsOf = content => path.join(content, 'characters/worlds.json');
function drawingOf(content, world) {
    const worlds = fs.readFileSync(worldsOf(content), 'utf8'), name = JSON.parse(worlds)[world - 1];
    const file = path.join(content, 'characters', `${name}.svg`);
    if (fs.existsSync(file)) return file;
    throw new Mistake(worldsOf(content), lineAt(worlds, worlds.indexOf(`"${name}"`)), `no guide is called "${name}"; draw content/characters/${name}.svg`);
}
const pictureOf = file => `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="332" viewBox="0 0 400 332">`
    + `<use href="bird:${path.basename(file, '.svg')}/idle" x="0" y="0" width="400"/></svg>`;

/// The files that tell.
export const guideSources = (content, world) =>
    [worldsOf(content), ...guidesIn(pictureOf(drawingOf(content, world)), path.join(content, 'art'))];

/// He stands at the right of a node and looks left at it: rectangles around his feet, one below the other.
export async function silhouetteOf(content, out, world) {
    const file = drawingOf(content, world), definitions = new Definitions(path.join(content, 'art'));
    const { width, height, data } = await draw(file, SIZE / CELL, definitions, out, pictureOf(file));
    const right = FEET[0] * SIZE, top = -FEET[1] * SIZE; // the drawing looks right
    return Array.from({ length: height }, (_, y) => {
        const solid = Array.from({ length: width }, (_, x) => x).filter(x => data[4 * (y * width + x) + 3] > 100);
        return solid.length ? [right - (solid.at(-1) + 1) * CELL, top + y * CELL, right - solid[0] * CELL, top + (y + 1) * CELL] : [];
    }).filter(row => row.length);
}
