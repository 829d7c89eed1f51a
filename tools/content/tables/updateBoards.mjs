// Updates boards.tsv, from which simulate.mjs knows how often players win each level. It reads the results of the
// program `levels`:
//   ./play --levels | node tools/content/tables/updateBoards.mjs
//   ./play --levels --easy | node tools/content/tables/updateBoards.mjs easy
import fs from 'fs';

const file = new URL('boards.tsv', import.meta.url);
const [names, ...rows] = fs.readFileSync(file, 'utf8').trim().split('\n').map(line => line.split('\t'));
const boards = new Map(rows.map(row => [row[0], Object.fromEntries(names.map((name, i) => [name, row[i]]))]));

/// The columns of boards.tsv by the program's names for them.
const COLUMN_NAMES = process.argv[2] === 'easy' ? { normal: 'easy', gold: 'easy_gold', gems: 'easy_gems' }
    : Object.fromEntries(['tiles', 'careless', 'normal', 'careful', 'gold', 'gems'].map(name => [name, name]));

let columns = [];
for (const line of fs.readFileSync(0, 'utf8').split('\n').map(text => text.trim().split(/\s+/))) {
    if (line[0] === 'number') columns = line;
    if (!/^\d+$/.test(line[0])) continue;
    const board = boards.get(line[0]) ?? { number: line[0] };
    for (const [column, name] of Object.entries(COLUMN_NAMES)) {
        const value = line[columns.indexOf(column)];
        if (/^\d+$/.test(value)) board[name] = value; // houses have no values for the golden pair and gems
    }
    boards.set(line[0], board);
}
const sorted = [...boards.values()].sort((a, b) => a.number - b.number);
fs.writeFileSync(file, [names, ...sorted.map(board => names.map(name => board[name] ?? ''))].map(row => `${row.join('\t')}\n`).join(''));
