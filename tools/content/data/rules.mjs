import fs from 'fs';
import Ajv from 'ajv';
import { Mistake } from '../mistake.mjs';
import { readJson } from './json.mjs';

/// "text story{}" with the value itself for {}; {levels.0.artNo} is something in it.
const fill = (pattern, value) => pattern.replace(/{([\w.]*)}/g, (_, path) =>
    path.split('.').filter(Boolean).reduce((part, name) => part?.[name], value) ?? '');

/// Of a price, too.
const numberAt = (record, path) => Number(fill(`{${path}}`, record ?? {}).replace('$', '') || NaN);

const show = value => JSON.stringify(value).replace(/^(.{40}).+/, '$1…');

/// Tells which of the names begins and ends most like it; when none does much, all of a short list.
function stranger(value, names) {
    const turned = text => [...text].reverse().join('');
    const common = (a, b) => [...`${a} `].findIndex((letter, i) => letter !== b[i]);
    const likeness = name => (common(`${value}`, `${name}`) + common(turned(`${value}`), turned(`${name}`))) / `${value}${name}`.length;
    const nearest = names.reduce((best, name) => (likeness(name) > likeness(best) ? name : best));
    const isAlike = likeness(nearest) > 0.25 || names.length > 50;
    return `${show(value)} means nothing here; ${isAlike ? `perhaps it is ${show(nearest)}` : `there are ${names.join(', ')}`}`;
}

const KINDS = {
    integer: 'a whole number', number: 'a number', boolean: 'true or false', string: 'a text in quotes', array: 'a list',
    object: 'a record',
};

const limit = how => ({ data, params, parentSchema: { description } }) =>
    `${Array.isArray(data) ? `${data.length} stand here` : `${show(data)} does not fit here`}; write ${how(params.limit)}${description ? ` (${description})` : ''}`;
const atLeast = limit(least => `${least} or more`), atMost = limit(most => `${most} or less`);

/// By the word of the schema that refuses something; what ajv says of the others is plain enough.
const SAY = {
    additionalProperties: ({ params, parentSchema }) => stranger(params.additionalProperty, Object.keys(parentSchema.properties)),
    enum: ({ data, instancePath }, errors) => stranger(data, errors
        .filter(error => error.keyword === 'enum' && error.instancePath === instancePath).flatMap(({ schema }) => schema)),
    required: ({ params }) => `"${params.missingProperty}" is missing here; add it`,
    type: ({ data, schema, instancePath, parentSchema: { properties, additionalProperties } }) => {
        const name = instancePath.split('/').at(-1), mayRecordsHaveAnyName = properties && additionalProperties?.$ref;
        if (mayRecordsHaveAnyName && !(name in properties)) return stranger(name, Object.keys(properties));
        return `${show(data)} does not fit here; write ${[schema].flat().map(kind => KINDS[kind]).join(' or ')}`;
    },
    minimum: atLeast,
    minItems: atLeast,
    exclusiveMinimum: limit(least => `more than ${least}`),
    maximum: atMost,
    maxItems: atMost,
    additionalItems: atMost,
    minProperties: () => 'nothing stands here; add something',
    pattern: ({ data, parentSchema }) => `${show(data)} does not fit here; write it like "${parentSchema.examples[0]}"`,
};
SAY.dependencies = SAY.required;
SAY['false schema'] = () => 'it is never shown here; remove it';
const FOLLOWS = ['anyOf', 'contains', 'if', 'propertyNames']; // from what was said already

/// Reads JSON files that people write, and names what their schema does not allow. Editors know the same schema, but for seven
/// words:
///   "refersTo": ["text story{}"]   there is such a text: it is `known`, or something is called so "once"
///   "once": "product {}"           nothing else is called so
///   "calls": "event theme {}"      others may be called so, too
///   "rising": true                 no number of a list is smaller than the one before
///   "falling": ["price"]           no row has more of these than the one before
///   "atMost": ["week", "of"]       the first of these members is no larger than the second
///   "numbered": "id"               the rows of a list have the ids 1, 2, 3 …, or ranges that follow one another like them
export class Rules {
    constructor(schema, known) {
        Object.assign(this, { known, names: new Set(), references: [], mistakes: new Map() });
        this.schemas = new Ajv({ allErrors: true, verbose: true, strict: false, inlineRefs: false, code: { optimize: false } });
        this._addWord('refersTo', (patterns, value, tell) =>
            this.references.push({ names: patterns.map(pattern => fill(pattern, value)), tell }));
        this._addWord('once', (pattern, value, tell) => {
            const name = fill(pattern, value);
            if (this.names.has(name)) tell(`there is another ${name}; call one of them differently`);
            this.names.add(name);
        });
        this._addWord('calls', (pattern, value) => this.names.add(fill(pattern, value)));
        this._addWord('rising', (_, numbers, tell) => {
            if (numbers.some((number, i) => number < numbers[i - 1])) tell(`${show(numbers)} runs backwards; write the smaller number first`);
        }, 'array');
        this._addWord('falling', (paths, rows, tell) => rows.forEach((row, i) => {
            for (const path of paths)
                if (numberAt(row, path) > numberAt(rows[i - 1], path)) tell(`its ${path} is more than that of the one before; put the largest first`, i);
        }), 'array');
        this._addWord('atMost', ([less, more], record, tell) => {
            if (numberAt(record, less) > numberAt(record, more)) tell(`"${less}" is more than "${more}"; write ${numberAt(record, more)} or less`, less);
        });
        this._addWord('numbered', (name, rows, tell) => {
            let next = 1;
            for (const [i, row] of rows.entries()) {
                const [from, to = from] = [row?.[name]].flat();
                if (from !== next) return tell(`"${name}" must go on with ${next} here; add what is missing, or count anew`, i);
                next = to + 1;
            }
        }, 'array');
        this.schemas.addSchema(JSON.parse(fs.readFileSync(schema, 'utf8')), 'all');
    }

    _addWord(keyword, check, type) {
        const validate = (rule, value, _, { instancePath }) => {
            check(rule, value, this._tellerAt(instancePath, value));
            return true;
        };
        this.schemas.addKeyword({ keyword, type, validate });
    }

    /// Of a member when it is its name that is wrong.
    _tellerAt(path, name) {
        const { file, lines, mistakes } = this;
        return (what, member = name) => {
            const line = lines.get(`${path}/${member}`) ?? lines.get(path) ?? 1;
            mistakes.set(`${file}:${line} ${what}`, new Mistake(file, line, what));
        };
    }

    /// `part` is the definition that tells of the file.
    read(file, part) {
        const lines = new Map(), value = readJson(file, lines), allows = this.schemas.getSchema(`all#/definitions/${part}`);
        if (!allows) throw new Mistake(file, 0, `no table is called ${part}; tools/content/tables/schema.json has their names`);
        Object.assign(this, { file, lines });
        if (!allows(value))
            for (const error of allows.errors.filter(({ keyword }) => !FOLLOWS.includes(keyword)))
                this._tellerAt(error.instancePath, error.params.additionalProperty ?? error.data)(
                    SAY[error.keyword]?.(error, allows.errors) ?? `${show(error.data)} does not fit here; it ${error.message}`);
        return value;
    }

    /// Once all files are read.
    finish() {
        for (const { names, tell } of this.references) {
            const missing = names.filter(name => !this.names.has(name) && !this.known.has(name));
            if (missing.length) tell(`there is no ${[...new Set(missing)].join(', no ')}; correct this, or add it first`);
        }
        if (this.mistakes.size) throw new AggregateError(this.mistakes.values());
    }
}
