import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { build } from './build.mjs';

const testFolder = fs.mkdtempSync(path.join(os.tmpdir(), 'content-'));
const [folder, out] = ['content/sound', 'out'].map(name => path.join(testFolder, name));
const content = path.dirname(folder);
after(() => fs.rmSync(testFolder, { recursive: true }));
beforeEach(() => {
    fs.rmSync(folder, { recursive: true, force: true });
    fs.mkdirSync(folder, { recursive: true });
});
const score = (name, text) => fs.writeFileSync(path.join(folder, `${name}.score`), text);
const TAP = 'kind touch\nbar 100\npart wood bamboo\n';

/// Reads the samples of a mono WAV file, from -1 to 1.
const samplesOf = name => {
    const file = fs.readFileSync(path.join(out, `parts/sounds/${name}.wav`));
    return Array.from({ length: (file.length - 44) / 2 }, (_, i) => file.readInt16LE(44 + 2 * i) / 32768);
};

test('only a changed score is rendered again, and the sound library is updated', async () => {
    score('tap', `${TAP}makes tap~1 tap~2\nwood | a5/d6 . |`);
    score('knock', `${TAP}once\nvolume 0.5\nwood | d5 . |`);
    fs.mkdirSync(path.join(content, 'layout'), { recursive: true });
    fs.writeFileSync(path.join(content, 'layout/Map.json'), '{}');
    assert.deepEqual(await build({ out, content }), []);
    const listed = () => execFileSync('zip', ['-sf', path.join(out, 'assets/sounds/SoundsM.zip')], { encoding: 'utf8' }).match(/\S+\.wav/g).sort();
    assert.deepEqual(listed(), ['knock.wav', 'tap~1.wav', 'tap~2.wav']);
    const { SOUNDS } = JSON.parse(fs.readFileSync(path.join(out, 'assets/mobileData.json')));
    assert.deepEqual(SOUNDS, { knock: { volume: 0.5, synch: true }, tap: { volume: 1, synch: false } });

    const tap = path.join(out, 'parts/sounds/tap~1.wav');
    fs.writeFileSync(tap, 'as it was');
    const lines = [];
    score('knock', `${TAP}makes knock thud\nwood | d5 . |`);
    assert.deepEqual(await build({ out, content, log: line => lines.push(line) }), []);
    assert.match(lines[0], /^content: 4 of /); // the score, the library, the table SOUNDS, the game data
    assert.deepEqual(listed(), ['knock.wav', 'thud.wav', 'tap~1.wav', 'tap~2.wav'].sort());
    assert.equal(fs.readFileSync(tap, 'utf8'), 'as it was');
});

test('a sound begins and ends in silence, at the loudness of its kind', async () => {
    score('tap', `${TAP}length 90\nwood | a5 . |`);
    score('loud', `${TAP}length 90\nloud -26\nwood | a5 . |`);
    assert.deepEqual(await build({ out, content }), []);
    const [tap, loud] = [samplesOf('tap'), samplesOf('loud')];
    assert.ok(Math.abs(tap.length / 44100 - 0.09) < 0.001);
    assert.ok(Math.abs(tap[0]) < 0.001 && Math.abs(tap.at(-1)) < 0.001);
    const peak = samples => Math.max(...samples.map(Math.abs));
    assert.ok(Math.abs(20 * Math.log10(peak(loud) / peak(tap)) - 3) < 0.1);
});

test('music files say how much silence the player has to cut off to loop them without a gap', async () => {
    score('song', 'kind music\ntempo 120\npart wood bamboo\nwood | a5 d6 e6 a5 |');
    assert.deepEqual(await build({ out, content }), []);
    const file = fs.readFileSync(path.join(out, 'assets/sounds/music/song.mp3')), tag = file.indexOf('LAME3');
    const frames = file.readUInt32BE(file.indexOf('Info') + 8), silence = file.readUIntBE(tag + 21, 3);
    assert.equal(frames * 1152 - (silence >> 12) - (silence & 4095), 2 * 44100);
});

test('a sound file that is incomplete because the disk was full is deleted', async () => {
    const programs = fs.mkdtempSync(path.join(testFolder, 'programs-')), originalPath = process.env.PATH;
    // the script reports success although the file is incomplete
    const cutOutputOf = (program, file) => fs.writeFileSync(path.join(programs, program),
        `#!/usr/bin/env bash\nPATH=\${PATH#*:}\n${program} "$@"\nfile=${file}\ntruncate -s 5000 "\${file#-F}"\n`, { mode: 0o755 });
    try {
        process.env.PATH = `${programs}:${originalPath}`;
        for (const [program, file] of [['lame', '${@: -1}'], ['fluidsynth', '${@: -3:1}']]) {
            fs.rmSync(programs, { recursive: true });
            fs.mkdirSync(programs);
            cutOutputOf(program, file);
            score('song', 'kind music\ntempo 120\npart harp 47\nharp | a5 d6 e6 a5 |');
            assert.deepEqual(await build({ out, content }), ['The disk is or was full: free some space, then start again.'], program);
            assert.ok(!fs.existsSync(path.join(out, 'assets/sounds/music/song.mp3')));
        }
    } finally {
        process.env.PATH = originalPath;
    }
    assert.deepEqual(await build({ out, content }), []);
});

test('every mistake in a score is one line: file, line number, what is wrong and what to do', async () => {
    score('head', 'kind bang\nbar fast\npart wood bambo\npart air air wide 3\nfoo 3\nair | a5 |');
    score('notes', `${TAP}wood | h5 a5 | [a5 d6 |\nsteel | a5 |\nwood | a5`);
    score('later', `${TAP}part air air\nwood | a5 | x | 1 |\nair | a5 |`);
    score('short', `${TAP}length 0.7\nkind trail\nwood | a5 |`);
    score('mute', `${TAP}length 20\nwood | . a5 |`);
    const mistakes = await build({ out, content });
    assert.deepEqual(mistakes.map(line => line.split('; ')[0]).sort(), [
        'content/sound/head.score:1: there is no kind "bang"',
        'content/sound/head.score:2: "bar" wants a number, not "fast"',
        'content/sound/head.score:3: "bambo" is no instrument',
        'content/sound/head.score:4: a part has no "wide"',
        'content/sound/head.score:5: "foo" means nothing here',
        'content/sound/later.score:5: "1" is a tone of a chord',
        'content/sound/later.score:5: "x" is no note',
        'content/sound/later.score:6: "air" has 1 bars, but the section has 3',
        'content/sound/mute.score:4: the sound is silent',
        'content/sound/notes.score:4: a "[" is never closed',
        'content/sound/notes.score:5: there is no part "steel"',
        'content/sound/notes.score:6: the last bar is not closed',
        'content/sound/short.score:4: "length" can\'t be 0.7',
        'content/sound/short.score:5: "kind" stands here a second time',
    ]);

    score('twin', `${TAP}makes later\nwood | a5 |`);
    assert.deepEqual([...new Set(await build({ out, content }))], ['content/sound/twin.score: "later" is made by later.score, too; give it another name']);
});
