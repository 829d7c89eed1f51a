// Corrects the number of symbols in levels that a normal player wins too often or too seldom. It reads the results of
// the program `levels`:
//   ./play --levels --games 40 | node tools/content/levels/maker/tune.mjs
import fs from 'fs';
import { levelFiles } from './files.mjs';

const files = levelFiles();

/// How many of 100 games a normal player should win: minimum, best value, maximum.
const WINS = { easy: [85, 93, 100], normal: [74, 84, 95], hard: [55, 64, 80], feast: [70, 80, 92] };
/// How often a normal player should win on average of a level's three goals, in percent: minimum, best value.
const GOAL_WINS = [74, 80];
// by how much the logarithm of the odds of winning grows when e times as many tiles share a symbol
const LOG_ODDS_PER_LOG_TILES = 1.3;
const TILES_PER_SYMBOL_RANGE = [4, 20];

const logOdds = wins => Math.log((wins + 2) / (102 - wins));

function tunedSymbolCount({ tiles, symbols, wins, goalWins, feel }) {
    const [least, best, most] = WINS[feel], isTooHard = goalWins < GOAL_WINS[0];
    if (wins >= least && wins <= most && !isTooHard) return symbols;
    const change = isTooHard ? logOdds(GOAL_WINS[1]) - logOdds(goalWins) : logOdds(best) - logOdds(wins);
    const each = tiles / symbols * Math.exp(change / LOG_ODDS_PER_LOG_TILES);
    return Math.round(tiles / Math.min(TILES_PER_SYMBOL_RANGE[1], Math.max(TILES_PER_SYMBOL_RANGE[0], each)));
}

let changedCount = 0;
for (const line of fs.readFileSync(0, 'utf8').split('\n').filter(row => /^ *\d+ +\d+ +\d/.test(row))) {
    const [number, tiles, , symbols, , , wins, , gold, gems] = line.trim().split(/\s+/).map(Number), file = files.get(number);
    const goalWins = (wins + gold + gems) / 3; // NaN for a house, which has only one goal
    const text = fs.readFileSync(file, 'utf8'), feel = text.match(/^feel (.*)/m)?.[1] ?? 'normal';
    const newCount = Math.min(36, tunedSymbolCount({ tiles, symbols, wins, goalWins, feel }));
    const symbolsLine = text.match(/^symbols .*/m)?.[0];
    // an exact list of symbols, written by hand, stays
    if (newCount === symbols || symbolsLine?.includes(',')) continue;
    fs.writeFileSync(file, symbolsLine ? text.replace(symbolsLine, `symbols ${newCount}`)
        : text.replace(/^name .*(\nfeel .*)?/m, `$&\nsymbols ${newCount}`));
    changedCount++;
}
console.log(`levels changed: ${changedCount}`);
