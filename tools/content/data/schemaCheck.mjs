import fs from 'fs';
import Ajv from 'ajv';
import { Mistake } from '../mistake.mjs';
import { readJsonWithLines } from './json.mjs';

/// Fills in a pattern: "text story{}" gets the value itself in place of {}, and {levels.0.artNo} is replaced by what
/// the value has at this path.
const fillPattern = (pattern, value) => pattern.replace(/{([\w.]*)}/g, (_, path) =>
    path.split('.').filter(Boolean).reduce((part, name) => part?.[name], value) ?? '');

/// The number at a path of a record; of a price such as "$1.99" it is 1.99.
const numberAt = (record, path) => Number(fillPattern(`{${path}}`, record ?? {}).replace('$', '') || NaN);

const show = value => JSON.stringify(value).replace(/^(.{40}).+/, '$1…');

/// The message for an unknown name. It suggests the known name with the most similar beginning and end, or lists all
/// names if they are few and none is similar.
function unknownNameMessage(value, names) {
    const reversed = text => [...text].reverse().join('');
    const commonLength = (a, b) => [...`${a} `].findIndex((letter, i) => letter !== b[i]);
    const similarity = name => (commonLength(`${value}`, `${name}`) + commonLength(reversed(`${value}`), reversed(`${name}`))) / `${value}${name}`.length;
    const nearest = names.reduce((best, name) => (similarity(name) > similarity(best) ? name : best));
    const isSimilar = similarity(nearest) > 0.25 || names.length > 50;
    return `${show(value)} means nothing here; ${isSimilar ? `perhaps it is ${show(nearest)}` : `there are ${names.join(', ')}`}`;
}

const TYPE_NAMES = {
    integer: 'a whole number', number: 'a number', boolean: 'true or false', string: 'a text in quotes', array: 'a list',
    object: 'a record',
};

const limitMessage = condition => ({ data, params, parentSchema: { description } }) =>
    `${Array.isArray(data) ? `this list has length ${data.length}` : `${show(data)} does not fit here`}; write ${condition(params.limit)}${description ? ` (${description})` : ''}`;
const atLeast = limitMessage(least => `${least} or more`), atMost = limitMessage(most => `${most} or less`);

/// The messages by the schema's keyword that refuses a value. Those of ajv are plain enough for the other keywords.
const MESSAGES = {
    additionalProperties: ({ params, parentSchema }) => unknownNameMessage(params.additionalProperty, Object.keys(parentSchema.properties)),
    enum: ({ data, instancePath }, errors) => unknownNameMessage(data, errors
        .filter(error => error.keyword === 'enum' && error.instancePath === instancePath).flatMap(({ schema }) => schema)),
    required: ({ params }) => `"${params.missingProperty}" is missing here; add it`,
    type: ({ data, schema, instancePath, parentSchema: { properties, additionalProperties } }) => {
        const name = instancePath.split('/').at(-1), mayRecordsHaveAnyName = properties && additionalProperties?.$ref;
        if (mayRecordsHaveAnyName && !(name in properties)) return unknownNameMessage(name, Object.keys(properties));
        return `${show(data)} does not fit here; write ${[schema].flat().map(kind => TYPE_NAMES[kind]).join(' or ')}`;
    },
    minimum: atLeast,
    minItems: atLeast,
    exclusiveMinimum: limitMessage(least => `more than ${least}`),
    maximum: atMost,
    maxItems: atMost,
    additionalItems: atMost,
    minProperties: () => 'this record is empty; add something',
    pattern: ({ data, parentSchema }) => `${show(data)} does not fit here; write it like "${parentSchema.examples[0]}"`,
};
MESSAGES.dependencies = MESSAGES.required;
MESSAGES['false schema'] = () => 'it is never shown here; remove it';
// ajv reports these keywords in addition to the real mistake
const IGNORED_KEYWORDS = ['anyOf', 'contains', 'if', 'propertyNames'];

/// Reads JSON files and reports whatever their schema does not allow. Editors check the same schema, except for seven
/// keywords that only this class knows:
///   "refersTo": ["text story{}"]   a text of this name must exist: in `known`, or as a "uniqueName" or "definesName"
///   "uniqueName": "product {}"     defines a name that nothing else may have
///   "definesName": "event {}"      defines a name that others may have, too
///   "ascending": true              no number of a list may be smaller than the one before
///   "descending": ["price"]        no row may have a larger price than the one before
///   "notAbove": ["week", "of"]     the first of these two members may not be larger than the second
///   "consecutive": "id"            the ids of the rows must be 1, 2, 3 …, or ranges such as [1, 4], [5, 5], [6, 9]
export class SchemaCheck {
    constructor(schema, known) {
        Object.assign(this, { known, names: new Set(), references: [], mistakes: new Map() });
        this.schemas = new Ajv({ allErrors: true, verbose: true, strict: false, inlineRefs: false, code: { optimize: false } });
        this._addKeyword('refersTo', (patterns, value, report) =>
            this.references.push({ names: patterns.map(pattern => fillPattern(pattern, value)), report }));
        this._addKeyword('uniqueName', (pattern, value, report) => {
            const name = fillPattern(pattern, value);
            if (this.names.has(name)) report(`there is another ${name}; rename one of them`);
            this.names.add(name);
        });
        this._addKeyword('definesName', (pattern, value) => this.names.add(fillPattern(pattern, value)));
        this._addKeyword('ascending', (_, numbers, report) => {
            if (numbers.some((number, i) => number < numbers[i - 1])) report(`${show(numbers)} is not in ascending order; write the smaller number first`);
        }, 'array');
        this._addKeyword('descending', (paths, rows, report) => rows.forEach((row, i) => {
            for (const path of paths)
                if (numberAt(row, path) > numberAt(rows[i - 1], path)) report(`its ${path} is more than that of the one before; put the largest first`, i);
        }), 'array');
        this._addKeyword('notAbove', ([less, more], record, report) => {
            if (numberAt(record, less) > numberAt(record, more)) report(`"${less}" is more than "${more}"; write ${numberAt(record, more)} or less`, less);
        });
        this._addKeyword('consecutive', (name, rows, report) => {
            let next = 1;
            for (const [i, row] of rows.entries()) {
                const [from, to = from] = [row?.[name]].flat();
                if (from !== next) return report(`"${name}" must go on with ${next} here; add what is missing, or correct the numbers`, i);
                next = to + 1;
            }
        }, 'array');
        this.schemas.addSchema(JSON.parse(fs.readFileSync(schema, 'utf8')), 'all');
    }

    _addKeyword(keyword, check, type) {
        const validate = (rule, value, _, { instancePath }) => {
            check(rule, value, this._reporterAt(instancePath, value));
            return true;
        };
        this.schemas.addKeyword({ keyword, type, validate });
    }

    /// Returns a function that reports a mistake in the value at this path, at the line of the value, or of its member
    /// `name`.
    _reporterAt(path, name) {
        const { file, lines, mistakes } = this;
        return (what, member = name) => {
            const line = lines.get(`${path}/${member}`) ?? lines.get(path) ?? 1;
            mistakes.set(`${file}:${line} ${what}`, new Mistake(file, line, what));
        };
    }

    /// Reads a file and checks it against the schema's definition `part`.
    read(file, part) {
        const lines = new Map(), value = readJsonWithLines(file, lines), allows = this.schemas.getSchema(`all#/definitions/${part}`);
        if (!allows) throw new Mistake(file, 0, `no table is called ${part}; tools/content/tables/schema.json has their names`);
        Object.assign(this, { file, lines });
        if (!allows(value))
            for (const error of allows.errors.filter(({ keyword }) => !IGNORED_KEYWORDS.includes(keyword)))
                this._reporterAt(error.instancePath, error.params.additionalProperty ?? error.data)(
                    MESSAGES[error.keyword]?.(error, allows.errors) ?? `${show(error.data)} does not fit here; it ${error.message}`);
        return value;
    }

    /// Checks the references between the files, and throws all mistakes. To be called after all files are read.
    finish() {
        for (const { names, report } of this.references) {
            const missing = names.filter(name => !this.names.has(name) && !this.known.has(name));
            if (missing.length) report(`there is no ${[...new Set(missing)].join(', no ')}; correct this, or add it first`);
        }
        if (this.mistakes.size) throw new AggregateError(this.mistakes.values());
    }
}
