// Makes the levels and the stages of houses that are missing:
//   node tools/content/levels/maker/make.mjs                   all of them
//   node tools/content/levels/maker/make.mjs 512 600           makes these levels again
//   node tools/content/levels/maker/make.mjs 512 Windmill      makes this level from that stencil
// content/levels/README.md tells more.
import fs from 'fs';
import path from 'path';
import { readLevel } from '../level.mjs';
import { writeLevel } from '../pictures.mjs';
import { makeBoards, ShapeChooser } from './choose.mjs';
import { LEVELS_FOLDER, levelFiles } from './files.mjs';
import { markGoldenPairs } from './golden.mjs';
import { allPlans, isHouse, symbolCountFor } from './plan.mjs';
import { readShapes } from './shapes.mjs';

const commandWords = process.argv.slice(2);
const numbers = commandWords.filter(word => /^\d+$/.test(word)).map(Number), stencil = commandWords.slice(numbers.length).join(' ');

/// Reads which shapes the stages of houses should have: returns a function that gives, for a world, a list of names for
/// each house of a zone.
function readHouseShapes() {
    const lines = fs.readFileSync(path.join(LEVELS_FOLDER, 'houses.txt'), 'utf8').split('\n').filter(line => /^\d/.test(line));
    return world => lines.filter(line => parseInt(line, 10) === world).map(line => line.split(': ')[1].split(', '));
}

const fileOfLevel = ({ world, number }) =>
    path.join(LEVELS_FOLDER, String(world).padStart(2, '0'), `${String(number).padStart(3, '0')}.level`);

/// All existing levels by number, each with its name, its tiles, and its pictures without marks.
function readLevels() {
    return new Map([...levelFiles()].map(([number, file]) => {
        const [head, ...pictures] = fs.readFileSync(file, 'utf8').trimEnd().split('\n\n');
        const { tiles } = readLevel(file);
        return [number, { name: head.match(/^name (.*)/m)[1], tiles, pictures: withoutMarks(pictures.join('\n\n')) }];
    }));
}

const withoutMarks = pictures => pictures.replace(/\[\w/g, '[]').replace(/\(\w/g, '()');

function writeNewLevel(plan, { shape, tiles, pictures }) {
    const head = [`name ${shape.name}`, plan.feel !== 'normal' && `feel ${plan.feel}`,
        `symbols ${symbolCountFor(plan.feel, tiles.length)}`, plan.needs && `needs ${plan.needs}`];
    fs.mkdirSync(path.dirname(fileOfLevel(plan)), { recursive: true });
    fs.writeFileSync(fileOfLevel(plan), `${head.filter(Boolean).join('\n')}\n\n${pictures}\n`);
    const level = readLevel(fileOfLevel(plan));
    if (!level.house && markGoldenPairs(level)) writeLevel(level);
}

/// Creates a chooser that knows the shapes of all existing levels.
function chooserFor(levels, plans) {
    const shapes = readShapes(path.join(LEVELS_FOLDER, 'stencils')), chooser = new ShapeChooser(makeBoards(shapes));
    for (const [number, { name, tiles, pictures }] of levels) {
        const plan = plans.get(number) ?? { number, place: number };
        chooser.remember(plan, { name, pictures, tiles, shape: shapes.find(shape => shape.name === name) });
    }
    return chooser;
}

/// The plans of the levels to make: those that the command names, or all that are missing. Houses keep their shape's
/// name.
function plansToMake(levels, plans) {
    if (!numbers.length) return [...plans.values()].filter(plan => !levels.has(plan.number));
    return numbers.map(number => {
        const plan = plans.get(number), old = levels.get(number)?.name;
        levels.delete(number);
        return { ...plan, subject: stencil || (isHouse(plan) ? plan.subject : undefined), old };
    });
}

const plans = new Map(allPlans(readHouseShapes()).map(plan => [plan.number, plan])), levels = readLevels();
const toMake = plansToMake(levels, plans), chooser = chooserFor(levels, plans);
let madeCount = 0;
for (const plan of toMake) {
    const board = chooser.choose(plan);
    if (board) {
        writeNewLevel(plan, board);
        chooser.remember(plan, { name: board.shape.name, ...board });
        madeCount++;
    } else
        console.error(`${plan.number}: there is no unused board for ${plan.subject ?? 'it'}; draw another stencil`);
}
console.log(`levels made: ${madeCount}`);
