// Files that the game reads pictures from.
import fs from 'fs';
import { execFileSync } from 'child_process';
import { encode } from './png.mjs';

export const savePng = (picture, file) => fs.writeFileSync(file, encode(picture));

/// What is clear becomes black. Colours are half as sharp as the drawing: so the graphics card keeps them as they are,
/// in a third of the room.
export function saveJpeg({ width, height, data }, file, quality = 88) {
    const picture = ['-size', `${width}x${height}`, '-depth', '8', 'rgba:-', '-background', 'black', '-flatten'];
    execFileSync('convert', [...picture, '-sampling-factor', '4:2:0', '-quality', quality, file], { input: data });
}
