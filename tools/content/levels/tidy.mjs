// Redraws levels neatly, with the layer below shining through:
//   node tools/content/levels/tidy.mjs [7 20 30001 …]

import fs from 'fs';
import path from 'path';
import { fileURLToPath } from 'url';
import { levelFilesIn } from '../levels.mjs';
import { readLevel } from './level.mjs';

const folder = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../../content/levels');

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

const numbers = process.argv.slice(2).map(Number);
for (const level of levelFilesIn(folder).map(readLevel))
    if (level.tiles.length && (!numbers.length || numbers.includes(level.number))) tidy(level);
