import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { findStudioBrowser } from '../browser/studioBrowser';
import { createDesktop } from './desktop';
import { findDialogs, runAppleScript } from './dialogs';
import { addressCommand, revealCommand } from './openWithSystem';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-desktop-'));
const [chrome, edge] = ['/Applications/Google Chrome.app', '/Applications/Microsoft Edge.app'];
const programOf = (application = '') => `${application}/Contents/MacOS/it`;

/** Says which browser is the user's own, and notes what else it was asked. */
beforeAll(() => {
  const usualPath = process.env.PATH;
  const answer = JSON.stringify({ path: chrome, id: 'com.google.Chrome' });
  const script = `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/asked'\necho '${answer}'\n`;
  writeFileSync(join(folder, 'osascript'), script, { mode: 0o755 });
  process.env.PATH = `${folder}${delimiter}${usualPath}`;
  return () => {
    process.env.PATH = usualPath;
    rmSync(folder, { recursive: true });
  };
});

test.skipIf(process.platform === 'win32')('on a Mac the studio leaves the usual browser alone', async () => {
  const [profile, older] = [join(folder, 'new'), join(folder, 'older')] as const;
  mkdirSync(older);
  const find = (place: string, ...applications: (string | undefined)[]) =>
    findStudioBrowser(place, 'darwin', applications.map(programOf));
  expect(await find(profile, chrome, edge)).toBe(programOf(edge));
  expect(existsSync(profile)).toBe(true);
  expect(await find(profile, chrome, edge)).toBe(programOf(edge));
  expect(await find(profile, chrome)).toBe(programOf(chrome));
  expect(await find(older, chrome, edge)).toBe(programOf(chrome));

  const address = 'https://example.com/?a=1&b=2';
  const ownInstance = ['open', ['-n', '-b', 'com.google.Chrome', '--args', address]];
  expect(await addressCommand(address, programOf(chrome), 'darwin')).toEqual(ownInstance);
  expect(await addressCommand(address, programOf(edge), 'darwin')).toEqual(['open', [address]]);
});

test.skipIf(process.platform === 'win32')('a dialog on a Mac comes to the front first', async () => {
  onTestFinished(() => rmSync(join(folder, 'asked')));
  await runAppleScript('display alert (item 1 of argv)', '"; quit');
  const lines = ['on run argv', 'activate', 'display alert (item 1 of argv)', 'end run'];
  expect(readFileSync(join(folder, 'asked'), 'utf8').trim().split('\n')).toEqual([
    ...lines.flatMap(line => ['-e', line]),
    '"; quit',
  ]);
});

test.skipIf(process.platform === 'win32')(
  'a dialog on Windows has an owner that comes to the front first',
  async () => {
    const program = `${folder}/system\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;
    writeFileSync(program, '#!/bin/sh\nfor script; do :; done; echo "$script"', { mode: 0o755 });
    vi.stubEnv('SystemRoot', `${folder}/system`);
    onTestFinished(() => void vi.unstubAllEnvs());
    const { chooseFolder, chooseSaveFile } = findDialogs('win32');
    for (const script of [await chooseFolder({}), await chooseSaveFile({})])
      expect(script).toMatch(/\$o\.Show\(\); \$o\.Activate\(\);.*\$d\.ShowDialog\(\$o\)/s);
  },
);

test.skipIf(process.platform !== 'linux')(
  'saving begins in the folder of the last file, with a name that is free',
  async () => {
    const stick = mkdtempSync(join(folder, 'stick-'));
    const answer = join(stick, 'b.png');
    const script = `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/asked'\necho '${answer}'\n`;
    writeFileSync(join(folder, 'zenity'), script, { mode: 0o755 });
    const desktop = createDesktop(
      () => ({}) as never,
      undefined,
      () => {},
    );
    async function placeOfNext() {
      expect(await desktop.chooseSaveFile({} as never, { suggestedPath: '/downloads/a.png' })).toBe(answer);
      return /--filename=(.*)/.exec(readFileSync(join(folder, 'asked'), 'utf8'))?.[1];
    }
    expect([await placeOfNext(), await placeOfNext()]).toEqual(['/downloads/a.png', join(stick, 'a.png')]);
    writeFileSync(join(stick, 'a.png'), '');
    expect(await placeOfNext()).toBe(join(stick, 'a (2).png'));
    rmSync(stick, { recursive: true });
    expect(await placeOfNext()).toBe('/downloads/a.png');
  },
);

test('the explorer gets what it understands', async () => {
  expect(revealCommand('C:\\Tavrel 作品\\a.png', 'win32')).toEqual([
    'explorer.exe',
    ['/select,"C:\\Tavrel 作品\\a.png"'],
    { ignoreExitCode: true, isVerbatim: true },
  ]);
  const address = 'https://example.com/?a=1';
  expect((await addressCommand(address, undefined, 'win32'))[0]).toBe('rundll32.exe');
});
