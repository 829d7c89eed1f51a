// Renders the artists' SVG files, which may use the definitions of defs.svg and things.svg, and any icon or guide by
// its name.
import fs from 'fs';
import path from 'path';
import { createHash } from 'crypto';
import { createRequire } from 'module';
import { renderAsync, Resvg } from '@resvg/resvg-js';
import { guideFilesIn, insertGuides } from './guides.mjs';
import { iconSvg, ICON_POSITIONS_FILE } from './icons.mjs';
import { FAMILIES, FONT_LIST, fontFiles } from '../fonts.mjs';
import { lineAt, Mistake } from '../mistake.mjs';

const RENDERER = createRequire(import.meta.url).resolve('@resvg/resvg-js/package.json');

/// The definitions of defs.svg and things.svg by their ids. A definition begins a line with its tag and id, and ends
/// where the next one begins.
export class Definitions {
    constructor(art) {
        this.art = art;
        this._definitions = new Map();
        this._duplicates = [];
        for (const file of ['defs.svg', 'things.svg'].map(name => path.join(art, name)).filter(name => fs.existsSync(name))) {
            const text = fs.readFileSync(file, 'utf8'), starts = [...text.matchAll(/^<\w+ id="([^"]+)"/gm)];
            starts.forEach(({ index, 1: id }, i) => {
                if (this._definitions.has(id)) this._duplicates.push(new Mistake(file, lineAt(text, index), `"${id}" is defined twice; rename one of them`));
                const xml = text.slice(index, starts[i + 1]?.index).replace(/<\/defs>\s*<\/svg>\s*$/, '');
                this._definitions.set(id, { xml, file, line: lineAt(text, index) });
            });
        }
    }

    get(id) {
        return this._definitions.get(id);
    }

    /// All mistakes in the definitions. They are looked for before any picture is drawn, since drawing takes minutes.
    mistakes() {
        return this._duplicates.concat([...this._definitions].flatMap(([id, { xml, file, line }]) => {
            const [opened, closed] = [/<\w+(?:[^>]*[^/>])?>/g, /<\//g].map(tag => xml.match(tag)?.length);
            return opened === closed ? mistakesIn(file, xml, line, this.tagFinder(xml))
                : new Mistake(file, line, `"${id}" has ${opened ?? 'no'} tags that open and ${closed ?? 'none'} that close; correct them`);
        }));
    }

    /// Returns a function that finds the tag, such as "g", of an id: first in this SVG code, then in the definitions.
    tagFinder(xml) {
        return id => tagOf(xml, id) ?? tagOf(this._definitions.get(id)?.xml ?? '', id);
    }

    /// All definitions that SVG code uses, directly or through another definition, by their ids.
    usedBy(xml, used = new Map()) {
        for (const [, id] of xml.matchAll(/(?:url\(#|href="#)([^")]+)/g)) {
            if (used.has(id) || !this._definitions.has(id) || xml.includes(` id="${id}"`)) continue;
            used.set(id, this._definitions.get(id));
            this.usedBy(this._definitions.get(id).xml, used);
        }
        return used;
    }

    /// The `sources`, `settings` and `uses` of a build step that draws this SVG code. So the step runs again only when
    /// something that the picture shows has changed.
    stepInputs(xml) {
        const usedCode = xml + [...this.usedBy(xml).values()].map(part => part.xml).join('');
        return {
            sources: [RENDERER, ...guideFilesIn(xml, this.art)],
            settings: { drawn: createHash('sha1').update(usedCode).digest('hex') },
            uses: [...(usedCode.includes('"icon:') ? [ICON_POSITIONS_FILE] : []), ...(usedCode.includes('<text') ? [FONT_LIST] : [])],
        };
    }
}

const attribute = (xml, name) => new RegExp(`\\s${name}="([^"]*)"`).exec(xml)?.[1];
/// A length in stage units. Drawing programs write it with "px" behind it.
const lengthOf = (xml, name) => Number((attribute(xml, name) ?? '').replace(/px$/, ''));

/// The width and height of a picture in stage units, and for a picture that the game stretches its `grid`:
/// "x,y,width,height" of the part that may grow.
export function sizeOf(file) {
    const text = fs.readFileSync(file, 'utf8'), head = /<svg[^>]*>/.exec(text);
    const [width, height] = ['width', 'height'].map(name => lengthOf(head?.[0] ?? '', name));
    const line = lineAt(text, head?.index ?? 0);
    if (!(width > 0 && height > 0))
        throw new Mistake(file, line, 'has no size; write width="…" height="…" in the <svg> tag');
    const grid = attribute(head[0], 'data-grid');
    if (grid !== undefined) {
        const [x, y, w, h] = grid.split(',').map(Number);
        if (!(x >= 0 && y >= 0 && w > 0 && h > 0 && x + w <= width && y + h <= height))
            throw new Mistake(file, line, `data-grid="${grid}" is not inside the picture; write "x,y,width,height" of the part that may grow`);
    }
    return { width, height, grid };
}

/// The tags to which each attribute may refer. resvg ignores an attribute that refers to another tag.
const ALLOWED_TAGS = {
    filter: ['filter'], 'clip-path': ['clipPath'], mask: ['mask'],
    fill: ['linearGradient', 'radialGradient', 'pattern'], stroke: ['linearGradient', 'radialGradient', 'pattern'],
};

/// Whether resvg understands the value of a `fill` or `stroke`. Only unusual colours have to be tried out.
function isPaint(value) {
    if (/^(#([\da-f]{3}){1,2}|none|inherit|currentColor|url\(["']?#.*)$/i.test(value)) return true;
    try {
        return Boolean(new Resvg('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>', { background: value }).render());
    } catch {
        return false;
    }
}

const tagOf = (xml, id) => new RegExp(`<(\\w+)[^>]*\\sid="${id}"`).exec(xml)?.[1];

/// The mistakes because of which SVG code would be drawn wrongly, or not at all. `tagOf(id)` returns the tag with an
/// id. Names of icons are checked only if there is an `out` folder, which has the list of icons.
function mistakesIn(file, xml, firstLine, tagOf, out) {
    const found = [];
    const report = (match, text) => found.push(new Mistake(file, firstLine + lineAt(xml, match.index) - 1, text));
    for (const match of xml.matchAll(/operator="arithmetic"/g)) // resvg crashes on it at some sizes
        report(match, 'operator="arithmetic" can\'t be drawn at every size; use operator="in", "out" or "atop"');
    for (const match of xml.matchAll(/(?:url\(#|href="#)([^")]+)/g))
        if (!tagOf(match[1])) report(match, `nothing is called "${match[1]}"; define it here or in defs.svg`);
    for (const match of xml.matchAll(/\s([\w-]+)="url\(#([^")]+)\)"/g)) {
        const tag = tagOf(match[2]), kinds = ALLOWED_TAGS[match[1]];
        if (tag && kinds && !kinds.includes(tag)) report(match, `"${match[2]}" is a <${tag}>; ${match[1]} wants a <${kinds[0]}>`);
    }
    for (const match of xml.matchAll(/[\s";{](?:fill|stroke|stop-color|flood-color)(?:="|\s*:)([^"<;}!]*)/gi))
        if (!isPaint(match[1].trim())) report(match, `"${match[1].trim()}" is no colour, and would be black; write it like "#4B2147"`);
    for (const match of xml.matchAll(/<image[^>]*href="(?!data:)([^"]*)"/g))
        report(match, `"${match[1]}" would be missing; draw it, or embed it`);
    for (const match of xml.matchAll(/\sfont-family="([^"]*)"/g))
        if (!(match[1] in FAMILIES)) report(match, `no font is called "${match[1]}", and the text would be missing; there are ${Object.keys(FAMILIES).join(', ')}`);
    for (const match of xml.matchAll(/<use[^>]*href="icon:([^"]*)"/g))
        if (out && !iconSvg(out, match[1]))
            report(match, `no icon is called "${match[1]}"; see icon-sets.iconify.design/fluent-emoji`);
    return found;
}

/// The SVG code of a picture with all definitions, icons and guides that it uses. Lines keep their numbers.
function completeSvg(file, drawing, definitions, out) {
    const text = insertGuides(file, drawing, definitions.art);
    const used = definitions.usedBy(text), icons = new Map();
    const mistakes = mistakesIn(file, text, 1, definitions.tagFinder(text), out);
    for (const { xml, file: definedIn, line } of used.values())
        mistakes.push(...mistakesIn(definedIn, xml, line, definitions.tagFinder(xml), out));
    if (mistakes.length) throw new AggregateError(mistakes);

    const insertIcons = xml => xml.replace(/<use([^>]*?)\shref="icon:([^"]+)"([^>]*?)\/>/g, (_, before, name, after) => {
        const rest = before + after;
        const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(key => lengthOf(rest, key));
        icons.set(name, `<g id="icon-${name}">${iconSvg(out, name)}</g>`);
        const transform = `translate(${x} ${y}) scale(${width / 32} ${(height || width) / 32})`;
        const attributes = rest.replace(/\s(x|y|width|height)="[^"]*"/g, '');
        return `<g${attributes}><use href="#icon-${name}" transform="${transform}"/></g>`;
    });
    const body = insertIcons(text), shared = [...used.values()].map(part => insertIcons(part.xml));
    const defs = `<defs>${[...icons.values(), ...shared].join(' ').replace(/\s*\n\s*/g, ' ')}</defs>`;
    const link = body.includes('xmlns:xlink') ? '' : ' xmlns:xlink="http://www.w3.org/1999/xlink"';
    return body.replace(/<svg([^>]*)>/, (_, head) => `<svg${link}${head}>${defs}`);
}

/// Renders SVG code with `scale` pixels for each unit.
export async function render(svg, scale, out) {
    const font = { loadSystemFonts: false, fontFiles: svg.includes('<text') ? fontFiles(out) : [] };
    const { width, height, pixels: data } = await renderAsync(svg, { fitTo: { mode: 'zoom', value: scale }, font });
    for (let at = 0; at < data.length; at += 4) { // resvg returns colours multiplied by alpha
        const alpha = data[at + 3];
        if (alpha === 0 || alpha === 255) continue;
        for (let i = at; i < at + 3; i++) data[i] = data[i] * 255 / alpha + 0.5;
    }
    return { width, height, data };
}

/// Renders the picture of a file with `scale` pixels for each stage unit. `drawing` can be a changed version of the
/// file's text.
export async function draw(file, scale, definitions, out, drawing = fs.readFileSync(file, 'utf8')) {
    sizeOf(file);
    const svg = completeSvg(file, drawing, definitions, out);
    try {
        return await render(svg, scale, out);
    } catch (error) {
        const [, reason, line] = /^(?:SVG data parsing failed cause )?(.*?)(?: at (\d+):\d+)?$/s.exec(error.message);
        throw new Mistake(file, Number(line ?? 0), `can't be drawn: ${reason}`);
    }
}
