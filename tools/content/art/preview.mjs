// Draws pictures side by side into one PNG file, to see them as they will look in the game before they are in an atlas:
//   node tools/content/art/preview.mjs SHEET.png [--scale N] NAME|FOLDER/ ...
// Names are those of files in content/art, without ".svg". At scale 1 the width of an upright screen is 768 pixels.
import fs from 'fs';
import os from 'os';
import path from 'path';
import { fileURLToPath } from 'url';
import { steps as fontSteps } from '../fonts.mjs';
import { errorLines, Mistake } from '../mistake.mjs';
import { iconStep } from './icons.mjs';
import { picturesIn } from './atlasList.mjs';
import { encode } from './png.mjs';
import { Definitions, draw, render } from './svg.mjs';

const SHEET_WIDTH = 1400, GAP = 20, LABEL_HEIGHT = 34;
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../..');
const art = path.join(root, 'content/art'), out = path.join(root, 'build/sheet');

/// The SVG code of the sheet: rows of pictures, each with its name, on the colour of the sea.
function sheetOf(pictures) {
    let x = GAP, y = GAP, rowHeight = 0, body = '';
    for (const { name, picture } of pictures) {
        const { width, height } = picture, cellWidth = Math.max(width, 7.4 * name.length);
        if (x > GAP && x + cellWidth + GAP > SHEET_WIDTH) [x, y, rowHeight] = [GAP, y + rowHeight + LABEL_HEIGHT, 0];
        const left = Math.round(x + (cellWidth - width) / 2), png = encode(picture, false).toString('base64');
        body += `<image x="${left}" y="${y}" width="${width}" height="${height}" href="data:image/png;base64,${png}"/>
<text x="${x + cellWidth / 2}" y="${y + height + 15}">${name}</text>`;
        [x, rowHeight] = [x + cellWidth + GAP, Math.max(rowHeight, height)];
    }
    return `<svg xmlns="http://www.w3.org/2000/svg" width="${SHEET_WIDTH}" height="${y + rowHeight + LABEL_HEIGHT}">
<rect width="100%" height="100%" fill="#47B0BA"/>
<g font-family="Kelmara Text" font-size="13" fill="#063A50" text-anchor="middle">${body}</g></svg>`;
}

async function makeFontsAndIcons() {
    for (const step of [...fontSteps(), iconStep]) {
        if (step.targets.every(file => fs.existsSync(path.join(out, file)))) continue;
        for (const file of step.targets) fs.mkdirSync(path.dirname(path.join(out, file)), { recursive: true });
        await step.make(out);
    }
}

/// Draws the pictures of these names at the same time. Returns [{ name, picture }].
async function drawAll(names, scale) {
    const pictures = names.map(name => ({ name, file: path.join(art, `${name}.svg`) }));
    for (const { file } of pictures)
        if (!fs.existsSync(file)) throw new Mistake(file, 0, 'is missing; draw it or correct the name');

    await makeFontsAndIcons();
    const definitions = new Definitions(art), waiting = [...pictures];
    await Promise.all(os.cpus().map(async () => {
        for (let next; (next = waiting.shift());) next.picture = await draw(next.file, scale, definitions, out);
    }));
    return pictures;
}

async function main([target, ...names]) {
    const scaleIndex = names.indexOf('--scale'), scale = scaleIndex < 0 ? 1 : Number(names.splice(scaleIndex, 2)[1]);
    const pictureNames = names.flatMap(name => (name.endsWith('/') ? picturesIn(art, name.slice(0, -1)) : name));
    if (!pictureNames.length) throw new Mistake(art, 0, 'write the name of the PNG file to make, then pictures or folders of content/art, such as panels/okButton or tovels/');
    fs.writeFileSync(target, encode(await render(sheetOf(await drawAll(pictureNames, scale)), 1, out)));
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url))
    await main(process.argv.slice(2)).catch(error => {
        console.error(errorLines(error, path.join(root, 'content'), 'sheet').join('\n'));
        process.exit(1);
    });
