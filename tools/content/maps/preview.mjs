// Draws a world's map with all its nodes into a JPEG file. The eighth level is the current one, all others are won:
//   node tools/content/maps/preview.mjs MAP.jpg WORLD [X,Y]      the whole map, or what a phone shows at X,Y
import path from 'path';
import { fileURLToPath } from 'url';
import { encode } from '../art/png.mjs';
import { saveJpeg } from '../art/save.mjs';
import { Definitions, draw, sizeOf, render } from '../art/svg.mjs';
import { makeMap } from '../maps.mjs';
import { errorLines } from '../mistake.mjs';
import { GROUND_MARGIN } from './grid.mjs';
import { pictureCorner } from './tables.mjs';

const PHONE_SIZE = [700, 1240];
const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../..');
const content = path.join(root, 'content'), art = path.join(content, 'art'), out = path.join(root, 'build/content');
const definitions = new Definitions(art);

const PICTURE_OF_NODE = {
    gate: ({ number }) => `lock${number}Closed`, house: ({ number }) => `poi${number}`, decor: ({ number }) => `decor${number}`,
    chest: () => 'mapChest1', moreLevels: () => 'moreLevelsBg', previous: () => 'changeMapButton', next: () => 'nextMapArrow',
    level: ({ isCurrent }) => (isCurrent ? 'mapLevelCurrent' : 'mapLevelPassed'),
};

async function image(name) {
    const { width, height } = sizeOf(path.join(art, `${name}.svg`));
    const png = encode(await draw(path.join(art, `${name}.svg`), 2, definitions, out), false).toString('base64');
    return `<image id="${name}" width="${width}" height="${height}" href="data:image/png;base64,${png}"/>`;
}

const [file, world, phoneCorner] = process.argv.slice(2);
const { picture, nodes, size } = await makeMap(content, out, Number(world)).catch(error => {
    for (const line of errorLines(error, content, 'map')) console.error(line);
    process.exit(1);
});
const levels = nodes.filter(node => node.kind === 'level');
levels[7].isCurrent = true;
const pictures = await Promise.all([...new Set(nodes.map(node => PICTURE_OF_NODE[node.kind](node)))].map(image));
const drawnNodes = Object.keys(PICTURE_OF_NODE).flatMap(kind => nodes.filter(node => node.kind === kind)).map(node => {
    const { x, y } = pictureCorner(node), number = `<text x="80" y="91" text-anchor="middle" font-size="30" fill="#FFF8E6">${node.number}</text>`;
    const scale = node.kind === 'moreLevels' ? ' scale(0.55)' : '';
    return `<g transform="translate(${x} ${y})${scale}"><use href="#${PICTURE_OF_NODE[node.kind](node)}"/>${node.kind === 'level' ? number : ''}</g>`;
});
const [x, y, width, height] = phoneCorner ? [...phoneCorner.split(',').map(Number), ...PHONE_SIZE] : [-GROUND_MARGIN, 0, size[0] + 2 * GROUND_MARGIN, size[1]];
const svg = picture.replace(/width="\d+" height="\d+" viewBox="[^"]*"/, `width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}"`)
    .replace(/<\/svg>\s*$/, `<defs>${pictures.join('')}</defs><g font-family="Kelmara Display">${drawnNodes.join('\n')}</g></svg>`);
saveJpeg(await render(svg, phoneCorner ? 1 : 0.5, out), path.resolve(file));
