// Shows pictures side by side as they will look in the game, before they are in any atlas:
//   node tools/content/art/sheet.mjs SHEET.png [--scale N] NAME|FOLDER/ ...
// Names are those of content/art, without ".svg". Scale 1 shows them at 768 pixels for the width of an upright stage.
import fs from 'fs';
import os from 'os';
import path from 'path';
import { fileURLToPath } from 'url';
import { steps as fontSteps } from '../fonts.mjs';
import { linesOf, Mistake } from '../mistake.mjs';
import { iconStep } from './icons.mjs';
import { picturesIn } from './list.mjs';
import { encode } from './png.mjs';
import { Definitions, draw, render } from './svg.mjs';

const WIDTH = 1400, GAP = 20, LABEL = 34;
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../..');
const art = path.join(root, 'content/art'), out = path.join(root, 'build/sheet');

/// Rows of pictures on the colour of the sea, each with its name.
function sheetOf(pictures) {
    let x = GAP, y = GAP, tall = 0, body = '';
    for (const { name, picture } of pictures) {
        const { width, height } = picture, cell = Math.max(width, 7.4 * name.length);
        if (x > GAP && x + cell + GAP > WIDTH) [x, y, tall] = [GAP, y + tall + LABEL, 0];
        const left = Math.round(x + (cell - width) / 2), png = encode(picture, false).toString('base64');
        body += `<image x="${left}" y="${y}" width="${width}" height="${height}" href="data:image/png;base64,${png}"/>
<text x="${x + cell / 2}" y="${y + height + 15}">${name}</text>`;
        [x, tall] = [x + cell + GAP, Math.max(tall, height)];
    }
    return `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${y + tall + LABEL}">
<rect width="100%" height="100%" fill="#47B0BA"/>
<g font-family="Kelmara Text" font-size="13" fill="#063A50" text-anchor="middle">${body}</g></svg>`;
}

async function prepare() {
    for (const step of [...fontSteps(), iconStep]) {
        if (step.targets.every(file => fs.existsSync(path.join(out, file)))) continue;
        for (const file of step.targets) fs.mkdirSync(path.dirname(path.join(out, file)), { recursive: true });
        await step.make(out);
    }
}

/// Draws pictures by their names, all at once: [{ name, picture }].
async function drawAll(names, scale) {
    const pictures = names.map(name => ({ name, file: path.join(art, `${name}.svg`) }));
    for (const { file } of pictures)
        if (!fs.existsSync(file)) throw new Mistake(file, 0, 'is missing; draw it or correct the name');

    await prepare();
    const definitions = new Definitions(art), waiting = [...pictures];
    await Promise.all(os.cpus().map(async () => {
        for (let next; (next = waiting.shift());) next.picture = await draw(next.file, scale, definitions, out);
    }));
    return pictures;
}

async function main([target, ...names]) {
    const at = names.indexOf('--scale'), scale = at < 0 ? 1 : Number(names.splice(at, 2)[1]);
    const wanted = names.flatMap(name => (name.endsWith('/') ? picturesIn(art, name.slice(0, -1)) : name));
    if (!wanted.length) throw new Mistake(art, 0, 'name the sheet to write, then pictures or folders of this folder');
    fs.writeFileSync(target, encode(await render(sheetOf(await drawAll(wanted, scale)), 1, out)));
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url))
    await main(process.argv.slice(2)).catch(error => {
        console.error(linesOf(error, path.join(root, 'content'), 'sheet').join('\n'));
        process.exit(1);
    });
