// The things that can stand on a map: those that all pictures share, and the icons of the package.
import path from 'path';
import { Resvg } from '@resvg/resvg-js';
import { icon } from '../art/icons.mjs';
import { Definitions } from '../art/svg.mjs';

let definitions, folder;
const icons = new Map(), rooms = new Map();

/// Before all else: where the things are defined, and where the compiler has noted the icons' places.
export function openKit(content, out) {
    definitions = new Definitions(path.join(content, 'art'));
    folder = out;
    icons.clear();
    rooms.clear();
}

/// What a map names as "thing haystack" or "thing icon:cat".
export function isThing(reference) {
    const name = reference.replace('thing ', '');
    return Boolean(name.startsWith('icon:') ? icon(folder, name.slice(5)) : definitions.get(name));
}

/// An icon without its filters, since a filter needs a layer as large as the map.
function plainIcon(name) {
    const drawing = icon(folder, name);
    if (!drawing) throw Error(`no icon is called "${name}"`);
    return drawing.replace(/<filter.*?<\/filter>/gs, '').replace(/ filter="[^"]*"/g, '');
}

/// The id of a thing. "icon:cat" is an icon, 64 units large, that stands on the ground as everything does.
export function idOf(thing) {
    const id = thing.replace(':', '-');
    if (thing.startsWith('icon:') && !icons.has(id))
        icons.set(id, `<g id="${id}"><ellipse cx="6" cy="0" rx="28" ry="7" fill="#12304A" opacity=".2"/>`
            + `<g transform="translate(-32 -61) scale(2)">${plainIcon(thing.slice(5))}</g></g>`);
    return id;
}

/// What is named in `xml`, with everything that this needs in turn.
export function definitionsFor(xml) {
    const own = [...icons].filter(([id]) => xml.includes(`"#${id}"`)).map(([, drawing]) => drawing);
    const shared = [...definitions.usedBy(xml).values()].map(part => part.xml.trim());
    return [...own, ...shared].join('\n').replace(/<use([^>]*?)\shref="icon:([^"]+)"([^>]*?)\/>/g, (_, before, name, after) => {
        const [x, y, width] = ['x', 'y', 'width'].map(key => numberIn(before + after, key));
        return `<g transform="translate(${x} ${y}) scale(${width / 32})">${plainIcon(name)}</g>`;
    });
}
const numberIn = (xml, key) => Number(new RegExp(`\\s${key}="([^"]*)"`).exec(xml)?.[1] ?? 0);

/// The room that a thing takes on the map when it stands at x, y.
export function roomAt(thing, x, y, size) {
    if (!rooms.has(thing)) rooms.set(thing, measure(thing));
    const [left, top, right, bottom] = rooms.get(thing);
    return [x + left * size, y + top * size, x + right * size, y + bottom * size];
}

/// Left, top, right and bottom of a thing without its shadow and glow.
function measure(thing) {
    const use = `<use href="#${idOf(thing)}"/>`, links = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"';
    const drawing = new Resvg(`<svg ${links} width="600" height="600" viewBox="-300 -450 600 600"><defs>${definitionsFor(use)}</defs>${use}</svg>`,
        { font: { loadSystemFonts: false } });
    const { width, height, pixels } = drawing.render();
    let [left, top, right, bottom] = [width, height, 0, 0];
    for (let y = 0; y < height; y++)
        for (let x = 0; x < width; x++) {
            if (pixels[4 * (y * width + x) + 3] < 153) continue;
            [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x + 1), Math.max(bottom, y + 1)];
        }
    return [left - 300, top - 450, right - 300, bottom - 450];
}
