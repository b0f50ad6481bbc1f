import { expect, test, vi } from 'vitest';
import { applicationFile, checkBootResources, runBootResourceCheck } from './bootResources';

const installation = (platform: string, lacks: string[], isPackaged = true) => ({
  resourcesPath: '/resources',
  platform,
  isPackaged,
  exists: (path: string) => !lacks.some(name => path.endsWith(name)),
});

test.each([
  ['win32', ['yt-dlp.exe'], true, { severity: 'degraded', missing: ['externals/yt-dlp.exe'] }],
  [
    'darwin',
    ['ffmpeg', 'index.html'],
    true,
    { severity: 'fatal', missing: [applicationFile, 'externals/ffmpeg'] },
  ],
  ['linux', ['ffmpeg', 'yt-dlp'], true, { severity: 'ok', missing: [] }],
  ['win32', ['index.html'], false, { severity: 'ok', missing: [] }],
])('on %s without %j (packaged: %s)', (platform, lacks, isPackaged, report) => {
  expect(checkBootResources(installation(platform, lacks, isPackaged))).toEqual(report);
});

test('the user is told only when nothing can be shown', async () => {
  const reporters = { log: vi.fn(), showErrorBox: vi.fn() };
  await runBootResourceCheck(installation('win32', ['ffmpeg.exe']), reporters);
  expect(reporters.showErrorBox).not.toHaveBeenCalled();
  expect(reporters.log).toHaveBeenCalledWith(
    'warn',
    'boot-resource',
    '[bootResourceCheck] severity=degraded missing=externals/ffmpeg.exe',
  );
  await runBootResourceCheck(installation('win32', ['index.html']), reporters);
  const [title, text] = reporters.showErrorBox.mock.lastCall ?? [];
  expect(title).toBe('安装目录不完整');
  expect(text.split('\n').at(-1)).toBe(`缺失：${applicationFile}`);
});
