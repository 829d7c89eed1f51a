// Plays the drawn levels, tells how often they are won and what is wrong with them, and draws them:
//   node tools/content/levels/check.mjs [7 20-25 30001 ...] [--fast] [--tidy] [--sheet FILE.png [--free]]
// --fast plays less; --tidy redraws the files neatly; --sheet shows the levels with dealt tiles, and with --free which
// tiles are free at the start instead.

import fs from 'fs';
import path from 'path';
import { fileURLToPath } from 'url';
import { drawAll, renderSheet } from '../art/sheet.mjs';
import { encode } from '../art/png.mjs';
import { levelFilesIn, worldMistakes } from '../levels.mjs';
import { linesOf } from '../mistake.mjs';
import { FEELS, readLevel, SYMBOLS } from './level.mjs';
import { chanceOf, deal, tryOut } from './play.mjs';

const content = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../../content');

function checkFeel(level, wins, runs) {
    const feel = FEELS[level.feel], slack = 1000 / runs, hardest = Math.round(level.tiles.length / 4);
    if (!feel) return;
    const tell = (amount, shape, way) =>
        level.tell('symbols', `a normal player wins ${wins} of 100 games, too ${amount} for ${level.feel}; ` +
            `draw ${shape} parts, or take a number of symbols ${way} ${hardest}, the hardest`);
    if (wins < feel.least - slack) tell('few', 'lower', 'further from');
    if (wins > feel.most + slack) tell('many', 'higher or wider', 'nearer to');
}

const COLUMNS = {
    number: level => level.number,
    tiles: level => level.tiles.length,
    layers: level => level.layers,
    '   size': level => `${level.width / 2}x${level.height / 2}`,
    symbols: level => level.symbols.reduce((a, b) => a + b, 0),
    trial: (level, result) => result.trial,
    careless: (level, result) => result.careless,
    normal: (level, result) => result.normal,
    careful: (level, result) => result.careful,
    gold: (level, result) => result.gold ?? '',
    '  feel': level => level.feel,
};

function tableLine(level, result) {
    const cells = Object.entries(COLUMNS).map(([head, cellOf]) => String(cellOf(level, result)).padStart(head.length));
    return `${cells.join(' ')}  ${level.name}`;
}

/// The same level, drawn neatly, with the layer below shining through.
function tidy(level) {
    const [left, top] = ['drawnX', 'drawnY'].map(key => Math.min(...level.tiles.map(tile => tile[key])));
    const [x0, y0] = [left, top & ~1], rows = Math.ceil((top + level.height - y0) / 2);
    const pictures = Array.from({ length: level.layers }, (_, layer) => {
        const below = Array.from({ length: 2 * rows }, () => Array(level.width).fill(0));
        for (const tile of level.tiles.filter(one => one.layer === layer - 1))
            for (const [dx, dy] of [[0, 0], [1, 0], [0, 1], [1, 1]])
                below[tile.drawnY - y0 + dy][tile.drawnX - x0 + dx] = 1;
        const lines = Array.from({ length: rows }, (_, row) =>
            below[2 * row].map((upper, x) => ".',:"[upper + 2 * below[2 * row + 1][x]]));
        for (const tile of level.tiles.filter(one => one.layer === layer)) {
            const [open, close] = tile.drawnY & 1 ? '()' : '[]';
            lines[(tile.drawnY - y0) >> 1].splice(tile.drawnX - x0, 2, open, tile.mark || close);
        }
        return lines.map(line => line.join('')).join('\n');
    });
    fs.writeFileSync(level.file, `${[level.headText, ...pictures].join('\n\n')}\n`);
}

const CELL = { width: 330, height: 430, label: 30 };
const SEASONS_AND_PLANTS = ['52', '53', '54', '62', '63', '64'];
const leftOf = tile => 34 * tile.x - 11 * tile.layer, topOf = tile => 43 * tile.y - 10 * tile.layer;
const put = (picture, x, y) => `<use href="#${picture}" x="${x}" y="${y}"/>`;

/// The board as it lies in the game: each layer's shadows first, then its tiles.
function boardOf(level, onlyFree) {
    const chance = chanceOf(level.number), faces = onlyFree ? undefined : deal(level, chance);
    const taken = [...level.without, ...level.same.map(group => group.code)];
    const codes = chance.shuffle(SYMBOLS.filter(code => !taken.includes(code))), codeOf = new Map();
    const symbolOf = face => {
        if (!codeOf.has(face)) codeOf.set(face, level.same[face]?.code || codes.pop());
        return codeOf.get(face);
    };
    const signOf = (tile, x, y) => {
        if (faces) return put(symbolOf(faces[tile.i]), x + 1, y + 1);
        const isFree = !tile.over.length && !(tile.west.length && tile.east.length);
        return isFree ? `<circle cx="${x + 35}" cy="${y + 43}" r="15" fill="#55BC3E"/>` : '';
    };
    return Array.from({ length: level.layers }, (_, layer) => {
        const tiles = level.tiles.filter(tile => tile.layer === layer);
        const shadows = tiles.map(tile => put('shadow', leftOf(tile) - 14, topOf(tile) - 14));
        return [...shadows, ...tiles.map(tile => {
            const [x, y] = [leftOf(tile), topOf(tile)];
            return put('bg', x, y) + signOf(tile, x, y);
        })].join('');
    }).join('');
}

/// The pictures of the game's tiles, to be used by their names.
async function tileImages() {
    const names = ['bg', 'shadow', ...[...SYMBOLS, ...SEASONS_AND_PLANTS].map(code => `set1/${code}`)];
    return (await drawAll(names.map(name => `tovels/${name}`), 1)).map(({ name, picture }) => {
        const { width, height } = picture, png = encode(picture, false).toString('base64');
        return `<image id="${path.basename(name)}" width="${width}" height="${height}" href="data:image/png;base64,${png}"/>`;
    });
}

async function drawSheet(levels, target, onlyFree) {
    const columns = levels.length > 25 ? 10 : Math.min(5, levels.length), rows = Math.ceil(levels.length / columns);
    const images = await tileImages();
    const cells = levels.map((level, i) => {
        const [xs, ys] = [level.tiles.map(leftOf), level.tiles.map(topOf)], [x, y] = [Math.min(...xs), Math.min(...ys)];
        const width = Math.max(...xs) + 78 - x, height = Math.max(...ys) + 96 - y, room = CELL.height - CELL.label;
        const scale = Math.min((CELL.width - 30) / width, (room - 20) / height, 0.6);
        const [left, top] = [(i % columns) * CELL.width, Math.floor(i / columns) * CELL.height];
        const dx = left + (CELL.width - scale * width) / 2 - scale * x;
        const dy = top + CELL.label + (room - scale * height) / 2 - scale * y;
        return `<text x="${left + CELL.width / 2}" y="${top + 24}">${level.number} ${level.name} · ${level.tiles.length}</text>
<g transform="translate(${dx} ${dy}) scale(${scale})">${boardOf(level, onlyFree)}</g>`;
    });
    fs.writeFileSync(target, await renderSheet(`<svg xmlns="http://www.w3.org/2000/svg" width="${columns * CELL.width}" height="${rows * CELL.height}">
<defs>${images.join('')}</defs><rect width="100%" height="100%" fill="#47B0BA"/>
<g font-family="Kelmara Text" font-size="18" fill="#063A50" text-anchor="middle">${cells.join('')}</g></svg>`));
}

async function main(args) {
    const flag = name => args.includes(name) && args.splice(args.indexOf(name), 1).length > 0;
    const sheetAt = args.indexOf('--sheet'), sheet = sheetAt < 0 ? undefined : args.splice(sheetAt, 2)[1];
    const [isFast, isTidy, onlyFree] = ['--fast', '--tidy', '--free'].map(flag), runs = isFast ? 40 : 200;
    const ranges = args.map(text => text.split('-').map(Number));
    const isWanted = ({ number }) =>
        !ranges.length || ranges.some(([from, to = from]) => number >= from && number <= to);

    const all = levelFilesIn(path.join(content, 'levels')).map(readLevel), levels = all.filter(isWanted);
    console.log(`${Object.keys(COLUMNS).join(' ')}  name`);
    for (const level of levels) {
        if (level.mistakes.length) continue; // its drawing must be mended first
        const result = tryOut(level, runs);
        checkFeel(level, result.normal, runs);
        console.log(tableLine(level, result));
        if (isTidy) tidy(level);
    }
    if (sheet) await drawSheet(levels.filter(level => level.tiles.length), sheet, onlyFree);
    const mistakes = [...levels.flatMap(level => level.mistakes), ...(ranges.length ? [] : worldMistakes(all))];
    const lines = mistakes.flatMap(one => linesOf(one, content, 'check'));
    console.log(lines.length ? lines.join('\n') : `${levels.length} levels, nothing is wrong.`);
    process.exitCode = mistakes.length ? 1 : 0;
}

await main(process.argv.slice(2));
