import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { openMediaHost } from '@tests/builders/hostMedia';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { afterAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { toAssetUrl } from '@/common/assetUrl';
import type { DesktopBridge } from '@/common/bridge/api';
import { createDesktopBridge } from '@/host/shell/page/bridge';
import { connectToHost } from '@/host/shell/page/connection';
import { createBridgeSocket } from '@/host/shell/server/bridgeSocket';
import { platformHost } from '@/platform/platformHost';
import { askMediaJob } from '@/storage/media/hostJobs';

// A page and its host, with the real socket between them.

const { channels, rootPath, jobs, make, probe, close } = openMediaHost();
const sockets: WebSocket[] = [];
class PageSocket extends WebSocket {
  constructor(address: string) {
    super(address);
    this.on('error', () => {});
    sockets.push(this);
  }
}
const bridge = createBridgeSocket(channels);
const server = createServer().on('upgrade', bridge.accept);
await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
stubSettingsStore();
vi.stubGlobal('location', { host: `127.0.0.1:${(server.address() as AddressInfo).port}` });
vi.stubGlobal('WebSocket', PageSocket);
const page = createDesktopBridge(connectToHost(), { platform: 'linux', hasWindow: true, isFrameless: false });
globalThis.DesktopBridge = {
  ...page,
  getStorageConfig: async () => ({ success: true, rootPath }),
} as DesktopBridge;
afterAll(() => {
  bridge.stop();
  server.close();
  close();
});

const film = make('film.mp4', ['testsrc=s=64x64:r=25:d=2', 'sine=d=2']);

test('a job names its media by their addresses, and sends what isn’t on this machine', async () => {
  const trim = (videoUrl: string) =>
    askMediaJob('trimVideo', rootPath => ({
      videoUrl,
      startTime: 0,
      endTime: 1,
      output: { rootPath, filename: 'cut.mp4' },
    }));
  const embedded = `data:video/mp4;base64,${readFileSync(film).toString('base64')}`;
  for (const address of [toAssetUrl(film), embedded])
    expect(probe((await trim(address)).path ?? '')).toBe('h264 64x64+aac 1s');

  const { path, warning } = await askMediaJob('mergeVideos', rootPath => ({
    clips: [{ videoUrl: toAssetUrl(film) }, { videoUrl: embedded }],
    output: { rootPath, filename: 'whole.mp4' },
  }));
  expect([probe(path ?? ''), warning]).toEqual(['h264 64x64+aac 4s', undefined]);

  await expect(trim(`data:video/mp4;base64,${btoa('no film')}`)).rejects.toThrow(
    '素材已损坏，或格式无法识别',
  );
  const edited = await askMediaJob('editAudio', rootPath => ({ audioUrl: embedded, rootPath, tempo: 2 }));
  expect(probe(edited.outputs[0]?.path ?? '')).toBe('mp3 1s');
});

test('without a host a job is refused with a text for the user', async () => {
  const desktop = globalThis.DesktopBridge;
  globalThis.DesktopBridge = undefined;
  const refusal = askMediaJob('loopKouboVideo', () => ({ inputPath: film, sourceSec: 2, targetSec: 4 }));
  await expect(refusal).rejects.toThrow('网页版不支持此功能');
  globalThis.DesktopBridge = desktop;
});

test('the jobs of a page end with it, within a second', async () => {
  const endless = make('endless.mp4', ['testsrc2=s=640x360:r=25:d=60'], '-preset ultrafast');
  const hasBegun = new Promise(resolve => platformHost.process.onVideoTranscodeProgress(resolve));
  const transcode = platformHost.process.transcodeVideo({
    jobId: 'job',
    videoUrl: toAssetUrl(endless),
    format: 'webm-vp9',
    width: 1920,
    height: 1080,
    output: { rootPath, filename: 'never.webm' },
  });
  await Promise.all([hasBegun, expect.poll(() => readdirSync(jobs)).toHaveLength(1)]);
  expect(process.getActiveResourcesInfo()).toContain('ProcessWrap');

  const closed = performance.now();
  sockets.at(-1)?.terminate();
  await expect(transcode).rejects.toThrow('连接已断开');
  await expect
    .poll(() => [process.getActiveResourcesInfo().includes('ProcessWrap'), readdirSync(jobs)], {
      interval: 20,
    })
    .toEqual([false, []]);
  expect(performance.now() - closed).toBeLessThan(1000);
  expect(readdirSync(`${rootPath}/videos`).sort()).toEqual(['cut.mp4', 'whole.mp4']);
});
