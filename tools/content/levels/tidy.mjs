// Draws the files of levels again, neatly, and shows in each layer where tiles of the layer below lie:
//   node tools/content/levels/tidy.mjs [7 20 30001 …]

import path from 'path';
import { fileURLToPath } from 'url';
import { levelFilesIn } from '../levels.mjs';
import { readLevel } from './level.mjs';
import { writeLevel } from './pictures.mjs';

const folder = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../../content/levels');
const numbers = process.argv.slice(2).map(Number);
for (const level of levelFilesIn(folder).map(readLevel))
    if (level.tiles.length && (!numbers.length || numbers.includes(level.number))) writeLevel(level);
