// Plays the instruments: programs of the sound font, and sounds that are calculated.

import fs from 'fs';
import path from 'path';
import { execFile, execFileSync } from 'child_process';
import { promisify } from 'util';
import { checkSize } from '../mistake.mjs';
import { SAMPLE_RATE, filter, floatsOf, highpass, lowpass } from './samples.mjs';

/// Seconds of silence before the first beat, for instruments that start early.
export const LEAD_TIME = 0.4;

/// The loudness of each kind of sound in the game, in LUFS: the average of music, the loudest 0.4 seconds of all
/// others.
export const LOUDNESS = { music: -21, fanfare: -17, voice: -21, answer: -24, touch: -29, trail: -33 };

/// The tones of struck materials: multiple of the pitch, strength, seconds until the tone is 60 dB quieter. `blow` is
/// the strength of the noise at the beginning.
const MATERIALS = {
    porcelain: { blow: 0.3, tones: [[1, 1, 0.09], [1.83, 0.8, 0.08], [2.91, 0.6, 0.06], [4.3, 0.3, 0.04]] },
    bamboo: { blow: 0.12, tones: [[1, 1, 0.16], [2.4, 0.4, 0.07], [4.1, 0.16, 0.03]] },
    glass: { blow: 0.02, tones: [[1, 1, 1.1], [2.76, 0.22, 0.5], [5.4, 0.08, 0.25]] },
    gold: { blow: 0.05, tones: [[1, 1, 0.45], [1.51, 0.6, 0.35], [2.63, 0.35, 0.25], [3.9, 0.2, 0.15]] },
};

const isProgram = sound => /^\d+(\/\d+)?$/.test(sound) && parseInt(sound) >= 1 && parseInt(sound) <= 128;
export const isInstrument = sound => isProgram(sound) || sound in MATERIALS || sound === 'air' || sound === 'whistle';

let font;
const soundFont = () => (font ??= process.env.SOUNDFONT ?? /.*\.sf2/.exec(execFileSync('dpkg', ['-L', 'fluid-soundfont-gm']))[0]);

/// The MIDI events of a part: the time in milliseconds, then the bytes. They begin with a reset, since the parts are
/// played one after the other.
function eventsOf({ sound, early, ring, sing }, notes) {
    const [program, bank = 0] = sound.split('/');
    const events = [[0, 0xb0, 120, 0], [0, 0xb0, 121, 0], [0, 0xb0, 0, +bank], [0, 0xc0, program - 1]];
    for (const note of notes) {
        const again = notes.find(other => other.pitch === note.pitch && other.start > note.start + 0.01)?.start ?? Infinity;
        const start = (LEAD_TIME + note.start) * 1000 - early;
        const length = 1000 * Math.min(Math.max(note.length * 0.97, ring / 1000), again - note.start - 0.01);
        events.push([start, 0x90, note.pitch, note.force], [start + length, 0x80, note.pitch, 0]);
        for (let t = 0; sing && t < length; t += 40) // a held note grows louder, then quieter, and gets a vibrato
            events.push(
                [start + t, 0xb0, 11, 78 + 44 * Math.sin(Math.PI * (t / length) ** 0.6)],
                [start + t, 0xb0, 1, Math.min(sing, t / 15)],
            );
    }
    return events.map(event => event.map(Math.round)).sort((a, b) => a[0] - b[0] || a[1] - b[1]);
}

/// Encodes events as a MIDI file in which a tick is a millisecond.
function encodeMidi(events) {
    const track = events.flatMap(([time, ...event], i) => {
        const wait = time - (events[i - 1]?.[0] ?? 0);
        return [(wait >> 21) | 128, (wait >> 14) | 128, (wait >> 7) | 128, wait & 127, ...event];
    });
    const head = Buffer.from('MThd\0\0\0\x06\0\0\0\x01\x03\xe8MTrk\0\0\0\0\0\xff\x51\x03\x0f\x42\x40', 'latin1');
    head.writeUInt32BE(track.length + 11, 18);
    return Buffer.concat([head, Buffer.from(track), Buffer.from([0, 0xff, 0x2f, 0])]);
}

/// Milliseconds. The length of each part is a multiple of this, so that it has whole blocks of the synthesizer.
const BLOCK_LENGTH = 640;

/// Plays parts with the sound font. All parts are played one after the other in one run, since the synthesizer takes
/// long to start.
async function playWithSoundFont(parts, size, folder) {
    const span = Math.ceil(size / 2 / SAMPLE_RATE * 1000 / BLOCK_LENGTH) * BLOCK_LENGTH;
    const events = parts.flatMap(([part, notes], i) => eventsOf(part, notes).map(([time, ...event]) => [i * span + time, ...event]));
    const [score, file] = ['score.mid', 'score.raw'].map(name => path.join(folder, name));
    events.push([parts.length * span, 0xb0, 0, 0]);
    // sorted, since a long note may end after the next part has begun
    fs.writeFileSync(score, encodeMidi(events.sort((a, b) => a[0] - b[0])));
    const output = ['-niq', '-osynth.dynamic-sample-loading=1', '-oaudio.period-size=8192', '-R0', '-C0', '-g0.6', `-r${SAMPLE_RATE}`, '-Traw', '-Ofloat', `-F${file}`];
    await promisify(execFile)('fluidsynth', [...output, soundFont(), score]);
    const step = span / 1000 * SAMPLE_RATE * 2;
    checkSize(file, parts.length * step * Float32Array.BYTES_PER_ELEMENT);
    const all = floatsOf(fs.readFileSync(file));
    return parts.map((_, i) => all.subarray(i * step, i * step + size));
}

/// Calculates the sound of a part: a struck material, `air` (a whoosh) or a `whistle` (a bird).
function synthesize({ sound }, notes, size, random) {
    const out = new Float32Array(size);
    const material = MATERIALS[sound];
    for (const { start, pitch, to, force, length } of notes) {
        const count = (material ? Math.max(...material.tones.map(tone => tone[2])) : length) * SAMPLE_RATE;
        let [phase, low, band, value] = [0, 0, 0, 0];
        for (let i = 0; i < count; i++) {
            const [time, done] = [i / SAMPLE_RATE, i / count];
            const turn = (2 * Math.PI * 440 * 2 ** ((pitch + (to - pitch) * done - 69) / 12)) / SAMPLE_RATE;
            phase += turn;
            if (material) {
                value = material.blow * (random() * 2 - 1) * Math.exp(-900 * time);
                for (const [overtone, strength, fade] of material.tones)
                    value += strength * Math.sin(phase * overtone) * 10 ** ((-3 * time) / fade);
                value *= Math.min(1, time / 0.0008);
            } else if (sound === 'air') {
                band += turn * (random() * 2 - 1 - low - 0.5 * band);
                low += turn * band;
                value = band * Math.sin(Math.PI * done) ** 2;
            } else {
                value = Math.sin(phase) + 0.14 * Math.sin(2 * phase) + 0.05 * Math.sin(3 * phase);
                value *= Math.sin(Math.PI * done ** 0.7) ** 0.8;
            }
            for (const side of [0, 1]) out[2 * (Math.round((LEAD_TIME + start) * SAMPLE_RATE) + i) + side] += 0.25 * (force / 100) ** 2 * value;
        }
    }
    return out;
}

/// Returns the samples of each part, left and right in turn. `folder` is for temporary files.
export async function playParts(parts, size, random, folder) {
    const programs = parts.filter(([{ sound }]) => isProgram(sound));
    const played = programs.length ? await playWithSoundFont(programs, size, folder) : [];
    return parts.map(([part, notes]) => {
        const sound = isProgram(part.sound) ? played.shift() : synthesize(part, notes, size, random);
        if (part.highpass) filter(sound, highpass(part.highpass));
        if (part.lowpass) filter(sound, lowpass(part.lowpass));
        return sound;
    });
}
