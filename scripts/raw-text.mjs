// `import text from './file?raw'` gives a file's text, in scripts that run without a build too.
import { readFileSync } from 'node:fs';
import { register } from 'node:module';
import { fileURLToPath } from 'node:url';
import { isMainThread } from 'node:worker_threads';

if (isMainThread) register(import.meta.url);

/** @type {import('node:module').LoadHook} */
export function load(url, context, nextLoad) {
  if (!url.endsWith('?raw')) return nextLoad(url, context);
  const source = `export default ${JSON.stringify(readFileSync(fileURLToPath(url), 'utf8'))}`;
  return { format: 'module', shortCircuit: true, source };
}
