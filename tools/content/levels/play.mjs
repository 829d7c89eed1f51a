// Plays drawn levels as different players would, without boosters and with deals that can be won.

/// Random numbers that come out the same for the same seed.
export function chanceOf(seed) {
    let state = (seed * 7919 + 12345) % 2147483647 || 1;
    const next = () => (state = (state * 48271) % 2147483647) / 2147483647;
    const below = n => Math.floor(next() * n);
    const shuffle = list => {
        for (let i = list.length - 1; i > 0; i--) {
            const j = below(i + 1);
            [list[i], list[j]] = [list[j], list[i]];
        }
        return list;
    };
    next();
    return { next, below, shuffle };
}

function anyLies(numbers, lies) {
    for (const i of numbers) if (lies[i]) return true;
    return false;
}

const isFree = (tile, lies) => !anyLies(tile.over, lies) && !(anyLies(tile.west, lies) && anyLies(tile.east, lies));

/// Takes two random free tiles at a time, whatever their symbols; true when the board gets empty. With `kept` tiles:
/// true when these come to be free together while they are left alone.
export function trial(tiles, chance, kept = []) {
    const lies = tiles.map(() => true);
    for (let left = tiles.length; left > 0; left -= 2) {
        const free = tiles.filter(tile => lies[tile.i] && isFree(tile, lies));
        if (kept.length && kept.every(tile => free.includes(tile))) return true;
        const others = chance.shuffle(free.filter(tile => !kept.includes(tile)));
        if (others.length < 2) return false;
        lies[others[0].i] = lies[others[1].i] = false;
    }
    return true;
}

/// A symbol for each tile, laid out along an order in which all can be taken. Tiles of the same fixed group get its
/// number, others a name. None when no order was found.
export function deal(level, chance) {
    const { tiles } = level, fixed = new Map(), bag = [];
    level.same.forEach((group, no) => group.tiles.forEach(tile => fixed.set(tile.i, no)));
    level.symbols.forEach((count, i) => {
        for (; count > 0; count--) bag.push(...Array(i + 1).fill(`${i}:${count}`)); // once for each pair
    });
    for (let tries = 0; tries < 40; tries++) {
        const lies = tiles.map(() => true), symbols = chance.shuffle([...bag]), faces = [];
        let left = tiles.length;
        for (; left > 0; left -= 2) {
            const free = chance.shuffle(tiles.filter(tile => lies[tile.i] && isFree(tile, lies)));
            const partnerOf = tile => free.find(other => other !== tile && fixed.get(other.i) === fixed.get(tile.i));
            const one = free.find(partnerOf);
            if (!one) break;
            const two = partnerOf(one);
            faces[one.i] = faces[two.i] = fixed.get(one.i) ?? symbols.pop();
            lies[one.i] = lies[two.i] = false;
        }
        if (!left) return faces;
    }
}

/// Careless takes any pair. Normal notices three, and prefers high tiles and what uncovers others. Careful sees all
/// pairs, first takes what can't do harm, and looks one step ahead.
export const PLAYERS = { careless: {}, normal: { notices: 3 }, careful: { looksAhead: true } };

const GOLD = 'gold';

/// The two golden tiles leave their symbols to each other's partners.
function makeGolden(faces, [one, two]) {
    const partner = faces.findIndex((face, i) => face === faces[one.i] && i !== one.i && i !== two.i);
    if (faces[one.i] !== faces[two.i] && partner >= 0) faces[partner] = faces[two.i];
    faces[one.i] = faces[two.i] = GOLD;
}

function pairsOf(groups) {
    const pairs = [];
    for (const group of groups.values())
        group.forEach((one, i) => group.slice(i + 1).forEach(two => pairs.push([one, two])));
    return pairs;
}

/// How good it looks to a player to take this pair.
function worthOf([one, two], player, { tiles, lies, faces, groups }) {
    lies[one.i] = lies[two.i] = false;
    const opened = new Set([one, two].flatMap(tile => [...tile.under, ...tile.west, ...tile.east])
        .filter(i => lies[i] && isFree(tiles[i], lies)));
    let worth = 2 * opened.size + one.layer + two.layer;
    if (player.looksAhead) {
        const symbol = faces[one.i], group = groups.get(symbol), change = new Map([[symbol, -2]]);
        for (const i of opened)
            if (!groups.get(faces[i])?.includes(tiles[i])) change.set(faces[i], (change.get(faces[i]) ?? 0) + 1);
        for (const [face, more] of change) { // how many symbols have a pair afterwards?
            const had = groups.get(face)?.length ?? 0;
            worth += 1.5 * (Number(had + more > 1) - Number(had > 1));
        }
        if (group.length === 2 && !faces.some((face, i) => lies[i] && face === symbol)) worth += 6;
        else if (group.length === 3) worth -= 1;
    }
    lies[one.i] = lies[two.i] = true;
    return worth;
}

/// One game; true when all tiles are taken, or the golden pair when there is one.
export function play(level, player, chance, gold) {
    const { tiles } = level, faces = deal(level, chance), lies = tiles.map(() => true);
    if (!faces) return false;
    if (gold) makeGolden(faces, gold);
    for (let left = tiles.length; left > 0; left -= 2) {
        const groups = new Map();
        for (const tile of tiles)
            if (lies[tile.i] && isFree(tile, lies)) {
                const face = faces[tile.i];
                if (groups.has(face)) groups.get(face).push(tile);
                else groups.set(face, [tile]);
            }
        if (groups.get(GOLD)?.length === 2) return true;
        let pairs = pairsOf(groups);
        if (!pairs.length) return false;
        if (player.notices) pairs = chance.shuffle(pairs).slice(0, player.notices);
        const isThinking = player.notices || player.looksAhead;
        let best, most = -Infinity;
        for (const pair of pairs) {
            const worth = chance.next() + (isThinking ? worthOf(pair, player, { tiles, lies, faces, groups }) : 0);
            if (worth > most) [best, most] = [pair, worth];
        }
        for (const tile of best) lies[tile.i] = false;
    }
    return true;
}

/// Wins in 100 games of each kind. What is wrong with a level that only shows in play is told to it.
export function tryOut(level, runs) {
    const { tiles, tell } = level, chance = chanceOf(level.number);
    const rate = (times, test) => Math.round(100 * Array.from({ length: times }, test).filter(Boolean).length / times);
    const result = { trial: rate(runs, () => trial(tiles, chance)) };
    for (const [name, player] of Object.entries(PLAYERS)) result[name] = rate(runs, () => play(level, player, chance));

    const lowest = tiles.filter(tile => !tile.layer);
    const golden = () => {
        const { gold } = level;
        return gold.length ? gold[chance.below(gold.length)].tiles : chance.shuffle([...lowest]).slice(0, 2);
    };
    if (!level.house) result.gold = rate(runs, () => play(level, PLAYERS.normal, chance, golden()));

    if (result.trial < 50)
        tell(1, `random pairs empty the board in only ${result.trial} of 100 games; ` +
            'make high parts wider at the top and break long rows');
    for (const { mark, tiles: group } of level.same)
        if (group.some(tile => !rate(20, () => trial(tiles, chance, [tile]))))
            tell('same', `a tile marked ${mark} never gets free; mark another`);
    for (const { mark, tiles: pair } of level.gold ?? [])
        if (rate(60, () => trial(tiles, chance, pair)) < 50)
            tell('gold', `the golden pair ${mark} seldom gets free together; ` +
                'never put one above the other, mark tiles further out');
    return result;
}
