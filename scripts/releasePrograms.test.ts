/*
 * Checks that a release can be laid out, packed, unpacked and started, and that a bad set of
 * programs stops it with a clear message. `workshop` builds a temporary folder of small shell
 * scripts that act as ffmpeg, yt-dlp, Node and the macOS tools, and puts the tools first in
 * `PATH`. The first test goes all the way to running the launcher's command; the second spoils one
 * thing at a time before `add` is called.
 */
import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { unpackRelease } from '@/host/update/archive';
import { packRelease } from './packRelease';
import { addPrograms } from './releasePrograms';

/**
 * The blanks around each name matter: `checkFfmpeg` searches for the name with a blank on both
 * sides.
 */
const full = ' subtitles \n libx264 \n libx265 \n libvpx-vp9 \n libopus \n libmp3lame ';

/** Programs that print a text, and the folder of the release that they go into. */
function workshop(platform: NodeJS.Platform) {
  const work = mkdtempSync(join(tmpdir(), '发布-'));
  onTestFinished(() => rmSync(work, { recursive: true }));
  const [externals, system, folder] = ['externals', 'system', 'release'].map(name => join(work, name)) as [
    string,
    string,
    string,
  ];
  const usualPath = process.env.PATH;
  // Placed in front, so `otool`, `lipo` and `xattr` are found here before any of the system's own.
  // The old path returns after the test.
  process.env.PATH = `${system}${delimiter}${usualPath}`;
  onTestFinished(() => {
    process.env.PATH = usualPath;
  });
  const fileOf = (name: string) => (platform === 'win32' ? `${name}.exe` : name);
  function write(path: string, text: string) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text, { mode: 0o755 });
  }
  // The script ignores its arguments, so one text answers both `-filters` and `-encoders`. The
  // quoted END keeps the shell from expanding anything in it.
  const prints = (text: string) => `#!/bin/sh\ncat <<'END'\n${text}\nEND\n`;
  write(join(externals, fileOf('ffmpeg')), prints(full));
  write(join(externals, fileOf('yt-dlp')), prints('2026.01.01'));
  write(join(system, 'otool'), prints('it:\n\t/usr/lib/libSystem.B.dylib (compatibility version 1.0.0)'));
  write(join(system, 'lipo'), prints('x86_64 arm64'));
  write(join(system, 'xattr'), `#!/bin/sh\necho "$@" >> "${work}/asked"\n`);
  // Prints its own path and its arguments, which shows which Node was started and with what.
  write(join(work, 'node'), '#!/bin/sh\necho "$0" "$@"');
  write(join(folder, 'app/dist/host/launcher.js'), '');
  write(join(folder, 'app/package.json'), '{}');
  const add = () => addPrograms(folder, { platform, arch: 'arm64', node: join(work, 'node'), externals });
  return { work, externals, system, folder, write, prints, add, fileOf };
}

test.runIf(process.platform === 'linux').each(['win32', 'darwin'] as const)(
  'on %s an unpacked release starts with its own Node, and a linked program came along',
  async platform => {
    const { work, externals, folder, add, fileOf } = workshop(platform);
    const ffmpeg = join(externals, fileOf('ffmpeg'));
    // ffmpeg becomes a link to a file outside `externals`. Packing skips links, so it reaches the
    // archive only if `addPrograms` copies what the link points to.
    renameSync(ffmpeg, join(work, 'elsewhere'));
    symlinkSync(join(work, 'elsewhere'), ffmpeg);
    add();
    const { archive } = await packRelease(folder, '1.0.0');
    const [zip, unpacked] = [join(work, 'a.zip'), join(work, '解开 了')];
    writeFileSync(zip, archive);
    await unpackRelease(zip, unpacked);

    // The Windows launcher can't run here, so its last command, the line before the final empty
    // one, is rewritten for `sh`: the folder replaces `%~dp0`, slashes are turned and `--a` takes
    // the place of `%*`.
    const command =
      platform === 'darwin'
        ? `"${unpacked}/tavrel" --a`
        : (readFileSync(join(unpacked, 'Tavrel.cmd'), 'utf8').split(/\r\n/).at(-2) ?? '')
            .replaceAll('%~dp0', `${unpacked}/`)
            .replaceAll('\\', '/')
            .replace('%*', '--a');
    const printed = execFileSync('sh', ['-c', command], { encoding: 'utf8' });
    expect(printed).toBe(
      `${join(unpacked, fileOf('node'))} ${join(unpacked, 'app/dist/host/launcher.js')} --a\n`,
    );
    expect(readFileSync(join(unpacked, 'externals', fileOf('ffmpeg')), 'utf8')).toContain('libx264');
    // The macOS launcher must clear the mark from the whole unpacked folder, whose name has a
    // blank and so tests its quoting.
    if (platform === 'darwin')
      expect(readFileSync(join(work, 'asked'), 'utf8')).toBe(`-dr com.apple.quarantine ${unpacked}\n`);
  },
);

// Each row has a title, a way to spoil the workshop and a part of the expected message. They use
// macOS because its programs go through the most checks.
test.runIf(process.platform === 'linux').each<[string, (of: ReturnType<typeof workshop>) => void, string]>([
  ['no ffmpeg', ({ externals }) => rmSync(join(externals, 'ffmpeg')), 'needs ffmpeg'],
  ['no folder', ({ externals }) => rmSync(externals, { recursive: true }), 'needs ffmpeg'],
  [
    'an ffmpeg without subtitles',
    ({ externals, write, prints }) =>
      write(join(externals, 'ffmpeg'), prints(full.replace('subtitles', 'sub'))),
    'lacks subtitles',
  ],
  [
    'a yt-dlp that fails',
    ({ externals, write }) => write(join(externals, 'yt-dlp'), '#!/bin/sh\nexit 3'),
    'ended with 3',
  ],
  [
    'libraries of a package manager',
    ({ system, write, prints }) =>
      write(join(system, 'otool'), prints('it:\n\t/opt/homebrew/lib/libx.dylib (1)')),
    'needs /opt/homebrew/lib/libx.dylib',
  ],
  [
    'another processor',
    ({ system, write, prints }) => write(join(system, 'lipo'), prints('x86_64')),
    'not for arm64',
  ],
])('%s: no release, and a sentence', (_, spoil, sentence) => {
  const place = workshop('darwin');
  spoil(place);
  expect(place.add).toThrow(sentence);
});
