// The icons of the package @iconify-json/fluent-emoji. Its one file is so large that each icon's place in it is noted
// once.
import fs from 'fs';
import path from 'path';
import { createRequire } from 'module';

const require = createRequire(import.meta.url);
const packaged = require.resolve('@iconify-json/fluent-emoji/icons.json');

export const ICONS = 'parts/icons.json';

export const iconStep = {
    name: 'icons',
    sources: [require.resolve('@iconify-json/fluent-emoji/package.json')],
    targets: [ICONS],
    make: async out => {
        const text = fs.readFileSync(packaged, 'latin1'), places = {};
        for (const found of text.matchAll(/\n\t\t"([\w-]+)": \{\n\t\t\t"body": /g)) {
            const from = found.index + found[0].length;
            places[found[1]] = [from, text.indexOf('\n', from) - from];
        }
        if (!places.bomb) throw Error(`${packaged} is not written as before: see tools/content/art/icons.mjs`);
        fs.writeFileSync(path.join(out, ICONS), JSON.stringify(places));
    },
};

let places;
/// The drawing of an icon, 32 by 32, its ids made its own; nothing if there is none of that name.
export function icon(out, name) {
    places ??= JSON.parse(fs.readFileSync(path.join(out, ICONS), 'utf8'));
    if (!Object.hasOwn(places, name)) return undefined;
    const [from, length] = places[name], body = Buffer.alloc(length), file = fs.openSync(packaged);
    fs.readSync(file, body, 0, length, from);
    fs.closeSync(file);
    const drawing = JSON.parse(body.toString().replace(/,$/, ''));
    return drawing.replace(/(\sid="|url\(#|href="#)/g, `$1${name}-`);
}
