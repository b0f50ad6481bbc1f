/*
 * Checks the voice catalogue from the stored mirror to the fetched answer, and the grouping,
 * search and letter of voice options. The catalogue keeps its state at module level, so its tests
 * go through `startPage`, which loads fresh modules over a stubbed settings store and a mocked
 * admin API.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, it, vi } from 'vitest';
import { readSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { avatarLetter, filterVoiceOptions, groupVoiceOptions } from './voiceOptions';

/**
 * vi.mock is moved above the imports, so the function that its factory uses has to be hoisted as
 * well.
 */
const callAdminApi = vi.hoisted(() => vi.fn());
vi.mock('@/platform/adminApi', () => ({ callAdminApi, AdminApiError: class extends Error {} }));

/** A page that starts with this mirror and gets this answer. */
async function startPage(mirrored: unknown, answer: () => unknown) {
  // New module instances start with `hasStarted` false, so each page reads its own mirror and
  // makes its own fetch.
  vi.resetModules();
  stubSettingsStore();
  writeJsonSetting(settingsKeys.voiceCatalog, { fetchedAt: 1, voices: mirrored });
  // The answer is made inside the async function, so one that throws becomes a rejected call.
  callAdminApi.mockReset().mockImplementation(async () => ({ data: { voices: answer() } }));
  const page = { ...(await import('./voiceCatalog')), ...(await import('./providerVoices')) };
  // Read before the mocked answer can arrive, so it shows the mirror alone.
  const atFirst = page.getVoiceCatalog();
  return { atFirst, ...page, ...(await import('./previews')), ...(await import('./libraryVoices')) };
}

const old = [{ voice_id: 'old', provider: 'minimax' }];

it.each([
  ['is empty', () => []],
  ['fails', () => JSON.parse('')],
])(
  'keeps the mirror when the answer %s, and a provider that it lacks keeps its own voices',
  async (_, answer) => {
    const page = await startPage(old, answer);
    expect(page.getVoiceCatalog()).toEqual(old);
    // Publishing would write the current time, so a stamp of 1 proves that the mirror was not
    // rewritten.
    expect(readSetting(settingsKeys.voiceCatalog)).toContain('"fetchedAt":1,');
    expect(page.getSeedAudioVoices().length).toBeGreaterThan(1);
    expect(callAdminApi).toHaveBeenCalledTimes(1);
  },
);

it('reads a fetched catalogue leniently, and plays only encrypted samples', async () => {
  const sent = [
    null,
    { voice_id: 'b', provider: 'minimax', sort_order: 2, preview_url: 'http://cdn.example/b.mp3' },
    { voice_id: 'Calm_Man', provider: 'minimax', sort_order: 1, preview_url: 'https://cdn.example/a.mp3' },
    {
      voice_id: 's',
      provider: 'seed-audio',
      name: 7,
      gender: '女',
      scene: '教育场景/课程、中文',
      lang_detail: '中文、英语；方言 四川、东北',
      preview_url: 'http://cdn.example/s.mp3',
    },
  ];
  // A string in place of the list makes the mirror give undefined, not an empty list.
  const page = await startPage('damaged', () => sent);
  expect(page.atFirst).toBeUndefined();
  expect(readSetting(settingsKeys.voiceCatalog)).toContain('Calm_Man');
  // The voices come by `sort_order`, not as sent. A missing name is made from the id, and the http
  // sample is dropped.
  expect(page.getMiniMaxVoices(page.getVoiceCatalog())).toMatchObject([
    { name: 'Calm Man', langLabel: '中文', previewUrl: 'https://cdn.example/a.mp3' },
    { id: 'b', previewUrl: undefined },
  ]);
  expect(page.getCatalogPreviewUrl('seed-audio', 's')).toBeUndefined();
  const overrides = page.sanitizePreviewMap({
    s: ' HTTPS://CDN.EXAMPLE/S ',
    plain: 'http://cdn.example',
    odd: 1,
  });
  // The address is trimmed and its scheme matched in either case, while the http address and the
  // number are left out.
  expect(overrides).toEqual({ s: 'HTTPS://CDN.EXAMPLE/S' });
  expect(page.seedAudioLibraryVoices(overrides)).toMatchObject([
    {
      name: '',
      gender: 'female',
      scenes: ['教学场景', '多语种'],
      accents: ['四川', '东北'],
      previewUrl: overrides.s,
    },
  ]);
});

it('groups and searches voices', () => {
  // The last option has no group and falls into 其他; only the first has the hint 女.
  const options = ['英文', '日文', '中文', undefined].map((group, at) => ({
    value: `v${at}`,
    label: '',
    group,
    hint: at ? '男' : '女',
  }));
  // 韩文 is named in the order but has no options, so it is absent; 日文 is not named and comes after
  // those that are.
  expect(groupVoiceOptions(options, ['中文', '韩文', '英文']).map(({ label }) => label)).toEqual([
    '中文',
    '英文',
    '日文',
    '其他',
  ]);
  expect(filterVoiceOptions(options, ' 女 ')).toEqual([options[0]]);
  expect(['𠮷田', ''].map(avatarLetter)).toEqual(['𠮷', '音']);
});
