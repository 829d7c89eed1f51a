// The worlds' maps: from content/maps/mapN.json the ground and the places of everything that the program puts on it.
// A road grows until it holds all levels; the nodes find their places beside it; land rises around both; woods,
// landmarks and jokes fill what is left; then all is drawn. Each of these steps is a module in maps/.
import fs from 'fs';
import path from 'path';
import { saveJpeg } from './art/save.mjs';
import { ICONS } from './art/icons.mjs';
import { Definitions, render } from './art/svg.mjs';
import { WORLDS, ZONES } from './levels/world.mjs';
import { drawMap } from './maps/draw.mjs';
import { guideSources, silhouetteOf } from './maps/guide.mjs';
import { betweenBars, MARGIN } from './maps/grid.mjs';
import { raiseLand } from './maps/land.mjs';
import { layNodes, placeGuides } from './maps/nodes.mjs';
import { findRoad } from './maps/road.mjs';
import { furnish } from './maps/scenery.mjs';
import { nodesOf, readNodes, screenOf, tablesOf, unseenParcels } from './maps/tables.mjs';
import { isThing, openKit } from './maps/things.mjs';
import { Mistake } from './mistake.mjs';

const SCALE = 1.25; // pixels a unit of the ground: more than 4096 pixels a side are too many for some phones

const QUALITY = 82;

const fileOf = (content, world) => path.join(content, 'maps', `map${world}.json`);

/// The world as designed, with what its zones have in common and the numbers that it bears.
async function readWorld(content, file, number) {
    const { Rules } = await import('./data/rules.mjs');
    const rules = new Rules(new URL('./maps/schema.json', import.meta.url), { has: isThing });
    const design = rules.read(file, 'world'), zones = ZONES.filter(zone => zone.map === number);
    rules.finish();
    if (design.zones.length !== zones.length)
        throw new Mistake(file, 0, `it has ${design.zones.length} zones; this world has ${zones.length}`);
    const unknown = design.decor.find(kind => !fs.existsSync(path.join(content, `art/decor${kind}.svg`)));
    if (unknown) throw new Mistake(file, rules.lines.get('/decor'), `there is no picture decor${unknown}; draw content/art/decor${unknown}.svg, or name another`);
    return {
        ...design,
        sizeLine: rules.lines.get('/size'),
        number,
        firstLevel: zones[0].first,
        buttons: number > 13 ? 0.8 : 1, // the program draws the level buttons of the last two worlds smaller
        zones: design.zones.map((zone, i) => (
            { ...design.everywhere, ...zone, levels: zones[i].last - zones[i].first + 1, number: zones[i].number })),
        keepFree: design.zones.map(({ heart: [x, y, radius] }, zone) => [x, y, radius + 40, zone]),
    };
}

/// The ground as SVG, all nodes, [{ kind, number, x, y, guide, stand, covers, parcel, size, zone }], and the levels whose parcels
/// stay `unseen`.
export async function makeMap(content, out, number) {
    const file = fileOf(content, number);
    openKit(content, out);
    const world = await readWorld(content, file, number), plan = layNodes(world, findRoad(world));
    if (plan.lacking.length)
        throw new Mistake(file, world.sizeLine, `there is no room for ${plan.lacking.join(', ')}; make the ground larger, or lessen "spacing"`);
    const land = raiseLand(plan), scene = furnish(plan, land);
    const [width, height] = world.size, free = betweenBars([-MARGIN, 0, width + MARGIN, height]);
    placeGuides(plan, land, scene, await silhouetteOf(content, out, number), free);
    const nodes = plan.nodes.map(({ x, y, zone, ...node }) => (
        { ...node, x: Math.round(x), y: Math.round(y), zone: world.zones[zone].number }));
    return { picture: drawMap(plan, land, scene), nodes, size: world.size, unseen: unseenParcels(nodes, free) };
}

function mapStep(content, definitions, world) {
    const file = fileOf(content, world), image = `assets/graphics/mobile/map${world}`;
    const things = fs.readFileSync(path.join(content, 'art/things.svg'), 'utf8');
    const named = [...fs.readFileSync(file, 'utf8').matchAll(/"([\w-]+)"/g)].map(([, id]) => `<use href="#${id}"/>`);
    const { sources, settings } = definitions.needsOf(things + named.join(''));
    return {
        name: `map ${world}`,
        sources: [file, ...sources, ...guideSources(content, world)],
        settings,
        uses: [ICONS],
        targets: [`${image}.jpg`, `${image}.xml`, nodesOf(world)],
        make: async out => {
            const { picture, nodes, unseen } = await makeMap(content, out, world);
            if (unseen.length)
                throw new Mistake(file, 0, `the screen's bars always hide the merchant's parcels of the levels ${unseen.join(', ')}; `
                    + 'lead the road further from the edge there, or make the ground larger');
            const ground = await render(picture, SCALE, out);
            const full = `width="${ground.width}" height="${ground.height}"`;
            saveJpeg(ground, path.join(out, `${image}.jpg`), QUALITY);
            fs.writeFileSync(path.join(out, `${image}.xml`), `<atlas image="map${world}.jpg" scale="${SCALE}">
  <region name="map${world}-00" x="0" y="0" left="0" top="0" ${full} fullWidth="${ground.width}" fullHeight="${ground.height}"/>
</atlas>\n`);
            const onGround = nodes.map(node => ({ ...node, x: node.x + MARGIN }));
            fs.writeFileSync(path.join(out, nodesOf(world)), JSON.stringify(onGround));
        },
    };
}

const writeJson = (file, value) => fs.writeFileSync(file, JSON.stringify(value));

const tablesStep = () => ({
    name: 'tables of the maps',
    sources: [],
    uses: WORLDS.map(({ world }) => nodesOf(world)),
    targets: [...['LOCKS', 'CHESTS', 'DECOR'].map(name => `parts/data/${name}.json`), 'parts/layout/MapScreen.json'],
    make: async out => {
        const worlds = readNodes(out);
        for (const [name, rows] of Object.entries(tablesOf(worlds))) writeJson(path.join(out, `parts/data/${name}.json`), rows);
        writeJson(path.join(out, 'parts/layout/MapScreen.json'), screenOf(worlds));
    },
});

export function steps(content) {
    if (!fs.existsSync(path.join(content, 'maps'))) return [];
    const definitions = new Definitions(path.join(content, 'art'));
    return [...WORLDS.map(({ world }) => mapStep(content, definitions, world)), tablesStep()];
}
