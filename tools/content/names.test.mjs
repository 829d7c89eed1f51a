// Whether the content has what the program asks for by name. It reads what build.mjs has made.
import assert from 'node:assert/strict';
import fs from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { readList } from './art/list.mjs';
import { FAMILIES } from './fonts.mjs';
import { untranslated } from './texts.mjs';

const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..'), source = path.join(root, 'src/single');
const data = JSON.parse(fs.readFileSync(path.join(root, 'build/content/assets/mobileData.json'), 'utf8'));

/// Texts in quotes in the program's code, each with its file.
const quoted = fs.readdirSync(source, { recursive: true }).filter(file => file.endsWith('.cpp')).flatMap(file =>
    [...fs.readFileSync(path.join(source, file), 'utf8').matchAll(/^(?!#include).*$/gm)].flatMap(([line]) =>
        [...line.replace(/\/\/.*/, '').matchAll(/"([^"\\]*)"/g)].map(([, text]) => ({ file, text, line }))));

/// Those that name nothing there. A name may go on in the code: "panels/mascot" + number.
const strangers = (names, candidates) => {
    const sorted = [...names].sort();
    return [...new Set(candidates.filter(({ text }) => !sorted.some(name => name.startsWith(text))).map(({ file, text }) => `${file}: ${text}`))];
};

test('all pictures of folders are in an atlas', () => {
    const names = new Set(readList(path.join(root, 'content')).atlases.flatMap(atlas => atlas.pictures));
    const folders = new Set([...names].filter(name => name.includes('/')).map(name => name.split('/')[0]));
    assert.deepEqual(strangers(names, quoted.filter(({ text }) => /^\w+\/\w*$/.test(text) && folders.has(text.split('/')[0]))), []);
});

test('the program loads every atlas, and has those that it loads', () => {
    const { atlases } = JSON.parse(fs.readFileSync(path.join(root, 'content/atlases.json'), 'utf8'));
    const loaded = quoted.filter(({ line, text }) => line.includes(`atlas("${text}"`)).map(({ text }) => text.slice(1));
    assert.deepEqual(Object.keys(atlases).map(name => name.replace('{world}', '')).sort(), [...new Set(loaded.map(name => name.replace(/^zone1$/, 'zone')))].sort());
});

test('all sounds that the program plays are made', () => {
    const played = quoted.filter(({ line, text }) => line.includes(`playSound("${text}"`));
    assert.deepEqual(strangers(Object.keys(data.SOUNDS).flatMap(name => [name, name.replace(/^[a-z]+(_reset)?_/, '')]), played), []);
});

test('the program hears all events of clips', () => {
    const clips = path.join(root, 'content/clips'), known = new Set(quoted.map(({ text }) => text));
    const told = fs.readdirSync(clips, { recursive: true }).filter(file => file.endsWith('.json')).flatMap(file =>
        Object.keys(JSON.parse(fs.readFileSync(path.join(clips, file), 'utf8')).events ?? {}).map(event => ({ file, event })));
    assert.deepEqual(told.filter(({ event }) => !known.has(event)), []);
});

test('all places and text styles are in a layout', () => {
    const keysOf = (record, before) => Object.entries(record).flatMap(([name, value]) =>
        [before + name, ...(value && typeof value === 'object' && !Array.isArray(value) ? keysOf(value, `${before}${name}.`) : [])]);
    const views = new Set(Object.keys(data.LAYOUT));
    const asked = quoted.filter(({ text }) => /^\w+\.[\w.]*$/.test(text) && views.has(text.split('.')[0]));
    assert.deepEqual(strangers(keysOf(data.LAYOUT, ''), asked), []);
});

test('a part of a view has one name, whichever way the device is held', () => {
    const both = Object.keys(data.LAYOUT).filter(view => data.LAYOUT[`${view}_Portrait`] && view !== 'GameScreen'); // its bars differ
    const withoutWorld = name => name.replace(/^(mascot\w*?)\d+$/, '$1'); // the guide of a single world may have a place of its own
    const wrong = both.map(view => [view, `${view}_Portrait`].map(name => Object.keys(data.LAYOUT[name]).map(withoutWorld)))
        .map(([wide, upright]) => [wide.filter(name => !upright.includes(name)), upright.filter(name => !wide.includes(name))]);
    assert.deepEqual(wrong.filter(([wide, upright]) => wide.length && upright.length), []);
});

test('no label of a round button on the map goes beyond its plate', () => {
    const art = path.join(root, 'content/art'), events = fs.readdirSync(path.join(art, 'liveopsEx')).filter(name => name.endsWith('Button.svg'));
    const buttons = { saleButton: ['saleButton.svg'], mapAdButton: ['mapAdButton.svg'], liveOpButton: events.map(name => `liveopsEx/${name}`) };
    for (const [button, pictures] of Object.entries(buttons)) for (const picture of pictures) {
        const [, middle, , left, width] = fs.readFileSync(path.join(art, picture), 'utf8')
            .match(/translate\((\d+) \d+\)"><g filter[^]*translate\((\d+) 50\)"><g filter[^>]*><rect x="(-\d+)" y="-16" width="(\d+)"/).map(Number);
        const { x, width: room } = data.LAYOUT.MapScreen[button].label;
        assert.ok(x >= middle + left && x + room <= middle + left + width, picture);
    }
});

test('all texts are written', () => {
    const asked = quoted.filter(({ text, line }) => line.includes(`getLang("${text}"`));
    assert.deepEqual(strangers(Object.keys(data.LOCALES[0].keys), asked), []);
});

test('lives last as long as the store says', () => {
    const { keys } = data.LOCALES[0], timed = data.SERVER_BUY_LIVES_PACKAGES.filter(({ award }) => award.interval);
    assert.deepEqual(timed.filter(({ locale, award }) => !keys[locale].replace(/\s/g, ' ').includes(` ${award.interval} ${award.lives}`)), []);
});

test('all texts are translated', () => assert.deepEqual(untranslated(path.join(root, 'content')), []));

/// What has a space is no name of a text. The game's own name, and its channels', belong to no
/// language, and one panel to developers.
test('no text that players read stands in the code', () => {
    const place = /(\.(title|message|body|alert|label|text|error|name) = |\b(setText|setLabel)\()$/;
    const written = quoted.filter(({ file, text, line }) => / /.test(text) && /[a-z]/i.test(text.replace(/Mahjong Kelmara( Chann?el)?/, ''))
        && !file.endsWith('TestPanel.cpp') && place.test(line.slice(0, line.indexOf(`"${text}"`))));
    assert.deepEqual(written.map(({ file, text }) => `${file}: ${text}`), []);
});

/// What the game tells its tutorials, each with its value: none, a text in quotes, or what only the game knows.
const occasions = fs.readdirSync(source, { recursive: true }).filter(file => file.endsWith('.cpp')).flatMap(file =>
    [...fs.readFileSync(path.join(source, file), 'utf8')
        .matchAll(/(?:\.trigger = |\bfind\(|\bteach(?:OrGoOn)?\()"(\w+)"(?:,\s*(?:\.triggerValue = )?(?!\.|&|\s)("\w+"|[^"]))?/g)]
        .map(([, name, value]) => ({ name, value })));

test('the trigger of every tutorial comes in the game', () => {
    const isTold = ([name, value]) => occasions.some(told => told.name === name &&
        (value === undefined ? !told.value : told.value && (!told.value.startsWith('"') || told.value === `"${value}"`)));
    assert.deepEqual(data.TUTORIALS.filter(({ trigger }) => trigger && !isTold(trigger)).map(({ id }) => id), []);
});

const { definitions } = JSON.parse(fs.readFileSync(path.join(root, 'tools/content/tables/schema.json'), 'utf8'));

test('the schema tells of every number what a player feels', () => {
    const all = Object.entries({ ...definitions.CONFIG.properties, ...definitions.tables.properties });
    assert.deepEqual(all.filter(([, { description }]) => !description).map(([name]) => name), []);
});

test('the schema of the tables has the names that the program knows', () => {
    const { booster, event, placement, tables: { properties: { HELPERS, SERVER_PRODUCTS } }, trigger } = definitions;
    for (const [header, constants, names] of [
        ['HelpersModel.h', /(?<!_TYPE) = "(\w+)"/g, booster.enum],
        ['HelpersModel.h', /_TYPE = "(\w+)"/g, HELPERS.items.items[1].enum],
        ['AdMediationModel.h', / AD_\w+ = "(\w+)"/g, placement.enum],
        ['ProductCatalogue.h', /_TYPE = "(\w+)"/g, Object.keys(SERVER_PRODUCTS.properties)],
        ['ProductCatalogue.h', /SALE_\w+ = "(\w+)"/g, ['coinsPanel', 'specialOffer'].flatMap(shelf => SERVER_PRODUCTS.properties[shelf].properties.sale.enum)],
        ['vos/LiveOpVO.h', /TYPE_\w+ = "(\w+)"/g, event.properties.type.enum],
    ]) {
        const known = [...fs.readFileSync(path.join(source, 'model', header), 'utf8').matchAll(constants)].map(([, name]) => name);
        assert.deepEqual([...names].sort(), known.sort(), header);
    }
    assert.deepEqual(trigger.enum.filter(name => !occasions.some(told => told.name === name)), []);
});

test('the schema of the layouts has what the program reads, and its fonts', () => {
    const { part: { properties } } = JSON.parse(fs.readFileSync(path.join(root, 'tools/content/layout/schema.json'), 'utf8')).definitions;
    const core = name => fs.readFileSync(path.join(root, 'src/core', name), 'utf8');
    const unseen = ['offsets', 'letterSpacing', 'leading', 'glowQuality', 'shadowQuality']; // told by no layout, or of no effect
    const read = [[core('utils/TextStyle.h'), /"(\w+)", &TextStyle::/g], [core('utils/LayoutManager.cpp') + core('ui/LayoutParts.cpp'), /\["(\w+)"\]/g]]
        .flatMap(([code, reading]) => [...code.matchAll(reading)].map(([, name]) => name)).filter(name => !unseen.includes(name));
    const ofOneView = Object.keys(properties).filter(name => quoted.some(({ text }) => text.endsWith(`.${name}`)));
    assert.deepEqual(Object.keys(properties).sort(), [...new Set(['like', ...read, ...ofOneView])].sort());
    assert.deepEqual(properties.font.enum, Object.keys(FAMILIES));
});
