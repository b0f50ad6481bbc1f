/*
 * Downloads and decodes a sound, then inserts it as an audio element into the timeline. A failure
 * ends in a toast and the answer false, and since insertion comes last, a failed download or
 * decoding leaves the timeline as it was.
 */
import { errorMessage } from '@/common/errors';
import { EditorCore } from '../../../core/EditorCore';
import { buildLibraryAudioElement } from '../../../model/buildElements';
import { mediaTimeFromSeconds } from '../../../model/time';
import { toast } from '../../../ui/toast';
import { soundsLog } from '../log';
import type { SoundEffect } from './soundsStore';

/** The browser's own failures are in English. */
const failAs = (message: string) => (cause: unknown) => Promise.reject(new Error(message, { cause }));

async function fetchSound(url: string): Promise<AudioBuffer> {
  const response = await fetch(url).catch(failAs('下载音频失败'));
  if (!response.ok) throw new Error(`下载音频失败：${response.statusText}`);
  // The context serves only to decode. Its length of one frame doesn't limit the result, but its
  // rate does apply: the sound is resampled to 48,000 Hz.
  return new OfflineAudioContext({ length: 1, sampleRate: 48_000 })
    .decodeAudioData(await response.arrayBuffer())
    .catch(failAs('音效文件不可用'));
}

/** Adds a sound at the playhead. Answers whether that worked. */
export async function addSoundToTimeline(sound: SoundEffect): Promise<boolean> {
  const { id, name, previewUrl: sourceUrl, duration: seconds } = sound;
  if (!sourceUrl) {
    toast.error('音效文件不可用');
    return false;
  }
  const { playback, timeline } = EditorCore.getInstance();
  // Read before the download, so the sound lands where the playhead was at the click, even if
  // playback has moved on since.
  const startTime = playback.getCurrentTime();
  try {
    const buffer = await fetchSound(sourceUrl);
    timeline.insertElement({
      element: buildLibraryAudioElement({
        sourceUrl,
        name,
        duration: mediaTimeFromSeconds({ seconds }),
        startTime,
        buffer,
      }),
      placement: { mode: 'auto', trackType: 'audio' },
    });
    return true;
  } catch (error) {
    soundsLog.error('Failed to add sound to timeline:', error);
    // Built from the sound's id, so sound 42 gives "sound-42" and repeated failures of one sound
    // share an id.
    toast.error(errorMessage(error, '添加音效到时间线失败'), { id: `sound-${id}` });
    return false;
  }
}
