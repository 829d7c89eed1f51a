// Converts the fonts of the game and its pictures from their packages to TrueType files.
import fs from 'fs';
import path from 'path';
import zlib from 'zlib';
import { createRequire } from 'module';

const require = createRequire(import.meta.url);

/// The fonts of each family: package, weight, alphabets. A character is taken from the first font that has it.
export const FAMILIES = {
    'Kelmara Display': [
        ['baloo-2', 800, ['latin', 'latin-ext']],
        ['m-plus-rounded-1c', 900, ['greek', 'cyrillic', 'cyrillic-ext']],
    ],
    'Kelmara Text': [
        ['nunito', 800, ['latin', 'latin-ext', 'cyrillic', 'cyrillic-ext']],
        ['m-plus-rounded-1c', 800, ['greek']],
    ],
};

/// The font names in the game's text styles, and the family that is shown for each.
const FAMILIES_BY_NAME = {
    'Merge Pro Bold': 'Kelmara Display',
    'Times New Roman': 'Kelmara Text',
    Verdana: 'Kelmara Text',
    _sans: 'Kelmara Text',
};

const FONT_FOLDER = 'assets/fonts';

/// The list of all fonts. The game reads it; build steps that draw text use it, so that the fonts are made before.
export const FONT_LIST = `${FONT_FOLDER}/fonts.json`;

/// All font files, in the order in which a character is looked for.
export function fontFiles(out) {
    const { families } = JSON.parse(fs.readFileSync(path.join(out, FONT_LIST), 'utf8'));
    return Object.values(families).flat().map(file => path.join(out, FONT_FOLDER, file));
}

/// Changes the "name" table of a font: the family's name replaces the original one, the names of its makers and its
/// licence stay.
function nameTable(table, family) {
    const NEW_NAMES = { 1: family, 2: 'Regular', 4: family, 6: family.replace(/ /g, '') };
    const KEPT_IDS = [0, 7, 8, 9, 11, 13, 14];
    const records = Object.entries(NEW_NAMES).map(([id, text]) => [Number(id), Buffer.from(text, 'utf16le').swap16()]);
    const texts = table.readUInt16BE(4);
    for (let i = 0; i < table.readUInt16BE(2); i++) {
        const at = 6 + 12 * i, values = [0, 4, 6, 8, 10].map(k => table.readUInt16BE(at + k));
        const [platform, language, id, length, from] = values;
        if (platform === 3 && language === 0x409 && KEPT_IDS.includes(id))
            records.push([id, table.subarray(texts + from, texts + from + length)]);
    }
    records.sort((a, b) => a[0] - b[0]);
    const head = [0, records.length, 6 + 12 * records.length];
    let at = 0;
    for (const [id, text] of records) {
        head.push(3, 1, 0x409, id, text.length, at);
        at += text.length;
    }
    return Buffer.concat([Buffer.from(Uint16Array.from(head).buffer).swap16(), ...records.map(record => record[1])]);
}

function checksum(data) {
    let sum = 0;
    for (let at = 0; at < data.length; at += 4) sum = (sum + data.readUInt32BE(at)) >>> 0;
    return sum;
}

/// A WOFF file is a TrueType font in which each table is compressed by itself.
function woffToTtf(woff, family) {
    const count = woff.readUInt16BE(12), log = Math.floor(Math.log2(count)), head = Buffer.alloc(12 + 16 * count);
    const tables = [head];
    let at = head.length;
    woff.copy(head, 0, 4, 8);
    [count, 16 << log, log, 16 * count - (16 << log)].forEach((value, k) => head.writeUInt16BE(value, 4 + 2 * k));
    for (let i = 0; i < count; i++) {
        const entry = 44 + 20 * i, tag = woff.toString('latin1', entry, entry + 4);
        const [offset, packed, size] = [4, 8, 12].map(k => woff.readUInt32BE(entry + k));
        const stored = woff.subarray(offset, offset + packed);
        const table = packed < size ? zlib.inflateSync(stored) : stored;
        const data = tag === 'name' ? nameTable(table, family) : table, padded = Buffer.alloc((data.length + 3) & ~3);
        data.copy(padded);
        head.write(tag, 12 + 16 * i, 'latin1');
        [checksum(padded), at, data.length].forEach((value, k) => head.writeUInt32BE(value, 16 + 16 * i + 4 * k));
        tables.push(padded);
        at += padded.length;
    }
    return Buffer.concat(tables);
}

export function steps() {
    const files = Object.entries(FAMILIES).flatMap(([family, fonts]) => fonts.flatMap(([name, weight, alphabets]) =>
        alphabets.map(alphabet => ({
            family,
            source: require.resolve(`@fontsource/${name}/files/${name}-${alphabet}-${weight}-normal.woff`),
            file: `${name}-${alphabet}-${weight}.ttf`,
        }))));
    const packages = new Set(Object.values(FAMILIES).flat().map(font => font[0]));
    const licences = [...packages].map(name => [require.resolve(`@fontsource/${name}/LICENSE`), `${name}-licence.txt`]);
    return [{
        name: 'fonts',
        sources: [...files.map(font => font.source), ...licences.map(licence => licence[0])],
        targets: [...files.map(font => font.file), ...licences.map(licence => licence[1])]
            .map(file => `${FONT_FOLDER}/${file}`).concat(FONT_LIST),
        make: async out => {
            const folder = path.join(out, FONT_FOLDER), families = {};
            for (const { family, source, file } of files) {
                fs.writeFileSync(path.join(folder, file), woffToTtf(fs.readFileSync(source), family));
                (families[family] ??= []).push(file);
            }
            for (const [source, file] of licences) fs.writeFileSync(path.join(folder, file), fs.readFileSync(source));
            fs.writeFileSync(path.join(out, FONT_LIST), JSON.stringify({ families, names: FAMILIES_BY_NAME }, null, 2));
        },
    }];
}
