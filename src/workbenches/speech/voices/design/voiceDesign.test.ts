import { startGateways } from '@tests/builders/gateways';
import { orderDevice } from '@tests/builders/orderBook';
import { expect, test, vi } from 'vitest';
import { mayBeCharged } from '@/models/transport/failure';
import { getCurrentConfigs, setCurrentConfigs } from '@/platform/features/currentConfigs';
import { loadMyVoices } from '@/storage/voices/myVoices';
import { order } from '../../../../../tests/builders/paidOrder';
import { designDocument, designSeedVoice, seedDesignRun } from './designVoice';
import { checkVoiceDesign, noSlotText, usedUpCode, voiceDesignRequest } from './voiceDesignRequest';

const gateways = startGateways();
vi.mock('@/orders/services', () => {
  const accessOf = async () => ({ apiKey: gateways.key, apiEndpoint: gateways.address, baseUrl: '' });
  return { orderBook: orderDevice().openPage({ accessOf }).book };
});
const params = { speakerId: ' S_1 ', textPrompt: '低沉的男声', previewText: ' ', language: 0 };
const design = () =>
  voiceDesignRequest({ baseUrl: `${gateways.address}//`, apiKey: gateways.key, order, params });
const path = '/v1/audio/voice_design';

test.each([
  [{ speakerId: ' ' }, noSlotText],
  [{ textPrompt: '' }, '请先描述你想要的声音'],
  [{ textPrompt: '😀'.repeat(200) }, undefined],
  [{ textPrompt: '😀'.repeat(201) }, '声音描述最多 200 字'],
  [{ language: 2 }, '语种取值只能是中文或英文'],
])('a design is checked before it is paid: %o', (fields, text) => {
  expect(checkVoiceDesign({ ...params, ...fields })).toBe(text);
});

test('a slot makes voices until it is used up', async () => {
  const made = await design();
  expect(made).toMatchObject({ speakerId: 'S_1', outcome: 'success', availableTrainingTimes: 9 });
  expect((await fetch(made.demoAudio ?? '')).ok).toBe(true);
  gateways.site.voiceSlots.S_1 = 10;
  await expect(design()).rejects.toMatchObject({ code: usedUpCode });
});

test('a design that was cut after acceptance is ordered once, and says that nobody knows', async () => {
  gateways.site.voiceSlots.S_1 = 0;
  await gateways.fail({ path, kind: 'drop-after-accept', times: 1 });
  expect(mayBeCharged(await design().catch(error => error))).toBe(true);
  expect(gateways.site.voiceSlots.S_1).toBe(1);
});

test.each([
  [{ status: 3, message: '声音不清晰' }, '声音不清晰'],
  [{ status: 3 }, '音色设计未成功（状态 3），请重试'],
])('an answer without success is no voice: %o', async (body, text) => {
  await gateways.fail({ path, kind: 'status', status: 200, body, times: 1 });
  await expect(design()).rejects.toThrow(text);
});

test('a voice in training is kept, since it is paid for, but isn’t said to be ready', async () => {
  setCurrentConfigs({ ...getCurrentConfigs(), 'tts.seedAudio.voiceDesign.speakerId': 'S_1' });
  designDocument.change({ voicePrompt: '低沉的男声' });
  await gateways.fail({
    path,
    kind: 'status',
    status: 200,
    body: { status: 1, speaker_id: 'S_1' },
    times: 1,
  });
  await designSeedVoice();
  expect(seedDesignRun.read()).toMatchObject({ failure: null, result: { voiceId: 'S_1', isTraining: true } });
  expect(loadMyVoices()).toMatchObject([
    { id: 'S_1', description: expect.stringContaining('训练完成后可用') },
  ]);
});
