// The icons of the package @iconify-json/fluent-emoji. They are all in one JSON file, which is too large to be parsed
// for each picture. So one step writes down at which position of the file each icon begins.
import fs from 'fs';
import path from 'path';
import { createRequire } from 'module';

const require = createRequire(import.meta.url);
const ICON_FILE = require.resolve('@iconify-json/fluent-emoji/icons.json');

export const ICON_POSITIONS_FILE = 'parts/icons.json';

export const iconStep = {
    name: 'icons',
    sources: [require.resolve('@iconify-json/fluent-emoji/package.json')],
    targets: [ICON_POSITIONS_FILE],
    make: async out => {
        const text = fs.readFileSync(ICON_FILE, 'latin1'), iconPositions = {};
        for (const found of text.matchAll(/\n\t\t"([\w-]+)": \{\n\t\t\t"body": /g)) {
            const from = found.index + found[0].length;
            iconPositions[found[1]] = [from, text.indexOf('\n', from) - from];
        }
        if (!iconPositions.bomb) throw Error(`${ICON_FILE} has a new format; correct the search in tools/content/art/icons.mjs`);
        fs.writeFileSync(path.join(out, ICON_POSITIONS_FILE), JSON.stringify(iconPositions));
    },
};

/// The icons' filter for inner shadows leaves jagged edges. It is replaced by one that draws the shadow on top of the
/// shape, cut to the shape. That looks smooth and takes half the time.
const INNER_SHADOW = new RegExp('<feColorMatrix in="SourceAlpha" result="hardAlpha"[^>]*/>'
    + '<feOffset([^>]*/>(?:<feGaussianBlur[^>]*>)?)'
    + '<feComposite in2="hardAlpha" k2="-1" k3="1" operator="arithmetic"/>'
    + '<feColorMatrix values="([^"]*) 0 0 0 ([\\d.]+) 0"/><feBlend ', 'g');
const INNER_SHADOW_REPLACEMENT = '<feOffset in="SourceAlpha"$1<feColorMatrix values="$2 0 0 0 -$3 $3"/><feComposite operator="atop" ';

let iconPositions;
/// The SVG code of an icon, 32 by 32 units large, or undefined if there is no such icon. Its ids begin with the icon's
/// name, so that two icons in one picture don't clash.
export function iconSvg(out, name) {
    iconPositions ??= JSON.parse(fs.readFileSync(path.join(out, ICON_POSITIONS_FILE), 'utf8'));
    if (!Object.hasOwn(iconPositions, name)) return undefined;
    const [from, length] = iconPositions[name], body = Buffer.alloc(length), file = fs.openSync(ICON_FILE);
    fs.readSync(file, body, 0, length, from);
    fs.closeSync(file);
    const drawing = JSON.parse(body.toString().replace(/,$/, ''));
    return drawing.replace(/(\sid="|url\(#|href="#)/g, `$1${name}-`).replace(INNER_SHADOW, INNER_SHADOW_REPLACEMENT);
}
