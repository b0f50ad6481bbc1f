import {
  AudioSampleSource,
  BufferTarget,
  CanvasSink,
  CanvasSource,
  type InputVideoTrack,
  Mp4OutputFormat,
  Output,
  type WrappedCanvas,
} from 'mediabunny';
import { chooseAudioCodec } from '../../../export/engine/audioCodec';
import { addSound, BITRATE_BY_QUALITY } from '../../../export/engine/writeMedia';
import { editorLog } from '../../../log';
import { resampleSound } from '../../../media/sound/resample';
import type { Stereo } from '../../../media/sound/samples';
import { openSoundSource } from '../../../media/sound/soundSource';
import { openVideo } from '../../../media/video/openVideo';

const REVERSE_FRAME_MEMORY_BUDGET = 256 * 1024 * 1024;
const REVERSE_MAX_CHUNK_SECONDS = 2;
/** What is left of a frame at the edge of the stretch is only the rounding of its time when it is shorter. */
const MIN_FRAME_SECONDS = 0.001;
const SAMPLE_RATE = 48_000;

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

/**
 * The stretch backwards, in pieces of a second; none without sound that can be decoded. Where the source has no sound
 * there is silence, so that the rest stays with its pictures.
 */
async function reverseAudioRange({ file, startSeconds, endSeconds, signal }: Reversal): Promise<Stereo[]> {
  const source = await openSoundSource(file).catch(error =>
    editorLog.warn('Reversing without sound:', error),
  );
  if (!source) return [];
  const chunks = source.chunks(startSeconds);
  const read = resampleSound({ chunks, fromSeconds: startSeconds, speed: 1, sampleRate: SAMPLE_RATE });
  const pieces: Stereo[] = [];
  try {
    for (let rest = Math.round((endSeconds - startSeconds) * SAMPLE_RATE); rest > 0; rest -= SAMPLE_RATE) {
      stopIfCancelled(signal);
      const [left, right] = await read(Math.min(rest, SAMPLE_RATE));
      pieces.push([left.toReversed(), right.toReversed()]);
    }
    return pieces.reverse();
  } finally {
    await chunks.return();
    source.close();
  }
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
      if (chunk.push(frame) > maxFrames) chunk.shift();
    }
    for (const { canvas, timestamp } of chunk.reverse()) {
      stopIfCancelled(signal);
      const from = Math.max(timestamp, startSeconds);
      if (until - from < MIN_FRAME_SECONDS) continue;
      yield { canvas, time: endSeconds - until, duration: until - from };
      until = from;
    }
    if (until === chunkEnd) return;
  }
}

/** An MP4 file of a stretch of a film, with picture and sound running backwards. */
export async function renderReversedClip(reversal: Reversal): Promise<Blob> {
  const { file, startSeconds, endSeconds, signal, onProgress } = reversal;
  const { input, track } = await openVideo(file);
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  try {
    if (endSeconds <= startSeconds) throw new Error('倒放区间为空');
    // H.264 takes even sizes only.
    const even = (side: number) => Math.max(2, side - (side % 2));
    const canvas = new OffscreenCanvas(even(track.displayWidth), even(track.displayHeight));
    const context = canvas.getContext('2d');
    if (!context) throw new Error('创建画布失败');

    const quality = BITRATE_BY_QUALITY.high;
    const pictures = new CanvasSource(canvas, { codec: 'avc', quality });
    // Without a frame rate: the muxer would round every time to it, and frames of other lengths would collide.
    output.addVideoTrack(pictures);
    const pieces = await reverseAudioRange(reversal);
    const codec = await chooseAudioCodec({
      format: 'mp4',
      sampleRate: SAMPLE_RATE,
      encoder: globalThis.AudioEncoder,
    });
    const sound = pieces.length > 0 ? new AudioSampleSource({ codec, quality }) : null;
    if (sound) output.addAudioTrack(sound);
    await output.start();
    if (sound) await addPieces(sound, pieces, signal);

    let hasPicture = false;
    for await (const frame of framesBackwards(track, reversal)) {
      context.clearRect(0, 0, canvas.width, canvas.height);
      context.drawImage(frame.canvas, 0, 0);
      await pictures.add(frame.time, frame.duration);
      hasPicture = true;
      onProgress({ progress: (frame.time + frame.duration) / (endSeconds - startSeconds) });
    }
    if (!hasPicture) throw new Error('倒放区间为空');
    pictures.close();
    await output.finalize();
    if (!output.target.buffer) throw new Error('倒放渲染失败');
    onProgress({ progress: 1 });
    return new Blob([output.target.buffer], { type: 'video/mp4' });
  } catch (error) {
    await output.cancel().catch(() => {});
    throw error;
  } finally {
    input.dispose();
  }
}

/** Empties the list, so that the sound is freed before the frames are decoded. */
async function addPieces(source: AudioSampleSource, pieces: Stereo[], signal: AbortSignal): Promise<void> {
  let firstFrame = 0;
  for (const piece of pieces.splice(0)) {
    stopIfCancelled(signal);
    await addSound(source, piece, { firstFrame, sampleRate: SAMPLE_RATE });
    firstFrame += piece[0].length;
  }
  source.close();
}
