// Draws the pictures of content/art and lays them into atlases, as content/atlases.json says.
import fs from 'fs';
import path from 'path';
import { execFileSync } from 'child_process';
import { createHash } from 'crypto';
import { guidesIn } from './art/guides.mjs';
import { ICONS, iconStep } from './art/icons.mjs';
import { layOut } from './art/packing.mjs';
import { blank, decode, encode } from './art/png.mjs';
import { Definitions, draw, frameOf } from './art/svg.mjs';
import { FONTS } from './fonts.mjs';
import { lineAt, Mistake, readJson } from './mistake.mjs';

const GRAPHICS = 'assets/graphics/mobile';
const JPEG_QUALITY = 88;

const partOf = (name, scale) => `parts/art/${name}@${scale}.png`;

/// One step a picture and scale, so that only a changed one is drawn again.
function pictureStep(art, definitions, name, scale) {
    const file = path.join(art, `${name}.svg`), text = fs.readFileSync(file, 'utf8'), target = partOf(name, scale);
    const all = text + [...definitions.usedBy(text).values()].map(part => part.xml).join('');
    return {
        name: `picture ${name} at ${scale}`,
        sources: [file, ...guidesIn(file)],
        settings: { scale, drawn: createHash('sha1').update(all).digest('hex') },
        uses: [...(all.includes('"icon:') ? [ICONS] : []), ...(all.includes('<text') ? [FONTS] : [])],
        targets: [target],
        make: async out => {
            const picture = await draw(file, scale, definitions, out, path.join(out, FONTS));
            fs.writeFileSync(path.join(out, target), encode(picture, false));
        },
    };
}

const white = { name: 'white', picture: { ...blank(4, 4), data: new Uint8Array(64).fill(255) } };

function atlasStep(art, list, atlas, names, scale) {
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
            if (!laid) throw list.mistake(atlas, 'does not fit on 2048 by 2048 pixels; lower its scale');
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

function fileStep(target, name, scale) {
    return {
        name: `file ${target}`,
        sources: [],
        uses: [partOf(name, scale)],
        targets: [target],
        make: async out => {
            const part = path.join(out, partOf(name, scale)), file = path.join(out, target);
            if (target.endsWith('.png')) return fs.writeFileSync(file, encode(decode(fs.readFileSync(part))));
            const colours = ['-background', 'black', '-flatten', '-strip', '-sampling-factor', '4:4:4'];
            execFileSync('convert', [part, ...colours, '-quality', JPEG_QUALITY, file]);
        },
    };
}

/// content/atlases.json, with mistakes told at the line where a word stands.
class List {
    constructor(content) {
        this.file = path.join(content, 'atlases.json');
        this.text = fs.existsSync(this.file) ? fs.readFileSync(this.file, 'utf8') : '';
        const { atlases = {}, files = {} } = this.text ? readJson(this.file) : {};
        Object.assign(this, { atlases, files });
    }

    mistake(word, text) {
        const place = Math.max(0, this.text.indexOf(`"${word}"`));
        return new Mistake(this.file, lineAt(this.text, place), `"${word}" ${text}`);
    }
}

/// The names of all pictures below a folder of content/art.
export function picturesIn(art, folder) {
    const place = path.join(art, folder);
    if (!fs.existsSync(place)) return [];
    return fs.readdirSync(place, { withFileTypes: true }).flatMap(entry => {
        const name = path.posix.join(folder, entry.name);
        return entry.isDirectory() ? picturesIn(art, name) : name.endsWith('.svg') ? [name.slice(0, -4)] : [];
    }).sort();
}

export function steps(content) {
    const art = path.join(content, 'art'), list = new List(content);
    const definitions = new Definitions(path.join(art, 'defs.svg'));
    const pictures = new Map(), made = [];
    /// Adds a step with the pictures that it uses; one that names a missing picture only tells so.
    const add = (step, names, scale) => {
        const missing = names.filter(name => !fs.existsSync(path.join(art, `${name}.svg`)));
        const mistakes = missing.map(name => list.mistake(name, name.endsWith('/')
            ? 'holds no picture; draw one there or correct the name'
            : `is no picture; draw content/art/${name}.svg or correct the name`));
        if (mistakes.length) {
            const make = async () => { throw new AggregateError(mistakes); };
            return made.push({ ...step, uses: [], make });
        }
        for (const name of names) pictures.set(partOf(name, scale), pictureStep(art, definitions, name, scale));
        made.push(step);
    };
    // Single pictures are the largest: begun first, they keep no core waiting at the end.
    for (const [target, { picture, scale = 1 }] of Object.entries(list.files))
        add(fileStep(target, picture, scale), [picture], scale);
    const apart = new Set(Object.values(list.atlases).flatMap(({ pictures: named }) => named)); // named by itself
    for (const [atlas, { scale = 2, pictures: named }] of Object.entries(list.atlases)) {
        const found = named.flatMap(name => {
            const inside = name.endsWith('/') ? picturesIn(art, name.slice(0, -1)).filter(picture => !apart.has(picture)) : [];
            return inside.length ? inside : name;
        });
        const names = [...new Set(found)].sort();
        add(atlasStep(art, list, atlas, names, scale), names, scale);
    }
    return [iconStep, ...pictures.values(), ...made];
}
