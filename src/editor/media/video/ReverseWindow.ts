/*
 * Holds copies of the frames that lead up to a time, so that stepping backwards needn't decode
 * again for each frame. A fill replaces the whole window, and a lookup outside it gives null. The
 * window owns its copies and closes them when they are dropped.
 */
import type { VideoSample, VideoSampleSink } from 'mediabunny';
import type { CanvasSize } from '../../model/project';
import { loadMediaLibrary } from '../mediaInput';
import { isPlanar, SamplePainter } from './SamplePainter';

export const REVERSE_WINDOW_SECONDS = 1;
export const REVERSE_WINDOW_BYTES = 128 * 1024 * 1024;

/** The frames before a time of a film. They are copies: a decoder stops when too many of its own are held. */
export class ReverseWindow {
  private samples: VideoSample[] = [];
  private end = 0;

  constructor(
    private readonly sink: VideoSampleSink,
    private readonly size: CanvasSize,
  ) {}

  /**
   * Relies on the samples being in ascending time, as the sink delivers them.
   */
  find(time: number): VideoSample | null {
    return (time <= this.end && this.samples.findLast(sample => sample.timestamp <= time)) || null;
  }

  /** `like` is any frame of the film. After a failure the window is empty. */
  async fill({ end, like }: { end: number; like: VideoSample }): Promise<void> {
    this.clear();
    const frameBytes = isPlanar(like) ? like.allocationSize() : this.size.width * this.size.height * 4;
    // A painted 1920 x 1080 frame takes 8294400 bytes, so 16 fit; at 25 frames a second they span
    // 0.64 seconds.
    const capacity = Math.max(2, Math.floor(REVERSE_WINDOW_BYTES / frameBytes));
    const span = Math.min(REVERSE_WINDOW_SECONDS, capacity * (like.duration || 1));
    const { samples } = this;
    try {
      // The sink leaves out the end time itself, so the small addition brings in a frame that
      // starts exactly there.
      for await (const sample of this.sink.samples(Math.max(0, end - span), end + 0.0001)) {
        samples.push(await this.copy(sample).finally(() => sample.close()));
        // The oldest goes first, since the frames nearest the end are wanted first when going
        // backwards.
        if (samples.length > capacity) samples.shift()?.close();
        // A clear during the decoding puts a new array in place, which is how this loop notices it
        // and stops.
        if (samples !== this.samples) throw new Error('The decoder was closed');
      }
      this.end = end;
    } catch (error) {
      closeAll(samples);
      throw error;
    }
  }

  clear(): void {
    closeAll(this.samples);
    this.samples = [];
  }

  /** Planes take less than half the room of a painted frame. A frame on the GPU stays there. */
  private async copy(sample: VideoSample): Promise<VideoSample> {
    const { VideoSample } = await loadMediaLibrary();
    const { timestamp, duration, rotation, flip } = sample;
    if (!isPlanar(sample)) {
      const canvas = new OffscreenCanvas(this.size.width, this.size.height);
      await new SamplePainter().paint(sample, canvas);
      return new VideoSample(canvas, { timestamp, duration });
    }
    const frame = sample.toVideoFrame();
    try {
      const planes = new ArrayBuffer(frame.allocationSize());
      // Copying writes only the visible part, so that becomes the coded size. The copy fills the
      // buffer before the frame is built from it.
      const copy = new VideoFrame(planes, {
        layout: await frame.copyTo(planes),
        format: 'I420',
        codedWidth: sample.visibleRect.width,
        codedHeight: sample.visibleRect.height,
        displayWidth: frame.displayWidth,
        displayHeight: frame.displayHeight,
        colorSpace: frame.colorSpace.toJSON(),
        timestamp: frame.timestamp,
      });
      return new VideoSample(copy, { timestamp, duration, rotation, flip });
    } finally {
      frame.close();
    }
  }
}

function closeAll(samples: VideoSample[]): void {
  for (const sample of samples.splice(0)) sample.close();
}
