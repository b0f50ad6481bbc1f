import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, test, vi } from 'vitest';
import { uploadFileToTos, uploadToTos } from './tosService';

test('an upload needs the desktop, goes under the given name, and fails with one kind of text', async () => {
  const file = new File(['x'], 'take.wav');
  await expect(uploadToTos(file)).rejects.toThrow(/^文件上传失败：.*桌面版/);

  const upload = vi.fn(async () => ({ success: false as const }));
  const { leave } = enterDesktop({ uploadToTos: upload });
  await expect(uploadFileToTos(file, 'voice.mp3')).rejects.toThrow('文件上传失败：上传失败');
  expect(upload).toHaveBeenCalledWith(expect.objectContaining({ filename: 'voice.mp3' }));
  leave();
});
