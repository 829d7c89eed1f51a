import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { Definitions } from './art/svg.mjs';
import { WORLDS, ZONES } from './levels/world.mjs';
import { drawLight, LIGHTS, STRETCHES } from './lights.mjs';

const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..'), art = path.join(root, 'content/art');

test('the light changes after nine or ten levels and behind each gate', () => {
    const assets = path.join(root, 'build/content/assets');
    STRETCHES.forEach(({ world, light, last }, i) => {
        const before = STRETCHES[i - 1] ?? { last: 0 };
        assert([9, 10].includes(last - before.last), `level ${last}`);
        assert.notEqual(light, before.light);
        assert(light !== 'day' || before.light !== 'morning', `level ${last}`);
        assert(light === 'day' || before.world === world, `world ${world} does not begin with its day`);
    });
    assert(ZONES.every(zone => STRETCHES.some(({ last }) => last === zone.last)));
    assert.deepEqual(JSON.parse(fs.readFileSync(path.join(assets, 'mobileData.json'), 'utf8')).BACKGROUNDS, STRETCHES.map(({ last }) => last));

    for (const { name, picture } of STRETCHES) {
        const content = fs.readFileSync(path.join(assets, 'graphics/mobile/backgrounds', name), 'latin1');
        assert.equal(content.startsWith('same as ') ? content : `same as ${name}`, `same as ${picture}`);
    }
    assert.equal(new Set(STRETCHES.map(({ picture }) => picture)).size, LIGHTS.length * WORLDS.length);
});

// ---- readability

/// What people see who can't tell red from green, as factors of linear red, green and blue (Machado, Oliveira and
/// Fernandes, 2009).
const SIGHTS = {
    normal: [1, 0, 0, 0, 1, 0, 0, 0, 1],
    'without red': [0.152286, 1.052583, -0.204868, 0.114503, 0.786281, 0.099216, -0.003882, -0.048116, 1.051998],
    'without green': [0.367322, 0.860646, -0.227968, 0.280085, 0.672501, 0.047413, -0.01182, 0.04294, 0.968881],
};

/// The CIELAB values of a colour.
function labOf(colour, sight) {
    const linear = colour.map(value => (value / 255 <= 0.04045 ? value / 255 / 12.92 : ((value / 255 + 0.055) / 1.055) ** 2.4));
    const [r, g, b] = [0, 3, 6].map(row => Math.min(1, Math.max(0, linear.reduce((sum, value, i) => sum + SIGHTS[sight][row + i] * value, 0))));
    const [x, y, z] = [(0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047, 0.2126 * r + 0.7152 * g + 0.0722 * b, (0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883]
        .map(value => (value > 0.008856 ? Math.cbrt(value) : 7.787 * value + 16 / 116));
    return [116 * y - 16, 500 * (x - y), 200 * (y - z)];
}
const difference = (a, b, sight) => Math.hypot(...labOf(a, sight).map((value, i) => value - labOf(b, sight)[i]));

const TILE = [253, 246, 228], DARKENED_TILE = [153, 142, 152]; // the lamp darkens blocked tiles
const darkenByShadow = water => water.map((value, i) => 0.55 * value + 0.45 * [42, 18, 64][i]);

/// The colours of the water behind the tiles, without the few that things floating there have.
function waterBehindTiles({ width, height, data }) {
    const colours = [];
    for (let y = 0.25; y < 0.77; y += 0.03)
        for (let x = 0.36; x < 0.65; x += 0.03) {
            const at = 4 * (Math.round(y * height) * width + Math.round(x * width));
            colours.push([...data.subarray(at, at + 3)]);
        }
    return colours;
}
const nearlyLowest = values => values.sort((a, b) => a - b)[Math.floor(values.length / 20)];

test('tiles, their shadows and darkened tiles are as easy to see in each light as by day', async () => {
    const definitions = new Definitions(art), out = path.join(root, 'build/content');
    const waiting = WORLDS.flatMap(({ world }) => LIGHTS.map(light => ({ world, light }))), pictures = [...waiting];
    await Promise.all(os.cpus().map(async () => {
        for (let next; (next = waiting.shift());) next.water = waterBehindTiles(await drawLight(next.world, next.light, 0.1, definitions, out));
    }));
    for (const sight of Object.keys(SIGHTS))
        for (const [what, colourOn] of Object.entries({ tiles: () => TILE, shadows: darkenByShadow, 'darkened tiles': () => DARKENED_TILE })) {
            const contrast = ({ water }) => nearlyLowest(water.map(colour => difference(colour, colourOn(colour), sight)));
            const leastByDay = Math.min(...pictures.filter(({ light }) => light === 'day').map(contrast));
            for (const picture of pictures)
                assert(contrast(picture) > leastByDay - 1.5, `${what} are hard to see in world ${picture.world}, ${picture.light}, with ${sight} sight: `
                    + `${contrast(picture).toFixed(1)} instead of ${leastByDay.toFixed(1)}; change its "water"`);
        }
});
