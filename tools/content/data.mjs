// Makes the game-data file, which holds all tables by their names: mobileData.bin for the game, mobileData.json for
// people and tests.
//   content/tables/CONFIG.json    is the table CONFIG
//   content/tables/boosters.json  holds several small tables of one feature, each under its name
//   content/layout/MapScreen.json is the record "MapScreen" of the table LAYOUT
// Other modules make further tables and layout records, as parts/data/NAME.json and parts/layout/NAME.json.
// tables/schema.json says what people may write into tables, and what each value does to a player.

import fs from 'fs';
import path from 'path';
import zlib from 'zlib';
import { fileURLToPath } from 'url';
import { Mistake } from './mistake.mjs';
import { picturesIn } from './art/atlasList.mjs';
import { writeAmf3 } from './data/amf3.mjs';
import { joinLayouts } from './data/layout.mjs';
import { houseOf } from './levels/world.mjs';
import * as levels from './levels.mjs';
import * as maps from './maps.mjs';
import * as hitAreas from './hitAreas.mjs';
import * as lights from './lights.mjs';
import * as sound from './sound.mjs';
import * as texts from './texts.mjs';

// The tables that the game server of developers and tests needs. They get a small file of their own, so that the server
// starts at once.
const isForServer = name => name.startsWith('SERVER_')
    || ['CONFIG', 'EXPERIENCE_LEVELS', 'HELPERS', 'LOCKS', 'ZONE_TREASURE_DATA'].includes(name);

const TABLES_FOLDER = 'parts/data/', LAYOUTS_FOLDER = 'parts/layout/';
const TABLE_MODULES = [levels, lights, maps, hitAreas, sound, texts];
const SCHEMA = new URL('./tables/schema.json', import.meta.url), LAYOUT_SCHEMA = new URL('./layout/schema.json', import.meta.url);
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..');

function jsonFilesIn(folder) {
    const names = fs.existsSync(folder) ? fs.readdirSync(folder).sort() : [];
    return names.filter(name => name.endsWith('.json')).map(name => path.join(folder, name));
}

/// Names to which tables may refer, except those of texts and levels: pictures, clips, and the tutorial steps in the
/// game's code. There a name that ends with "_" stands for 200 numbered steps.
function referableNames(content) {
    const folder = path.join(root, 'src/single/view/tutorials');
    const code = fs.readdirSync(folder).map(name => fs.readFileSync(path.join(folder, name), 'utf8')).join('');
    const steps = [...code.matchAll(/"(\w+)"/g)].flatMap(([, id]) =>
        (id.endsWith('_') ? Array.from({ length: 200 }, (_, number) => id + number) : id));
    const clips = jsonFilesIn(path.join(content, 'clips/LiveOps')).map(file => `clip LiveOps/${path.basename(file, '.json')}`);
    return [...picturesIn(path.join(content, 'art')).map(name => `picture ${name}`), ...clips, ...steps.map(id => `tutorial step ${id}`)];
}

const textAndLevelNames = ({ LOCALES: [{ keys }] = [{ keys: {} }], LEVELS = [] }) => [
    ...Object.keys(keys).map(key => `text ${key}`),
    ...LEVELS.filter(([number]) => !houseOf(number)).map(([number]) => `level ${number}`),
];

/// Mistakes for values that are described in the schema but missing in the tables: the game needs them all.
function missingValues(data, folder) {
    const { CONFIG, tables } = JSON.parse(fs.readFileSync(SCHEMA, 'utf8')).definitions, all = { ...data, ...data.CONFIG };
    return Object.entries({ ...CONFIG.properties, ...tables.properties })
        .filter(([name, { description }]) => !(name in all) && !description.startsWith('left out'))
        .map(([name, { description }]) => new Mistake(path.join(folder, name in CONFIG.properties ? 'CONFIG.json' : ''), 0, `"${name}" is missing (${description}); add it`));
}

async function makeData(out, layouts, tables, madeTargets, otherNames) {
    // loading it takes a moment, and only this step needs it
    const { SchemaCheck } = await import('./data/schemaCheck.mjs');
    const [data, mistakes, fileOfTable] = [{}, [], new Map()];
    const collectMistakes = action => {
        try {
            action();
        } catch (error) {
            mistakes.push(...(error instanceof AggregateError ? error.errors : [error]));
        }
    };
    const addTable = (name, table, file) => {
        if (fileOfTable.has(name)) throw new Mistake(file, 0, `the table ${name} also comes from ${path.basename(fileOfTable.get(name))}; remove one of them`);
        fileOfTable.set(name, file);
        data[name] = table;
    };
    const madeFilesIn = folder => madeTargets.filter(target => target.startsWith(folder)).map(target => path.join(out, target));
    const read = file => [path.basename(file, '.json'), JSON.parse(fs.readFileSync(file, 'utf8'))];
    for (const file of madeFilesIn(TABLES_FOLDER)) addTable(...read(file), file);
    if (layouts.length)
        collectMistakes(() => {
            const checker = new SchemaCheck(LAYOUT_SCHEMA), layout = joinLayouts(layouts, checker);
            checker.finish();
            for (const [name, records] of madeFilesIn(LAYOUTS_FOLDER).map(read)) layout[name] = { ...layout[name], ...records };
            addTable('LAYOUT', layout, path.dirname(layouts[0]));
        });
    const checker = new SchemaCheck(SCHEMA, new Set([...otherNames, ...textAndLevelNames(data)]));
    for (const file of tables)
        collectMistakes(() => {
            const name = path.basename(file, '.json'), isOneTable = name === name.toUpperCase();
            const content = checker.read(file, isOneTable ? name : 'tables');
            if (isOneTable) addTable(name, content, file);
            else for (const [key, table] of Object.entries(content ?? {})) collectMistakes(() => addTable(key, table, file));
        });
    collectMistakes(() => checker.finish());
    if (tables.length && !mistakes.length) mistakes.push(...missingValues(data, path.dirname(tables[0])));
    if (mistakes.length) throw new AggregateError(mistakes);
    return data;
}

export function steps(content) {
    const [layouts, tables] = ['layout', 'tables'].map(name => jsonFilesIn(path.join(content, name)));
    const madeTargets = TABLE_MODULES.flatMap(maker => maker.steps(content)).flatMap(step => step.targets)
        .filter(target => target.startsWith(TABLES_FOLDER) || target.startsWith(LAYOUTS_FOLDER));
    const targets = ['assets/mobileData.bin', 'assets/mobileData.json', 'assets/serverData.json'];
    if (!layouts.length && !tables.length) return [];
    const otherNames = referableNames(content);
    return [{
        name: 'game data',
        sources: [...layouts, ...tables],
        settings: otherNames,
        uses: madeTargets,
        targets,
        make: async out => {
            const data = await makeData(out, layouts, tables, madeTargets, otherNames);
            fs.writeFileSync(path.join(out, targets[0]), zlib.deflateSync(writeAmf3(data), { level: 9 }));
            fs.writeFileSync(path.join(out, targets[1]), JSON.stringify(data));
            const serverTables = Object.entries(data).filter(([name]) => isForServer(name));
            fs.writeFileSync(path.join(out, targets[2]), JSON.stringify(Object.fromEntries(serverTables)));
        },
    }];
}
