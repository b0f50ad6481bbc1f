// `npm test`: installs what lacks, then runs every check. Those that share no resource run side by side.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildStudio, installPackages, projectRoot } from './prepare.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

ensureSystemPrograms();
installPackages();

/** @param {string} name @param {...string} words @returns {Promise<boolean>} */
function check(name, ...words) {
  const started = Date.now();
  const [tool = '', ...args] = words;
  return new Promise(resolve => {
    const child = spawn(join(projectRoot, 'node_modules', '.bin', tool), args, {
      cwd: projectRoot,
      shell: process.platform === 'win32',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    let output = '';
    child.stdout.on('data', text => (output += text));
    child.stderr.on('data', text => (output += text));
    child.on('error', error => (output += error.message));
    child.on('close', code => {
      const seconds = Math.round((Date.now() - started) / 1000);
      console.log(`\n── ${name}: ${code === 0 ? 'ok' : 'FAILED'} (${seconds} s)\n${output.trim()}`);
      resolve(code === 0);
    });
  });
}

const stat = [
  check('types', 'tsc', '--noEmit'),
  check('style', 'biome', 'check', '.', '--diagnostic-level=error'),
  check('rooms', 'tsx', 'scripts/check-rooms.ts'),
];
const unit = check('unit tests', 'vitest', 'run', '--project', 'logic', '--project', 'page');
const results = await Promise.all([...stat, unit]);

// The journeys use the built studio, and measure nothing, but a busy machine would make them wait.
buildStudio();
results.push(await check('journeys', 'vitest', 'run', '--project', 'journeys'));

process.exit(results.every(Boolean) ? 0 : 1);
