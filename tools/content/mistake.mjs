import fs from 'fs';
import path from 'path';

/// Something wrong in a file of the content folder, told to the person who wrote it.
/// Say what is wrong and what to do: new Mistake(file, 12, 'no icon is called "bomp"; see the list in …').
/// Line 0 means the whole file. Throw one, or several as `new AggregateError(mistakes)`.
export class Mistake extends Error {
    constructor(file, line, text) {
        super(text);
        this.file = file;
        this.line = line;
    }
}

/// For programs that report success on a file that they could not write whole.
export function checkSize(file, size) {
    if (fs.statSync(file).size < size) throw Object.assign(new Error(`${file} is cut off`), { code: 'ENOSPC' });
}

/// The line, counted from 1, on which the character at `index` stands.
export const lineAt = (text, index) => text.slice(0, index).split('\n').length;

/// One line for each mistake in a thrown error; files are named as seen from beside the content folder.
/// Any other error is a fault of the compiler and keeps its stack.
export function linesOf(error, content, stepName) {
    if (error instanceof AggregateError) return error.errors.flatMap(one => linesOf(one, content, stepName));
    if (error?.code === 'ENOSPC') return ['The disk is full, or was: make room, then start again.'];
    if (!(error instanceof Mistake)) return [`${stepName}: ${error?.stack ?? error}`];
    const file = path.relative(path.dirname(path.resolve(content)), path.resolve(error.file));
    return [`${file}${error.line ? `:${error.line}` : ''}: ${error.message.replace(/\s*\n\s*/g, ' ')}`];
}

/// Reads a JSON file; a slip in it is a mistake with its line.
export function readJson(file) {
    if (!fs.existsSync(file)) throw new Mistake(file, 0, 'is missing; write it, tools/content/README.md tells how');
    const text = fs.readFileSync(file, 'utf8');
    try {
        return JSON.parse(text);
    } catch (error) {
        const reason = error.message.replace(/ in JSON at position.*|, ".*/s, '');
        throw new Mistake(file, lineOfSlip(text), `${reason}; look for a missing or surplus comma, quote or bracket`);
    }
}

/// The first line with which the text can't go on to be JSON. Not every error message tells the place.
function lineOfSlip(text) {
    const lines = text.trimEnd().split('\n');
    for (let count = 1; count <= lines.length; count++) {
        const begun = lines.slice(0, count).join('\n').trimEnd();
        try {
            JSON.parse(begun);
        } catch (error) {
            const at = /position (\d+)/.exec(error.message);
            if (!/end of JSON/.test(error.message) && !(at && Number(at[1]) >= begun.length)) return count;
        }
    }
    return lines.length;
}
