// Draws what each light has of its own: the sky with the sun or the moon, the water, and additional things.
import { mix } from './colours.mjs';

const HORIZON = 344; // y of the line between sky and water
const [WIDTH, HEIGHT] = [2048, 1536];

/// Numbers from 0 to 1 that are the same in every run.
export function randomNumbers(seed) {
    let state = seed;
    return () => ((state = (state * 48271) % 2147483647) / 2147483647);
}

const gradient = (id, colours, offsets) => `<linearGradient id="${id}" x1="0" y1="0" x2="0" y2="1">${
    colours.map((colour, i) => `<stop offset="${offsets[i]}" stop-color="${colour}"/>`).join('')}</linearGradient>`;
const glowPaint = (id, colour, opacity) => `<radialGradient id="${id}">${[1, 0.7, 0.4, 0.18, 0.05, 0].map((part, i) =>
    `<stop offset="${i / 5}" stop-color="${colour}" stop-opacity="${(opacity * part).toFixed(3)}"/>`).join('')}</radialGradient>`;

const transform = (x, y, size) => `transform="translate(${x} ${y}) scale(${size})"`;
export const drawThing = ([id, x, y, size = 1]) => `<use href="#${id}" ${transform(x, y, size)}/>`;

/// A thing that keeps its colours in every light, without the shadow below it.
export const drawGlowing = (definitions, [id, x, y, size = 1]) => `<g class="light" ${transform(x, y, size)}>${
    definitions.get(id).xml.trim().replace(/ id="[^"]*"/, '').replace(/<ellipse [^>]*opacity="\.22"\/>/, '')}</g>`;

function drawStars(count, random) {
    return Array.from({ length: count }, () => {
        const y = 300 * random() ** 1.3, size = 1 + 2.6 * random() ** 3;
        return `<circle cx="${(WIDTH * random()).toFixed(1)}" cy="${y.toFixed(1)}" r="${size.toFixed(1)}" fill="#FFFDF0" opacity="${(0.95 - y / 500).toFixed(2)}"/>`;
    }).join('');
}

export function drawSky({ sky, sun, moon, stars = moon ? 110 : 0, inSky = [] }, definitions, random) {
    const [x, y, colour, size = 1] = sun ?? moon, disc = sun ? '<circle r="37" fill="#FFFBEA"/>'
        : `<circle r="44" fill="${mix(colour, '#FFFFFF', 0.6)}"/><g fill="${colour}" opacity=".55"><circle cx="-15" cy="-12" r="10"/><circle cx="14" cy="6" r="13"/><circle cx="-12" cy="20" r="7"/><circle cx="17" cy="-22" r="5"/></g>`;
    return `<defs>${gradient('skyColours', sky, [0, 0.55, 1])}${glowPaint('skyGlow', colour, sun ? 0.95 : 0.6)}</defs>
<rect width="${WIDTH}" height="${HORIZON + 10}" fill="url(#skyColours)"/>${drawStars(stars, random)}${inSky.map(one => drawGlowing(definitions, one)).join('')}
<g ${transform(x, y, size)}><circle r="${sun ? 300 : 210}" fill="url(#skyGlow)"/>${disc}</g>`;
}

/// Banks of mist at the horizon and before the near shore.
const drawMist = colour => `<defs>${glowPaint('mist', colour, 0.9)}</defs><g fill="url(#mist)"><ellipse cx="1024" cy="${HORIZON}" rx="1500" ry="60"/>
<ellipse cx="800" cy="1296" rx="420" ry="30"/><ellipse cx="1270" cy="1262" rx="380" ry="26"/></g>`;

/// The water, with its lightest part in the middle, and the reflection of the sun or the moon.
export function drawWater({ water, sun, moon, mist }, random) {
    const [x, , colour] = sun ?? moon, streaks = Array.from({ length: 46 }, (_, i) => {
        const y = HORIZON + 12 + 15 * i + 8 * random(), width = (16 + 0.05 * (y - HORIZON)) * (0.5 + random());
        return `M${(x - width + 60 * (random() - 0.5)).toFixed(1)} ${y.toFixed(1)}h${(2 * width).toFixed(1)}`;
    }).join('');
    return `<defs>${gradient('waterColours', water, [0, 0.09, 0.4, 1])}${glowPaint('waterGlow', mix(water[1], '#FFFFFF', 0.25), 0.5)}
<linearGradient id="streakColour" gradientUnits="userSpaceOnUse" x1="0" y1="${HORIZON}" x2="0" y2="1050"><stop offset="0" stop-color="${colour}" stop-opacity=".45"/><stop offset="1" stop-color="${colour}" stop-opacity="0"/></linearGradient></defs>
<rect y="${HORIZON}" width="${WIDTH}" height="${HEIGHT - HORIZON}" fill="url(#waterColours)"/><ellipse cx="1024" cy="770" rx="620" ry="520" fill="url(#waterGlow)"/>
<path d="${streaks}" stroke="url(#streakColour)" stroke-width="4" stroke-linecap="round" fill="none"/>${mist ? drawMist(mist) : ''}`;
}
