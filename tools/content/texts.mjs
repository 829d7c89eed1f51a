// All texts of the game: content/texts/LANGUAGE.tsv, one line a text. English comes first; its third column tells the
// translators where a text stands and how many letters fit. In the other files "yes" there means: equal to English,
// and meant so. What is not yet translated is shown in English.

import fs from 'fs';
import path from 'path';
import { lineAt, Mistake } from './mistake.mjs';

const LANGUAGES = ['en', 'es', 'de', 'fr', 'nl', 'it', 'pt', 'tr', 'el', 'sv', 'nb'];

/// Arguments (%0), line breaks (%n) and the word for a tap (|c), in an order that can be compared. Whether that word
/// begins with a capital (|C) is for each language to say.
const markersOf = text => (text.match(/%\d+|%n|\|[cC]/g) ?? []).map(marker => marker.toLowerCase()).sort().join(' ');

/// How many letters a player sees. What the game fills in counts as one.
const lengthOf = (text, tap) => [...text.replace(/%(\d+|n)/g, ' ').replace(/\|[cC]/g, tap)].length;
const roomIn = note => Number(note?.match(/^\w+ (\d+)/)?.[1] ?? Infinity);

/// What spreadsheets do to a table.
function checkFormat(file, table) {
    for (const [slip, text] of [
        [/^"|""|\t"[^"\t\n]*,[^"\t\n]*"(?=\t|\r?$)/m, 'quotation marks stand around texts; save the table as text with tabs, without quotes around its cells'],
        [/\uFFFD/, 'a letter is lost here; save the table as UTF-8'],
    ]) {
        const at = table.search(slip);
        if (at >= 0) throw new Mistake(file, lineAt(table, at), text);
    }
}

function readTexts(file, mistakes) {
    const texts = new Map(), table = fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : '';
    checkFormat(file, table);
    if (!table) mistakes.push(new Mistake(file, 0, 'this language is missing; begin it with a copy of en.tsv'));
    else
        table.split(/\r?\n/).forEach((row, index) => {
            if (index === 0 || !row) return; // the head, the end
            const [key, text, note] = row.split('\t');
            const tell = what => mistakes.push(new Mistake(file, index + 1, what));
            const [stranger] = /\\.?|[{}<]|%[a-mo-z]|\|(?!c)/i.exec(text) ?? [];
            if (!text) tell(`"${key}" has no text; write it behind a tab`);
            else if (stranger) tell(`"${key}" has a "${stranger}", which players would read; use %0, %n or |c`);
            else if (/^ | $/.test(text)) tell(`"${key}" begins or ends with a blank; remove it`);
            else if (texts.has(key)) tell(`"${key}" stands on line ${texts.get(key).line}, too; remove one of them`);
            texts.set(key, { text: text ?? '', note, line: index + 1 });
        });
    return texts;
}

/// Quotation marks and apostrophes are those of books, not those of a keyboard.
function checkMarks(file, texts, mistakes) {
    for (const [key, { text, line }] of texts)
        if (/["']/.test(text))
            mistakes.push(new Mistake(file, line, `"${key}" has a straight ${text.match(/["']/)[0]}; write the language’s own mark, such as “ ” or ’`));
}

function checkLengths(file, texts, english, mistakes) {
    const tap = texts.get('tap_key')?.text ?? '';
    for (const [key, { text, line }] of texts) {
        const length = lengthOf(text, tap), room = roomIn(english.get(key)?.note);
        if (length > room)
            mistakes.push(new Mistake(file, line, `"${key}" has ${length} letters, and ${room} fit; say it shorter`));
    }
}

/// Numbers look as the game's counters write them; within a Spanish sentence one of four digits stays whole, and everywhere a
/// year does.
function checkNumbers(file, texts, mistakes) {
    const separator = texts.get('digit_separator')?.text;
    if (!separator) return;
    const whole = path.basename(file) === 'es.tsv' ? 4 : 3;
    for (const { text, line } of texts.values())
        for (const [number] of text.matchAll(/\d{4,}|\d{1,3}(?:[.,\s]\d{3})+(?!\d)/g)) {
            if (/^20[1-9]\d$/.test(number)) continue;
            const digits = number.replace(/\D/g, '');
            const right = digits.length > whole ? digits.replace(/\B(?=(\d{3})+$)/g, separator) : digits;
            if (number !== right)
                mistakes.push(new Mistake(file, line, `write "${right}" for "${number}", as this language parts thousands`));
        }
}

function compare(file, texts, english, mistakes) {
    for (const [key, { text, note, line }] of texts) {
        const tell = what => mistakes.push(new Mistake(file, line, what));
        const original = english.get(key)?.text;
        if (original === undefined) tell(`en.tsv has no "${key}"; correct the name, or add it there and in all languages`);
        else if (text && markersOf(text) !== markersOf(original))
            tell(`"${key}" has the markers "${markersOf(text)}", but in English "${markersOf(original)}"; use the same ones`);
        else if (text && text === original && note !== 'yes')
            tell(`"${key}" is the English text; translate it, or write "yes" in the third column if it is meant`);
    }
}

/// What is missing in each language, a line each.
export function untranslated(content) {
    const [english, ...others] = LANGUAGES.map(language => readTexts(path.join(content, 'texts', `${language}.tsv`), []));
    return others.flatMap((texts, i) => [...english].filter(([key]) => !texts.has(key))
        .map(([key, { text }]) => `${LANGUAGES[i + 1]}.tsv lacks "${key}"; in English: "${text}"`));
}

/// The game's table of texts, language by language.
function locales(folder) {
    const mistakes = [];
    const fileOf = language => path.join(folder, `${language}.tsv`);
    const all = LANGUAGES.map(language => readTexts(fileOf(language), mistakes));
    for (const [i, texts] of all.entries())
        if (i > 0 && texts.size) compare(fileOf(LANGUAGES[i]), texts, all[0], mistakes);
    for (const [i, texts] of all.entries()) {
        checkLengths(fileOf(LANGUAGES[i]), texts, all[0], mistakes);
        checkNumbers(fileOf(LANGUAGES[i]), texts, mistakes);
        checkMarks(fileOf(LANGUAGES[i]), texts, mistakes);
    }
    if (mistakes.length) throw new AggregateError(mistakes);
    return all.map((texts, i) =>
        ({ id: LANGUAGES[i], keys: Object.fromEntries([...all[0], ...texts].map(([key, { text }]) => [key, text])) }));
}

export function steps(content) {
    const folder = path.join(content, 'texts'), target = 'parts/data/LOCALES.json';
    if (!fs.existsSync(folder)) return [];
    return [{
        name: 'texts',
        sources: LANGUAGES.map(language => path.join(folder, `${language}.tsv`)),
        targets: [target],
        make: async out => fs.writeFileSync(path.join(out, target), JSON.stringify(locales(folder))),
    }];
}
