import { expect, onTestFinished, test, vi } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { createEngines, musicModels } from '../model/engines';
import { createPriceModels, remixPriceModels } from '../model/prices';
import { remixModes } from '../model/remixRules';
import { externalSong } from '../model/sources';
import { extractUpstreamFileId } from './fileId';
import { planCreateRequests, planRemixRequests } from './plannedRequests';
import {
  buildCoverRequest,
  buildMusicGenerationRequest,
  buildRemixPrompt,
  buildStemsRequest,
  type MusicRequest,
} from './requests';
import { plainTitle } from './songTexts';

const wish = { prompt: '', style: '', title: '', lyrics: '', instrumental: false } as const;

test('songs are ordered in the words of their model', () => {
  const suno = (changes: object) =>
    buildMusicGenerationRequest({ ...wish, model: 'suno-v5', ...changes }).body;
  expect(suno({ prompt: '夜' }).extra).toEqual({ description: '夜', make_instrumental: 'false' });
  expect(suno({ lyrics: '唱' }).extra).toEqual({ title: '未命名', tags: '' });
  expect(buildRemixPrompt('style', '钢琴', '')).toBe('保留歌曲结构，整体改为：新的风格；钢琴');

  const cover = { audioUrl: 'https://cdn.test/a.mp3', prompt: '改', lyrics: '九个字的歌词唱不了' };
  expect(buildCoverRequest(cover).body).not.toHaveProperty('lyrics');
  expect(() => buildCoverRequest({ ...cover, coverFeatureId: 'f' })).toThrow('换词翻唱需要至少 10 字的歌词');
});

test.each([
  ['90071992547409931', '90071992547409931'],
  ['{"file_id": 90071992547409931, "note": "id 12345678901234567"}', '90071992547409931'],
  ['" f-1 "', 'f-1'],
  ['plain', 'plain'],
  ['{}', undefined],
  ['[1]', undefined],
  ['null', undefined],
])('the file id in %s', (text, id) => {
  const read = () => extractUpstreamFileId({ results: [{ url: 'https://a' }, { text }] });
  if (id) expect(read()).toBe(id);
  else expect(read).toThrow('上游未返回文件 ID');
});

test('a title loses what models put around it', () => {
  expect(plainTitle('歌名：《雨巷》\n这个名字很美')).toBe('雨巷');
  expect(plainTitle('“Summer Rain”')).toBe('Summer Rain');
});

test.each(['', 'their-'])(
  'the price list and the live price speak of the same models, under the names of the gateway: %s',
  prefix => {
    const upstreamNames = Object.fromEntries(Object.values(musicModels).map(name => [name, prefix + name]));
    vi.stubGlobal('TavrelInstallation', { ...installationAddresses(), upstreamNames });
    onTestFinished(() => void vi.unstubAllGlobals());
    const called = (models: readonly string[]) => models.map(name => prefix + name);
    expect(buildStemsRequest('u', '12').body.model).toBe(prefix + musicModels.stems);
    const modelsOf = (requests: MusicRequest[]) => requests.map(({ body }) => body.model);
    const audio = { assetUrl: 'asset://a.mp3' };
    const both = [true, false];
    for (const model of createEngines) {
      for (const instrumental of both) {
        for (const lyrics of ['', '词']) {
          const traits = { model, instrumental, hasLyrics: lyrics !== '', hasVoice: false };
          const input = { ...wish, prompt: '夜', model, instrumental, lyrics };
          expect(modelsOf(planCreateRequests(input))).toEqual(called(createPriceModels(traits)));
        }
      }
    }
    for (const { id: mode } of remixModes) {
      for (const instrumental of both) {
        for (const [keepLyrics, keepVoice] of [both, [true, true], [false, false], [false, true]] as const) {
          const options = { mode, keepLyrics, keepVoice };
          const source = externalSong('external:a:1', 1, { title: '', lyrics: '', instrumental, audio });
          const requests = planRemixRequests({ ...wish, ...options, tempo: 'orig', source });
          expect(modelsOf(requests)).toEqual(called(remixPriceModels({ ...options, instrumental })));
        }
      }
    }
  },
);
