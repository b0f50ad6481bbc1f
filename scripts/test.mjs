// `npm test`: installs what lacks, then runs every check. Those that share no resource run side by side.
import { spawn } from 'node:child_process';
import { stripVTControlCharacters } from 'node:util';
import { buildStudio, installPackages, isStudioOpen, projectRoot, toolPath } from './prepare.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

if (await isStudioOpen()) {
  console.error('The studio is open, and the tests would build under it. Close it first.');
  process.exit(1);
}
ensureSystemPrograms();
installPackages();

/** @type {string[]} */
const secondTries = [];

/** @typedef {{ name: string, passed: boolean, output: string }} Result */

/** @param {string} name @param {...string} words @returns {Promise<Result>} */
function check(name, ...words) {
  const started = Date.now();
  const [tool = '', ...args] = words;
  return new Promise(resolve => {
    const child = spawn(toolPath(tool), args, {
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
      resolve({ name, passed: code === 0, output: stripVTControlCharacters(output) });
    });
  });
}

/**
 * On a shared machine a browser can be held up at any step; a fault in the code fails twice. A second try is one of
 * the whole file, since the tests of a journey go on from one another, and of all files after an error that no test
 * has caught: nobody knows whose it was.
 * @param {string} name @param {...string} projects
 */
async function checkTests(name, ...projects) {
  const run = ['vitest', 'run', '--reporter=default', ...projects.map(project => `--project=${project}`)];
  const first = await check(name, ...run);
  const failures = first.output.matchAll(/^ *FAIL .*?(\S+\.test\.tsx?)/gm);
  const files = [...new Set([...failures].map(([, file = '']) => file))];
  const isAnyones = first.output.includes('Unhandled Errors');
  if (first.passed || (files.length === 0 && !isAnyones)) return first;
  const again = isAnyones ? [] : ['--maxWorkers=2', ...files];
  const second = await check(`${name}, second try`, ...run, ...again);
  if (second.passed) secondTries.push(`Passed only on their second try: ${files.join(', ') || name}`);
  return second;
}

const results = await Promise.all([
  check('types', 'tsc', '--noEmit'),
  check('style', 'biome', 'check', '.', '--error-on-warnings'),
  check('rooms', 'tsx', 'scripts/check-rooms.ts'),
  checkTests('unit tests', 'logic', 'page'),
]);

// Journeys act as a user does: a machine that is busy with other checks would make them wait.
buildStudio();
results.push(await checkTests('journeys', 'journeys'));

const failed = results.filter(({ passed }) => !passed);
// Often only the end of a long log is at hand.
for (const { name, output } of failed)
  console.log(`\n── The end of what failed, ${name}:\n${output.slice(-5000)}`);
console.log(`\n${secondTries.join('\n') || 'No test needed a second try.'}`);
console.log(`\nChecks:\n${results.length - failed.length} passed, ${failed.length} failed`);
process.exit(failed.length === 0 ? 0 : 1);
