import fs from 'fs';
import { Mistake, lineAt } from '../mistake.mjs';

/// Reads a JSON file. Unlike JSON.parse, it tells for every mistake its place and what to do, and refuses a name that
/// appears twice in one record. `lines` is filled with the line of each value by its path, such as "/levels/0/id".
export function readJsonWithLines(file, lines = new Map()) {
    const text = fs.readFileSync(file, 'utf8');
    let at = 0, line = 1;
    const fail = (what, place = at) => {
        const column = place - text.lastIndexOf('\n', place - 1);
        throw new Mistake(file, lineAt(text, place), `${what} (column ${column})`);
    };
    const consume = pattern => {
        pattern.lastIndex = at;
        const found = pattern.exec(text)?.[0];
        at += found?.length ?? 0;
        return found;
    };
    const skipSpace = () => {
        line += consume(/\s*/y).split('\n').length - 1;
    };
    const accept = character => {
        skipSpace();
        return text[at] === character && ++at > 0;
    };
    const nextWord = () => (at < text.length ? `"${/\S+/y.exec(text.slice(at, at + 12))?.[0] ?? ''}"` : 'the end of the file');

    const readString = () => {
        const start = at, found = consume(/"(?:[^"\\\n]|\\.)*"/y) ?? fail('a text has no end; close it with "', start);
        try {
            return JSON.parse(found);
        } catch {
            return fail('a text holds a character that must be written with \\ ', start);
        }
    };
    /// Reads values between two brackets, separated by commas; `readOne` reads one of them.
    const readList = (end, readOne) => {
        if (accept(end)) return;
        for (;;) {
            skipSpace();
            readOne();
            const place = at;
            if (accept(end)) return;
            if (!accept(',')) fail(`"," or "${end}" is missing here; add it`, place);
            const comma = at - 1;
            if (accept(end)) fail(`a "," stands before "${end}"; remove it`, comma);
        }
    };
    const readRecord = path => {
        const members = {};
        readList('}', () => {
            if (text[at] !== '"') fail(`a name in quotes must stand here, not ${nextWord()}`);
            const place = at, name = readString();
            if (!name || name === '__proto__') fail('this name is not allowed; choose another', place);
            if (Object.hasOwn(members, name)) fail(`"${name}" stands twice in this record; remove one of them`, place);
            lines.set(`${path}/${name}`, line);
            if (!accept(':')) fail(`":" is missing after "${name}"; add it`);
            members[name] = readValue(`${path}/${name}`);
        });
        return members;
    };
    const readValue = path => {
        if (accept('{')) return readRecord(path);
        if (accept('[')) {
            const items = [];
            readList(']', () => {
                lines.set(`${path}/${items.length}`, line);
                items.push(readValue(`${path}/${items.length}`));
            });
            return items;
        }
        if (text[at] === '"') return readString();
        const word = consume(/-?(0|[1-9]\d*)(\.\d+)?([eE][+-]?\d+)?(?![\w.])|(true|false|null)\b/y);
        return word === undefined ? fail(`${nextWord()} is no value; texts stand in quotes, numbers are written like 0.5`) : JSON.parse(word);
    };

    const result = readValue('');
    skipSpace();
    if (at < text.length) fail(`the file should end before ${nextWord()}; remove the rest`);
    return result;
}
