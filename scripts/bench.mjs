// `npm run bench [name …]`: prints one line for each benchmark: its figure as a ratio to a named reference.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { prepareStudio, projectRoot, runTool } from './prepare.mjs';

await prepareStudio({ needsBrowser: true });

const wanted = process.argv.slice(2);
for (const file of readdirSync(join(projectRoot, 'bench')).sort()) {
  const name = file.replace(/\.bench\.ts$/, '');
  if (name === file || (wanted.length > 0 && !wanted.includes(name))) continue;
  runTool('tsx', '--import', './scripts/raw-text.mjs', join('bench', file));
}
