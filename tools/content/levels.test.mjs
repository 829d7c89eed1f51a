import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { build } from './build.mjs';
import { readLevel } from './levels/level.mjs';
import { SAME_SHAPE_DISTANCE, ALMOST_SAME } from './levels/maker/choose.mjs';
import { levelFiles } from './levels/maker/files.mjs';
import { similarityOf, outlineOf } from './levels/maker/similarity.mjs';
import { readWorldsTable } from './levels/world.mjs';

const testFolder = fs.mkdtempSync(path.join(os.tmpdir(), 'levels-'));
const [content, out] = ['content', 'out'].map(name => path.join(testFolder, name));
after(() => fs.rmSync(testFolder, { recursive: true }));
beforeEach(() => fs.rmSync(content, { recursive: true, force: true }));

function write(files) {
    fs.mkdirSync(path.join(content, 'levels'), { recursive: true });
    for (const [name, text] of Object.entries(files)) fs.writeFileSync(path.join(content, 'levels', `${name}.level`), text);
}
const levelsTable = () => JSON.parse(fs.readFileSync(path.join(out, 'parts/data/LEVELS.json')));

const PLINTH = `
[][a[b[]
[][b[a[]

..[][]..
..[][]..
`;

test('a drawn level becomes a row of the table LEVELS', async () => {
    write({ '001': `name Plinth\nsymbols 4,1\neasy 3\ngold a b\n${PLINTH}` });
    assert.deepEqual(await build({ out, content }), []);
    const lists = { goldDuplicate: [4, 1], suitsDuplicate: [4, 1], tilesDuplicate: [4, 1] };
    const easyLists = { easyGoldDuplicate: [0, 3], easySuitsDuplicate: [0, 3], easyTilesDuplicate: [0, 3] };
    assert.deepEqual(levelsTable(), [[1, 'normal', [8, 40, 100], {
        score: 156,
        items: [['item1', 1], ['item2', 1], ['item3', 1]],
        tasks: [{ type: 'collectGold', amount: 2, params: '0.10.10-0.12.12-|0.12.10-0.10.12-' },
            { type: 'collectGems', amount: 4 }, { type: 'collectTiles' }],
        rigEnabled: 1, attemptRange: [4, 4], ...lists, ...easyLists,
    }, '8.10,10.10,12.10,14.10,8.12,10.12,12.12,14.12|10.10,12.10,10.12,12.12', '', '', '0,0', 1, '']]);
});

test('a drawing can have tiles between two rows, and tiles that get the same symbol', async () => {
    write({ '001': 'name Steps\nsame a 11\nsame b\n\n[a[]..[]()\n[b[]..[]..\n.[b[][a...\n' });
    assert.deepEqual(await build({ out, content }), []);
    const [row] = levelsTable();
    assert.equal(row[4], '7.9,9.9,13.9,15.10,7.11,9.11,13.11,8.13,10.13,12.13');
    assert.equal(row[6], '0.7.9-0.12.13-11|0.7.11-0.8.13-');
});

test('worlds.csv may have any spacing and comments, but no missing numbers', () => {
    const worlds = [{ end: 100, size: 20 }, { end: 180, size: 40 }];
    assert.deepEqual(readWorldsTable('// of both\n100, 20, 7, 3, 3, 4, 3,\n180, 40, 14, 3, 3, 3, 3,\n'), worlds);
    assert.deepEqual(readWorldsTable('100,20,7, 3,3,4,3, // the first\n  180,\n40, 14, 3, 3, 3, 3'), worlds);
    for (const table of ['100, 20, 7, 3, 3, 4', '100, 20, 7, 3, 3, 4, x,', '100 20 7 3 3 4 3'])
        assert.throws(() => readWorldsTable(table), /worlds.csv/, table);
});

test('the first stage of a house says which items the house needs', async () => {
    const [tower, attic] = ['[]..[]\n[]..[]\n[]..[]', '[][].[]\n[]..[]\n[].[][]'];
    write({
        '001': `name Plinth\n${PLINTH.replaceAll(/[ab]/g, ']')}`,
        30001: `name Tower\nopens 2\nneeds item1 1\n\n${tower}\n`,
        30002: `name Attic\n\n${attic}\n`,
    });
    assert.deepEqual(await build({ out, content }), []);
    const stages = levelsTable().slice(1).map(row => row[3]);
    assert.deepEqual(stages.map(({ level, order }) => [level, order]), [[1, 1], [1, 2]]);
    assert.deepEqual(stages.map(stage => stage.requiredItems), [[['item1', 1]], undefined]);
    assert.equal(stages[0].goldDuplicate, undefined);
});

test('a house with more stages gives more time, unless its drawing sets the time', async () => {
    const boards = ['[]..[]\n[]..[]\n[]..[]', '[][].[]\n[]..[]\n[].[][]', '[]..[]\n[][][][]\n'];
    const timeOf = async (stages, head = '') => {
        write({ '001': `name Plinth\n${PLINTH.replaceAll(/[ab]/g, ']')}`, '002': 'name Post\n\n[][]\n[][]\n' });
        for (let stage = 0; stage < stages; stage++)
            write({ [30001 + stage]: `name Tower\nopens 2\nneeds item1 1\n${stage ? '' : head}\n${boards[stage]}\n` });
        assert.deepEqual(await build({ out, content }), []);
        return levelsTable()[2][3].timeMultiplier;
    };
    const times = [await timeOf(1), await timeOf(2), await timeOf(3)];
    assert.ok(times[0] < times[1] && times[1] < times[2], times.join());
    assert.equal(await timeOf(3, 'time 1.3\n'), 1.3);
});

test('houses that need more items than the levels of their zone give are reported', async () => {
    write({
        '001': `name Plinth\n${PLINTH.replaceAll(/[ab]/g, ']')}`,
        30001: 'name Tower\nopens 2\nneeds item1 1, item2 1\n\n[]..[]\n[]..[]\n[]..[]\n',
    });
    assert.match((await build({ out, content })).join('\n'), /30001\.level:1: .* need 2 items, the zone has 1 levels; /);
});

test('events use all levels except the first ten, in pools from the easiest to the hardest', async () => {
    const row = '[]..[]\n', feels = { 11: 'hard', 12: 'easy', 14: 'easy' };
    const numbers = Array.from({ length: 15 }, (_, i) => i + 1);
    write(Object.fromEntries(numbers.map(number => [String(number).padStart(3, '0'),
        `name Posts\nfeel ${feels[number] ?? 'normal'}\n\n${row.repeat(number > 12 ? number - 12 : number)}${number > 12 ? '..[][]\n' : ''}`])));
    assert.deepEqual(await build({ out, content }), []);
    const pools = JSON.parse(fs.readFileSync(path.join(out, 'parts/data/LEVEL_POOL.json')));
    assert.deepEqual(Object.values(pools), [[14], [12], [13], [15], [11]]);
});

test('every mistake in a drawing is one line: file, line number, what is wrong and what to do', async () => {
    write({
        '001': `name\nfeel odd\nsame a 99\nstars 60 25 100\ncolour red\nsymbols 9,9\ntasks gold, gems 40, tiles\nrig easy\n${PLINTH.replaceAll('b', ']')}`,
        '002': 'name Slips\n\n[][][].[\n[][][]\n\n......[]\n',
        '003': 'name Empty\n',
        '005': `name Plinth\n${PLINTH.replaceAll(/[ab]/g, ']')}`,
        9999: 'name Beyond\n\n[][]\n[][]\n',
        30001: 'name Tower\ntime 180\nname Keep\n\n[]..[]\n[]..[]\n[]..[]\n',
    });
    const lines = (await build({ out, content })).map(line => line.replace('content/levels/', ''));
    const found = start => lines.filter(line => line.startsWith(start)).length;
    for (const start of ['001.level:1: it has no name', '001.level:2: "odd" is no difficulty', '001.level:3: "99" is no symbol',
        '001.level:4: the three percentages must be in ascending order', '001.level:5: "colour" is unknown here', '001.level:6: symbols make 54 tiles',
        '001.level:7: 40 gems', '001.level:8: "easy" is not allowed here',
        '002.level:3: "[" in column 8 is half a tile', '002.level:6: the tile in column 7 of layer 2 hangs in the air',
        '002.level:1: 7 tiles can\'t all be paired', '003.level:1: no tile is drawn', '005.level:1: number 4 is missing',
        '9999.level:1: no zone has this number',
        '30001.level:2: the time is a factor, not 180 seconds', '30001.level:3: "name" stands on line 1'])
        assert.equal(found(start), 1, `${start}\n${lines.join('\n')}`);
    assert.ok(lines.every(line => line.includes('; ')), 'each message says what to do');
    assert.ok(!fs.existsSync(path.join(out, 'parts/data/LEVELS.json')));
});

test('levels that are close to each other have different names and shapes', () => {
    const levels = [...levelFiles()].filter(([number]) => number < 30000).sort(([a], [b]) => a - b)
        .map(([number, file]) => {
            const { head: { name }, tiles } = readLevel(file);
            return { number, name, outline: outlineOf(tiles) };
        });
    const again = levels.flatMap((level, i) => levels.slice(i + 1, i + SAME_SHAPE_DISTANCE)
        .filter(({ name, outline }) => name === level.name || similarityOf(outline, level.outline) >= ALMOST_SAME)
        .map(({ number, name }) => `${level.number} ${level.name}, ${number} ${name}`));
    assert.deepEqual(again, []);
});
