// The table of levels: content/levels/NUMBER.level, one drawing a level, or a stage of a house.

import fs from 'fs';
import path from 'path';
import { readLevel, rowOf } from './levels/level.mjs';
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
    const needed = new Map(), given = (zone, item) =>
        levels.filter(level => !level.house && level.zone === zone && level.items?.includes(item)).length;
    for (const level of levels.filter(one => one.house?.stage === 1))
        for (const [item, amount] of level.needs ?? []) {
            const sum = (needed.get(item) ?? 0) + amount, most = given(level.zone, item);
            needed.set(item, sum);
            if (sum > most)
                tell(level, `the houses up to here need ${sum} ${item}, the levels of the zone give ${most}; ask for fewer`);
        }
    return mistakes;
}

export function steps(content) {
    const folder = path.join(content, 'levels'), files = levelFilesIn(folder), target = 'parts/data/LEVELS.json';
    if (!files.length) return [];
    const hasMaps = fs.existsSync(path.join(content, 'maps'));
    return [{
        name: 'levels',
        sources: files,
        uses: hasMaps ? WORLDS.map(({ world }) => nodesOf(world)) : [],
        targets: [target],
        make: async out => {
            const levels = files.map(readLevel);
            const mistakes = [...levels.flatMap(level => level.mistakes), ...worldMistakes(levels)];
            if (mistakes.length) throw new AggregateError(mistakes);
            const places = hasMaps ? placesOf(readNodes(out)) : new Map();
            const placeOf = ({ number, house }) => places.get(house ? `house${house.number}` : `level${number}`);
            fs.writeFileSync(path.join(out, target), JSON.stringify(levels.map(level => rowOf(level, placeOf(level)))));
        },
    }];
}
