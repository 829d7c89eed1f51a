// Lays many pictures on one page.
import { createHash } from 'crypto';
import { blank, visiblePart } from './png.mjs';

const LARGEST = 2048;

/// Puts each box as high as it will go on a page of this width, tall ones first. Returns the height.
function place(boxes, width) {
    const filled = new Uint16Array(width); // how far down each column is taken
    for (const box of boxes) {
        let best = Infinity;
        for (let x = 0; x + box.width <= width; x++) {
            if (x && filled[x] === filled[x - 1]) continue;
            let y = 0;
            for (let i = x; i < x + box.width && y < best; i++) y = Math.max(y, filled[i]);
            if (y < best) [best, box.x, box.y] = [y, x, y];
        }
        if (best + box.height > LARGEST) return Infinity;
        filled.fill(best + box.height, box.x, box.x + box.width);
    }
    return Math.max(...filled);
}

/// Gives every box, { width, height }, its x and y on the smallest page that holds them all; the answer is the
/// page's size, or nothing when they don't fit.
export function pack(boxes) {
    const sorted = [...boxes].sort((a, b) => b.height - a.height || b.width - a.width);
    const widest = Math.max(...boxes.map(box => box.width));
    let best;
    for (let width = Math.ceil(widest / 64) * 64; width <= LARGEST; width += 64) {
        const height = place(sorted, width);
        if (height <= LARGEST && !(best && best.width * best.height <= width * height)) best = { width, height };
    }
    if (best) place(sorted, best.width);
    return best;
}

/// Copies a part of a picture to a page. Where the part ends at the picture's frame, the edge is repeated once,
/// so that nothing clear shines in when it is drawn larger.
function copy(picture, part, page, toX, toY) {
    const { left, top, width, height } = part;
    const before = [left === 0 ? 1 : 0, top === 0 ? 1 : 0];
    const after = [left + width === picture.width ? 1 : 0, top + height === picture.height ? 1 : 0];
    for (let y = -before[1]; y < height + after[1]; y++)
        for (let x = -before[0]; x < width + after[0]; x++) {
            const u = left + Math.min(Math.max(x, 0), width - 1), v = top + Math.min(Math.max(y, 0), height - 1);
            const from = 4 * (v * picture.width + u);
            page.data.set(picture.data.subarray(from, from + 4), 4 * ((toY + y) * page.width + toX + x));
        }
}

/// Lays pictures, { name, picture }, on one page and tells by name where each lies, all in pixels:
/// { x, y, left, top, width, height, fullWidth, fullHeight }. Nothing when they don't fit.
/// Each has a pixel of its own all round, so two lie 2 apart; pictures that look the same share one place.
export function layOut(pictures) {
    const shapes = new Map();
    const shapeOf = pictures.map(({ picture }) => {
        const look = createHash('sha1').update(`${picture.width} `).update(picture.data).digest('hex');
        if (!shapes.has(look)) {
            const part = visiblePart(picture);
            shapes.set(look, { picture, part, width: part.width + 2, height: part.height + 2 });
        }
        return shapes.get(look);
    });
    const size = pack([...shapes.values()]);
    if (!size) return undefined;
    const page = blank(size.width, size.height), places = {};
    for (const { picture, part, x, y } of shapes.values()) copy(picture, part, page, x + 1, y + 1);
    shapeOf.forEach(({ picture, part, x, y }, i) => {
        const full = { fullWidth: picture.width, fullHeight: picture.height };
        places[pictures[i].name] = { x: x + 1, y: y + 1, ...part, ...full };
    });
    return { page, places };
}
