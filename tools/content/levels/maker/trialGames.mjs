// Simulates games on a board before its symbols are fixed, to find out when each tile becomes free.
import { isFree, neighboursOf } from './board.mjs';

const PAIRS_NOTICED = 3; // pairs that a normal player sees at once, of which he takes the best; a careful one sees all
// the value of a tile that becomes free, and of each symbol that can be matched afterwards
const FREED_TILE_VALUE = 2, MATCH_VALUE = 1.5;

function pairsOf(list, isPair) {
    const pairs = [];
    for (let k = 1; k < list.length; k++)
        for (let i = 0; i < k; i++) if (isPair(list[i], list[k])) pairs.push([list[i], list[k]]);
    return pairs;
}

/// The number of symbols that appear at least twice.
function countMatchableSymbols(symbols) {
    const once = new Set(), twice = new Set();
    for (const symbol of symbols) (once.has(symbol) ? twice : once).add(symbol);
    return twice.size;
}

export class TrialGames {
    constructor(tiles, symbols, random) {
        this.tiles = tiles;
        this.around = neighboursOf(tiles);
        this.symbols = symbols;
        this.random = random;
    }

    /// Returns the symbol of each tile, chosen at random; golden tiles have -1.
    deal(golden) {
        const symbolOf = new Int16Array(this.tiles.length).fill(-1), places = [...symbolOf.keys()];
        for (let i = places.length - 1; i > 0; i--) {
            const other = Math.floor(this.random() * (i + 1));
            [places[i], places[other]] = [places[other], places[i]];
        }
        places.filter(i => !golden.includes(i)).forEach((i, k) => (symbolOf[i] = (k >> 1) % this.symbols));
        return symbolOf;
    }

    /// Plays one game and returns, for each tile, how many tiles were gone when it became free.
    /// The simulated player first takes pairs that block a golden tile he can see, otherwise high tiles and those that
    /// make others free. A careful player also looks for pairs that leave many matches. The game ends when the golden
    /// pair is free. Afterwards `isStuck` says whether there was a moment without a match.
    play(golden = [], isCareful = false) {
        this.isStuck = false;
        const { tiles, around } = this, isThere = new Uint8Array(tiles.length).fill(1), symbolOf = this.deal(golden);
        const freeAt = new Float64Array(tiles.length).fill(Infinity);
        for (let goneCount = 0; goneCount < tiles.length; goneCount += 2) {
            const free = [];
            for (let i = 0; i < tiles.length; i++)
                if (isThere[i] && isFree(around[i], isThere)) {
                    freeAt[i] = Math.min(freeAt[i], goneCount);
                    if (!golden.includes(i)) free.push(i);
                }
            if (free.length < 2 || (golden.length && golden.every(i => freeAt[i] < Infinity))) break;
            for (const i of this.choose(free, isThere, symbolOf, golden, isCareful)) isThere[i] = 0;
        }
        return freeAt;
    }

    /// Chooses the next pair. If nothing matches, any two free tiles are taken, as after a shuffle.
    choose(free, isThere, symbolOf, golden, isCareful) {
        const same = pairsOf(free, (one, other) => symbolOf[one] === symbolOf[other]);
        const pairs = same.length ? same : pairsOf(free, () => true), blocking = this.tilesBlocking(golden, isThere);
        const useful = pairs.filter(pair => pair.some(i => blocking.has(i))), candidates = useful.length ? useful : pairs;
        this.isStuck ||= !same.length;
        let best, bestValue = -1;
        for (let k = isCareful ? candidates.length : Math.min(PAIRS_NOTICED, candidates.length); k > 0; k--) {
            const [pair] = candidates.splice(Math.floor(this.random() * candidates.length), 1);
            const value = this.valueOfPair(pair, isThere, free, isCareful && symbolOf);
            if (value > bestValue) [best, bestValue] = [pair, value];
        }
        return best;
    }

    /// The tiles that block the visible golden tiles: all above them, and the shorter row beside them.
    tilesBlocking(golden, isThere) {
        const { around } = this;
        const reach = (i, side) => {
            const found = new Set([i]); // grows during the loop
            for (const one of found) around[one][side].filter(next => isThere[next]).forEach(next => found.add(next));
            return [...found];
        };
        const isSeen = i => !around[i].cover.every(above => isThere[above]);
        return new Set(golden.filter(i => isSeen(i) && !isFree(around[i], isThere)).flatMap(i => {
            const [left, right] = [reach(i, 'left'), reach(i, 'right')];
            return [...reach(i, 'above'), ...(left.length < right.length ? left : right)];
        }));
    }

    /// How good it is to take a pair. If `symbolOf` is given, the matches that are possible afterwards count, too.
    valueOfPair(pair, isThere, free, symbolOf) {
        for (const i of pair) isThere[i] = 0;
        const held = new Set(pair.flatMap(i => this.around[i].blocked));
        const freed = [...held].filter(i => isThere[i] && !free.includes(i) && isFree(this.around[i], isThere));
        const choices = symbolOf ? countMatchableSymbols([...free.filter(i => isThere[i]), ...freed].map(i => symbolOf[i])) : 0;
        for (const i of pair) isThere[i] = 1;
        return pair.reduce((sum, i) => sum + this.tiles[i].layer, FREED_TILE_VALUE * freed.length + MATCH_VALUE * choices);
    }

    /// The share of the board that is gone once a pair has become free and was taken.
    shareGone(freeAt, [one, other]) {
        return (Math.max(freeAt[one], freeAt[other]) + 2) / this.tiles.length;
    }
}
