// Lets players of several kinds live with the tables of content/tables for half a year, and shows how it goes for them.
//   node tools/content/tables/simulate.mjs                  all kinds, 100 players each
//   node tools/content/tables/simulate.mjs normal 500       one kind, more players
// Change a number in a table, run it again, compare. Events come on top; they have lives of their own.

import fs from 'fs';
import { TIMES } from '../levels/level.mjs';
import { ZONES as PLAN } from '../levels/world.mjs';

// A day of play, how patient the hands are (seconds a pair), and what is done with coins.
const KINDS = {
    careless: { skill: 'careless', pace: 4, sessions: [12, 20], minutes: 8, comes: 0.85, videos: 0.3, collects: 0.8, savings: 0 },
    normal: { skill: 'normal', pace: 5, sessions: [8, 13, 20], minutes: 5, comes: 0.95, videos: 0.4, collects: 0.6, savings: 200 },
    careful: { skill: 'careful', pace: 7, sessions: [9, 19], minutes: 12, comes: 0.98, videos: 0.2, collects: 0.5, savings: 500 },
    slow: { skill: 'normal', pace: 15, sessions: [9, 15, 20], minutes: 14, comes: 0.95, videos: 0, collects: 0.6, savings: 200 },
    // plays as the normal one, but for the golden pair, where he waits for more time and its coins
    waiting: { skill: 'normal', pace: 5, paceForGold: 60, sessions: [8, 13, 20], minutes: 5, comes: 0.95, videos: 0.4, collects: 0.6, savings: 200 },
};
const DAYS = 180, HOUR = 3600, DAY = 24 * HOUR, SHOWN = [1, 7, 30, 90, 180];
const BETWEEN_BOARDS = 60; // seconds on the map and in panels
const SHARES = { gold: 0.75, gems: 0.8, tiles: 1 }; // of a board that is played until the goal is reached
const SAVED_BY_SHUFFLE = 0.85;

// ---- tables and boards

const folder = new URL('../../../content/tables/', import.meta.url);
const tables = Object.assign({}, ...fs.readdirSync(folder).filter(name => name.endsWith('.json')).map(name => {
    const table = JSON.parse(fs.readFileSync(new URL(name, folder), 'utf8')), key = name.slice(0, -5);
    return key === key.toUpperCase() ? { [key]: table } : table;
}));
const { CONFIG, SERVER_NEW_PLAYER: NEW } = tables;
const boosters = Object.fromEntries(tables.HELPERS.map(row => [row[0], { cost: row[2], ...row[6] }]));
const videos = Object.fromEntries(tables.SERVER_ADS_PROFILE.placements.map(video => [video.name, video]));
const parcels = tables.SERVER_LIVE_OPS.find(event => event.type === 'counter');

const [names, ...lines] = fs.readFileSync(new URL('boards.tsv', import.meta.url), 'utf8').trim().split('\n').map(line => line.split('\t'));
const BOARDS = new Map(lines.map(line => [+line[0], Object.fromEntries(names.map((name, i) => [name, +line[i]]))]));

const ZONES = PLAN.map(({ map, first, last }) => {
    const size = last - first + 1;
    // things that the three houses need together, as the level files ask for them
    const needs = map === 1 ? [3, 9, 18] : [4, 11, 21].map(things => Math.min(size, things * Math.round(size / 25)));
    return { first, size, needs };
});
const LAST_LEVELS = PLAN.filter(({ map }, i) => map !== PLAN[i + 1]?.map).map(({ last }) => last); // of the worlds

const chance = p => Math.random() < p;
const pick = list => list[Math.floor(Math.random() * list.length)];
const logit = percent => Math.log((percent + 1) / (101 - percent));

/// How often a player wins without help. Golden pair and gems were only measured for the normal one.
function winChance(board, goal, skill, isEasy) {
    const [usual, easy] = goal === 'tiles' ? [board.normal, board.easy] : [board[goal], board[`easy_${goal}`]];
    const logOdds = logit(isEasy ? Math.max(usual, easy) : usual) + 0.8 * (logit(board[skill]) - logit(board.normal));
    return 1 / (1 + Math.exp(-logOdds));
}

/// Seconds that a player needs, and what the program takes them for when it learns time limits.
function secondsFor(tiles, share, pace) {
    const pairs = Math.max(1, Math.round(tiles / 2 * share));
    let needed = 0, learnt = 0;
    for (let i = 0; i < pairs; ++i) {
        const noise = 2 * (Math.random() + Math.random() + Math.random() - 1.5);
        const pause = Math.max(0.8, pace * Math.exp(0.6 * noise - 0.18));
        needed += pause;
        learnt += Math.min(pause, CONFIG.MAX_TIME_BETWEEN_MATCH);
    }
    return { needed, learnt: learnt * tiles / (2 * pairs) };
}
const inSteps = seconds => 15 * Math.round(seconds / 15);

// ---- one player's half year

function live(kind) {
    const me = { ...KINDS[kind], coins: NEW.coins, lives: NEW.lives, level: 0, stock: {} };
    const seen = {
        levels: [], coins: [], worlds: [], gates: [], wish: Infinity, earned: 0, spent: 0, used: 0, bought: 0, watched: 0, chests: 0, houses: 0,
        sessions: 0, waits: 0, attempts: 0, losses: 0, lostInARow: 0, firstTry: 0, timed: 0, taps: 0,
    };
    const things = new Map(), past = new Map(), watched = {}, houseTimes = [];
    let now = 0, unlimitedUntil = 0, spinAt = 0, spins = 0, zone = 0, house = 0, losses = 0, merchant;

    const earn = coins => { me.coins += coins; seen.earned += coins; };
    const give = ({ coins = 0, lives, helpers = [] }) => {
        earn(coins);
        if (lives) unlimitedUntil = Math.max(unlimitedUntil, now) + lives.amount;
        for (const { helper, name = helper, amount } of helpers) me.stock[name] = (me.stock[name] ?? 0) + amount;
    };
    const isOffered = name => {
        const { minLevel = 0, maxCoins = Infinity } = videos[name] ?? { minLevel: Infinity };
        return me.level >= minLevel && me.coins <= maxCoins && now >= (watched[name] ?? 0);
    };
    const watches = name => {
        if (!isOffered(name) || !chance(me.videos)) return false;
        watched[name] = now + videos[name].duration;
        ++seen.watched;
        return true;
    };
    /// Wants it so often, and buys it if the savings stay whole.
    const buys = (cost, wish, savings = 0) => {
        if (!chance(wish)) return false;
        if (me.coins < cost + savings) { seen.wish = Math.min(seen.wish, now / DAY); return false; }
        me.coins -= cost;
        seen.spent += cost;
        ++seen.bought;
        return true;
    };
    /// Chests and boosters show one of them: a film, if there is one, or the price.
    const watchesOrBuys = (name, cost, wish, savings) => isOffered(name) ? watches(name) : buys(cost, wish, savings);
    /// When there is no pair left, a film stands beside the price.
    const uses = (name, wish, savings, video) => {
        const { cost } = boosters[name], owns = me.stock[name] > 0;
        if (owns) --me.stock[name];
        else if (cost > 0 && !(video ? watches(video) || buys(cost, wish, savings) : watchesOrBuys(name, cost, wish, savings))) return false;
        ++seen.used;
        return true;
    };

    /// Whoever runs out of time taps the clock.
    const isInTime = (needed, limit) => {
        ++seen.timed;
        for (let time = limit; time < needed; time += boosters.clock.extraTime) {
            if (!uses('clock', 1)) return false;
            ++seen.taps;
        }
        return true;
    };
    const clears = (number, goal, isEasy) => {
        let won = chance(winChance(BOARDS.get(number), goal, me.skill, isEasy)) || number <= CONFIG.FREE_BOOSTER_LEVEL;
        for (let i = 0; i < 2 && !won && uses('shuffle', 0.6, 0, 'adReShuffle'); ++i) won = chance(SAVED_BY_SHUFFLE);
        return won;
    };
    /// One attempt at a level, or at all boards of a house.
    const play = (numbers, goal, limit) => {
        const [number] = numbers, tiles = numbers.reduce((sum, one) => sum + BOARDS.get(one).tiles, 0);
        const last = past.get(number + goal) ?? { losses: 0, at: now }, help = tables.RIG_SYSTEM_SEGMENTS_GOLD_TASK.RELIEF.easyMode;
        const isRested = now - last.at >= help.hoursAfterLastAttempt * HOUR;
        const isEasy = last.losses >= help.failedAttempts || (isRested && last.losses >= help.failedAttempts2);
        const time = secondsFor(tiles, SHARES[goal], goal === 'gold' && me.paceForGold || me.pace), isFree = unlimitedUntil > now;
        const won = numbers.every(one => clears(one, goal, isEasy)) && (!limit || isInTime(time.needed, limit));
        now += time.needed + BETWEEN_BOARDS;
        if (!won && !isFree) --me.lives;
        losses = won ? 0 : losses + 1;
        ++seen.attempts;
        seen.losses += !won;
        seen.lostInARow = Math.max(seen.lostInARow, losses);
        past.set(number + goal, { losses: won ? 0 : last.losses + 1, at: now, learnt: time.learnt });
        return won && { atOnce: last.losses === 0, left: Math.max(0, (limit || 0) - time.needed), learnt: time.learnt };
    };

    const thingsIn = ({ first, size }) => Array.from({ length: size }, (_, i) => things.get(first + i) ?? 0).reduce((a, b) => a + b, 0);
    const find = level => {
        things.set(level, (things.get(level) ?? 0) + 1);
        const { zoneTreasures } = tables.ZONE_TREASURE_DATA.find(({ zoneRange: [from, to] }) => from <= zone + 1 && zone + 1 <= to);
        const chest = zoneTreasures.find(({ keys }) => keys === thingsIn(ZONES[zone]));
        if (chest) { give(chest.rewards); ++seen.chests; }
    };
    const playLevel = number => {
        const stage = things.get(number) ?? 0, goal = ['gold', 'gems', 'tiles'][stage], isNew = number > me.level;
        const learnt = stage && past.get(number + ['gold', 'gems'][stage - 1]).learnt * tables.TTF_UNRIGGED_TIME_MULTIPLIER;
        const limit = stage && Math.max(inSteps(stage === 2 ? learnt * tables.HARD_TILE_TASK_TIME_MULTIPLIER : learnt), tables.MINIMUM_TIME_GIVEN);
        if (chance(0.3)) uses(pick(['magnifyingGlass', 'lamp', 'undo', 'bomb']), 0.5, me.savings); // for the fun of it
        const win = play([number], goal, limit);
        if (!win) return;
        const base = [tables.FIRST_TREASURE_COIN_BASE, tables.SECOND_TREASURE_COIN_BASE, tables.THIRD_TREASURE_COIN_BASE][stage];
        earn(base + Math.floor(win.left / tables.COIN_PER_X_SECONDS_LEFT));
        find(number);
        for (const cost of CONFIG.UNLOCK_CHEST_COST.slice(1)) {
            if (number < CONFIG.MIN_OPEN_MULTIPLE_CHESTS_LEVEL || things.get(number) === 3) break;
            if (!watchesOrBuys('openChest', cost, me.collects, me.savings)) break;
            find(number);
            past.set(`${number}gems`, { losses: 0, at: now, learnt: win.learnt });
        }
        if (!isNew) return;
        me.level = number;
        earn(CONFIG.STARS_PRIZE[me.skill === 'careless' ? 1 : 2]);
        if (number <= 10) seen.firstTry += win.atOnce;
        if (LAST_LEVELS.includes(number)) seen.worlds.push(now / DAY);
        const parcel = now < merchant?.until && parcels.levels[number - merchant.level - 1]?.rewards;
        for (const { name, amount, unlimitedFor } of parcel || [])
            give(name === 'coins' ? { coins: amount } : unlimitedFor ? { lives: { amount: unlimitedFor } } : { helpers: [{ name, amount }] });
    };
    const playHouse = () => {
        const boards = [1, 2, 3].map(stage => 30000 + 9 * zone + 3 * house + stage).filter(number => BOARDS.has(number));
        const usual = houseTimes.reduce((a, b) => a + b, 0) / houseTimes.length;
        const limit = houseTimes.length ? Math.max(inSteps(usual * TIMES[boards.length - 1]), tables.POI_MINIMUM_TIME_GIVEN) : 60 * tables.POI_START_TIME;
        const win = play(boards, 'tiles', limit);
        if (!win) return;
        houseTimes.push(win.learnt);
        earn(tables.POI_COIN_BASE + Math.floor(win.left / tables.POI_COIN_PER_X_SECONDS_LEFT));
        ++seen.houses;
        if (++house < 3) return;
        house = 0;
        ++zone;
        seen.gates.push(now / DAY);
    };
    /// A house that has its things, else the next level, else an old one that still holds a thing.
    const playNext = () => {
        const { first, size, needs } = ZONES[zone];
        if (thingsIn(ZONES[zone]) >= needs[house]) playHouse();
        else if (me.level < first + size - 1) playLevel(me.level + 1);
        else playLevel(pick(Array.from({ length: size }, (_, i) => first + i).filter(level => things.get(level) < 3)));
    };

    const takeDailyBonus = () => {
        if (me.level < 10 || now < spinAt) return;
        const { daysRewards, box } = tables.DAILY_BONUS_REWARDS_NONBUYERS, reward = daysRewards[Math.min(spins++, daysRewards.length - 1)];
        give(reward === 'box' ? pick(box.packages) : { coins: reward });
        const { coins, helper } = pick(tables.SERVER_DAILY_BONUS.paytable.flatMap(row => Array(row.weight).fill(row.award)));
        give(coins ? { coins } : { helpers: [{ helper, amount: 1 }] });
        spinAt = now + tables.SERVER_DAILY_BONUS.cooldown;
    };
    const hasLife = () => {
        if (me.lives >= 1 || unlimitedUntil > now) return true;
        if (watches('noLives')) return ++me.lives;
        if (buys(boosters.refillLives.cost, 0.5, me.savings)) return me.lives = NEW.lifeSlots;
        ++seen.waits;
        return false;
    };
    const rest = seconds => { if (me.lives < NEW.lifeSlots) me.lives = Math.min(NEW.lifeSlots, me.lives + seconds / CONFIG.FREE_LIFE_TIME); };

    for (let day = 0; day < DAYS; ++day) {
        const comes = day === 0 || chance(me.comes);
        if (!comes) spins = 0;
        if (day % 7 === 0 && me.level > 0) merchant = { level: me.level, until: day * DAY + parcels.duration };
        for (const hour of comes ? me.sessions : []) {
            const begin = Math.max(now, (day * 24 + hour + Math.random()) * HOUR);
            rest(begin - now);
            now = begin;
            ++seen.sessions;
            takeDailyBonus();
            const end = begin + me.minutes * 60 * (day === 0 ? 2.5 : 1); // a new game holds longer
            while (now < end && hasLife()) {
                const before = now;
                playNext();
                rest(now - before);
            }
        }
        if (SHOWN.includes(day + 1)) { seen.levels.push(me.level); seen.coins.push(me.coins); }
    }
    return seen;
}

// ---- what came of it, in the middle of all players of a kind

const [only, number = 100] = process.argv.slice(2), kinds = KINDS[only] ? [only] : Object.keys(KINDS);
const all = kinds.map(kind => Array.from({ length: +number }, () => live(kind)));
const middle = list => list.sort((a, b) => a - b)[Math.floor(list.length / 2)];
const several = (one, count) => players => Array.from({ length: count }, (_, i) => middle(players.map(player => one(player, i)))).filter(isFinite).map(Math.round).join(', ');
const share = (one, of) => players => `${(100 * players.reduce((sum, p) => sum + one(p), 0) / players.reduce((sum, p) => sum + of(p), 0)).toFixed(1)} %`;
const aDay = one => players => (players.reduce((sum, p) => sum + one(p), 0) / players.length / DAYS).toFixed(1);
const rows = {
    [`levels after ${SHOWN.join(', ')} days`]: several((p, i) => p.levels[i], SHOWN.length),
    'days in worlds 1, 2, 3 …': several((p, i) => (p.worlds[i] ?? Infinity) - (p.worlds[i - 1] ?? 0), 15),
    'first gate opens on day': players => Math.ceil(middle(players.map(p => p.gates[0]))),
    'first ten levels won at the first try': share(p => p.firstTry, () => 10),
    'attempts lost': share(p => p.losses, p => p.attempts),
    'most lost in a row': players => middle(players.map(p => p.lostInARow)),
    'sessions that end for want of a life': share(p => p.waits, p => p.sessions),
    [`coins after ${SHOWN.join(', ')} days`]: several((p, i) => p.coins[i], SHOWN.length),
    'coins earned a day': aDay(p => p.earned),
    'coins spent a day': aDay(p => p.spent),
    'first wish that waits for coins, day': players => Math.ceil(middle(players.map(p => p.wish))),
    'boosters used a day': aDay(p => p.used - p.taps),
    'chests, boosters and lives bought a day': aDay(p => p.bought),
    'got for films a day': aDay(p => p.watched),
    'houses won': players => middle(players.map(p => p.houses)),
    'treasures found': players => middle(players.map(p => p.chests)),
    'taps on the clock, a timed board': players => (players.reduce((sum, p) => sum + p.taps, 0) / players.reduce((sum, p) => sum + p.timed, 0)).toFixed(2),
};
console.log(`| | ${kinds.join(' | ')} |\n|---|${'---|'.repeat(kinds.length)}`);
for (const [name, tell] of Object.entries(rows)) console.log(`| ${name} | ${all.map(players => tell(players)).join(' | ')} |`);
