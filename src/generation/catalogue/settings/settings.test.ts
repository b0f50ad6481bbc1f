/*
 * Checks how saved settings are repaired and migrated, and how the config store moves them between
 * models and tasks. The first group feeds damaged or old values to the normalizers and to the
 * first read of the saved settings. The second drives a store through selections and updates, then
 * looks at both its config and what the storage remembers. The tests lean on real catalogue
 * entries, so a change to a model's lists or defaults can change the expected values.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { readSetting, settingsKeys, writeJsonSetting, writeSetting } from '@/common/settings';
import type { TaskType } from '@/models/contract/taskTypes';
import { mapReusedParams } from '../../launch/reuse/reusedParams';
import { settingsOfNode } from '../../plan/nodeSettings';
import { type CatalogModel, getCatalogModel } from '../modelCatalog';
import { createGenerationConfigStore } from './generationConfigStore';
import { normalizeToolbarSettings, normalizeVideoModelSettings } from './normalizeSettings';
import { resolveModelParams } from './resolveModelParams';
import { readVideoModelSettings } from './savedSettings';

// Each test starts with an empty storage, so nothing remembered by one leaks into the next.
beforeEach(() => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    // A missing key must answer null as in the browser, where a Map would give undefined.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
});

describe('stored settings', () => {
  // Each pair holds what was saved and the fields expected after repair. A count of 400 lies
  // outside 1 to 4 and becomes 1, and a flag of 1 isn't taken for true.
  it.each([
    [
      { modelId: 'gone', mode: 'VIDEO', apiProvider: 'x' },
      { modelId: 'nano-banana-pro', mode: 'VIDEO', apiProvider: 'parlo' },
    ],
    [
      { modelId: 'sora-2', mode: 'IMAGE', apiProvider: 'parlo' },
      { mode: 'VIDEO', apiProvider: 'tavrel' },
    ],
    [{ modelId: 'parlo-rader-15-o' }, { modelId: 'parlo-zorvik-15-o' }],
    [
      { count: 400, klingMode: 'ultra', tabLocked: 1 },
      { count: 1, klingMode: 'std', tabLocked: false },
    ],
  ])('of the console are repaired: %j', (saved, repaired) => {
    // Compares the named fields alone, so a row can leave out what it doesn't test.
    expect(normalizeToolbarSettings(saved)).toMatchObject(repaired);
  });

  it('of models are brought into their lists, and dropped with their model', () => {
    // Each value is off in its own way: a fraction, the wrong case, a ratio and a mode outside the
    // lists, and a sound that the model is expected to turn off.
    const saved = {
      duration: 10.8,
      videoSize: '720p',
      aspectRatioValue: '5:1',
      klingMode: 'ultra',
      klingSound: 'on',
    };
    // Besides the good entry there is an empty one to be filled with defaults, a picture model
    // among the video settings, and a number where a record belongs.
    const entries = {
      'kling-v2-5-turbo': saved,
      'parlo-seedance-2-0': {},
      'nano-banana-pro': saved,
      'sora-2': 3,
    };
    // Compares the whole record, so the last two entries must be gone and not merely changed.
    expect(normalizeVideoModelSettings(entries)).toEqual({
      'kling-v2-5-turbo': expect.objectContaining({
        duration: 10,
        videoSize: '720P',
        aspectRatio: 'Auto',
        klingMode: 'pro',
        klingSound: 'off',
      }),
      'parlo-seedance-2-0': expect.objectContaining({ duration: 5, seedanceContainsFace: true }),
    });
    // The count of 1 yields to the model's fixed 4, and the weird value of 9 falls to 0 because
    // the model doesn't list that parameter.
    expect(
      resolveModelParams('parlo-youchuan-v82-sp', 'IMAGE', null, { count: 1, youchuanWeird: 9 }),
    ).toMatchObject({
      count: 4,
      youchuanWeird: 0,
    });
  });

  // The rows walk the two migration steps. Schema 2 gets both: the size becomes the model's
  // default 2K and its usual ratio 1:1 is opened to 'auto'. Schema 3 gets the ratio step alone.
  // Schema 4 is current, so the same 1:1 counts as chosen and stays.
  it.each([
    ['2', '2K', 'auto'],
    ['3', '1K', 'auto'],
    ['4', '1K', '1:1'],
  ])('of schema %s are migrated at the first read', async (schema, imageSize, aspectRatioValue) => {
    writeSetting(settingsKeys.modelSettingsSchema, schema);
    writeJsonSetting(settingsKeys.toolbarSettings, { modelId: 'sora-2' });
    // Of these, the selected model, the unknown id, the repeat and the number must go, while the
    // blanks around veo3.1 are trimmed. The rest comes back sorted.
    writeJsonSetting(settingsKeys.hiddenModelIds, ['viduq3', 'sora-2', 'gone', ' veo3.1 ', 'viduq3', 7]);
    writeJsonSetting(settingsKeys.imageModelSettings, {
      'doubao-seedream-5-0-pro-o': { imageSize: '1K', aspectRatioValue: '1:1' },
    });
    // Text that can't be parsed reads as undefined, which is no record, so the migration removes
    // the key.
    writeSetting(settingsKeys.videoModelSettings, '{broken');
    // The migration runs once per loaded module, and its flag lives there. Without a reset and a
    // new import, an earlier read in this file would have used it up and the stored values would
    // stay old.
    vi.resetModules();
    const { readImageModelSettings } = await import('./savedSettings');
    expect(readImageModelSettings()['doubao-seedream-5-0-pro-o']).toMatchObject({
      imageSize,
      aspectRatioValue,
    });
    expect(readSetting(settingsKeys.hiddenModelIds)).toBe('["veo3.1","viduq3"]');
    expect(readSetting(settingsKeys.videoModelSettings)).toBeNull();
    expect(readSetting(settingsKeys.modelSettingsSchema)).toBe('4');
  });
});

describe('the generation config', () => {
  // Takes the mode from the catalogue, so each id used below must exist there; the cast hides a
  // missing one until the test fails.
  const selection = (modelId: string, taskType?: TaskType) => ({
    modelId,
    mode: (getCatalogModel(modelId) as CatalogModel).mode,
    taskType,
  });

  // The count of 4 belongs to the picture model. Selecting the video model brings that model's own
  // count of 1, and a second store on the same storage finds the 4 again.
  it('is remembered for each model, and four pictures never become four videos', () => {
    const store = createGenerationConfigStore(selection('parlo-image-2-lp'));
    store.update({ count: 4, imageSize: '4K' });
    store.select(selection('parlo-seedance-2-0', 'TXT2VID'));
    expect(store.config()).toMatchObject({
      count: 1,
      duration: 5,
      videoSize: '720p',
      seedanceContainsFace: true,
    });
    expect(createGenerationConfigStore(selection('parlo-image-2-lp')).config()).toMatchObject({
      count: 4,
      imageSize: '4K',
    });
    // Values passed with a selection lie over the remembered ones: the size becomes 2K while the
    // count of 4 stays.
    store.select(selection('parlo-image-2-lp'), { imageSize: '2K' });
    expect(store.config()).toMatchObject({ count: 4, imageSize: '2K' });
  });

  // The ratio is chosen while text makes the video, then the task changes to one that starts from
  // a picture. There the config must say 'Auto', and even an update to 1:1 mustn't replace the
  // remembered 16:9, which returns with the text task.
  it('holds the ratio back while the picture decides it', () => {
    const store = createGenerationConfigStore(selection('MiniMax-Hailuo-02', 'TXT2VID'));
    store.update({ aspectRatioValue: '16:9' });
    store.select(selection('MiniMax-Hailuo-02', 'IMG2VID'));
    store.update({ aspectRatioValue: '1:1' });
    expect(store.config().aspectRatio).toBe('Auto');
    expect(readVideoModelSettings()['MiniMax-Hailuo-02']?.aspectRatioValue).toBe('16:9');
    store.select(selection('MiniMax-Hailuo-02', 'TXT2VID'));
    expect(store.config().aspectRatio).toBe('16:9');
  });

  it('takes a chosen ratio along to every model that has it, and a usual one to none', () => {
    const store = createGenerationConfigStore(selection('parlo-banana-2-o2', 'TXT2IMG'));
    // Moves the shared store to the model before reading, so the order of these calls is part of
    // the test.
    const ratioOf = (modelId: string, taskType: TaskType) => {
      store.select(selection(modelId, taskType));
      return store.config().aspectRatio;
    };
    // The first entry is read before the second switches the model. The 1:1 is merely the first
    // model's usual ratio, so it isn't carried along.
    expect([store.config().aspectRatio, ratioOf('parlo-banana-2-lp', 'TXT2IMG')]).toEqual(['1:1', 'Auto']);
    store.update({ aspectRatioValue: '4:1' });
    // This model shows 1:1 in place of the chosen 4:1, yet the choice must survive and return with
    // the model that has it.
    expect(ratioOf('doubao-seedream-4-5-o', 'TXT2IMG')).toBe('1:1');
    expect(ratioOf('parlo-banana-2-o2', 'TXT2IMG')).toBe('4:1');
    expect(ratioOf('parlo-kling-pro', 'TXT2VID')).toBe('16:9');
  });

  // A picture of 300 by 410 has a ratio of about 0.73, close to 3:4 at 0.75. Once the user picks
  // 1:1 that wins, also in a new store given the same picture.
  it('gives an edited picture its own shape where the model can’t leave it open', () => {
    const edit = {
      ...selection('parlo-banana-2-o2', 'IMG2IMG'),
      pictureShape: { width: 300, height: 410 },
    };
    const store = createGenerationConfigStore(edit);
    expect(store.config().aspectRatio).toBe('3:4');
    store.update({ aspectRatioValue: '1:1' });
    expect(store.config().aspectRatio).toBe('1:1');
    expect(createGenerationConfigStore(edit).config().aspectRatio).toBe('1:1');
  });

  // All rows carry the same 1:1; the flag tells whether somebody chose it. Without the flag it
  // equals the model's usual ratio and is read as open. Both readers of a past run must agree.
  it.each([
    ['left open', { hasFreeRatio: true }, 'auto'],
    ['chosen', { hasFreeRatio: false }, '1:1'],
    ['the usual one, in a record that doesn’t tell', {}, 'auto'],
  ])('takes the ratio of a run for %s', (_, record, ratio) => {
    const run = { apiModel: 'parlo-banana-2-o2', aspectRatio: '1:1', ...record };
    expect(settingsOfNode(run, 'parlo-banana-2-lp', 'IMAGE').aspectRatioValue).toBe(ratio);
    expect(mapReusedParams({ mode: 'IMAGE', ...run }).aspectRatioValue).toBe(ratio);
  });

  // The task with first and last frame caps the length at 8. Changing the seed meanwhile mustn't
  // turn that 8 into the user's choice, and the seed must outlast the way back.
  it('gives a chosen length and size back when a task with less to choose from has passed', () => {
    const store = createGenerationConfigStore(selection('parlo-vidu-q2-pro', 'TXT2VID'));
    store.update({ duration: 10 });
    store.select(selection('parlo-vidu-q2-pro', 'FIRST_LAST_FRAME'));
    store.update({ seed: 7 });
    expect(store.config().duration).toBe(8);
    store.select(selection('parlo-vidu-q2-pro', 'TXT2VID'), { ...store.config(), duration: 10 });
    expect(store.config()).toMatchObject({ duration: 10, seed: 7 });
  });

  // The second argument supplies the node's values. Changing the size saves the size alone, so the
  // memory still holds a duration of 5 and not the node's 12, until the duration itself is updated
  // to 8.
  it("keeps a node's own values out of the model's memory until the user changes them", () => {
    const saved = () => readVideoModelSettings().viduq3;
    const store = createGenerationConfigStore(selection('viduq3'), () => ({
      duration: 12,
      aspectRatioValue: '1:1',
    }));
    store.update({ videoSize: '1080p' });
    expect(store.config()).toMatchObject({ duration: 12, aspectRatio: '1:1' });
    expect(saved()).toMatchObject({ duration: 5, aspectRatio: 'Auto', videoSize: '1080p' });
    store.update({ duration: 8 });
    expect(saved()?.duration).toBe(8);
  });

  // The remembered 4 is ignored for an edit, which starts at 1. A count of 3 set during the edit
  // is a choice and stays when the task changes.
  it('edits a video once, unless the user asks for more', () => {
    writeJsonSetting(settingsKeys.videoModelSettings, { 'parlo-wan-2-7': { count: 4 } });
    const store = createGenerationConfigStore(selection('parlo-wan-2-7', 'VIDEO_EDIT'));
    expect(store.config().count).toBe(1);
    store.update({ count: 3 });
    store.select(selection('parlo-wan-2-7', 'VIDEO_EXTEND'));
    expect(store.config().count).toBe(3);
  });
});
