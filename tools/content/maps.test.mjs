// Checks that the things on the maps don't hide each other. It reads what build.mjs has made.
import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { ZONES } from './levels/world.mjs';
import { makeMap } from './maps.mjs';
import { errorLines } from './mistake.mjs';
import { placeGuidesAndParcels } from './maps/nodes.mjs';
import { parcelDistance, readNodes, hiddenParcels } from './maps/tables.mjs';
import { loadThings } from './maps/things.mjs';
import { steps } from './hitAreas.mjs';

const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..'), built = path.join(root, 'build/content');
const { LAYOUT: { MapOffsets } } = JSON.parse(fs.readFileSync(path.join(built, 'assets/mobileData.json'), 'utf8'));
const worlds = readNodes(built), levelsOf = nodes => nodes.filter(({ kind }) => kind === 'level');

test('a mistake in the description of a map is reported with its line', async t => {
    const home = fs.mkdtempSync(path.join(os.tmpdir(), 'maps-')), content = path.join(home, 'content');
    t.after(() => fs.rmSync(home, { recursive: true }));
    fs.mkdirSync(path.join(content, 'maps'), { recursive: true });
    fs.symlinkSync(path.join(root, 'content/art'), path.join(content, 'art'));
    const lines = fs.readFileSync(path.join(root, 'content/maps/map1.json'), 'utf8').split('\n'), expected = [];
    const addMistake = (right, wrong, ...messages) => {
        const line = lines.findIndex(text => text.includes(right));
        lines[line] = lines[line].replace(right, wrong);
        expected.push(...messages.map(what => `content/maps/map1.json:${line + 1}: ${what}`));
    };
    addMistake('"start": [', '"start": [5, ', 'this list has length 3; write 2 or less');
    addMistake('"dolphins"', '"dolphin"', 'there is no thing dolphin; correct this, or add it first');
    addMistake('"gate"', '"gat"', '"gate" is missing here; add it', '"gat" means nothing here; perhaps it is "gate"');
    const messagesFor = text => {
        fs.writeFileSync(path.join(content, 'maps/map1.json'), text);
        return makeMap(content, built, 1).catch(error => errorLines(error, content, 'map').sort());
    };
    assert.deepEqual(await messagesFor(lines.join('\n')), expected.sort());
    const map = fs.readFileSync(path.join(root, 'content/maps/map1.json'), 'utf8');
    assert.match((await messagesFor(map.replace(/"size": .*/, '"size": [900, 900],'))).join(), /^content\/maps\/map1\.json:3: there is no room for .*house 1, /);
});

test('the merchant\'s parcels stand close to their levels', () => {
    for (const levels of worlds.map(levelsOf)) {
        const distances = levels.map(level => parcelDistance(level, level.parcelOffset, level)).sort((a, b) => a - b);
        assert.ok(distances[distances.length >> 1] < 130, `half of those from level ${levels[0].number} on are ${distances[distances.length >> 1]} away`);
    }
});

test('each of the merchant\'s parcels is nearer to its own level than to any other', () => {
    const isNearer = (level, other) => parcelDistance(level, level.parcelOffset, other) < parcelDistance(level, level.parcelOffset, level);
    const wrongLevels = worlds.map(levelsOf).flatMap(levels => levels.flatMap(level =>
        levels.filter(other => other !== level && isNearer(level, other)).map(({ number }) => `that of ${level.number} is at ${number}`)));
    assert.deepEqual(wrongLevels, []);
});

test('the guide at a house does not cover the merchant\'s parcels', () => {
    const found = worlds.flatMap(nodes => nodes.filter(({ kind }) => kind === 'house').flatMap(house => {
        const [left, top, right, bottom] = house.guideBounds;
        const isOn = ({ x, y, parcelOffset: [dx, dy] }) => {
            const [across, down] = [x + dx - house.x, y + dy - 50 - house.y]; // relative to the middle of the parcel
            return across > left && across < right && down > top && down < bottom;
        };
        return levelsOf(nodes).filter(isOn).map(({ number }) => `at house ${house.number} on that of level ${number}`);
    }));
    assert.deepEqual(found, []);
});

test('a parcel that always stays behind the screen\'s bars is reported', () => {
    const levelAt = (number, x, y) => ({ kind: 'level', number, size: 1, x, y, parcelOffset: [0, 0] }), free = [100, 0, 900, 600];
    assert.deepEqual(hiddenParcels([levelAt(5, 500, 600), levelAt(6, 500, 690), levelAt(7, 500, 90), levelAt(8, 930, 500)], free), [6, 7, 8]);
});

test('the box with the items that a house needs covers no parcel', () => {
    const over = worlds.flatMap(nodes => nodes.filter(({ kind }) => kind === 'house').flatMap(house => {
        const { x, y, scaleX: size } = MapOffsets[`poi${house.number}`].tooltip;
        // the upper left corner of the box
        const left = house.x - 84 + x - 130 * size, top = house.y - 176 + y - 124 * size;
        const isOver = ({ x: levelX, y: levelY, parcelOffset }) => {
            const [dx, dy] = [levelX + parcelOffset[0] - left, levelY + parcelOffset[1] - top];
            // the box covers much of the parcel
            return dx > -10 && dx < 260 * size + 10 && dy > 60 && dy < 124 * size + 60;
        };
        return levelsOf(nodes).filter(({ zone }) => zone <= house.zone).filter(isOver).map(({ number }) => `house ${house.number} over the parcel of level ${number}`);
    }));
    assert.deepEqual(over, []);
});

test('the box with the items that a house needs is near the house', () => {
    // distance from the middle of the roof
    const awayOf = ({ tooltip, sign }) => Math.hypot(tooltip.x - 84, tooltip.y - sign.y - 40);
    const known = [13, 14, 24, 25, 26, 28, 49, 52, 53, 56, 57, 58, 60, 61, 65, 67, 73, 75, 86, 88, 92, 98, 99, 100, 106, 109, 115, 117, 120, 123,
        // houses where there is no free area nearby
        132, 133, 135, 138, 144, 145, 147, 148, 149, 150, 154, 156, 157, 161, 162, 181, 182];
    const far = Object.entries(MapOffsets).filter(([name, place]) => name.startsWith('poi') && awayOf(place) > 150);
    assert.deepEqual(far.map(([name]) => Number(name.slice(3))).filter(house => !known.includes(house)), []);
});

test('the guide stands on dry ground and not on a treetop', () => {
    loadThings(path.join(root, 'content'), built);
    const level = { kind: 'level', number: 1, x: 500, y: 500, size: 1, zone: 0 }, right = [[-50, -100, 50, 0]];
    const standOf = (shore, things) => {
        placeGuidesAndParcels({ world: { zones: [] }, nodes: [level], roadDistance: { at: () => 100 } }, { height: { at: x => shore - x } }, { things }, right, [0, 0, 1000, 1000]);
        return [500 + level.guideOffset[0], 500 + level.guideOffset[1]];
    };
    const [usual, foot] = standOf(1000, []);
    assert.ok(usual > 550);
    const [x, y] = standOf(1000, [{ name: 'treePink', x: usual, y: foot + 40, size: 1 }]);
    assert.ok(Math.abs(x - usual) > 20 || y < foot - 20 || y > foot + 20, 'the guide stands in the tree');
    assert.ok(standOf(550, [])[0] < 550, 'the guide stands in the water');
});

test('no level hides the sign that calls the player to a house or gate', () => {
    const corners = { house: ['poi', 84, 176], gate: ['lock', 118, 156] };
    const hidden = worlds.flatMap(nodes => nodes.filter(({ kind }) => corners[kind]).flatMap(own => {
        const [name, middle, foot] = corners[own.kind], { sign } = MapOffsets[name + own.number];
        const isOver = ({ x, y }) => Math.abs(own.x - middle + sign.x - x) < 64 && Math.abs(own.y - foot + sign.y - y) < 66;
        return levelsOf(nodes).filter(({ zone }) => zone <= own.zone).filter(isOver)
            .map(({ number }) => `level ${number} hides that of ${own.kind} ${own.number}`);
    }));
    assert.deepEqual(hidden, []);
});

test('a missing picture of a house, gate or world is reported', t => {
    const content = fs.mkdtempSync(path.join(os.tmpdir(), 'zones-'));
    t.after(() => fs.rmSync(content, { recursive: true }));
    fs.mkdirSync(path.join(content, 'maps'));
    fs.writeFileSync(path.join(content, 'atlases.json'), '{"atlases": {"zone{world}": {"pictures": ["items/key{house}", "bird"]}}}');
    assert.throws(() => steps(content), ({ errors }) => errors.length === 3 * ZONES.length && errors[3].file.endsWith('art/items/key4.svg'));
});
