// The game-data file: one record of named tables, as the program reads it (.bin) and as a person can read it (.json).
//   content/tables/CONFIG.json    is the table CONFIG
//   content/tables/lives.json     holds several small tables of one feature, each under its name
//   content/layout/MapScreen.json is the record "MapScreen" of the table LAYOUT
// Tables and layout records that are made from something else come from modules of their own, as parts/data/NAME.json and
// parts/layout/NAME.json.

import fs from 'fs';
import path from 'path';
import zlib from 'zlib';
import { Mistake } from './mistake.mjs';
import { writeAmf3 } from './data/amf3.mjs';
import { readJson } from './data/json.mjs';
import { layoutOf } from './data/layout.mjs';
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

function jsonFilesIn(folder) {
    const names = fs.existsSync(folder) ? fs.readdirSync(folder).sort() : [];
    return names.filter(name => name.endsWith('.json')).map(name => path.join(folder, name));
}

function makeData(out, layouts, tables, made) {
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
            const layout = layoutOf(layouts);
            for (const [name, records] of parts(LAYOUTS).map(read)) layout[name] = { ...layout[name], ...records };
            put('LAYOUT', layout, path.dirname(layouts[0]));
        });
    for (const file of tables)
        attempt(() => {
            const name = path.basename(file, '.json'), content = readJson(file);
            if (name === name.toUpperCase()) put(name, content, file);
            else for (const [key, table] of Object.entries(content)) attempt(() => put(key, table, file));
        });
    if (mistakes.length) throw new AggregateError(mistakes);
    return data;
}

export function steps(content) {
    const [layouts, tables] = ['layout', 'tables'].map(name => jsonFilesIn(path.join(content, name)));
    const made = MAKERS.flatMap(maker => maker.steps(content)).flatMap(step => step.targets)
        .filter(target => target.startsWith(TABLES) || target.startsWith(LAYOUTS));
    const targets = ['assets/mobileData.bin', 'assets/mobileData.json', 'assets/serverData.json'];
    if (!layouts.length && !tables.length) return [];
    return [{
        name: 'game data',
        sources: [...layouts, ...tables],
        uses: made,
        targets,
        make: async out => {
            const data = makeData(out, layouts, tables, made);
            fs.writeFileSync(path.join(out, targets[0]), zlib.deflateSync(writeAmf3(data), { level: 9 }));
            fs.writeFileSync(path.join(out, targets[1]), JSON.stringify(data));
            const own = Object.entries(data).filter(([name]) => isForServer(name));
            fs.writeFileSync(path.join(out, targets[2]), JSON.stringify(Object.fromEntries(own)));
        },
    }];
}
