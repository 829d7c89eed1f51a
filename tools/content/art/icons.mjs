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

/// The icons cut an inner shadow out of a shape without soft edges, which leaves them jagged. Here the shadow lies on
/// the shape and shows only where that is; it also takes half the time.
const INNER_SHADOW = new RegExp('<feColorMatrix in="SourceAlpha" result="hardAlpha"[^>]*/>'
    + '<feOffset([^>]*/>(?:<feGaussianBlur[^>]*>)?)'
    + '<feComposite in2="hardAlpha" k2="-1" k3="1" operator="arithmetic"/>'
    + '<feColorMatrix values="([^"]*) 0 0 0 ([\\d.]+) 0"/><feBlend ', 'g');
const OVERLAY = '<feOffset in="SourceAlpha"$1<feColorMatrix values="$2 0 0 0 -$3 $3"/><feComposite operator="atop" ';

let places;
/// The drawing of an icon, 32 by 32, its ids made its own; nothing if there is none of that name.
export function icon(out, name) {
    places ??= JSON.parse(fs.readFileSync(path.join(out, ICONS), 'utf8'));
    if (!Object.hasOwn(places, name)) return undefined;
    const [from, length] = places[name], body = Buffer.alloc(length), file = fs.openSync(packaged);
    fs.readSync(file, body, 0, length, from);
    fs.closeSync(file);
    const drawing = JSON.parse(body.toString().replace(/,$/, ''));
    return drawing.replace(/(\sid="|url\(#|href="#)/g, `$1${name}-`).replace(INNER_SHADOW, OVERLAY);
}
