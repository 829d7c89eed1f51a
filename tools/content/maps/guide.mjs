// Finds the area that the guide of a world covers on its map.
import fs from 'fs';
import path from 'path';
import { guideFilesIn } from '../art/guides.mjs';
import { Definitions, draw } from '../art/svg.mjs';
import { lineAt, Mistake } from '../mistake.mjs';

const GUIDE_SCALE = 0.6, FEET = [190, 292]; // scale of the drawing and position of its feet in the clip "idle" of Zone1
const CELL_SIZE = 12; // units of the map

const worldsOf = content => path.join(content, 'characters/worlds.json');
function drawingOf(content, world) {
    const worlds = fs.readFileSync(worldsOf(content), 'utf8'), name = JSON.parse(worlds)[world - 1];
    const file = path.join(content, 'characters', `${name}.svg`);
    if (fs.existsSync(file)) return file;
    throw new Mistake(worldsOf(content), lineAt(worlds, worlds.indexOf(`"${name}"`)), `no guide is called "${name}"; draw content/characters/${name}.svg`);
}
const pictureOf = file => `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="332" viewBox="0 0 400 332">`
    + `<use href="bird:${path.basename(file, '.svg')}/idle" x="0" y="0" width="400"/></svg>`;

/// The files on which the guide's shape depends.
export const guideSources = (content, world) =>
    [worldsOf(content), ...guideFilesIn(pictureOf(drawingOf(content, world)), path.join(content, 'art'))];

/// The shape of a guide that stands to the right of a node and looks left at it, as rectangles one below the other,
/// relative to his feet.
export async function silhouetteOf(content, out, world) {
    const file = drawingOf(content, world), definitions = new Definitions(path.join(content, 'art'));
    const { width, height, data } = await draw(file, GUIDE_SCALE / CELL_SIZE, definitions, out, pictureOf(file));
    // the drawing looks to the right, so it is mirrored
    const right = FEET[0] * GUIDE_SCALE, top = -FEET[1] * GUIDE_SCALE;
    return Array.from({ length: height }, (_, y) => {
        const solid = Array.from({ length: width }, (_, x) => x).filter(x => data[4 * (y * width + x) + 3] > 100);
        return solid.length ? [right - (solid.at(-1) + 1) * CELL_SIZE, top + y * CELL_SIZE, right - solid[0] * CELL_SIZE, top + (y + 1) * CELL_SIZE] : [];
    }).filter(row => row.length);
}
