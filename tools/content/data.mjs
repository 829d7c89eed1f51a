// The game-data file: one record of named tables, as the program reads it (.bin) and as a person can read it (.json).
//   content/tables/CONFIG.json    is the table CONFIG
//   content/tables/lives.json     holds several small tables of one feature, each under its name
//   content/layout/MapScreen.json is the record "MapScreen" of the table LAYOUT
// Tables and layout records that are made from something else come from modules of their own, as parts/data/NAME.json and
// parts/layout/NAME.json. What people may write into tables, and what that does to a player, stands in tables/schema.json.

import fs from 'fs';
import path from 'path';
import zlib from 'zlib';
import { fileURLToPath } from 'url';
import { Mistake } from './mistake.mjs';
import { picturesIn } from './art/list.mjs';
import { writeAmf3 } from './data/amf3.mjs';
import { layoutOf } from './data/layout.mjs';
import { houseOf } from './levels/world.mjs';
import * as levels from './levels.mjs';
import * as maps from './maps.mjs';
import * as shapes from './shapes.mjs';
import * as sound from './sound.mjs';
import * as texts from './texts.mjs';

// What the game server of developers and tests reads of it, so that it starts at once.
const isForServer = name => name.startsWith('SERVER_')
    || ['CONFIG', 'EXPERIENCE_LEVELS', 'HELPERS', 'LOCKS', 'ZONE_TREASURE_DATA'].includes(name);

const TABLES = 'parts/data/', LAYOUTS = 'parts/layout/';
const MAKERS = [levels, maps, shapes, sound, texts];
const SCHEMA = new URL('./tables/schema.json', import.meta.url), LAYOUT_SCHEMA = new URL('./layout/schema.json', import.meta.url);
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..');

function jsonFilesIn(folder) {
    const names = fs.existsSync(folder) ? fs.readdirSync(folder).sort() : [];
    return names.filter(name => name.endsWith('.json')).map(name => path.join(folder, name));
}

/// What tables refer to beside texts and levels: pictures, clips, and the steps of lessons in the program. It numbers those
/// that end with "_".
function namesOutside(content) {
    const folder = path.join(root, 'src/single/view/tutorials');
    const code = fs.readdirSync(folder).map(name => fs.readFileSync(path.join(folder, name), 'utf8')).join('');
    const steps = [...code.matchAll(/"(\w+)"/g)].flatMap(([, id]) =>
        (id.endsWith('_') ? Array.from({ length: 200 }, (_, number) => id + number) : id));
    const clips = jsonFilesIn(path.join(content, 'clips/LiveOps')).map(file => `clip LiveOps/${path.basename(file, '.json')}`);
    return [...picturesIn(path.join(content, 'art')).map(name => `picture ${name}`), ...clips, ...steps.map(id => `lesson ${id}`)];
}

const namesIn = ({ LOCALES: [{ keys }] = [{ keys: {} }], LEVELS = [] }) => [
    ...Object.keys(keys).map(key => `text ${key}`),
    ...LEVELS.filter(([number]) => !houseOf(number)).map(([number]) => `level ${number}`),
];

/// The game needs every number that the schema tells of.
function missingIn(data, folder) {
    const { CONFIG, tables } = JSON.parse(fs.readFileSync(SCHEMA, 'utf8')).definitions, all = { ...data, ...data.CONFIG };
    return Object.entries({ ...CONFIG.properties, ...tables.properties })
        .filter(([name, { description }]) => !(name in all) && !description.startsWith('left out'))
        .map(([name, { description }]) => new Mistake(path.join(folder, name in CONFIG.properties ? 'CONFIG.json' : ''), 0, `"${name}" is missing (${description}); add it`));
}

async function makeData(out, layouts, tables, made, outside) {
    const { Rules } = await import('./data/rules.mjs'); // takes a moment, which nobody else needs to wait
    const [data, mistakes, places] = [{}, [], new Map()];
    const attempt = action => {
        try {
            action();
        } catch (error) {
            mistakes.push(...(error instanceof AggregateError ? error.errors : [error]));
        }
    };
    const put = (name, table, file) => {
        if (places.has(name)) throw new Mistake(file, 0, `the table ${name} also comes from ${path.basename(places.get(name))}; remove one of them`);
        places.set(name, file);
        data[name] = table;
    };
    const parts = folder => made.filter(target => target.startsWith(folder)).map(target => path.join(out, target));
    const read = file => [path.basename(file, '.json'), JSON.parse(fs.readFileSync(file, 'utf8'))];
    for (const file of parts(TABLES)) put(...read(file), file);
    if (layouts.length)
        attempt(() => {
            const rules = new Rules(LAYOUT_SCHEMA), layout = layoutOf(layouts, rules);
            rules.finish();
            for (const [name, records] of parts(LAYOUTS).map(read)) layout[name] = { ...layout[name], ...records };
            put('LAYOUT', layout, path.dirname(layouts[0]));
        });
    const rules = new Rules(SCHEMA, new Set([...outside, ...namesIn(data)]));
    for (const file of tables)
        attempt(() => {
            const name = path.basename(file, '.json'), isOneTable = name === name.toUpperCase();
            const content = rules.read(file, isOneTable ? name : 'tables');
            if (isOneTable) put(name, content, file);
            else for (const [key, table] of Object.entries(content ?? {})) attempt(() => put(key, table, file));
        });
    attempt(() => rules.finish());
    if (tables.length && !mistakes.length) mistakes.push(...missingIn(data, path.dirname(tables[0])));
    if (mistakes.length) throw new AggregateError(mistakes);
    return data;
}

export function steps(content) {
    const [layouts, tables] = ['layout', 'tables'].map(name => jsonFilesIn(path.join(content, name)));
    const made = MAKERS.flatMap(maker => maker.steps(content)).flatMap(step => step.targets)
        .filter(target => target.startsWith(TABLES) || target.startsWith(LAYOUTS));
    const targets = ['assets/mobileData.bin', 'assets/mobileData.json', 'assets/serverData.json'];
    if (!layouts.length && !tables.length) return [];
    const outside = namesOutside(content);
    return [{
        name: 'game data',
        sources: [...layouts, ...tables],
        settings: outside,
        uses: made,
        targets,
        make: async out => {
            const data = await makeData(out, layouts, tables, made, outside);
            fs.writeFileSync(path.join(out, targets[0]), zlib.deflateSync(writeAmf3(data), { level: 9 }));
            fs.writeFileSync(path.join(out, targets[1]), JSON.stringify(data));
            const own = Object.entries(data).filter(([name]) => isForServer(name));
            fs.writeFileSync(path.join(out, targets[2]), JSON.stringify(Object.fromEntries(own)));
        },
    }];
}
