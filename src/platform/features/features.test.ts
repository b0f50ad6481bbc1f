/*
 * Checks how the feature configuration is put together and when it is fetched. The merge tests are
 * pure: they hand what was sent, what was cached and the edition straight to
 * `mergeFeatureConfigs`, and the real defaults serve as the yardstick. The last test runs the
 * refresher against a fake bridge and a clock moved by hand, then looks at the configuration that
 * the whole page shares. Its steps build on each other, since the call counts add up from the
 * first fetch to the last.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, expect, test, vi } from 'vitest';
import { getCurrentConfigs, setCurrentConfigs, subscribeConfigs } from './currentConfigs';
import { defaultFeatureConfigs, featureConfigKeys } from './defaults';
import { mergeFeatureConfigs } from './mergeConfigs';
import { createConfigRefresher } from './refreshConfigs';

// The bridge is a global and the spies sit on the shared console, so either would leak into the
// next test.
afterEach(() => {
  globalThis.DesktopBridge = undefined;
  vi.restoreAllMocks();
});

const merge = (
  backend: Record<string, unknown> | null,
  cached: Record<string, unknown> | null = null,
  { overseas = false, web = false } = {},
) => mergeFeatureConfigs(backend, cached, defaultFeatureConfigs, overseas, web);

test('a key takes the sent value, null included, then the cached one, then the default', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const merged = merge(
    { 'koubo.enabled': false, 'comic.imageConcurrency': null, foo: 1 },
    { 'comic.imageConcurrency': 4, 'koubo.lipsyncConcurrency': 8 },
  );
  expect(merged).toEqual({
    ...defaultFeatureConfigs,
    'koubo.enabled': false,
    'comic.imageConcurrency': null,
    'koubo.lipsyncConcurrency': 8,
  });
  expect(warn).toHaveBeenCalledWith('[feature-config] unknown key from backend, ignored: foo');
  // One warning is for `foo`, and one for each key that fell back to its default. The three taken
  // off are the two that were sent and the one found in the cache.
  expect(warn).toHaveBeenCalledTimes(1 + featureConfigKeys.length - 3);
});

test('a value that its readers could not use gives way to the default, also when it comes from the cache', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const unusable = {
    'bottombar.providers.allowed': { parlo: true },
    'tts.seedAudio.voiceDesign.speakerId': null,
    'koubo.lipsyncConcurrency': 'many',
    'koubo.enabled': 'false',
    'telemetry.client': [],
    cloud_storage: null,
  };
  expect(merge(unusable)).toEqual(defaultFeatureConfigs);
  expect(merge(null, unusable)).toEqual(defaultFeatureConfigs);
  // Null is refused for a string or an object, but a switch keeps it as its own "off".
  expect(merge({ 'qelCanvas.enabled': null })['qelCanvas.enabled']).toBeNull();
});

test('what an edition can not do stays off whatever the back end sends', () => {
  const sent = { 'qelCanvas.enabled': true, 'bottombar.providers.allowed': ['alibaba'] };
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(merge(sent, null, { overseas: true })['bottombar.providers.allowed']).toEqual(['volcengine']);
  // With both editions set, the web's provider list wins over the overseas one.
  expect(merge(sent, null, { overseas: true, web: true })).toMatchObject({
    'qelCanvas.enabled': false,
    'bottombar.providers.allowed': ['parlo'],
  });
});

test('the configuration is fetched once a minute, at once after a failure, and for each new user', async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  const adminApi = vi.fn(async () => ({ success: false as const, code: 'OFFLINE', error: 'offline' }));
  enterDesktop({ adminApi });
  const before = getCurrentConfigs();
  const clock = { now: 100_000 };
  const { refresh, setUserId } = createConfigRefresher({ now: () => clock.now });
  await refresh();
  await refresh();
  // A failure doesn't start the minute's wait: the second call goes out though the clock stood
  // still.
  expect(adminApi).toHaveBeenCalledTimes(2);
  // The same object, not merely an equal one: a failed fetch must not replace the configuration.
  expect(getCurrentConfigs()).toBe(before);

  const changed = vi.fn();
  const stop = subscribeConfigs(changed);
  // The cast is needed because the mock's type was inferred from the failing answer alone.
  adminApi.mockResolvedValue({ success: true, data: { configs: { 'cut.enabled': true } } } as never);
  // Two refreshes at once share one request, so the total rises from 2 to 3 and listeners hear of
  // one change.
  await Promise.all([refresh(), refresh(true)]);
  expect(getCurrentConfigs()['cut.enabled']).toBe(true);
  expect(changed).toHaveBeenCalledTimes(1);
  // One millisecond short of the minute, so no request follows.
  clock.now += 59_999;
  await refresh();
  expect(adminApi).toHaveBeenCalledTimes(3);

  await setUserId(7);
  await setUserId(7);
  // User 7 is fetched at once despite the running minute; naming the same user again adds nothing,
  // hence 4.
  expect(adminApi).toHaveBeenCalledTimes(4);
  expect(adminApi).toHaveBeenLastCalledWith(
    expect.objectContaining({ path: '/api/feature-configs?user_id=7' }),
  );
  // The user changes while a refresh for 7 is being asked for; the last request must still name 8.
  await Promise.all([refresh(true), setUserId(8)]);
  expect(adminApi).toHaveBeenLastCalledWith(
    expect.objectContaining({ path: '/api/feature-configs?user_id=8' }),
  );
  stop();
  // The configuration lives in the module, so the earlier one is put back once the listener is
  // gone.
  setCurrentConfigs(before);
});
