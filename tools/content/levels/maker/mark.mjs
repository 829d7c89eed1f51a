// Marks where the golden pair may lie, in levels where it is found too early, or too seldom. It reads what the game's own program
// `levels` found out:
//   ./play --levels --games 100 | node tools/content/levels/maker/mark.mjs
// Or it marks the levels that it is told:
//   node tools/content/levels/maker/mark.mjs 512 600
import fs from 'fs';
import { readLevel } from '../level.mjs';
import { writeLevel } from '../pictures.mjs';
import { levelFiles } from './files.mjs';
import { markGold } from './golden.mjs';

const told = process.argv.slice(2).map(Number);
const complaint = /(\d+)\.level: the golden pair/;
const numbers = told.length ? told
    : fs.readFileSync(0, 'utf8').split('\n').flatMap(line => line.match(complaint)?.[1] ?? []).map(Number);

const files = levelFiles();
let marked = 0;
for (const number of numbers) {
    const level = readLevel(files.get(number));
    if (markGold(level)) {
        writeLevel(level);
        marked++;
    } else
        console.error(`${number}: all of it comes free too soon; draw it higher or wider, or make it from another stencil`);
}
console.log(`${marked} levels marked`);
