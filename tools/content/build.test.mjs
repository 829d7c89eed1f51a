import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';

const testFolder = fs.mkdtempSync(path.join(os.tmpdir(), 'build-'));
const [content, out, programs, temporaryFolder] = ['content', 'out', 'programs', 'scratch'].map(name => path.join(testFolder, name));
const originalPath = process.env.PATH;
after(() => fs.rmSync(testFolder, { recursive: true }));
beforeEach(() => {
    for (const folder of [content, out, programs, temporaryFolder]) fs.rmSync(folder, { recursive: true, force: true });
    for (const folder of [`${content}/sound`, programs, temporaryFolder]) fs.mkdirSync(folder, { recursive: true });
    fs.writeFileSync(`${content}/sound/song.score`, 'kind music\ntempo 120\npart harp 47\nharp | a5 d6 e6 a5 |');
    process.env.PATH = `${programs}:${originalPath}`;
});
/// Puts a script of this name into PATH, which runs `lines` in the shell and then the real program.
const runBefore = (program, lines) => fs.writeFileSync(path.join(programs, program),
    `#!/usr/bin/env bash\nPATH=\${PATH#*:}\n${lines}\nexec ${program} "$@"\n`, { mode: 0o755 });

test('when the system kills a worker, another one runs its step again', async () => {
    runBefore('lame', `! mkdir ${testFolder}/once 2>/dev/null || kill -9 $PPID`);
    assert.deepEqual(await build({ out, content, jobs: 2 }), []);
    assert.ok(fs.existsSync(`${testFolder}/once`) && fs.existsSync(`${out}/assets/sounds/music/song.mp3`));

    runBefore('lame', 'kill -9 $PPID');
    fs.rmSync(out, { recursive: true });
    await assert.rejects(build({ out, content, jobs: 2 }), /song.* has ended: SIGKILL/);
});

test('a disk that fills up during the build is reported as full', async () => {
    runBefore('lame', `sleep 0.6; ln -sf /dev/full ${out}/.made.json.new`);
    await assert.rejects(build({ out, content, jobs: 2 }), { code: 'ENOSPC' });
});

test('an interrupted build deletes its temporary files', async () => {
    runBefore('fluidsynth', `touch ${testFolder}/begun; sleep 30`);
    // Ctrl-C is sent to the whole process group
    for (const [signal, isGroup] of [['SIGINT', true], ['SIGTERM', false]]) {
        fs.rmSync(`${testFolder}/begun`, { force: true });
        const script = fileURLToPath(new URL('build.mjs', import.meta.url));
        const run = spawn(process.execPath, [script, out, '--content', content],
            { detached: true, env: { ...process.env, TMPDIR: temporaryFolder, XDG_CACHE_HOME: `${testFolder}/cache` } });
        while (!fs.existsSync(`${testFolder}/begun`)) await new Promise(resolve => setTimeout(resolve, 20));
        assert.notDeepEqual(fs.readdirSync(temporaryFolder), []);
        process.kill(isGroup ? -run.pid : run.pid, signal);
        await once(run, 'exit');
        assert.deepEqual(fs.readdirSync(temporaryFolder), [], signal);
        if (!isGroup) process.kill(-run.pid);
    }
});

test('a content file that no step reads is reported', async () => {
    for (const file of ['art/icons/new.svg', 'sound/tap.wav', 'sound/FORMAT.md', '.DS_Store']) {
        fs.mkdirSync(path.dirname(path.join(content, file)), { recursive: true });
        fs.writeFileSync(path.join(content, file), '<svg/>');
    }
    fs.rmSync(`${content}/sound/song.score`);
    assert.deepEqual((await build({ out, content })).map(line => line.replace(/;.*/, '')).sort(),
        ['content/art/icons/new.svg:1: this picture is in no atlas', 'content/sound/tap.wav:1: nothing reads this file']);
});
