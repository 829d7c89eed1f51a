// Writes LEVEL_POOL.json: the levels that come back in endless sets and events, in five pools from the easiest up.
//   node tools/content/tables/pools.mjs        after LEVELS_BATCHING.maxLevel has risen, with the new levels in boards.tsv

import fs from 'fs';

const table = name => new URL(`../../../content/tables/${name}.json`, import.meta.url), FIRST = 11, POOL = 100; // levels at most in a pool
const { maxLevel } = JSON.parse(fs.readFileSync(table('CONFIG'), 'utf8')).LEVELS_BATCHING;
const [names, ...boards] = fs.readFileSync(new URL('boards.tsv', import.meta.url), 'utf8').trim().split('\n').map(line => line.split('\t'));
const of = name => board => +board[names.indexOf(name)], level = of('number'), wins = of('normal');

const known = boards.filter(board => FIRST <= level(board) && level(board) <= maxLevel);
const sorted = known.sort((a, b) => wins(b) - wins(a) || of('tiles')(a) - of('tiles')(b)).map(level);
const pools = ['SUPER RELIEF', 'RELIEF', 'BUILD UP', 'BLOCKER', 'SUPER BLOCKER'].map((name, i, all) => {
    const [from, to] = [i, i + 1].map(part => Math.round(part * sorted.length / all.length));
    const pool = sorted.slice(from, to), step = Math.max(1, pool.length / POOL);
    const chosen = Array.from({ length: Math.min(pool.length, POOL) }, (_, k) => pool[Math.floor(k * step)]);
    return `    "${name}": [${chosen.sort((a, b) => a - b).join(', ')}]`;
});
fs.writeFileSync(table('LEVEL_POOL'), `{\n${pools.join(',\n')}\n}\n`);
