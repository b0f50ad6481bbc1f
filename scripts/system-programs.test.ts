import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

/** Makes this process see another system, whose files lie in a folder. */
const pose = (platform: string, root: string) => `
  import fs from 'node:fs';
  import { syncBuiltinESMExports } from 'node:module';
  Object.defineProperty(process, 'platform', { value: '${platform}' });
  process.getuid = () => 1000;
  for (const name of ['accessSync', 'existsSync', 'readFileSync', 'statSync']) {
    const own = fs[name];
    fs[name] = (path, ...rest) => own(/^\\/(etc|opt|Applications)\\//.test(path) ? '${root}' + path : path, ...rest);
  }
  syncBuiltinESMExports();`;

const onLinux = ['bin/ffmpeg', 'bin/ffprobe', 'bin/yt-dlp', 'bin/zenity', 'bin/fc-list'];
const macBrowser = 'Applications/Google Chrome.app/Contents/MacOS/Google Chrome';

/** What each package manager puts where, by a word of its command. */
const systems: [string, string, string, Record<string, string[]>][] = [
  ['Debian', 'linux', 'apt-get', { ' chromium ': [...onLinux, 'bin/chromium'] }],
  ['Ubuntu', 'linux', 'apt-get', { ' ffmpeg ': onLinux, 'chrome.deb': ['bin/google-chrome-stable'] }],
  ['Fedora', 'linux', 'dnf', { ' ffmpeg ': [...onLinux, 'bin/chromium'] }],
  ['Arch', 'linux', 'pacman', { ' ffmpeg ': [...onLinux, 'bin/chromium'] }],
  [
    'Mac',
    'darwin',
    'brew',
    { '-full ': ['opt/homebrew/opt/ffmpeg-full/bin/ffmpeg', 'bin/yt-dlp', macBrowser] },
  ],
  ['Windows', 'win32', 'winget', { FFmpeg: ['bin/ffmpeg.exe', 'bin/yt-dlp.exe', 'bin/chromium.exe'] }],
];

test.runIf(process.platform === 'linux').each(systems)(
  'on %s the printed line brings all that lacks',
  (name, platform, manager, packages) => {
    const root = mkdtempSync(join(tmpdir(), 'tavrel-system-'));
    onTestFinished(() => rmSync(root, { recursive: true }));
    const write = (path: string, text: string) => {
      mkdirSync(dirname(join(root, path)), { recursive: true });
      writeFileSync(join(root, path), text);
      chmodSync(join(root, path), 0o755);
    };
    write('etc/os-release', `NAME="${name}"\nID=${name.toLowerCase()}\n`);
    write('program', '#!/bin/sh\necho "V libx264 H.264"');
    // A snap's stand-in is no browser.
    write('bin/chromium-browser', '#!/bin/sh\nexec /snap/bin/chromium "$@"');
    write('bin/sudo', '#!/bin/sh\nexec "$@"');
    for (const helper of ['curl', 'dpkg', 'rpm']) write(`bin/${helper}`, '#!/bin/sh\necho 42');
    symlinkSync('/bin/sh', join(root, 'bin/sh'));
    const rows = Object.entries(packages).map(([word, files]) => {
      const copies = files.map(
        file =>
          `/bin/mkdir -p "${dirname(join(root, file))}"; /bin/cp "${root}/program" "${join(root, file)}"`,
      );
      return `case "$* " in *"${word}"*) ${copies.join('; ')};; esac`;
    });
    write(`bin/${manager}`, ['#!/bin/sh', ...rows].join('\n'));
    write('pose.mjs', pose(platform, root));
    const env = { PATH: join(root, 'bin'), HOME: root };
    const start = () => {
      const call = `import { ensureSystemPrograms } from '${import.meta.dirname}/system-programs.mjs'; ensureSystemPrograms();`;
      const words = ['--import', join(root, 'pose.mjs'), '--input-type=module', '--eval', call];
      return spawnSync(process.execPath, words, { env, encoding: 'utf8' });
    };
    const first = start();
    expect(first.status).toBe(1);
    const [line = '', ...others] = first.stderr.match(/^ {2}.+/gm) ?? [];
    expect(others).toEqual([]);
    execFileSync('/bin/sh', ['-c', line], { env });
    expect(start()).toMatchObject({ status: 0, stderr: '' });
  },
);
