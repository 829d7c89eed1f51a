// Marks other tiles for the golden pair, in levels where it is found too early or too seldom. The program `levels`
// finds out which ones these are:
//   ./play --levels --games 100 | node tools/content/levels/maker/mark.mjs
// Or name the levels:
//   node tools/content/levels/maker/mark.mjs 512 600
import fs from 'fs';
import { readLevel } from '../level.mjs';
import { writeLevel } from '../pictures.mjs';
import { levelFiles } from './files.mjs';
import { markGoldenPairs } from './golden.mjs';

const namedLevels = process.argv.slice(2).map(Number);
const complaint = /(\d+)\.level: the golden pair/;
const numbers = namedLevels.length ? namedLevels
    : fs.readFileSync(0, 'utf8').split('\n').flatMap(line => line.match(complaint)?.[1] ?? []).map(Number);

const files = levelFiles();
let markedCount = 0;
for (const number of numbers) {
    const level = readLevel(files.get(number));
    if (markGoldenPairs(level)) {
        writeLevel(level);
        markedCount++;
    } else
        console.error(`${number}: all its tiles become free too early; draw it higher or wider, or make it from another stencil`);
}
console.log(`levels marked: ${markedCount}`);
