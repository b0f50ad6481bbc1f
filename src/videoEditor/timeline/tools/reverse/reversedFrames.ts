import { type InputVideoTrack, VideoSample, VideoSampleSink } from 'mediabunny';
import { copySample, isYuvSample } from '../../../export/engine/pictures/samples';
import { createYuvPicture, toSample } from '../../../export/engine/pictures/yuv';

const REVERSE_FRAME_MEMORY_BUDGET = 256 * 1024 * 1024;
const REVERSE_MAX_CHUNK_SECONDS = 2;
/** A shorter rest of a frame at the edge of the stretch is only the rounding of its time. */
const MIN_FRAME_SECONDS = 0.001;

/** The part of a source that is being reversed. */
export interface Stretch {
  startSeconds: number;
  endSeconds: number;
  signal: AbortSignal;
}

/** H.264 takes even sizes only. */
const even = (side: number) => Math.max(2, side - (side % 2));

/** A decoder stalls while its own frames are held, so they are copied: upright, and ready for the encoder. */
function createFrameCopier({ displayWidth, displayHeight }: InputVideoTrack) {
  const canvas = new OffscreenCanvas(even(displayWidth), even(displayHeight));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('创建画布失败');
  const picture = createYuvPicture(canvas);
  return async (frame: VideoSample): Promise<VideoSample> => {
    const { timestamp } = frame;
    // The way over a canvas converts every pixel twice, and shifts the colours a little.
    if (isYuvSample(frame, picture)) {
      await copySample(frame, picture);
      return toSample(picture, timestamp);
    }
    context.clearRect(0, 0, canvas.width, canvas.height);
    frame.draw(context, 0, 0, displayWidth, displayHeight);
    return new VideoSample(canvas, { timestamp });
  };
}

/**
 * The frames from the last to the first, with their times in the copy; each lasts until the one that followed it, and
 * is borrowed until the next is asked for. Decoders only go forwards, so a chunk of them is held at a time.
 */
export async function* framesBackwards(
  track: InputVideoTrack,
  { startSeconds, endSeconds, signal }: Stretch,
) {
  const frameRate = (await track.computePacketStats(200)).averagePacketRate || 30;
  const frameBytes = Math.max(1, track.displayWidth * track.displayHeight * 4);
  const maxFrames = Math.max(2, Math.floor(REVERSE_FRAME_MEMORY_BUDGET / frameBytes));
  const chunkSeconds = Math.min(REVERSE_MAX_CHUNK_SECONDS, maxFrames / frameRate);
  const sink = new VideoSampleSink(track);
  const copy = createFrameCopier(track);

  for (let until = endSeconds; until - startSeconds >= MIN_FRAME_SECONDS; ) {
    const chunkEnd = until;
    const chunk: VideoSample[] = [];
    try {
      for await (const frame of sink.samples(Math.max(startSeconds, until - chunkSeconds), until)) {
        chunk.push(await copy(frame).finally(() => frame.close()));
        signal.throwIfAborted();
        // A film of varying rate may have more here. They come with the next chunk.
        if (chunk.length > maxFrames) chunk.shift()?.close();
      }
      for (const frame of chunk.toReversed()) {
        signal.throwIfAborted();
        const from = Math.max(frame.timestamp, startSeconds);
        if (until - from < MIN_FRAME_SECONDS) continue;
        frame.setTimestamp(endSeconds - until);
        frame.setDuration(until - from);
        yield frame;
        until = from;
      }
    } finally {
      for (const frame of chunk) frame.close();
    }
    if (until === chunkEnd) return;
  }
}
