/*
 * Runs `saveFileAs` both ways. A fake desktop bridge answers the save dialog from a queue of
 * places and notes the size and position of what is written, so one test passes through a save, a
 * cancel and a failed write, in that order. Without a bridge the mocked `downloadBlob` receives
 * the file instead.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { downloadBlob } from '@/common/downloadBlob';
import { saveFileAs } from './saveFileAs';

vi.mock('@/common/downloadBlob', () => ({ downloadBlob: vi.fn() }));

const megabyte = 1024 * 1024;

test('a file is asked for once there is a place for it, and goes there in pieces', async () => {
  const offered: unknown[] = [];
  const pieces: (Omit<FilePiece, 'transferId'> & { length: number })[] = [];
  const places = ['/music/歌.zip', null, '/full/歌.zip'];
  onTestFinished(
    enterDesktop({
      selectSaveFile: async options => {
        offered.push(options);
        return places.shift() ?? null;
      },
      // `transferId` is dropped because each sink makes a new one, which no fixed expectation
      // could match.
      writeBinaryFile: async ({ filePath, buffer, piece: { transferId: _, ...piece } = { offset: 0 } }) => {
        pieces.push({ ...piece, length: (buffer as Uint8Array).length });
        if (!filePath.startsWith('/full')) return { success: true };
        return { success: false, error: 'ENOSPC: no space left on device, write' };
      },
    }).leave,
  );
  const content = vi.fn(async () => new Blob([new Uint8Array(9 * megabyte)]));
  expect(await saveFileAs(' 歌/名: 分轨.zip', content)).toBe('saved');
  expect(offered).toEqual([
    { title: '另存为', defaultPath: '歌_名_ 分轨.zip', filters: [{ name: 'ZIP', extensions: ['zip'] }] },
  ]);
  // Nine megabytes fill the 4 MB buffer twice; the last megabyte goes out when the stream closes,
  // and only that piece carries `end`.
  expect(pieces).toEqual([
    { offset: 0, length: 4 * megabyte },
    { offset: 4 * megabyte, length: 4 * megabyte },
    { offset: 8 * megabyte, length: megabyte, end: 'complete' },
  ]);

  expect(await saveFileAs('歌.zip', content)).toBe('cancelled');
  // Still the one call from the first save: a cancelled dialog returns before the content is made.
  expect(content).toHaveBeenCalledTimes(1);
  await expect(saveFileAs('歌.zip', content)).rejects.toThrow('磁盘空间不足，请清理后重试');
});

test('a browser downloads the file', async () => {
  expect(await saveFileAs('a.mid', new Blob(['notes']).stream())).toBe('saved');
  const [blob, name] = vi.mocked(downloadBlob).mock.calls[0] ?? [];
  expect([await blob?.text(), name]).toEqual(['notes', 'a.mid']);
});
