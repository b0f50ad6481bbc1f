import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { order } from '@tests/builders/paidOrder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createVideoExtendNodeData } from '@/canvas/model/newNodeData';
import { apiService } from '@/models/apiService/apiService';
import { databaseManager } from '@/storage/services';
import * as outside from './outsideNames';

test('what the account site says of invitations', async () => {
  const summary = { enabled: true, rebate_target: 'balance', rule_description: ['一', 2, '二'] };
  const { leave } = enterDesktop({
    apiProxyGetUserAff: async () => ({ success: false }),
    apiProxyGetInviteRebateSummary: async () => ({ success: true, data: summary }),
  });
  onTestFinished(leave);
  await expect(outside.apiService.getTavrelAffCode('token', '7')).rejects.toThrow('获取邀请码失败');
  expect(await outside.apiService.getTavrelInviteRebateSummary('token', '7')).toEqual({
    enabled: true,
    rebateTarget: 'balance',
    ruleDescription: ['一', '二'],
  });
});

test('scripts name the frames of a film one by one', async () => {
  const start = vi.spyOn(apiService, 'startTavrelVideoTask').mockResolvedValue('kling-image2video:7');
  const film = { model: 'kling-v3', prompt: '猫', apiKey: 'k', order };
  await outside.apiService.startKlingImage2VideoTask({ ...film, image: 'a.png', imageTail: 'b.png' });
  const expected = { ...film, referenceImages: ['a.png', 'b.png'], taskType: 'FIRST_LAST_FRAME' };
  expect(start).toHaveBeenCalledWith(expected);
});

test('media of earlier versions are found under both of their names', async () => {
  await (await databaseManager.getDB()).put('media', new Blob(['a']), 'asset-1');
  const textOf = async (url: string | null) => url && (await (await fetch(url)).text());
  expect(await textOf(await outside.storageService.getAsset('1'))).toBe('a');
  expect(await textOf(await outside.storageService.getAsset('asset-1'))).toBe('a');
  expect(await outside.storageService.getAsset('asset-2')).toBeNull();
});

test('dragging changes only what moves', () => {
  const nodes = [node('a'), node('b')];
  const move = outside.applyPositionChangesFast;
  const moved = move([{ id: 'a', position: { x: 9, y: 0 }, dragging: true }], nodes);
  expect(moved[0]).toMatchObject({ position: { x: 9, y: 0 }, dragging: true });
  expect(moved[1]).toBe(nodes[1]);
  expect(move([{ id: 'b', position: { x: 0, y: 0 } }], nodes)).toBe(nodes);
});

test('a launcher takes over the task of its config node and has a slot for each image', () => {
  const config = createVideoExtendNodeData();
  const launcher = outside.createLaunchNodeData(
    config,
    { ...config, prompt: 'go on' },
    { multiImageCount: 4 },
  );
  expect(launcher).toMatchObject({
    workbenchTaskType: 'VIDEO_EXTEND',
    status: 'loading',
    launcherRestorable: true,
    images: ['', '', '', ''],
  });
  expect(launcher).not.toHaveProperty('configNode');
});

test.each([
  [{ images: ['', 'a.png'], panoramaSource: 'p.png' }, 'a.png'],
  [{ images: [], panoramaCover: 'cover.png', comicPages: ['page.png'] }, 'cover.png'],
  [{ panoramaSource: '', wideImageSource: 'wide.png', panoramaCover: 'cover.png' }, 'wide.png'],
  [{ comicPages: [null, 'page.png'] }, 'page.png'],
  [{}, null],
])('%j is shown by %s', (data, cover) => {
  expect(outside.pickNodeCoverSource(data)).toBe(cover);
});

test('a voice that the user has chosen stays with the next model', () => {
  const voices = { prevModelDefault: 'old', nextDefault: 'new' };
  const kept = ['own', 'old', undefined].map(prevVoiceId =>
    outside.pickVoiceOnModelChange({ ...voices, prevVoiceId }),
  );
  expect(kept).toEqual(['own', 'new', 'new']);
  const [voice] = outside.listLibraryVoices('qwen', {});
  expect(voice).toMatchObject({ languages: ['中文'], previewUrl: expect.any(String) });
});

test('a model is known by its id, also one that nobody offers', () => {
  const kindOf = outside.detectModelKind;
  expect(kindOf('IMAGE', 'grok-video-3')).toEqual({ isVideoModel: true, isAudioModel: false });
  expect(kindOf(undefined, 'doubao-seedance-1')).toEqual({ isVideoModel: true, isAudioModel: false });
  expect(kindOf(undefined, 'nano-banana-pro')).toEqual({ isVideoModel: false, isAudioModel: false });
});

test('rectangles and stretches stay in their picture', async () => {
  const rect = (left: number, top: number, width: number, height: number) => ({ left, top, width, height });
  expect(outside.clipToUnit(rect(-0.25, 0.5, 0.5, 0.75))).toEqual(rect(0, 0.5, 0.25, 0.5));
  expect(outside.clipToUnit(rect(1.2, 0, 0.5, 1)).width).toBe(0);
  expect(outside.centeredWindow(10, 20, 100, 1000)).toEqual({ start: 0, length: 100 });
  expect(outside.centeredWindow(980, 20, 100, 1000)).toEqual({ start: 900, length: 100 });
  expect(outside.centeredWindow(10, 20, 100, 80)).toEqual({ start: 0, length: 80 });
  const picture = await outside.encodePixels({ width: 2, height: 1, data: new Uint8ClampedArray(8) });
  expect(await createImageBitmap(picture)).toMatchObject({ width: 2, height: 1 });
});

test('a fee is a percentage', () => {
  expect([0.2, 0.075, 0.123456789].map(outside.formatFeeRate)).toEqual(['20%', '7.5%', '12.345679%']);
});

test('a change of a production keeps the rest of its node', () => {
  expect(outside.updateKouboState({ label: '口播' }, { title: '新' })).toMatchObject({
    label: '口播',
    koubo: { rev: 1 },
  });
});
