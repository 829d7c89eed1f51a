// Games on a board that has no deal yet: when does each tile come free?
import { isFree, neighboursOf } from './board.mjs';

const NOTICED = 3; // pairs of which a player takes the best; a keen one sees all
const FREED = 2, CHOICE = 1.5; // what a tile that gets free is worth, and a symbol that can be matched afterwards

function pairsOf(list, isPair) {
    const pairs = [];
    for (let k = 1; k < list.length; k++)
        for (let i = 0; i < k; i++) if (isPair(list[i], list[k])) pairs.push([list[i], list[k]]);
    return pairs;
}

/// How many symbols are there twice or more.
function choicesAmong(symbols) {
    const once = new Set(), twice = new Set();
    for (const symbol of symbols) (once.has(symbol) ? twice : once).add(symbol);
    return twice.size;
}

export class Games {
    constructor(tiles, symbols, random) {
        this.tiles = tiles;
        this.around = neighboursOf(tiles);
        this.symbols = symbols;
        this.random = random;
    }

    /// Every tile gets a symbol; the golden ones get none.
    deal(golden) {
        const symbolOf = new Int16Array(this.tiles.length).fill(-1), places = [...symbolOf.keys()];
        for (let i = places.length - 1; i > 0; i--) {
            const other = Math.floor(this.random() * (i + 1));
            [places[i], places[other]] = [places[other], places[i]];
        }
        places.filter(i => !golden.includes(i)).forEach((i, k) => (symbolOf[i] = (k >> 1) % this.symbols));
        return symbolOf;
    }

    /// One game of somebody who takes what keeps a golden tile that he sees, else high tiles, and those that free
    /// others; if he is keen, also what leaves him most choices. It ends when the golden pair is free. Tells for each tile how
    /// many were gone when it came free. `isStuck` is true if nothing matched meanwhile.
    play(golden = [], isKeen = false) {
        this.isStuck = false;
        const { tiles, around } = this, isThere = new Uint8Array(tiles.length).fill(1), symbolOf = this.deal(golden);
        const freeAt = new Float64Array(tiles.length).fill(Infinity);
        for (let gone = 0; gone < tiles.length; gone += 2) {
            const free = [];
            for (let i = 0; i < tiles.length; i++)
                if (isThere[i] && isFree(around[i], isThere)) {
                    freeAt[i] = Math.min(freeAt[i], gone);
                    if (!golden.includes(i)) free.push(i);
                }
            if (free.length < 2 || (golden.length && golden.every(i => freeAt[i] < Infinity))) break;
            for (const i of this.choose(free, isThere, symbolOf, golden, isKeen)) isThere[i] = 0;
        }
        return freeAt;
    }

    /// Where nothing matches, any two go, as after a shuffle.
    choose(free, isThere, symbolOf, golden, isKeen) {
        const same = pairsOf(free, (one, other) => symbolOf[one] === symbolOf[other]);
        const pairs = same.length ? same : pairsOf(free, () => true), way = this.wayTo(golden, isThere);
        const leading = pairs.filter(pair => pair.some(i => way.has(i))), seen = leading.length ? leading : pairs;
        this.isStuck ||= !same.length;
        let best, most = -1;
        for (let k = isKeen ? seen.length : Math.min(NOTICED, seen.length); k > 0; k--) {
            const [pair] = seen.splice(Math.floor(this.random() * seen.length), 1);
            const worth = this.worthOf(pair, isThere, free, isKeen && symbolOf);
            if (worth > most) [best, most] = [pair, worth];
        }
        return best;
    }

    /// What keeps golden tiles that are seen: all that lies on them, and the shorter row beside them.
    wayTo(golden, isThere) {
        const { around } = this;
        const reach = (i, side) => {
            const found = new Set([i]); // grows while it is walked
            for (const one of found) around[one][side].filter(next => isThere[next]).forEach(next => found.add(next));
            return [...found];
        };
        const isSeen = i => !around[i].roof.every(above => isThere[above]);
        return new Set(golden.filter(i => isSeen(i) && !isFree(around[i], isThere)).flatMap(i => {
            const [left, right] = [reach(i, 'left'), reach(i, 'right')];
            return [...reach(i, 'above'), ...(left.length < right.length ? left : right)];
        }));
    }

    /// With the symbols, choices count.
    worthOf(pair, isThere, free, symbolOf) {
        for (const i of pair) isThere[i] = 0;
        const held = new Set(pair.flatMap(i => this.around[i].held));
        const freed = [...held].filter(i => isThere[i] && !free.includes(i) && isFree(this.around[i], isThere));
        const choices = symbolOf ? choicesAmong([...free.filter(i => isThere[i]), ...freed].map(i => symbolOf[i])) : 0;
        for (const i of pair) isThere[i] = 1;
        return pair.reduce((sum, i) => sum + this.tiles[i].layer, FREED * freed.length + CHOICE * choices);
    }

    /// How much of the board is gone as soon as a pair can be taken, with that.
    timeOf(freeAt, [one, other]) {
        return (Math.max(freeAt[one], freeAt[other]) + 2) / this.tiles.length;
    }
}
