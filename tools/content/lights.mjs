// Makes the pictures behind the boards. Each world has one drawing, art/backgrounds/worldN.svg, which is shown in up to
// four lights. The day is the drawing itself, worldN.json describes the others. README.md tells how to change them.
import fs from 'fs';
import path from 'path';
import { saveJpeg } from './art/save.mjs';
import { Definitions, draw } from './art/svg.mjs';
import { WORLDS, ZONES } from './levels/world.mjs';
import { missingGroups, relight } from './lights/relight.mjs';
import { Mistake } from './mistake.mjs';

/// In the order in which the levels of each world show them. Day and morning look most alike, so they never follow each
/// other.
export const LIGHTS = ['day', 'evening', 'morning', 'night'];

const MAX_STRETCH = 10; // levels that follow each other in the same light

/// The last levels of the stretches of a zone. Since each zone has its own, the light also changes behind its gate.
function lastLevels({ first, last }) {
    const size = last - first + 1, count = Math.ceil(size / MAX_STRETCH);
    return Array.from({ length: count }, (_, i) => first - 1 + size / count * (i + 1));
}

function stretchesOfWorld({ world }) {
    const ends = ZONES.filter(zone => zone.map === world).flatMap(lastLevels);
    const stretches = ends.map((last, i) => ({ world, light: LIGHTS[i % LIGHTS.length], last }));
    if (stretches.at(-1).light === 'morning') stretches.at(-1).light = 'night'; // because the next world begins with its day
    return stretches;
}

const stretches = WORLDS.flatMap(stretchesOfWorld).map((stretch, i) => ({ ...stretch, name: `back${i + 1}.jpg` }));
const firstWith = ({ world, light }) => stretches.find(other => other.world === world && other.light === light);

/// All stretches of levels that show the same picture: { world, light, last, name, picture }. The game expects pictures
/// of the names "back1", "back2" … in this order. `picture` is the name of the first one that shows this light.
export const STRETCHES = stretches.map(stretch => ({ ...stretch, picture: firstWith(stretch).name }));

const filesOf = (art, world) => ['svg', 'json'].map(type => path.join(art, `backgrounds/world${world}.${type}`));

async function readLights(file, definitions) {
    const { SchemaCheck } = await import('./data/schemaCheck.mjs');
    const isThing = reference => Boolean(definitions.get(reference.replace('thing ', '')));
    const checker = new SchemaCheck(new URL('./lights/schema.json', import.meta.url), { has: isThing });
    const lights = checker.read(file, 'world');
    checker.finish();
    return lights;
}

/// Draws a world in a light, with `scale` pixels for each unit.
export async function drawLight(world, light, scale, definitions, out) {
    const [file, lightsFile] = filesOf(definitions.art, world), drawing = fs.readFileSync(file, 'utf8');
    if (light === LIGHTS[0]) return draw(file, scale, definitions, out);
    const [missing] = missingGroups(drawing), lights = await readLights(lightsFile, definitions);
    if (missing) throw new Mistake(file, 0, `has no group "${missing}"; begin it with a line <g id="${missing}"> and end it with a line </g>`);
    return draw(file, scale, definitions, out, relight(drawing, definitions, lights[light]));
}

const fileOf = ({ name }) => `assets/graphics/mobile/backgrounds/${name}`;

function pictureStep(definitions, stretch) {
    const { world, light } = stretch, files = filesOf(definitions.art, world), [drawing, lights] = files.map(file => (fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : ''));
    const things = [...lights.matchAll(/"([\w-]+)"/g), [, 'lampLight']].map(([, id]) => `<use href="#${id}"/>`);
    const { sources, ...inputs } = definitions.stepInputs(drawing + things.join(''));
    const target = fileOf(stretch);
    return {
        name: `world ${world}, ${light}`,
        sources: [...files, ...sources],
        ...inputs,
        targets: [target],
        make: async out => saveJpeg(await drawLight(world, light, 1, definitions, out), path.join(out, target)),
    };
}

/// Writes the table BACKGROUNDS, and the files of the stretches that repeat a picture: each only names the picture, which
/// the game's class `AssetStore` then reads.
function tableStep() {
    const TABLE = 'parts/data/BACKGROUNDS.json', repeated = STRETCHES.filter(({ name, picture }) => name !== picture);
    return {
        name: 'table of the level pictures',
        sources: [],
        settings: STRETCHES,
        targets: [TABLE, ...repeated.map(fileOf)],
        make: async out => {
            fs.writeFileSync(path.join(out, TABLE), JSON.stringify(STRETCHES.map(({ last }) => last)));
            for (const stretch of repeated) fs.writeFileSync(path.join(out, fileOf(stretch)), `same as ${stretch.picture}`);
        },
    };
}

export function steps(content) {
    const definitions = new Definitions(path.join(content, 'art'));
    if (!fs.existsSync(path.join(content, 'art/backgrounds'))) return [];
    const pictures = STRETCHES.filter(({ name, picture }) => name === picture);
    return [...pictures.map(stretch => pictureStep(definitions, stretch)), tableStep()];
}
