// Lays many pictures on one page.
import { createHash } from 'crypto';
import { blank, visiblePart } from './png.mjs';

const LARGEST = 2048;

/// What is left of a free place when a box is taken out of it: up to four places, which overlap.
function cut(free, box) {
    const right = free.x + free.width, below = free.y + free.height, boxRight = box.x + box.width, boxBelow = box.y + box.height;
    return [
        { ...free, width: box.x - free.x },
        { ...free, height: box.y - free.y },
        { ...free, x: boxRight, width: right - boxRight },
        { ...free, y: boxBelow, height: below - boxBelow },
    ].filter(place => place.width > 0 && place.height > 0);
}

const touch = (a, b) => a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
const holds = (a, b) => a.x <= b.x && a.y <= b.y && a.x + a.width >= b.x + b.width && a.y + a.height >= b.y + b.height;

/// Puts each box as high as it will go on a page of this width. Returns the height, or Infinity when there is no room.
function place(boxes, width) {
    let places = [{ x: 0, y: 0, width, height: LARGEST }], height = 0;
    for (const box of boxes) {
        const fitting = places.filter(free => free.width >= box.width && free.height >= box.height);
        if (!fitting.length) return Infinity;
        const { x, y } = fitting.reduce((best, free) => (free.y < best.y || (free.y === best.y && free.x < best.x) ? free : best));
        Object.assign(box, { x, y });
        height = Math.max(height, y + box.height);
        const [kept, taken] = [false, true].map(isTaken => places.filter(free => touch(free, box) === isTaken));
        const left = taken.flatMap(free => cut(free, box)).sort((a, b) => b.width * b.height - a.width * a.height);
        places = kept;
        for (const free of left) if (!places.some(other => holds(other, free))) places.push(free);
    }
    return height;
}

/// In which order the boxes are laid: which fills a page best depends on the boxes.
const ORDERS = [
    (a, b) => b.height - a.height || b.width - a.width,
    (a, b) => b.width * b.height - a.width * a.height,
    (a, b) => Math.max(b.width, b.height) - Math.max(a.width, a.height),
];

/// Gives every box, { width, height }, its x and y on the smallest page that holds them all; the answer is the
/// page's size, or nothing when they don't fit.
export function pack(boxes) {
    const widest = Math.max(...boxes.map(box => box.width));
    let best;
    for (const order of ORDERS) {
        const sorted = [...boxes].sort(order);
        for (let width = Math.ceil(widest / 64) * 64; width <= LARGEST; width += 64) {
            const height = place(sorted, width);
            if (height <= LARGEST && !(best && best.width * best.height <= width * height)) best = { width, height, sorted };
        }
    }
    if (!best) return undefined;
    place(best.sorted, best.width);
    return { width: best.width, height: best.height };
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
