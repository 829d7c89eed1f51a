import fs from 'fs';
import { Mistake, lineAt } from '../mistake.mjs';

/// Reads a JSON file written by a person: whatever is wrong is told with its place, a name that stands twice as well.
/// `lines` gets the line of each member and item by its path, "/levels/0/id".
export function readJson(file, lines = new Map()) {
    const text = fs.readFileSync(file, 'utf8');
    let at = 0, line = 1;
    const fail = (what, place = at) => {
        const column = place - text.lastIndexOf('\n', place - 1);
        throw new Mistake(file, lineAt(text, place), `${what} (column ${column})`);
    };
    const take = pattern => {
        pattern.lastIndex = at;
        const found = pattern.exec(text)?.[0];
        at += found?.length ?? 0;
        return found;
    };
    const skip = () => {
        line += take(/\s*/y).split('\n').length - 1;
    };
    const is = character => {
        skip();
        return text[at] === character && ++at > 0;
    };
    const seen = () => (at < text.length ? `"${/\S+/y.exec(text.slice(at, at + 12))?.[0] ?? ''}"` : 'the end of the file');

    const string = () => {
        const start = at, found = take(/"(?:[^"\\\n]|\\.)*"/y) ?? fail('a text has no end; close it with "', start);
        try {
            return JSON.parse(found);
        } catch {
            return fail('a text holds a character that must be written with \\ ', start);
        }
    };
    /// What stands between two brackets, with commas between.
    const several = (end, one) => {
        if (is(end)) return;
        for (;;) {
            skip();
            one();
            const place = at;
            if (is(end)) return;
            if (!is(',')) fail(`"," or "${end}" is missing here; add it`, place);
            const comma = at - 1;
            if (is(end)) fail(`a "," stands before "${end}"; remove it`, comma);
        }
    };
    const record = path => {
        const members = {};
        several('}', () => {
            if (text[at] !== '"') fail(`here a name must stand, in quotes, not ${seen()}`);
            const place = at, name = string();
            if (!name || name === '__proto__') fail('this can be no name; choose another', place);
            if (Object.hasOwn(members, name)) fail(`"${name}" stands twice in this record; remove one of them`, place);
            lines.set(`${path}/${name}`, line);
            if (!is(':')) fail(`":" is missing after "${name}"; add it`);
            members[name] = value(`${path}/${name}`);
        });
        return members;
    };
    const value = path => {
        if (is('{')) return record(path);
        if (is('[')) {
            const items = [];
            several(']', () => {
                lines.set(`${path}/${items.length}`, line);
                items.push(value(`${path}/${items.length}`));
            });
            return items;
        }
        if (text[at] === '"') return string();
        const word = take(/-?(0|[1-9]\d*)(\.\d+)?([eE][+-]?\d+)?(?![\w.])|(true|false|null)\b/y);
        return word === undefined ? fail(`${seen()} is no value; texts stand in quotes, numbers are written like 0.5`) : JSON.parse(word);
    };

    const result = value('');
    skip();
    if (at < text.length) fail(`the file should end before ${seen()}; remove the rest`);
    return result;
}
