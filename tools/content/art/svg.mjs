// Pictures as artists write them: SVG that may use what stands in defs.svg and any icon by its name.
import fs from 'fs';
import path from 'path';
import { execFile } from 'child_process';
import { putGuides } from './guides.mjs';
import { icon } from './icons.mjs';
import { lineAt, Mistake } from '../mistake.mjs';
import { decode, shrink } from './png.mjs';

/// What defs.svg defines, by id. A definition begins its line with its tag and id, and goes on until the next.
export class Definitions {
    constructor(file) {
        this.file = file;
        this._parts = new Map();
        if (!fs.existsSync(file)) return;
        const text = fs.readFileSync(file, 'utf8');
        const starts = [...text.matchAll(/^<\w+ id="([^"]+)"/gm)];
        starts.forEach(({ index, 1: id }, i) => {
            const xml = text.slice(index, starts[i + 1]?.index).replace(/<\/defs>\s*<\/svg>\s*$/, '');
            this._parts.set(id, { xml, line: lineAt(text, index) });
        });
    }

    get(id) {
        return this._parts.get(id);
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
}

const attribute = (xml, name) => new RegExp(`\\s${name}="([^"]*)"`).exec(xml)?.[1];

/// Width, height and, for a picture that is stretched, its grid "x,y,width,height", all in stage units.
export function frameOf(file) {
    const text = fs.readFileSync(file, 'utf8'), head = /<svg[^>]*>/.exec(text);
    const [width, height] = ['width', 'height'].map(name => Number(attribute(head?.[0] ?? '', name)));
    const line = lineAt(text, head?.index ?? 0);
    if (!(width > 0 && height > 0))
        throw new Mistake(file, line, 'has no size; write width="…" height="…" in the <svg> tag');
    const grid = attribute(head[0], 'data-grid');
    if (grid !== undefined) {
        const [x, y, w, h] = grid.split(',').map(Number);
        if (!(x >= 0 && y >= 0 && w > 0 && h > 0 && x + w <= width && y + h <= height))
            throw new Mistake(file, line, `data-grid="${grid}" is not inside; write "x,y,width,height" of its middle`);
    }
    return { width, height, grid };
}

/// What can't be drawn right, or not at all.
function mistakesIn(file, xml, firstLine, isKnown, out) {
    const found = [];
    const tell = (match, text) => found.push(new Mistake(file, firstLine + lineAt(xml, match.index) - 1, text));
    for (const match of xml.matchAll(/<feDropShadow/g))
        tell(match, 'feDropShadow makes its element vanish; use filter="url(#shadowSmall)" or a blur with an offset');
    for (const match of xml.matchAll(/scale\(\s*0(\.0*)?\s*[,)\s]/g))
        tell(match, 'scale(0) can\'t be drawn; take the element out or write display="none"');
    for (const match of xml.matchAll(/(?:url\(#|href="#)([^")]+)/g))
        if (!isKnown(match[1])) tell(match, `nothing is called "${match[1]}"; define it here or in defs.svg`);
    for (const match of xml.matchAll(/<use[^>]*href="icon:([^"]*)"/g))
        if (!icon(out, match[1]))
            tell(match, `no icon is called "${match[1]}"; see icon-sets.iconify.design/fluent-emoji`);
    return found;
}

/// The picture with all that it uses, on the same lines as in its file.
function complete(file, definitions, out) {
    const text = putGuides(file, fs.readFileSync(file, 'utf8'), definitions);
    const used = definitions.usedBy(text), icons = new Map();
    const defines = (xml, id) => xml.includes(` id="${id}"`);
    const mistakes = mistakesIn(file, text, 1, id => defines(text, id) || used.has(id), out);
    for (const { xml, line } of used.values())
        mistakes.push(...mistakesIn(definitions.file, xml, line, id => defines(xml, id) || definitions.get(id), out));
    if (mistakes.length) throw new AggregateError(mistakes);

    const putIcons = xml => xml.replace(/<use([^>]*?)\shref="icon:([^"]+)"([^>]*?)\/>/g, (_, before, name, after) => {
        const rest = before + after;
        const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(key => Number(attribute(rest, key) ?? 0));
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

export const render = (svg, zoom, fonts) => new Promise((resolve, reject) => {
    const options = { encoding: 'buffer', maxBuffer: 2 ** 30, env: { ...process.env, FONTCONFIG_FILE: fonts } };
    const child = execFile('rsvg-convert', ['--unlimited', '--zoom', String(zoom)], options, (error, png, said) =>
        error ? reject(Error(said.toString().trim() || error.message)) : resolve(png));
    child.stdin.on('error', () => {}); // it may end before it has read all; its exit tells why
    child.stdin.end(svg);
});

/// Draws a picture at `scale` pixels a stage unit: twice as large, then shrunk, which closes the seams between shapes.
/// The icons' own filters leave jagged edges unless they are drawn at four pixels a unit; in a landscape, which would
/// take minutes, nobody sees them.
export async function draw(file, scale, definitions, out, fonts) {
    const { width, height } = frameOf(file), svg = complete(file, definitions, out);
    const isFine = svg.includes('<g id="icon-') && width * height < 1e6;
    const times = isFine ? Math.max(2, Math.ceil(4 / scale)) : 2;
    try {
        return shrink(decode(await render(svg, scale * times, fonts)), times);
    } catch (error) {
        const line = / line (\d+)/.exec(error.message);
        const reason = error.message.replace(/^.*(of data|Error reading SVG[^:]*):\s*/s, '');
        throw new Mistake(file, line ? Number(line[1]) : 0, `can't be drawn: ${reason}`);
    }
}
