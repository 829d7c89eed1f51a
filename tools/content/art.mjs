// Draws the pictures of content/art and packs them into atlases, as content/atlases.json says.
import fs from 'fs';
import path from 'path';
import { iconStep } from './art/icons.mjs';
import { readAtlasList } from './art/atlasList.mjs';
import { packPictures } from './art/packing.mjs';
import { blank, decode, encode } from './art/png.mjs';
import { saveJpeg, savePng } from './art/save.mjs';
import { Definitions, draw, sizeOf } from './art/svg.mjs';

const GRAPHICS_FOLDER = 'assets/graphics/mobile';

const drawnFileOf = (name, scale) => `parts/art/${name}@${scale}.png`;

function drawingStep(definitions, file, { name, scale, target, save }) {
    const { sources, settings, uses } = definitions.stepInputs(fs.readFileSync(file, 'utf8'));
    return {
        name,
        sources: [file, ...sources],
        settings: { scale, ...settings },
        uses,
        targets: [target],
        make: async out => save(await draw(file, scale, definitions, out), path.join(out, target)),
    };
}

const saveDrawnFile = (picture, file) => fs.writeFileSync(file, encode(picture, false));

const whiteRegion = { name: 'white', picture: { ...blank(4, 4), data: new Uint8Array(64).fill(255) } };

function atlasStep(art, atlasList, { name: atlas, scale, pictures: names }) {
    const targets = [`${GRAPHICS_FOLDER}/${atlas}.png`, `${GRAPHICS_FOLDER}/${atlas}.xml`];
    return {
        name: `atlas ${atlas}`,
        sources: [],
        settings: { scale, names },
        uses: names.map(name => drawnFileOf(name, scale)),
        targets,
        make: async out => {
            const readDrawnFile = name => decode(fs.readFileSync(path.join(out, drawnFileOf(name, scale))));
            const packed = packPictures([whiteRegion, ...names.map(name => ({ name, picture: readDrawnFile(name) }))]);
            if (!packed) throw atlasList.mistake(atlas, 'does not fit on 2048 by 2048 pixels; put pictures into another atlas or lower its scale');
            const regions = Object.entries(packed.places).map(([name, place]) => {
                const { grid } = name === whiteRegion.name ? {} : sizeOf(path.join(art, `${name}.svg`));
                const values = Object.entries({ name, ...place, ...(grid && { grid }) });
                return `  <region ${values.map(([key, value]) => `${key}="${value}"`).join(' ')}/>\n`;
            });
            const xml = `<atlas image="${atlas}.png" scale="${scale}">\n${regions.join('')}</atlas>\n`;
            fs.writeFileSync(path.join(out, targets[0]), encode(packed.page));
            fs.writeFileSync(path.join(out, targets[1]), xml);
        },
    };
}

export function steps(content) {
    const art = path.join(content, 'art'), atlasList = readAtlasList(content), definitions = new Definitions(art);
    const fileOf = picture => path.join(art, `${picture}.svg`), drawingSteps = new Map(), mistakes = definitions.mistakes();
    if (mistakes.length) throw new AggregateError(mistakes);
    for (const { scale, pictures } of atlasList.atlases)
        for (const picture of pictures) {
            const target = drawnFileOf(picture, scale);
            drawingSteps.set(target, drawingStep(definitions, fileOf(picture), { name: `picture ${picture} at ${scale}`, scale, target, save: saveDrawnFile }));
        }
    // Pictures with a file of their own are the largest. They come first, so that at the end no core waits for one of
    // them.
    const files = atlasList.files.map(({ target, picture, scale }) =>
        drawingStep(definitions, fileOf(picture), { name: `file ${target}`, scale, target, save: target.endsWith('.png') ? savePng : saveJpeg }));
    const atlases = atlasList.atlases.map(atlas => atlasStep(art, atlasList, atlas));
    return [iconStep, ...files, ...drawingSteps.values(), ...atlases];
}
