import { audioClip, imageClip, mediaAsset, track, videoClip } from '@tests/builders/cut';
import { type GivenOpenCut, openCut } from '@tests/builders/openCut';
import { expect, test } from 'vitest';

const assets = [
  mediaAsset('film'),
  mediaAsset('silent', { hasAudio: false }),
  mediaAsset('old', { hasAudio: undefined }),
  mediaAsset('sound', { type: 'audio' }),
];

test.each<[string, GivenOpenCut, boolean]>([
  ['a film', { main: [videoClip('a')] }, false],
  ['a film whose sound was never probed', { main: [videoClip('a', { mediaId: 'old' })] }, false],
  ['music', { audio: [track('music', [audioClip('a')])] }, false],
  [
    'a silent film and a picture',
    { main: [videoClip('a', { mediaId: 'silent' }), imageClip('b', { at: 5 })] },
    true,
  ],
  ['a muted clip', { main: [videoClip('a', { params: { muted: true } })] }, true],
  ['a muted track', { audio: [track('music', [audioClip('a')], { muted: true })] }, true],
  [
    'a film whose sound was extracted and deleted',
    { main: [videoClip('a', { isSourceAudioEnabled: false })] },
    true,
  ],
])('transcription of %s', (_, cut, isWarned) => {
  const { diagnostics } = openCut({ ...cut, assets });
  expect(diagnostics.getActive({ scope: 'transcription' })).toHaveLength(Number(isWarned));
  expect(diagnostics.getActive({ scope: 'export' })).toEqual([]);
});
