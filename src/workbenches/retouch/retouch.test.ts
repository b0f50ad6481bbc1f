import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { buildRetouchRequest } from './request/buildRequest';
import { removeReferenceMention, tokenizeReferenceMentions } from './request/mentions';
import { buildPolishInstruction } from './request/polish';
import { referenceQuota } from './request/quota';
import { placeOfDraft } from './scene/drafts';
import { computeOutputCrop, draftSlots, exportScale } from './scene/geometry';
import type { KeptScene } from './scene/openScene';
import { keepMarks, keepPolished, keepSession, keepWritten, takeSession } from './sessions';

test('mentions follow their references', () => {
  const prompt = '用@参考图1 的门和@参考图3 的窗';
  const mentions = tokenizeReferenceMentions(prompt, 2).filter(({ isMention }) => isMention);
  expect(mentions.map(({ mentionName, matched }) => [mentionName, matched])).toEqual([
    ['参考图1', true],
    ['参考图3', false],
  ]);
  expect(removeReferenceMention(prompt, 0)).toBe('用 的门和@参考图2 的窗');
  expect(buildPolishInstruction(prompt)).toContain('原样保留「@参考图N」');
});

test('a capture has the resolution of its photo, up to what a model takes', () => {
  const region = (width: number, height: number) => ({ left: 0, top: 0, width, height });
  expect(exportScale(0.25, region(1000, 500))).toBe(4);
  expect(exportScale(0.25, region(2000, 1000))).toBe(2.048);
  expect(exportScale(0, region(8000, 2000))).toBe(0.512);
  expect(computeOutputCrop([region(50, 100)], region(100, 100))).toEqual(region(0.5, 1));
  expect(computeOutputCrop([region(100, 100)], region(100, 100))).toBeUndefined();
  expect(draftSlots(region(400, 300), 3).map(({ left, top }) => [left, top])).toEqual([
    [424, 0],
    [424, 324],
    [424, 648],
  ]);
});

test('a new result lies below the one before, which keeps its place', () => {
  const baseRect = { left: 0, top: 0, width: 400, height: 300 };
  const [older, newer] = [{ nodeId: 'older' }, { nodeId: 'newer' }];
  const topOf = (id: string, items: { nodeId: string }[]) =>
    placeOfDraft(id, items, { baseRect, draftPlaces: {} }, false)?.top;
  expect([topOf('older', [older]), topOf('older', [newer, older]), topOf('newer', [newer, older])]).toEqual([
    0, 0, 324,
  ]);
});

test('a model gets no more references than it takes beside the photo and its marks', () => {
  expect(referenceQuota('unknown', 13, false)).toMatchObject({ limit: 13, remaining: 0, overflow: 0 });
  expect(referenceQuota('unknown', 13, true)).toMatchObject({ limit: 12, overflow: 1 });
});

test('only a screenshot with marks is sent twice', () => {
  const order = {
    nodeId: 'photo',
    modelId: 'model',
    userHint: ' ',
    referenceImages: [],
    imageSize: '1K',
  } as const;
  const given = { ...order, referenceImages: [] };
  const plain = buildRetouchRequest({ ...given, shot: { screenshot: 'shot' } });
  expect(plain).toMatchObject({ inputImage: 'shot', draftOf: 'photo' });
  expect(plain).not.toHaveProperty('annotatedImage');
  expect(plain).not.toHaveProperty('imageSize');
  const shot = { screenshot: 'marked', screenshotClean: 'clean', screenshotPhoto: 'photo only' };
  expect(buildRetouchRequest({ ...given, shot, imageSize: '2K' })).toMatchObject({
    inputImage: 'photo only',
    annotatedImage: 'marked',
    imageSize: '2K',
  });
});

test('marks stay however many photos are opened after theirs; photos that were only looked at are let go', () => {
  const ids = ['marked', 'seen', ...'abcde'];
  const images = ['a', 'b'];
  openDocument.change({ nodes: () => ids.map(id => node(id, { images })) });
  for (const id of ids) {
    const objects = JSON.stringify(id === 'marked' ? ['photo', 'arrow'] : ['photo']);
    const scene = { objects, pool: { release() {} } } as unknown as KeptScene;
    keepSession(id, { imageUrl: 'a', prompt: '', referenceImages: [], scene });
  }
  // Another picture of the same node has none.
  expect(ids.filter(id => takeSession(id, 'b').scene)).toEqual([]);
  expect(ids.filter(id => !takeSession(id, 'a').scene)).toEqual(['seen']);
});

test.each([true, false])(
  'a prompt that is polished after its panel was closed is there at the next visit',
  isKept => {
    const [id, written] = [
      `photo-${isKept}`,
      { imageUrl: 'a', prompt: '换成木门', referenceImages: ['door'] },
    ];
    openDocument.change({ nodes: () => [node(id)] });
    keepWritten(id, written);
    if (isKept) keepSession(id, written);
    keepPolished(id, 'a', '把窗户换成木门');
    expect(takeSession(id, 'a')).toMatchObject({ prompt: '把窗户换成木门', referenceImages: ['door'] });
    expect(takeSession(id, 'a').promptBefore).toBe(isKept ? '换成木门' : undefined);
    keepPolished(id, 'a', '把左边的窗户换成木门');
    expect(takeSession(id, 'a').promptBefore).toBe(isKept ? '换成木门' : undefined);
  },
);

test('marks and words on a layers node are there when its layers are drawn anew', () => {
  const marks = { photo: { left: 0, top: 0, width: 4, height: 3 }, objects: '["arrow"]' };
  openDocument.change({ nodes: () => [node('layers', { layerStack: {} })] });
  keepMarks('layers', 'old', marks);
  keepWritten('layers', { imageUrl: 'old', prompt: '换成木门', referenceImages: [] });
  expect(takeSession('layers', 'new')).toMatchObject({ imageUrl: 'new', marks, prompt: '换成木门' });
});

test('a look at the picture that has taken the place of a marked one leaves the marks for an undo', () => {
  const marks = { photo: { left: 0, top: 0, width: 4, height: 3 }, objects: '["arrow"]' };
  openDocument.change({ nodes: () => [node('photo')] });
  keepMarks('photo', 'old', marks);
  keepWritten('photo', { imageUrl: 'old', prompt: '换成木门', referenceImages: [] });
  const { prompt, referenceImages } = takeSession('photo', 'new');
  keepWritten('photo', { imageUrl: 'new', prompt, referenceImages });
  keepMarks('photo', 'new', undefined);
  expect(takeSession('photo', 'old')).toMatchObject({ marks, prompt: '换成木门' });
  keepMarks('photo', 'old', undefined);
  expect(takeSession('photo', 'old').marks).toBeUndefined();
});
