// Makes levels as hard as they shall feel. It reads what the game's own program `levels` found out, and changes the
// number of symbols where a normal player wins too often or too seldom:
//   ./play --levels --games 40 | node tools/content/levels/maker/tune.mjs
import fs from 'fs';
import { levelFiles } from './files.mjs';

const files = levelFiles();

/// How many of 100 games a normal player should win: at least, best, at most.
const WINS = { easy: [85, 93, 100], normal: [74, 84, 95], hard: [55, 64, 80], feast: [70, 80, 92] };
/// And of the games for its three chests, taken together: at least, best.
const CHESTS = [74, 80];
const EASIER = 1.3; // a board gets easier with the tiles that share a symbol: so much, in odds, for e times as many
const TILES_PER_SYMBOL = [4, 20];

const odds = wins => Math.log((wins + 2) / (102 - wins));

function tuned({ tiles, symbols, wins, chests, feel }) {
    const [least, best, most] = WINS[feel], isUnkind = chests < CHESTS[0];
    if (wins >= least && wins <= most && !isUnkind) return symbols;
    const change = isUnkind ? odds(CHESTS[1]) - odds(chests) : odds(best) - odds(wins);
    const each = tiles / symbols * Math.exp(change / EASIER);
    return Math.round(tiles / Math.min(TILES_PER_SYMBOL[1], Math.max(TILES_PER_SYMBOL[0], each)));
}

let changed = 0;
for (const line of fs.readFileSync(0, 'utf8').split('\n').filter(row => /^ *\d+ +\d+ +\d/.test(row))) {
    const [number, tiles, , symbols, , , wins, , gold, gems] = line.trim().split(/\s+/).map(Number), file = files.get(number);
    const chests = (wins + gold + gems) / 3; // no number for a house, which has none
    const text = fs.readFileSync(file, 'utf8'), feel = text.match(/^feel (.*)/m)?.[1] ?? 'normal';
    const better = Math.min(36, tuned({ tiles, symbols, wins, chests, feel }));
    const asked = text.match(/^symbols .*/m)?.[0];
    if (better === symbols || asked?.includes(',')) continue; // or it is told exactly
    fs.writeFileSync(file, asked ? text.replace(asked, `symbols ${better}`)
        : text.replace(/^name .*(\nfeel .*)?/m, `$&\nsymbols ${better}`));
    changed++;
}
console.log(`${changed} levels tuned`);
