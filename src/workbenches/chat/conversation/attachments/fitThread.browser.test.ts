import { enterDesktop } from '@tests/builders/desktopBridge';
import { beforeEach, expect, test } from 'vitest';
import type { ChatAttachment, ChatMessage } from '@/storage/conversations/records';
import { decodeImageBlob } from '@/storage/media/images';
import { fitThread } from './fitThread';
import { shrinkPicture } from './shrinkPicture';

const megabyte = 1024 * 1024;
const stored = new Map<string, Blob>();

beforeEach(() => {
  stored.clear();
  enterDesktop({
    readAssetFile: async address => {
      const file = stored.get(address);
      if (!file) return { success: false, error: 'gone' };
      return { success: true, buffer: new Uint8Array(await file.arrayBuffer()), mimeType: file.type };
    },
  });
});

function attached(name: string, fileType: ChatAttachment['fileType'], file?: Blob): ChatAttachment {
  const url = `asset://${name}`;
  if (file) stored.set(url, file);
  return { type: fileType === 'image' ? 'image' : 'file', url, name, fileType };
}
const question = (...attachments: ChatAttachment[]): ChatMessage => ({
  role: 'user',
  content: '',
  timestamp: 1,
  attachments,
});
const urlsOf = (messages: ChatMessage[]) =>
  messages.map(({ attachments = [] }) => attachments.map(({ url }) => url.slice(0, url.indexOf(','))));

test('stored files travel as their bytes, pictures no larger than models see, and long ones readable', async () => {
  const canvas = new OffscreenCanvas(1080, 12_000);
  canvas.getContext('2d');
  const [message] = await fitThread(
    [
      question(
        attached('a.png', 'image', await canvas.convertToBlob()),
        attached('b.pdf', 'document', new Blob(['x'], { type: 'application/pdf' })),
        attached('c.mp3', 'audio', new Blob(['x'], { type: 'audio/mpeg' })),
        attached('gone.png', 'image'),
      ),
    ],
    'gpt-5.5',
  );
  expect(urlsOf(message ? [message] : [])).toEqual([
    ['data:image/jpeg;base64', 'data:application/pdf;base64', 'data:audio/mpeg;base64', ''],
  ]);
  expect(message?.content).toBe('图片依次为：a.png\n文件依次为：b.pdf、c.mp3');
  const picture = await fetch(message?.attachments?.[0]?.url ?? '');
  expect(await decodeImageBlob(await picture.blob())).toMatchObject({ width: 614, height: 6827 });
});

test('a picture that several questions are about goes with the newest, under its name', async () => {
  const canvas = new OffscreenCanvas(1600, 1600);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const noise = context.createImageData(1600, 1600);
  for (let at = 0; at < noise.data.length; at += 65_536) {
    crypto.getRandomValues(noise.data.subarray(at, at + 65_536));
  }
  context.putImageData(noise, 0, 0);
  // So large that each reading encodes it anew.
  const shrunk = await shrinkPicture(await canvas.convertToBlob());
  expect(shrunk.length).toBeGreaterThan(2_000_000);
  const earlier = attached('图1', 'image', await (await fetch(shrunk)).blob());
  const thread = await fitThread(
    [question(earlier), question(earlier), question({ ...earlier, url: shrunk }, attached('图2', 'image'))],
    'gpt-5.5',
  );
  expect(urlsOf(thread)).toEqual([[''], [''], ['data:image/jpeg;base64', '']]);
  expect(thread.map(({ content }) => content)).toEqual(['', '', '图片依次为：图1']);
});

test('when a request is full, the oldest files go by their names', async () => {
  const film = (name: string, size: number) =>
    attached(name, 'video', new Blob([new Uint8Array(size)], { type: 'video/mp4' }));
  const thread = [
    question(film('old.mp4', 6 * megabyte)),
    question(film('huge.mp4', 13 * megabyte), film('new.mp4', 9 * megabyte)),
  ];
  expect(urlsOf(await fitThread(thread, 'gemini-3.5-flash'))).toEqual([[''], ['', 'data:video/mp4;base64']]);
});
