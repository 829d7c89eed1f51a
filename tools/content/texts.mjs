// Makes the table of all texts of the game from content/texts/LANGUAGE.tsv, which has one text on each line. The third
// column of the English file tells translators where a text appears and how many letters fit there. In the other files,
// "yes" in the third column means that the text is the same as in English on purpose. A missing translation is shown in
// English.

import fs from 'fs';
import path from 'path';
import { lineAt, Mistake } from './mistake.mjs';

const LANGUAGES = ['en', 'es', 'de', 'fr', 'nl', 'it', 'pt', 'tr', 'el', 'sv', 'nb'];

/// The markers in a text, sorted so that two languages can be compared: arguments (%0), line breaks (%n) and the word
/// for a tap (|c, with a capital |C). Each language decides where it needs the capital.
const markersOf = text => (text.match(/%\d+|%n|\|[cC]/g) ?? []).map(marker => marker.toLowerCase()).sort().join(' ');

/// The number of letters that the player sees. An argument that the game fills in counts as one letter.
const lengthOf = (text, tapWord) => [...text.replace(/%(\d+|n)/g, ' ').replace(/\|[cC]/g, tapWord)].length;
const maxLengthIn = note => Number(note?.match(/^\w+ (\d+)/)?.[1] ?? Infinity);

/// Throws a mistake if a spreadsheet program has damaged the file.
function checkFormat(file, table) {
    for (const [damage, text] of [
        [/^"|""|\t"[^"\t\n]*,[^"\t\n]*"(?=\t|\r?$)/m, 'quotation marks stand around texts; save the table as text with tabs, without quotes around its cells'],
        [/\uFFFD/, 'a letter is lost here; save the table as UTF-8'],
    ]) {
        const at = table.search(damage);
        if (at >= 0) throw new Mistake(file, lineAt(table, at), text);
    }
}

function readTexts(file, mistakes) {
    const texts = new Map(), table = fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : '';
    checkFormat(file, table);
    if (!table) mistakes.push(new Mistake(file, 0, 'this language is missing; begin it with a copy of en.tsv'));
    else
        table.split(/\r?\n/).forEach((row, index) => {
            if (index === 0 || !row) return; // the heading and the empty last line
            const [key, text, note] = row.split('\t');
            const report = what => mistakes.push(new Mistake(file, index + 1, what));
            const [unknownMarker] = /\\.?|[{}<]|%[a-mo-z]|\|(?!c)/i.exec(text) ?? [];
            if (!text) report(`"${key}" has no text; write it behind a tab`);
            else if (unknownMarker) report(`"${key}" has a "${unknownMarker}", which players would read; use %0, %n or |c`);
            else if (/^ | $/.test(text)) report(`"${key}" begins or ends with a blank; remove it`);
            else if (texts.has(key)) report(`"${key}" stands on line ${texts.get(key).line}, too; remove one of them`);
            texts.set(key, { text: text ?? '', note, line: index + 1 });
        });
    return texts;
}

/// Texts must have typographic quotation marks and apostrophes, not the straight ones of a keyboard.
function checkQuotationMarks(file, texts, mistakes) {
    for (const [key, { text, line }] of texts)
        if (/["']/.test(text))
            mistakes.push(new Mistake(file, line, `"${key}" has a straight ${text.match(/["']/)[0]}; write the language’s own mark, such as “ ” or ’`));
}

function checkLengths(file, texts, english, mistakes) {
    const tapWord = texts.get('tap_key')?.text ?? '';
    for (const [key, { text, line }] of texts) {
        const length = lengthOf(text, tapWord), maxLength = maxLengthIn(english.get(key)?.note);
        if (length > maxLength)
            mistakes.push(new Mistake(file, line, `"${key}" has ${length} letters, and ${maxLength} fit; say it shorter`));
    }
}

/// Numbers in texts must have the same separators as the game's counters. Exceptions: years, and numbers with four
/// digits in Spanish.
function checkNumbers(file, texts, mistakes) {
    const separator = texts.get('digit_separator')?.text;
    if (!separator) return;
    const maxPlainDigits = path.basename(file) === 'es.tsv' ? 4 : 3;
    for (const { text, line } of texts.values())
        for (const [number] of text.matchAll(/\d{4,}|\d{1,3}(?:[.,\s]\d{3})+(?!\d)/g)) {
            if (/^20[1-9]\d$/.test(number)) continue;
            const digits = number.replace(/\D/g, '');
            const corrected = digits.length > maxPlainDigits ? digits.replace(/\B(?=(\d{3})+$)/g, separator) : digits;
            if (number !== corrected)
                mistakes.push(new Mistake(file, line, `write "${corrected}" for "${number}", as this language separates thousands`));
        }
}

function compareWithEnglish(file, texts, english, mistakes) {
    for (const [key, { text, note, line }] of texts) {
        const report = what => mistakes.push(new Mistake(file, line, what));
        const original = english.get(key)?.text;
        if (original === undefined) report(`en.tsv has no "${key}"; correct the name, or add it there and in all languages`);
        else if (text && markersOf(text) !== markersOf(original))
            report(`"${key}" has the markers "${markersOf(text)}", but in English "${markersOf(original)}"; use the same ones`);
        else if (text && text === original && note !== 'yes')
            report(`"${key}" is the English text; translate it, or write "yes" in the third column if it is the same on purpose`);
    }
}

/// One line for each text that is missing in a language.
export function untranslatedTexts(content) {
    const [english, ...others] = LANGUAGES.map(language => readTexts(path.join(content, 'texts', `${language}.tsv`), []));
    return others.flatMap((texts, i) => [...english].filter(([key]) => !texts.has(key))
        .map(([key, { text }]) => `${LANGUAGES[i + 1]}.tsv lacks "${key}"; in English: "${text}"`));
}

/// Reads and checks all files. Returns the table LOCALES, which has one record for each language.
function makeLocales(folder) {
    const mistakes = [];
    const fileOf = language => path.join(folder, `${language}.tsv`);
    const all = LANGUAGES.map(language => readTexts(fileOf(language), mistakes));
    for (const [i, texts] of all.entries())
        if (i > 0 && texts.size) compareWithEnglish(fileOf(LANGUAGES[i]), texts, all[0], mistakes);
    for (const [i, texts] of all.entries()) {
        checkLengths(fileOf(LANGUAGES[i]), texts, all[0], mistakes);
        checkNumbers(fileOf(LANGUAGES[i]), texts, mistakes);
        checkQuotationMarks(fileOf(LANGUAGES[i]), texts, mistakes);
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
        make: async out => fs.writeFileSync(path.join(out, target), JSON.stringify(makeLocales(folder))),
    }];
}
