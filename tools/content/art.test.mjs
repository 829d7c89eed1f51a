import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { readAtlasList } from './art/atlasList.mjs';
import { decode } from './art/png.mjs';
import { Definitions, draw } from './art/svg.mjs';
import { build } from './build.mjs';

const testFolder = fs.mkdtempSync(path.join(os.tmpdir(), 'art-'));
const [content, out] = ['content', 'out'].map(name => path.join(testFolder, name));
after(() => fs.rmSync(testFolder, { recursive: true }));
beforeEach(() => fs.rmSync(content, { recursive: true, force: true }));

function write(files) {
    for (const [name, text] of Object.entries(files)) {
        fs.mkdirSync(path.dirname(path.join(content, name)), { recursive: true });
        fs.writeFileSync(path.join(content, name), typeof text === 'string' ? text : JSON.stringify(text, null, 1));
    }
}
const svg = (width, height, body, more = '') =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"${more}>\n${body}\n</svg>\n`;
const outputFile = target => path.join(out, target);
const graphicsFile = name => outputFile(`assets/graphics/mobile/${name}`);

/// Reads an atlas: its `page`, its `regions` by name with numbers instead of texts, and `at(x, y)`, the colour of a
/// pixel.
function readAtlas(atlas) {
    const regions = {}, page = decode(fs.readFileSync(graphicsFile(`${atlas}.png`)));
    for (const [, line] of fs.readFileSync(graphicsFile(`${atlas}.xml`), 'utf8').matchAll(/<region ([^>]*)\/>/g)) {
        const { name, grid, ...rest } = Object.fromEntries([...line.matchAll(/(\w+)="([^"]*)"/g)].map(match => match.slice(1)));
        regions[name] = Object.fromEntries(Object.entries(rest).map(([key, value]) => [key, Number(value)]));
        if (grid) regions[name].grid = grid;
    }
    return { page, regions, at: (x, y) => [...page.data.subarray(4 * (y * page.width + x), 4 * (y * page.width + x) + 4)] };
}

const [RED, BLUE, TRANSPARENT] = [[255, 0, 0, 255], [0, 0, 255, 255], [0, 0, 0, 0]];

test('the regions of an atlas are exact to the pixel, on the page and within the full picture', async () => {
    write({
        'atlases.json': { atlases: { small: { scale: 2, pictures: ['dot', 'full', 'panels/'] } } },
        'art/dot.svg': svg(40, 30, '<rect x="10" y="8" width="5" height="7" fill="#F00"/>'),
        'art/full.svg': svg(6, 4, '<rect width="3" height="4" fill="#F00"/><rect x="3" width="3" height="4" fill="#00F"/>'),
        'art/panels/plate.svg': svg(12, 12, '<rect x="1" width="10" height="12" fill="#F00"/>', ' data-grid="4,4,2,2"'),
    });
    assert.deepEqual(await build({ out, content }), []);
    const { page, regions, at } = readAtlas('small');

    // The region is the visible part with one transparent pixel around it.
    const { x, y, ...dot } = regions.dot;
    assert.deepEqual(dot, { left: 19, top: 15, width: 12, height: 16, fullWidth: 80, fullHeight: 60 });
    assert.deepEqual([at(x, y), at(x + 1, y + 1), at(x + 10, y + 14), at(x + 11, y + 15)], [TRANSPARENT, RED, RED, TRANSPARENT]);

    // Around a picture without margins the outermost pixels are repeated, so that its edge does not fade.
    const full = regions.full;
    assert.deepEqual([full.left, full.top, full.width, full.height], [0, 0, 12, 8]);
    assert.deepEqual([at(full.x - 1, full.y - 1), at(full.x + 12, full.y + 8)], [RED, BLUE]);
    assert.deepEqual([at(full.x + 5, full.y), at(full.x + 6, full.y)], [RED, BLUE]);

    assert.equal(regions['panels/plate'].grid, '4,4,2,2');
    const { white } = regions;
    for (const corner of [[0, 0], [white.width - 1, white.height - 1]])
        assert.deepEqual(at(white.x + corner[0], white.y + corner[1]), [255, 255, 255, 255]);

    const all = Object.values(regions);
    for (const a of all) {
        assert(a.x > 0 && a.y > 0 && a.x + a.width < page.width && a.y + a.height < page.height);
        for (const b of all.filter(other => other !== a))
            assert(a.x + a.width + 2 <= b.x || b.x + b.width + 2 <= a.x || a.y + a.height + 2 <= b.y || b.y + b.height + 2 <= a.y);
    }
});

test('half-transparent pixels keep their colour', async () => {
    write({
        'atlases.json': { atlases: { small: { scale: 1, pictures: ['veil'] } } },
        'art/veil.svg': svg(4, 4, '<rect width="4" height="4" fill="#FF8000" fill-opacity="0.5"/>'),
    });
    assert.deepEqual(await build({ out, content }), []);
    const { regions: { veil }, at } = readAtlas('small');
    const [red, green, blue, alpha] = at(veil.x, veil.y);
    assert(red >= 253 && Math.abs(green - 128) <= 2 && blue <= 2 && Math.abs(alpha - 128) <= 1, `${[red, green, blue, alpha]}`);
});

test('colours and sizes may be written in the ways of drawing programs', async () => {
    const drawn = '<style>.a{fill:#f00}.b { fill : rgb(0, 0, 255) }</style><rect class="a" width="1" height="2"/><rect class="b" x="1" width="1" height="2"/>'
        + '<rect x="2" width="1" height="2" style="stroke:none; fill: #ff0000"/><rect x="3" width="1" height="2" fill="blue"/>';
    const picture = svg(4, 2, drawn).replace('width="4" height="2"', 'width="4px" height="2px"');
    write({ 'atlases.json': { atlases: { small: { scale: 1, pictures: ['drawn'] } } }, 'art/drawn.svg': picture });
    assert.deepEqual(await build({ out, content }), []);
    const { regions: { drawn: { x, y } }, at } = readAtlas('small');
    assert.deepEqual([0, 1, 2, 3].map(column => at(x + column, y)), [RED, BLUE, RED, BLUE]);
});

test('after a change only the pictures that show it are drawn again, and unused atlases are deleted', async () => {
    const list = { atlases: { one: { pictures: ['a', 'b'] }, two: { pictures: ['c'] } }, files: { 'assets/logo.png': { picture: 'a' } } };
    const square = svg(4, 4, '<use href="#square"/>');
    const defs = colour => `<svg><defs>\n<g id="square"><rect width="4" height="4" fill="${colour}"/></g>\n<g id="other"/>\n</defs></svg>`;
    write({ 'atlases.json': list, 'art/defs.svg': defs('#F00'), 'art/a.svg': square, 'art/b.svg': svg(4, 4, ''), 'art/c.svg': svg(4, 4, '') });
    assert.deepEqual(await build({ out, content }), []);

    const files = () => fs.readdirSync(out, { recursive: true }).filter(file => fs.statSync(outputFile(file)).isFile() && !file.startsWith('.'));
    const redrawn = async change => {
        for (const file of files()) fs.utimesSync(outputFile(file), 0, 0);
        write(change);
        assert.deepEqual(await build({ out, content }), []);
        return files().filter(file => fs.statSync(outputFile(file)).mtimeMs > 0).map(file => path.basename(file)).sort();
    };
    assert.deepEqual(await redrawn({}), []);
    assert.deepEqual(await redrawn({ 'art/c.svg': svg(4, 4, '<rect width="2" height="2"/>') }), ['c@2.png', 'two.png', 'two.xml']);
    assert.deepEqual(await redrawn({ 'art/defs.svg': defs('#00F') }), ['a@2.png', 'logo.png', 'one.png', 'one.xml']);
    assert.deepEqual(readAtlas('one').at(readAtlas('one').regions.a.x, readAtlas('one').regions.a.y), BLUE);

    fs.rmSync(graphicsFile('one.png'));
    assert.deepEqual(await redrawn({}), ['one.png', 'one.xml']);
    delete list.atlases.two;
    fs.rmSync(path.join(content, 'art/c.svg'));
    assert.deepEqual(await redrawn({ 'atlases.json': list }), []);
    assert(!fs.existsSync(graphicsFile('two.png')) && !fs.existsSync(graphicsFile('two.xml')));
});

test('a picture goes into the atlas that names it most exactly, and each world has its own atlas', async () => {
    const names = ['panels/a', 'panels/bird1', 'panels/bird2', 'poi1', 'poi15', 'poi16', 'tip1', 'backs/back7'];
    write({
        'atlases.json': {
            atlases: {
                common: { pictures: ['panels/', 'panels/bird1', 'tip*'] },
                'zone{world}': { pictures: ['panels/bird{world}', 'poi{house}'] },
            },
            files: { 'assets/back*.jpg': { picture: 'backs/back*' } },
        },
        ...Object.fromEntries(names.map(name => [`art/${name}.svg`, svg(4, 4, '')])),
    });
    const { atlases, files } = readAtlasList(content), inside = name => atlases.find(atlas => atlas.name === name).pictures;
    assert.deepEqual([inside('common'), inside('zone1'), inside('zone2')],
        [['panels/a', 'panels/bird1', 'tip1'], ['poi1', 'poi15'], ['panels/bird2', 'poi16']]);
    assert.deepEqual(files, [{ target: 'assets/back7.jpg', scale: 1, picture: 'backs/back7' }]);
});

test('every mistake is one line with file and line number, and no half-finished atlas is left', async () => {
    const singles = ['filter', 'kind', 'name', 'icon', 'colour', 'style', 'font', 'size', 'grid', 'broken', 'good'];
    write({
        'atlases.json': `{"atlases": {
            "huge": { "scale": 1, "pictures": ["wide"] },
            ${singles.map(name => `"${name}": { "pictures": ["${name}"] }`)}
        }}`,
        'art/filter.svg': svg(4, 4, '<filter id="f">\n<feComposite operator="arithmetic"/></filter>'),
        'art/kind.svg': svg(4, 4, '<g id="soft"/>\n<g filter="url(#soft)"/>'),
        'art/name.svg': svg(4, 4, '<rect width="4" height="4" fill="url(#goldd)"/>'),
        'art/icon.svg': svg(4, 4, '\n<use href="icon:bomp" width="4"/>'),
        'art/colour.svg': svg(4, 4, '<rect width="4" height="4" stroke="none" fill="undefined"/>'),
        'art/style.svg': svg(4, 4, '<rect width="4" height="4" style="stroke:none;fill:#FFF00"/>\n<image href="photo.png"/>'),
        'art/font.svg': svg(4, 4, '\n<text font-family="Comic">A</text>'),
        'art/size.svg': '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4"></svg>',
        'art/grid.svg': svg(4, 4, '', ' data-grid="2,2,4,4"'),
        'art/broken.svg': svg(4, 4, '<g>\n</p>'),
        'art/good.svg': svg(4, 4, ''),
        'art/wide.svg': svg(2100, 4, '<rect width="2100" height="4"/>'),
    });
    const lines = await build({ out, content });
    for (const start of [
        'content/art/filter.svg:3: operator="arithmetic" can\'t be drawn',
        'content/art/kind.svg:3: "soft" is a <g>; filter wants a <filter>',
        'content/art/name.svg:2: nothing is called "goldd"',
        'content/art/icon.svg:3: no icon is called "bomp"',
        'content/art/colour.svg:2: "undefined" is no colour',
        'content/art/size.svg:1: has no size',
        'content/art/grid.svg:1: data-grid="2,2,4,4"',
        'content/art/broken.svg:3: can\'t be drawn',
        'content/art/style.svg:2: "#FFF00" is no colour',
        'content/art/style.svg:3: "photo.png" would be missing',
        'content/art/font.svg:3: no font is called "Comic"',
        'content/atlases.json:2: "huge" does not fit',
    ])
        assert.equal(lines.filter(line => line.startsWith(start) && !line.includes('\n')).length, 1, `${start}\n${lines.join('\n')}`);
    assert.equal(lines.length, 12, lines.join('\n'));
    assert.deepEqual(fs.readdirSync(graphicsFile('')).sort(), ['good.png', 'good.xml']);

    // Mistakes in the shared definitions are reported before any picture is drawn.
    const defs = '<svg><defs>\n<g id="leaf"/>\n<g id="tree">\n<use href="#leav"/></g>\n<g id="sky">\n<rect fill="#12345"/></g>\n<g id="sea">\n<g>\n</g>\n<g id="leaf"/>\n</defs></svg>';
    write({ 'art/defs.svg': defs });
    assert.deepEqual((await build({ out, content })).map(line => line.replace(/[;,].*/, '')), [
        'content/art/defs.svg:10: "leaf" is defined twice',
        'content/art/defs.svg:4: nothing is called "leav"',
        'content/art/defs.svg:6: "#12345" is no colour',
        'content/art/defs.svg:7: "sea" has 2 tags that open and 1 that close',
    ]);
    for (const name of singles.slice(0, -1).concat('wide', 'defs')) fs.rmSync(path.join(content, `art/${name}.svg`));

    write({ 'atlases.json': '{\n"atlases": { "gone": { "pictures": ["good", "missing"] },\n"empty": { "pictures": ["nowhere/"] } } }' });
    assert.deepEqual((await build({ out, content })).map(line => line.replace(/;.*/, '')), [
        'content/atlases.json:2: "missing" is no picture',
        'content/atlases.json:3: "nowhere/" holds no picture',
    ]);

    write({ 'atlases.json': '{\n "atlases": {\n  "one": { "pictures": ["a" "b"] }\n }\n}\n' });
    const [line, ...more] = await build({ out, content });
    assert.match(line, /^content\/atlases\.json:3: /);
    assert.equal(more.length, 0);
});

/// The number of transparent pixels that the shape in a picture encloses.
function countHolePixels({ width, height, data }) {
    const isClear = at => data[4 * at + 3] < 128, seen = new Set(), edge = [0];
    for (const at of edge) { // starts in a corner and spreads over all that lies outside the shape
        const x = at % width, y = (at - x) / width;
        const neighbours = [x > 0 && at - 1, x < width - 1 && at + 1, y > 0 && at - width, y < height - 1 && at + width];
        for (const next of neighbours)
            if (next !== false && !seen.has(next) && isClear(next)) edge.push(next), seen.add(next);
    }
    return Array.from({ length: width * height }, (_, at) => at).filter(at => isClear(at) && !seen.has(at)).length;
}

test('the hole in the head of every key is visible at a height of 40 pixels', async () => {
    const art = fileURLToPath(new URL('../../content/art', import.meta.url)), definitions = new Definitions(art);
    const keys = fs.readdirSync(path.join(art, 'items')).filter(name => /^(k|craftedK)ey/.test(name));
    assert(keys.length > 0);
    const holes = await Promise.all(keys.map(async name => {
        const file = path.join(art, 'items', name), { width } = await draw(file, 1, definitions, out);
        return [name, countHolePixels(await draw(file, 40 / width, definitions, out))];
    }));
    assert.deepEqual(holes.filter(([, clear]) => clear < 20), []);
});
