import { expect, test } from 'vitest';
import type { ResolutionPreset } from '@/canvas/nodes/editors/sizing/transcoding';
import type { AudioConcatClip } from './records';
import { isAudioConcatRequest } from './tasks/audioConcat';
import { describeEditedAudio, isAudioEditRequest } from './tasks/audioEdit';
import { planTranscode, useTranscodeChoices } from './transcode/choices';

const usual = useTranscodeChoices.getState();
const source = { width: 1920, height: 1080 };

test.each<[ResolutionPreset, object, string, object]>([
  ['source', {}, 'MP4', { keepAudio: true }],
  ['480p', { format: 'webm-vp9', fps: '30' }, '480p WebM 30fps', { width: 854, height: 480, fps: 30 }],
  ['2160p', {}, 'MP4', {}],
  ['custom', { format: 'gif' }, '640×360 GIF', { width: 640, height: 360, keepAudio: false }],
])('at %s with %o the film becomes "%s"', (preset, choices, nameSuffix, settings) => {
  const plan = planTranscode(
    { ...usual, ...choices },
    { preset, source, custom: { width: 640, height: 360 } },
  );
  expect(plan).toMatchObject({ nameSuffix, settings });
  expect('width' in plan.settings).toBe('width' in settings);
});

test('edited sounds say which piece they are', () => {
  const pieces = [0, 1, 2].map(start => ({ start, end: start + 1 }));
  const cut = { mode: 'trim', tempo: 1 } as const;
  expect(describeEditedAudio(cut, pieces, 1).prompt).toBe('片段 2/3 00:01.00–00:02.00');
  expect(describeEditedAudio(cut, pieces.slice(1, 2), 0).prompt).toBe('截取 00:01.00–00:02.00');
  expect(describeEditedAudio({ mode: 'speed', tempo: 0.756 }, pieces, 0).prompt).toBe('变速 0.76×');
});

test('requests that can only fail are not begun', () => {
  const edit = {
    nodeId: 'a',
    audioUrl: 'b',
    mode: 'trim',
    segments: [{ start: 0.7, end: 0.8 }],
    tempo: 1,
  } as const;
  const clip: AudioConcatClip = { id: '1', source: 'library', name: '', url: 'b' };
  const join = (...clips: AudioConcatClip[]) => isAudioConcatRequest({ sourceNodeId: 'a', clips });
  expect([
    isAudioEditRequest({ ...edit, segments: [...edit.segments] }),
    isAudioEditRequest({ ...edit, segments: [{ start: 1, end: 1.05 }] }),
    join(clip, clip),
    join(clip),
    join(clip, { ...clip, url: undefined }),
    join(...Array<AudioConcatClip>(21).fill(clip)),
  ]).toEqual([true, false, true, false, false, false]);
});
