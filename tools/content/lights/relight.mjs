// Shows the drawing of a world in another light. The groups "sky", "sun" and "water" of the drawing are replaced,
// everything else gets the colours that it has in this light, and windows, doors and lamps are lit.

const HORIZON = 344; // y of the line between sky and water
const [WIDTH, HEIGHT] = [2048, 1536];

/// What is lit in the evening and at night, with its colour then. All houses have these windows and doors.
const LIT_PAINTS = {
    'fill="#FFC94A" stroke="#B5703A"': 'fill="#FFF0A0" stroke="#FFB13D"',
    'fill="#5E3220"': 'fill="#FFC75A"',
    'fill="url(#lanternFill)"': 'fill="#FF9A4A"',
};

const parseColour = hex => (hex.length === 4 ? [...hex.slice(1)].map(digit => digit + digit) : hex.slice(1).match(/../g))
    .map(digits => parseInt(digits, 16));
const hexOf = parts => `#${parts.map(part => Math.round(Math.min(255, Math.max(0, part))).toString(16).padStart(2, '0')).join('')}`;
const mix = (a, b, part) => hexOf(parseColour(a).map((value, i) => value + (parseColour(b)[i] - value) * part));

/// Numbers from 0 to 1 that are the same in every run.
function randomNumbers(seed) {
    let state = seed;
    return () => ((state = (state * 48271) % 2147483647) / 2147483647);
}

/// How a light changes colours: they are multiplied by `tint`, and can then be mixed with others.
class ColourMatrix {
    constructor(tint) {
        this.factors = parseColour(tint).map(value => value / 255);
        this.offsets = [0, 0, 0];
    }
    /// Returns a matrix that also mixes in this share of a colour.
    mixedWith(colour, share) {
        const mixed = new ColourMatrix('#000000'), added = parseColour(colour);
        mixed.factors = this.factors.map(factor => factor * (1 - share));
        mixed.offsets = this.offsets.map((offset, i) => offset * (1 - share) + added[i] * share);
        return mixed;
    }
    apply(hex) {
        return hexOf(parseColour(hex).map((value, i) => value * this.factors[i] + this.offsets[i]));
    }
    /// The same as a filter, for icons, whose colours can't be replaced.
    filter(id) {
        const rows = this.factors.map((factor, i) => [0, 1, 2].map(k => (k === i ? factor.toFixed(3) : 0)).concat(0, (this.offsets[i] / 255).toFixed(3)));
        return `<filter id="${id}" color-interpolation-filters="sRGB"><feColorMatrix values="${rows.flat().join(' ')} 0 0 0 1 0"/></filter>`;
    }
}

/// Replaces the colours of SVG code. Groups of the class "light" and soft glows keep theirs: these are radial gradients
/// with a transparent edge.
function recolour(xml, matrix, filter) {
    let depth = 0; // of the tags that are open within something that keeps its colours
    const isGlow = index => /stop-opacity="0(\.0*)?"/.test(xml.slice(index, xml.indexOf('</radialGradient>', index)));
    return xml.replace(/<(\/?)(\w+)((?:[^>"]|"[^"]*")*?)(\/?)>/g, (tag, closing, name, attributes, empty, index) => {
        if (depth) {
            depth += closing ? -1 : empty ? 0 : 1;
            return tag;
        }
        if (!closing && (attributes.includes('class="light"') || (name === 'radialGradient' && isGlow(index)))) {
            depth = empty ? 0 : 1;
            return tag;
        }
        if (attributes.includes('href="icon:') && !attributes.includes('filter=')) return tag.replace('<use', `<use filter="url(#${filter})"`);
        return tag.replace(/((?:fill|stroke|stop-color|flood-color)=")(#[\da-fA-F]{3,6})"/g, (_, start, colour) => `${start}${matrix.apply(colour)}"`);
    });
}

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

const gradient = (id, colours, offsets) => `<linearGradient id="${id}" x1="0" y1="0" x2="0" y2="1">${
    colours.map((colour, i) => `<stop offset="${offsets[i]}" stop-color="${colour}"/>`).join('')}</linearGradient>`;
const glowPaint = (id, colour, opacity) => `<radialGradient id="${id}">${[1, 0.7, 0.4, 0.18, 0.05, 0].map((part, i) =>
    `<stop offset="${i / 5}" stop-color="${colour}" stop-opacity="${(opacity * part).toFixed(3)}"/>`).join('')}</radialGradient>`;

const transform = (x, y, size) => `transform="translate(${x} ${y}) scale(${size})"`;
const drawThing = ([id, x, y, size = 1]) => `<use href="#${id}" ${transform(x, y, size)}/>`;

/// A thing that keeps its colours in every light, without the shadow below it.
const drawGlowing = (definitions, [id, x, y, size = 1]) => `<g class="light" ${transform(x, y, size)}>${
    definitions.get(id).xml.trim().replace(/ id="[^"]*"/, '').replace(/<ellipse [^>]*opacity="\.22"\/>/, '')}</g>`;

function drawStars(count, random) {
    return Array.from({ length: count }, () => {
        const y = 300 * random() ** 1.3, size = 1 + 2.6 * random() ** 3;
        return `<circle cx="${(WIDTH * random()).toFixed(1)}" cy="${y.toFixed(1)}" r="${size.toFixed(1)}" fill="#FFFDF0" opacity="${(0.95 - y / 500).toFixed(2)}"/>`;
    }).join('');
}

function drawSky({ sky, sun, moon, stars = moon ? 110 : 0, inSky = [] }, definitions, random) {
    const [x, y, colour, size = 1] = sun ?? moon, disc = sun ? '<circle r="37" fill="#FFFBEA"/>'
        : `<circle r="44" fill="${mix(colour, '#FFFFFF', 0.6)}"/><g fill="${colour}" opacity=".55"><circle cx="-15" cy="-12" r="10"/><circle cx="14" cy="6" r="13"/><circle cx="-12" cy="20" r="7"/><circle cx="17" cy="-22" r="5"/></g>`;
    return `<defs>${gradient('skyColours', sky, [0, 0.55, 1])}${glowPaint('skyGlow', colour, sun ? 0.95 : 0.6)}</defs>
<rect width="${WIDTH}" height="${HORIZON + 10}" fill="url(#skyColours)"/>${drawStars(stars, random)}
<g ${transform(x, y, size)}><circle r="${sun ? 300 : 210}" fill="url(#skyGlow)"/>${disc}</g>${inSky.map(one => drawGlowing(definitions, one)).join('')}`;
}

/// The water, with its lightest part in the middle, and the reflection of the sun or the moon.
function drawWater({ water, sun, moon }, random) {
    const [x, , colour] = sun ?? moon, streaks = Array.from({ length: 46 }, (_, i) => {
        const y = HORIZON + 12 + 15 * i + 8 * random(), width = (16 + 0.05 * (y - HORIZON)) * (0.5 + random());
        return `M${(x - width + 60 * (random() - 0.5)).toFixed(1)} ${y.toFixed(1)}h${(2 * width).toFixed(1)}`;
    }).join('');
    return `<defs>${gradient('waterColours', water, [0, 0.09, 0.4, 1])}${glowPaint('waterGlow', mix(water[1], '#FFFFFF', 0.25), 0.5)}
<linearGradient id="streakColour" gradientUnits="userSpaceOnUse" x1="0" y1="${HORIZON}" x2="0" y2="1050"><stop offset="0" stop-color="${colour}" stop-opacity=".45"/><stop offset="1" stop-color="${colour}" stop-opacity="0"/></linearGradient></defs>
<rect y="${HORIZON}" width="${WIDTH}" height="${HEIGHT - HORIZON}" fill="url(#waterColours)"/><ellipse cx="1024" cy="770" rx="620" ry="520" fill="url(#waterGlow)"/>
<path d="${streaks}" stroke="url(#streakColour)" stroke-width="4" stroke-linecap="round" fill="none"/>`;
}

/// Banks of mist at the horizon and before the near shore.
const drawMist = colour => `<defs>${glowPaint('mist', colour, 0.9)}</defs><g fill="url(#mist)"><ellipse cx="1024" cy="${HORIZON}" rx="1500" ry="60"/>
<ellipse cx="800" cy="1296" rx="420" ry="30"/><ellipse cx="1270" cy="1262" rx="380" ry="26"/></g>`;

const GROUP = name => new RegExp(`^<g id="${name}">\\n[^]*?^</g>\\n`, 'm');

/// The SVG code of a world's drawing in a light, as the world's JSON file describes it.
export function relight(drawing, definitions, light) {
    const random = randomNumbers(7), { land = '#FFFFFF', veil = ['#000000', 0], haze = 0.3, lamps = 0, mist, things = [], glowing = [] } = light, horizon = light.sky.at(-1);
    const near = new ColourMatrix(land).mixedWith(...veil), far = near.mixedWith(horizon, haze);
    const added = things.map(drawThing).join('') + glowing.map(one => drawGlowing(definitions, one)).join('');
    const withThings = drawing.replace(/<\/g>\s*<\/svg>\s*$/, `${added}$&`);
    // shared definitions become part of the drawing, so that they can be changed, too
    const shared = [...definitions.usedBy(`${withThings}${(light.inSky ?? []).map(drawThing).join('')}"url(#lampLight)"`).values()].map(part => part.xml).join('');
    const complete = withThings.replace('<defs>', `<defs>${shared.replace(/\s*\n\s*/g, ' ')}`);
    const lit = lamps ? lightLamps(complete, lamps) : complete, split = lit.search(GROUP('water'));
    const headEnd = lit.lastIndexOf('</defs>', lit.search(GROUP('sky'))) + '</defs>'.length;
    const parts = [lit.slice(0, headEnd), lit.slice(headEnd, split), lit.slice(split)];
    return recolour(parts[0], near, 'nearLight').replace('<defs>', `<defs>${near.filter('nearLight')}${far.filter('farLight')}`)
        + recolour(parts[1].replace(GROUP('sun'), '').replace(GROUP('sky'), '<!--sky-->'), far, 'farLight').replace('<!--sky-->', () => drawSky(light, definitions, random))
        + recolour(parts[2].replace(GROUP('water'), '<!--water-->'), near, 'nearLight')
            .replace('<!--water-->', () => drawWater(light, random) + (mist ? drawMist(mist) : ''));
}
