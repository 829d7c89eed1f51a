// Finds places for the golden pair of a level, which ends the level: so deep in the board that a good part of it has to
// be cleared first.
import { TrialGames } from './trialGames.mjs';
import { randomOf } from './random.mjs';

// the share of tiles that should be gone when the golden pair becomes free; there is one pair for each value
const DEPTHS = [0.35, 0.45, 0.55];
// for hard levels, where more games would be lost on the way to a deeper pair
const DEPTHS_IN_HARD_LEVELS = [0.3, 0.36, 0.42];
const MIN_DEPTH = 0.25; // a golden pair that becomes free before this share of the tiles is gone is found too early
// the share of games in which a golden pair may be found too early, and the share if the board has no better pair
const MAX_EARLY_RATE = 0.05, MAX_EARLY_RATE_IF_NECESSARY = 0.1;
const MAX_LOST_RATE = 0.1; // the share of games in which the golden pair may never become free
// Many pairs are compared by a few games each. A pair is chosen only if it also passes a longer test.
const TEST_GAMES = 30, FINAL_TEST_GAMES = 120, PAIRS_TESTED = 60;
// cost of games in which no match is left, compared with a pair that lies too deep or not deep enough
const STUCK_COST = 1;

const ascending = (a, b) => a - b;

/// Plays several games with a golden pair. Returns `depth`, the median share of tiles that are gone when the pair
/// becomes free, and `stuck`, the share of games in which no match was left. Returns undefined if the pair is too often
/// free too early, or never.
function testPair(games, pair, runs, maxEarlyRate, isCareful = false) {
    const shares = [];
    let early = 0, lost = 0, stuck = 0;
    while (shares.length < runs) {
        const share = games.shareGone(games.play(pair, isCareful), pair);
        early += share < MIN_DEPTH;
        lost += share === Infinity;
        stuck += games.isStuck;
        if (early > maxEarlyRate * runs || lost > MAX_LOST_RATE * runs) return undefined;
        shares.push(share);
    }
    return { depth: shares.sort(ascending)[runs >> 1], stuck: stuck / runs };
}

/// Finds up to three pairs of tiles that can be the golden one on a board with this number of symbols. The list is
/// empty if all tiles become free too early.
export function findGoldenPairs(tiles, symbols, random, { isAllowed = () => true, depths = DEPTHS } = {}) {
    const games = new TrialGames(tiles, symbols, random), first = Array.from({ length: TEST_GAMES }, () => games.play());
    const earliestDepthOf = pair => first.map(freeAt => games.shareGone(freeAt, pair)).sort(ascending)[Math.floor(MAX_EARLY_RATE * TEST_GAMES)];
    const places = tiles.map((_, i) => i).filter(i => isAllowed(tiles[i]) && first.some(freeAt => freeAt[i] > 0));
    const pairs = places.flatMap((one, k) => places.slice(k + 1).map(other => [one, other]))
        .map(pair => ({ pair, earliestDepth: earliestDepthOf(pair), at: random() }));
    const randomOnes = pairs.filter(({ earliestDepth }) => earliestDepth >= MIN_DEPTH).sort((a, b) => a.at - b.at).slice(0, PAIRS_TESTED);
    const deepestOnes = pairs.sort((a, b) => b.earliestDepth - a.earliestDepth).slice(0, 5 * PAIRS_TESTED);
    const tries = [[randomOnes, MAX_EARLY_RATE], [deepestOnes, MAX_EARLY_RATE], [deepestOnes, MAX_EARLY_RATE_IF_NECESSARY]];
    return tries.reduce((best, [list, maxEarlyRate]) => (best.length ? best : chooseBest(games, list, maxEarlyRate, depths)), [])
        .map(pair => pair.map(i => tiles[i]));
}

/// Chooses one pair for each wanted depth, if there is one. No tile belongs to two pairs.
function chooseBest(games, pairs, maxEarlyRate, depths) {
    const good = pairs.map(({ pair }) => ({ pair, ...testPair(games, pair, TEST_GAMES, maxEarlyRate) })).filter(({ depth }) => depth);
    const isSure = ({ pair }) => [false, true].every(isCareful => testPair(games, pair, FINAL_TEST_GAMES, maxEarlyRate, isCareful));
    const found = [];
    for (const wanted of depths) {
        const taken = new Set(found.flat()), cost = ({ depth, stuck }) => Math.abs(depth - wanted) + STUCK_COST * stuck;
        const next = good.filter(({ pair }) => !pair.some(i => taken.has(i))).sort((a, b) => cost(a) - cost(b)).find(isSure);
        if (next) found.push(next.pair);
    }
    return found;
}

/// Marks golden pairs in a level from `readLevel`, other ones than it had. Returns false if there are none.
export function markGoldenPairs(level) {
    const old = level.gold.map(({ mark }) => mark), others = level.same.map(({ mark }) => mark);
    const known = level.tiles.filter(({ mark }) => old.includes(mark)).map(({ i }) => i);
    const random = randomOf(['gold', level.number, ...known].join(' '));
    const symbols = level.symbols.reduce((a, b) => a + b);
    const isAllowed = ({ mark }) => !others.includes(mark), depths = level.feel === 'hard' ? DEPTHS_IN_HARD_LEVELS : DEPTHS;
    const pairs = findGoldenPairs(level.tiles, symbols, random, { isAllowed, depths });
    for (const tile of level.tiles) if (old.includes(tile.mark)) tile.mark = '';
    const marks = [...'abcdefgh'].filter(mark => !others.includes(mark)).slice(0, pairs.length);
    pairs.forEach((pair, i) => pair.forEach(tile => (tile.mark = marks[i])));
    const lines = level.headText.split('\n').filter(line => !line.startsWith('gold '));
    level.headText = [...lines, ...(pairs.length ? [`gold ${marks.join(' ')}`] : [])].join('\n');
    return pairs.length > 0;
}
