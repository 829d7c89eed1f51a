// Simulates how different players get on with the tables of content/tables for half a year, and prints the results:
//   node tools/content/tables/simulate.mjs                  all kinds of players, 100 of each
//   node tools/content/tables/simulate.mjs normal 500       one kind, more players
// After changing a number in a table, run it again and compare. Of the live events only the
// merchant is included.

import fs from 'fs';
import { HOUSE_TIME_FACTORS, LEVEL_STARS, pointsPerTile } from '../levels/level.mjs';
import { ZONES as ZONE_LIST } from '../levels/world.mjs';

// `pace`: seconds for each pair; `sessions`: the hours of the day at which the player comes; `minutes`: the length of a
// session. The chances from 0 to 1 are for playing on a given day (`comes`), for watching a rewarded ad that is offered
// (`ads`), and for opening another chest (`collects`). `savings` are coins that the player does not spend.
const PLAYER_KINDS = {
    careless: { skill: 'careless', pace: 4, sessions: [12, 20], minutes: 8, comes: 0.85, ads: 0.3, collects: 0.8, savings: 0 },
    normal: { skill: 'normal', pace: 5, sessions: [8, 13, 20], minutes: 5, comes: 0.95, ads: 0.4, collects: 0.6, savings: 200 },
    careful: { skill: 'careful', pace: 7, sessions: [9, 19], minutes: 12, comes: 0.98, ads: 0.2, collects: 0.5, savings: 500 },
    slow: { skill: 'normal', pace: 15, sessions: [9, 15, 20], minutes: 14, comes: 0.95, ads: 0, collects: 0.6, savings: 200 },
    // like the normal player, but waits before taking the golden pair, to get more time and more coins
    waiting: { skill: 'normal', pace: 5, paceForGold: 60, sessions: [8, 13, 20], minutes: 5, comes: 0.95, ads: 0.4, collects: 0.6, savings: 200 },
};
const DAYS = 180, HOUR = 3600, DAY = 24 * HOUR, SHOWN_DAYS = [1, 7, 30, 90, 180];
const TIME_BETWEEN_BOARDS = 60; // seconds on the map and in panels
// the share of a board that is cleared until each goal is reached
const CLEARED_SHARE = { gold: 0.6, gems: 0.8, tiles: 1 };
const WIN_CHANCE_AFTER_SHUFFLE = 0.85;
const CAUGHT_FLOWERS = 0.5; // the share of the falling flowers that players tap after a victory

// ---- tables and boards

const folder = new URL('../../../content/tables/', import.meta.url);
const tables = Object.assign({}, ...fs.readdirSync(folder).filter(name => name.endsWith('.json')).map(name => {
    const table = JSON.parse(fs.readFileSync(new URL(name, folder), 'utf8')), key = name.slice(0, -5);
    return key === key.toUpperCase() ? { [key]: table } : table;
}));
const { CONFIG, SERVER_NEW_PLAYER: NEW_PLAYER } = tables;
const BOOSTERS = Object.fromEntries(tables.HELPERS.map(row => [row[0], { cost: row[2], ...row[6] }]));
const ADS = Object.fromEntries(tables.SERVER_ADS_PROFILE.placements.map(placement => [placement.name, placement]));
const MERCHANT = tables.SERVER_LIVE_OPS.find(event => event.type === 'counter');

const [names, ...lines] = fs.readFileSync(new URL('boards.tsv', import.meta.url), 'utf8').trim().split('\n').map(line => line.split('\t'));
const BOARDS = new Map(lines.map(line => [+line[0], Object.fromEntries(names.map((name, i) => [name, +line[i]]))]));

const ZONES = ZONE_LIST.map(({ map, first, last }) => {
    const size = last - first + 1;
    // the items that the first one, two and three houses need together, as in the level files
    const needs = map === 1 ? [3, 9, 18] : [4, 11, 21].map(items => Math.min(size, items * Math.round(size / 25)));
    return { first, size, needs };
});
// the last level of each world
const LAST_LEVELS = ZONE_LIST.filter(({ map }, i) => map !== ZONE_LIST[i + 1]?.map).map(({ last }) => last);

const chance = p => Math.random() < p;
const pick = list => list[Math.floor(Math.random() * list.length)];
const logit = percent => Math.log((percent + 1) / (101 - percent));

/// The chance to win without boosters. For the golden pair and the gems it was measured only with the normal player, so
/// it is estimated for the others.
function winChance(board, goal, skill, isEasy) {
    const [usual, easy] = goal === 'tiles' ? [board.normal, board.easy] : [board[goal], board[`easy_${goal}`]];
    const logOdds = logit(isEasy ? Math.max(usual, easy) : usual) + 0.8 * (logit(board[skill]) - logit(board.normal));
    return 1 / (1 + Math.exp(-logOdds));
}

/// The meter for the multiplier of the score, see `ScoreMultiplier.h`.
const METER = tables.MULTIPLIERS.data.map(([multiplier, , gain], i, rows) =>
    ({ multiplier, gain, end: rows.slice(0, i + 1).reduce((sum, [, seconds]) => sum + seconds, 0) }));
const rangeOfMeter = value => METER.find(({ end }) => value < end) ?? METER.at(-1);
const mean = ([from, to]) => (from + to) / 2;
const FLOWER_POINTS = CAUGHT_FLOWERS * mean(tables.FLOWERS_DURATION) * mean(tables.FLOWERS_AMOUNT) * mean(tables.FLOWERS_SCORES);

/// The seconds that a player needs for a board, the seconds that the game learns from it for later time limits (it
/// ignores long pauses), and the points. After a victory the remaining tiles give points, too.
function simulateTime(tiles, share, pace) {
    const pairs = Math.max(1, Math.round(tiles / 2 * share)), { makePair } = tables.SCORING;
    let needed = 0, learnt = 0, points = 0, meter = 0;
    for (let i = 0; i < pairs; ++i) {
        const noise = 2 * (Math.random() + Math.random() + Math.random() - 1.5);
        const pause = Math.max(0.8, pace * Math.exp(0.6 * noise - 0.18));
        needed += pause;
        learnt += Math.min(pause, CONFIG.MAX_TIME_BETWEEN_MATCH);
        meter = Math.max(0, meter - pause);
        points += makePair * rangeOfMeter(meter).multiplier;
        meter = Math.min(meter + rangeOfMeter(meter).gain, METER.at(-1).end);
    }
    points += makePair * rangeOfMeter(meter).multiplier * Math.max(0, tiles - 2 * pairs);
    return { needed, learnt: learnt * tiles / (2 * pairs), points };
}
/// A victory always has at least one star.
function starsFor(number, points) {
    const wholeScore = pointsPerTile({ number }) * BOARDS.get(number).tiles;
    const all = points + (number >= CONFIG.MIN_FLOWER_TIME_LEVEL ? FLOWER_POINTS : 0);
    return Math.max(1, LEVEL_STARS.filter(percent => all >= percent * wholeScore / 100).length);
}
const inSteps = seconds => 15 * Math.round(seconds / 15);

// ---- simulation of one player

function simulatePlayer(kind) {
    const player = { ...PLAYER_KINDS[kind], coins: NEW_PLAYER.coins, lives: NEW_PLAYER.lives, level: 0, stock: {} };
    const stats = {
        levels: [], coins: [], lives: [], stock: player.stock, stars: [], worlds: [], gates: [], firstCoinsMissing: Infinity, earned: 0, spent: 0, used: 0, bought: 0, watched: 0, chests: 0, houses: 0,
        sessions: 0, waits: 0, attempts: 0, losses: 0, lostInARow: 0, firstTry: 0, timed: 0, clocksUsed: 0,
    };
    const itemsFound = new Map(), starsWon = new Map(), lastAttempts = new Map(), watched = {}, houseTimes = [];
    let now = 0, unlimitedUntil = 0, nextSpinAt = 0, spins = 0, zone = 0, house = 0, losses = 0, merchant;

    const earn = coins => { player.coins += coins; stats.earned += coins; };
    const give = ({ coins = 0, lives, helpers = [] }) => {
        earn(coins);
        if (lives) unlimitedUntil = Math.max(unlimitedUntil, now) + lives.amount;
        for (const { helper, name = helper, amount } of helpers)
            if (name === 'life') player.lives += amount;
            else player.stock[name] = (player.stock[name] ?? 0) + amount;
    };
    const isOffered = name => {
        const { minLevel = 0, maxCoins = Infinity } = ADS[name] ?? { minLevel: Infinity };
        return player.level >= minLevel && player.coins <= maxCoins && now >= (watched[name] ?? 0);
    };
    const watches = name => {
        if (!isOffered(name) || !chance(player.ads)) return false;
        watched[name] = now + ADS[name].duration;
        ++stats.watched;
        return true;
    };
    /// Buys something with the given chance, if the player's savings remain.
    const buys = (cost, probability, savings = 0) => {
        if (!chance(probability)) return false;
        if (player.coins < cost + savings) { stats.firstCoinsMissing = Math.min(stats.firstCoinsMissing, now / DAY); return false; }
        player.coins -= cost;
        stats.spent += cost;
        ++stats.bought;
        return true;
    };
    /// Chests and boosters are offered for a rewarded ad if one is available, otherwise for coins.
    const watchesOrBuys = (name, cost, probability, savings) => isOffered(name) ? watches(name) : buys(cost, probability, savings);
    /// Uses a booster that the player has, or gets one. When there is no pair left, the player can choose between the
    /// ad and the price.
    const usesBooster = (name, probability, savings, adName) => {
        const { cost } = BOOSTERS[name], owns = player.stock[name] > 0;
        if (owns) --player.stock[name];
        else if (cost > 0 && !(adName ? watches(adName) || buys(cost, probability, savings) : watchesOrBuys(name, cost, probability, savings))) return false;
        ++stats.used;
        return true;
    };

    /// A player who runs out of time uses the clock booster.
    const isInTime = (needed, limit) => {
        ++stats.timed;
        for (let time = limit; time < needed; time += BOOSTERS.clock.extraTime) {
            if (!usesBooster('clock', 1)) return false;
            ++stats.clocksUsed;
        }
        return true;
    };
    const clears = (number, goal, isEasy) => {
        let won = chance(winChance(BOARDS.get(number), goal, player.skill, isEasy)) || number <= CONFIG.FREE_BOOSTER_LEVEL;
        for (let i = 0; i < 2 && !won && usesBooster('shuffle', 0.6, 0, 'adReShuffle'); ++i) won = chance(WIN_CHANCE_AFTER_SHUFFLE);
        return won;
    };
    /// Plays one attempt at a level, or at all stages of a house.
    const play = (numbers, goal, limit) => {
        const [number] = numbers, tiles = numbers.reduce((sum, one) => sum + BOARDS.get(one).tiles, 0);
        const last = lastAttempts.get(number + goal) ?? { losses: 0, at: now }, help = tables.RIG_SYSTEM_SEGMENTS_GOLD_TASK.RELIEF.easyMode;
        const hasPaused = now - last.at >= help.hoursAfterLastAttempt * HOUR;
        const isEasy = last.losses >= help.failedAttempts || (hasPaused && last.losses >= help.failedAttempts2);
        const time = simulateTime(tiles, CLEARED_SHARE[goal], goal === 'gold' && player.paceForGold || player.pace), isFree = unlimitedUntil > now;
        const won = numbers.every(one => clears(one, goal, isEasy)) && (!limit || isInTime(time.needed, limit));
        now += time.needed + TIME_BETWEEN_BOARDS;
        if (won === isFree) player.lives += won ? 1 : -1; // a victory gives a life back, even if the attempt cost none
        losses = won ? 0 : losses + 1;
        ++stats.attempts;
        stats.losses += !won;
        stats.lostInARow = Math.max(stats.lostInARow, losses);
        lastAttempts.set(number + goal, { losses: won ? 0 : last.losses + 1, at: now, learnt: time.learnt });
        return won && { atOnce: last.losses === 0, left: Math.max(0, (limit || 0) - time.needed), learnt: time.learnt, points: time.points };
    };

    const itemsFoundIn = ({ first, size }) => Array.from({ length: size }, (_, i) => itemsFound.get(first + i) ?? 0).reduce((a, b) => a + b, 0);
    const findItem = level => {
        itemsFound.set(level, (itemsFound.get(level) ?? 0) + 1);
        const { zoneTreasures } = tables.ZONE_TREASURE_DATA.find(({ zoneRange: [from, to] }) => from <= zone + 1 && zone + 1 <= to);
        const chest = zoneTreasures.find(({ keys }) => keys === itemsFoundIn(ZONES[zone]));
        if (chest) { give(chest.rewards); ++stats.chests; }
    };
    const playLevel = number => {
        const stage = itemsFound.get(number) ?? 0, goal = ['gold', 'gems', 'tiles'][stage], isNew = number > player.level;
        const learnt = stage && lastAttempts.get(number + ['gold', 'gems'][stage - 1]).learnt * tables.TTF_UNRIGGED_TIME_MULTIPLIER;
        const limit = stage && Math.max(inSteps(stage === 2 ? learnt * tables.HARD_TILE_TASK_TIME_MULTIPLIER : learnt), tables.MINIMUM_TIME_GIVEN);
        // some players use a booster without need
        if (chance(0.3)) usesBooster(pick(['magnifyingGlass', 'lamp', 'undo', 'bomb']), 0.5, player.savings);
        const win = play([number], goal, limit);
        if (!win) return;
        const base = [tables.FIRST_TREASURE_COIN_BASE, tables.SECOND_TREASURE_COIN_BASE, tables.THIRD_TREASURE_COIN_BASE][stage];
        earn(base + Math.floor(win.left / tables.COIN_PER_X_SECONDS_LEFT));
        findItem(number);
        for (const cost of CONFIG.UNLOCK_CHEST_COST.slice(1)) {
            if (number < CONFIG.MIN_OPEN_MULTIPLE_CHESTS_LEVEL || itemsFound.get(number) === 3) break;
            if (!watchesOrBuys('openChest', cost, player.collects, player.savings)) break;
            findItem(number);
            lastAttempts.set(`${number}gems`, { losses: 0, at: now, learnt: win.learnt });
        }
        const stars = starsFor(number, win.points), newStars = stars - (starsWon.get(number) ?? 0);
        if (newStars > 0) {
            earn(CONFIG.STARS_PRIZE[newStars - 1]);
            starsWon.set(number, stars);
        }
        if (!isNew) return;
        player.level = number;
        stats.stars.push(stars);
        if (number <= 10) stats.firstTry += win.atOnce;
        if (LAST_LEVELS.includes(number)) stats.worlds.push(now / DAY);
        const parcel = now < merchant?.until && MERCHANT.levels[number - merchant.level - 1]?.rewards;
        for (const { name, amount, unlimitedFor } of parcel || [])
            give(name === 'coins' ? { coins: amount } : unlimitedFor ? { lives: { amount: unlimitedFor } } : { helpers: [{ name, amount }] });
    };
    const playHouse = () => {
        const boards = [1, 2, 3].map(stage => 30000 + 9 * zone + 3 * house + stage).filter(number => BOARDS.has(number));
        const usual = houseTimes.reduce((a, b) => a + b, 0) / houseTimes.length;
        const limit = houseTimes.length ? Math.max(inSteps(usual * HOUSE_TIME_FACTORS[boards.length - 1]), tables.POI_MINIMUM_TIME_GIVEN) : 60 * tables.POI_START_TIME;
        const win = play(boards, 'tiles', limit);
        if (!win) return;
        houseTimes.push(win.learnt);
        earn(tables.POI_COIN_BASE + Math.floor(win.left / tables.POI_COIN_PER_X_SECONDS_LEFT));
        ++stats.houses;
        if (++house < 3) return;
        house = 0;
        ++zone;
        stats.gates.push(now / DAY);
    };
    /// Plays a house if the player has its items, otherwise the next level, otherwise an old level that still has an
    /// item.
    const playNext = () => {
        const { first, size, needs } = ZONES[zone];
        if (itemsFoundIn(ZONES[zone]) >= needs[house]) playHouse();
        else if (player.level < first + size - 1) playLevel(player.level + 1);
        else playLevel(pick(Array.from({ length: size }, (_, i) => first + i).filter(level => itemsFound.get(level) < 3)));
    };

    const takeDailyBonus = () => {
        if (player.level < 10 || now < nextSpinAt) return;
        const { daysRewards, box } = tables.DAILY_BONUS_REWARDS_NONBUYERS, reward = daysRewards[Math.min(spins++, daysRewards.length - 1)];
        give(reward === 'box' ? pick(box.packages) : { coins: reward });
        const { coins, helper } = pick(tables.SERVER_DAILY_BONUS.paytable.flatMap(row => Array(row.weight).fill(row.award)));
        give(coins ? { coins } : { helpers: [{ helper, amount: 1 }] });
        nextSpinAt = now + tables.SERVER_DAILY_BONUS.cooldown;
    };
    const hasLife = () => {
        if (player.lives >= 1 || unlimitedUntil > now) return true;
        if (watches('noLives')) return ++player.lives;
        if (buys(BOOSTERS.refillLives.cost, 0.5, player.savings)) return player.lives = NEW_PLAYER.lifeSlots;
        ++stats.waits;
        return false;
    };
    const restoreLives = seconds => { if (player.lives < NEW_PLAYER.lifeSlots) player.lives = Math.min(NEW_PLAYER.lifeSlots, player.lives + seconds / CONFIG.FREE_LIFE_TIME); };

    for (let day = 0; day < DAYS; ++day) {
        const isPlayingToday = day === 0 || chance(player.comes);
        if (!isPlayingToday) spins = 0;
        if (day % 7 === 0 && player.level > 0) merchant = { level: player.level, until: day * DAY + MERCHANT.duration };
        for (const hour of isPlayingToday ? player.sessions : []) {
            const begin = Math.max(now, (day * 24 + hour + Math.random()) * HOUR);
            restoreLives(begin - now);
            now = begin;
            ++stats.sessions;
            takeDailyBonus();
            const end = begin + player.minutes * 60 * (day === 0 ? 2.5 : 1); // the first session is longer
            while (now < end && hasLife()) {
                const before = now;
                playNext();
                restoreLives(now - before);
            }
        }
        if (SHOWN_DAYS.includes(day + 1)) { stats.levels.push(player.level); stats.coins.push(player.coins); stats.lives.push(Math.floor(player.lives)); }
    }
    return stats;
}

// ---- results: the median of all players of a kind

const [only, number = 100] = process.argv.slice(2), kinds = PLAYER_KINDS[only] ? [only] : Object.keys(PLAYER_KINDS);
const all = kinds.map(kind => Array.from({ length: +number }, () => simulatePlayer(kind)));
const median = list => list.sort((a, b) => a - b)[Math.floor(list.length / 2)];
const medians = (one, count) => players => Array.from({ length: count }, (_, i) => median(players.map(player => one(player, i)))).filter(isFinite).map(Math.round).join(', ');
const share = (one, of) => players => `${(100 * players.reduce((sum, p) => sum + one(p), 0) / players.reduce((sum, p) => sum + of(p), 0)).toFixed(1)} %`;
const STOCKED_BOOSTERS = ['magnifyingGlass', 'lamp', 'bomb', 'shuffle', 'undo'];
const perDay = one => players => (players.reduce((sum, p) => sum + one(p), 0) / players.length / DAYS).toFixed(1);
const rows = {
    [`levels after ${SHOWN_DAYS.join(', ')} days`]: medians((p, i) => p.levels[i], SHOWN_DAYS.length),
    'days in worlds 1, 2, 3 …': medians((p, i) => (p.worlds[i] ?? Infinity) - (p.worlds[i - 1] ?? 0), 15),
    'first gate opens on day': players => Math.ceil(median(players.map(p => p.gates[0]))),
    'first ten levels won at the first try': share(p => p.firstTry, () => 10),
    'attempts lost': share(p => p.losses, p => p.attempts),
    'most attempts lost in a row': players => median(players.map(p => p.lostInARow)),
    'sessions that end because no life is left': share(p => p.waits, p => p.sessions),
    [`coins after ${SHOWN_DAYS.join(', ')} days`]: medians((p, i) => p.coins[i], SHOWN_DAYS.length),
    [`lives after ${SHOWN_DAYS.join(', ')} days`]: medians((p, i) => p.lives[i], SHOWN_DAYS.length),
    'magnifiers, lamps, bombs, shuffles and undos left at the end': medians((p, i) => p.stock[STOCKED_BOOSTERS[i]] ?? 0, STOCKED_BOOSTERS.length),
    'three stars at the first victory': share(p => p.stars.filter(stars => stars === 3).length, p => p.stars.length),
    'coins earned a day': perDay(p => p.earned),
    'coins spent a day': perDay(p => p.spent),
    'day on which coins are missing for the first time': players => Math.ceil(median(players.map(p => p.firstCoinsMissing))),
    'boosters used a day': perDay(p => p.used - p.clocksUsed),
    'chests, boosters and lives bought a day': perDay(p => p.bought),
    'rewarded ads watched a day': perDay(p => p.watched),
    'houses won': players => median(players.map(p => p.houses)),
    'big chests filled': players => median(players.map(p => p.chests)),
    'clock boosters used on each board with a time limit': players => (players.reduce((sum, p) => sum + p.clocksUsed, 0) / players.reduce((sum, p) => sum + p.timed, 0)).toFixed(2),
};
console.log(`| | ${kinds.join(' | ')} |\n|---|${'---|'.repeat(kinds.length)}`);
for (const [name, valueOf] of Object.entries(rows)) console.log(`| ${name} | ${all.map(players => valueOf(players)).join(' | ')} |`);
