// Makes the tables LEVELS and LEVEL_POOL from content/levels/NUMBER.level. Each file is a drawing of a level, or of one
// stage of a house.

import fs from 'fs';
import path from 'path';
import { POOLS, readLevel, makeLevelRow } from './levels/level.mjs';
import { WORLDS } from './levels/world.mjs';
import { nodesFile, levelPositions, readNodes } from './maps/tables.mjs';
import { Mistake } from './mistake.mjs';

/// The files of all levels and houses in the order of their numbers. They may lie in a folder for each world.
export function levelFilesIn(folder) {
    const files = fs.existsSync(folder) ? fs.readdirSync(folder, { recursive: true }) : [];
    const numberOf = file => parseInt(path.basename(file), 10);
    return files.filter(file => /^\d+\.level$/.test(path.basename(file))).sort((a, b) => numberOf(a) - numberOf(b))
        .map(file => path.join(folder, file));
}

/// The houses of a zone must not need more items than the player finds by winning each level of the zone once.
function checkNeededItems(levels, report) {
    const levelsInZone = levels.filter(level => !level.house), needed = new Map();
    let total = 0;
    for (const house of levels.filter(level => level.house?.stage === 1)) {
        for (const [item, amount] of house.needs ?? []) {
            const sum = (needed.get(item) ?? 0) + amount, available = levelsInZone.filter(level => level.items?.includes(item)).length;
            needed.set(item, sum);
            total += amount;
            if (sum > available)
                report(house, `the houses up to here need ${sum} ${item}, the levels of the zone give ${available}; ask for fewer`);
        }
        if (total > levelsInZone.length)
            report(house, `the houses up to here need ${total} items, the zone has ${levelsInZone.length} levels; ask for fewer`);
    }
}

/// Mistakes that can be found only by comparing all levels.
export function mistakesAcrossLevels(levels) {
    const mistakes = [], report = (level, text) => mistakes.push(new Mistake(level.file, 1, text));
    const shapes = new Map(), numbers = new Set(levels.map(level => level.number));
    for (const level of levels) {
        const { number, house } = level, shape = level.tiles.map(tile => [tile.layer, tile.x, tile.y]).join(' ');
        const duplicate = shapes.get(shape);
        if (duplicate) report(level, `it has the same shape as ${path.basename(duplicate.file)}; draw another`);
        shapes.set(shape, level);
        if (number > 1 && house?.stage !== 1 && !numbers.has(number - 1))
            report(level, `number ${number - 1} is missing before it; levels and the stages of a house run without gaps`);
    }
    for (const zone of new Set(levels.map(level => level.zone)))
        checkNeededItems(levels.filter(level => level.zone === zone), report);
    return mistakes;
}

const DIFFICULTY_BY_FEEL = { easy: 0, normal: 1, feast: 1, hard: 2 }, LAST_TUTORIAL_LEVEL = 10;

/// Endless levels and live events are chosen from all levels except those that begin the game with tutorials. Five
/// pools of the same size hold them by difficulty, from the easiest to the hardest.
function makePools(levels) {
    const known = levels.filter(level => !level.house && level.number > LAST_TUTORIAL_LEVEL)
        .sort((a, b) => DIFFICULTY_BY_FEEL[a.feel] - DIFFICULTY_BY_FEEL[b.feel] || a.tiles.length - b.tiles.length);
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
        uses: hasMaps ? WORLDS.map(({ world }) => nodesFile(world)) : [],
        targets,
        make: async out => {
            const levels = files.map(readLevel);
            const mistakes = [...levels.flatMap(level => level.mistakes), ...mistakesAcrossLevels(levels)];
            if (mistakes.length) throw new AggregateError(mistakes);
            const places = hasMaps ? levelPositions(readNodes(out)) : new Map();
            const placeOf = ({ number, house }) => places.get(house ? `house${house.number}` : `level${number}`);
            const stageCounts = {};
            for (const { house } of levels) if (house) stageCounts[house.number] = (stageCounts[house.number] ?? 0) + 1;
            const tables = [levels.map(level => makeLevelRow(level, placeOf(level), stageCounts[level.house?.number])), makePools(levels)];
            tables.forEach((table, i) => fs.writeFileSync(path.join(out, targets[i]), JSON.stringify(table)));
        },
    }];
}
