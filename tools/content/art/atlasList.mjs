// Reads content/atlases.json, which says which pictures go into which atlas, and which become files of their own.
import fs from 'fs';
import path from 'path';
import { WORLDS } from '../levels/world.mjs';
import { lineAt, Mistake, readJson } from '../mistake.mjs';

/// The names of all pictures below a folder of content/art.
export function picturesIn(art, folder = '') {
    const directory = path.join(art, folder);
    if (!fs.existsSync(directory)) return [];
    return fs.readdirSync(directory, { withFileTypes: true }).flatMap(entry => {
        const name = path.posix.join(folder, entry.name);
        return entry.isDirectory() ? picturesIn(art, name) : name.endsWith('.svg') ? [name.slice(0, -4)] : [];
    }).sort();
}

/// Prepares a pattern of atlases.json: a picture's name, a beginning such as "tip*", or a folder such as "panels/".
/// `match(name)` says whether it includes a picture. The pattern with more `letters` wins: "panels/mascot1" before
/// "panels/mascot*" before "panels/". `numbers` replace {world}, {gate} and {house}.
function parsePattern(pattern, numbers = {}) {
    const letters = pattern.replace(/\*|{\w+}/g, '').length;
    if (letters === pattern.length && !pattern.endsWith('/'))
        return { pattern, letters, match: name => name === pattern && [name] };
    const anyOf = (_, kind) => `(?:${[numbers[kind]].flat().join('|')})`;
    const source = pattern.replace('.', '\\.').replace('*', '([^/]*)').replace(/{(\w+)}/g, anyOf);
    const expression = new RegExp(`^${source}${pattern.endsWith('/') ? '' : '$'}`);
    return { pattern, letters, match: name => expression.exec(name) };
}

/// Gives each picture to the entry with the most exact pattern for it. Returns the entries with
/// { …, pictures: [{ name, star }] }, in which `star` is the text that * stands for. Patterns without any picture are
/// passed to `reportUnused`.
function assignPictures(pictures, entries, reportUnused) {
    const results = entries.map(entry => ({ ...entry, pictures: [] })), used = new Set();
    const patterns = results.flatMap(entry => entry.patterns.map(pattern => ({ ...pattern, entry })));
    for (const name of pictures) {
        const matching = patterns.filter(pattern => (pattern.found = pattern.match(name)));
        const most = Math.max(...matching.map(({ letters }) => letters));
        for (const { found, letters, entry } of matching) if (letters === most) entry.pictures.push({ name, star: found[1] });
        for (const { pattern } of matching) used.add(pattern);
    }
    for (const { pattern } of patterns) if (!used.has(pattern)) reportUnused(pattern);
    return results;
}

/// Returns { atlases: [{ name, scale, pictures }], files: [{ target, scale, picture }], mistake }. `mistake(text, what)`
/// creates a mistake for the line with this text.
export function readAtlasList(content) {
    const file = path.join(content, 'atlases.json'), pictures = picturesIn(path.join(content, 'art')), mistakes = [];
    const { atlases = {}, files = {} } = fs.existsSync(file) ? readJson(file) : {}, source = fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : '';
    const mistake = (text, what) => new Mistake(file, lineAt(source, Math.max(0, source.indexOf(`"${text}"`))), `"${text}" ${what}`);
    const reportUnused = pattern => mistakes.push(mistake(pattern, /[*/]/.test(pattern.at(-1))
        ? 'holds no picture; draw one there or correct the name' : `is no picture; draw content/art/${pattern}.svg or correct the name`));

    // "zone{world}" stands for an atlas of each world
    const atlasEntries = Object.entries(atlases).flatMap(([name, { scale = 2, pictures: patterns }]) =>
        (name.includes('{world}') ? WORLDS : [{}]).map(numbers => (
            { name: name.replace('{world}', numbers.world), scale, patterns: patterns.map(pattern => parsePattern(pattern, numbers)) })));
    const fileEntries = Object.entries(files).map(([target, { picture, scale = 1 }]) => ({ target, scale, patterns: [parsePattern(picture)] }));
    const list = {
        atlases: assignPictures(pictures, atlasEntries, reportUnused)
            .map(({ name, scale, pictures: found }) => ({ name, scale, pictures: found.map(picture => picture.name) })),
        files: assignPictures(pictures, fileEntries, reportUnused).flatMap(({ target, scale, pictures: found }) =>
            found.map(({ name, star }) => ({ target: target.replace('*', star), scale, picture: name }))),
    };
    if (mistakes.length) throw new AggregateError(mistakes);
    return { ...list, mistake };
}
