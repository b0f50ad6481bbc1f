// Plain JavaScript: this runs before anything is installed.
import { execFileSync, spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The programs of the system that the studio calls, and the Debian package of each. */
const programs = [
  {
    names: ['chromium', 'google-chrome', 'chromium-browser', 'microsoft-edge'],
    package: 'chromium',
    setting: 'TAVREL_BROWSER',
  },
  { names: ['ffmpeg'], package: 'ffmpeg' },
  { names: ['ffprobe'], package: 'ffmpeg' },
  { names: ['yt-dlp'], package: 'yt-dlp' },
];

const macBrowsers = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
];

/** @param {string} name */
function onPath(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(folder, process.platform === 'win32' ? `${name}.exe` : name);
    try {
      accessSync(file, constants.X_OK);
      return file;
    } catch {}
  }
  return undefined;
}

/** The browser that shows the studio's window and runs its page tests. */
export function findChromium() {
  const set = process.env.TAVREL_BROWSER;
  if (set) return set;
  const found = programs[0]?.names.map(onPath).find(Boolean);
  return found ?? macBrowsers.find(path => existsSync(path));
}

function hasChineseFont() {
  if (process.platform !== 'linux') return true;
  const fonts = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' });
  return fonts.status === 0 && fonts.stdout.trim() !== '';
}

function missingPackages() {
  const missing = new Set();
  if (!findChromium()) missing.add('chromium');
  for (const program of programs.slice(1)) if (!program.names.some(onPath)) missing.add(program.package);
  if (!hasChineseFont()) missing.add('fontconfig').add('fonts-noto-cjk');
  return [...missing];
}

/**
 * Installs the missing programs where that is possible without asking (root on Debian); elsewhere says what to type.
 * @param {{ required?: string[] }} [options] without these packages the caller can't go on
 */
export function ensureSystemPrograms({ required = ['chromium', 'ffmpeg'] } = {}) {
  const missing = missingPackages();
  if (missing.length === 0) return;
  const apt = onPath('apt-get');
  const command = `apt-get install -y --no-install-recommends ${missing.join(' ')}`;
  if (apt && process.getuid?.() === 0) {
    console.log(`Installing system programs: ${missing.join(', ')}`);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    execFileSync(apt, ['update', '-q'], { stdio: ['ignore', 'ignore', 'inherit'], env });
    execFileSync(apt, command.split(' ').slice(1), { stdio: ['ignore', 'ignore', 'inherit'], env });
    return;
  }
  const advice = apt ? `sudo ${command}` : `Install with your package manager: ${missing.join(', ')}`;
  console.error(
    `Some programs that the studio needs are missing (${missing.join(', ')}). Type:\n\n  ${advice}\n`,
  );
  if (missing.some(name => required.includes(name))) process.exit(1);
}
