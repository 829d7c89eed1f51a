import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { build } from './build.mjs';
import { calendarOf } from './tables/calendar.mjs';
import { untranslated } from './texts.mjs';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'content-'));
const [content, out] = ['content', 'out'].map(name => path.join(home, name));
after(() => fs.rmSync(home, { recursive: true }));
beforeEach(() => fs.rmSync(content, { recursive: true, force: true }));

function write(files) {
    for (const [name, text] of Object.entries(files)) {
        fs.mkdirSync(path.dirname(path.join(content, name)), { recursive: true });
        fs.writeFileSync(path.join(content, name), text);
    }
}
const made = target => path.join(out, target);
const texts = files => {
    const languages = ['es', 'de', 'fr', 'nl', 'it', 'pt', 'tr', 'el', 'sv', 'nb'].map(id => [`texts/${id}.tsv`, 'key\ttext\tsame\n']);
    return { ...Object.fromEntries(languages), ...files };
};

test('every mistake is one line with its place and what to do', async () => {
    write({
        ...texts({ 'texts/en.tsv': 'key\ttext\tnote\n' }),
        'tables/A.json': '{\n  "lives": 5,\n  "coins": x\n}',
        'tables/B.json': '{"a": 1,\n "a": 2}',
        'tables/C.json': '[1, 2\n 3]',
        'tables/D.json': '{"a": "never closed\n}',
        'tables/E.json': '{"a": [1, 2,\n]}',
        'tables/F.json': '{}',
        'tables/score.json': '{"DATA_VERSION": "1"}',
        'tables/start.json': '{"DATA_VERSION": "1"}',
        'layout/Map.json': '{\n "title": {"like": "Styles.big"},\n "a": {"like": "Map.b"},\n "b": {"like": "Map.a"}}',
    });
    assert.deepEqual((await build({ out, content })).sort(), [
        'content/layout/Map.json:2: there is no record "Styles.big" to be like; write FILE.NAME of one in content/layout',
        'content/layout/Map.json:3: "Map.b" is like this record itself; give one of them its own values',
        'content/tables/A.json:3: "x" is no value; texts stand in quotes, numbers are written like 0.5 (column 12)',
        'content/tables/B.json:2: "a" stands twice in this record; remove one of them (column 2)',
        'content/tables/C.json:1: "," or "]" is missing here; add it (column 6)',
        'content/tables/D.json:1: a text has no end; close it with " (column 7)',
        'content/tables/E.json:1: a "," stands before "]"; remove it (column 12)',
        'content/tables/F.json: no table is called F; tools/content/tables/schema.json has their names',
        'content/tables/start.json: the table DATA_VERSION also comes from score.json; remove one of them',
    ]);
    assert.ok(!fs.existsSync(made('assets/mobileData.bin')));
});

/// Lines of tables, each with what the compiler says of it.
const SLIPS = {
    CONFIG: [
        ['{"LEVELS_BATCHING": {"maxLevel": 2600},', 'there is no level 2600; correct this, or add it first'],
        ['"FREE_LIFE_TIMES": 1200,', '"FREE_LIFE_TIMES" means nothing here; perhaps it is "FREE_LIFE_TIME"'],
        ['"MAX_LIVES_SLOTS": 0}', '0 does not fit here; write 1 or more (most slots for lives; nothing asks for it yet)'],
    ],
    END_GAME: [
        ['{"info": [{"numLevels": 8, "rewardLevels": [2, 4, 6], "rewards": [{}, {}, {}],', 'there is no gift of set 2 after level 8; correct this, or add it first',
            '"range" must go on with 1 here; add what is missing, or count anew'],
        ['"range": [2, 1]}]}', '[2,1] runs backwards; write the smaller number first'],
    ],
    TUTORIALS: [
        ['[{"id": "level1_1_match", "type": "simpelClick"},', '"simpelClick" means nothing here; perhaps it is "simpleClick"'],
        ['{"id": "level1_2_match", "type": "simpleClick", "trigger": ["gameRedy", 1]},', '"gameRedy" means nothing here; perhaps it is "gameReady"'],
        ['{"id": "level2_2_play", "type": "simpleClick"},', 'there is no text tutorial_level2_2_play; correct this, or add it first'],
        ['{"id": "level1", "type": "simpleClick"}]', 'there is no lesson level1; correct this, or add it first'],
    ],
    boosters: [
        ['{"HELPERS": [', '3 stand here; write 13 or more (what boosters cost, from which level on, how many come free with their first use)'],
        ['["magnifingGlass", "inGame", 50, "coins", true, 7],', '"magnifingGlass" means nothing here; perhaps it is "magnifyingGlass"'],
        ['["lamp", "inGame", "50", "coins", true, 7],', '"50" does not fit here; write a whole number'],
        ['["bomb", "inGame", -50, "coins", true, 7]]}', '-50 does not fit here; write 0 or more (price)'],
    ],
    store: [
        ['{"SERVER_PRODUCTS": {"coinPanel": {"packages": []}, "coinsPanel": {"packages": [', '"coinPanel" means nothing here; perhaps it is "coinsPanel"',
            '6 stand here; write 5 or less (no more fit into the store)'],
        ['{"id": "1", "platformId": "k.1", "price": "$1.99", "award": {"coins": 100}},'],
        ['{"id": "1", "platformId": "k.2", "price": "$1.99", "award": {"coins": 100}},', 'there is another product 1; call one of them differently'],
        ['{"id": "3", "platformId": "k.3", "award": {"coins": 200}},', '"price" is missing here; add it',
            'its award.coins is more than that of the one before; put the largest first'],
        ['{"id": "4", "platformId": "k.4", "price": "1.99", "award": {"coins": "100"}},',
            '"1.99" does not fit here; write it like "$1.99"', '"100" does not fit here; write a whole number'],
        ['{"id": "5", "platformId": "k.5", "price": "$1.99", "award": {"trigger": "9"}, "locale": "product_5"},',
            'there is no product 9; correct this, or add it first', 'there is no text product_5; correct this, or add it first'],
        ['{"id": "6", "platformId": "k.6", "price": "$1.99", "award": {"coins": 100}, "priceCut": 20}],', 'it is never shown here; remove it'],
        ['"sale": "christmas"},', '"christmas" means nothing here; there are valentines, thanksgiving, spring, general, patrick, halloween, xmas, easter'],
        ['"specialOffer": {"packages": [{"id": "7", "platformId": "k.7", "price": "$1.99", "award": {"coins": 100}},',
            '2 stand here; write 1 or less (no more are shown)'],
        ['{"id": "8", "platformId": "k.8", "price": "$1.99", "award": {"coins": 100}}]}},'],
        ['"SERVER_PROGRESSIVE_SALE": {"defaultClientCooldown": 3600, "pause": 3600, "saleId": "1"}}', 'there is no offer of progressivePanel 1; correct this, or add it first'],
    ],
    events: [
        ['{"SERVER_LIVE_OPS": ['],
        ['{"id": 1, "category": "merchant", "type": "counter", "duration": 3600, "joinable": 3600, "levels": [{"id": 1}],'],
        ['"opens": [{"weekday": 8, "week": 1, "of": 1}]},', '8 does not fit here; write 6 or less (0 is Sunday)'],
        ['{"id": 1, "category": "merchant", "type": "counter", "duration": 3, "levels": [{"id": 1},', 'there is another event 1; call one of them differently',
            '3 does not fit here; write 3600 or more (seconds from joining)', '"joinable" is missing here; add it'],
        ['{"id": 3, "rewards": [{"type": "currency", "name": "coins"}]}],', '"id" must go on with 2 here; add what is missing, or count anew', '"amount" is missing here; add it'],
        ['"opens": []},', '0 stand here; write 1 or more (on which weekdays, each in which week of how many)'],
        ['{"id": 2, "category": "festival", "type": "regular", "duration": 3600, "joinable": 3600,',
            `there is no ${['Bg', 'Button', 'Picture'].map(name => `picture liveopsEx/festival7${name}`).join(', no ')}, ${
                ['start', 'win', 'fail'].flatMap(panel => ['title', 'description'].map(text => `no text panel_${panel}_liveop_event_${text}_festival7`)).join(', ')
            }; correct this, or add it first`],
        ['"levels": [{"id": 1, "artNo": 7, "localeNo": 7, "difficultyProbability": [1, 0, 0, 0, 0], "taskProbability": [1, 0, 0]},'],
        ['{"id": 2, "difficultyProbability": [0, 0, 0, 0, 0], "taskProbability": [1, 0, 0], "pos": [1, 1], "chest": {}}],',
            '0 does not fit here; write more than 0', '"artId" is missing here; add it', '"character" is missing here; add it'],
        ['"opens": [{"weekday": 6, "week": 3, "of": 2}]}],', '"week" is more than "of"; write 2 or less'],
        ['"ADDITIONAL_LIVE_OPS_SETTINGS": {"festivol": []}}', 'there is no event theme festivol; correct this, or add it first'],
    ],
};

test('a slip in a table is named by its line', async () => {
    write(texts({ 'texts/en.tsv': 'key\ttext\tnote\ntutorial_level1_1_match\tTap!\t\ntutorial_level1_2_match\tTap!\t\ntutorial_level1\tTap!\t\n' }));
    for (const [name, lines] of Object.entries(SLIPS)) write({ [`tables/${name}.json`]: lines.map(([line]) => line).join('\n') });
    const expected = Object.entries(SLIPS).flatMap(([name, lines]) =>
        lines.flatMap(([, ...told], i) => told.map(what => `content/tables/${name}.json:${i + 1}: ${what}`)));
    assert.deepEqual((await build({ out, content })).sort(), expected.sort());
});

test('the calendar of events names each week as their table does', () => { // GameServerTest opens one at the same moment
    const event = (category, type, opens) => ({ category, type, opens, levels: [{ id: 1, localeNo: 2 }] });
    const events = [event('festival', 'regular', [{ weekday: 5, week: 1, of: 3 }]), event('merchant', 'counter', [{ weekday: 1, week: 1, of: 1 }])];
    assert.deepEqual(calendarOf(events, 1.8e12), ['10 January, week 3 of 3: Mon merchant',
        '17 January, week 1 of 3: Mon merchant, Fri festival2', '24 January, week 2 of 3: Mon merchant']);
});

test('a number that was removed is named', async () => {
    write({ 'tables/start.json': '{"DATA_VERSION": "1"}' });
    const told = await build({ out, content });
    assert.ok(told.includes('content/tables/CONFIG.json: "FREE_LIFE_TIME" is missing (seconds until a life comes back); add it'));
    assert.ok(!told.some(line => line.includes('DATA_VERSION')));
});

test('a translation has the markers of the English text, and no keys of its own', async () => {
    const english = 'key\ttext\tnote\nplay\tPlay %0\tbutton\nok\tOK\tbutton 3\nhint\t|C a tile.%nThen %0.\t\n';
    const right = 'key\ttext\tsame\nplay\tJ %0\nok\tOK\tyes\nhint\t%0%n|C\n';
    const all = Object.fromEntries(Object.keys(texts({})).map(name => [name, right]));
    write({ ...all, 'texts/en.tsv': english, 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), []);
    const { LOCALES } = JSON.parse(fs.readFileSync(made('assets/mobileData.json')));
    assert.deepEqual(LOCALES.map(({ id }) => id).join(' '), 'en es de fr nl it pt tr el sv nb');
    assert.deepEqual(LOCALES[2].keys, { play: 'J %0', ok: 'OK', hint: '%0%n|C' });

    write({
        'texts/de.tsv': 'key\ttext\tsame\nplay\tSpielen\nhint\t%n|c\nok\tOK\n',
        'texts/fr.tsv': 'key\ttext\tsame\nplay\tJ %0\nhint\t%0%n|C\nold\tVieux\n',
        'texts/it.tsv': 'key\ttext\tsame\nplay\tG %0\nok\t\nhint\t%0%n|C\nplay\tG %0\n',
        'texts/sv.tsv': 'key\ttext\tsame\nplay\tS %0 \nhint\t%0%n|C\\n\n',
    });
    fs.rmSync(path.join(content, 'texts/nb.tsv'));
    assert.deepEqual((await build({ out, content })).sort(), [
        'content/texts/de.tsv:2: "play" has the markers "", but in English "%0"; use the same ones',
        'content/texts/de.tsv:3: "hint" has the markers "%n |c", but in English "%0 %n |c"; use the same ones',
        'content/texts/de.tsv:4: "ok" is the English text; translate it, or write "yes" in the third column if it is meant',
        'content/texts/fr.tsv:4: en.tsv has no "old"; correct the name, or add it there and in all languages',
        'content/texts/it.tsv:3: "ok" has no text; write it behind a tab',
        'content/texts/it.tsv:5: "play" stands on line 2, too; remove one of them',
        'content/texts/nb.tsv: this language is missing; begin it with a copy of en.tsv',
        'content/texts/sv.tsv:2: "play" begins or ends with a blank; remove it',
        'content/texts/sv.tsv:3: "hint" has a "\\n", which players would read; use %0, %n or |c',
    ]);
});

test('a table of texts that a spreadsheet has changed is refused', async () => {
    const mistakesIn = async table => {
        write({ ...texts({ 'texts/en.tsv': table }), 'layout/Map.json': '{}' });
        return (await build({ out, content })).map(line => line.replace(/;.*/, ''));
    };
    const table = 'key\ttext\tnote\nplay\tPlay\t\nletter\t“Dear Kel, café!”\t"soup"\n';
    assert.deepEqual(await mistakesIn(table), []);
    for (const quoted of [table.replace(/".*"/, '""$&""'), table.replace(/“.*”/, '"Dear Kel, café!"')])
        assert.deepEqual(await mistakesIn(quoted), ['content/texts/en.tsv:3: quotation marks stand around texts']);
    assert.deepEqual(await mistakesIn(Buffer.from(table, 'latin1')), ['content/texts/en.tsv:3: a letter is lost here']);
});

test('a text that is not yet translated is shown in English', async () => {
    const all = texts({ 'texts/en.tsv': 'key\ttext\tnote\nplay\tPlay\tbutton\n', 'texts/de.tsv': 'key\ttext\tsame\nplay\tSpielen\n' });
    write({ ...all, 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), []);
    const { LOCALES } = JSON.parse(fs.readFileSync(made('assets/mobileData.json')));
    assert.deepEqual(LOCALES.slice(1, 4).map(({ keys }) => keys.play), ['Play', 'Spielen', 'Play']);
    const missing = untranslated(content);
    assert.equal(missing.length, 9);
    assert.equal(missing[0], 'es.tsv lacks "play"; in English: "Play"');
});

test('a text is no longer than the room that en.tsv tells', async () => {
    const right = 'key\ttext\tsame\ntap_key\tdoigt\nhint\t|C %0\n';
    const all = Object.fromEntries(Object.keys(texts({})).map(name => [name, right]));
    write({ ...all, 'texts/en.tsv': 'key\ttext\tnote\ntap_key\ttap\tword 12\nhint\t|c %0\tbutton 7: %0 = number\n', 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), []);
    write({ 'texts/fr.tsv': right.replace('%0', '%0 !') });
    assert.deepEqual(await build({ out, content }), ['content/texts/fr.tsv:3: "hint" has 9 letters, and 7 fit; say it shorter']);
});

test('numbers in texts look as the counters write them', async () => {
    const textOf = (language, number) => `key\ttext\tnote\ndigit_separator\t${{ en: ',', de: '.' }[language] ?? '\u00a0'}\nall\t${language}: ${number} stones\n`;
    const all = Object.fromEntries(Object.keys(texts({})).map(name => [name, textOf(name.slice(6, 8), '8\u00a0003')]));
    write({
        ...all, 'texts/en.tsv': textOf('en', '8,003 (Settings > 2027),'), 'texts/de.tsv': textOf('de', '9.15 Uhr, 8.003'),
        'texts/es.tsv': textOf('es', '8003, 40\u00a0012'), 'layout/Map.json': '{}',
    });
    assert.deepEqual(await build({ out, content }), []);
    write({ 'texts/es.tsv': textOf('es', 40012), 'texts/fr.tsv': textOf('fr', 8003), 'texts/de.tsv': textOf('de', '8,003') });
    assert.deepEqual((await build({ out, content })).sort(), [
        'content/texts/de.tsv:3: write "8.003" for "8,003", as this language parts thousands',
        'content/texts/es.tsv:3: write "40\u00a0012" for "40012", as this language parts thousands',
        'content/texts/fr.tsv:3: write "8\u00a0003" for "8003", as this language parts thousands',
    ]);
});

test('texts have the quotation marks and apostrophes of books', async () => {
    write({ ...texts({ 'texts/en.tsv': 'key\ttext\tnote\nsoup\tKel’s “soup”\t"soup": a joke\nwind\tMara\'s wind\t\n' }), 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), [
        'content/texts/en.tsv:3: "wind" has a straight \'; write the language’s own mark, such as “ ” or ’',
    ]);
});

test('layouts may name colours and take over styles', async () => {
    write({
        'layout/Styles.json': '{"title": {"size": 50, "color": "#4B2147", "offsets": {"x": 1}}, "big": {"like": "Styles.title", "size": 66}}',
        'layout/Map.json': '{"txtTitle": {"like": "Styles.big", "color": 0, "x": 5}}',
    });
    assert.deepEqual(await build({ out, content }), []);
    const { LAYOUT } = JSON.parse(fs.readFileSync(made('assets/mobileData.json')));
    assert.deepEqual(LAYOUT.Map.txtTitle, { size: 66, color: 0, offsets: { x: 1 }, x: 5 });
    assert.equal(LAYOUT.Styles.title.color, 0x4b2147);
});

test('a slip in a layout is named by its line', async () => {
    write({ 'layout/Map.json': `{
        "closeButton": {"left": 5, "y": 0},
        "txtTitle": {"font": "Kelmara Txt", "widht": 20, "label": {"x": 1}},
        "txtBody": {"color": "#4B214"},
        "txtTime": {"x": "5"}}` });
    const members = /there are like, x, y, width, .*/;
    assert.deepEqual((await build({ out, content })).map(line => line.replace(members, 'there are …')).sort(), [
        'content/layout/Map.json:2: "left" means nothing here; there are …',
        'content/layout/Map.json:3: "Kelmara Txt" means nothing here; perhaps it is "Kelmara Text"',
        'content/layout/Map.json:3: "widht" means nothing here; perhaps it is "width"',
        'content/layout/Map.json:4: "#4B214" does not fit here; write it like "#4B2147"',
        'content/layout/Map.json:5: "5" does not fit here; write a number',
    ]);
});
