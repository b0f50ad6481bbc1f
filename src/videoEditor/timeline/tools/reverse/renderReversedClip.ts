import {
  AudioSampleSource,
  type InputVideoTrack,
  Mp4OutputFormat,
  type Output,
  VideoSampleSource,
} from 'mediabunny';
import { createScratchFile } from '../../../export/engine/exportFile';
import { ensureSoundEncoder } from '../../../export/engine/soundEncoders';
import { addSound, BITRATE_BY_QUALITY, writeMedia } from '../../../export/engine/writeMedia';
import { editorLog } from '../../../log';
import { openSoundSource, type SoundSource } from '../../../media/sound/soundSource';
import { openVideo } from '../../../media/video/openVideo';
import { framesBackwards, type Stretch } from './reversedFrames';
import { reverseAudioRange, SAMPLE_RATE } from './reversedSound';

interface Reversal extends Stretch {
  file: Blob;
  onProgress(state: { progress: number }): void;
}

/** Adds the track. Answers a function that writes its sound up to a second of the copy. */
async function addSoundTrack(output: Output, source: SoundSource, stretch: Stretch) {
  await ensureSoundEncoder('aac');
  const track = new AudioSampleSource({ codec: 'aac', quality: BITRATE_BY_QUALITY.high });
  output.addAudioTrack(track);
  const pieces = reverseAudioRange(source, stretch);
  let firstFrame = 0;
  return async (untilSeconds: number) => {
    while (firstFrame < untilSeconds * SAMPLE_RATE) {
      stretch.signal.throwIfAborted();
      const { value: piece } = await pieces.next();
      if (!piece) return;
      await addSound(track, piece, { firstFrame, sampleRate: SAMPLE_RATE });
      firstFrame += piece[0].length;
    }
  };
}

async function writeBackwards(
  output: Output,
  track: InputVideoTrack,
  sound: SoundSource | null,
  reversal: Reversal,
) {
  const { startSeconds, endSeconds, onProgress } = reversal;
  const pictures = new VideoSampleSource({ codec: 'avc', quality: BITRATE_BY_QUALITY.high });
  // The track gets no frame rate: the muxer would round every time to it, and frames of other lengths would collide.
  output.addVideoTrack(pictures);
  const addSoundUntil = sound && (await addSoundTrack(output, sound, reversal));
  await output.start();

  let written = 0;
  for await (const frame of framesBackwards(track, reversal)) {
    await pictures.add(frame);
    written = frame.timestamp + frame.duration;
    await addSoundUntil?.(written);
    onProgress({ progress: written / (endSeconds - startSeconds) });
  }
  if (written === 0) throw new Error('倒放区间为空');
  await addSoundUntil?.(endSeconds - startSeconds);
}

/**
 * An MP4 file of a stretch of a film, with picture and sound running backwards; silent where the sound can't be
 * decoded. It lies in a private file, since a long one wouldn't fit into memory, and the caller discards it.
 */
export async function renderReversedClip(
  reversal: Reversal,
): Promise<{ film: Blob; discard(): Promise<void> }> {
  const { input, track } = await openVideo(reversal.file);
  const sound = await openSoundSource(reversal.file).catch(error => {
    editorLog.warn('Reversing without sound:', error);
    return null;
  });
  try {
    const scratch = await createScratchFile();
    const fill = (output: Output) => writeBackwards(output, track, sound, reversal);
    return { film: await writeMedia(new Mp4OutputFormat(), fill, scratch), discard: scratch.discard };
  } finally {
    sound?.close();
    input.dispose();
  }
}
