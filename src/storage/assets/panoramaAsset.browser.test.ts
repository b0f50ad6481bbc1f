import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { expect, onTestFinished, test } from 'vitest';
import { savePanoramaAsset } from './panoramaAsset';

test('a panorama is written once, again when its file is gone, and is kept when its cover fails', async () => {
  const written: string[] = [];
  const disk = enterDesktopWithDisk({
    async saveImage({ filename }) {
      if (filename.startsWith('thumb_')) throw new Error('disk full');
      written.push(filename);
      disk.put(`/root/images/${filename}`, 'pixels');
      return { success: true, path: `/root/images/${filename}`, hash: '', size: 6 };
    },
  });
  onTestFinished(disk.leave);
  const canvas = Object.assign(document.createElement('canvas'), { width: 20, height: 10 });
  const save = () => savePanoramaAsset({ projectId: 'p', sourceUrl: canvas.toDataURL() });

  const first = await save();
  const fileName = `${first?.hash}.png`;
  expect(first).toMatchObject({ source: `asset:///root/images/${fileName}`, fileName, cover: undefined });
  expect([await save(), written]).toEqual([first, [fileName]]);
  disk.files.clear();
  expect([await save(), written]).toEqual([first, [fileName, fileName]]);
});
