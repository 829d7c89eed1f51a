// Shows the drawing of a world in another light. Its groups "sky", "sun" and "water" are replaced, everything else gets
// the colours that it has in this light, and windows, doors and lamps are lit.
import { ColourMatrix, recolour } from './colours.mjs';
import { drawGlowing, drawSky, drawThing, drawWater, randomNumbers } from './scenery.mjs';

/// What is lit in the evening and at night, with its colour then. All houses have these windows and doors.
const LIT_PAINTS = {
    'fill="#FFC94A" stroke="#B5703A"': 'fill="#FFF0A0" stroke="#FFB13D"',
    'fill="#5E3220"': 'fill="#FFC75A"',
    'fill="url(#lanternFill)"': 'fill="#FF9A4A"',
};

/// Lights windows, doors and lamps, with a glow around them.
function lightLamps(xml, strength) {
    const glow = (x, y, r) => `<circle cx="${x}" cy="${y}" r="${r}" fill="url(#lampLight)" opacity="${strength}"/>`;
    const lit = xml
        .replace(/<circle([^>]*) r="([\d.]+)" fill="#FFC94A" stroke="#B5703A"[^>]*\/>/g, (tag, position, r) => {
            const [x, y] = ['cx', 'cy'].map(name => new RegExp(`${name}="([^"]*)"`).exec(position)?.[1] ?? 0);
            return tag + glow(x, y, 4 * r);
        })
        .replace(/<path d="M(-?[\d.]+) 0V(-[\d.]+)a([\d.]+) [^"]*" fill="#5E3220"\/>/g, (tag, left, top, r) =>
            tag + glow(Number(left) + Number(r), top / 2, -1.7 * top))
        .replace(/ r="([\d.]+)" fill="url\(#lampLight\)"\/>/g, (_, r) => ` r="${1.5 * r}" fill="url(#lampLight)"/>`);
    return Object.entries(LIT_PAINTS).reduce((text, [paint, litPaint]) => text.replaceAll(paint, `class="light" ${litPaint}`), lit);
}

/// A group of the drawing. Its tags have lines of their own.
const groupPattern = name => new RegExp(`^<g id="${name}">\\n[^]*?^</g>\\n`, 'm');

/// The groups that `relight` needs and the drawing lacks.
export const missingGroups = drawing => ['sky', 'sun', 'water'].filter(name => !groupPattern(name).test(drawing));

/// The SVG code of a world's drawing in a light, which is described as in the world's JSON file.
export function relight(drawing, definitions, light) {
    const { land = '#FFFFFF', veil = ['#000000', 0], haze = 0.3, lamps = 0, inSky = [], things = [], glowing = [] } = light;
    const added = [...things.map(drawThing), ...glowing.map(thing => drawGlowing(definitions, thing))].join('');
    const withThings = drawing.replace(/<\/g>\s*<\/svg>\s*$/, `${added}$&`);
    // Shared definitions become part of the drawing, so that their colours change, too.
    const used = definitions.usedBy(`${withThings}${inSky.map(drawThing).join('')}"url(#lampLight)"`);
    const complete = withThings.replace('<defs>', `<defs>${[...used.values()].map(({ xml }) => xml.replace(/\s*\n\s*/g, ' ')).join('')}`);

    const [head, aboveLand] = (lamps ? lightLamps(complete, lamps) : complete).split(groupPattern('sky'));
    const [hills, shores] = aboveLand.replace(groupPattern('sun'), '').split(groupPattern('water'));
    const near = new ColourMatrix(land).mixedWith(...veil), far = near.mixedWith(light.sky.at(-1), haze), random = randomNumbers(7);
    return recolour(head, near, 'nearTint').replace('<defs>', `<defs>${near.filter('nearTint')}${far.filter('farTint')}`)
        + drawSky(light, definitions, random) + recolour(hills, far, 'farTint')
        + drawWater(light, random) + recolour(shores, near, 'nearTint');
}
