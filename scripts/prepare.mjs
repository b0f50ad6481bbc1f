// Plain JavaScript: this runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { hostSockets, isAnswered, isOpenAlready, userDataFolder } from '../src/host/openHost.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

/** Older ones fail in the middle of it, with a stack trace. */
function requireNode() {
  const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
  const [, least = ''] = /([\d.]+)/.exec(engines.node) ?? [];
  const own = process.versions.node;
  if (own.localeCompare(least, 'en', { numeric: true }) >= 0) return;
  const { platform } = process;
  const command =
    platform === 'darwin'
      ? 'brew install node'
      : platform === 'win32'
        ? 'winget install OpenJS.NodeJS.LTS'
        : `${process.getuid?.() === 0 ? '' : 'sudo '}npm install -g node@22`;
  console.error(`Tavrel needs Node.js ${least} or later, and this is ${own}. Type:\n\n  ${command}\n`);
  process.exit(1);
}
requireNode();

export const projectRoot = fileURLToPath(new URL('..', import.meta.url));
/** Beside what was built: checkouts may share their packages. */
const stampFolder = join(projectRoot, 'dist', '.built');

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
  runOrEnd('npm', ['ci', '--no-audit', '--no-fund']);
}

/** What went wrong stands on the screen already. @param {string} program @param {string[]} words */
function runOrEnd(program, words) {
  // Without a shell npm.cmd can't be started on Windows.
  const options = /** @type {const} */ ({
    cwd: projectRoot,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  const { status, error } = spawnSync(program, words, options);
  if (error) console.error(error.message);
  if (status !== 0) process.exit(status ?? 1);
}

/** Seen from the project, whose own path may have blanks: Windows needs a shell here. @param {string} tool */
export const toolPath = tool => join('node_modules', '.bin', tool);

/** @param {...string} words */
export function runTool(...words) {
  const [tool = '', ...args] = words;
  runOrEnd(toolPath(tool), args);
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

/** Whether a studio is open. It loads parts of itself late: a new build would take them away. */
export async function isStudioOpen() {
  for (const path of hostSockets(userDataFolder())) if (await isAnswered(path)) return true;
  return false;
}

/** Whether `npm start` opens a window here. */
function wantsWindow() {
  const { DISPLAY, WAYLAND_DISPLAY, TAVREL_BROWSER_SWITCHES = '' } = process.env;
  if (process.argv.includes('--no-window')) return false;
  return Boolean(
    process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY || /--headless/.test(TAVREL_BROWSER_SWITCHES),
  );
}

/** All that the studio needs before it can run. @param {{ needsBrowser?: boolean }} [options] */
export async function prepareStudio({ needsBrowser = wantsWindow() } = {}) {
  if (await isStudioOpen()) {
    console.log(isOpenAlready);
    process.exit();
  }
  ensureSystemPrograms({ needsBrowser });
  installPackages();
  buildStudio();
}
