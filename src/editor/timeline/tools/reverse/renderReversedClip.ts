import {
  AudioSampleSource,
  CanvasSink,
  CanvasSource,
  type InputVideoTrack,
  Mp4OutputFormat,
  type Output,
  type WrappedCanvas,
} from 'mediabunny';
import { chooseAudioCodec } from '../../../export/engine/audioCodec';
import { createScratchFile } from '../../../export/engine/exportFile';
import { addSound, BITRATE_BY_QUALITY, writeMedia } from '../../../export/engine/writeMedia';
import { editorLog } from '../../../log';
import { openSoundSource, type SoundSource } from '../../../media/sound/soundSource';
import { openVideo } from '../../../media/video/openVideo';
import { reverseAudioRange, SAMPLE_RATE } from './reversedSound';

const REVERSE_FRAME_MEMORY_BUDGET = 256 * 1024 * 1024;
const REVERSE_MAX_CHUNK_SECONDS = 2;
/** What is left of a frame at the edge of the stretch is only the rounding of its time when it is shorter. */
const MIN_FRAME_SECONDS = 0.001;

interface Stretch {
  startSeconds: number;
  endSeconds: number;
  signal: AbortSignal;
}

interface Reversal extends Stretch {
  file: Blob;
  onProgress(state: { progress: number }): void;
}

function stopIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new DOMException('已取消', 'AbortError');
}

/** A canvas keeps its pixels until it is collected, and the collector doesn't know how large they are. */
function freeFrame(frame: WrappedCanvas | undefined): void {
  if (frame) frame.canvas.width = 0;
}

/** The frames from the last to the first, each lasting until the one that followed it. Decoders only go forwards. */
async function* framesBackwards(track: InputVideoTrack, { startSeconds, endSeconds, signal }: Stretch) {
  const frameRate = (await track.computePacketStats(200)).averagePacketRate || 30;
  const frameBytes = Math.max(1, track.displayWidth * track.displayHeight * 4);
  const maxFrames = Math.max(2, Math.floor(REVERSE_FRAME_MEMORY_BUDGET / frameBytes));
  const chunkSeconds = Math.min(REVERSE_MAX_CHUNK_SECONDS, maxFrames / frameRate);
  const sink = new CanvasSink(track, { poolSize: 0, fit: 'contain' });

  for (let until = endSeconds; until - startSeconds >= MIN_FRAME_SECONDS; ) {
    const chunkEnd = until;
    const chunk: WrappedCanvas[] = [];
    for await (const frame of sink.canvases(Math.max(startSeconds, until - chunkSeconds), until)) {
      stopIfCancelled(signal);
      // A film of varying rate may have more here. They come with the next chunk.
      if (chunk.push(frame) > maxFrames) freeFrame(chunk.shift());
    }
    for (const { canvas, timestamp } of chunk.reverse()) {
      stopIfCancelled(signal);
      const from = Math.max(timestamp, startSeconds);
      if (until - from < MIN_FRAME_SECONDS) continue;
      yield { canvas, time: endSeconds - until, duration: until - from };
      until = from;
    }
    chunk.forEach(freeFrame);
    if (until === chunkEnd) return;
  }
}

/** Adds the track. Answers a function that writes its sound up to a second of the copy. */
async function addSoundTrack(output: Output, source: SoundSource, stretch: Stretch) {
  const codec = await chooseAudioCodec({
    format: 'mp4',
    sampleRate: SAMPLE_RATE,
    encoder: globalThis.AudioEncoder,
  });
  const track = new AudioSampleSource({ codec, quality: BITRATE_BY_QUALITY.high });
  output.addAudioTrack(track);
  const pieces = reverseAudioRange(source, stretch);
  let firstFrame = 0;
  return async (untilSeconds: number) => {
    while (firstFrame < untilSeconds * SAMPLE_RATE) {
      stopIfCancelled(stretch.signal);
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
  // H.264 takes even sizes only.
  const even = (side: number) => Math.max(2, side - (side % 2));
  const canvas = new OffscreenCanvas(even(track.displayWidth), even(track.displayHeight));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('创建画布失败');

  const pictures = new CanvasSource(canvas, { codec: 'avc', quality: BITRATE_BY_QUALITY.high });
  // Without a frame rate: the muxer would round every time to it, and frames of other lengths would collide.
  output.addVideoTrack(pictures);
  const addSoundUntil = sound && (await addSoundTrack(output, sound, reversal));
  await output.start();

  let written = 0;
  for await (const frame of framesBackwards(track, reversal)) {
    context.clearRect(0, 0, canvas.width, canvas.height);
    context.drawImage(frame.canvas, 0, 0);
    await pictures.add(frame.time, frame.duration);
    written = frame.time + frame.duration;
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
