// A worker process of build.mjs: runs each step that it receives as a message, and answers with the list of mistakes.
import fs from 'fs';
import path from 'path';
import { errorLines } from './mistake.mjs';

const [content, out] = process.argv.slice(2);
const modules = new Map();

async function stepsOf(file) {
    if (!modules.has(file)) {
        const steps = await (await import(file)).steps(content);
        modules.set(file, new Map(steps.map(step => [step.name, step])));
    }
    return modules.get(file);
}

async function run({ module, name, targets }) {
    try {
        for (const target of targets) fs.mkdirSync(path.dirname(path.join(out, target)), { recursive: true });
        await (await stepsOf(module)).get(name).make(out);
        return targets.filter(t => !fs.existsSync(path.join(out, t))).map(t => `${name}: did not make ${t}`);
    } catch (error) {
        return errorLines(error, content, name);
    }
}

// errors are ignored, since build.mjs may have ended
process.on('message', async step => process.send(await run(step), () => {}));
