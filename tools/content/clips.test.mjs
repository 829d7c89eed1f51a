import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { execFileSync } from 'node:child_process';
import { after, beforeEach, test } from 'node:test';
import { steps } from './clips.mjs';
import { decode } from './art/png.mjs';
import { errorLines } from './mistake.mjs';

const testFolder = fs.mkdtempSync(path.join(os.tmpdir(), 'clips-'));
const [content, out] = ['content', 'out'].map(name => path.join(testFolder, name));
const zip = path.join(out, 'assets/graphics/mobile/animations/One.zip');
after(() => fs.rmSync(testFolder, { recursive: true }));
beforeEach(() => {
    fs.rmSync(content, { recursive: true, force: true });
    fs.mkdirSync(path.dirname(zip), { recursive: true });
    fs.mkdirSync(path.join(out, 'parts'), { recursive: true });
});

async function pack(files) {
    for (const [name, text] of Object.entries(files)) {
        fs.mkdirSync(path.dirname(path.join(content, name)), { recursive: true });
        fs.writeFileSync(path.join(content, name), text);
    }
    try {
        for (const step of steps(content)) await step.make(out);
    } catch (error) {
        return errorLines(error, content, 'clips');
    }
    return [];
}
const unpack = name => execFileSync('unzip', ['-p', zip, name], { maxBuffer: 2 ** 24 });

test('every mistake is one line: file, line number, what is wrong and what to do', async () => {
    const lines = await pack({
        'clips/One/Chest.json': `{
  "frames": 10, "event": {},
  "labels": { "open": 12 },
  "parts": [
    { "name": "lid", "picture": "lidd" },
    { "name": "hand", "in": "arm", "keys": [
        { "frame": 2, "trun": 5 },
        { "frame": 2, "ease": "backout" } ] },
    { "clip": "Glow", "color": "red" },
    { "clip": "Blink", "on": [2, 6] },
    { "text": "1", "font": "Serif" },
    { "name": "spot", "x": "5", "alpha": 50, "pivot": 5 }
  ]
}`,
        'clips/One/Blink.json': '{ "frames": 4 }',
    });
    assert.deepEqual(lines.map(line => line.replace(/;.*/, '')), [
        'content/clips/One/Chest.json:2: a timeline can\'t have "event"',
        'content/clips/One/Chest.json:3: "open" marks a frame that is not there',
        'content/clips/One/Chest.json:5: there is no picture "lidd"',
        'content/clips/One/Chest.json:6: no part before this one is called "arm"',
        'content/clips/One/Chest.json:7: a key can\'t have "trun"',
        'content/clips/One/Chest.json:8: no ease is called "backout"',
        'content/clips/One/Chest.json:6: a key stands on frame 2',
        'content/clips/One/Chest.json:9: there is no timeline "Glow"',
        'content/clips/One/Chest.json:9: a color is written "#1FA6B4"',
        'content/clips/One/Chest.json:10: Blink starts again on the last of these frames',
        'content/clips/One/Chest.json:11: no font is called "Serif"',
        'content/clips/One/Chest.json:12: pivot is a list of 2 numbers',
        'content/clips/One/Chest.json:12: x can\'t be "5"',
        'content/clips/One/Chest.json:12: alpha can\'t be 50',
    ]);
});

test('one group of a drawing can be a picture of its own and keeps its pivot', async () => {
    const group = (id, color, more) => `<g id="${id}" data-pivot="10,20"${more}><rect width="20" height="20" fill="${color}"/></g>`;
    assert.deepEqual(await pack({
        'art/bird.svg': `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" viewBox="0 0 40 40"><g id="bird">
${group('body', '#f00', '')}
${group('wing', '#0f0', ' display="none"')}</g></svg>`,
        'clips/One/Bird.json': '{"frames": 1, "parts": [{"picture": "bird#wing"}, {"picture": "bird#body"}]}',
    }), []);
    const { pictures, timelines } = JSON.parse(unpack('clips.json')), page = decode(unpack('0.png'));
    assert.deepEqual(timelines.Bird.parts[0].pivot, [10, 20]);
    const colorOf = ({ x, y }) => [...page.data.subarray(4 * ((y + 9) * page.width + x + 9)).subarray(0, 4)];
    assert.deepEqual(colorOf(pictures['bird#wing']), [0, 255, 0, 255]);
    assert.deepEqual(colorOf(pictures['bird#body']), [255, 0, 0, 255]);
});
