// Pictures as pixels: { width, height, data }, four bytes a pixel (red, green, blue, alpha), alpha not multiplied in.
import zlib from 'zlib';

const SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

export const blank = (width, height) => ({ width, height, data: new Uint8Array(4 * width * height) });

/// Reads what `encode` writes.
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

/// `small` takes the filter that suits each row and packs tightly; without it, parts are written fast. The two slowest
/// filters are left out: without them the files are smaller, and the game reads them in half the time.
export function encode({ width, height, data }, small = true) {
    const row = 4 * width, raw = Buffer.alloc((row + 1) * height), tries = [0, 1, 2].map(() => Buffer.alloc(row));
    for (let y = 0; y < height; y++) {
        const sums = [0, 0, 0], at = y * row;
        for (let i = 0; i < row; i++) {
            const value = data[at + i], left = i > 3 ? data[at + i - 4] : 0, up = y ? data[at + i - row] : 0;
            tries[2][i] = value - up;
            if (!small) continue;
            tries[0][i] = value;
            tries[1][i] = value - left;
            for (let k = 0; k < 3; k++) sums[k] += tries[k][i] < 128 ? tries[k][i] : 256 - tries[k][i];
        }
        const best = small ? sums.indexOf(Math.min(...sums)) : 2;
        raw[y * (row + 1)] = best;
        tries[best].copy(raw, y * (row + 1) + 1);
    }
    const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 6, 0, 0, 0]);
    head.writeUInt32BE(width), head.writeUInt32BE(height, 4);
    const body = zlib.deflateSync(raw, { level: small ? 9 : 1, memLevel: 9 });
    return Buffer.concat([SIGNATURE, chunk('IHDR', head), chunk('IDAT', body), chunk('IEND', Buffer.alloc(0))]);
}

/// The part of a picture that can be seen, with one clear pixel round it where the picture has one, so that its
/// edges stay smooth when it is turned. An alpha of 1 or 2 of 255, the far end of a shadow, counts as clear.
export function visiblePart({ width, height, data }) {
    const seen = (x, y) => data[4 * (y * width + x) + 3] > 2;
    const rowSeen = y => { for (let x = 0; x < width; x++) if (seen(x, y)) return true; };
    const columnSeen = (x, top, bottom) => { for (let y = top; y < bottom; y++) if (seen(x, y)) return true; };
    let top = 0, bottom = height, left = 0, right = width;
    while (top < height && !rowSeen(top)) top++;
    if (top === height) return { left: 0, top: 0, width: 1, height: 1 };
    while (!rowSeen(bottom - 1)) bottom--;
    while (!columnSeen(left, top, bottom)) left++;
    while (!columnSeen(right - 1, top, bottom)) right--;
    [left, top] = [Math.max(0, left - 1), Math.max(0, top - 1)];
    return { left, top, width: Math.min(width, right + 1) - left, height: Math.min(height, bottom + 1) - top };
}
