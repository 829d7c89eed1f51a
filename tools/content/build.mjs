// Builds the files that the game reads from the files that people write in the content folder. README.md tells how to
// use it.
//   node tools/content/build.mjs [OUT] [--content FOLDER] [--jobs N]
//
// Each module in this folder that exports `steps(content)` takes part. `steps` returns a list of
//   { name, sources, settings, targets, uses, make: async (out) => {…} }
// sources: files that the step reads; settings: any other JSON on which its result depends;
// targets: files that the step writes, relative to OUT; uses (optional): targets of other steps that it needs.
// The game's files are written to OUT/assets, intermediate files for other steps to OUT/parts.
// A step runs again when its sources, its settings, the code of its module or a step that it uses have changed.
// Results are also kept in the user's cache folder, so that a second checkout does not have to make them again.
// Each worker process calls `steps` again, so `steps` has to be quick and must always return the same list.

import fs from 'fs';
import os from 'os';
import path from 'path';
import { fork } from 'child_process';
import { createHash } from 'crypto';
import { fileURLToPath, pathToFileURL } from 'url';
import { parseArgs } from 'util';
import { errorLines, Mistake } from './mistake.mjs';

const here = path.dirname(fileURLToPath(import.meta.url)), root = path.join(here, '../..');

/// Environment of the worker processes. resvg, which renders the pictures, must not return freed memory to the system:
/// doing so after each layer took a fifth of its time. There is a worker for each core already, so the programs that it
/// starts use no threads.
const WORKER_ENV = { MIMALLOC_PURGE_DELAY: '-1', OMP_NUM_THREADS: '1' };

const hash = data => createHash('sha1').update(data).digest('hex');

const fileHashes = new Map();
function hashOfFile(file) {
    if (!fileHashes.has(file)) fileHashes.set(file, fs.existsSync(file) ? hash(fs.readFileSync(file)) : 'missing');
    return fileHashes.get(file);
}

/// Finds the module itself, and all modules and files of this project that it refers to.
function dependenciesOf(module, found = new Set()) {
    if (found.has(module) || !fs.existsSync(module)) return found;
    found.add(module);
    for (const [, name] of fs.readFileSync(module, 'utf8').matchAll(/(?:from|import|URL)\s*\(?\s*'(\.[^']+)'/g))
        dependenciesOf(path.resolve(path.dirname(module), name), found);
    return found;
}

async function collectSteps(content, mistakes) {
    const modules = fs.readdirSync(here).filter(name => name.endsWith('.mjs')).map(name => path.join(here, name));
    modules.sort().reverse(); // sound before art: its programs start more slowly once resvg has filled the memory
    const steps = [];
    for (const module of modules) {
        if (!/^export (async )?(function|const) steps\b/m.test(fs.readFileSync(module, 'utf8'))) continue;
        const codeHashes = [...dependenciesOf(module)].map(hashOfFile).join();
        try {
            for (const step of await (await import(pathToFileURL(module))).steps(content))
                steps.push({ uses: [], ...step, module: pathToFileURL(module).href, codeHashes });
        } catch (error) {
            mistakes.push(...errorLines(error, content, path.basename(module)));
        }
    }
    return steps;
}

/// Returns the steps in an order in which each comes after those that it uses. Sets `dependencies`, the steps that make
/// what it uses, and `signature`, a hash of everything on which its result depends.
function sortAndSign(steps) {
    const stepsByTarget = new Map(), signed = new Set();
    for (const step of steps)
        for (const target of step.targets) {
            if (stepsByTarget.has(target))
                throw Error(`${target} is made by "${stepsByTarget.get(target).name}" and by "${step.name}"`);
            stepsByTarget.set(target, step);
        }
    const visit = (step, ancestors = []) => {
        if (signed.has(step)) return;
        if (ancestors.includes(step)) throw Error(`"${step.name}" depends on its own result`);
        step.dependencies = new Set(step.uses.map(target => {
            if (!stepsByTarget.has(target)) throw Error(`"${step.name}" uses ${target}, which no step makes`);
            return stepsByTarget.get(target);
        }));
        for (const other of step.dependencies) visit(other, [...ancestors, step]);
        const { codeHashes, settings, sources, targets } = step;
        const used = [...step.dependencies].map(other => other.signature);
        step.signature = hash(JSON.stringify([codeHashes, settings, sources.map(s => [path.relative(root, s), hashOfFile(s)]), targets, used]));
        signed.add(step);
    };
    for (const step of steps) visit(step);
    return [...signed];
}

/// Mistakes for files that no step reads, since whoever added them expects to see them in the game. Notes and files
/// that several steps share are allowed.
function unreadFiles(content, steps) {
    const known = new Set(steps.flatMap(step => step.sources).map(file => path.resolve(file)));
    const isAllowed = file => /(^|\/)\.|\.(md|txt)$|~$|^(atlases\.json|art\/(defs|things)\.svg|characters\/.*|texts\/(glossary-\w+|items)\.tsv)$/.test(file);
    return fs.readdirSync(content, { recursive: true }).filter(file => path.extname(file) && !isAllowed(file))
        .map(file => path.join(content, file)).filter(file => !known.has(file))
        .map(file => new Mistake(file, 1, file.endsWith('.svg') ? 'this picture is in no atlas; name it, or its folder, in content/atlases.json'
            : 'nothing reads this file; tools/content/README.md tells how files of its kind are named'));
}

/// Returns a folder for temporary files, which is deleted when this process ends.
const temporaryFolder = (folder => () => {
    if (folder) return folder;
    folder = fs.mkdtempSync(path.join(os.tmpdir(), 'content-'));
    process.on('exit', () => fs.rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
    return folder;
})();

/// One worker for each core, but no more than fit into half of the free memory, since compilers may run at the same
/// time.
function defaultJobs() {
    const WORKER_MEMORY = 0.8e9; // bytes that one worker needs
    const memAvailable = /^MemAvailable: *(\d+)/m.exec(fs.existsSync('/proc/meminfo') ? fs.readFileSync('/proc/meminfo', 'utf8') : '');
    const availableMemory = Math.min(memAvailable ? memAvailable[1] * 1024 : os.freemem(), process.constrainedMemory?.() || Infinity);
    return Math.max(1, Math.min(os.cpus().length, Math.floor(availableMemory / 2 / WORKER_MEMORY)));
}

/// Runs the steps in worker processes, each after the steps that it depends on. If one of these fails, the step is
/// skipped.
async function runAll(steps, { content, out, jobs, mistakes, done }) {
    const waiting = new Set(steps), unfinished = new Set(steps), failed = new Set();
    const nextStep = () => {
        for (const step of waiting) {
            if ([...step.dependencies].some(other => failed.has(other))) {
                [waiting, unfinished].forEach(set => set.delete(step));
                failed.add(step);
            } else if (![...step.dependencies].some(other => unfinished.has(other))) {
                waiting.delete(step);
                return step;
            }
        }
    };
    const workers = new Map(); // each with the step that it runs, or undefined
    await new Promise((resolve, reject) => {
        const assignSteps = () => {
            for (const [worker, busy] of workers) {
                const step = busy || !worker.connected ? undefined : nextStep();
                if (!step) continue;
                workers.set(worker, step);
                worker.send({ module: step.module, name: step.name, targets: step.targets });
            }
            if (!unfinished.size) resolve();
        };
        const onStepDone = (worker, lines) => {
            const step = workers.get(worker);
            workers.set(worker, undefined);
            unfinished.delete(step);
            mistakes.push(...lines);
            if (lines.length) failed.add(step);
            done(step, !lines.length);
            assignSteps();
        };
        /// The system kills a worker when memory is short. Another worker then runs its step again.
        const onWorkerExit = (worker, reason) => {
            const step = workers.get(worker);
            workers.delete(worker);
            if (!workers.size) throw Error(`the worker process of "${step?.name}" has ended: ${reason}`);
            if (step) waiting.add(step);
            assignSteps();
        };
        const orReject = action => (...values) => {
            try {
                action(...values);
            } catch (error) {
                reject(error);
            }
        };
        const env = { ...process.env, ...WORKER_ENV, TMPDIR: temporaryFolder() };
        for (let i = 0; i < Math.min(jobs, steps.length); i++) {
            const worker = fork(path.join(here, 'worker.mjs'), [content, out], { env });
            worker.on('message', orReject(lines => onStepDone(worker, lines)));
            worker.on('error', reject);
            worker.on('exit', orReject((code, signal) => onWorkerExit(worker, signal ?? code)));
            workers.set(worker, undefined);
        }
        assignSteps();
    }).finally(() => {
        for (const worker of workers.keys()) worker.removeAllListeners('exit').disconnect();
    });
}

/// Keeps the results of steps, by their signatures, in a folder that several builds may use at the same time.
class Cache {
    static MAX_SIZE = 3e9; // bytes; beyond it, `trim` deletes old results

    constructor(folder) {
        this.folder = folder;
        this.hasGrown = false;
    }
    /// Copies the step's targets from the cache to `out`. False if the cache does not have them.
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
    store(step, out) {
        const entry = path.join(this.folder, step.signature);
        if (fs.existsSync(entry)) return;
        const unfinished = `${entry}.${process.pid}`;
        try {
            fs.mkdirSync(unfinished, { recursive: true });
            step.targets.forEach((target, i) => fs.copyFileSync(path.join(out, target), path.join(unfinished, `${i}`),
                                                                fs.constants.COPYFILE_FICLONE));
            fs.renameSync(unfinished, entry);
            this.hasGrown = true;
        } catch { // the disk is full, or another build has stored the same result first
            fs.rmSync(unfinished, { recursive: true, force: true });
        }
    }
    /// Deletes the results that have not been used for the longest time, until the cache is small enough.
    trim() {
        if (!this.hasGrown) return;
        const entries = fs.readdirSync(this.folder).flatMap(name => {
            const entry = path.join(this.folder, name);
            try {
                const size = fs.readdirSync(entry).reduce((sum, file) => sum + fs.statSync(path.join(entry, file)).size, 0);
                return [{ entry, size, used: fs.statSync(entry).mtimeMs }];
            } catch {
                return []; // another build is deleting it
            }
        });
        let size = 0;
        for (const { entry, size: own } of entries.sort((a, b) => b.used - a.used))
            if ((size += own) > Cache.MAX_SIZE) fs.rmSync(entry, { recursive: true, force: true });
    }
}

/// Updates all files in `out`. Returns one line for each mistake in the content.
export async function build({ out, content, jobs = defaultJobs(), cache, log = () => {} }) {
    fileHashes.clear();
    const startTime = Date.now(), mistakes = [], recordFile = path.join(out, '.made.json');
    const doneSteps = fs.existsSync(recordFile) ? JSON.parse(fs.readFileSync(recordFile, 'utf8')) : {};
    let lastSaveTime = 0, doneCount = 0, lastLogTime = startTime;
    const save = () => {
        fs.writeFileSync(`${recordFile}.new`, JSON.stringify(doneSteps));
        fs.renameSync(`${recordFile}.new`, recordFile);
        lastSaveTime = Date.now();
    };
    const remove = targets => targets.forEach(target => fs.rmSync(path.join(out, target), { force: true }));

    const unsorted = await collectSteps(content, mistakes);
    if (mistakes.length) return mistakes; // steps may use targets of the module that has failed
    const steps = sortAndSign(unsorted);
    mistakes.push(...errorLines(new AggregateError(unreadFiles(path.resolve(content), steps)), content));
    const hasAllTargets = step => step.targets.every(target => fs.existsSync(path.join(out, target)));
    const stale = steps.filter(step => doneSteps[step.name]?.signature !== step.signature || !hasAllTargets(step));
    fs.mkdirSync(out, { recursive: true });

    const targets = new Set(steps.flatMap(step => step.targets)), names = new Set(steps.map(step => step.name));
    remove(Object.values(doneSteps).flatMap(step => step.targets).filter(target => !targets.has(target)));
    for (const name of Object.keys(doneSteps)) if (!names.has(name)) delete doneSteps[name];
    for (const step of stale) delete doneSteps[step.name];
    save(); // if this build is interrupted, the next one runs these steps again
    const toRun = stale.filter(step => {
        const isCached = cache?.restore(step, out);
        if (isCached) doneSteps[step.name] = { signature: step.signature, targets: step.targets };
        return !isCached;
    });
    if (toRun.length)
        await runAll(toRun, {
            content, out, jobs, mistakes,
            done(step, hasSucceeded) {
                if (hasSucceeded) {
                    doneSteps[step.name] = { signature: step.signature, targets: step.targets };
                    cache?.store(step, out);
                } else {
                    remove(step.targets);
                }
                if (Date.now() - lastSaveTime > 500) save();
                doneCount++;
                if (Date.now() - lastLogTime > 10_000) {
                    log(`content: ${doneCount} of ${toRun.length} steps`);
                    lastLogTime = Date.now();
                }
            },
        });
    save();
    cache?.trim();
    log(`content: ${toRun.length} of ${steps.length} steps run in ${((Date.now() - startTime) / 1000).toFixed(1)} s`);
    return mistakes;
}

/// Ends the program with a message if there is an unknown option.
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
        .catch(error => errorLines(error, content, 'content'));
    for (const line of new Set(mistakes)) console.error(line);
    process.exitCode = mistakes.length ? 1 : 0;
}
