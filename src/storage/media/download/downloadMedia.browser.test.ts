/*
 * Checks under which names media are saved and what happens when a web address has expired. A
 * stubbed desktop bridge and a mocked link click write to one list, so a test sees the file name
 * whichever way the download took.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { downloadMediaFile, downloadNodeMedia } from './downloadMedia';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const hash = 'a'.repeat(64);

/** Answers the list into which every download goes, the host's and the browser's. */
function onDesktop(members: object = {}): string[] {
  const saved: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download);
  });
  // The fixed clock makes the time suffix of generated names a constant 7.
  vi.spyOn(Date, 'now').mockReturnValue(7);
  vi.stubGlobal('DesktopBridge', {
    // A push answers the new length, so this records the name and reports success at once.
    downloadAsset: async ({ fileName }: { fileName: string }) => ({ success: saved.push(fileName) > 0 }),
    proxyFetch: async () => ({ success: true, buffer: Uint8Array.of(1), contentType: 'image/JPEG; q=1' }),
    ...members,
  });
  return saved;
}

test.each([
  [`asset://${hash}.png`, 'node-n-7.png'],
  ['file:///films/%E6%B5%B7.mp4', '海.mp4'],
  ['data:audio/x-wav;base64,AA==', 'node-n-7.wav'],
  ['https://cdn.example.com/out/v1.2?sign=x', 'v1.2.jpg'],
])('%s is saved as %s', async (url, name) => {
  const saved = onDesktop();
  expect(await downloadMediaFile('n', url)).toBe(true);
  expect(saved).toEqual([name]);
});

test('an imported file leaves under the name that its node shows', async () => {
  const saved = onDesktop();
  await downloadNodeMedia('asset:///root/images/1798529088533-k3j2x.jpg', '照片 #1.jpg');
  await downloadNodeMedia(`asset://${hash}.png`, '主图 2.0');
  await downloadNodeMedia('asset:///root/images/分层_1798652577032_h3o5un.png', '海报', {
    ownName: '分层 · 海报',
  });
  // The first name loses its media extension before the time is added, while ".0" in the second is
  // no such extension and stays. An own name gets no time.
  expect(saved).toEqual(['照片 #1-7.jpg', '主图 2.0-7.png', '分层 · 海报.png']);
});

test('an expired address is made up for by the file of the same hash, and fails without one', async () => {
  const saved = onDesktop({
    proxyFetch: async () => ({ success: false, error: 'HTTP 403' }),
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
    // Only the folder for videos knows the hash, so the image download keeps its original error
    // and fails, while the video is saved from the file that was found.
    findFileByHash: async (_: string, folder: string) => ({
      success: folder === 'videos',
      path: '/root/videos/海.mp4',
    }),
  });
  const onFileFound = vi.fn();
  const download = (mediaKind: 'image' | 'video') =>
    downloadNodeMedia('https://cdn.example.com/gone', '片', { hash, mediaKind, onFileFound });
  expect([await download('image'), await download('video')]).toEqual(['failed', 'saved']);
  expect(saved).toEqual(['海.mp4']);
  expect(onFileFound.mock.calls).toEqual([['/root/videos/海.mp4']]);
});
