import fs from 'fs';
import path from 'path';
import { Mistake, lineAt } from '../mistake.mjs';

const isRecord = value => typeof value === 'object' && value !== null && !Array.isArray(value);
const valueAt = (tree, key) => key.split('.').reduce((value, name) => (isRecord(value) ? value[name] : undefined), tree);

const INVISIBLE_ALPHA = 0.001; // written for alpha 0, which the game would take for a missing value

/// Joins the layout files, which hold the positions and text styles of all views, into one tree with a branch for each
/// file. Converts colours such as "#4B2147" to numbers. A record with "like": "Styles.title" gets all values of that
/// style that it does not set itself.
export function joinLayouts(files, checker) {
    const [tree, mistakes] = [{}, []];
    for (const file of files)
        try {
            tree[path.basename(file, '.json')] = checker.read(file, 'layout');
        } catch (error) {
            mistakes.push(error);
        }

    const resolved = new Map();
    const resolve = (value, file, ancestors) => {
        if (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)) return parseInt(value.slice(1), 16);
        if (Array.isArray(value)) return value.map(item => resolve(item, file, ancestors));
        if (!isRecord(value)) return value;
        if (resolved.has(value)) return resolved.get(value);
        const { like, ...own } = value;
        let base = {};
        if (like !== undefined) {
            const original = valueAt(tree, String(like));
            const fail = what => {
                const text = fs.readFileSync(file, 'utf8');
                const place = text.search(new RegExp(`"like"\\s*:\\s*"?${String(like).replace(/\W/g, '\\$&')}"?`));
                mistakes.push(new Mistake(file, lineAt(text, place), what));
            };
            if (ancestors.includes(value)) fail(`"${like}" takes its values from this record; give one of them its own values`);
            else if (!isRecord(original)) fail(`"like" names the record "${like}", which does not exist; write FILE.NAME of one in content/layout`);
            else base = resolve(original, files.find(f => path.basename(f, '.json') === like.split('.')[0]), [...ancestors, value]);
        }
        const result = { ...base };
        for (const [name, member] of Object.entries(own))
            result[name] = name === 'alpha' && member === 0 ? INVISIBLE_ALPHA : resolve(member, file, ancestors);
        resolved.set(value, result);
        return result;
    };
    const result = {};
    for (const file of files) {
        const name = path.basename(file, '.json');
        if (name in tree) result[name] = resolve(tree[name], file, []);
    }
    if (mistakes.length) throw new AggregateError(mistakes);
    return result;
}
