/*
 * Checks the text of summed prices, the price requests and notes made from a song wish, and the
 * request that repeats a remix. The cases share one reference song and one remix wish and override
 * just the fields they are about, so a change to either fixture can shift several expectations.
 */
import { describe, expect, test } from 'vitest';
import { parsePriceTable } from '@/generation/prices/table/priceTable';
import { externalSong } from '../../model/sources';
import { buildQuoteRequests, describeRunNote, estimateSong } from './estimates';
import { sumPriceRanges } from './priceRanges';
import { buildRegenerateRemixRequest } from './regenerateRemix';

const song = externalSong('song', 0, {
  title: '原曲',
  lyrics: '原来的歌词',
  instrumental: false,
  audio: { assetUrl: 'asset://a.mp3' },
  bpm: 100,
});
const words = { prompt: '秘密描述', style: '', title: '', lyrics: '' };
const wish = {
  ...words,
  source: song,
  mode: 'melody',
  keepLyrics: true,
  keepVoice: false,
  tempo: 'orig',
} as const;

/**
 * The entries differ in how they can be summed: `b` has a tier for music, `c` is counted by the
 * second, and `free` has no amounts. The tier wins over the 1 to 9 of its entry, so `a` with `b`
 * gives 0.5 + 1.25 = 1.75 up to 0.5 + 2 = 2.50.
 */
const table = parsePriceTable({
  data: [
    { model_name: 'a', min: 0.5, max: 0.5, unit: '次' },
    {
      model_name: 'b',
      min: 1,
      max: 9,
      unit: '次',
      tiers: [{ when: { taskType: 'MUSIC' }, min: 1.25, max: 2 }],
    },
    { model_name: 'c', min: 1, max: 1, unit: '秒' },
    { model_name: 'free', unit: '次' },
  ],
});

test.each([
  [['a'], '≈¥0.50/次'],
  [['a', 'b'], '≈¥1.75~2.50/次'],
  [['a', 'c'], undefined],
  [['a', 'unknown'], undefined],
  [['free'], undefined],
  [[], undefined],
])('the models %j cost %s', (models, text) => {
  expect(sumPriceRanges(table, models)).toBe(text);
});

test('a price is asked for each paid request, and no word of the draft goes with it', () => {
  // The prompt and these lyrics both contain 秘密, so one search of the serialized requests covers
  // both fields.
  const items = buildQuoteRequests({ ...wish, mode: 'free', lyrics: '秘密歌词' });
  expect(items?.map(({ modelId }) => modelId)).toEqual(['mureka-upload', 'mureka-v9-song']);
  expect(JSON.stringify(items)).not.toContain('秘密');
  expect(buildQuoteRequests({ ...wish, source: { ...song, audio: undefined } })).toBeNull();
});

test('the note names the model and the further steps', () => {
  // The song has 100 bpm, outside 140-180, so the note has to mention the stretching as well.
  expect(estimateSong({ ...wish, mode: 'free', tempo: '140-180' }).note).toBe(
    'Mureka V9 · 以原曲为参考 · 本机变速不收费',
  );
  expect(estimateSong({ ...wish, keepLyrics: false }).note).toBe('MiniMax 翻唱 · 换词含前处理');
  expect(describeRunNote({ ...words, model: 'suno-v5', instrumental: false })).toBe('Suno V5');
});

describe('a remix made again', () => {
  const remix = { ...wish, sourceId: 'song', sourceTitle: '原曲' };
  // The lyrics differ from those of the reference. As `keepLyrics` is true, the rebuilt source
  // must carry the words of the record.
  const record = { ...song, kind: 'remix', lyrics: '唱过的歌词', remix } as const;

  test('sings what it sang', () => {
    const { source, mode } = buildRegenerateRemixRequest(record, null, () => song);
    expect({ lyrics: source.lyrics, mode }).toEqual({ lyrics: '唱过的歌词', mode: 'melody' });
  });

  test('fails without its reference', () => {
    // A plain song has no `remix`, so this stops at the first check. The next two cases get one
    // check further each: no reference found, then one that isn't done.
    expect(() => buildRegenerateRemixRequest(song, null, () => song)).toThrow('改编记录缺少参考信息');
    expect(() => buildRegenerateRemixRequest(record, null, () => undefined)).toThrow('参考音乐已删除');
    expect(() => buildRegenerateRemixRequest(record, null, () => ({ ...song, status: 'failed' }))).toThrow(
      '参考音乐不可用',
    );
  });
});
