// Sounds and music, from the scores in content/sound. To hear one while writing it:
//   node tools/content/sound.mjs content/sound/match.score [FOLDER]

import fs from 'fs';
import path from 'path';
import { execFileSync } from 'child_process';
import { fileURLToPath } from 'url';
import { linesOf, Mistake } from './mistake.mjs';
import { renderScore } from './sound/render.mjs';
import { headOf } from './sound/score.mjs';

const LIBRARY = 'assets/sounds/SoundsM.zip';

const scoresIn = content => {
    const folder = path.join(content, 'sound');
    const names = fs.existsSync(folder) ? fs.readdirSync(folder).sort() : [];
    return names.filter(name => name.endsWith('.score')).map(name => path.join(folder, name));
};

/// Music is streamed. The library's short sounds are WAV, ready as they are; its voices and fanfares, much longer
/// and one for each world, are MP3: a tenth of the size for two milliseconds of decoding each.
function targetOf(kind, name) {
    if (kind === 'music') return `assets/sounds/music/${name}.mp3`;
    return `parts/sounds/${name}.${kind === 'voice' || kind === 'fanfare' ? 'mp3' : 'wav'}`;
}

function scoreStep(file) {
    const { kind, makes } = headOf(file);
    return {
        name: `sound ${path.basename(file, '.score')}`,
        sources: [file],
        targets: makes.map(name => targetOf(kind, name)),
        make: out => renderScore(file, name => path.join(out, targetOf(kind, name))),
    };
}

/// All effects in one file, so that the game opens one.
function libraryStep(sounds) {
    return {
        name: 'sound library',
        sources: [],
        uses: sounds,
        targets: [LIBRARY],
        make: async out => {
            const [zip, files] = [path.join(out, LIBRARY), sounds.map(sound => path.join(out, sound))];
            fs.rmSync(zip, { force: true });
            for (const file of files) fs.utimesSync(file, 1e9, 1e9); // the same zip from the same sounds
            execFileSync('zip', ['-0jXq', zip, ...files], { env: { ...process.env, TZ: 'UTC' } });
        },
    };
}

/// Two scores that make the same sound are a mistake.
function checkNames(files) {
    const [makers, mistakes] = [new Map(), []];
    for (const file of files)
        for (const name of headOf(file).makes) {
            if (makers.has(name)) mistakes.push(new Mistake(file, 0, `"${name}" is made by ${makers.get(name)}, too; give it another name`));
            makers.set(name, path.basename(file));
        }
    if (mistakes.length) throw new AggregateError(mistakes);
}

/// At which volume each effect plays, and whether only once at a time. The takes of a sound are one effect.
function catalogue(files) {
    const effects = files.map(headOf).filter(({ kind }) => kind !== 'music');
    return Object.fromEntries(effects.flatMap(({ makes, volume, once }) =>
        makes.map(name => [name.replace(/~\d+$/, ''), { volume, synch: once }])));
}

function catalogueStep(files) {
    const target = 'parts/data/SOUNDS.json';
    return {
        name: 'sound catalogue',
        sources: files,
        targets: [target],
        make: async out => fs.writeFileSync(path.join(out, target), JSON.stringify(catalogue(files))),
    };
}

export function steps(content) {
    const files = scoresIn(content);
    checkNames(files);
    const scores = files.map(scoreStep);
    const sounds = scores.flatMap(step => step.targets).filter(target => target.startsWith('parts/'));
    return [...scores, ...(sounds.length ? [libraryStep(sounds), catalogueStep(files)] : [])];
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
    const [file, folder = '.'] = process.argv.slice(2);
    if (!file) throw Error('name a score');
    fs.mkdirSync(folder, { recursive: true });
    try {
        await renderScore(file, name => path.join(folder, `${name}.${headOf(file).kind === 'music' ? 'mp3' : 'wav'}`), console.log);
    } catch (error) {
        for (const line of linesOf(error, path.join(file, '../..'), 'sound')) console.error(line);
        process.exit(1);
    }
}
