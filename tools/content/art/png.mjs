// Reads and writes PNG files. In memory a picture is { width, height, data }, with four bytes for each pixel: red,
// green, blue, alpha. The colours are not multiplied by alpha.
import zlib from 'zlib';

const SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

export const blank = (width, height) => ({ width, height, data: new Uint8Array(4 * width * height) });

/// Reads a PNG file that `encode` has written; other files may use features that are missing here.
export function decode(png) {
    const width = png.readUInt32BE(16), height = png.readUInt32BE(20), parts = [], row = 4 * width;
    for (let at = 8, length; at < png.length; at += 12 + length) {
        length = png.readUInt32BE(at);
        if (png.toString('latin1', at + 4, at + 8) === 'IDAT') parts.push(png.subarray(at + 8, at + 8 + length));
    }
    const raw = zlib.inflateSync(Buffer.concat(parts)), picture = blank(width, height), { data } = picture;
    for (let y = 0; y < height; y++) {
        const from = y * (row + 1) + 1, to = y * row, filter = raw[from - 1];
        for (let i = 0; i < row; i++) {
            const left = i > 3 ? data[to + i - 4] : 0, up = y ? data[to + i - row] : 0;
            data[to + i] = raw[from + i] + [0, left, up][filter];
        }
    }
    return picture;
}

function chunk(kind, body) {
    const whole = Buffer.concat([Buffer.alloc(4), Buffer.from(kind, 'latin1'), body, Buffer.alloc(4)]);
    whole.writeUInt32BE(body.length);
    whole.writeUInt32BE(crc(whole.subarray(4, -4)), whole.length - 4);
    return whole;
}

const CRC = Uint32Array.from({ length: 256 }, (_, n) => {
    for (let k = 0; k < 8; k++) n = n & 1 ? 0xedb88320 ^ (n >>> 1) : n >>> 1;
    return n;
});
function crc(data) {
    let sum = -1;
    for (const byte of data) sum = CRC[(sum ^ byte) & 255] ^ (sum >>> 8);
    return ~sum >>> 0;
}

/// `small` chooses the best filter for each row and compresses strongly, for files of the game. Intermediate files are
/// written quickly instead. The two slowest filters of PNG are never used: without them the files are smaller, and the
/// game reads them in half the time.
export function encode({ width, height, data }, small = true) {
    const row = 4 * width, raw = Buffer.alloc((row + 1) * height), filtered = [0, 1, 2].map(() => Buffer.alloc(row));
    for (let y = 0; y < height; y++) {
        const costs = [0, 0, 0], at = y * row;
        for (let i = 0; i < row; i++) {
            const value = data[at + i], left = i > 3 ? data[at + i - 4] : 0, up = y ? data[at + i - row] : 0;
            filtered[2][i] = value - up;
            if (!small) continue;
            filtered[0][i] = value;
            filtered[1][i] = value - left;
            for (let k = 0; k < 3; k++) costs[k] += filtered[k][i] < 128 ? filtered[k][i] : 256 - filtered[k][i];
        }
        const best = small ? costs.indexOf(Math.min(...costs)) : 2;
        raw[y * (row + 1)] = best;
        filtered[best].copy(raw, y * (row + 1) + 1);
    }
    const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 6, 0, 0, 0]);
    head.writeUInt32BE(width), head.writeUInt32BE(height, 4);
    const body = zlib.deflateSync(raw, { level: small ? 9 : 1, memLevel: 9 });
    return Buffer.concat([SIGNATURE, chunk('IHDR', head), chunk('IDAT', body), chunk('IEND', Buffer.alloc(0))]);
}

/// The bounds of the visible part of a picture, with one transparent pixel around it where there is one, so that its
/// edges stay smooth when the picture is rotated. An alpha of 1 or 2 of 255, the outer end of a shadow, counts as
/// invisible.
export function visibleBounds({ width, height, data }) {
    const isVisible = (x, y) => data[4 * (y * width + x) + 3] > 2;
    const isRowVisible = y => { for (let x = 0; x < width; x++) if (isVisible(x, y)) return true; };
    const isColumnVisible = (x, top, bottom) => { for (let y = top; y < bottom; y++) if (isVisible(x, y)) return true; };
    let top = 0, bottom = height, left = 0, right = width;
    while (top < height && !isRowVisible(top)) top++;
    if (top === height) return { left: 0, top: 0, width: 1, height: 1 };
    while (!isRowVisible(bottom - 1)) bottom--;
    while (!isColumnVisible(left, top, bottom)) left++;
    while (!isColumnVisible(right - 1, top, bottom)) right--;
    [left, top] = [Math.max(0, left - 1), Math.max(0, top - 1)];
    return { left, top, width: Math.min(width, right + 1) - left, height: Math.min(height, bottom + 1) - top };
}
