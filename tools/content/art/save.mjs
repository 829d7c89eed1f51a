// Writes the picture files that the game reads.
import fs from 'fs';
import { execFileSync } from 'child_process';
import { encode } from './png.mjs';

export const savePng = (picture, file) => fs.writeFileSync(file, encode(picture));

/// Transparent places become black. Colours have half the resolution of brightness: the game can hand such a file to
/// the graphics card without converting it, which takes a third of the memory.
export function saveJpeg({ width, height, data }, file, quality = 88) {
    const head = Buffer.from(`P6 ${width} ${height} 255\n`), picture = Buffer.alloc(head.length + 3 * width * height);
    head.copy(picture);
    for (let from = 0, to = head.length; from < data.length; from += 4)
        for (let i = 0; i < 3; i++) picture[to++] = data[from + i] * data[from + 3] / 255 + 0.5;
    execFileSync('cjpeg', ['-quality', quality, '-sample', '2x2', '-optimize', '-outfile', file], { input: picture });
}
