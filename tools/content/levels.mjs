// The tables of levels: content/levels/NUMBER.level, one drawing a level, or a stage of a house.

import fs from 'fs';
import path from 'path';
import { POOLS, readLevel, rowOf } from './levels/level.mjs';
import { WORLDS } from './levels/world.mjs';
import { nodesOf, placesOf, readNodes } from './maps/tables.mjs';
import { Mistake } from './mistake.mjs';

/// The drawings in the order of their numbers. Each world may have a folder.
export function levelFilesIn(folder) {
    const files = fs.existsSync(folder) ? fs.readdirSync(folder, { recursive: true }) : [];
    const numberOf = file => parseInt(path.basename(file), 10);
    return files.filter(file => /^\d+\.level$/.test(path.basename(file))).sort((a, b) => numberOf(a) - numberOf(b))
        .map(file => path.join(folder, file));
}

/// The houses of a zone are content with what its levels give with one win each.
function checkNeeds(levels, tell) {
    const plain = levels.filter(level => !level.house), needed = new Map();
    let all = 0;
    for (const house of levels.filter(level => level.house?.stage === 1)) {
        for (const [item, amount] of house.needs ?? []) {
            const sum = (needed.get(item) ?? 0) + amount, most = plain.filter(level => level.items?.includes(item)).length;
            needed.set(item, sum);
            all += amount;
            if (sum > most)
                tell(house, `the houses up to here need ${sum} ${item}, the levels of the zone give ${most}; ask for fewer`);
        }
        if (all > plain.length)
            tell(house, `the houses up to here need ${all} items, the zone has ${plain.length} levels; ask for fewer`);
    }
}

/// What only shows when all levels are seen together.
export function worldMistakes(levels) {
    const mistakes = [], tell = (level, text) => mistakes.push(new Mistake(level.file, 1, text));
    const shapes = new Map(), numbers = new Set(levels.map(level => level.number));
    for (const level of levels) {
        const { number, house } = level, shape = level.tiles.map(tile => [tile.layer, tile.x, tile.y]).join(' ');
        const twin = shapes.get(shape);
        if (twin) tell(level, `it has the same shape as ${path.basename(twin.file)}; draw another`);
        shapes.set(shape, level);
        if (number > 1 && house?.stage !== 1 && !numbers.has(number - 1))
            tell(level, `number ${number - 1} is missing before it; levels and the stages of a house run without gaps`);
    }
    for (const zone of new Set(levels.map(level => level.zone)))
        checkNeeds(levels.filter(level => level.zone === zone), tell);
    return mistakes;
}

const HARDNESS = { easy: 0, normal: 1, feast: 1, hard: 2 }, LAST_LESSON = 10;

/// Endless sets and events draw from all levels but the first: five pools of the same size, from the easiest up.
function poolsOf(levels) {
    const known = levels.filter(level => !level.house && level.number > LAST_LESSON)
        .sort((a, b) => HARDNESS[a.feel] - HARDNESS[b.feel] || a.tiles.length - b.tiles.length);
    return Object.fromEntries(POOLS.map((name, i) => {
        const [from, to] = [i, i + 1].map(part => Math.round(part * known.length / POOLS.length));
        return [name, known.slice(from, to).map(level => level.number)];
    }));
}

export function steps(content) {
    const folder = path.join(content, 'levels'), files = levelFilesIn(folder);
    const targets = ['LEVELS', 'LEVEL_POOL'].map(table => `parts/data/${table}.json`);
    if (!files.length) return [];
    const hasMaps = fs.existsSync(path.join(content, 'maps'));
    return [{
        name: 'levels',
        sources: files,
        uses: hasMaps ? WORLDS.map(({ world }) => nodesOf(world)) : [],
        targets,
        make: async out => {
            const levels = files.map(readLevel);
            const mistakes = [...levels.flatMap(level => level.mistakes), ...worldMistakes(levels)];
            if (mistakes.length) throw new AggregateError(mistakes);
            const places = hasMaps ? placesOf(readNodes(out)) : new Map();
            const placeOf = ({ number, house }) => places.get(house ? `house${house.number}` : `level${number}`);
            const boards = {};
            for (const { house } of levels) if (house) boards[house.number] = (boards[house.number] ?? 0) + 1;
            const tables = [levels.map(level => rowOf(level, placeOf(level), boards[level.house?.number])), poolsOf(levels)];
            tables.forEach((table, i) => fs.writeFileSync(path.join(out, targets[i]), JSON.stringify(table)));
        },
    }];
}
