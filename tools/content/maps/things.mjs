// The things with which maps are decorated: the definitions of things.svg and defs.svg, and the icons of the package.
import path from 'path';
import { Resvg } from '@resvg/resvg-js';
import { iconSvg } from '../art/icons.mjs';
import { Definitions } from '../art/svg.mjs';

let definitions, outputFolder;
const icons = new Map(), knownBounds = new Map();

/// Has to be called first. Reads the definitions, and remembers the output folder with the list of icons.
export function loadThings(content, out) {
    definitions = new Definitions(path.join(content, 'art'));
    outputFolder = out;
    icons.clear();
    knownBounds.clear();
}

/// Whether a reference of a map's description, such as "thing haystack" or "thing icon:cat", names an existing thing.
export function isThing(reference) {
    const name = reference.replace('thing ', '');
    return Boolean(name.startsWith('icon:') ? iconSvg(outputFolder, name.slice(5)) : definitions.get(name));
}

/// The SVG code of an icon without its filters: with a filter, resvg needs a layer as large as the whole map.
function plainIcon(name) {
    const drawing = iconSvg(outputFolder, name);
    if (!drawing) throw Error(`no icon is called "${name}"`);
    return drawing.replace(/<filter.*?<\/filter>/gs, '').replace(/ filter="[^"]*"/g, '');
}

/// The id of a thing in the map's SVG code. An icon such as "icon:cat" becomes a definition with a shadow, 64 units
/// large, with its foot at 0,0 like all things.
export function idOf(thing) {
    const id = thing.replace(':', '-');
    if (thing.startsWith('icon:') && !icons.has(id))
        icons.set(id, `<g id="${id}"><ellipse cx="6" cy="0" rx="28" ry="7" fill="#12304A" opacity=".2"/>`
            + `<g transform="translate(-32 -61) scale(2)">${plainIcon(thing.slice(5))}</g></g>`);
    return id;
}

/// All definitions that SVG code uses, directly or through other definitions.
export function definitionsFor(xml) {
    const own = [...icons].filter(([id]) => xml.includes(`"#${id}"`)).map(([, drawing]) => drawing);
    const shared = [...definitions.usedBy(xml).values()].map(part => part.xml.trim());
    return [...own, ...shared].join('\n').replace(/<use([^>]*?)\shref="icon:([^"]+)"([^>]*?)\/>/g, (_, before, name, after) => {
        const [x, y, width] = ['x', 'y', 'width'].map(key => numberIn(before + after, key));
        return `<g transform="translate(${x} ${y}) scale(${width / 32})">${plainIcon(name)}</g>`;
    });
}
const numberIn = (xml, key) => Number(new RegExp(`\\s${key}="([^"]*)"`).exec(xml)?.[1] ?? 0);

/// The bounds of a thing (left, top, right, bottom) whose foot stands at x, y.
export function boundsOfThing(thing, x, y, size) {
    if (!knownBounds.has(thing)) knownBounds.set(thing, measureBounds(thing));
    const [left, top, right, bottom] = knownBounds.get(thing);
    return [x + left * size, y + top * size, x + right * size, y + bottom * size];
}

/// Renders a thing to find its bounds, without its shadow and glow.
function measureBounds(thing) {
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
