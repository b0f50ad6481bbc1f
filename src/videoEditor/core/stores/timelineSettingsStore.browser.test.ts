import { expect, onTestFinished, test, vi } from 'vitest';
import { removeSetting, settingsKeys } from '@/common/settings';

test('a magnet that was switched off stays off when the cut is opened again', async () => {
  onTestFinished(() => removeSetting(settingsKeys.cutTimelineSwitches));
  async function open() {
    vi.resetModules();
    const { useTimelineSettingsStore } = await import('./timelineSettingsStore');
    return useTimelineSettingsStore.getState();
  }
  (await open()).toggleMainTrackMagnet();
  expect(await open()).toMatchObject({ mainTrackMagnetEnabled: false, linkageEnabled: true });
});
