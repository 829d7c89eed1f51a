// Where the golden pair of a level may lie: so far in that a good part of the game leads there.
import { isFree, neighboursOf } from './board.mjs';
import { randomOf } from './random.mjs';

const WAYS = [0.35, 0.45, 0.55]; // of the tiles are gone when a pair comes free; a pair for each
const EARLY = 0.25, SELDOM = 0.05; // of the tiles; of the games
const LEAST_FOUND = 0.9; // of the games
const RUNS = 30, SURE_RUNS = 120, TRIED = 12; // games for a look, and for a good one; pairs that get a second look
const NOTICED = 3; // pairs of which a player takes the best

class Games {
    constructor(tiles, random) {
        this.tiles = tiles;
        this.around = neighboursOf(tiles);
        this.random = random;
    }

    /// One game of somebody who takes high tiles first, and those that free others, whatever their symbols. Some tiles
    /// stay. Tells for each tile how many were gone when it came free.
    play(kept = []) {
        const { tiles, around } = this, isThere = new Uint8Array(tiles.length).fill(1);
        const freeAt = new Float64Array(tiles.length).fill(Infinity);
        for (let gone = 0; gone < tiles.length; gone += 2) {
            const free = [];
            for (let i = 0; i < tiles.length; i++)
                if (isThere[i] && isFree(around[i], isThere)) {
                    freeAt[i] = Math.min(freeAt[i], gone);
                    if (!kept.includes(i)) free.push(i);
                }
            if (free.length < 2 || (kept.length && kept.every(i => freeAt[i] < Infinity))) break;
            for (const i of this.choose(free, isThere)) isThere[i] = 0;
        }
        return freeAt;
    }

    choose(free, isThere) {
        let best, most = -1;
        for (let k = 0; k < NOTICED; k++) {
            const one = Math.floor(this.random() * free.length), other = Math.floor(this.random() * (free.length - 1));
            const pair = [free[one], free[other + Number(other >= one)]], worth = this.worthOf(pair, isThere);
            if (worth > most) [best, most] = [pair, worth];
        }
        return best;
    }

    worthOf(pair, isThere) {
        for (const i of pair) isThere[i] = 0;
        const held = new Set(pair.flatMap(i => this.around[i].held));
        const freed = [...held].filter(i => isThere[i] && isFree(this.around[i], isThere));
        for (const i of pair) isThere[i] = 1;
        return pair.reduce((sum, i) => sum + this.tiles[i].layer, 2 * freed.length);
    }

    /// When pairs come free, as parts of the board, sorted.
    timesOf(games, [one, other]) {
        return games.map(freeAt => Math.max(freeAt[one], freeAt[other]) / this.tiles.length).sort((a, b) => a - b);
    }
}

const middleOf = times => times[times.length >> 1];
const beginOf = times => times[Math.floor(SELDOM * times.length)];

/// Up to three pairs of tiles that may be golden; none if all of the board comes free too soon.
export function goldenPairs(tiles, random, isAllowed = () => true) {
    const games = new Games(tiles, random), first = Array.from({ length: RUNS }, () => games.play());
    const isGood = ({ pair }) => [RUNS, SURE_RUNS].every(runs => {
        const times = games.timesOf(Array.from({ length: runs }, () => games.play(pair)), pair);
        return beginOf(times) >= EARLY && times[Math.floor(LEAST_FOUND * times.length)] < Infinity;
    });
    const places = tiles.map((_, i) => i).filter(i => isAllowed(tiles[i]) && first.some(freeAt => freeAt[i] > 0));
    const pairs = places.flatMap((one, k) => places.slice(k + 1).map(other => [one, other]))
        .map(pair => ({ pair, times: games.timesOf(first, pair) }));
    const hidden = pairs.filter(({ times }) => beginOf(times) >= EARLY), found = [];
    const takeFrom = list => {
        const good = list.find(isGood);
        if (good) found.push(good.pair);
    };
    for (const way of WAYS) {
        const taken = new Set(found.flat());
        takeFrom(hidden.filter(({ pair }) => !pair.some(i => taken.has(i)))
            .map(({ pair, times }) => ({ pair, cost: Math.abs(middleOf(times) - way) + 0.1 * random() }))
            .sort((a, b) => a.cost - b.cost).slice(0, TRIED));
    }
    if (!found.length) // an open board: the best that it has
        takeFrom(pairs.sort((a, b) => beginOf(b.times) - beginOf(a.times)).slice(0, 3 * TRIED));
    return found.map(pair => pair.map(i => tiles[i]));
}

/// Marks such pairs in a level that was read, and others than it has. False if there are none.
export function markGold(level) {
    const old = level.gold.map(({ mark }) => mark), others = level.same.map(({ mark }) => mark);
    const known = level.tiles.filter(({ mark }) => old.includes(mark)).map(({ i }) => i);
    const random = randomOf(['gold', level.number, ...known].join(' '));
    const pairs = goldenPairs(level.tiles, random, ({ mark }) => !others.includes(mark));
    for (const tile of level.tiles) if (old.includes(tile.mark)) tile.mark = '';
    const marks = [...'abcdefgh'].filter(mark => !others.includes(mark)).slice(0, pairs.length);
    pairs.forEach((pair, i) => pair.forEach(tile => (tile.mark = marks[i])));
    const lines = level.headText.split('\n').filter(line => !line.startsWith('gold '));
    level.headText = [...lines, ...(pairs.length ? [`gold ${marks.join(' ')}`] : [])].join('\n');
    return pairs.length > 0;
}
