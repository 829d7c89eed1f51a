// Lays the pictures of an atlas on one page.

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
