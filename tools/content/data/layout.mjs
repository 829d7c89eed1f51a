import fs from 'fs';
import path from 'path';
import { Mistake, lineAt } from '../mistake.mjs';

const isRecord = value => typeof value === 'object' && value !== null && !Array.isArray(value);
const at = (tree, key) => key.split('.').reduce((value, name) => (isRecord(value) ? value[name] : undefined), tree);

const UNSEEN = 0.001; // the game takes an alpha of 0 for one that is not told

/// All views' places and text styles in one tree, each file under its own name.
/// A colour may be written as "#4B2147". A record that says "like": "Styles.title" takes over all that it does not say itself.
export function layoutOf(files, rules) {
    const [tree, mistakes] = [{}, []];
    for (const file of files)
        try {
            tree[path.basename(file, '.json')] = rules.read(file, 'layout');
        } catch (error) {
            mistakes.push(error);
        }

    const finished = new Map();
    const finish = (value, file, above) => {
        if (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)) return parseInt(value.slice(1), 16);
        if (Array.isArray(value)) return value.map(item => finish(item, file, above));
        if (!isRecord(value)) return value;
        if (finished.has(value)) return finished.get(value);
        const { like, ...own } = value;
        let base = {};
        if (like !== undefined) {
            const model = at(tree, String(like));
            const fail = what => {
                const text = fs.readFileSync(file, 'utf8');
                const place = text.search(new RegExp(`"like"\\s*:\\s*"?${String(like).replace(/\W/g, '\\$&')}"?`));
                mistakes.push(new Mistake(file, lineAt(text, place), what));
            };
            if (above.includes(value)) fail(`"${like}" is like this record itself; give one of them its own values`);
            else if (!isRecord(model)) fail(`there is no record "${like}" to be like; write FILE.NAME of one in content/layout`);
            else base = finish(model, files.find(f => path.basename(f, '.json') === like.split('.')[0]), [...above, value]);
        }
        const result = { ...base };
        for (const [name, member] of Object.entries(own))
            result[name] = name === 'alpha' && member === 0 ? UNSEEN : finish(member, file, above);
        finished.set(value, result);
        return result;
    };
    const result = {};
    for (const file of files) {
        const name = path.basename(file, '.json');
        if (name in tree) result[name] = finish(tree[name], file, []);
    }
    if (mistakes.length) throw new AggregateError(mistakes);
    return result;
}
