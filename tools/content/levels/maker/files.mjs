import path from 'path';
import { fileURLToPath } from 'url';
import { levelFilesIn } from '../../levels.mjs';

/// Of the levels, with the stencils and houses.txt beside them.
export const FOLDER = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../../../content/levels');

/// The files of all levels and house boards, by their numbers.
export const levelFiles = () => new Map(levelFilesIn(FOLDER).map(file => [parseInt(path.basename(file), 10), file]));
