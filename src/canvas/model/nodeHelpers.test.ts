import { node } from '@tests/builders/canvas';
import { expect, it, vi } from 'vitest';
import { createDocumentStore } from './documentStore';
import { createVideoExtendNodeData } from './newNodeData';
import { hasNodeContent } from './nodeContent';
import { seedParameters } from './nodeParameters';
import { getNodePreview } from './nodePreview';
import { createNodeUpdater } from './nodeUpdates';
import type { CanvasNodeData } from './records';

it.each<[CanvasNodeData, boolean]>([
  [{ images: ['', ''] }, false],
  [{ images: ['', 'url'] }, true],
  [{ mode: 'TEXT', prompt: '  ' }, false],
  [{ mode: 'TEXT', prompt: 'text' }, true],
  [{ mode: 'TEXT', prompt: 'text', status: 'error' }, false],
  [{ mode: 'TEXT', prompt: 'text', configNode: true }, false],
])('%j holds a result: %s', (data, expected) => {
  expect(hasNodeContent(data)).toBe(expected);
});

it.each<[CanvasNodeData, object]>([
  [
    { video: 'v', thumbnail: 't', image: 'i' },
    { kind: 'video', src: 't', media: 'v' },
  ],
  [
    { images: ['0', '1', '2'], selectedImageIndex: 2 },
    { kind: 'image', src: '2' },
  ],
  [
    { audio: 'a', name: '歌' },
    { kind: 'audio', src: null, media: 'a', label: '歌' },
  ],
  [
    { mode: 'TEXT', prompt: '一二三四五六七八九十一二三四五六七八九十更多' },
    { kind: 'text', label: '一二三四五六七八九十一二三四五六七八九十' },
  ],
  [
    { mode: 'VIDEO', configNode: true, status: 'loading' },
    { kind: 'empty-video', label: '视频节点', loading: true },
  ],
  [{}, { kind: 'other', label: '节点' }],
])('%j is shown as it looks', (data, expected) => {
  expect(getNodePreview(node('n', data))).toMatchObject(expected);
});

it('a launcher brings the parameters that it was seeded with', () => {
  expect(seedParameters({ seedConfigAspectRatio: 'auto', seedConfigDuration: 2.5 })).toEqual({
    aspectRatio: 'Auto',
    aspectRatioValue: 'auto',
  });
});

it('a node that extends a film knows the picked part', () => {
  const clip = { sourceVideo: 'v', sourceNodeId: 's', clipUrl: 'c', start: 1, end: 2 };
  expect(createVideoExtendNodeData({ videoSize: '720p' }, clip)).toMatchObject({
    configNode: true,
    extendSeedVideoSize: '720p',
    extendClipRange: { start: 1, end: 2 },
  });
});

it('a result for a node that cannot be written waits for its project; a failure does not', () => {
  const document = createDocumentStore({ nodes: [node('here', { errorMessage: 'old' })] });
  const recordMissedWrite = vi.fn();
  let isReadonly = false;
  const update = createNodeUpdater({ document, isReadonly: () => isReadonly, recordMissedWrite });

  update('here', { image: 'asset://x', status: 'success', errorMessage: undefined });
  expect(document.node('here')?.data).toEqual({ mode: 'IMAGE', image: 'asset://x', status: 'success' });

  update('elsewhere', { status: 'loading' });
  update('elsewhere', { status: 'error', errorMessage: 'no' });
  expect(recordMissedWrite).not.toHaveBeenCalled();
  update('elsewhere', { 'images.1': 'asset://y', status: 'success' });
  update('text', { prompt: 'a poem', status: 'success' });
  isReadonly = true;
  update('here', { video: 'asset://z', status: 'success' });
  expect(recordMissedWrite.mock.calls.map(([id]) => id)).toEqual(['elsewhere', 'text', 'here']);
});
