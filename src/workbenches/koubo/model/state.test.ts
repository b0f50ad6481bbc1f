import { expect, test } from 'vitest';
import { mapWorkbenchMedia } from '@/canvas/model/workbenchFields';
import type { KouboOutputs, KouboStageName, KouboState } from '../records';
import { buildKouboComposeRequest } from '../stages/finalStage';
import { mergeKouboOutcome } from '../stages/outcome';
import { applyAvatarToKoubo } from './applyAvatar';
import { kouboStageFingerprint } from './fingerprint';
import { earlierVoices, restoreAvatarFromHistory, restoreCover } from './history';
import { createKouboNodeData } from './nodeData';
import { kouboStageBlocker } from './readiness';
import { spokenOf } from './spoken';
import { changedKoubo, createKouboState, kouboFields, readKoubo, withStage } from './state';
import { kouboSegmentFailureNote, kouboStageBadge } from './statusTexts';
import { titleOfScript } from './title';

const outputs: KouboOutputs = {
  script: { text: '大家好。今天讲三件事。', title: '三件事', source: 'manual' },
  voice: { audioUrl: 'asset://a.wav', origin: 'tts', durationSec: 12 },
  avatar: { videoUrl: 'asset://v.mp4', kind: 'lipsync' },
  subtitle: { srt: '1', segments: [], rawSegments: [], asrAudioUrl: 'asset://a.wav' },
  final: { videoUrl: 'asset://f.mp4' },
  cover: { image: 'asset://c.png' },
};

/** A production whose stages up to this one are done. */
function madeUntil(last: KouboStageName, more: Partial<KouboState> = {}): KouboState {
  let state: KouboState = { ...createKouboState(), ...more };
  for (const name of Object.keys(outputs) as KouboStageName[]) {
    state = { ...state, stages: withStage(state.stages, name, { output: outputs[name] as never }) };
    const done = { status: 'done', fingerprint: kouboStageFingerprint(state, name) } as const;
    state = { ...state, stages: withStage(state.stages, name, done) };
    if (name === last) return state;
  }
  return state;
}

const film = { overlays: [], sourceVideo: 'asset://me.mp4', sourceVideoSec: 20 };
const yesterday = {
  sessionId: 's',
  faces: [{ faceId: '0', faceImageUrl: 'https://face' }],
  faceId: '0',
  identifiedFor: film.sourceVideo,
  identifiedAt: Date.now() - 24 * 60 * 60 * 1000,
};
const speed = (state: KouboState, value: number) => ({
  params: { ...state.params, voice: { ...state.params.voice, speed: value } },
});

test('a production that is made from a picture has that one speak', () => {
  const { koubo } = createKouboNodeData([{ audio: 'asset://a.mp3' }, { image: 'asset://me.png' }]);
  expect(koubo.materials.portraitImage).toBe('asset://me.png');
});

test('what was made from other inputs turns stale, and the film with it until all that it is made of is new', () => {
  const done = madeUntil('cover', { materials: film });
  expect(kouboFields(done)).toMatchObject({ kouboStatus: 'done', kouboDoneCount: 6, kouboTitle: '三件事' });

  const faster = changedKoubo(done, speed(done, 1.2));
  expect(faster.stages).toMatchObject({
    voice: { status: 'stale' },
    avatar: { status: 'done' },
    final: { status: 'stale' },
  });
  expect(changedKoubo(faster, speed(faster, 1)).stages.final.status).toBe('done');
  const output = { ...outputs.voice, audioUrl: 'asset://b.wav' };
  const spoken = changedKoubo(
    faster,
    mergeKouboOutcome(faster, {
      stage: 'voice',
      write: { status: 'done', output, fingerprint: kouboStageFingerprint(faster, 'voice') },
    } as never),
  );
  expect(spoken.stages).toMatchObject({
    script: { status: 'done' },
    voice: { status: 'done' },
    avatar: { status: 'stale' },
    subtitle: { status: 'stale' },
    final: { status: 'stale' },
    cover: { status: 'done' },
  });
  const own = madeUntil('voice', {
    params: { ...done.params, voice: { ...done.params.voice, origin: 'upload' } },
  });
  expect(changedKoubo(own, speed(own, 2)).stages.voice.status).toBe('done');
});

test('a finished production is finished on another computer too, also one of an earlier version', () => {
  const done = kouboFields(madeUntil('cover', { materials: { ...film, portraitImage: undefined } }));
  const anew = kouboFields(readKoubo(done));
  expect(anew.koubo.stages.avatar.output).toHaveProperty('madeFrom');
  for (const data of [done, anew]) {
    const stored = { nodeKind: 'koubo', ...JSON.parse(JSON.stringify(data)) };
    const packed = mapWorkbenchMedia(stored, url => url.replace('asset://', 'corvane-package://'));
    expect(kouboFields(changedKoubo(readKoubo(packed), { title: '改' })).kouboStatus).toBe('done');
  }
});

test('runs of two stages change only their own, and a film that is replaced is kept', () => {
  const done = madeUntil('avatar', { materials: film });
  const next = { ...done, ...mergeKouboOutcome(done, { stage: 'cover', write: { status: 'running' } }) };
  const write = { status: 'done', output: { videoUrl: 'asset://w.mp4', kind: 'lipsync' } } as const;
  const patch = mergeKouboOutcome(next, { stage: 'avatar', write });
  expect(patch.stages?.cover.status).toBe('running');
  expect(patch.avatarHistory?.map(({ videoUrl }) => videoUrl)).toEqual(['asset://w.mp4', 'asset://v.mp4']);

  // Also the oldest one of ten, when it was restored.
  const covers = Array.from({ length: 10 }, (_, at) => ({
    id: `${at}`,
    createdAt: 1,
    image: `asset://${at}.png`,
  }));
  const restored = { ...done, ...restoreCover({ ...done, coverHistory: covers }, '9') };
  const cover = { status: 'done', output: { image: 'asset://new.png' } } as const;
  const { coverHistory = [] } = mergeKouboOutcome(restored, { stage: 'cover', write: cover });
  expect(coverHistory.map(({ image }) => image).slice(0, 2)).toEqual(['asset://new.png', 'asset://9.png']);
  expect(coverHistory).toHaveLength(10);
});

/** A film that took too long, and is asked for the next day. */
function orderedFilm(): KouboState {
  const params = { ...createKouboState().params, avatar: { lipsync: yesterday } };
  const state = madeUntil('voice', { materials: film, params });
  const order = {
    status: 'error',
    taskId: 'lips:1',
    fingerprint: kouboStageFingerprint(state, 'avatar'),
  } as const;
  return { ...state, stages: withStage(state.stages, 'avatar', order) };
}

test.each<[string, KouboStageName, KouboState, string | undefined]>([
  ['no voice chosen', 'voice', madeUntil('script'), '还没有选择音色，无法合成配音'],
  ['no voice yet', 'avatar', madeUntil('script'), '尚未完成配音，无法生成数字人视频'],
  ['no portrait', 'avatar', madeUntil('voice'), '尚未提供人像图，无法生成数字人视频'],
  [
    'a face is missing',
    'avatar',
    madeUntil('voice', { materials: film }),
    '尚未选择用于驱动的人脸，请先识别并选择一张',
  ],
  [
    'a short film is repeated',
    'avatar',
    madeUntil('voice', { materials: { ...film, sourceVideoSec: 5 } }),
    undefined,
  ],
  [
    'its own voice is a little longer than a film, as an MP3 is, and its faces are of yesterday',
    'avatar',
    madeUntil('voice', {
      materials: { ...film, sourceVideoSec: 11.93 },
      params: { ...createKouboState().params, avatar: { lipsync: yesterday } },
    }),
    '尚未选择用于驱动的人脸，请先识别并选择一张',
  ],
  ['its film is ordered already, whose faces are of yesterday', 'avatar', orderedFilm(), undefined],
  ['no film yet', 'final', madeUntil('voice'), '尚未生成数字人视频，无法合成成片'],
])('%s', (_name, stage, state, reason) => {
  expect(kouboStageBlocker(state, stage)).toBe(reason);
});

test('the step list says what a stage waits for, and which parts of a long voice failed', () => {
  expect(kouboStageBadge(madeUntil('voice', { materials: film }), 'avatar')).toMatchObject({
    tone: 'await-face',
  });
  const state = madeUntil('voice', { materials: film });
  const part = (index: number, status: 'error' | 'running') => ({
    index,
    start: 0,
    end: 1,
    durationSec: 1,
    status,
  });
  const segments = [part(0, 'error'), part(1, 'running'), part(2, 'running')];
  const ledger = { audioUrl: 'asset://a.wav', sourceVideo: 'asset://me.mp4', totalSec: 120, segments };
  const making = { ...state, stages: withStage(state.stages, 'avatar', { segments: ledger }) };
  expect(kouboSegmentFailureNote(making)).toBe('第 1 段失败，等其余 2 段收尾');
});

test.each([
  ['大家好。今天讲三件事。', '大家好'],
  ['Hello everyone. Today I will', 'Hello everyone'],
  ['The colour of the sea is lovely', 'The colour of the'],
])('the title of "%s" breaks no word', (text, title) => {
  expect(titleOfScript(text)).toBe(title);
});

test('each digital human speaks in its own voice, unless the user has chosen one', () => {
  const presenter = (name: string) =>
    ({ id: name, name, voiceId: name, imageUrl: name, sourceKind: 'image' }) as const;
  let state = createKouboState();
  const pick = (name: string) => {
    state = changedKoubo(state, applyAvatarToKoubo(state, presenter(name)));
    return state.params.voice.voiceId;
  };
  const speak = (voiceId = state.params.voice.voiceId) => {
    const params = { ...state.params, voice: { ...state.params.voice, voiceId } };
    const stages = withStage(state.stages, 'voice', { status: 'done', output: outputs.voice });
    state = changedKoubo(state, { params, stages });
  };
  // A recording of his own leaves no voice chosen.
  speak('');
  expect(pick('小雅')).toBe('小雅');
  speak();
  expect(pick('大明')).toBe('大明');
  speak();
  const { avatarRef } = state;
  state = { ...state, avatarRef: avatarRef && { ...avatarRef, isLeft: true } };
  expect(pick('小雅')).toBe('小雅');
  speak('旁白');
  expect([pick('小雅'), pick('大明')]).toEqual(['旁白', '旁白']);
  // Earlier versions haven't noted whose voice it is.
  state = { ...state, avatarRef: { avatarId: '旁白', name: '旁白', coverUrl: '' } };
  expect(pick('小雅')).toBe('旁白');
});

test('a film is composed with the words that it says, whatever is said by now', () => {
  const said = (name: string, durationSec: number) => ({
    voice: { ...outputs.voice, audioUrl: name, durationSec },
    subtitle: { ...outputs.subtitle, asrAudioUrl: name, segments: [{ start: 0, end: 1, text: name }] },
  });
  let state = createKouboState();
  const land = (stage: KouboStageName, output: object) => {
    const write = { status: 'done', output, fingerprint: '' };
    state = changedKoubo(state, mergeKouboOutcome(state, { stage, write } as never));
  };
  const composed = () => {
    const { audioSec, subtitles } = buildKouboComposeRequest('', state, { videoPath: '', overlays: [] });
    return [audioSec, subtitles[0]?.text];
  };
  const [first, second] = [said('旧', 12), said('新', 5)];
  land('voice', first.voice);
  land('avatar', { ...outputs.avatar, spoken: spokenOf(state) });
  land('subtitle', first.subtitle);
  land('voice', second.voice);
  expect(composed()).toEqual([12, '旧']);
  land('subtitle', second.subtitle);
  expect(composed()).toEqual([12, '旧']);
  land('avatar', { ...outputs.avatar, videoUrl: 'asset://w.mp4', spoken: spokenOf(state) });
  expect(composed()).toEqual([5, '新']);
});

test('a restored film comes with its own voice and corrected captions, and the newer ones stay to be had', () => {
  let state: KouboState = {
    ...createKouboState(),
    materials: { overlays: [], portraitImage: 'asset://me.png' },
  };
  const land = (stage: KouboStageName, output: object) => {
    const write = { status: 'done', fingerprint: kouboStageFingerprint(state, stage), output };
    state = changedKoubo(state, mergeKouboOutcome(state, { stage, write } as never));
  };
  const speak = (text: string) => {
    land('script', { ...outputs.script, text });
    land('voice', { ...outputs.voice, audioUrl: `asset://${text}.wav` });
    land('subtitle', { ...outputs.subtitle, srt: text, asrAudioUrl: `asset://${text}.wav` });
  };
  const film = (name: string) =>
    land('avatar', { ...outputs.avatar, kind: 'infinitetalk', videoUrl: name, spoken: spokenOf(state) });
  const restore = (name: string) => {
    const { id = '' } = state.avatarHistory?.find(({ videoUrl }) => videoUrl === name) ?? {};
    state = changedKoubo(state, restoreAvatarFromHistory(state, id) ?? {});
  };
  const shown = () => {
    const { script, voice, avatar, subtitle } = state.stages;
    expect([script, voice, avatar, subtitle].map(({ status }) => status)).toEqual(Array(4).fill('done'));
    return [
      script.output?.text,
      voice.output?.audioUrl,
      avatar.output?.videoUrl,
      subtitle.output?.srt,
    ].join();
  };
  const correct = (srt: string) => {
    const { subtitle } = state.stages;
    const output = subtitle.output && { ...subtitle.output, srt };
    state = changedKoubo(state, { stages: withStage(state.stages, 'subtitle', { output }) });
  };
  speak('a');
  film('A');
  correct('a!');
  speak('b');
  film('B');
  restore('A');
  expect(shown()).toBe('a,asset://a.wav,A,a!');
  restore('B');
  expect(shown()).toBe('b,asset://b.wav,B,b');
  speak('c');
  restore('A');
  expect(shown()).toBe('a,asset://a.wav,A,a!');
  expect(earlierVoices(state).map(({ spoken }) => spoken.subtitle?.srt)).toEqual(['c', 'b']);
  for (const own of ['asset://d.wav', 'asset://e.wav']) {
    state = changedKoubo(state, { materials: { ...state.materials, uploadedAudio: own } });
    land('voice', { ...outputs.voice, origin: 'upload', audioUrl: own });
    film(own);
  }
  restore('asset://d.wav');
  expect(state.materials.uploadedAudio).toBe('asset://d.wav');
});
