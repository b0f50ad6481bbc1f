import type { EncodedPacketSink, Input, VideoSample, VideoSampleSink } from 'mediabunny';
import type { Size } from '../../geometry/points';
import { loadMediaLibrary } from '../mediaInput';
import { openVideo } from './openVideo';
import { ReverseWindow } from './ReverseWindow';
import { SamplePainter } from './SamplePainter';

export interface DecodedFrame {
  /** Drawn over again a few frames later: a frame is known by its canvas and its timestamp together. */
  canvas: OffscreenCanvas;
  /** In seconds of the source, like the duration. */
  timestamp: number;
  duration: number;
  hasAlpha?: boolean;
}

const POOL_SIZE = 3;

/** Up to here, decoding on is quicker than beginning again at a key frame. */
export const MAX_ADVANCE_SECONDS = 2;

/** WebM rounds its timestamps to milliseconds, so a frame may claim to begin just after its true time. */
const TIMESTAMP_TOLERANCE = 0.001;

export function decodeSizeForMaxWidth({ width, height, maxWidth }: Size & { maxWidth: number | null }): Size {
  if (maxWidth === null || width <= maxWidth) return { width, height };
  return { width: maxWidth, height: Math.max(1, Math.round((height * maxWidth) / width)) };
}

export function isShortBackwardStep({ from, to }: { from: number; to: number }): boolean {
  return to < from && from - to <= 0.5;
}

/** A decode that runs forward. `next` is known, so `shown` holds until then, however uneven the frame rate. */
interface Run {
  samples: AsyncGenerator<VideoSample, void>;
  shown: VideoSample | null;
  next: VideoSample | null;
  /** The time last asked for. */
  time: number;
}

/** Finds the frames of one film. It takes one request at a time, and paints only the frames asked for. */
export class FrameDecoder {
  currentFrame: DecodedFrame | null = null;
  private run: Run | null = null;
  private readonly reverseWindow: ReverseWindow;
  private readonly painter = new SamplePainter();
  private readonly pool: OffscreenCanvas[] = [];

  private constructor(
    private readonly input: Input,
    private readonly sink: VideoSampleSink,
    private readonly packets: EncodedPacketSink,
    private readonly size: Size,
  ) {
    this.reverseWindow = new ReverseWindow(sink, size);
  }

  static async open({ file, maxWidth }: { file: Blob; maxWidth: number | null }): Promise<FrameDecoder> {
    const { EncodedPacketSink, VideoSampleSink } = await loadMediaLibrary();
    const { input, track } = await openVideo(file);
    const [width, height] = await Promise.all([track.getDisplayWidth(), track.getDisplayHeight()]);
    const size = decodeSizeForMaxWidth({ width, height, maxWidth });
    return new FrameDecoder(input, new VideoSampleSink(track), new EncodedPacketSink(track), size);
  }

  get isRunning(): boolean {
    return this.run !== null;
  }

  /** The film's frame at that time. The first also shows before its own time, and the last after the film's end. */
  async resolveFrame(sourceTime: number): Promise<DecodedFrame | null> {
    const time = Math.max(0, sourceTime) + TIMESTAMP_TOLERANCE;
    try {
      const sample = (await this.stepBack(time)) ?? (await this.advance(time));
      this.currentFrame = sample && (await this.paintOnce(sample));
      return this.currentFrame;
    } catch (error) {
      // The next request seeks.
      this.endRun();
      throw error;
    }
  }

  /**
   * The frame as it was decoded, unpainted. The decoder keeps it, and closes it at a later request. The last
   * frame doesn't stand in for those that a file has lost.
   */
  async resolveSample(sourceTime: number): Promise<VideoSample | null> {
    const time = Math.max(0, sourceTime) + TIMESTAMP_TOLERANCE;
    const sample = await this.runTo(time);
    const isPastLast = sample && !this.run?.next && time > sample.timestamp;
    if (isPastLast && (await this.isLost(time))) throw new Error('The file is cut off');
    return sample;
  }

  close(): void {
    this.endRun();
    this.reverseWindow.clear();
    this.input.dispose();
  }

  private advance(time: number): Promise<VideoSample | null> {
    this.reverseWindow.clear();
    return this.runTo(time);
  }

  private async paintOnce(sample: VideoSample): Promise<DecodedFrame> {
    const { timestamp, duration, hasAlpha } = sample;
    if (timestamp === this.currentFrame?.timestamp) return this.currentFrame;
    const canvas =
      (this.pool.length === POOL_SIZE && this.pool.shift()) ||
      new OffscreenCanvas(this.size.width, this.size.height);
    this.pool.push(canvas);
    await this.painter.paint(sample, canvas);
    return { canvas, timestamp, duration, hasAlpha: hasAlpha === true };
  }

  private async runTo(time: number): Promise<VideoSample | null> {
    const goesOn = this.run && (reaches(this.run, time) || (await this.isBeforeNextKeyFrame(time)));
    const run = (goesOn && this.run) || (await this.seek(time));
    while (run.next && (!run.shown || run.next.timestamp <= time)) {
      run.shown?.close();
      run.shown = run.next;
      await this.pull(run);
    }
    run.time = time;
    return run.shown;
  }

  /** Key frames can be ten seconds apart, and seeking would then decode again what the run has behind it. */
  private async isBeforeNextKeyFrame(time: number): Promise<boolean> {
    const position = this.run?.next?.timestamp;
    if (position === undefined || time < position) return false;
    const keyFrame = await this.packets.getKeyPacket(time, { metadataOnly: true });
    return keyFrame !== null && keyFrame.timestamp <= position;
  }

  /** An interrupted download lists frames that it lacks. Past the end of a whole film, its last frame is found. */
  private async isLost(time: number): Promise<boolean> {
    return (await this.packets.getPacket(time, { metadataOnly: true })) === null;
  }

  private async seek(time: number): Promise<Run> {
    this.endRun();
    const run: Run = { samples: this.sink.samples(time), shown: null, next: null, time };
    this.run = run;
    await this.pull(run);
    return run;
  }

  private async pull(run: Run): Promise<void> {
    run.next = null;
    const sample = (await run.samples.next()).value ?? null;
    if (this.run === run) {
      run.next = sample;
      return;
    }
    sample?.close();
    throw new Error('The decoder was closed');
  }

  private endRun(): void {
    this.run?.shown?.close();
    this.run?.next?.close();
    this.run?.samples.return().catch(() => {});
    this.run = null;
  }

  /** Each step back would decode from the key frame again, so the frames before it are kept. */
  private async stepBack(time: number): Promise<VideoSample | null> {
    const kept = this.reverseWindow.find(time);
    const shown = this.run?.shown;
    if (kept || !this.run || !shown || !this.currentFrame || reaches(this.run, time)) return kept;
    if (!isShortBackwardStep({ from: this.currentFrame.timestamp, to: time })) return null;
    await this.reverseWindow.fill({ end: time, like: shown });
    return this.reverseWindow.find(time);
  }
}

function reaches({ shown, next, time: last }: Run, time: number): boolean {
  if (!shown || time < Math.min(last, shown.timestamp)) return false;
  return !next || time < next.timestamp + MAX_ADVANCE_SECONDS;
}
