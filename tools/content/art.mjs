// Draws the pictures of content/art and lays them into atlases, as content/atlases.json says.
import fs from 'fs';
import path from 'path';
import { iconStep } from './art/icons.mjs';
import { readList } from './art/list.mjs';
import { layOut } from './art/packing.mjs';
import { blank, decode, encode } from './art/png.mjs';
import { saveJpeg, savePng } from './art/save.mjs';
import { Definitions, draw, frameOf } from './art/svg.mjs';

const GRAPHICS = 'assets/graphics/mobile';

const partOf = (name, scale) => `parts/art/${name}@${scale}.png`;

function drawingStep(definitions, file, { name, scale, target, save }) {
    const { sources, settings, uses } = definitions.needsOf(fs.readFileSync(file, 'utf8'));
    return {
        name,
        sources: [file, ...sources],
        settings: { scale, ...settings },
        uses,
        targets: [target],
        make: async out => save(await draw(file, scale, definitions, out), path.join(out, target)),
    };
}

const savePart = (picture, file) => fs.writeFileSync(file, encode(picture, false));

const white = { name: 'white', picture: { ...blank(4, 4), data: new Uint8Array(64).fill(255) } };

function atlasStep(art, list, { name: atlas, scale, pictures: names }) {
    const targets = [`${GRAPHICS}/${atlas}.png`, `${GRAPHICS}/${atlas}.xml`];
    return {
        name: `atlas ${atlas}`,
        sources: [],
        settings: { scale, names },
        uses: names.map(name => partOf(name, scale)),
        targets,
        make: async out => {
            const read = name => decode(fs.readFileSync(path.join(out, partOf(name, scale))));
            const laid = layOut([white, ...names.map(name => ({ name, picture: read(name) }))]);
            if (!laid) throw list.mistake(atlas, 'does not fit on 2048 by 2048 pixels; put pictures into another atlas or lower its scale');
            const regions = Object.entries(laid.places).map(([name, place]) => {
                const { grid } = name === white.name ? {} : frameOf(path.join(art, `${name}.svg`));
                const values = Object.entries({ name, ...place, ...(grid && { grid }) });
                return `  <region ${values.map(([key, value]) => `${key}="${value}"`).join(' ')}/>\n`;
            });
            const xml = `<atlas image="${atlas}.png" scale="${scale}">\n${regions.join('')}</atlas>\n`;
            fs.writeFileSync(path.join(out, targets[0]), encode(laid.page));
            fs.writeFileSync(path.join(out, targets[1]), xml);
        },
    };
}

export function steps(content) {
    const art = path.join(content, 'art'), list = readList(content), definitions = new Definitions(art);
    const fileOf = picture => path.join(art, `${picture}.svg`), parts = new Map(), mistakes = definitions.mistakes();
    if (mistakes.length) throw new AggregateError(mistakes);
    for (const { scale, pictures } of list.atlases)
        for (const picture of pictures) {
            const target = partOf(picture, scale);
            parts.set(target, drawingStep(definitions, fileOf(picture), { name: `picture ${picture} at ${scale}`, scale, target, save: savePart }));
        }
    // Single pictures are the largest: begun first, they keep no core waiting at the end.
    const files = list.files.map(({ target, picture, scale }) =>
        drawingStep(definitions, fileOf(picture), { name: `file ${target}`, scale, target, save: target.endsWith('.png') ? savePng : saveJpeg }));
    const atlases = list.atlases.map(atlas => atlasStep(art, list, atlas));
    return [iconStep, ...files, ...parts.values(), ...atlases];
}
