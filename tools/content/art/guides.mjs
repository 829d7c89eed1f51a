// Guides of the story in one of their poses: <use href="bird:kel/happy" x="0" y="0" width="320"/>. Each is a drawing in
// `content/characters` whose parts hang on each other; `poses.json` beside it tells how every part stands.
import fs from 'fs';
import path from 'path';
import { lineAt, Mistake } from '../mistake.mjs';

const USE = /<use href="bird:(\w+)\/([\w-]+)"([^>]*?)\/>/g;
const WIDTH = 400; // of every drawing of a guide
const number = (xml, name) => Number(new RegExp(`\\s${name}="([^"]*)"`).exec(xml)?.[1] ?? 0);

const folderOf = art => path.join(art, '../characters');
const posesOf = folder => JSON.parse(fs.readFileSync(path.join(folder, 'poses.json'), 'utf8')).poses;

function pose(drawing, parts) {
    const svg = fs.readFileSync(drawing, 'utf8');
    const joints = new Map([...svg.matchAll(/<g id="([^"]+)" data-pivot="([^,]+),([^"]+)"(?: data-parent="([^"]+)")?/g)]
        .map(([, id, x, y, parent]) => [id, { x: Number(x), y: Number(y), parent }]));
    for (const [id, { parent }] of joints)
        if (!parts[id] || (parent && !joints.has(parent)))
            throw new Mistake(drawing, lineAt(svg, svg.indexOf(`<g id="${id}"`)), `"${parts[id] ? parent : id}" is no part that poses.json moves; call it as the other guides do`);
    const move = id => {
        const { x, y, parent } = joints.get(id), { turn, place, scale } = parts[id];
        return `${parent ? move(parent) : ''}translate(${x + place[0]} ${y + place[1]})rotate(${turn})scale(${scale})translate(${-x} ${-y})`;
    };
    return svg.replace(/<\/?svg[^>]*>|<title>.*?<\/title>/g, '').replace(/\n/g, ' ')
        .replace(/<g id="([^"]+)" data-pivot[^>]*>/g, (_, id) => parts[id].scale[0] ? `<g transform="${move(id)}">` : '<g display="none">');
}

/// The picture with its guides drawn in, on the same lines.
export function putGuides(file, text, art) {
    const folder = folderOf(art);
    return text.replace(USE, (use, name, stance, rest, index) => {
        const drawing = path.join(folder, `${name}.svg`);
        if (!fs.existsSync(drawing)) throw new Mistake(file, lineAt(text, index), `no guide is called "${name}"; draw content/characters/${name}.svg`);
        const parts = posesOf(folder)[stance];
        if (!parts) throw new Mistake(file, lineAt(text, index), `no pose is called "${stance}"; see content/characters/poses.json`);
        const place = `translate(${number(rest, 'x')} ${number(rest, 'y')}) scale(${number(rest, 'width') / WIDTH})`;
        return `<g transform="${place}">${pose(drawing, parts)}</g>`;
    });
}

/// What a picture with guides is made of besides itself.
export function guidesIn(text, art) {
    const names = new Set([...text.matchAll(USE)].map(match => `${match[1]}.svg`));
    if (names.size) names.add('poses.json');
    return [...names].map(name => path.join(folderOf(art), name)).filter(drawing => fs.existsSync(drawing));
}
