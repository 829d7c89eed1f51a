// Pictures as pixels: { width, height, data }, four bytes a pixel (red, green, blue, alpha), alpha not multiplied in.
import zlib from 'zlib';

const SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

export const blank = (width, height) => ({ width, height, data: new Uint8Array(4 * width * height) });

function paeth(left, up, corner) {
    const guess = left + up - corner;
    const a = Math.abs(guess - left), b = Math.abs(guess - up), c = Math.abs(guess - corner);
    return a <= b && a <= c ? left : b <= c ? up : corner;
}

/// Reads what rsvg-convert and `encode` write: 8 bits a channel, alpha missing where nothing is clear, not interlaced.
export function decode(png) {
    const width = png.readUInt32BE(16), height = png.readUInt32BE(20), parts = [];
    if (png[24] !== 8 || ![2, 6].includes(png[25]) || png[28]) throw Error('not a PNG of 8-bit colours');
    for (let at = 8, length; at < png.length; at += 12 + length) {
        length = png.readUInt32BE(at);
        if (png.toString('latin1', at + 4, at + 8) === 'IDAT') parts.push(png.subarray(at + 8, at + 8 + length));
    }
    const raw = zlib.inflateSync(Buffer.concat(parts)), size = png[25] === 6 ? 4 : 3, row = size * width;
    const lines = new Uint8Array(row * height);
    for (let y = 0; y < height; y++) {
        const from = y * (row + 1) + 1, to = y * row, filter = raw[from - 1];
        for (let i = 0; i < row; i++) {
            const left = i >= size ? lines[to + i - size] : 0, up = y ? lines[to + i - row] : 0;
            const guess = filter === 0 ? 0 : filter === 1 ? left : filter === 2 ? up : filter === 3 ? (left + up) >> 1
                : paeth(left, up, i >= size && y ? lines[to + i - row - size] : 0);
            lines[to + i] = raw[from + i] + guess;
        }
    }
    if (size === 4) return { width, height, data: lines };
    const picture = blank(width, height);
    for (let from = 0, to = 0; from < lines.length; from += 3, to += 4) {
        for (let k = 0; k < 3; k++) picture.data[to + k] = lines[from + k];
        picture.data[to + 3] = 255;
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

/// `small` takes the filter that suits each row and packs tightly; without it, parts are written fast.
export function encode({ width, height, data }, small = true) {
    const row = 4 * width, raw = Buffer.alloc((row + 1) * height), tries = [0, 1, 2, 4].map(() => Buffer.alloc(row));
    for (let y = 0; y < height; y++) {
        const sums = [0, 0, 0, 0], at = y * row;
        for (let i = 0; i < row; i++) {
            const value = data[at + i], left = i > 3 ? data[at + i - 4] : 0, up = y ? data[at + i - row] : 0;
            tries[2][i] = value - up;
            if (!small) continue;
            tries[0][i] = value;
            tries[1][i] = value - left;
            tries[3][i] = value - paeth(left, up, i > 3 && y ? data[at + i - row - 4] : 0);
            for (let k = 0; k < 4; k++) sums[k] += tries[k][i] < 128 ? tries[k][i] : 256 - tries[k][i];
        }
        const best = small ? sums.indexOf(Math.min(...sums)) : 2;
        raw[y * (row + 1)] = [0, 1, 2, 4][best];
        tries[best].copy(raw, y * (row + 1) + 1);
    }
    const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 6, 0, 0, 0]);
    head.writeUInt32BE(width), head.writeUInt32BE(height, 4);
    const body = zlib.deflateSync(raw, { level: small ? 9 : 1, memLevel: 9 });
    return Buffer.concat([SIGNATURE, chunk('IHDR', head), chunk('IDAT', body), chunk('IEND', Buffer.alloc(0))]);
}

/// The picture at one `times`-th of its size: each pixel is the mean of a square, weighed by alpha.
export function shrink(picture, times) {
    const small = blank(Math.ceil(picture.width / times), Math.ceil(picture.height / times)), { data } = picture;
    for (let y = 0, to = 0; y < small.height; y++)
        for (let x = 0; x < small.width; x++, to += 4) {
            let red = 0, green = 0, blue = 0, alpha = 0;
            const right = Math.min((x + 1) * times, picture.width), below = Math.min((y + 1) * times, picture.height);
            for (let v = y * times; v < below; v++)
                for (let u = x * times, at = 4 * (v * picture.width + u); u < right; u++, at += 4) {
                    const a = data[at + 3];
                    red += data[at] * a, green += data[at + 1] * a, blue += data[at + 2] * a, alpha += a;
                }
            if (!alpha) continue;
            [red / alpha, green / alpha, blue / alpha, alpha / (times * times)]
                .forEach((value, k) => (small.data[to + k] = value + 0.5));
        }
    return small;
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
