// Mixes the parts of a score and brings the sound to the loudness of its kind.

import fs from 'fs';
import os from 'os';
import path from 'path';
import { execFileSync } from 'child_process';
import { checkSize, lineAt, Mistake } from '../mistake.mjs';
import { LEAD_TIME, LOUDNESS, playParts } from './instruments.mjs';
import { SAMPLE_RATE, loudness, peakOf, reverb, encodeWav } from './samples.mjs';
import { notesOf, readScore } from './score.mjs';

const fadeTimeOf = score => (isStereo(score) ? 5 : 2); // seconds after the last bar, in which the notes fade out

const factorOfDecibels = level => 10 ** (level / 20);

/// A generator of random numbers that gives the same ones in every build, so that the sound stays the same.
const randomFrom = seed => () => (seed = (seed * 48271) % 2147483647) / 2147483647;

async function mixParts(score, notes, size, random, folder) {
    const [mix, echo] = [new Float32Array(size), new Float32Array(size)];
    const parts = Object.values(score.parts);
    const sounds = await playParts(parts.map(part => [part, notes.filter(note => note.part === part)]), size, random, folder);
    parts.forEach((part, number) => {
        const sound = sounds[number], sides = [-1, 1].map(side => factorOfDecibels(part.gain) * Math.min(1, 1 + (side * part.pan) / 100));
        for (let i = 0; i < size; i++) {
            mix[i] += sound[i] * sides[i % 2];
            echo[i] += (sound[i] * sides[i % 2] * part.room) / 100;
        }
    });
    reverb(echo, score.room).forEach((value, i) => (mix[i] += value));
    return mix;
}

/// Makes a loop: notes that still sound at the end are added to the beginning.
function makeLoop(samples, first, seconds) {
    const loop = new Float32Array(2 * Math.round(seconds * SAMPLE_RATE));
    for (let i = 0; i < samples.length; i++) loop[(i - first + loop.length) % loop.length] += samples[i];
    return loop;
}

/// Cuts off the silence at both ends, and fades the sound out.
function trim(samples, first, milliseconds = 99000) {
    const quiet = peakOf(samples) / 1000;
    const end = Math.min(samples.findLastIndex(value => Math.abs(value) > quiet), first + 2 * Math.round((SAMPLE_RATE * milliseconds) / 1000));
    const out = samples.slice(first, end - (end % 2));
    for (let i = 1; i < out.length / 6; i++) out[out.length - i] *= (6 * i) / out.length;
    return out;
}

async function render(score, variant, folder) {
    const random = randomFrom(variant + 1);
    const { notes, seconds } = notesOf(score, variant, random);
    const mix = await mixParts(score, notes, 2 * Math.ceil((LEAD_TIME + seconds + fadeTimeOf(score)) * SAMPLE_RATE), random, folder);
    const first = 2 * Math.round(LEAD_TIME * SAMPLE_RATE);
    const out = score.kind === 'music' ? makeLoop(mix, first, seconds) : trim(mix, first, score.length);
    if (!isStereo(score)) for (let i = 0; i < out.length; i += 2) out[i] = out[i + 1] = (out[i] + out[i + 1]) / 2;
    const gain = factorOfDecibels((score.loud ?? LOUDNESS[score.kind]) - loudness(out, score.kind === 'music')) / score.volume;
    // a limiter: values below -4.4 dB stay unchanged, louder ones are reduced to -1.5 dB at most
    return out.map(value => {
        const over = Math.abs(value * gain) - 0.6;
        return over < 0 ? value * gain : Math.sign(value) * (0.6 + 0.24 * Math.tanh(over / 0.24));
    });
}

const isStereo = score => ['music', 'fanfare'].includes(score.kind);

function write(samples, score, file) {
    const sound = encodeWav(samples, isStereo(score));
    if (file.endsWith('.wav')) return fs.writeFileSync(file, sound);
    // lame writes into the file how much silence it has added. The player cuts it off again, so that music loops
    // without a gap.
    execFileSync('lame', ['--quiet', '-b', isStereo(score) ? '112' : '64', '-', file], { input: sound });
    const made = fs.readFileSync(file), tag = made.indexOf('Info');
    // lame also writes the correct length into the file
    checkSize(file, tag < 0 ? Infinity : made.readUInt32BE(tag + 12));
}

function throwSilent(file) {
    const text = fs.readFileSync(file, 'utf8'), line = lineAt(text, Math.max(0, text.search(/^length\b/m)));
    throw new Mistake(file, line, 'the sound is silent; write a longer "length", or notes that begin sooner');
}

/// Makes the sounds of a score. `fileOf(name)` returns the file for each sound, which becomes WAV or MP3 by its ending.
export async function renderScore(file, fileOf, log = () => {}) {
    const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'score-'));
    try {
        const score = readScore(file);
        for (const [variant, name] of score.makes.entries()) {
            const sound = await render(score, variant, folder);
            if (!(peakOf(sound) > 0)) throwSilent(file);
            write(sound, score, fileOf(name));
            log(`${name}: ${(sound.length / 2 / SAMPLE_RATE).toFixed(2)} s, peak ${(20 * Math.log10(peakOf(sound))).toFixed(1)} dB`);
        }
    } finally {
        fs.rmSync(folder, { recursive: true });
    }
}
