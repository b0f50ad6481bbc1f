/*
 * Runs a linked picture and a dead link through the chat conversion with a mocked fetch, for an
 * upstream that can't follow links.
 */
import { expect, test, vi } from 'vitest';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { toChatContent } from './chatContent';

test('an upstream that opens no links gets the picture itself, or its name when the link is dead', async () => {
  const canvas = new OffscreenCanvas(1, 1);
  // A canvas that never had a context can't be converted to a blob.
  canvas.getContext('2d');
  const png = await canvas.convertToBlob();
  vi.spyOn(globalThis, 'fetch').mockImplementation(async address =>
    String(address).endsWith('/a.png') ? new Response(png) : new Response('', { status: 404 }),
  );
  const attachments = ['a.png', 'dead.png'].map(name => ({
    type: 'image' as const,
    fileType: 'image' as const,
    name,
    url: `https://pictures.test/${name}`,
  }));
  // The note on unsent files comes after all the parts that could travel.
  expect(await toChatContent({ role: 'user', content: '', attachments }, false)).toEqual([
    { type: 'image_url', image_url: { url: await blobToDataUrl(png) } },
    { type: 'text', text: 'attachments:\n- image: dead.png' },
  ]);
});
