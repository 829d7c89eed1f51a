// What of the maps' houses and gates takes touches, and where the game puts things beside them: see maps/shapes.mjs.
import fs from 'fs';
import path from 'path';
import { Definitions } from './art/svg.mjs';
import { WORLDS } from './levels/world.mjs';
import { betweenBars, MARGIN } from './maps/grid.mjs';
import { picturesWithShapes, shapesOfNodes } from './maps/shapes.mjs';
import { nodesOf, readNodes } from './maps/tables.mjs';
import { Mistake, readJson } from './mistake.mjs';

const freeOf = ([width, height]) => betweenBars([0, 0, width + 2 * MARGIN, height]);

/// Each world, gate and house has its own picture wherever atlases.json says {world}, {gate} or {house}.
function checkPictures(content) {
    const words = Object.values(readJson(path.join(content, 'atlases.json')).atlases).flatMap(({ pictures }) => pictures);
    const names = WORLDS.flatMap(numbers => words.flatMap(word => [numbers[word.match(/{(\w+)}/)?.[1]] ?? []].flat()
        .map(number => word.replace(/{\w+}/, number))));
    const missing = names.map(name => path.join(content, 'art', `${name}.svg`)).filter(file => !fs.existsSync(file));
    if (missing.length) throw new AggregateError(missing.map(file => new Mistake(file, 0, 'is missing; draw it, or begin with a copy of another one')));
}

export function steps(content) {
    if (!fs.existsSync(path.join(content, 'maps'))) return [];
    checkPictures(content);
    const art = path.join(content, 'art'), definitions = new Definitions(art);
    const files = picturesWithShapes().map(name => path.join(art, `${name}.svg`));
    const targets = ['parts/data/HIT_AREAS.json', 'parts/layout/MapOffsets.json'];
    const needs = definitions.needsOf(files.map(file => fs.readFileSync(file, 'utf8')).join(''));
    return [{
        ...needs,
        name: 'shapes of the maps',
        uses: [...needs.uses, ...WORLDS.map(({ world }) => nodesOf(world))],
        targets,
        make: async out => {
            const sizeOf = world => readJson(path.join(content, `maps/map${world}.json`)).size;
            const worlds = readNodes(out).map((nodes, i) => ({ nodes, free: freeOf(sizeOf(i + 1)) }));
            const { areas, offsets } = await shapesOfNodes(art, definitions, out, worlds);
            fs.writeFileSync(path.join(out, targets[0]), JSON.stringify(areas));
            fs.writeFileSync(path.join(out, targets[1]), JSON.stringify(offsets));
        },
    }];
}
