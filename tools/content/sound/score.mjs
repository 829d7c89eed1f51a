// Reads scores and calculates the times of their notes. content/sound/FORMAT.md tells how scores are written.

import fs from 'fs';
import path from 'path';
import { Mistake } from '../mistake.mjs';
import { LOUDNESS, isInstrument } from './instruments.mjs';

const CHORDS = {
    '': [0, 4, 7], m: [0, 3, 7], sus: [0, 5, 7], sus2: [0, 2, 7], add9: [0, 2, 4, 7], 69: [0, 2, 4, 7, 9],
    m7: [0, 3, 7, 10], maj7: [0, 4, 7, 11], maj9: [0, 2, 4, 7, 11], '7sus': [0, 5, 7, 10], '9sus': [0, 2, 5, 7, 10],
};
const PART_DEFAULTS = { gain: 0, pan: 0, room: 0, from: 'a3', strum: 0, early: 0, ring: 0, sing: 0, lowpass: 0, highpass: 0 };
/// The numbers in the header of a score: minimum, maximum, unit.
const HEADER_NUMBERS = {
    tempo: [20, 300, 'beats a minute'], beats: [1, 16, 'a bar'], bar: [20, 20000, 'milliseconds'], length: [20, 60000, 'milliseconds'],
    loud: [-50, -10, 'LUFS'], volume: [0.05, 1, 'of the full volume'],
};

const fail = text => {
    throw Error(text);
};
const numberOf = (word, name) => (word && isFinite(word) ? Number(word) : fail(`"${name}" wants a number, not "${word ?? ''}"`));
function headerNumberOf(word, name) {
    const value = numberOf(word, name), [from, to, unit] = HEADER_NUMBERS[name];
    return value >= from && value <= to ? value : fail(`"${name}" can't be ${word}; write ${from} to ${to} (${unit})`);
}

function pitchOf(name) {
    const [, letter, sign, octave] = /^([a-g])([#b]?)(\d)$/.exec(name) ?? fail(`"${name}" is no note; write one like a4, f#5 or bb3`);
    return 12 * (+octave + 1) + { c: 0, d: 2, e: 4, f: 5, g: 7, a: 9, b: 11 }[letter] + { '#': 1, b: -1, '': 0 }[sign];
}

function chordOf(name) {
    const [, root, kind, bass = root] =
        /^([A-G][#b]?)([a-z0-9]*)(?:\/([A-G][#b]?))?$/.exec(name) ?? fail(`"${name}" is no chord; write one like Bm7 or D/F#`);
    const tone = letter => pitchOf(letter.toLowerCase() + 4) % 12;
    const steps = CHORDS[kind] ?? fail(`there is no chord "${name}"; after ${root} comes nothing or one of: ${Object.keys(CHORDS).join(' ').trim()}`);
    return { tones: steps.map(step => (tone(root) + step) % 12), root: tone(bass) };
}

/// Splits a bar into words. Words in [ ] become a list, which takes the time of one word.
function barOf(text) {
    const open = [[]];
    for (const word of text.match(/[[\]]|[^\s[\]]+/g) ?? []) {
        if (word === '[') open.push([]);
        else if (word !== ']') open.at(-1).push(word);
        else if (open.length > 1) open.at(-2).push(open.pop());
        else fail('a "]" stands without its "["');
    }
    if (open.length > 1) fail('a "[" is never closed; add its "]"');
    if (!open[0].length) fail('a bar is empty; write "." for silence');
    return open[0];
}

function partOf([name, sound, ...options]) {
    if (!isInstrument(sound)) fail(`"${sound ?? ''}" is no instrument; content/sound/FORMAT.md lists them`);
    const part = { name, sound, ...PART_DEFAULTS };
    for (let i = 0; i < options.length; i += 2) {
        const [option, value] = [options[i], options[i + 1]];
        if (!(option in PART_DEFAULTS)) fail(`a part has no "${option}"; it can have: ${Object.keys(PART_DEFAULTS).join(' ')}`);
        part[option] = option === 'from' ? (pitchOf(value), value) : numberOf(value, option);
    }
    return part;
}

/// Reads what the build steps need to know about a score, without its notes.
export function readHeader(file) {
    const text = fs.readFileSync(file, 'utf8');
    const words = name => new RegExp(`^${name}[ \\t]+([^#\\n]+)`, 'm').exec(text)?.[1].trim().split(/\s+/);
    return {
        kind: words('kind')?.[0] ?? 'touch',
        makes: words('makes') ?? [path.basename(file, '.score')],
        volume: Number(words('volume')?.[0] ?? 1),
        once: /^once\b/m.test(text),
    };
}

/// Collects the mistakes of one score, each only once.
class Mistakes {
    #found = new Map();
    constructor(file) {
        this.file = file;
    }
    /// Runs `action` for a line of the file. If it throws, the mistake is noted for this line, and reading continues.
    at(line, action) {
        try {
            return action();
        } catch (error) {
            this.#found.set(`${line} ${error.message}`, new Mistake(this.file, line, error.message));
        }
    }
    throwAll() {
        if (this.#found.size) throw new AggregateError([...this.#found.values()]);
    }
}

export function readScore(file) {
    const score = { kind: 'touch', beats: 4, volume: 1, room: [50, 50, 60], makes: [path.basename(file, '.score')], parts: {}, sections: {} };
    const mistakes = new Mistakes(file);
    const seen = new Set();
    let section;
    const readBars = (line, number) => {
        const [title, ...bars] = line.split('|');
        const name = title.replace('*', '').trim();
        if (name !== 'chords' && !(name in score.parts)) fail(`there is no part "${name}"; write a line "part ${name} …" above`);
        if (bars.at(-1).trim()) fail('the last bar is not closed; end the line with "|"');
        section ??= score.sections.all = {};
        section[name] ??= { name, line: number, repeats: title.includes('*'), bars: [] };
        section[name].bars.push(...bars.slice(0, -1).map(bar => ({ words: barOf(bar), line: number })));
    };
    const readWord = ([word, ...rest]) => {
        const name = ['part', 'section'].includes(word) ? `${word} ${rest[0]}` : word;
        if (seen.has(name)) fail(`"${name}" stands here a second time; remove one of them`);
        seen.add(name);
        if (word === 'section') section = score.sections[rest[0]] = {};
        else if (word === 'part') {
            score.parts[rest[0]] = null; // the part is known even if the rest of the line is wrong
            score.parts[rest[0]] = partOf(rest);
        }
        else if (word === 'kind') score.kind = rest[0] in LOUDNESS ? rest[0] : fail(`there is no kind "${rest[0]}"; choose one of: ${Object.keys(LOUDNESS).join(' ')}`);
        else if (word === 'room') score.room = rest.map(value => numberOf(value, word));
        else if (word === 'play' || word === 'makes') score[word] = rest;
        else if (word === 'once') score.once = true;
        else if (word in HEADER_NUMBERS) score[word] = headerNumberOf(rest[0], word);
        else fail(`"${word}" means nothing here; content/sound/FORMAT.md lists the words that can stand here`);
    };
    fs.readFileSync(file, 'utf8').split('\n').forEach((text, index) => {
        const line = text.replace(/(^|\s)#.*/, '').trim();
        if (line) mistakes.at(index + 1, () => (line.includes('|') ? readBars(line, index + 1) : readWord(line.split(/\s+/))));
    });
    mistakes.throwAll();
    mistakes.at(0, () => score.bar || score.tempo || fail('the speed is missing; add a line "tempo 90" or "bar 300"'));
    mistakes.at(0, () => Object.keys(score.sections).length || fail('there are no notes; add a line "PART | a4 b4 |"'));
    for (const title of score.play ?? [])
        mistakes.at(0, () => score.sections[title] || fail(`"play" names the section "${title}", which does not exist`));
    mistakes.throwAll();
    score.mistakes = mistakes;
    return score;
}

/// Calls `put` for each word of a bar with its start and duration. All words have the same duration.
const layOutWords = (words, start, span, put) =>
    words.forEach((word, i) => {
        const [from, step] = [start + (i * span) / words.length, span / words.length];
        Array.isArray(word) ? layOutWords(word, from, step, put) : put(word, from, step);
    });

/// Returns all notes of one sound of the score, with `start` and `length` in seconds. `variant` is the index of the
/// sound.
export function notesOf(score, variant, random) {
    const [notes, soundName, { mistakes }] = [[], score.makes[variant], score];
    const bar = score.bar / 1000 || (score.beats * 60) / score.tempo;
    let now = 0;
    for (const title of soundName in score.sections ? [soundName] : (score.play ?? Object.keys(score.sections))) {
        const { chords: chordRow, ...rows } = score.sections[title];
        const bars = Math.max(...Object.values(rows).map(row => row.bars.length));
        const each = ({ name, line, repeats, bars: written }, put) => {
            if (repeats ? bars % written.length : bars !== written.length)
                return mistakes.at(line, () => fail(`"${name}" has ${written.length} bars, but the section has ${bars}; make them equal`));
            for (let i = 0; i < bars; i++) {
                const { words, line } = written[i % written.length];
                mistakes.at(line, () => layOutWords(words, now + i * bar, bar, put));
            }
        };
        const chords = [];
        if (chordRow) each(chordRow, (word, start) => word === '-' || chords.push({ ...chordOf(word), start }));
        const pitchAt = (word, start, part) => {
            if (!/^[r\d]$/.test(word)) return pitchOf(word);
            const chord = chords.findLast(c => c.start < start + 0.001) ?? fail(`"${word}" is a tone of a chord; add a line "chords"`);
            const fits = pitch => (word === 'r' ? pitch % 12 === chord.root : chord.tones.includes(pitch % 12));
            return [...Array(60).keys()].map(i => pitchOf(part.from) + i).filter(fits)[word === 'r' ? 0 : word - 1];
        };
        for (const row of Object.values(rows)) {
            const part = score.parts[row.name];
            let held = [];
            each(row, (choices, start, span) => {
                const word = choices.split('/')[variant % choices.split('/').length];
                if (word === '-') return held.forEach(note => (note.length += span));
                held = word === '.' ? [] : word.split('+').map((text, i) => {
                    const [, name, to = name, mark] =
                        /^([^>!?]+)>?([^!?]+)?([!?]?)$/.exec(text) ?? fail(`"${text}" is no note; write one like a4, a4! or a5>d6`);
                    const pitch = pitchAt(name, start, part);
                    // small random deviations sound like a musician
                    const deviation = score.kind === 'music' ? random() - 0.5 : 0;
                    const beat = deviation ? (((start - now) / bar) * score.beats) % score.beats : 1;
                    const accent = { '!': 16, '?': -22, '': 0 }[mark] + (beat < 0.02 ? 5 : beat % 1 < 0.02 ? 0 : -5);
                    return {
                        part, pitch, to: pitchAt(to, start, part), length: span,
                        force: 84 + accent + (pitch - 69) / 4 + deviation * 8,
                        start: start + deviation * 0.012 + (i * part.strum) / 1000,
                    };
                });
                notes.push(...held);
            });
        }
        now += bars * bar;
    }
    mistakes.throwAll();
    return { notes, seconds: now };
}
