import type { VideoSample, VideoSampleSink } from 'mediabunny';
import type { CanvasSize } from '../../model/project';
import { loadMediaLibrary } from '../mediaInput';
import { isPlanar, SamplePainter } from './SamplePainter';

export const REVERSE_WINDOW_SECONDS = 1;
export const REVERSE_WINDOW_BYTES = 128 * 1024 * 1024;

/** The frames before a time of a film. Only those that are shown get painted. */
export class ReverseWindow {
  private samples: VideoSample[] = [];
  private end = 0;

  constructor(
    private readonly sink: VideoSampleSink,
    private readonly size: CanvasSize,
  ) {}

  find(time: number): VideoSample | null {
    return (time <= this.end && this.samples.findLast(sample => sample.timestamp <= time)) || null;
  }

  /** `like` is any frame of the film. After a failure the window is empty. */
  async fill({ end, like }: { end: number; like: VideoSample }): Promise<void> {
    this.clear();
    const frameBytes = isPlanar(like) ? like.allocationSize() : this.size.width * this.size.height * 4;
    const capacity = Math.max(2, Math.floor(REVERSE_WINDOW_BYTES / frameBytes));
    const span = Math.min(REVERSE_WINDOW_SECONDS, capacity * (like.duration || 1));
    const { samples } = this;
    try {
      for await (const sample of this.sink.samples(Math.max(0, end - span), end + 0.0001)) {
        samples.push(await this.keep(sample));
        if (samples.length > capacity) samples.shift()?.close();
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

  /** A GPU's decoder has only a few frames to lend, and stops until it gets them back. The processor's makes more. */
  private async keep(sample: VideoSample): Promise<VideoSample> {
    if (isPlanar(sample)) return sample;
    try {
      const { VideoSample } = await loadMediaLibrary();
      const canvas = new OffscreenCanvas(this.size.width, this.size.height);
      await new SamplePainter().paint(sample, canvas);
      return new VideoSample(canvas, { timestamp: sample.timestamp, duration: sample.duration });
    } finally {
      sample.close();
    }
  }
}

function closeAll(samples: VideoSample[]): void {
  for (const sample of samples.splice(0)) sample.close();
}
