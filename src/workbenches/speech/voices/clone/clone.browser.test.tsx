import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { cloneDocument } from '../sample/cloneSource';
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
