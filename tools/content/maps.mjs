// Makes the worlds' maps from content/maps/mapN.json: the picture of the ground, and the positions of all levels,
// houses and other nodes on it. First a road grows until all levels fit on it. Then the nodes get their positions on
// and beside the road, land is shaped around both, scenery fills the free areas, and everything is drawn. Each of these
// steps is a module in maps/.
import fs from 'fs';
import path from 'path';
import { saveJpeg } from './art/save.mjs';
import { ICON_POSITIONS_FILE } from './art/icons.mjs';
import { Definitions, render } from './art/svg.mjs';
import { WORLDS, ZONES } from './levels/world.mjs';
import { drawMap } from './maps/draw.mjs';
import { guideSources, silhouetteOf } from './maps/guide.mjs';
import { areaBetweenBars, GROUND_MARGIN } from './maps/grid.mjs';
import { shapeLand } from './maps/land.mjs';
import { placeNodes, placeGuidesAndParcels } from './maps/nodes.mjs';
import { findRoad } from './maps/road.mjs';
import { addScenery } from './maps/scenery.mjs';
import { nodesFile, readNodes, makeMapScreenLayout, makeMapTables, hiddenParcels } from './maps/tables.mjs';
import { isThing, loadThings } from './maps/things.mjs';
import { Mistake } from './mistake.mjs';

// pixels for each unit of the ground; some phones can't show pictures with more than 4096 pixels a side
const SCALE = 1.25;

const JPEG_QUALITY = 82;

const fileOf = (content, world) => path.join(content, 'maps', `map${world}.json`);

/// Reads the description of a world, gives each zone the values of `everywhere`, and adds the numbers of its levels and
/// zones.
async function readWorld(content, file, number) {
    const { SchemaCheck } = await import('./data/schemaCheck.mjs');
    const checker = new SchemaCheck(new URL('./maps/schema.json', import.meta.url), { has: isThing });
    const design = checker.read(file, 'world'), zones = ZONES.filter(zone => zone.map === number);
    checker.finish();
    if (design.zones.length !== zones.length)
        throw new Mistake(file, 0, `the map has ${design.zones.length} zones, but this world has ${zones.length}; src/rules/model/worlds.csv has their number`);
    const unknown = design.decor.find(kind => !fs.existsSync(path.join(content, `art/decor${kind}.svg`)));
    if (unknown) throw new Mistake(file, checker.lines.get('/decor'), `there is no picture decor${unknown}; draw content/art/decor${unknown}.svg, or name another`);
    return {
        ...design,
        sizeLine: checker.lines.get('/size'),
        number,
        firstLevel: zones[0].first,
        buttonScale: number > 13 ? 0.8 : 1, // the game draws the level buttons of the last two worlds smaller
        zones: design.zones.map((zone, i) => (
            { ...design.everywhere, ...zone, levels: zones[i].last - zones[i].first + 1, number: zones[i].number })),
        keepFree: design.zones.map(({ heart: [x, y, radius] }, zone) => [x, y, radius + 40, zone]),
    };
}

/// Makes the map of a world. Returns `picture`, the ground as SVG code, `size`, `nodes`, and `hiddenParcels`, the
/// levels whose parcels would always stay behind the bars of the screen.
export async function makeMap(content, out, number) {
    const file = fileOf(content, number);
    loadThings(content, out);
    const world = await readWorld(content, file, number), plan = placeNodes(world, findRoad(world));
    if (plan.notPlaced.length)
        throw new Mistake(file, world.sizeLine, `there is no room for ${plan.notPlaced.join(', ')}; make the ground larger, or reduce "spacing"`);
    const land = shapeLand(plan), scene = addScenery(plan, land);
    const [width, height] = world.size, freeArea = areaBetweenBars([-GROUND_MARGIN, 0, width + GROUND_MARGIN, height]);
    placeGuidesAndParcels(plan, land, scene, await silhouetteOf(content, out, number), freeArea);
    const nodes = plan.nodes.map(({ x, y, zone, ...node }) => (
        { ...node, x: Math.round(x), y: Math.round(y), zone: world.zones[zone].number }));
    return { picture: drawMap(plan, land, scene), nodes, size: world.size, hiddenParcels: hiddenParcels(nodes, freeArea) };
}

function mapStep(content, definitions, world) {
    const file = fileOf(content, world), image = `assets/graphics/mobile/map${world}`;
    const things = fs.readFileSync(path.join(content, 'art/things.svg'), 'utf8');
    const usedThings = [...fs.readFileSync(file, 'utf8').matchAll(/"([\w-]+)"/g)].map(([, id]) => `<use href="#${id}"/>`);
    const { sources, settings } = definitions.stepInputs(things + usedThings.join(''));
    return {
        name: `map ${world}`,
        sources: [file, ...sources, ...guideSources(content, world)],
        settings,
        uses: [ICON_POSITIONS_FILE],
        targets: [`${image}.jpg`, `${image}.xml`, nodesFile(world)],
        make: async out => {
            const { picture, nodes, hiddenParcels } = await makeMap(content, out, world);
            if (hiddenParcels.length)
                throw new Mistake(file, 0, `the bars of the screen always hide the merchant's parcels of the levels ${hiddenParcels.join(', ')}; `
                    + 'move the road away from the edge there, or make the ground larger');
            const ground = await render(picture, SCALE, out);
            const full = `width="${ground.width}" height="${ground.height}"`;
            saveJpeg(ground, path.join(out, `${image}.jpg`), JPEG_QUALITY);
            fs.writeFileSync(path.join(out, `${image}.xml`), `<atlas image="map${world}.jpg" scale="${SCALE}">
  <region name="map${world}-00" x="0" y="0" left="0" top="0" ${full} fullWidth="${ground.width}" fullHeight="${ground.height}"/>
</atlas>\n`);
            const onGround = nodes.map(node => ({ ...node, x: node.x + GROUND_MARGIN }));
            fs.writeFileSync(path.join(out, nodesFile(world)), JSON.stringify(onGround));
        },
    };
}

const writeJson = (file, value) => fs.writeFileSync(file, JSON.stringify(value));

const mapTablesStep = () => ({
    name: 'tables of the maps',
    sources: [],
    uses: WORLDS.map(({ world }) => nodesFile(world)),
    targets: [...['LOCKS', 'CHESTS', 'DECOR'].map(name => `parts/data/${name}.json`), 'parts/layout/MapScreen.json'],
    make: async out => {
        const worlds = readNodes(out);
        for (const [name, rows] of Object.entries(makeMapTables(worlds))) writeJson(path.join(out, `parts/data/${name}.json`), rows);
        writeJson(path.join(out, 'parts/layout/MapScreen.json'), makeMapScreenLayout(worlds));
    },
});

export function steps(content) {
    if (!fs.existsSync(path.join(content, 'maps'))) return [];
    const definitions = new Definitions(path.join(content, 'art'));
    return [...WORLDS.map(({ world }) => mapStep(content, definitions, world)), mapTablesStep()];
}
