// Makes the pictures behind the boards. Each world has one drawing, art/backgrounds/worldN.svg, which is shown in up to
// four lights: behind each gate begins another one. worldN.json describes the lights after the first, which is the
// drawing itself. README.md tells how to change them.
import fs from 'fs';
import path from 'path';
import { saveJpeg } from './art/save.mjs';
import { Definitions, draw } from './art/svg.mjs';
import { WORLDS, ZONES } from './levels/world.mjs';
import { missingGroups, relight } from './lights/relight.mjs';
import { Mistake } from './mistake.mjs';

const LIGHTS = ['day', 'evening', 'night', 'morning'];

/// The last levels of a world's four lights. If the world has five zones, the last two share the morning. If it has
/// three, the morning ends where the night does, so no level shows it.
const lastLevels = world => [0, 1, 2, -1].map(i => ZONES.filter(zone => zone.map === world).at(i).last);

/// The lights that levels of this world show.
export const lightsOf = world => LIGHTS.filter((_, i) => lastLevels(world)[i] !== lastLevels(world)[i - 1]);

/// The game numbers the pictures "back1", "back2" … in the order of the table BACKGROUNDS.
const pictureFile = (world, light) => `assets/graphics/mobile/backgrounds/back${LIGHTS.length * (world - 1) + LIGHTS.indexOf(light) + 1}.jpg`;

async function readLights(file, world, definitions) {
    const { SchemaCheck } = await import('./data/schemaCheck.mjs');
    const isThing = reference => Boolean(definitions.get(reference.replace('thing ', '')));
    const checker = new SchemaCheck(new URL('./lights/schema.json', import.meta.url), { has: isThing });
    const lights = checker.read(file, 'world');
    checker.finish();
    const missing = lightsOf(world).slice(1).filter(light => !(light in lights));
    if (missing.length) throw new Mistake(file, 0, `"${missing[0]}" is missing, which levels of this world show; add it`);
    return lights;
}

/// Draws a world in a light, with `scale` pixels for each unit.
export async function drawLight(world, light, scale, definitions, out) {
    const file = path.join(definitions.art, `backgrounds/world${world}.svg`), drawing = fs.readFileSync(file, 'utf8');
    if (light === LIGHTS[0]) return draw(file, scale, definitions, out);
    const [missing] = missingGroups(drawing), lights = await readLights(file.replace('.svg', '.json'), world, definitions);
    if (missing) throw new Mistake(file, 0, `has no group "${missing}"; begin it with a line <g id="${missing}"> and end it with a line </g>`);
    return draw(file, scale, definitions, out, relight(drawing, definitions, lights[light]));
}

function pictureStep(definitions, world, light) {
    const files = ['svg', 'json'].map(type => path.join(definitions.art, `backgrounds/world${world}.${type}`));
    const [drawing, lights] = files.map(file => (fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : ''));
    const things = [...lights.matchAll(/"([\w-]+)"/g), [, 'lampLight']].map(([, id]) => `<use href="#${id}"/>`);
    const { sources, ...inputs } = definitions.stepInputs(drawing + things.join(''));
    const target = pictureFile(world, light);
    return {
        name: `world ${world}, ${light}`,
        sources: [...files, ...sources],
        ...inputs,
        targets: [target],
        make: async out => saveJpeg(await drawLight(world, light, 1, definitions, out), path.join(out, target)),
    };
}

const tableStep = () => ({
    name: 'table of the level pictures',
    sources: [],
    settings: WORLDS.map(({ world }) => lastLevels(world)),
    targets: ['parts/data/BACKGROUNDS.json'],
    make: async out => fs.writeFileSync(path.join(out, 'parts/data/BACKGROUNDS.json'), JSON.stringify(WORLDS.flatMap(({ world }) => lastLevels(world)))),
});

export function steps(content) {
    const definitions = new Definitions(path.join(content, 'art'));
    if (!fs.existsSync(path.join(content, 'art/backgrounds'))) return [];
    return [...WORLDS.flatMap(({ world }) => lightsOf(world).map(light => pictureStep(definitions, world, light))), tableStep()];
}
