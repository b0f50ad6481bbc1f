import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { onWindowEvent } from '@/common/windowEvents';
import { savePoster } from './savePoster';

// AQID is base64 for the bytes 1, 2, 3. The last image lacks the base64 marker, so it is refused
// before any write.
test.each([
  ['data:image/JPEG;base64,AQID', { success: true }, '已保存'],
  ['data:image/jpeg;base64,AQID', { success: false, error: '磁盘已满' }, '保存失败：磁盘已满'],
  ['data:image/jpeg,AQID', undefined, '保存失败：图片无效,无法保存'],
])('saving %s to the disk (%j) ends with %s', async (image, written, message) => {
  const writeBinaryFile = vi.fn().mockResolvedValue(written);
  // Choosing the suggested path lets the file name's extension be checked below.
  const selectSaveFile = async ({ defaultPath = '' } = {}) => defaultPath;
  const toasted = vi.fn();
  onTestFinished(enterDesktop({ selectSaveFile, writeBinaryFile }).leave);
  onTestFinished(onWindowEvent('global-toast', toasted));
  await savePoster(image);
  expect(toasted.mock.calls).toMatchObject([[{ message }]]);
  const file = { filePath: expect.stringMatching(/\.jpe?g$/), buffer: new Uint8Array([1, 2, 3]) };
  expect(writeBinaryFile.mock.calls).toEqual(written ? [[file]] : []);
});
