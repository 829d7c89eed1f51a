// Reads all shapes of which levels can be made: { name, family, worlds, cells }. Most are drawn as stencils;
// content/levels/README.md tells how.
import fs from 'fs';
import path from 'path';
import { makeFamilies } from './families.mjs';

/// How many layers each character of a stencil adds to the board's thickness.
const HEIGHTS = { '#': 0, '+': 1, 1: 0, 2: 1, 3: 2, 4: 3 };
const HALF_WIDTH = 5, MAX_WIDTH = 9, MAX_HEIGHT = 12;

/// If no row has more than five characters, a stencil shows the left half of a mirrored shape, and the fifth character
/// lies on the axis. Rows of four characters are moved to the middle by half a tile.
const isHalfDrawn = rows => rows.every(row => row.length <= HALF_WIDTH);

function cellsOf(rows) {
    return rows.flatMap((row, y) => {
        const isBetween = isHalfDrawn(rows) && row.length === HALF_WIDTH - 1;
        const signs = isHalfDrawn(rows) ? [...row, ...[...row].reverse().slice(isBetween ? 0 : 1)] : [...row];
        return signs.map((sign, i) => ({ x: 2 * i + Number(isBetween), y: 2 * y, height: HEIGHTS[sign] }))
            .filter(cell => cell.height !== undefined);
    });
}

function readStencils(file) {
    return fs.readFileSync(file, 'utf8').trim().split(/\n\s*\n/).map(text => {
        const [title, ...rows] = text.split('\n'), [name, worlds = ''] = title.split(' | ');
        if (!rows.length || rows.length > MAX_HEIGHT || rows.some(row => row.length > MAX_WIDTH || /[^.#+1-4]/.test(row)))
            throw Error(`${file}: ${name}: draw up to ${MAX_HEIGHT} rows of up to ${MAX_WIDTH} characters . # + 1 2 3 4`);
        return { name, worlds: worlds.split(' ').filter(Boolean).map(Number), rows };
    });
}

/// A frame with a hole in the shape of a motif.
function cutOut(frame, motif) {
    const top = (frame.rows.length - motif.rows.length) >> 1;
    const isHole = (x, y) => motif.rows[y - top]?.[x] === '#';
    const rows = frame.rows.map((row, y) => [...row].map((sign, x) => (isHole(x, y) ? '.' : sign)).join(''));
    return { name: `${motif.name} ${frame.name}`, family: frame.name, worlds: frame.worlds, rows };
}

/// A motif with its reflection below it.
const reflected = ({ name, rows }) => ({
    name: `${name} twice`, family: 'twice', worlds: [11],
    rows: [...rows.map(row => row.replaceAll('#', '+')), ...[...rows].reverse()],
});

/// A full pattern from a drawing of its upper left quarter. The drawing's last row, and the last character of each row,
/// lie on the axes.
const mirroredTwice = ({ name, rows }) =>
    ({ name, family: 'patterns', rows: [...rows, ...[...rows].reverse().slice(1)] });

export function readShapes(folder) {
    const read = name => readStencils(path.join(folder, `${name}.txt`));
    const worlds = fs.readdirSync(folder).flatMap(name => name.match(/^\d+(?=\.txt$)/) ?? []);
    const motifs = read('motifs');
    return [
        ...worlds.flatMap(world => read(world).map(shape => ({ ...shape, family: 'drawn', worlds: [Number(world)] }))),
        ...read('any').map(shape => ({ ...shape, family: 'drawn' })),
        ...read('small').map(shape => ({ ...shape, family: 'drawn', isSmall: true })),
        ...read('classics').map(shape => ({ ...shape, family: 'classics' })),
        ...read('signs').map(shape => ({ ...shape, family: 'signs' })),
        ...read('patterns').map(mirroredTwice),
        ...read('frames').flatMap(frame => motifs.map(motif => cutOut(frame, motif))),
        ...motifs.filter(motif => 2 * motif.rows.length <= MAX_HEIGHT).map(reflected),
        ...makeFamilies(),
    ].map(({ rows, ...shape }) =>
        ({ worlds: [], isSmall: false, isMirrored: isHalfDrawn(rows), ...shape, cells: cellsOf(rows) }));
}
