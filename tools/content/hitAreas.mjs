// Makes the table HIT_AREAS and the layout "MapOffsets": which parts of the houses and gates on the maps react to
// touches, and where the game shows signs and boxes beside them. See maps/hitAreas.mjs.
import fs from 'fs';
import path from 'path';
import { Definitions } from './art/svg.mjs';
import { WORLDS } from './levels/world.mjs';
import { areaBetweenBars, GROUND_MARGIN } from './maps/grid.mjs';
import { hitAreasAndOffsets, picturesWithHitAreas } from './maps/hitAreas.mjs';
import { nodesFile, readNodes } from './maps/tables.mjs';
import { Mistake, readJson } from './mistake.mjs';

const freeAreaOf = ([width, height]) => areaBetweenBars([0, 0, width + 2 * GROUND_MARGIN, height]);

/// Throws a mistake for each missing picture of a world, gate or house: wherever atlases.json says {world}, {gate} or
/// {house}, each of them needs one.
function checkPictures(content) {
    const patterns = Object.values(readJson(path.join(content, 'atlases.json')).atlases).flatMap(({ pictures }) => pictures);
    const names = WORLDS.flatMap(numbers => patterns.flatMap(pattern => [numbers[pattern.match(/{(\w+)}/)?.[1]] ?? []].flat()
        .map(number => pattern.replace(/{\w+}/, number))));
    const missing = names.map(name => path.join(content, 'art', `${name}.svg`)).filter(file => !fs.existsSync(file));
    if (missing.length) throw new AggregateError(missing.map(file => new Mistake(file, 0, 'is missing; draw it, or begin with a copy of another one')));
}

export function steps(content) {
    if (!fs.existsSync(path.join(content, 'maps'))) return [];
    checkPictures(content);
    const art = path.join(content, 'art'), definitions = new Definitions(art);
    const files = picturesWithHitAreas().map(name => path.join(art, `${name}.svg`));
    const targets = ['parts/data/HIT_AREAS.json', 'parts/layout/MapOffsets.json'];
    const needs = definitions.stepInputs(files.map(file => fs.readFileSync(file, 'utf8')).join(''));
    return [{
        ...needs,
        name: 'hit areas of the maps',
        uses: [...needs.uses, ...WORLDS.map(({ world }) => nodesFile(world))],
        targets,
        make: async out => {
            const sizeOf = world => readJson(path.join(content, `maps/map${world}.json`)).size;
            const worlds = readNodes(out).map((nodes, i) => ({ nodes, free: freeAreaOf(sizeOf(i + 1)) }));
            const { areas, offsets } = await hitAreasAndOffsets(art, definitions, out, worlds);
            fs.writeFileSync(path.join(out, targets[0]), JSON.stringify(areas));
            fs.writeFileSync(path.join(out, targets[1]), JSON.stringify(offsets));
        },
    }];
}
