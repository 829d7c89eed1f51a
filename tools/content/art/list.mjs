// content/atlases.json: which pictures go into which atlas, and which are files of their own.
import fs from 'fs';
import path from 'path';
import { WORLDS } from '../levels/world.mjs';
import { lineAt, Mistake, readJson } from '../mistake.mjs';

/// The names of all pictures below a folder of content/art.
export function picturesIn(art, folder = '') {
    const place = path.join(art, folder);
    if (!fs.existsSync(place)) return [];
    return fs.readdirSync(place, { withFileTypes: true }).flatMap(entry => {
        const name = path.posix.join(folder, entry.name);
        return entry.isDirectory() ? picturesIn(art, name) : name.endsWith('.svg') ? [name.slice(0, -4)] : [];
    }).sort();
}

/// What a word of the list stands for. `letters` tells how closely: "panels/mascot1" does so closer than "panels/mascot*",
/// and that closer than "panels/".
function read(word, numbers = {}) {
    const letters = word.replace(/\*|{\w+}/g, '').length;
    if (letters === word.length && !word.endsWith('/')) return { word, letters, fit: name => name === word && [name] };
    const anyOf = (_, kind) => `(?:${[numbers[kind]].flat().join('|')})`;
    const pattern = word.replace('.', '\\.').replace('*', '([^/]*)').replace(/{(\w+)}/g, anyOf);
    const whole = new RegExp(`^${pattern}${word.endsWith('/') ? '' : '$'}`);
    return { word, letters, fit: name => whole.exec(name) };
}

/// Gives each picture to the entry whose words name it most closely: entries with { …, pictures: [{ name, star }] }, `star`
/// being what stands for a *. A word that names nothing goes to `tell`.
function share(pictures, entries, tell) {
    const shares = entries.map(entry => ({ ...entry, pictures: [] }));
    const words = shares.flatMap(entry => entry.words.map(word => ({ ...word, entry }))), used = new Set();
    for (const name of pictures) {
        const fitting = words.filter(word => (word.found = word.fit(name)));
        const closest = Math.max(...fitting.map(word => word.letters));
        for (const { found, letters, entry } of fitting) if (letters === closest) entry.pictures.push({ name, star: found[1] });
        for (const { word } of fitting) used.add(word);
    }
    for (const { word } of words) if (!used.has(word)) tell(word);
    return shares;
}

/// { atlases: [{ name, scale, pictures }], files: [{ target, scale, picture }] }, and `mistake(word, text)`, which knows
/// the word's line.
export function readList(content) {
    const file = path.join(content, 'atlases.json'), pictures = picturesIn(path.join(content, 'art')), mistakes = [];
    const { atlases = {}, files = {} } = fs.existsSync(file) ? readJson(file) : {}, text = fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : '';
    const mistake = (word, what) => new Mistake(file, lineAt(text, Math.max(0, text.indexOf(`"${word}"`))), `"${word}" ${what}`);
    const tell = word => mistakes.push(mistake(word, /[*/]/.test(word.at(-1)) ? 'holds no picture; draw one there or correct the name'
        : `is no picture; draw content/art/${word}.svg or correct the name`));

    const pages = Object.entries(atlases).flatMap(([name, { scale = 2, pictures: words }]) => // one for each world where it says so
        (name.includes('{world}') ? WORLDS : [{}]).map(numbers => (
            { name: name.replace('{world}', numbers.world), scale, words: words.map(word => read(word, numbers)) })));
    const single = Object.entries(files).map(([target, { picture, scale = 1 }]) => ({ target, scale, words: [read(picture)] }));
    const list = {
        atlases: share(pictures, pages, tell).map(atlas => ({ ...atlas, pictures: atlas.pictures.map(({ name }) => name) })),
        files: share(pictures, single, tell).flatMap(({ target, scale, pictures: found }) =>
            found.map(({ name, star }) => ({ target: target.replace('*', star), scale, picture: name }))),
    };
    if (mistakes.length) throw new AggregateError(mistakes);
    return { ...list, mistake };
}
