// Shows a world's map with all that the program puts on it, as if every level but the eighth were won:
//   node tools/content/maps/look.mjs MAP.jpg WORLD [X,Y]      the whole map, or what a phone shows there
import path from 'path';
import { fileURLToPath } from 'url';
import { encode } from '../art/png.mjs';
import { saveJpeg } from '../art/save.mjs';
import { Definitions, draw, frameOf, render } from '../art/svg.mjs';
import { makeMap } from '../maps.mjs';
import { linesOf } from '../mistake.mjs';
import { MARGIN } from './grid.mjs';
import { cornerOf } from './tables.mjs';

const PHONE = [700, 1240];
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../..');
const content = path.join(root, 'content'), art = path.join(content, 'art'), out = path.join(root, 'build/content');
const definitions = new Definitions(art);

const PICTURES = {
    gate: ({ number }) => `lock${number}Closed`, house: ({ number }) => `poi${number}`, decor: ({ number }) => `decor${number}`,
    chest: () => 'mapChest1', moreLevels: () => 'moreLevelsBg', previous: () => 'changeMapButton', next: () => 'nextMapArrow',
    level: ({ isCurrent }) => (isCurrent ? 'mapLevelCurrent' : 'mapLevelPassed'),
};

async function image(name) {
    const { width, height } = frameOf(path.join(art, `${name}.svg`));
    const png = encode(await draw(path.join(art, `${name}.svg`), 2, definitions, out), false).toString('base64');
    return `<image id="${name}" width="${width}" height="${height}" href="data:image/png;base64,${png}"/>`;
}

const [file, world, place] = process.argv.slice(2);
const { picture, nodes, size } = await makeMap(content, out, Number(world)).catch(error => {
    for (const line of linesOf(error, content, 'map')) console.error(line);
    process.exit(1);
});
const levels = nodes.filter(node => node.kind === 'level');
levels[7].isCurrent = true;
const pictures = await Promise.all([...new Set(nodes.map(node => PICTURES[node.kind](node)))].map(image));
const laid = Object.keys(PICTURES).flatMap(kind => nodes.filter(node => node.kind === kind)).map(node => {
    const { x, y } = cornerOf(node), number = `<text x="80" y="91" text-anchor="middle" font-size="30" fill="#FFF8E6">${node.number}</text>`;
    const scale = node.kind === 'moreLevels' ? ' scale(0.55)' : '';
    return `<g transform="translate(${x} ${y})${scale}"><use href="#${PICTURES[node.kind](node)}"/>${node.kind === 'level' ? number : ''}</g>`;
});
const [x, y, width, height] = place ? [...place.split(',').map(Number), ...PHONE] : [-MARGIN, 0, size[0] + 2 * MARGIN, size[1]];
const svg = picture.replace(/width="\d+" height="\d+" viewBox="[^"]*"/, `width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}"`)
    .replace(/<\/svg>\s*$/, `<defs>${pictures.join('')}</defs><g font-family="Kelmara Display">${laid.join('\n')}</g></svg>`);
saveJpeg(await render(svg, place ? 1 : 0.5, out), path.resolve(file));
