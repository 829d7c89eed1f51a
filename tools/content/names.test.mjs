// Checks that the content has everything that the game's code uses by name. It reads what build.mjs has made.
import assert from 'node:assert/strict';
import fs from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { readAtlasList } from './art/atlasList.mjs';
import { FAMILIES } from './fonts.mjs';
import { untranslatedTexts } from './texts.mjs';

const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '../..'), source = path.join(root, 'src/single');
const data = JSON.parse(fs.readFileSync(path.join(root, 'build/content/assets/mobileData.json'), 'utf8'));

/// All texts in quotes in the game's code, each with its file and line.
const quoted = fs.readdirSync(source, { recursive: true }).filter(file => file.endsWith('.cpp')).flatMap(file =>
    [...fs.readFileSync(path.join(source, file), 'utf8').matchAll(/^(?!#include).*$/gm)].flatMap(([line]) =>
        [...line.replace(/\/\/.*/, '').matchAll(/"([^"\\]*)"/g)].map(([, text]) => ({ file, text, line }))));

/// Returns the texts that are no name in the content. A name in the code may be only a beginning, as in "panels/mascot"
/// + number.
const unknownNames = (names, candidates) => {
    const sorted = [...names].sort();
    return [...new Set(candidates.filter(({ text }) => !sorted.some(name => name.startsWith(text))).map(({ file, text }) => `${file}: ${text}`))];
};

test('every picture in a folder that the code names is in an atlas', () => {
    const names = new Set(readAtlasList(path.join(root, 'content')).atlases.flatMap(atlas => atlas.pictures));
    const folders = new Set([...names].filter(name => name.includes('/')).map(name => name.split('/')[0]));
    assert.deepEqual(unknownNames(names, quoted.filter(({ text }) => /^\w+\/\w*$/.test(text) && folders.has(text.split('/')[0]))), []);
});

test('the game loads exactly the atlases that exist', () => {
    const { atlases } = JSON.parse(fs.readFileSync(path.join(root, 'content/atlases.json'), 'utf8'));
    const loaded = quoted.filter(({ line, text }) => /\batlas\w*\("/.test(line) && line.includes(`("${text}"`)).map(({ text }) => text.slice(1));
    assert.deepEqual(Object.keys(atlases).map(name => name.replace('{world}', '')).sort(), [...new Set(loaded.map(name => name.replace(/^zone1$/, 'zone')))].sort());
});

test('every sound that the code plays exists', () => {
    const played = quoted.filter(({ line, text }) => line.includes(`playSound("${text}"`));
    assert.deepEqual(unknownNames(Object.keys(data.SOUNDS).flatMap(name => [name, name.replace(/^[a-z]+(_reset)?_/, '')]), played), []);
});

test('the code handles all events of clips', () => {
    const clips = path.join(root, 'content/clips'), known = new Set(quoted.map(({ text }) => text));
    const clipEvents = fs.readdirSync(clips, { recursive: true }).filter(file => file.endsWith('.json')).flatMap(file =>
        Object.keys(JSON.parse(fs.readFileSync(path.join(clips, file), 'utf8')).events ?? {}).map(event => ({ file, event })));
    assert.deepEqual(clipEvents.filter(({ event }) => !known.has(event)), []);
});

test('every position and text style that the code reads is in a layout', () => {
    const keysOf = (record, before) => Object.entries(record).flatMap(([name, value]) =>
        [before + name, ...(value && typeof value === 'object' && !Array.isArray(value) ? keysOf(value, `${before}${name}.`) : [])]);
    const views = new Set(Object.keys(data.LAYOUT));
    const usedNames = quoted.filter(({ text }) => /^\w+\.[\w.]*$/.test(text) && views.has(text.split('.')[0]));
    assert.deepEqual(unknownNames(keysOf(data.LAYOUT, ''), usedNames), []);
});

test('the parts of a view have the same names in the layouts for both orientations', () => {
    // GameScreen is left out, since it has other bars in each orientation
    const both = Object.keys(data.LAYOUT).filter(view => data.LAYOUT[`${view}_Portrait`] && view !== 'GameScreen');
    // the guide of a single world may have a position of its own
    const withoutWorld = name => name.replace(/^(mascot\w*?)\d+$/, '$1');
    const wrong = both.map(view => [view, `${view}_Portrait`].map(name => Object.keys(data.LAYOUT[name]).map(withoutWorld)))
        .map(([wide, upright]) => [wide.filter(name => !upright.includes(name)), upright.filter(name => !wide.includes(name))]);
    assert.deepEqual(wrong.filter(([wide, upright]) => wide.length && upright.length), []);
});

test('the labels of the round buttons on the map are not wider than their plates', () => {
    const art = path.join(root, 'content/art'), events = fs.readdirSync(path.join(art, 'liveopsEx')).filter(name => name.endsWith('Button.svg'));
    const buttons = { saleButton: ['saleButton.svg'], mapAdButton: ['mapAdButton.svg'], liveOpButton: events.map(name => `liveopsEx/${name}`) };
    for (const [button, pictures] of Object.entries(buttons)) for (const picture of pictures) {
        const [, middle, , left, width] = fs.readFileSync(path.join(art, picture), 'utf8')
            .match(/translate\((\d+) \d+\)"><g filter[^]*translate\((\d+) 50\)"><g filter[^>]*><rect x="(-\d+)" y="-16" width="(\d+)"/).map(Number);
        const { x, width: room } = data.LAYOUT.MapScreen[button].label;
        assert.ok(x >= middle + left && x + room <= middle + left + width, picture);
    }
});

test('every text that the code shows exists', () => {
    const usedNames = quoted.filter(({ text, line }) => line.includes(`getLang("${text}"`));
    assert.deepEqual(unknownNames(Object.keys(data.LOCALES[0].keys), usedNames), []);
});

test('texts about unlimited lives have the duration of the product', () => {
    const { keys } = data.LOCALES[0], timed = data.SERVER_BUY_LIVES_PACKAGES.filter(({ award }) => award.interval);
    assert.deepEqual(timed.filter(({ locale, award }) => !keys[locale].replace(/\s/g, ' ').includes(` ${award.interval} ${award.lives}`)), []);
});

test('all texts are translated', () => assert.deepEqual(untranslatedTexts(path.join(root, 'content')), []));

/// A text with a space is no name of the content, so it is shown as it stands. Exceptions are the names of the game and
/// its channels, which are the same in all languages, and a panel for developers.
test('the code contains no text that players read', () => {
    const isShownText = /(\.(title|message|body|alert|label|text|error|name) = |\b(setText|setLabel)\()$/;
    const shownTexts = quoted.filter(({ file, text, line }) => / /.test(text) && /[a-z]/i.test(text.replace(/Mahjong Kelmara( Chann?el)?/, ''))
        && !file.endsWith('TestPanel.cpp') && isShownText.test(line.slice(0, line.indexOf(`"${text}"`))));
    assert.deepEqual(shownTexts.map(({ file, text }) => `${file}: ${text}`), []);
});

/// All events at which the game shows a tutorial, each with its value: none, a text in quotes, or an expression.
const tutorialEvents = fs.readdirSync(source, { recursive: true }).filter(file => file.endsWith('.cpp')).flatMap(file =>
    [...fs.readFileSync(path.join(source, file), 'utf8')
        .matchAll(/(?:\.trigger = |\b(?:setDueTutorial|triggerTutorial|triggerTutorialOrContinue)\()"(\w+)"(?:,\s*(?:\.triggerValue = )?(?!\.|&|\s)("\w+"|[^"]))?/g)]
        .map(([, name, value]) => ({ name, value })));

test('the game triggers every tutorial of the table', () => {
    const isTriggered = ([name, value]) => tutorialEvents.some(event => event.name === name &&
        (value === undefined ? !event.value : event.value && (!event.value.startsWith('"') || event.value === `"${value}"`)));
    assert.deepEqual(data.TUTORIALS.filter(({ trigger }) => trigger && !isTriggered(trigger)).map(({ id }) => id), []);
});

const { definitions } = JSON.parse(fs.readFileSync(path.join(root, 'tools/content/tables/schema.json'), 'utf8'));

test('the schema has a description for every value', () => {
    const all = Object.entries({ ...definitions.CONFIG.properties, ...definitions.tables.properties });
    assert.deepEqual(all.filter(([, { description }]) => !description).map(([name]) => name), []);
});

test('the schema of the tables has the same names as the code', () => {
    const { booster, event, placement, tables: { properties: { HELPERS, SERVER_PRODUCTS } }, trigger } = definitions;
    for (const [header, constants, names] of [
        ['HelpersModel.h', /(?<!_TYPE) = "(\w+)"/g, booster.enum],
        ['HelpersModel.h', /_TYPE = "(\w+)"/g, HELPERS.items.items[1].enum],
        ['AdMediationModel.h', / AD_\w+ = "(\w+)"/g, placement.enum],
        ['ProductCatalogue.h', /_TYPE = "(\w+)"/g, Object.keys(SERVER_PRODUCTS.properties)],
        ['ProductCatalogue.h', /SALE_\w+ = "(\w+)"/g, ['coinsPanel', 'specialOffer'].flatMap(shelf => SERVER_PRODUCTS.properties[shelf].properties.sale.enum)],
        ['../records/LiveOpVO.h', /TYPE_\w+ = "(\w+)"/g, event.properties.type.enum],
    ]) {
        const known = [...fs.readFileSync(path.join(source, 'model', header), 'utf8').matchAll(constants)].map(([, name]) => name);
        assert.deepEqual([...names].sort(), known.sort(), header);
    }
    assert.deepEqual(trigger.enum.filter(name => !tutorialEvents.some(event => event.name === name)), []);
});

test('the schema of the layouts has exactly the values that the code reads, and the fonts of the game', () => {
    const { part: { properties } } = JSON.parse(fs.readFileSync(path.join(root, 'tools/content/layout/schema.json'), 'utf8')).definitions;
    const core = name => fs.readFileSync(path.join(root, 'src/core', name), 'utf8');
    // no layout sets these, or they have no effect
    const unusedNames = ['offsets', 'letterSpacing', 'leading', 'glowQuality', 'shadowQuality'];
    const read = [[core('utils/TextStyle.h'), /"(\w+)", &TextStyle::/g], [core('utils/LayoutManager.cpp') + core('ui/LayoutParts.cpp'), /\["(\w+)"\]/g]]
        .flatMap(([code, reading]) => [...code.matchAll(reading)].map(([, name]) => name)).filter(name => !unusedNames.includes(name));
    const ofOneView = Object.keys(properties).filter(name => quoted.some(({ text }) => text.endsWith(`.${name}`)));
    assert.deepEqual(Object.keys(properties).sort(), [...new Set(['like', ...read, ...ofOneView])].sort());
    assert.deepEqual(properties.font.enum, Object.keys(FAMILIES));
});
