// All shapes there are: { name, family, worlds, cells }. Most were drawn as stencils; content/levels/README.md tells how.
import fs from 'fs';
import path from 'path';
import { families } from './families.mjs';

/// How many tiles a cell has more than the board is thick.
const HEIGHTS = { '#': 0, '+': 1, 1: 0, 2: 1, 3: 2, 4: 3 };
const HALF = 5, WIDEST = 9, HIGHEST = 12;

/// Rows of up to five signs are the left half, the last sign on the axis; rows of four lie half a tile further in.
const isHalf = rows => rows.every(row => row.length <= HALF);

function cellsOf(rows) {
    return rows.flatMap((row, y) => {
        const isBetween = isHalf(rows) && row.length === HALF - 1;
        const signs = isHalf(rows) ? [...row, ...[...row].reverse().slice(isBetween ? 0 : 1)] : [...row];
        return signs.map((sign, i) => ({ x: 2 * i + Number(isBetween), y: 2 * y, height: HEIGHTS[sign] }))
            .filter(cell => cell.height !== undefined);
    });
}

function readPictures(file) {
    return fs.readFileSync(file, 'utf8').trim().split(/\n\s*\n/).map(text => {
        const [title, ...rows] = text.split('\n'), [name, worlds = ''] = title.split(' | ');
        if (!rows.length || rows.length > HIGHEST || rows.some(row => row.length > WIDEST || /[^.#+1-4]/.test(row)))
            throw Error(`${file}: ${name}: draw up to ${HIGHEST} rows of up to ${WIDEST} signs . # + 1 2 3 4`);
        return { name, worlds: worlds.split(' ').filter(Boolean).map(Number), rows };
    });
}

/// A motif cut out of a frame.
function cutOut(frame, motif) {
    const top = (frame.rows.length - motif.rows.length) >> 1;
    const isHole = (x, y) => motif.rows[y - top]?.[x] === '#';
    const rows = frame.rows.map((row, y) => [...row].map((sign, x) => (isHole(x, y) ? '.' : sign)).join(''));
    return { name: `${motif.name} ${frame.name}`, family: frame.name, worlds: frame.worlds, rows };
}

/// A motif above a lake, and in it.
const reflected = ({ name, rows }) => ({
    name: `${name} twice`, family: 'twice', worlds: [11],
    rows: [...rows.map(row => row.replaceAll('#', '+')), ...[...rows].reverse()],
});

/// A quarter of a pattern; the last row and the last sign of a row lie on the axes.
const unfolded = ({ name, rows }) =>
    ({ name, family: 'patterns', rows: [...rows, ...[...rows].reverse().slice(1)] });

export function readShapes(folder) {
    const read = name => readPictures(path.join(folder, `${name}.txt`));
    const worlds = fs.readdirSync(folder).flatMap(name => name.match(/^\d+(?=\.txt$)/) ?? []);
    const motifs = read('motifs');
    return [
        ...worlds.flatMap(world => read(world).map(shape => ({ ...shape, family: 'drawn', worlds: [Number(world)] }))),
        ...read('any').map(shape => ({ ...shape, family: 'drawn' })),
        ...read('small').map(shape => ({ ...shape, family: 'drawn', isSmall: true })),
        ...read('classics').map(shape => ({ ...shape, family: 'classics' })),
        ...read('signs').map(shape => ({ ...shape, family: 'signs' })),
        ...read('patterns').map(unfolded),
        ...read('frames').flatMap(frame => motifs.map(motif => cutOut(frame, motif))),
        ...motifs.filter(motif => 2 * motif.rows.length <= HIGHEST).map(reflected),
        ...families(),
    ].map(({ rows, ...shape }) =>
        ({ worlds: [], isSmall: false, isMirrored: isHalf(rows), ...shape, cells: cellsOf(rows) }));
}
