// What stands side by side on the maps. It reads what build.mjs has made.
import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { ZONES } from './levels/world.mjs';
import { makeMap } from './maps.mjs';
import { linesOf } from './mistake.mjs';
import { placeGuides } from './maps/nodes.mjs';
import { parcelAway, readNodes, unseenParcels } from './maps/tables.mjs';
import { openKit } from './maps/things.mjs';
import { steps } from './shapes.mjs';

const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..'), built = path.join(root, 'build/content');
const { LAYOUT: { MapOffsets } } = JSON.parse(fs.readFileSync(path.join(built, 'assets/mobileData.json'), 'utf8'));
const worlds = readNodes(built), levelsOf = nodes => nodes.filter(({ kind }) => kind === 'level');

test('a slip in a map is named by its line', async t => {
    const home = fs.mkdtempSync(path.join(os.tmpdir(), 'maps-')), content = path.join(home, 'content');
    t.after(() => fs.rmSync(home, { recursive: true }));
    fs.mkdirSync(path.join(content, 'maps'), { recursive: true });
    fs.symlinkSync(path.join(root, 'content/art'), path.join(content, 'art'));
    const lines = fs.readFileSync(path.join(root, 'content/maps/map1.json'), 'utf8').split('\n'), expected = [];
    const slip = (right, wrong, ...told) => {
        const line = lines.findIndex(text => text.includes(right));
        lines[line] = lines[line].replace(right, wrong);
        expected.push(...told.map(what => `content/maps/map1.json:${line + 1}: ${what}`));
    };
    slip('"start": [', '"start": [5, ', '3 stand here; write 2 or less');
    slip('"dolphins"', '"dolphin"', 'there is no thing dolphin; correct this, or add it first');
    slip('"gate"', '"gat"', '"gate" is missing here; add it', '"gat" means nothing here; perhaps it is "gate"');
    const told = text => {
        fs.writeFileSync(path.join(content, 'maps/map1.json'), text);
        return makeMap(content, built, 1).catch(error => linesOf(error, content, 'map').sort());
    };
    assert.deepEqual(await told(lines.join('\n')), expected.sort());
    const map = fs.readFileSync(path.join(root, 'content/maps/map1.json'), 'utf8');
    assert.match((await told(map.replace(/"size": .*/, '"size": [900, 900],'))).join(), /^content\/maps\/map1\.json:3: there is no room for .*house 1, /);
});

test('each parcel of the merchant stands at its level', () => {
    for (const levels of worlds.map(levelsOf)) {
        const ways = levels.map(level => parcelAway(level, level.parcel, level)).sort((a, b) => a - b);
        assert.ok(ways[ways.length >> 1] < 130, `half of those from level ${levels[0].number} on are ${ways[ways.length >> 1]} away`);
    }
});

test('no parcel of the merchant stands nearer to another level', () => {
    const isNearer = (level, other) => parcelAway(level, level.parcel, other) < parcelAway(level, level.parcel, level);
    const wrong = worlds.map(levelsOf).flatMap(levels => levels.flatMap(level =>
        levels.filter(other => other !== level && isNearer(level, other)).map(({ number }) => `that of ${level.number} is at ${number}`)));
    assert.deepEqual(wrong, []);
});

test('the guide stands on no parcel of the merchant while he waits at a house', () => {
    const found = worlds.flatMap(nodes => nodes.filter(({ kind }) => kind === 'house').flatMap(house => {
        const [left, top, right, bottom] = house.covers;
        const isOn = ({ x, y, parcel: [dx, dy] }) => {
            const [across, down] = [x + dx - house.x, y + dy - 50 - house.y]; // its middle
            return across > left && across < right && down > top && down < bottom;
        };
        return levelsOf(nodes).filter(isOn).map(({ number }) => `at house ${house.number} on that of level ${number}`);
    }));
    assert.deepEqual(found, []);
});

test('a parcel that stays behind the bars is named', () => {
    const levelAt = (number, x, y) => ({ kind: 'level', number, size: 1, x, y, parcel: [0, 0] }), free = [100, 0, 900, 600];
    assert.deepEqual(unseenParcels([levelAt(5, 500, 600), levelAt(6, 500, 690), levelAt(7, 500, 90), levelAt(8, 930, 500)], free), [6, 7, 8]);
});

test('what a house needs hangs over no parcel, as if that wanted it', () => {
    const over = worlds.flatMap(nodes => nodes.filter(({ kind }) => kind === 'house').flatMap(house => {
        const { x, y, scaleX: size } = MapOffsets[`poi${house.number}`].tooltip;
        const left = house.x - 84 + x - 130 * size, top = house.y - 176 + y - 124 * size; // from the corner of its picture
        const isOver = ({ x: levelX, y: levelY, parcel }) => {
            const [dx, dy] = [levelX + parcel[0] - left, levelY + parcel[1] - top];
            return dx > -10 && dx < 260 * size + 10 && dy > 60 && dy < 124 * size + 60; // much of it
        };
        return levelsOf(nodes).filter(({ zone }) => zone <= house.zone).filter(isOver).map(({ number }) => `house ${house.number} over the parcel of level ${number}`);
    }));
    assert.deepEqual(over, []);
});

test('what a house needs hangs near it', () => {
    const awayOf = ({ tooltip, sign }) => Math.hypot(tooltip.x - 84, tooltip.y - sign.y - 40); // from the middle of its roof
    const known = [13, 14, 24, 25, 26, 28, 49, 52, 53, 56, 57, 58, 60, 61, 65, 67, 73, 75, 86, 88, 92, 98, 99, 100, 106, 109, 115, 117, 120, 123,
        132, 133, 135, 138, 144, 145, 147, 148, 149, 150, 154, 156, 157, 161, 162, 181, 182]; // houses where it hangs farther away
    const far = Object.entries(MapOffsets).filter(([name, place]) => name.startsWith('poi') && awayOf(place) > 150);
    assert.deepEqual(far.map(([name]) => Number(name.slice(3))).filter(house => !known.includes(house)), []);
});

test('the guide stands on dry ground, and on no treetop', () => {
    openKit(path.join(root, 'content'), built);
    const level = { kind: 'level', number: 1, x: 500, y: 500, size: 1, zone: 0 }, right = [[-50, -100, 50, 0]];
    const standOf = (shore, things) => {
        placeGuides({ world: { zones: [] }, nodes: [level], away: { at: () => 100 } }, { height: { at: x => shore - x } }, { things }, right, [0, 0, 1000, 1000]);
        return [500 + level.stand[0], 500 + level.stand[1]];
    };
    const [usual, foot] = standOf(1000, []);
    assert.ok(usual > 550);
    const [x, y] = standOf(1000, [{ name: 'treePink', x: usual, y: foot + 40, size: 1 }]);
    assert.ok(Math.abs(x - usual) > 20 || y < foot - 20 || y > foot + 20, 'he stands in the tree');
    assert.ok(standOf(550, [])[0] < 550, 'he stands in the water');
});

test('no level on the map hides the sign that calls the player to a house or gate', () => {
    const corners = { house: ['poi', 84, 176], gate: ['lock', 118, 156] };
    const hidden = worlds.flatMap(nodes => nodes.filter(({ kind }) => corners[kind]).flatMap(own => {
        const [name, middle, foot] = corners[own.kind], { sign } = MapOffsets[name + own.number];
        const isOver = ({ x, y }) => Math.abs(own.x - middle + sign.x - x) < 64 && Math.abs(own.y - foot + sign.y - y) < 66;
        return levelsOf(nodes).filter(({ zone }) => zone <= own.zone).filter(isOver)
            .map(({ number }) => `level ${number} hides that of ${own.kind} ${own.number}`);
    }));
    assert.deepEqual(hidden, []);
});

test('a zone that lacks a picture names it', t => {
    const content = fs.mkdtempSync(path.join(os.tmpdir(), 'zones-'));
    t.after(() => fs.rmSync(content, { recursive: true }));
    fs.mkdirSync(path.join(content, 'maps'));
    fs.writeFileSync(path.join(content, 'atlases.json'), '{"atlases": {"zone{world}": {"pictures": ["items/key{house}", "bird"]}}}');
    assert.throws(() => steps(content), ({ errors }) => errors.length === 3 * ZONES.length && errors[3].file.endsWith('art/items/key4.svg'));
});
