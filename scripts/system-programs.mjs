// Plain JavaScript: this runs before anything is installed.
import { execFileSync, spawnSync } from 'node:child_process';
import { findChromium, findOnPath } from '../src/host/systemPrograms.mjs';

export { findChromium };

/** What the studio calls of the system, and the Debian package that brings it. Any one of the names will do. */
const programs = [
  { names: ['ffmpeg'], package: 'ffmpeg' },
  { names: ['ffprobe'], package: 'ffmpeg' },
  { names: ['yt-dlp'], package: 'yt-dlp' },
];

function hasChineseFont() {
  if (process.platform !== 'linux') return true;
  const fonts = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' });
  return fonts.status === 0 && fonts.stdout.trim() !== '';
}

function missingPackages() {
  const missing = new Set();
  // Debian keeps the browser's own words in Chinese apart.
  if (!findChromium()) missing.add('chromium').add('chromium-l10n');
  for (const program of programs) if (!program.names.some(findOnPath)) missing.add(program.package);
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
  const apt = findOnPath('apt-get');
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
