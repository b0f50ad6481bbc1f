// `npm test`: installs what lacks, then runs every check. Those that share no resource run side by side.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildStudio, installPackages, projectRoot } from './prepare.mjs';
import { secondTryMark } from './second-tries.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

ensureSystemPrograms();
installPackages();

/** @type {string[]} */
const secondTries = [];
const runTests = ['vitest', 'run', '--reporter=default', '--reporter=./scripts/second-tries.mjs'];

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
      secondTries.push(...output.split('\n').filter(line => line.startsWith(secondTryMark)));
      resolve(code === 0);
    });
  });
}

const results = await Promise.all([
  check('types', 'tsc', '--noEmit'),
  check('style', 'biome', 'check', '.', '--diagnostic-level=error'),
  check('rooms', 'tsx', 'scripts/check-rooms.ts'),
  check('unit tests', ...runTests, '--project', 'logic', '--project', 'page'),
]);

// Journeys act as a user does: a machine that is busy with other checks would make them wait.
buildStudio();
results.push(await check('journeys', ...runTests, '--project', 'journeys'));

const passed = results.filter(Boolean).length;
console.log(`\n${secondTries.join('\n') || 'No test needed a second try.'}`);
console.log(`\nChecks:\n${passed} passed, ${results.length - passed} failed`);
process.exit(passed === results.length ? 0 : 1);
