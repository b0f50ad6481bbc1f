import { enterDesktop } from '@tests/builders/desktopBridge';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { loadCredentials } from '@/platform/credentials';
import { replacePause } from '../transport/pause';
import {
  isInOverseasBucket,
  readOverseasTosConfig,
  toOverseasTosConfig,
  writeOverseasTosConfig,
} from './overseasStorage';
import { ensurePortraitAsset } from './portraitAssets';

const tosConfig = toOverseasTosConfig({
  accessKeyId: 'a',
  accessKeySecret: 's',
  bucket: 'refs',
  region: 'r',
});

beforeEach(() => void stubSettingsStore());
afterEach(() => void vi.useRealTimers());

test.each([
  ['tos.example.com', 'tos.example.com'],
  ['REFS.tos.example.com', 'tos.example.com'],
  ['https://refs.tos.example.com/', 'https://tos.example.com/'],
])('the endpoint %s leads to the bucket once', async (typed, endpoint) => {
  onTestFinished(enterDesktop({}).leave);
  await loadCredentials();
  await writeOverseasTosConfig({ ...tosConfig, endpoint: typed });
  const config = readOverseasTosConfig() ?? tosConfig;
  expect(config.endpoint).toBe(endpoint);
  expect(isInOverseasBucket('https://refs.tos.example.com/a.png', config)).toBe(true);
});

/** A portrait library that answers each question with the next status. "down" is no answer; "slow" takes minutes. */
function openLibrary() {
  let statuses: string[] = [];
  let created = 0;
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(replacePause(async () => {}));
  const { leave } = enterDesktop({
    async arkAssetCall({ action }) {
      if (action === 'CreateAsset') return { success: true, data: { Result: { Id: `asset-${++created}` } } };
      const Status = statuses.shift() ?? 'down';
      if (Status === 'slow') vi.setSystemTime(Date.now() + 301_000);
      return Status === 'down' ? { success: false, error: '断网' } : { success: true, data: { Status } };
    },
  });
  onTestFinished(leave);
  return async (...answers: string[]) => {
    statuses = answers;
    const context = { groupId: 'g', tosConfig, skipModeration: false };
    const face = new Blob(['face'], { type: 'image/png' });
    const outcome = await ensurePortraitAsset(face, context, async () => 'https://a', 'Image').catch(String);
    expect(statuses).toEqual([]);
    return outcome;
  };
}

test('a face is registered again only when its review has failed, or the library has lost it', async () => {
  const run = openLibrary();
  expect(await run('slow')).toContain('审核超时');
  expect(await run('Processing', 'down', 'down', 'down')).toContain('调用失败(GetAsset): 断网');
  expect(await run('Processing', 'down', 'down', 'Processing', 'down', 'Active')).toBe('asset://asset-1');
  expect(await run('Active')).toBe('asset://asset-1');
  expect(await run('down', 'Failed')).toContain('审核未通过');
  expect(await run('Active')).toBe('asset://asset-3');
});
