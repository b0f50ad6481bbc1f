// Plain JavaScript: this runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium, findOnPath } from '../src/host/systemPrograms.mjs';

export { findChromium };

/** What the studio calls of the system, and the Debian package that brings it. Any one of the names will do. */
const programs = [
  { names: ['ffmpeg'], package: 'ffmpeg' },
  { names: ['yt-dlp'], package: 'yt-dlp' },
  ...(process.platform === 'linux'
    ? [
        // Only tests call it. Elsewhere ffmpeg may have been put into a folder alone.
        { names: ['ffprobe'], package: 'ffmpeg' },
        // File dialogs. Windows and macOS have their own.
        { names: ['zenity', 'kdialog', 'yad'], package: 'yad' },
      ]
    : []),
];

/** What Homebrew calls them. Its plain ffmpeg burns no subtitles. @type {Record<string, string>} */
const macPackages = { chromium: 'google-chrome', ffmpeg: 'ffmpeg-full', 'yt-dlp': 'yt-dlp' };

/** Where a release takes them from, too. @param {string} name */
const isInExternals = name =>
  ['', '.exe'].some(ending => existsSync(new URL(`../build/externals/${name}${ending}`, import.meta.url)));

/** @param {string} pattern */
function hasFont(pattern) {
  if (process.platform !== 'linux') return true;
  const fonts = spawnSync('fc-list', [pattern, 'family'], { encoding: 'utf8' });
  return fonts.status === 0 && fonts.stdout.trim() !== '';
}

function missingPackages() {
  const missing = new Set();
  // Debian keeps the browser's own words in Chinese apart.
  if (!findChromium()) missing.add('chromium').add('chromium-l10n');
  for (const program of programs)
    if (!program.names.some(name => findOnPath(name) || isInExternals(name))) missing.add(program.package);
  if (!hasFont(':lang=zh')) missing.add('fontconfig').add('fonts-noto-cjk');
  if (!hasFont(':charset=1f4e2')) missing.add('fonts-noto-color-emoji');
  return [...missing];
}

/** @param {string} apt @param {string[]} words */
function runApt(apt, ...words) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  return spawnSync(apt, words, { stdio: ['ignore', 'ignore', 'inherit'], env }).status === 0;
}

/**
 * Installs Debian packages where that is possible without asking (root on Debian). Otherwise says what to type, and
 * answers false.
 * @param {string[]} packages
 */
export function installSystemPackages(packages) {
  const apt = findOnPath('apt-get');
  const words = ['install', '-y', '--no-install-recommends', ...packages];
  if (apt && process.getuid?.() === 0) {
    console.log(`Installing system programs: ${packages.join(', ')}`);
    if (runApt(apt, 'update', '-q') && runApt(apt, ...words)) return true;
  }
  const brewed = packages.flatMap(name => macPackages[name] ?? []);
  const advice = apt
    ? `sudo apt-get ${words.join(' ')}`
    : process.platform === 'darwin'
      ? `brew install ${brewed.join(' ')}`
      : `Install with your package manager: ${packages.join(', ')}`;
  console.error(`Some programs are missing (${packages.join(', ')}). Type:\n\n  ${advice}\n`);
  return false;
}

/** @param {{ required?: string[] }} [options] without these packages the caller can't go on */
export function ensureSystemPrograms({ required = ['chromium', 'ffmpeg'] } = {}) {
  const missing = missingPackages();
  if (missing.length === 0 || installSystemPackages(missing)) return;
  if (missing.some(name => required.includes(name))) process.exit(1);
}
