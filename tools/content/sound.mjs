// Makes sounds and music from the scores in content/sound. To hear one while writing it:
//   node tools/content/sound.mjs content/sound/match.score [FOLDER]

import fs from 'fs';
import path from 'path';
import { execFileSync } from 'child_process';
import { fileURLToPath } from 'url';
import { errorLines, Mistake } from './mistake.mjs';
import { renderScore } from './sound/render.mjs';
import { readHeader } from './sound/score.mjs';

const SOUND_LIBRARY = 'assets/sounds/SoundsM.zip';

const scoresIn = content => {
    const folder = path.join(content, 'sound');
    const names = fs.existsSync(folder) ? fs.readdirSync(folder).sort() : [];
    return names.filter(name => name.endsWith('.score')).map(name => path.join(folder, name));
};

/// Music is MP3, since the game streams it. Short sounds are WAV, which needs no decoding. Voices and fanfares are
/// long, and there is one for each world, so they are MP3: a tenth of the size for two milliseconds of decoding.
function targetOf(kind, name) {
    if (kind === 'music') return `assets/sounds/music/${name}.mp3`;
    return `parts/sounds/${name}.${kind === 'voice' || kind === 'fanfare' ? 'mp3' : 'wav'}`;
}

function scoreStep(file) {
    const { kind, makes } = readHeader(file);
    return {
        name: `sound ${path.basename(file, '.score')}`,
        sources: [file],
        targets: makes.map(name => targetOf(kind, name)),
        make: out => renderScore(file, name => path.join(out, targetOf(kind, name))),
    };
}

/// Packs all sounds except music into one file, since the game loads that faster than many files.
function libraryStep(sounds) {
    return {
        name: 'sound library',
        sources: [],
        uses: sounds,
        targets: [SOUND_LIBRARY],
        make: async out => {
            const [zip, files] = [path.join(out, SOUND_LIBRARY), sounds.map(sound => path.join(out, sound))];
            fs.rmSync(zip, { force: true });
            // a fixed date, so that the same sounds give the same file
            for (const file of files) fs.utimesSync(file, 1e9, 1e9);
            execFileSync('zip', ['-0jXq', zip, ...files], { env: { ...process.env, TZ: 'UTC' } });
        },
    };
}

/// Throws a mistake if two scores make the same sound.
function checkNames(files) {
    const [scoreOfSound, mistakes] = [new Map(), []];
    for (const file of files)
        for (const name of readHeader(file).makes) {
            if (scoreOfSound.has(name)) mistakes.push(new Mistake(file, 0, `"${name}" is made by ${scoreOfSound.get(name)}, too; give it another name`));
            scoreOfSound.set(name, path.basename(file));
        }
    if (mistakes.length) throw new AggregateError(mistakes);
}

/// Makes the table SOUNDS: the volume of each sound, and whether it plays only once at a time. Variants such as "tap~1"
/// and "tap~2" are one sound.
function makeSoundsTable(files) {
    const effects = files.map(readHeader).filter(({ kind }) => kind !== 'music');
    return Object.fromEntries(effects.flatMap(({ makes, volume, once }) =>
        makes.map(name => [name.replace(/~\d+$/, ''), { volume, synch: once }])));
}

function soundsTableStep(files) {
    const target = 'parts/data/SOUNDS.json';
    return {
        name: 'sound catalogue',
        sources: files,
        targets: [target],
        make: async out => fs.writeFileSync(path.join(out, target), JSON.stringify(makeSoundsTable(files))),
    };
}

export function steps(content) {
    const files = scoresIn(content);
    checkNames(files);
    const scores = files.map(scoreStep);
    const sounds = scores.flatMap(step => step.targets).filter(target => target.startsWith('parts/'));
    return [...scores, ...(sounds.length ? [libraryStep(sounds), soundsTableStep(files)] : [])];
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
    const [file, folder = '.'] = process.argv.slice(2);
    if (!file) throw Error('write the name of a score behind the command');
    fs.mkdirSync(folder, { recursive: true });
    try {
        await renderScore(file, name => path.join(folder, `${name}.${readHeader(file).kind === 'music' ? 'mp3' : 'wav'}`), console.log);
    } catch (error) {
        for (const line of errorLines(error, path.join(file, '../..'), 'sound')) console.error(line);
        process.exit(1);
    }
}
