// Where the golden pair of a level may lie: so far in that a good part of the game leads there.
import { Games } from './games.mjs';
import { randomOf } from './random.mjs';

const WAYS = [0.35, 0.45, 0.55]; // of the tiles are gone when a pair comes free; a pair for each
const HARD_WAYS = [0.3, 0.36, 0.42]; // where many games are lost on a longer one
const EARLY = 0.25; // of the tiles
const SELDOM = 0.05, AT_MOST = 0.1; // of the games; on an open board
const LOST = 0.1; // of the games
const RUNS = 30, SURE_RUNS = 120, TRIED = 60; // games for a look, and for a good one; pairs that are looked at
const STUCK = 1; // how bad it is to get stuck in each game: as if the way were so much longer or shorter

const byTime = (a, b) => a - b;

/// When a pair comes free, in the middle of so many games, and how often nothing matched before; none if it comes too early,
/// or seldom.
function lookAt(games, pair, runs, seldom, isKeen = false) {
    const times = [];
    let early = 0, lost = 0, stuck = 0;
    while (times.length < runs) {
        const time = games.timeOf(games.play(pair, isKeen), pair);
        early += time < EARLY;
        lost += time === Infinity;
        stuck += games.isStuck;
        if (early > seldom * runs || lost > LOST * runs) return undefined;
        times.push(time);
    }
    return { way: times.sort(byTime)[runs >> 1], stuck: stuck / runs };
}

/// Up to three pairs of tiles that may be golden on a board with so many symbols; none if all of it comes free too soon.
export function goldenPairs(tiles, symbols, random, { isAllowed = () => true, ways = WAYS } = {}) {
    const games = new Games(tiles, symbols, random), first = Array.from({ length: RUNS }, () => games.play());
    const beginOf = pair => first.map(freeAt => games.timeOf(freeAt, pair)).sort(byTime)[Math.floor(SELDOM * RUNS)];
    const places = tiles.map((_, i) => i).filter(i => isAllowed(tiles[i]) && first.some(freeAt => freeAt[i] > 0));
    const pairs = places.flatMap((one, k) => places.slice(k + 1).map(other => [one, other]))
        .map(pair => ({ pair, begin: beginOf(pair), at: random() }));
    const some = pairs.filter(({ begin }) => begin >= EARLY).sort((a, b) => a.at - b.at).slice(0, TRIED);
    const deepest = pairs.sort((a, b) => b.begin - a.begin).slice(0, 5 * TRIED);
    const tries = [[some, SELDOM], [deepest, SELDOM], [deepest, AT_MOST]];
    return tries.reduce((best, [list, seldom]) => (best.length ? best : bestOf(games, list, seldom, ways)), [])
        .map(pair => pair.map(i => tiles[i]));
}

/// One for each way that has one, no tile in two of them.
function bestOf(games, pairs, seldom, ways) {
    const good = pairs.map(({ pair }) => ({ pair, ...lookAt(games, pair, RUNS, seldom) })).filter(({ way }) => way);
    const isSure = ({ pair }) => [false, true].every(isKeen => lookAt(games, pair, SURE_RUNS, seldom, isKeen));
    const found = [];
    for (const wanted of ways) {
        const taken = new Set(found.flat()), badness = ({ way, stuck }) => Math.abs(way - wanted) + STUCK * stuck;
        const next = good.filter(({ pair }) => !pair.some(i => taken.has(i))).sort((a, b) => badness(a) - badness(b)).find(isSure);
        if (next) found.push(next.pair);
    }
    return found;
}

/// Marks such pairs in a level that was read, and others than it has. False if there are none.
export function markGold(level) {
    const old = level.gold.map(({ mark }) => mark), others = level.same.map(({ mark }) => mark);
    const known = level.tiles.filter(({ mark }) => old.includes(mark)).map(({ i }) => i);
    const random = randomOf(['gold', level.number, ...known].join(' '));
    const symbols = level.symbols.reduce((a, b) => a + b);
    const isAllowed = ({ mark }) => !others.includes(mark), ways = level.feel === 'hard' ? HARD_WAYS : WAYS;
    const pairs = goldenPairs(level.tiles, symbols, random, { isAllowed, ways });
    for (const tile of level.tiles) if (old.includes(tile.mark)) tile.mark = '';
    const marks = [...'abcdefgh'].filter(mark => !others.includes(mark)).slice(0, pairs.length);
    pairs.forEach((pair, i) => pair.forEach(tile => (tile.mark = marks[i])));
    const lines = level.headText.split('\n').filter(line => !line.startsWith('gold '));
    level.headText = [...lines, ...(pairs.length ? [`gold ${marks.join(' ')}`] : [])].join('\n');
    return pairs.length > 0;
}
