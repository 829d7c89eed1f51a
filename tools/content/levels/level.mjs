// Reads a drawn level, sets the values that its file leaves out, looks for mistakes, and makes its row of the table
// LEVELS. content/levels/FORMAT.md tells how a level is drawn.

import fs from 'fs';
import path from 'path';
import { Mistake } from '../mistake.mjs';
import { houseOf, zoneOfLevel, ZONES } from './world.mjs';

/// How many tiles share a symbol, by the difficulty that a level should have. Fewer tiles for each symbol make it
/// harder. `./play --levels` measures how hard the levels really are.
const TILES_PER_SYMBOL = { easy: 6, normal: 5, hard: 4, feast: 5 };

/// The codes of all symbols that can lie on tiles. 51 stands for all four seasons and 61 for all four plants, since any
/// two seasons match, and any two plants.
const SYMBOLS = ['0', '1', '2'].flatMap(suit => [...'123456789'].map(n => suit + n))
    .concat('31 32 33 41 42 43 44 51 61'.split(' '));
const isSymbol = code => SYMBOLS.includes(code) || /^[56][1-4]$/.test(code);
const isSameSymbol = (a, b) => a === b || (a[0] === b[0] && '56'.includes(a[0]));

/// The pools of levels, from the easiest to the hardest. The settings of the deals have the same names.
export const POOLS = ['SUPER RELIEF', 'RELIEF', 'BUILD UP', 'BLOCKER', 'SUPER BLOCKER'];

const COMMON_KEYS = ['name', 'feel', 'symbols', 'easy', 'same', 'without', 'stars', 'score', 'rig'];
const LEVEL_KEYS = ['tasks', 'gold', 'items'], HOUSE_KEYS = ['opens', 'needs', 'time'];
/// The time limit of a house with one, two or three stages, as a factor of the time that the player usually needs for a
/// house. Most of those have one stage.
export const HOUSE_TIME_FACTORS = [1.6, 2, 2.4];
/// The percentages of `score` at which the player gets one, two and three stars.
export const LEVEL_STARS = [8, 40, 100];
const HOUSE_STARS = [25, 60, 100];
/// `score` for each tile. Whoever takes a pair every five seconds gets some 30 points. The first levels ask for less, and
/// so do houses, whose stars are not shown and only give coins.
export const pointsPerTile = ({ number, house }) => house ? 10 : number <= 7 ? 13 : number <= 15 ? 20 : 27;
const GRID_SIZE = 24, MAX_WIDTH = 18, MAX_LAYERS = 15; // in half tiles, except for the layers
const ITEM_COUNT = 3 * ZONES.length;

const sum = list => list.reduce((a, b) => a + b, 0);
const words = text => (text ?? '').split(/[\s,]+/).filter(Boolean);
const tileCount = counts => sum(counts.map((count, i) => 2 * (i + 1) * count));

export function readLevel(file) {
    const number = parseInt(path.basename(file), 10);
    const level = { file, number, head: {}, lineOf: {}, same: [], tiles: [], mistakes: [] };
    level.report = (where, text) =>
        level.mistakes.push(new Mistake(file, typeof where === 'number' ? where : level.lineOf[where] ?? 1, text));
    level.house = houseOf(level.number);
    level.zone = level.house?.zone ?? zoneOfLevel(level.number);

    const lines = fs.readFileSync(file, 'utf8').trimEnd().split(/\r?\n/);
    const gap = lines.findIndex(line => !line.trim()), headEnd = gap < 0 ? lines.length : gap;
    level.headText = lines.slice(0, headEnd).join('\n');
    readHeader(level, lines.slice(0, headEnd));
    readTiles(level, lines, headEnd);
    if (!level.tiles.length) {
        level.report(1, 'no tile is drawn; draw the layers below an empty line');
        return level;
    }
    centerOnBoard(level);
    setNeighbours(level.tiles);
    setDefaults(level);
    checkBoard(level);
    checkHeader(level);
    return level;
}

function readHeader(level, lines) {
    const known = [...COMMON_KEYS, ...(level.house ? HOUSE_KEYS : LEVEL_KEYS)];
    for (const [i, line] of lines.entries()) {
        const [, key, value] = line.match(/^\s*(\S+)\s*(.*?)\s*$/);
        if (key !== 'same' && key in level.lineOf) level.report(i + 1, `"${key}" stands on line ${level.lineOf[key]}, too; remove one of them`);
        level.lineOf[key] = i + 1;
        if (!known.includes(key))
            level.report(i + 1, `"${key}" is unknown here; write one of ${known.join(', ')}, or an empty line above a picture`);
        else if (key === 'same') level.same.push(words(value));
        else level.head[key] = value;
    }
}

/// Sets `drawnX` and `drawnY` of each tile: where it is drawn, in half tiles from the corner of its layer's picture.
function readTiles(level, lines, headEnd) {
    let layer = -1, top = 0;
    for (let at = headEnd; at < lines.length; at++) {
        const line = lines[at];
        if (!line.trim()) continue;
        if (!lines[at - 1]?.trim()) [layer, top] = [layer + 1, at];
        for (let x = 0; x < line.length; x++) {
            if (".:', ".includes(line[x])) continue;
            const isLow = line[x] === '(', end = isLow ? /[)a-z0-9]/ : /[\]a-z0-9]/;
            if (!'[('.includes(line[x]) || !end.test(line[x + 1] ?? '')) {
                level.report(at + 1, `"${line[x]}" in column ${x + 1} is half a tile; write [] or ()`);
                continue;
            }
            const mark = /\w/.test(line[x + 1]) ? line[x + 1] : '';
            level.tiles.push({ layer, drawnX: x, drawnY: 2 * (at - top) + Number(isLow), mark, line: at + 1 });
            x++;
        }
    }
    level.layers = layer + 1;
}

function centerOnBoard(level) {
    const [xs, ys] = ['drawnX', 'drawnY'].map(key => level.tiles.map(tile => tile[key]));
    const [left, top] = [Math.min(...xs), Math.min(...ys)];
    level.width = Math.max(...xs) - left + 2;
    level.height = Math.max(...ys) - top + 2;
    for (const tile of level.tiles) {
        tile.x = tile.drawnX - left + ((GRID_SIZE - level.width) >> 1);
        tile.y = tile.drawnY - top + ((GRID_SIZE - level.height) >> 1);
    }
    level.tiles.sort((a, b) => a.layer - b.layer || a.y - b.y || a.x - b.x);
}

/// Sets the neighbours of each tile: the tiles `under` it, and those of its own layer that wrongly lie `across` it.
function setNeighbours(tiles) {
    tiles.forEach((tile, i) => (tile.i = i));
    for (const tile of tiles) {
        const near = layer => tiles.filter(other => other !== tile && other.layer === layer &&
            Math.abs(other.x - tile.x) < 2 && Math.abs(other.y - tile.y) < 2).map(other => other.i);
        tile.under = near(tile.layer - 1);
        tile.across = near(tile.layer);
    }
}

/// Distributes symbols evenly. Entry i of the result is the number of symbols that lie on 2(i + 1) tiles each.
function distributeSymbols(text, standard, tiles) {
    if (/,/.test(text ?? '')) return words(text).map(Number);
    const pairs = Math.floor(tiles / 2), wanted = text === undefined ? standard : Number(text);
    const symbols = Math.min(wanted, pairs, SYMBOLS.length), each = Math.floor(pairs / symbols), more = pairs % symbols;
    if (!(symbols >= 1)) return [];
    const counts = Array(each + (more ? 1 : 0)).fill(0);
    counts[each - 1] = symbols - more;
    if (more) counts[each] = more;
    return counts;
}

function setDefaults(level) {
    const { head, tiles, zone, house } = level, count = tiles.length;
    const marked = mark => tiles.filter(tile => tile.mark === mark);
    level.name = head.name;
    level.feel = head.feel ?? 'normal';
    level.same = level.same.map(([mark, code = '']) => ({ mark, code, tiles: marked(mark) }));
    level.dealtCount = count - sum(level.same.map(group => group.tiles.length)); // tiles without a symbol of their own
    const standard = Math.round(count / (TILES_PER_SYMBOL[level.feel] ?? 5) + (level.feel === 'hard' ? 0 : 2));
    level.symbols = distributeSymbols(head.symbols, standard, level.dealtCount);
    level.easy = distributeSymbols(head.easy, Math.ceil(sum(level.symbols) * 0.6), level.dealtCount);
    level.without = words(head.without);
    level.stars = head.stars === undefined ? (house ? HOUSE_STARS : LEVEL_STARS) : words(head.stars).map(Number);
    level.score = Number(head.score ?? pointsPerTile(level) * count);
    if (house) {
        const { first, last, items } = zone;
        const standardNeeds = items.map(item => `${item} ${house.numberInZone}`).join(', ');
        level.opens = Number(head.opens ?? first + Math.floor((last - first) * [0.25, 0.55, 0.9][house.numberInZone - 1]));
        level.needs = (head.needs ?? standardNeeds).split(',').map(words)
            .map(([item, amount = 1]) => [item, Number(amount)]);
    } else {
        level.items = head.items ? words(head.items) : zone?.items ?? [];
        level.tasks = (head.tasks ?? 'gold, gems, tiles').split(',').map(words);
        level.gold = words(head.gold).map(mark => ({ mark, tiles: marked(mark) }));
    }
}

function checkBoard({ tiles, report, width, height, layers }) {
    if (tiles.length % 2) report(1, `${tiles.length} tiles can't all be paired; add or take one`);
    if (width > MAX_WIDTH) report(1, `${width / 2} tiles across are small on a phone; keep to ${MAX_WIDTH / 2}`);
    if (height > GRID_SIZE) report(1, `${height / 2} tiles high don't fit; keep to ${GRID_SIZE / 2}`);
    if (layers > MAX_LAYERS) report(1, `${layers} layers are too many; keep to ${MAX_LAYERS}`);
    for (const tile of tiles) {
        const place = `the tile in column ${tile.drawnX + 1} of layer ${tile.layer + 1}`;
        if (tile.across.some(i => i > tile.i))
            report(tile.line, `${place} lies across another; move it half a tile or more`);
        const quarters = [[0, 0], [1, 0], [0, 1], [1, 1]].map(([dx, dy]) => [tile.x + dx, tile.y + dy]);
        const isSupported = ([x, y]) => tile.under.some(i => x - tiles[i].x in [0, 1] && y - tiles[i].y in [0, 1]);
        if (tile.layer && quarters.filter(isSupported).length < 2)
            report(tile.line, `${place} hangs in the air; put it on the layer below, or draw tiles under it`);
    }
}

function checkHeader(level) {
    const { report, tiles, head, house, zone } = level, isItem = item => /^item\d+$/.test(item) && item.slice(4) <= ITEM_COUNT;
    if (!zone) report(1, 'no zone has this number, and levels come in whole zones; content/levels/README.md tells how to add one');
    if (!level.name) report(1, 'it has no name; write "name" and what the shape is');
    if (!TILES_PER_SYMBOL[level.feel])
        report('feel', `"${level.feel}" is no difficulty; choose ${Object.keys(TILES_PER_SYMBOL).join(', ')}`);

    if (head.rig && !POOLS.includes(head.rig)) report('rig', `"${head.rig}" is not allowed here; choose ${POOLS.join(', ')}`);

    const taken = [...level.without, ...level.same.map(group => group.code)].filter(Boolean);
    const available = SYMBOLS.filter(code => !taken.some(other => isSameSymbol(other, code))).length;
    for (const key of ['symbols', 'easy']) {
        const dealt = tileCount(level[key]), different = sum(level[key]);
        if (dealt !== level.dealtCount && level.dealtCount % 2 === 0)
            report(key, `${key} make ${dealt} tiles, the board has ${level.dealtCount}; write one number, or correct the list`);
        if (different > available) report(key, `${different} symbols are asked for, there are ${available}; ask for fewer`);
    }
    for (const code of level.without) if (!isSymbol(code)) report('without', `"${code}" is no symbol; use a code such as 11`);
    for (const { mark, code, tiles: group } of level.same) {
        if (!group.length || group.length % 2) report('same', `${group.length} tiles are marked ${mark}; mark 2, 4 or 6`);
        if (code && !isSymbol(code)) report('same', `"${code}" is no symbol; use a code such as 11`);
    }

    const [one, two, three] = level.stars;
    if (!(0 < one && one < two && two < three && three >= 100))
        report('stars', 'the three percentages must be in ascending order, and the third 100 or more; write for example 8 40 100');
    // without quick pairs a player gets 10 points for each pair
    else if (!(level.score * one / 100 <= 2.5 * tiles.length))
        report('score', `a slow player may win without a star; write ${Math.floor(250 * tiles.length / one)} or less`);

    if (house) {
        if (!(level.opens >= Math.max(2, zone.first) && level.opens <= zone.last))
            report('opens', `a house belongs to a level of its zone; write ${Math.max(2, zone.first)} to ${zone.last}`);
        if (!level.needs.every(([item, amount]) => isItem(item) && amount > 0))
            report('needs', 'a house needs items and how many of each; write for example item1 2, item2 3');
        if (!(head.time === undefined || (head.time > 0 && head.time <= 10)))
            report('time', `the time is a factor, not ${head.time} seconds; write for example 1.2 for a fifth more than usual, and 10 at most`);
        return;
    }
    const kinds = level.tasks.map(([kind]) => kind);
    if ([...kinds].sort().join() !== 'gems,gold,tiles') report('tasks', 'tasks are gold, gems and tiles, each once; correct the line');
    const [, gems] = level.tasks.find(([kind]) => kind === 'gems') ?? [];
    if (gems !== undefined && !(gems >= 2 && gems <= tiles.length / 2))
        report('tasks', `${gems} gems can't be asked for; write 4 to 8, or no number`);
    if (level.items.length !== 3 || new Set(level.items).size < 3 || !level.items.every(isItem))
        report('items', `a level has three different items; name three of item1 to item${ITEM_COUNT}, or none`);
    for (const { mark, tiles: pair } of level.gold) {
        if (pair.length !== 2) report('gold', `${pair.length} tiles are marked ${mark}; a golden pair is exactly 2`);
        if (level.same.some(group => group.mark === mark))
            report('gold', `the golden tiles ${mark} are also in "same"; use another mark`);
    }
}

const tilePosition = tile => `${tile.layer}.${tile.x}.${tile.y}`;

function taskOf(level, [kind, amount]) {
    const count = level.tiles.length;
    if (kind === 'tiles') return { type: 'collectTiles' };
    const gems = count < 60 ? 4 : count < 100 ? 6 : 8;
    if (kind === 'gems') return { type: 'collectGems', amount: Number(amount) || gems };
    const pairs = level.gold.map(pair => `${pair.tiles.map(tilePosition).join('-')}-`).join('|');
    return { type: 'collectGold', amount: 2, ...(pairs && { params: pairs }) };
}

/// Makes the level's row of the table LEVELS. `place` and `params` come from the level's node on the map. `boards` is
/// the number of stages of a house.
export function makeLevelRow(level, { place, params: nodeParams } = { place: '0,0' }, boards = 1) {
    const { house, symbols, easy, tiles } = level;
    const layers = Array.from({ length: level.layers }, (_, layer) =>
        tiles.filter(tile => tile.layer === layer).map(tile => `${tile.x}.${tile.y}`).join(','));
    const params = {
        score: level.score,
        rigEnabled: 1,
        ...(level.head.rig && { rigDifficulty: level.head.rig }),
        attemptRange: [4, Math.max(4, 2 * Math.floor(tiles.length / 6))],
        tilesDuplicate: symbols,
        easyTilesDuplicate: easy,
        ...nodeParams,
    };
    if (house) {
        Object.assign(params, { level: house.number, order: house.stage, maxLevel: level.opens });
        if (house.stage === 1)
            Object.assign(params, { timeMultiplier: Number(level.head.time ?? HOUSE_TIME_FACTORS[boards - 1]), requiredItems: level.needs });
    } else
        Object.assign(params, {
            items: level.items.map(item => [item, 1]),
            tasks: level.tasks.map(task => taskOf(level, task)),
            goldDuplicate: symbols, suitsDuplicate: symbols, easyGoldDuplicate: easy, easySuitsDuplicate: easy,
        });
    const same = level.same.map(group => [...group.tiles.map(tilePosition), group.code].join('-')).join('|');
    const mode = house ? 'poi' : 'normal', without = level.without.join(',');
    return [level.number, mode, level.stars, params, layers.join('|'), without, same, place, level.zone.map, ''];
}
