// Draws the lights of worlds into a PNG file: the whole pictures, and what a phone shows that is held upright.
//   node tools/content/lights/preview.mjs LIGHTS.png [WORLD …]      all worlds if none is named
import fs from 'fs';
import os from 'os';
import path from 'path';
import { fileURLToPath } from 'url';
import { encode } from '../art/png.mjs';
import { Definitions, render } from '../art/svg.mjs';
import { WORLDS } from '../levels/world.mjs';
import { drawLight, LIGHTS } from '../lights.mjs';
import { errorLines } from '../mistake.mjs';

const SCALE = 0.25, GAP = 8, [WIDTH, HEIGHT] = [2048 * SCALE, 1536 * SCALE], PHONE_WIDTH = HEIGHT * 9 / 16;
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../..');
const content = path.join(root, 'content'), out = path.join(root, 'build/content');

async function main([file, ...worlds]) {
    const definitions = new Definitions(path.join(content, 'art'));
    const rows = worlds.length ? worlds.map(Number) : WORLDS.map(({ world }) => world), [columnWidth, rowHeight] = [WIDTH + PHONE_WIDTH + 3 * GAP, HEIGHT + GAP];
    const pictures = rows.flatMap((world, row) => LIGHTS.map((light, column) => ({ world, light, x: column * columnWidth, y: row * rowHeight })));
    const waiting = [...pictures];
    await Promise.all(os.cpus().map(async () => {
        for (let next; (next = waiting.shift());) next.picture = await drawLight(next.world, next.light, SCALE, definitions, out);
    }));
    const body = pictures.map(({ picture, x, y }, i) => `<image id="p${i}" x="${x}" y="${y}" width="${WIDTH}" height="${HEIGHT}" href="data:image/png;base64,${encode(picture, false).toString('base64')}"/>
<svg x="${x + WIDTH + GAP}" y="${y}" width="${PHONE_WIDTH}" height="${HEIGHT}" viewBox="${x + (WIDTH - PHONE_WIDTH) / 2} ${y} ${PHONE_WIDTH} ${HEIGHT}"><use href="#p${i}"/></svg>`);
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${4 * columnWidth}" height="${rows.length * rowHeight}">${body.join('')}</svg>`;
    fs.writeFileSync(file, encode(await render(svg, 1, out)));
}

await main(process.argv.slice(2)).catch(error => {
    console.error(errorLines(error, content, 'lights').join('\n'));
    process.exit(1);
});
