import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'build-'));
const [content, out, programs, scratch] = ['content', 'out', 'programs', 'scratch'].map(name => path.join(home, name));
const usual = process.env.PATH;
after(() => fs.rmSync(home, { recursive: true }));
beforeEach(() => {
    for (const folder of [content, out, programs, scratch]) fs.rmSync(folder, { recursive: true, force: true });
    for (const folder of [`${content}/sound`, programs, scratch]) fs.mkdirSync(folder, { recursive: true });
    fs.writeFileSync(`${content}/sound/song.score`, 'kind music\ntempo 120\npart harp 47\nharp | a5 d6 e6 a5 |');
    process.env.PATH = `${programs}:${usual}`;
});
/// Runs these lines of the shell before the program itself.
const before = (program, lines) => fs.writeFileSync(path.join(programs, program),
    `#!/usr/bin/env bash\nPATH=\${PATH#*:}\n${lines}\nexec ${program} "$@"\n`, { mode: 0o755 });

test('the others take over from a worker that the system ends', async () => {
    before('lame', `! mkdir ${home}/once 2>/dev/null || kill -9 $PPID`);
    assert.deepEqual(await build({ out, content, jobs: 2 }), []);
    assert.ok(fs.existsSync(`${home}/once`) && fs.existsSync(`${out}/assets/sounds/music/song.mp3`));

    before('lame', 'kill -9 $PPID');
    fs.rmSync(out, { recursive: true });
    await assert.rejects(build({ out, content, jobs: 2 }), /song.* ended its worker: SIGKILL/);
});

test('a disk that fills up while steps run is told as such', async () => {
    before('lame', `sleep 0.6; ln -sf /dev/full ${out}/.made.json.new`);
    await assert.rejects(build({ out, content, jobs: 2 }), { code: 'ENOSPC' });
});

test('who ends the build leaves nothing behind', async () => {
    before('fluidsynth', `touch ${home}/begun; sleep 30`);
    for (const [signal, whole] of [['SIGINT', true], ['SIGTERM', false]]) { // Ctrl-C reaches all programs at once
        fs.rmSync(`${home}/begun`, { force: true });
        const script = fileURLToPath(new URL('build.mjs', import.meta.url));
        const run = spawn(process.execPath, [script, out, '--content', content],
            { detached: true, env: { ...process.env, TMPDIR: scratch, XDG_CACHE_HOME: `${home}/cache` } });
        while (!fs.existsSync(`${home}/begun`)) await new Promise(resolve => setTimeout(resolve, 20));
        assert.notDeepEqual(fs.readdirSync(scratch), []);
        process.kill(whole ? -run.pid : run.pid, signal);
        await once(run, 'exit');
        assert.deepEqual(fs.readdirSync(scratch), [], signal);
        if (!whole) process.kill(-run.pid);
    }
});

test('a file that nothing reads is named', async () => {
    for (const file of ['art/icons/new.svg', 'sound/tap.wav', 'sound/FORMAT.md', '.DS_Store']) {
        fs.mkdirSync(path.dirname(path.join(content, file)), { recursive: true });
        fs.writeFileSync(path.join(content, file), '<svg/>');
    }
    fs.rmSync(`${content}/sound/song.score`);
    assert.deepEqual((await build({ out, content })).map(line => line.replace(/;.*/, '')).sort(),
        ['content/art/icons/new.svg:1: this picture is in no atlas', 'content/sound/tap.wav:1: nothing reads this file']);
});
