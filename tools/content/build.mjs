// Makes the files that the program reads from what stands in the content folder. README.md tells how to use it.
//   node tools/content/build.mjs [OUT] [--content FOLDER] [--jobs N]
//
// Every module in this folder that exports `steps(content)` takes part. It gives a list of
//   { name, sources, settings, targets, uses, make: async (out) => {…} }
// sources: files it reads; settings: any JSON that changes the result; targets: files it writes, below OUT;
// uses (may be missing): targets of other steps that must be there first.
// What the program needs lies below OUT/assets; parts that only other steps use lie below OUT/parts.
// A step runs when one of these, or a module that it is made of, is not what it was at its last run.
// What was made is also kept in the user's cache folder, so that a second checkout does not make it again.
// Each worker asks the module for its steps again, so `steps` is quick and always gives the same.

import fs from 'fs';
import os from 'os';
import path from 'path';
import { fork } from 'child_process';
import { createHash } from 'crypto';
import { fileURLToPath, pathToFileURL } from 'url';
import { parseArgs } from 'util';
import { linesOf, Mistake } from './mistake.mjs';

const here = path.dirname(fileURLToPath(import.meta.url)), root = path.join(here, '../..');

/// The painter keeps its memory: to hand back each layer of a picture took a fifth of its time. Each core has a worker
/// already, so the programs that they call need no threads.
const FRUGAL = { MIMALLOC_PURGE_DELAY: '-1', OMP_NUM_THREADS: '1' };

const hash = data => createHash('sha1').update(data).digest('hex');

const fileHashes = new Map();
function hashOf(file) {
    if (!fileHashes.has(file)) fileHashes.set(file, fs.existsSync(file) ? hash(fs.readFileSync(file)) : 'missing');
    return fileHashes.get(file);
}

/// A module, and the modules and files of the project that it is made of.
function filesOf(module, found = new Set()) {
    if (found.has(module) || !fs.existsSync(module)) return found;
    found.add(module);
    for (const [, name] of fs.readFileSync(module, 'utf8').matchAll(/(?:from|import|URL)\s*\(?\s*'(\.[^']+)'/g))
        filesOf(path.resolve(path.dirname(module), name), found);
    return found;
}

async function collectSteps(content, mistakes) {
    const modules = fs.readdirSync(here).filter(name => name.endsWith('.mjs')).map(name => path.join(here, name));
    modules.sort().reverse(); // sound before art: to start its programs takes longer once the painter has filled the memory
    const steps = [];
    for (const module of modules) {
        if (!/^export (async )?(function|const) steps\b/m.test(fs.readFileSync(module, 'utf8'))) continue;
        const madeOf = [...filesOf(module)].map(hashOf).join();
        try {
            for (const step of await (await import(pathToFileURL(module))).steps(content))
                steps.push({ uses: [], ...step, module: pathToFileURL(module).href, madeOf });
        } catch (error) {
            mistakes.push(...linesOf(error, content, path.basename(module)));
        }
    }
    return steps;
}

/// Orders the steps so that each stands behind those it uses, and signs each with all that its result hangs on.
function sign(steps) {
    const makers = new Map(), signed = new Set();
    for (const step of steps)
        for (const target of step.targets) {
            if (makers.has(target))
                throw Error(`${target} is made by "${makers.get(target).name}" and by "${step.name}"`);
            makers.set(target, step);
        }
    const visit = (step, above = []) => {
        if (signed.has(step)) return;
        if (above.includes(step)) throw Error(`"${step.name}" uses what is made from it`);
        step.before = new Set(step.uses.map(target => {
            if (!makers.has(target)) throw Error(`"${step.name}" uses ${target}, which no step makes`);
            return makers.get(target);
        }));
        for (const other of step.before) visit(other, [...above, step]);
        const { madeOf, settings, sources, targets } = step;
        const used = [...step.before].map(other => other.signature);
        step.signature = hash(JSON.stringify([madeOf, settings, sources.map(s => [path.relative(root, s), hashOf(s)]), targets, used]));
        signed.add(step);
    };
    for (const step of steps) visit(step);
    return [...signed];
}

/// Files that somebody has added, and that no step reads. Notes, and what whole folders share, may lie there.
function strangersIn(content, steps) {
    const known = new Set(steps.flatMap(step => step.sources).map(file => path.resolve(file)));
    const isForAll = file => /(^|\/)\.|\.(md|txt)$|~$|^(atlases\.json|art\/(defs|things)\.svg|characters\/.*|texts\/(glossary-\w+|items)\.tsv)$/.test(file);
    return fs.readdirSync(content, { recursive: true }).filter(file => path.extname(file) && !isForAll(file))
        .map(file => path.join(content, file)).filter(file => !known.has(file))
        .map(file => new Mistake(file, 1, file.endsWith('.svg') ? 'this picture is in no atlas; name it, or its folder, in content/atlases.json'
            : 'nothing reads this file; tools/content/README.md tells how others of its kind are called'));
}

/// For files that live no longer than a step; it goes with this process, however a step ends.
const scratch = (folder => () => {
    if (folder) return folder;
    folder = fs.mkdtempSync(path.join(os.tmpdir(), 'content-'));
    process.on('exit', () => fs.rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
    return folder;
})();

/// As many workers as there are cores, and as half of the free memory has room for: compilers may work beside them.
function usualJobs() {
    const LARGEST = 0.8e9; // bytes that a worker takes
    const free = /^MemAvailable: *(\d+)/m.exec(fs.existsSync('/proc/meminfo') ? fs.readFileSync('/proc/meminfo', 'utf8') : '');
    const room = Math.min(free ? free[1] * 1024 : os.freemem(), process.constrainedMemory?.() || Infinity);
    return Math.max(1, Math.min(os.cpus().length, Math.floor(room / 2 / LARGEST)));
}

/// Runs the steps, each after those it uses; a step whose forerunner failed is left out.
async function runAll(steps, { content, out, jobs, mistakes, done }) {
    const waiting = new Set(steps), unfinished = new Set(steps), failed = new Set();
    const take = () => {
        for (const step of waiting) {
            if ([...step.before].some(other => failed.has(other))) {
                [waiting, unfinished].forEach(set => set.delete(step));
                failed.add(step);
            } else if (![...step.before].some(other => unfinished.has(other))) {
                waiting.delete(step);
                return step;
            }
        }
    };
    const workers = new Map(); // and the step that each is at
    await new Promise((resolve, reject) => {
        const employ = () => {
            for (const [worker, busy] of workers) {
                const step = busy || !worker.connected ? undefined : take();
                if (!step) continue;
                workers.set(worker, step);
                worker.send({ module: step.module, name: step.name, targets: step.targets });
            }
            if (!unfinished.size) resolve();
        };
        const finish = (worker, lines) => {
            const step = workers.get(worker);
            workers.set(worker, undefined);
            unfinished.delete(step);
            mistakes.push(...lines);
            if (lines.length) failed.add(step);
            done(step, !lines.length);
            employ();
        };
        /// The system ends a worker when memory is short; the others take over its step.
        const lose = (worker, how) => {
            const step = workers.get(worker);
            workers.delete(worker);
            if (!workers.size) throw Error(`"${step?.name}" ended its worker: ${how}`);
            if (step) waiting.add(step);
            employ();
        };
        const orReject = action => (...values) => {
            try {
                action(...values);
            } catch (error) {
                reject(error);
            }
        };
        const env = { ...process.env, ...FRUGAL, TMPDIR: scratch() };
        for (let i = 0; i < Math.min(jobs, steps.length); i++) {
            const worker = fork(path.join(here, 'worker.mjs'), [content, out], { env });
            worker.on('message', orReject(lines => finish(worker, lines)));
            worker.on('error', reject);
            worker.on('exit', orReject((code, signal) => lose(worker, signal ?? code)));
            workers.set(worker, undefined);
        }
        employ();
    }).finally(() => {
        for (const worker of workers.keys()) worker.removeAllListeners('exit').disconnect();
    });
}

/// Keeps the results of steps by their signatures, in a folder that several builds may use at the same time.
class Cache {
    static LIMIT = 3e9; // bytes

    constructor(folder) {
        this.folder = folder;
        this.hasGrown = false;
    }
    /// False when it does not have them.
    restore(step, out) {
        const entry = path.join(this.folder, step.signature);
        try {
            step.targets.forEach((target, i) => {
                const file = path.join(out, target);
                fs.mkdirSync(path.dirname(file), { recursive: true });
                fs.copyFileSync(path.join(entry, `${i}`), file, fs.constants.COPYFILE_FICLONE);
            });
            fs.utimesSync(entry, new Date(), new Date());
            return true;
        } catch {
            return false;
        }
    }
    keep(step, out) {
        const entry = path.join(this.folder, step.signature);
        if (fs.existsSync(entry)) return;
        const unfinished = `${entry}.${process.pid}`;
        try {
            fs.mkdirSync(unfinished, { recursive: true });
            step.targets.forEach((target, i) => fs.copyFileSync(path.join(out, target), path.join(unfinished, `${i}`),
                                                                fs.constants.COPYFILE_FICLONE));
            fs.renameSync(unfinished, entry);
            this.hasGrown = true;
        } catch { // a full disk, or another build was quicker
            fs.rmSync(unfinished, { recursive: true, force: true });
        }
    }
    /// Takes away what was not used for longest.
    trim() {
        if (!this.hasGrown) return;
        const entries = fs.readdirSync(this.folder).flatMap(name => {
            const entry = path.join(this.folder, name);
            try {
                const size = fs.readdirSync(entry).reduce((sum, file) => sum + fs.statSync(path.join(entry, file)).size, 0);
                return [{ entry, size, used: fs.statSync(entry).mtimeMs }];
            } catch {
                return []; // another build takes it away
            }
        });
        let size = 0;
        for (const { entry, size: own } of entries.sort((a, b) => b.used - a.used))
            if ((size += own) > Cache.LIMIT) fs.rmSync(entry, { recursive: true, force: true });
    }
}

/// Brings OUT up to date and returns the mistakes found, one line each.
export async function build({ out, content, jobs = usualJobs(), cache, log = () => {} }) {
    fileHashes.clear();
    const began = Date.now(), mistakes = [], record = path.join(out, '.made.json');
    const made = fs.existsSync(record) ? JSON.parse(fs.readFileSync(record, 'utf8')) : {};
    let saved = 0, ended = 0, told = began;
    const save = () => {
        fs.writeFileSync(`${record}.new`, JSON.stringify(made));
        fs.renameSync(`${record}.new`, record);
        saved = Date.now();
    };
    const remove = targets => targets.forEach(target => fs.rmSync(path.join(out, target), { force: true }));

    const found = await collectSteps(content, mistakes);
    if (mistakes.length) return mistakes; // steps would wait for those of another module
    const steps = sign(found);
    mistakes.push(...linesOf(new AggregateError(strangersIn(path.resolve(content), steps)), content));
    const complete = step => step.targets.every(target => fs.existsSync(path.join(out, target)));
    const stale = steps.filter(step => made[step.name]?.signature !== step.signature || !complete(step));
    fs.mkdirSync(out, { recursive: true });

    const targets = new Set(steps.flatMap(step => step.targets)), names = new Set(steps.map(step => step.name));
    remove(Object.values(made).flatMap(step => step.targets).filter(target => !targets.has(target)));
    for (const name of Object.keys(made)) if (!names.has(name)) delete made[name];
    for (const step of stale) delete made[step.name];
    save(); // a run that is broken off makes them again
    const toMake = stale.filter(step => {
        const isKept = cache?.restore(step, out);
        if (isKept) made[step.name] = { signature: step.signature, targets: step.targets };
        return !isKept;
    });
    if (toMake.length)
        await runAll(toMake, {
            content, out, jobs, mistakes,
            done(step, well) {
                if (well) {
                    made[step.name] = { signature: step.signature, targets: step.targets };
                    cache?.keep(step, out);
                } else {
                    remove(step.targets);
                }
                if (Date.now() - saved > 500) save();
                ended++;
                if (Date.now() - told > 10_000) {
                    log(`content: ${ended} of ${toMake.length} steps`);
                    told = Date.now();
                }
            },
        });
    save();
    cache?.trim();
    log(`content: ${toMake.length} of ${steps.length} steps run in ${((Date.now() - began) / 1000).toFixed(1)} s`);
    return mistakes;
}

/// An unknown option ends the program.
function readArguments() {
    try {
        return parseArgs({ options: { content: { type: 'string' }, jobs: { type: 'string' } }, allowPositionals: true });
    } catch (error) {
        console.error(error.message);
        process.exit(1);
    }
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
    const { values, positionals } = readArguments();
    const content = path.resolve(values.content ?? path.join(root, 'content'));
    const jobs = Number(values.jobs) || undefined;
    const out = path.resolve(positionals[0] ?? path.join(root, 'build/content'));
    const cache = new Cache(path.join(process.env.XDG_CACHE_HOME || path.join(os.homedir(), '.cache'), 'kelmara-content'));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit(1));
    const mistakes = await build({ out, content, jobs, cache, log: console.log })
        .catch(error => linesOf(error, content, 'content'));
    for (const line of new Set(mistakes)) console.error(line);
    process.exitCode = mistakes.length ? 1 : 0;
}
