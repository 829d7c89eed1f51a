// Packs the animations of content/clips. Each folder there becomes a bundle, which the game loads at once. Each JSON
// file in it is a timeline, each SVG file a picture. content/clips/FORMAT.md tells how they are written.
import fs from 'fs';
import os from 'os';
import path from 'path';
import { execFileSync } from 'child_process';
import { packPictures } from './art/packing.mjs';
import { encode } from './art/png.mjs';
import { Definitions, draw } from './art/svg.mjs';
import { FAMILIES } from './fonts.mjs';
import { WORLDS } from './levels/world.mjs';
import { lineAt, Mistake, readJson } from './mistake.mjs';

const SCALE = 2; // pixels for each stage unit

const EASES = ['linear', 'jump', 'bounceOut', 'bounceInOut', 'backIn', 'backOut',
    ...['quad', 'cubic', 'circ'].flatMap(name => [`${name}In`, `${name}Out`, `${name}InOut`])];
const KEYFRAME_WORDS = ['x', 'y', 'scale', 'scaleX', 'scaleY', 'turn', 'skewX', 'skewY', 'alpha', 'color'];
const TIMELINE_WORDS = ['about', 'frames', 'frameRate', 'bounds', 'labels', 'events', 'parts'];
const PART_WORDS = ['name', 'picture', 'text', 'font', 'size', 'width', 'height', 'outline', 'clip', 'locked', 'in', 'on', 'pivot',
    'copies', 'keys', ...KEYFRAME_WORDS];

/// Finds all mistakes in a timeline, each with its line.
class TimelineCheck {
    constructor({ timelines, files, drawings }, name) {
        const file = files[name], text = fs.readFileSync(file, 'utf8');
        Object.assign(this, { file, timeline: timelines[name], timelines, drawings, mistakes: [], text, searchStart: 0 });
    }

    /// Reports a mistake at the line where `word` appears first, from the part on that is being checked.
    report(word, text) {
        const found = this.text.indexOf(`"${word}"`, this.searchStart);
        this.mistakes.push(new Mistake(this.file, lineAt(this.text, found < 0 ? this.searchStart : found), text));
    }

    checkWords(object, known, what) {
        for (const word of Object.keys(object))
            if (!known.includes(word)) this.report(word, `${what} can't have "${word}"; it can have ${known.join(', ')}`);
    }

    isFrame(frame) {
        return Number.isInteger(frame) && frame >= 1 && frame <= this.timeline.frames;
    }

    run() {
        const { frames, frameRate = 30, labels = {}, events = {}, parts = [] } = this.timeline;
        this.checkWords(this.timeline, TIMELINE_WORDS, 'a timeline');
        if (!(Number.isInteger(frames) && frames >= 1 && frames <= 10000))
            this.report('frames', 'frames is the number of frames, from 1 to 10000');
        for (const [name, marked] of Object.entries({ ...labels, ...events }))
            if (![marked].flat().every(frame => this.isFrame(frame)))
                this.report(name, `"${name}" marks a frame that is not there; they go from 1 to ${frames}`);
        if (!(frameRate >= 1 && frameRate <= 60)) this.report('frameRate', 'frameRate is how many frames a second has, from 1 to 60');
        const names = new Map();
        for (const part of parts) {
            this.checkPart(part, names);
            names.set(part.name, part);
        }
        return this.mistakes;
    }

    checkPart(part, names) {
        const label = part.name ?? part.picture ?? part.clip ?? part.text;
        if (label) this.searchStart = Math.max(this.searchStart, this.text.indexOf(`"${label}"`, this.searchStart));
        this.checkWords(part, PART_WORDS, 'a part');
        if (part.picture && !this.drawings.get(part.picture).exists)
            this.report(part.picture, `there is no picture "${part.picture}"; draw ${part.picture}.svg beside this file or in content/art`);
        if (part.font && !(part.font in FAMILIES))
            this.report(part.font, `no font is called "${part.font}"; there are ${Object.keys(FAMILIES).join(', ')}`);
        for (const [word, count] of Object.entries({ pivot: 2, copies: 3 }))
            if (part[word] && part[word].length !== count) this.report(word, `${word} is a list of ${count} numbers`);
        if (part.clip && !this.timelines[part.clip])
            this.report(part.clip, `there is no timeline "${part.clip}"; write ${part.clip}.json beside this file`);
        if (part.in && !names.has(part.in)) this.report(part.in, `no part before this one is called "${part.in}"`);
        if (part.on && !(part.on.length === 2 && part.on.every(frame => this.isFrame(frame))))
            this.report('on', 'on names the first and the last frame on which the part is there: "on": [5, 12]');
        const frames = this.timelines[part.clip]?.frames, [first, end] = part.on ?? [];
        if (!part.locked && end - first === frames)
            this.report('on', `${part.clip} starts again on the last of these frames; it has ${frames}: "on": [${first}, ${end - 1}]`);
        let last = 0;
        for (const key of [{ ...part, frame: undefined }, ...(part.keys ?? [])]) {
            if (key.ease && !EASES.includes(key.ease)) this.report(key.ease, `no ease is called "${key.ease}"; there are ${EASES.join(', ')}`);
            if (key.color && !/^#[0-9A-Fa-f]{6}$/.test(key.color)) this.report(key.color, 'a color is written "#1FA6B4"');
            for (const word of KEYFRAME_WORDS.filter(word => word !== 'color' && word in key))
                if (typeof key[word] !== 'number' || (word === 'alpha' && !(key.alpha >= 0 && key.alpha <= 1)))
                    this.report(word, `${word} can't be ${JSON.stringify(key[word])}; write a number${word === 'alpha' ? ' from 0 to 1' : ''}`);
            if (key.frame === undefined) continue;
            this.checkWords(key, ['frame', 'ease', ...KEYFRAME_WORDS], 'a key');
            if (!this.isFrame(key.frame) || key.frame <= last)
                this.report('keys', `a key stands on frame ${key.frame}; keys follow each other on frames from 1 to ${this.timeline.frames}`);
            last = key.frame;
        }
    }
}

const attribute = (tag, name) => new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1];
const numbers = text => text.trim().split(/[\s,]+/).map(Number);
const groupOf = (svg, id) => new RegExp(`<g\\s[^>]*id="${id}"[^>]*>`).exec(svg)?.[0];

/// A picture of a bundle: a whole drawing, or one of its groups. "characters/kel#head" is the group "head", drawn
/// alone, at its position in the drawing.
class Drawing {
    constructor(name, folders, guide) {
        const [drawing, group] = name.split('#'), found = folders.map(folder => path.join(folder, `${drawing}.svg`));
        this.name = name;
        this.group = group;
        this.file = [...found, ...(drawing === 'guide' && guide ? [guide] : [])].find(file => fs.existsSync(file));
        this.svg = this.file ? fs.readFileSync(this.file, 'utf8') : '';
    }

    get exists() {
        return Boolean(this.file && (!this.group || groupOf(this.svg, this.group)));
    }

    /// The upper left corner of the picture in the drawing's coordinates: that of its viewBox.
    get origin() {
        return numbers(attribute(/<svg[^>]*>/.exec(this.svg)[0], 'viewBox') ?? '0 0').slice(0, 2);
    }

    get pivot() {
        const pivot = this.group && attribute(groupOf(this.svg, this.group), 'data-pivot');
        return pivot && numbers(pivot);
    }

    /// To draw one group alone, all other groups with a data-pivot are hidden; these are the ones that can move. The
    /// shadow of the whole drawing is left out.
    draw(definitions, out) {
        if (!this.group) return draw(this.file, SCALE, definitions, out);
        const alone = this.svg.replace(/<g\s[^>]*>/g, tag => {
            if (attribute(tag, 'id') === this.group) return tag.replace(/ display="none"/, '');
            if (tag.includes('data-pivot')) return tag.replace(/ display="none"/, '').replace('>', ' display="none">');
            return tag.replace(/ filter="url\(#shadow[^"]*"/, '');
        });
        return draw(this.file, SCALE, definitions, out, alone);
    }
}

function writeZip(target, files) {
    const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'clips-'));
    for (const [name, data] of Object.entries(files)) {
        fs.writeFileSync(path.join(folder, name), data);
        fs.utimesSync(path.join(folder, name), 1e9, 1e9); // a fixed date, so that the same content gives the same file
    }
    fs.rmSync(target, { force: true });
    execFileSync('zip', ['-q', '-X', '-9', path.resolve(target), ...Object.keys(files)], { cwd: folder, env: { ...process.env, TZ: 'UTC' } });
    fs.rmSync(folder, { recursive: true });
}

/// The timelines and pictures of a folder. Zone1 and LevelComplete1 serve all worlds: what the folder Zone7 does not
/// have is taken from Zone1, and the picture "guide" is the guide of world 7.
class Bundle {
    constructor(content, name) {
        const clips = path.join(content, 'clips'), [, kind, world] = /^(Zone|LevelComplete)(\d+)$/.exec(name) ?? [];
        const folderNames = world > 1 ? [name, `${kind}1`] : [name];
        this.folder = path.join(clips, folderNames.find(folder => fs.existsSync(path.join(clips, folder))));
        this.folders = folderNames.map(folder => path.join(clips, folder));
        Object.assign(this, { timelines: {}, files: {} });
        for (const folder of folderNames)
            for (const file of fs.existsSync(path.join(clips, folder)) ? fs.readdirSync(path.join(clips, folder)).sort() : [])
                if (file.endsWith('.json')) this.add(file === `${folder}.json` ? name : file.slice(0, -5), path.join(clips, folder, file));

        const parts = Object.values(this.timelines).flatMap(timeline => timeline.parts ?? []);
        const named = [...new Set(parts.map(part => part.picture).filter(Boolean))].sort();
        const guide = world && path.join(content, 'characters', `${readJson(path.join(content, 'characters', 'worlds.json'))[world - 1]}.svg`);
        const drawingFolders = [...this.folders, path.join(content, 'art')];
        this.drawings = new Map(named.map(picture => [picture, new Drawing(picture, drawingFolders, guide)]));
        this.parts = parts;
    }

    /// Adds a timeline and those of other bundles that it shows, such as "../Zone1/NearWing".
    add(name, file) {
        if (this.files[name] || !fs.existsSync(file)) return;
        this.files[name] = file;
        this.timelines[name] = readJson(file);
        for (const { clip } of this.timelines[name].parts ?? []) if (clip?.includes('/')) this.add(clip, path.join(this.folder, `${clip}.json`));
    }
}

function bundleStep(content, name) {
    const art = path.join(content, 'art'), definitions = new Definitions(art), bundle = new Bundle(content, name);
    const { timelines, files, drawings, parts, folder } = bundle, isEventClip = fs.existsSync(path.join(art, 'liveopsEx', `${name}Bg.svg`));
    const { sources, settings, uses } = definitions.stepInputs([...drawings.values()].map(drawing => drawing.svg).join('\n'));
    const target = `assets/graphics/mobile/${isEventClip ? 'liveopsEx' : 'animations'}/${name}.zip`;
    return {
        name: `clips ${name}`,
        sources: [...Object.values(files), ...[...drawings.values()].flatMap(({ file }) => file ?? []), ...sources],
        settings,
        uses,
        targets: [target],
        make: async out => {
            const mistakes = Object.keys(timelines).flatMap(clip => new TimelineCheck(bundle, clip).run());
            if (mistakes.length) throw new AggregateError(mistakes);
            const pictures = await Promise.all([...drawings.values()].map(async drawing => (
                { name: drawing.name, picture: await drawing.draw(definitions, out) })));
            const packed = pictures.length ? packPictures(pictures) : { places: {} };
            if (!packed) throw new Mistake(folder, 0, 'its pictures do not fit on one page of 2048 by 2048; draw them smaller and scale them up');
            for (const [picture, place] of Object.entries(packed.places)) Object.assign(place, { page: 0, origin: drawings.get(picture).origin });
            for (const part of parts) part.pivot ??= drawings.get(part.picture)?.pivot;
            writeZip(path.join(out, target), {
                'clips.json': JSON.stringify({ scale: SCALE, pages: packed.page ? ['0.png'] : [], pictures: packed.places, timelines }),
                ...(packed.page && { '0.png': encode(packed.page) }),
            });
        },
    };
}

export function steps(content) {
    const clips = path.join(content, 'clips');
    if (!fs.existsSync(clips)) return [];
    const folders = fs.readdirSync(clips, { withFileTypes: true }).filter(entry => entry.isDirectory()).map(entry => entry.name);
    const worldBundles = ['Zone', 'LevelComplete'].filter(kind => folders.includes(`${kind}1`)).flatMap(kind => WORLDS.map(({ world }) => kind + world));
    return [...new Set([...folders, ...worldBundles])].map(name => bundleStep(content, name));
}
