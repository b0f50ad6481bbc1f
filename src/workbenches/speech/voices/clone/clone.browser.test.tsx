import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { useAuthState } from '@/account/authState';
import { settingsKeys, writeSetting } from '@/common/settings';
import { cloneDocument, useCloneSource } from '../sample/cloneSource';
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
