import assert from 'node:assert/strict';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { build } from './build.mjs';
import { calendarOf } from './tables/calendar.mjs';
import { untranslatedTexts } from './texts.mjs';

const testFolder = fs.mkdtempSync(path.join(os.tmpdir(), 'content-'));
const [content, out] = ['content', 'out'].map(name => path.join(testFolder, name));
after(() => fs.rmSync(testFolder, { recursive: true }));
beforeEach(() => fs.rmSync(content, { recursive: true, force: true }));

function write(files) {
    for (const [name, text] of Object.entries(files)) {
        fs.mkdirSync(path.dirname(path.join(content, name)), { recursive: true });
        fs.writeFileSync(path.join(content, name), text);
    }
}
const outputFile = target => path.join(out, target);
const textFiles = files => {
    const languages = ['es', 'de', 'fr', 'nl', 'it', 'pt', 'tr', 'el', 'sv', 'nb'].map(id => [`texts/${id}.tsv`, 'key\ttext\tsame\n']);
    return { ...Object.fromEntries(languages), ...files };
};

test('every mistake is one line: file, line number, what is wrong and what to do', async () => {
    write({
        ...textFiles({ 'texts/en.tsv': 'key\ttext\tnote\n' }),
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
        'content/layout/Map.json:2: "like" names the record "Styles.big", which does not exist; write FILE.NAME of one in content/layout',
        'content/layout/Map.json:3: "Map.b" takes its values from this record; give one of them its own values',
        'content/tables/A.json:3: "x" is no value; texts stand in quotes, numbers are written like 0.5 (column 12)',
        'content/tables/B.json:2: "a" stands twice in this record; remove one of them (column 2)',
        'content/tables/C.json:1: "," or "]" is missing here; add it (column 6)',
        'content/tables/D.json:1: a text has no end; close it with " (column 7)',
        'content/tables/E.json:1: a "," stands before "]"; remove it (column 12)',
        'content/tables/F.json: no table is called F; tools/content/tables/schema.json has their names',
        'content/tables/start.json: the table DATA_VERSION also comes from score.json; remove one of them',
    ]);
    assert.ok(!fs.existsSync(outputFile('assets/mobileData.bin')));
});

/// Lines of tables with mistakes, each followed by the messages that it must cause.
const MISTAKES_BY_TABLE = {
    CONFIG: [
        ['{"LEVELS_BATCHING": {"maxLevel": 2600},', 'there is no level 2600; correct this, or add it first'],
        ['"FREE_LIFE_TIMES": 1200,', '"FREE_LIFE_TIMES" means nothing here; perhaps it is "FREE_LIFE_TIME"'],
        ['"MAX_LIVES_SLOTS": 0}', '0 does not fit here; write 1 or more (maximum number of slots for lives; not used yet)'],
    ],
    END_GAME: [
        ['{"info": [{"numLevels": 8, "rewardLevels": [2, 4, 6], "rewards": [{}, {}, {}],', 'there is no gift of set 2 after level 8; correct this, or add it first',
            '"range" must go on with 1 here; add what is missing, or correct the numbers'],
        ['"range": [2, 1]}]}', '[2,1] is not in ascending order; write the smaller number first'],
    ],
    TUTORIALS: [
        ['[{"id": "level1_1_match", "type": "simpelClick"},', '"simpelClick" means nothing here; perhaps it is "simpleClick"'],
        ['{"id": "level1_2_match", "type": "simpleClick", "trigger": ["gameRedy", 1]},', '"gameRedy" means nothing here; perhaps it is "gameReady"'],
        ['{"id": "level2_2_play", "type": "simpleClick"},', 'there is no text tutorial_level2_2_play; correct this, or add it first'],
        ['{"id": "level1", "type": "simpleClick"}]', 'there is no tutorial step level1; correct this, or add it first'],
    ],
    boosters: [
        ['{"HELPERS": [', 'this list has length 3; write 13 or more (the boosters: price, first level, number of free ones. Change prices here)'],
        ['["magnifingGlass", "inGame", 50, "coins", true, 7],', '"magnifingGlass" means nothing here; perhaps it is "magnifyingGlass"'],
        ['["lamp", "inGame", "50", "coins", true, 7],', '"50" does not fit here; write a whole number'],
        ['["bomb", "inGame", -50, "coins", true, 7]]}', '-50 does not fit here; write 0 or more (price)'],
    ],
    items: [
        ['{"ZONE_TREASURE_DATA": [{"zoneRange": [1, 8], "zoneTreasures": [{"level": 1, "keys": 4, "rewards": {"cash": 5}}]}]}',
            '"cash" means nothing here; there are coins, lives, helpers'],
    ],
    store: [
        ['{"SERVER_PRODUCTS": {"coinPanel": {"packages": []}, "coinsPanel": {"packages": [', '"coinPanel" means nothing here; perhaps it is "coinsPanel"',
            'this list has length 6; write 5 or less (the store has no space for more)'],
        ['{"id": "1", "platformId": "k.1", "price": "$1.99", "award": {"coins": 100}},'],
        ['{"id": "1", "platformId": "k.2", "price": "$1.99", "award": {"coins": 100}},', 'there is another product 1; rename one of them'],
        ['{"id": "3", "platformId": "k.3", "award": {"coins": 200}},', '"price" is missing here; add it',
            'its award.coins is more than that of the one before; put the largest first'],
        ['{"id": "4", "platformId": "k.4", "price": "1.99", "award": {"coins": "100"}},',
            '"1.99" does not fit here; write it like "$1.99"', '"100" does not fit here; write a whole number'],
        ['{"id": "5", "platformId": "k.5", "price": "$1.99", "award": {"trigger": "9"}, "locale": "product_5"},',
            'there is no product 9; correct this, or add it first', 'there is no text product_5; correct this, or add it first'],
        ['{"id": "6", "platformId": "k.6", "price": "$1.99", "award": {"coins": 100}, "priceCut": 20}],', 'it is never shown here; remove it'],
        ['"sale": "christmas"},', '"christmas" means nothing here; there are valentines, thanksgiving, spring, general, patrick, halloween, xmas, easter'],
        ['"specialOffer": {"packages": [{"id": "7", "platformId": "k.7", "price": "$1.99", "award": {"coins": 100}},',
            'this list has length 2; write 1 or less (only one is shown)'],
        ['{"id": "8", "platformId": "k.8", "price": "$1.99", "award": {"coins": 100}}]}},'],
        ['"SERVER_PROGRESSIVE_SALE": {"defaultClientCooldown": 3600, "pause": 3600, "saleId": "1"}}', 'there is no offer of progressivePanel 1; correct this, or add it first'],
    ],
    events: [
        ['{"SERVER_LIVE_OPS": ['],
        ['{"id": 1, "category": "merchant", "type": "counter", "duration": 3600, "joinable": 3600, "levels": [{"id": 1}],'],
        ['"opens": [{"weekday": 8, "week": 1, "of": 1}]},', '8 does not fit here; write 6 or less (0 is Sunday)'],
        ['{"id": 1, "category": "merchant", "type": "counter", "duration": 3, "levels": [{"id": 1},', 'there is another event 1; rename one of them',
            '3 does not fit here; write 3600 or more (seconds from joining to the end)', '"joinable" is missing here; add it'],
        ['{"id": 3, "rewards": [{"type": "currency", "name": "coins"}]}],', '"id" must go on with 2 here; add what is missing, or correct the numbers', '"amount" is missing here; add it'],
        ['"opens": []},', 'this list has length 0; write 1 or more (the days on which it opens)'],
        ['{"id": 2, "category": "festival", "type": "regular", "duration": 3600, "joinable": 3600,',
            `there is no ${['Bg', 'Board', 'Button', 'Picture'].map(name => `picture liveopsEx/festival7${name}`).join(', no ')}, ${
                ['start', 'win', 'fail'].flatMap(panel => ['title', 'description'].map(text => `no text panel_${panel}_liveop_event_${text}_festival7`)).join(', ')
            }; correct this, or add it first`],
        ['"levels": [{"id": 1, "artNo": 7, "localeNo": 7, "difficultyProbability": [1, 0, 0, 0, 0], "taskProbability": [1, 0, 0]},'],
        ['{"id": 2, "difficultyProbability": [0, 0, 0, 0, 0], "taskProbability": [1, 0, 0], "pos": [1, 1], "chest": {}}],',
            '0 does not fit here; write more than 0', '"artId" is missing here; add it', '"character" is missing here; add it'],
        ['"opens": [{"weekday": 6, "week": 3, "of": 2}]}],', '"week" is more than "of"; write 2 or less'],
        ['"ADDITIONAL_LIVE_OPS_SETTINGS": {"festivol": []}}', 'there is no event theme festivol; correct this, or add it first'],
    ],
};

test('a mistake in a table is reported with its line', async () => {
    write(textFiles({ 'texts/en.tsv': 'key\ttext\tnote\ntutorial_level1_1_match\tTap!\t\ntutorial_level1_2_match\tTap!\t\ntutorial_level1\tTap!\t\n' }));
    for (const [name, lines] of Object.entries(MISTAKES_BY_TABLE)) write({ [`tables/${name}.json`]: lines.map(([line]) => line).join('\n') });
    const expected = Object.entries(MISTAKES_BY_TABLE).flatMap(([name, lines]) =>
        lines.flatMap(([, ...messages], i) => messages.map(what => `content/tables/${name}.json:${i + 1}: ${what}`)));
    assert.deepEqual((await build({ out, content })).sort(), expected.sort());
});

// GameServerTest checks the same week in the game server
test('the calendar numbers the weeks in the same way as the table of events', () => {
    const event = (category, type, opens) => ({ category, type, opens, levels: [{ id: 1, localeNo: 2 }] });
    const events = [event('festival', 'regular', [{ weekday: 5, week: 1, of: 3 }]), event('merchant', 'counter', [{ weekday: 1, week: 1, of: 1 }])];
    assert.deepEqual(calendarOf(events, 1.8e12), ['10 January, week 3 of 3: Mon merchant',
        '17 January, week 1 of 3: Mon merchant, Fri festival2', '24 January, week 2 of 3: Mon merchant']);
});

test('a value that is missing in the tables is reported', async () => {
    write({ 'tables/start.json': '{"DATA_VERSION": "1"}' });
    const messages = await build({ out, content });
    assert.ok(messages.includes('content/tables/CONFIG.json: "FREE_LIFE_TIME" is missing (seconds until a player gets a lost life back); add it'));
    assert.ok(!messages.some(line => line.includes('DATA_VERSION')));
});

test('a translation must have the same markers as the English text, and no other keys', async () => {
    const english = 'key\ttext\tnote\nplay\tPlay %0\tbutton\nok\tOK\tbutton 3\nhint\t|C a tile.%nThen %0.\t\n';
    const right = 'key\ttext\tsame\nplay\tJ %0\nok\tOK\tyes\nhint\t%0%n|C\n';
    const all = Object.fromEntries(Object.keys(textFiles({})).map(name => [name, right]));
    write({ ...all, 'texts/en.tsv': english, 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), []);
    const { LOCALES } = JSON.parse(fs.readFileSync(outputFile('assets/mobileData.json')));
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
        'content/texts/de.tsv:4: "ok" is the English text; translate it, or write "yes" in the third column if it is the same on purpose',
        'content/texts/fr.tsv:4: en.tsv has no "old"; correct the name, or add it there and in all languages',
        'content/texts/it.tsv:3: "ok" has no text; write it behind a tab',
        'content/texts/it.tsv:5: "play" stands on line 2, too; remove one of them',
        'content/texts/nb.tsv: this language is missing; begin it with a copy of en.tsv',
        'content/texts/sv.tsv:2: "play" begins or ends with a blank; remove it',
        'content/texts/sv.tsv:3: "hint" has a "\\n", which players would read; use %0, %n or |c',
    ]);
});

test('a table of texts that a spreadsheet program has damaged is refused', async () => {
    const mistakesIn = async table => {
        write({ ...textFiles({ 'texts/en.tsv': table }), 'layout/Map.json': '{}' });
        return (await build({ out, content })).map(line => line.replace(/;.*/, ''));
    };
    const table = 'key\ttext\tnote\nplay\tPlay\t\nletter\t“Dear Kel, café!”\t"soup"\n';
    assert.deepEqual(await mistakesIn(table), []);
    for (const quoted of [table.replace(/".*"/, '""$&""'), table.replace(/“.*”/, '"Dear Kel, café!"')])
        assert.deepEqual(await mistakesIn(quoted), ['content/texts/en.tsv:3: quotation marks stand around texts']);
    assert.deepEqual(await mistakesIn(Buffer.from(table, 'latin1')), ['content/texts/en.tsv:3: a letter is lost here']);
});

test('a text that is not translated is shown in English', async () => {
    const all = textFiles({ 'texts/en.tsv': 'key\ttext\tnote\nplay\tPlay\tbutton\n', 'texts/de.tsv': 'key\ttext\tsame\nplay\tSpielen\n' });
    write({ ...all, 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), []);
    const { LOCALES } = JSON.parse(fs.readFileSync(outputFile('assets/mobileData.json')));
    assert.deepEqual(LOCALES.slice(1, 4).map(({ keys }) => keys.play), ['Play', 'Spielen', 'Play']);
    const missing = untranslatedTexts(content);
    assert.equal(missing.length, 9);
    assert.equal(missing[0], 'es.tsv lacks "play"; in English: "Play"');
});

test('a text that is longer than en.tsv allows is reported', async () => {
    const right = 'key\ttext\tsame\ntap_key\tdoigt\nhint\t|C %0\n';
    const all = Object.fromEntries(Object.keys(textFiles({})).map(name => [name, right]));
    write({ ...all, 'texts/en.tsv': 'key\ttext\tnote\ntap_key\ttap\tword 12\nhint\t|c %0\tbutton 7: %0 = number\n', 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), []);
    write({ 'texts/fr.tsv': right.replace('%0', '%0 !') });
    assert.deepEqual(await build({ out, content }), ['content/texts/fr.tsv:3: "hint" has 9 letters, and 7 fit; say it shorter']);
});

test('numbers in texts must have the separators of their language', async () => {
    const textOf = (language, number) => `key\ttext\tnote\ndigit_separator\t${{ en: ',', de: '.' }[language] ?? '\u00a0'}\nall\t${language}: ${number} stones\n`;
    const all = Object.fromEntries(Object.keys(textFiles({})).map(name => [name, textOf(name.slice(6, 8), '8\u00a0003')]));
    write({
        ...all, 'texts/en.tsv': textOf('en', '8,003 (Settings > 2027),'), 'texts/de.tsv': textOf('de', '9.15 Uhr, 8.003'),
        'texts/es.tsv': textOf('es', '8003, 40\u00a0012'), 'layout/Map.json': '{}',
    });
    assert.deepEqual(await build({ out, content }), []);
    write({ 'texts/es.tsv': textOf('es', 40012), 'texts/fr.tsv': textOf('fr', 8003), 'texts/de.tsv': textOf('de', '8,003') });
    assert.deepEqual((await build({ out, content })).sort(), [
        'content/texts/de.tsv:3: write "8.003" for "8,003", as this language separates thousands',
        'content/texts/es.tsv:3: write "40\u00a0012" for "40012", as this language separates thousands',
        'content/texts/fr.tsv:3: write "8\u00a0003" for "8003", as this language separates thousands',
    ]);
});

test('straight quotation marks and apostrophes are reported', async () => {
    write({ ...textFiles({ 'texts/en.tsv': 'key\ttext\tnote\nsoup\tKel’s “soup”\t"soup": a joke\nwind\tMara\'s wind\t\n' }), 'layout/Map.json': '{}' });
    assert.deepEqual(await build({ out, content }), [
        'content/texts/en.tsv:3: "wind" has a straight \'; write the language’s own mark, such as “ ” or ’',
    ]);
});

test('layouts can have colours such as "#4B2147" and use the values of a style', async () => {
    write({
        'layout/Styles.json': '{"title": {"size": 50, "color": "#4B2147", "offsets": {"x": 1}}, "big": {"like": "Styles.title", "size": 66}}',
        'layout/Map.json': '{"txtTitle": {"like": "Styles.big", "color": 0, "x": 5}}',
    });
    assert.deepEqual(await build({ out, content }), []);
    const { LAYOUT } = JSON.parse(fs.readFileSync(outputFile('assets/mobileData.json')));
    assert.deepEqual(LAYOUT.Map.txtTitle, { size: 66, color: 0, offsets: { x: 1 }, x: 5 });
    assert.equal(LAYOUT.Styles.title.color, 0x4b2147);
});

test('a mistake in a layout is reported with its line', async () => {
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
