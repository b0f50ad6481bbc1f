// `npm test`: installs what lacks, then runs every check. Those that share no resource run side by side.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { buildStudio, installPackages, projectRoot } from './prepare.mjs';
import { secondTryMark } from './second-tries.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

ensureSystemPrograms();
installPackages();

/** @type {string[]} */
const secondTries = [];
const runTests = ['vitest', 'run', '--reporter=default', '--reporter=./scripts/second-tries.mjs'];

/** @param {string} name @param {...string} words @returns {Promise<{ passed: boolean, output: string }>} */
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
      resolve({ passed: code === 0, output: stripVTControlCharacters(output) });
    });
  });
}

/** The tests of a journey go on from one another, so its second try is one of the whole file, in a new studio. */
async function checkJourneys() {
  const journeys = [...runTests, '--project', 'journeys'];
  const first = await check('journeys', ...journeys);
  const failures = first.output.matchAll(/^ *FAIL .*?(tests\/journeys\/\S+\.test\.ts)/gm);
  const files = [...new Set([...failures].map(([, file = '']) => file))];
  if (first.passed || files.length === 0 || first.output.includes('Unhandled Errors')) return first;
  const second = await check('journeys, second try', ...journeys, '--maxWorkers=2', ...files);
  if (second.passed) secondTries.push(...files.map(file => secondTryMark + file));
  return second;
}

const results = await Promise.all([
  check('types', 'tsc', '--noEmit'),
  check('style', 'biome', 'check', '.', '--diagnostic-level=error'),
  check('rooms', 'tsx', 'scripts/check-rooms.ts'),
  check('unit tests', ...runTests, '--project', 'logic', '--project', 'page'),
]);

// Journeys act as a user does: a machine that is busy with other checks would make them wait.
buildStudio();
results.push(await checkJourneys());

const passed = results.filter(result => result.passed).length;
console.log(`\n${secondTries.join('\n') || 'No test needed a second try.'}`);
console.log(`\nChecks:\n${passed} passed, ${results.length - passed} failed`);
process.exit(passed === results.length ? 0 : 1);
