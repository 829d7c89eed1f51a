// Pictures as artists write them: SVG that may use what stands in defs.svg and any icon by its name.
import fs from 'fs';
import path from 'path';
import { createHash } from 'crypto';
import { createRequire } from 'module';
import { renderAsync, Resvg } from '@resvg/resvg-js';
import { guidesIn, putGuides } from './guides.mjs';
import { icon, ICONS } from './icons.mjs';
import { FAMILIES, FONTS, fontFiles } from '../fonts.mjs';
import { lineAt, Mistake } from '../mistake.mjs';

const PAINTER = createRequire(import.meta.url).resolve('@resvg/resvg-js/package.json');

/// What defs.svg and things.svg define, by id. A definition begins its line with its tag and id, and goes on until the next.
export class Definitions {
    constructor(art) {
        this.art = art;
        this._parts = new Map();
        this._twins = [];
        for (const file of ['defs.svg', 'things.svg'].map(name => path.join(art, name)).filter(name => fs.existsSync(name))) {
            const text = fs.readFileSync(file, 'utf8'), starts = [...text.matchAll(/^<\w+ id="([^"]+)"/gm)];
            starts.forEach(({ index, 1: id }, i) => {
                if (this._parts.has(id)) this._twins.push(new Mistake(file, lineAt(text, index), `"${id}" is defined before, too; call one of them differently`));
                const xml = text.slice(index, starts[i + 1]?.index).replace(/<\/defs>\s*<\/svg>\s*$/, '');
                this._parts.set(id, { xml, file, line: lineAt(text, index) });
            });
        }
    }

    get(id) {
        return this._parts.get(id);
    }

    /// What is wrong with them: whoever waits for the pictures that use one hears it after minutes.
    mistakes() {
        return this._twins.concat([...this._parts].flatMap(([id, { xml, file, line }]) => {
            const [opened, closed] = [/<\w+(?:[^>]*[^/>])?>/g, /<\//g].map(tag => xml.match(tag)?.length);
            return opened === closed ? mistakesIn(file, xml, line, this.tagFrom(xml))
                : new Mistake(file, line, `"${id}" has ${opened ?? 'no'} tags that open and ${closed ?? 'none'} that close; mend them`);
        }));
    }

    /// The tag that bears an id, in this drawing or else here.
    tagFrom(xml) {
        return id => tagOf(xml, id) ?? tagOf(this._parts.get(id)?.xml ?? '', id);
    }

    /// All that a picture uses from here, straight or by way of another definition.
    usedBy(xml, used = new Map()) {
        for (const [, id] of xml.matchAll(/(?:url\(#|href="#)([^")]+)/g)) {
            if (used.has(id) || !this._parts.has(id) || xml.includes(` id="${id}"`)) continue;
            used.set(id, this._parts.get(id));
            this.usedBy(this._parts.get(id).xml, used);
        }
        return used;
    }

    /// What a step that draws this must say of itself: it is drawn again only when something that it shows has changed.
    needsOf(xml) {
        const all = xml + [...this.usedBy(xml).values()].map(part => part.xml).join('');
        return {
            sources: [PAINTER, ...guidesIn(xml, this.art)],
            settings: { drawn: createHash('sha1').update(all).digest('hex') },
            uses: [...(all.includes('"icon:') ? [ICONS] : []), ...(all.includes('<text') ? [FONTS] : [])],
        };
    }
}

const attribute = (xml, name) => new RegExp(`\\s${name}="([^"]*)"`).exec(xml)?.[1];
/// In stage units, which drawing programs call pixels.
const lengthOf = (xml, name) => Number((attribute(xml, name) ?? '').replace(/px$/, ''));

/// Width, height and, for a picture that is stretched, its grid "x,y,width,height", all in stage units.
export function frameOf(file) {
    const text = fs.readFileSync(file, 'utf8'), head = /<svg[^>]*>/.exec(text);
    const [width, height] = ['width', 'height'].map(name => lengthOf(head?.[0] ?? '', name));
    const line = lineAt(text, head?.index ?? 0);
    if (!(width > 0 && height > 0))
        throw new Mistake(file, line, 'has no size in stage units; write width="…" height="…" in the <svg> tag');
    const grid = attribute(head[0], 'data-grid');
    if (grid !== undefined) {
        const [x, y, w, h] = grid.split(',').map(Number);
        if (!(x >= 0 && y >= 0 && w > 0 && h > 0 && x + w <= width && y + h <= height))
            throw new Mistake(file, line, `data-grid="${grid}" is not inside; write "x,y,width,height" of its middle`);
    }
    return { width, height, grid };
}

/// What may stand behind each attribute; the painter leaves out whatever names something else.
const KINDS = {
    filter: ['filter'], 'clip-path': ['clipPath'], mask: ['mask'],
    fill: ['linearGradient', 'radialGradient', 'pattern'], stroke: ['linearGradient', 'radialGradient', 'pattern'],
};

/// Whether the painter knows it. Most colours need no question.
function isPaint(value) {
    if (/^(#([\da-f]{3}){1,2}|none|inherit|currentColor|url\(["']?#.*)$/i.test(value)) return true;
    try {
        return Boolean(new Resvg('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>', { background: value }).render());
    } catch {
        return false;
    }
}

const tagOf = (xml, id) => new RegExp(`<(\\w+)[^>]*\\sid="${id}"`).exec(xml)?.[1];

/// What can't be drawn right, or not at all. `tagOf(id)` tells what is defined by that name. Icons are known once there is
/// an `out`.
function mistakesIn(file, xml, firstLine, tagOf, out) {
    const found = [];
    const tell = (match, text) => found.push(new Mistake(file, firstLine + lineAt(xml, match.index) - 1, text));
    for (const match of xml.matchAll(/operator="arithmetic"/g)) // the painter ends the program at some sizes
        tell(match, 'shapes can\'t be reckoned with each other; use operator="in", "out" or "atop"');
    for (const match of xml.matchAll(/(?:url\(#|href="#)([^")]+)/g))
        if (!tagOf(match[1])) tell(match, `nothing is called "${match[1]}"; define it here or in defs.svg`);
    for (const match of xml.matchAll(/\s([\w-]+)="url\(#([^")]+)\)"/g)) {
        const tag = tagOf(match[2]), kinds = KINDS[match[1]];
        if (tag && kinds && !kinds.includes(tag)) tell(match, `"${match[2]}" is a <${tag}>; ${match[1]} wants a <${kinds[0]}>`);
    }
    for (const match of xml.matchAll(/[\s";{](?:fill|stroke|stop-color|flood-color)(?:="|\s*:)([^"<;}!]*)/gi))
        if (!isPaint(match[1].trim())) tell(match, `"${match[1].trim()}" is no colour, and would be black; write it like "#4B2147"`);
    for (const match of xml.matchAll(/<image[^>]*href="(?!data:)([^"]*)"/g))
        tell(match, `"${match[1]}" would be missing; draw it, or embed it`);
    for (const match of xml.matchAll(/\sfont-family="([^"]*)"/g))
        if (!(match[1] in FAMILIES)) tell(match, `no font is called "${match[1]}", and the text would be missing; there are ${Object.keys(FAMILIES).join(', ')}`);
    for (const match of xml.matchAll(/<use[^>]*href="icon:([^"]*)"/g))
        if (out && !icon(out, match[1]))
            tell(match, `no icon is called "${match[1]}"; see icon-sets.iconify.design/fluent-emoji`);
    return found;
}

/// The picture with all that it uses, on the same lines as in its file.
function complete(file, drawing, definitions, out) {
    const text = putGuides(file, drawing, definitions.art);
    const used = definitions.usedBy(text), icons = new Map();
    const mistakes = mistakesIn(file, text, 1, definitions.tagFrom(text), out);
    for (const { xml, file: place, line } of used.values())
        mistakes.push(...mistakesIn(place, xml, line, definitions.tagFrom(xml), out));
    if (mistakes.length) throw new AggregateError(mistakes);

    const putIcons = xml => xml.replace(/<use([^>]*?)\shref="icon:([^"]+)"([^>]*?)\/>/g, (_, before, name, after) => {
        const rest = before + after;
        const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(key => lengthOf(rest, key));
        icons.set(name, `<g id="icon-${name}">${icon(out, name)}</g>`);
        const place = `translate(${x} ${y}) scale(${width / 32} ${(height || width) / 32})`;
        const look = rest.replace(/\s(x|y|width|height)="[^"]*"/g, '');
        return `<g${look}><use href="#icon-${name}" transform="${place}"/></g>`;
    });
    const body = putIcons(text), shared = [...used.values()].map(part => putIcons(part.xml));
    const defs = `<defs>${[...icons.values(), ...shared].join(' ').replace(/\s*\n\s*/g, ' ')}</defs>`;
    const link = body.includes('xmlns:xlink') ? '' : ' xmlns:xlink="http://www.w3.org/1999/xlink"';
    return body.replace(/<svg([^>]*)>/, (_, head) => `<svg${link}${head}>${defs}`);
}

/// An SVG as pixels, `scale` of them a unit.
export async function render(svg, scale, out) {
    const font = { loadSystemFonts: false, fontFiles: svg.includes('<text') ? fontFiles(out) : [] };
    const { width, height, pixels: data } = await renderAsync(svg, { fitTo: { mode: 'zoom', value: scale }, font });
    for (let at = 0; at < data.length; at += 4) { // its colours are multiplied by alpha
        const alpha = data[at + 3];
        if (alpha === 0 || alpha === 255) continue;
        for (let i = at; i < at + 3; i++) data[i] = data[i] * 255 / alpha + 0.5;
    }
    return { width, height, data };
}

/// Draws a picture at `scale` pixels a stage unit; `drawing` is what the file holds, or a part of it.
export async function draw(file, scale, definitions, out, drawing = fs.readFileSync(file, 'utf8')) {
    frameOf(file);
    const svg = complete(file, drawing, definitions, out);
    try {
        return await render(svg, scale, out);
    } catch (error) {
        const [, reason, line] = /^(?:SVG data parsing failed cause )?(.*?)(?: at (\d+):\d+)?$/s.exec(error.message);
        throw new Mistake(file, Number(line ?? 0), `can't be drawn: ${reason}`);
    }
}
