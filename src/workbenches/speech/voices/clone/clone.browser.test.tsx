import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { useAuthState } from '@/account/authState';
import { settingsKeys, writeSetting } from '@/common/settings';
import { wavFile } from '@/common/wav';
import { qwenTTSProvider } from '@/models/providers/registry';
import { writePending } from '@/projects/leaving/pendingWrites';
import { getSpeechDB } from '@/storage/collections/databases';
import { loadMyVoices } from '@/storage/voices/myVoices';
import { voiceRoleService } from '@/storage/voices/voiceRoles';
import { type CloneSource, cloneDocument, useCloneSource } from '../sample/cloneSource';
import { cloneVoice } from './cloneVoice';
import { VoiceCloneStage } from './VoiceCloneStage';

test('a microphone that stays closed costs no earlier recording', async () => {
  const refusal = new DOMException('no', 'NotAllowedError');
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(refusal);
  const source = { blob: new Blob(), fileName: 'a.wav', duration: 12, origin: 'record' as const };
  cloneDocument.change({ source });
  await render(<VoiceCloneStage active />);
  await page.getByRole('button', { name: '重新录制' }).click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(cloneDocument.read().source).toBe(source);
});

test('a recording waits for its account until it is cloned or deleted', async () => {
  function logIn(apiId: number) {
    writeSetting(settingsKeys.accountId, String(apiId));
    useAuthState.setState({ currentUser: { apiId } as never });
  }
  const shown = () => cloneDocument.read().source?.blob.text();
  logIn(1);
  const { result } = await renderHook(useCloneSource);
  result.current.setRecorded({ blob: new Blob(['my voice']), fileName: 'a.wav', duration: 12 });
  logIn(2);
  expect(shown()).toBeUndefined();
  logIn(1);
  await vi.waitFor(async () => expect(await shown()).toBe('my voice'));
  result.current.clear();
  logIn(2);
  logIn(1);
  await new Promise(done => setTimeout(done, 100));
  expect(shown()).toBeUndefined();
});

function openMicrophone() {
  const context = new AudioContext();
  const hum = new OscillatorNode(context);
  const output = new MediaStreamAudioDestinationNode(context);
  hum.connect(output);
  hum.start();
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(output.stream);
}

test('a new recording that is cancelled costs no earlier one', async () => {
  openMicrophone();
  const source = { blob: new Blob(), fileName: 'a.wav', duration: 30, origin: 'record' as const };
  cloneDocument.change({ source });
  await render(<VoiceCloneStage active />);
  await page.getByRole('button', { name: '重新录制' }).click();
  await page.getByRole('button', { name: '取消' }).click();
  await expect.element(page.getByRole('button', { name: '重新录制' })).toBeVisible();
  expect(cloneDocument.read().source).toBe(source);
});

test('half a recording outlives the window', async () => {
  openMicrophone();
  writeSetting(settingsKeys.accountId, '3');
  cloneDocument.change({ source: null });
  await render(<VoiceCloneStage active />);
  await page.getByRole('button', { name: '开始录制' }).click();
  await vi.waitFor(async () => {
    await writePending();
    expect((await (await getSpeechDB()).get('recordings', '3'))?.duration).toBeGreaterThan(0.3);
  }, 10_000);
});

test('a clone that comes late takes away no voice that was recorded since, and is no other account’s', async () => {
  writeSetting(settingsKeys.accountId, '4');
  const [first, second] = [2400, 4800].map(samples => wavFile([new Int16Array(samples)], 24_000)) as [
    Blob,
    Blob,
  ];
  const recorded = (blob: Blob) => ({ blob, fileName: 'a.wav', duration: 12 });
  const { result } = await renderHook(useCloneSource);
  result.current.setRecorded(recorded(first));
  vi.spyOn(qwenTTSProvider, 'cloneVoice').mockImplementation(async () => {
    result.current.setRecorded(recorded(second));
    return 'qwen-tts-vc-a';
  });
  expect(await cloneVoice(cloneDocument.read().source as CloneSource, 'key')).toBe('qwen-tts-vc-a');
  expect(cloneDocument.read().source?.blob).toBe(second);
  expect(cloneDocument.read().shownVoice).toBeNull();
  expect((await (await getSpeechDB()).get('recordings', '4'))?.blob.size).toBe(second.size);

  expect(loadMyVoices().map(({ id }) => id)).toEqual(['qwen-tts-vc-a']);

  vi.spyOn(qwenTTSProvider, 'cloneVoice').mockImplementation(async () => {
    writeSetting(settingsKeys.accountId, '5');
    return 'qwen-tts-vc-b';
  });
  const listed = async () => [
    loadMyVoices().map(({ id }) => id),
    (await voiceRoleService.getAllVoiceRoles()).map(({ voiceId }) => voiceId),
  ];
  const source = cloneDocument.read().source as CloneSource;
  await cloneVoice(source, 'key');
  expect(await listed()).toEqual([['qwen-tts-vc-a'], ['qwen-tts-vc-a']]);
  // Its own account finds it without another order.
  writeSetting(settingsKeys.accountId, '4');
  await cloneVoice(source, 'key');
  expect(await listed()).toEqual([
    ['qwen-tts-vc-b', 'qwen-tts-vc-a'],
    ['qwen-tts-vc-a', 'qwen-tts-vc-b'],
  ]);
});
