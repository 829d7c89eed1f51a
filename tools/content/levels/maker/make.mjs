// Makes the levels and house boards that are not there yet:
//   node tools/content/levels/maker/make.mjs                   all of them
//   node tools/content/levels/maker/make.mjs 512 600           these anew
//   node tools/content/levels/maker/make.mjs 512 Windmill      this from that stencil
// content/levels/README.md tells more.
import fs from 'fs';
import path from 'path';
import { readLevel } from '../level.mjs';
import { writeLevel } from '../pictures.mjs';
import { boardsOf, Chooser } from './choose.mjs';
import { FOLDER, levelFiles } from './files.mjs';
import { markGold } from './golden.mjs';
import { allWishes, isHouse, symbolsFor } from './plan.mjs';
import { readShapes } from './shapes.mjs';

const words = process.argv.slice(2);
const numbers = words.filter(word => /^\d+$/.test(word)).map(Number), stencil = words.slice(numbers.length).join(' ');

/// What the houses of a world are about: a list of names for each.
function readSubjects() {
    const lines = fs.readFileSync(path.join(FOLDER, 'houses.txt'), 'utf8').split('\n').filter(line => /^\d/.test(line));
    return world => lines.filter(line => parseInt(line, 10) === world).map(line => line.split(': ')[1].split(', '));
}

const fileOf = ({ world, number }) =>
    path.join(FOLDER, String(world).padStart(2, '0'), `${String(number).padStart(3, '0')}.level`);

/// The levels that are there, by number: the name, the tiles and the pictures of each, without marks.
function readLevels() {
    return new Map([...levelFiles()].map(([number, file]) => {
        const [head, ...pictures] = fs.readFileSync(file, 'utf8').trimEnd().split('\n\n');
        const { tiles } = readLevel(file);
        return [number, { name: head.match(/^name (.*)/m)[1], tiles, pictures: unmarked(pictures.join('\n\n')) }];
    }));
}

const unmarked = pictures => pictures.replace(/\[\w/g, '[]').replace(/\(\w/g, '()');

function write(wish, { shape, tiles, pictures }) {
    const head = [`name ${shape.name}`, wish.feel !== 'normal' && `feel ${wish.feel}`,
        `symbols ${symbolsFor(wish.feel, tiles.length)}`, wish.needs && `needs ${wish.needs}`];
    fs.mkdirSync(path.dirname(fileOf(wish)), { recursive: true });
    fs.writeFileSync(fileOf(wish), `${head.filter(Boolean).join('\n')}\n\n${pictures}\n`);
    const level = readLevel(fileOf(wish));
    if (!level.house && markGold(level)) writeLevel(level);
}

/// One that knows all levels that are there.
function chooserFor(levels, wishes) {
    const shapes = readShapes(path.join(FOLDER, 'stencils')), chooser = new Chooser(boardsOf(shapes));
    for (const [number, { name, tiles, pictures }] of levels) {
        const wish = wishes.get(number) ?? { number, place: number };
        chooser.remember(wish, { name, pictures, tiles, shape: shapes.find(shape => shape.name === name) });
    }
    return chooser;
}

/// The wishes for what shall be made: some levels anew, or all that are missing. Houses keep what they are about.
function missingIn(levels, wishes) {
    if (!numbers.length) return [...wishes.values()].filter(wish => !levels.has(wish.number));
    return numbers.map(number => {
        const wish = wishes.get(number), old = levels.get(number)?.name;
        levels.delete(number);
        return { ...wish, subject: stencil || (isHouse(wish) ? wish.subject : undefined), old };
    });
}

const wishes = new Map(allWishes(readSubjects()).map(wish => [wish.number, wish])), levels = readLevels();
const missing = missingIn(levels, wishes), chooser = chooserFor(levels, wishes);
let made = 0;
for (const wish of missing) {
    const board = chooser.choose(wish);
    if (board) {
        write(wish, board);
        chooser.remember(wish, { name: board.shape.name, ...board });
        made++;
    } else
        console.error(`${wish.number}: nothing new suits ${wish.subject ?? 'it'}; draw another stencil`);
}
console.log(`${made} made`);
