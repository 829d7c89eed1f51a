// Draws guides, the birds that speak to the player, into other pictures: <use href="bird:kel/happy" x="0" y="0"
// width="320"/> is the guide "kel" in the pose "happy". A guide is a drawing in `content/characters` whose movable
// groups hang on each other like limbs. `poses.json` beside it says how each group is moved, turned and scaled in each
// pose.
import fs from 'fs';
import path from 'path';
import { lineAt, Mistake } from '../mistake.mjs';

const GUIDE_TAG = /<use href="bird:(\w+)\/([\w-]+)"([^>]*?)\/>/g;
const DRAWING_WIDTH = 400; // units; every drawing of a guide is as wide as this
const numberAttribute = (xml, name) => Number(new RegExp(`\\s${name}="([^"]*)"`).exec(xml)?.[1] ?? 0);

const charactersFolder = art => path.join(art, '../characters');
const posesOf = folder => JSON.parse(fs.readFileSync(path.join(folder, 'poses.json'), 'utf8')).poses;

function drawPose(drawing, parts) {
    const svg = fs.readFileSync(drawing, 'utf8');
    const joints = new Map([...svg.matchAll(/<g id="([^"]+)" data-pivot="([^,]+),([^"]+)"(?: data-parent="([^"]+)")?/g)]
        .map(([, id, x, y, parent]) => [id, { x: Number(x), y: Number(y), parent }]));
    for (const [id, { parent }] of joints)
        if (!parts[id] || (parent && !joints.has(parent)))
            throw new Mistake(drawing, lineAt(svg, svg.indexOf(`<g id="${id}"`)), `"${parts[id] ? parent : id}" is no movable part in poses.json; name it as in the drawings of the other guides`);
    const transformOf = id => {
        const { x, y, parent } = joints.get(id), { turn, place, scale } = parts[id];
        return `${parent ? transformOf(parent) : ''}translate(${x + place[0]} ${y + place[1]})rotate(${turn})scale(${scale})translate(${-x} ${-y})`;
    };
    return svg.replace(/<\/?svg[^>]*>|<title>.*?<\/title>/g, '').replace(/\n/g, ' ')
        .replace(/<g id="([^"]+)" data-pivot[^>]*>/g, (_, id) => parts[id].scale[0] ? `<g transform="${transformOf(id)}">` : '<g display="none">');
}

/// Replaces the tag of each guide by its drawing. The line numbers stay the same, so that mistakes are reported
/// correctly.
export function insertGuides(file, text, art) {
    const folder = charactersFolder(art);
    return text.replace(GUIDE_TAG, (use, name, poseName, rest, index) => {
        const drawing = path.join(folder, `${name}.svg`);
        if (!fs.existsSync(drawing)) throw new Mistake(file, lineAt(text, index), `no guide is called "${name}"; draw content/characters/${name}.svg`);
        const parts = posesOf(folder)[poseName];
        if (!parts) throw new Mistake(file, lineAt(text, index), `no pose is called "${poseName}"; see content/characters/poses.json`);
        const place = `translate(${numberAttribute(rest, 'x')} ${numberAttribute(rest, 'y')}) scale(${numberAttribute(rest, 'width') / DRAWING_WIDTH})`;
        return `<g transform="${place}">${drawPose(drawing, parts)}</g>`;
    });
}

/// The files on which the guides in a picture depend.
export function guideFilesIn(text, art) {
    const names = new Set([...text.matchAll(GUIDE_TAG)].map(match => `${match[1]}.svg`));
    if (names.size) names.add('poses.json');
    return [...names].map(name => path.join(charactersFolder(art), name)).filter(drawing => fs.existsSync(drawing));
}
