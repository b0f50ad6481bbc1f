import type { TimelineTrack } from '@/videoEditor/model/tracks';
import { addMedia } from '@/videoEditor/timeline/edits/addMedia';
import { audioClip, imageClip, inRow, mediaAsset, seconds, track } from './cut';
import type { Edit } from './mainEdits';
import { openCut } from './openCut';

/** Four pictures with three speeches, of which the first is longer than its own picture. */
export const openSpoken = (...more: TimelineTrack[]) =>
  openCut({
    assets: [
      mediaAsset('picture', { type: 'image' }),
      ...['sound', 'song'].map(id => mediaAsset(id, { type: 'audio' })),
    ],
    main: inRow(imageClip, 5, '1', '2', '3', '4'),
    audio: [
      track('voice', [
        audioClip('A', { length: 8.7 }),
        audioClip('B', { at: 10, length: 4 }),
        audioClip('C', { at: 15, length: 3 }),
      ]),
      ...more,
    ],
  });

/** A silent shot. */
export const add =
  (name: string, at: number, duration = 5): Edit =>
  editor =>
    void addMedia(editor, mediaAsset(name, { duration, hasAudio: false }), seconds(at));
export const setLength =
  (elementId: string, length: number, trackId = 'main'): Edit =>
  ({ timeline }) =>
    timeline.updateElements({ updates: [{ trackId, elementId, patch: { duration: seconds(length) } }] });
