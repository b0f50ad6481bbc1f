// Plain JavaScript: this runs before anything is installed.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { hostSockets, isAnswered, isOpenAlready, userDataFolder } from '../src/host/openHost.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

export const projectRoot = fileURLToPath(new URL('..', import.meta.url));
const stampFolder = join(projectRoot, 'node_modules', '.tavrel');

/** @param {string} path @param {import('node:crypto').Hash} hash */
function addToHash(path, hash) {
  const full = join(projectRoot, path);
  if (!existsSync(full)) return;
  if (statSync(full).isDirectory()) {
    for (const name of readdirSync(full).sort()) addToHash(join(path, name), hash);
  } else if (!/\.test\.tsx?$/.test(path)) {
    hash.update(path).update('\0').update(readFileSync(full));
  }
}

/** @param {string[]} paths */
function fingerprint(paths) {
  const hash = createHash('sha256').update(process.version);
  for (const path of paths) addToHash(path, hash);
  return hash.digest('hex');
}

/**
 * Runs a step only when its inputs differ from those of its last success.
 * @param {string} name @param {string[]} inputs @param {() => boolean} isThere @param {() => void} run
 */
function whenChanged(name, inputs, isThere, run) {
  const stamp = join(stampFolder, name);
  const now = fingerprint(inputs);
  if (isThere() && existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return;
  run();
  mkdirSync(stampFolder, { recursive: true });
  writeFileSync(stamp, now);
}

/** @param {string} path @returns {Record<string, { version?: string, optional?: boolean }>} */
function lockedPackages(path) {
  const { '': _project, ...packages } = JSON.parse(readFileSync(join(projectRoot, path), 'utf8')).packages;
  return packages;
}

/** npm keeps beside the packages what it has installed. Optional ones may be missing: they are for other systems. */
function hasAllPackages() {
  try {
    const installed = lockedPackages('node_modules/.package-lock.json');
    return Object.entries(lockedPackages('package-lock.json')).every(
      ([path, { version, optional }]) =>
        installed[path]?.version === version || (optional && !installed[path]),
    );
  } catch {
    return false;
  }
}

export function installPackages() {
  if (hasAllPackages()) return;
  console.log('Installing packages…');
  // Without a shell npm.cmd can't be started on Windows.
  execFileSync('npm', ['ci', '--no-audit', '--no-fund'], {
    cwd: projectRoot,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
}

/** Seen from the project, whose own path may have blanks: Windows needs a shell here. @param {string} tool */
export const toolPath = tool => join('node_modules', '.bin', tool);

/** @param {...string} words */
export function runTool(...words) {
  const [tool = '', ...args] = words;
  execFileSync(toolPath(tool), args, {
    cwd: projectRoot,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
}

export function buildStudio() {
  const shared = ['src', 'public', 'package-lock.json', 'build.shared.ts'];
  whenChanged(
    'pages',
    [...shared, 'index.html', 'lumaro', 'scripts/editorFiles', 'vite.config.ts', 'vite.editor.config.ts'],
    () => existsSync(join(projectRoot, 'dist', 'pages', 'lumaro', 'index.html')),
    () => {
      runTool('vite', 'build', '--logLevel', 'warn');
      runTool('vite', 'build', '--config', 'vite.editor.config.ts', '--logLevel', 'warn');
    },
  );
  whenChanged(
    'host',
    [...shared, 'sandbox', 'vite.node.config.ts'],
    () => existsSync(join(projectRoot, 'dist', 'host', 'main.js')),
    () => runTool('vite', 'build', '--config', 'vite.node.config.ts', '--logLevel', 'warn'),
  );
}

/** All that the studio needs before it can run. One that is open loads parts of itself late: a new build would take them away. */
export async function prepareStudio() {
  for (const path of hostSockets(userDataFolder())) {
    if (!(await isAnswered(path))) continue;
    console.log(isOpenAlready);
    process.exit();
  }
  ensureSystemPrograms();
  installPackages();
  buildStudio();
}
