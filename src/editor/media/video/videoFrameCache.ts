import { editorLog } from '../../log';
import { type DecodedFrame, FrameDecoder } from './FrameDecoder';

export interface FrameRequest {
  /**
   * The decoder's key: a media id, or one followed by "#" and a suffix. Whatever shows a film at the same time as
   * something else needs a key of its own, because a request that is overtaken gets the frame that is at hand.
   */
  mediaId: string;
  file: Blob;
  /** In seconds of the source. */
  time: number;
}

interface Entry {
  opening: Promise<FrameDecoder>;
  decoder: FrameDecoder | null;
  /** The end of the queue of requests. */
  tail: Promise<unknown>;
  waiting: number;
  usedAt: number;
}

const IDLE_MS = 8000;

/** The frames of films, with one decoder for each key. */
export class VideoFrameCache {
  private readonly entries = new Map<string, Entry>();
  private readonly warmFailed = new Set<string>();
  private decodeMaxWidth: number | null = null;

  /** A preview gets over a frame that can't be decoded. A `strict` cache, for what is written to a file, rejects. */
  constructor(private readonly options: { strict?: boolean } = {}) {}

  /** Rejects when the file can't be opened. */
  getFrameAt({ mediaId: key, file, time }: FrameRequest): Promise<DecodedFrame | null> {
    const entry = this.entries.get(key) ?? this.open(key, file);
    entry.waiting++;
    const frame = entry.tail.then(async () => {
      try {
        const decoder = await entry.opening;
        const isOvertaken = entry.waiting > 1 && !this.options.strict;
        if (isOvertaken || this.entries.get(key) !== entry) return decoder.currentFrame;
        return await this.decode(decoder, time, () => this.entries.get(key) !== entry);
      } finally {
        entry.waiting--;
        entry.usedAt = performance.now();
      }
    });
    entry.tail = frame.catch(() => {});
    return frame;
  }

  /** Opens a decoder before it is needed. A file that failed once isn't tried again this way. */
  warm(request: FrameRequest): void {
    if (this.entries.has(request.mediaId) || this.warmFailed.has(request.mediaId)) return;
    this.getFrameAt(request).catch(() => this.warmFailed.add(request.mediaId));
  }

  getDecodeMaxWidth(): number | null {
    return this.decodeMaxWidth;
  }

  setDecodeMaxWidth({ maxWidth }: { maxWidth: number | null }): void {
    if (maxWidth === this.decodeMaxWidth) return;
    this.decodeMaxWidth = maxWidth;
    this.clearAll();
  }

  releaseSink({ key }: { key: string }): void {
    const entry = this.entries.get(key);
    this.entries.delete(key);
    entry?.opening.then(
      decoder => decoder.close(),
      () => {},
    );
  }

  /** Releases the decoders that nobody has asked since a reading of `performance.now()`. */
  releaseIdle({ since }: { since: number }): void {
    for (const [key, { waiting, usedAt }] of this.entries) {
      if (waiting === 0 && usedAt < since) this.releaseSink({ key });
    }
  }

  clearVideo({ mediaId }: { mediaId: string }): void {
    this.clearKeys(key => key === mediaId || key.startsWith(`${mediaId}#`));
  }

  clearAll(): void {
    this.clearKeys(() => true);
  }

  getStats(): { totalSinks: number; activeSinks: number; cachedFrames: number } {
    const decoders = [...this.entries.values()].flatMap(({ decoder }) => decoder ?? []);
    return {
      totalSinks: decoders.length,
      activeSinks: decoders.filter(decoder => decoder.isRunning).length,
      cachedFrames: decoders.filter(decoder => decoder.currentFrame).length,
    };
  }

  private clearKeys(matches: (key: string) => boolean): void {
    for (const key of [...this.entries.keys(), ...this.warmFailed].filter(matches)) {
      this.releaseSink({ key });
      this.warmFailed.delete(key);
    }
  }

  private open(key: string, file: Blob): Entry {
    const now = performance.now();
    this.releaseIdle({ since: now - IDLE_MS });
    const opening = FrameDecoder.open({ file, maxWidth: this.decodeMaxWidth });
    const entry: Entry = { opening, decoder: null, tail: Promise.resolve(), waiting: 0, usedAt: now };
    this.entries.set(key, entry);
    opening.then(
      decoder => {
        entry.decoder = decoder;
      },
      error => {
        editorLog.error(`Failed to initialize video sink for ${key}:`, error);
        if (this.entries.get(key) === entry) this.entries.delete(key);
      },
    );
    return entry;
  }

  private async decode(decoder: FrameDecoder, time: number, isReleased: () => boolean) {
    try {
      const frame = await decoder.resolveFrame(time).catch(error => {
        if (isReleased()) throw error;
        // The browser takes back a decoder that has rested for long. Seeking gets a new one.
        editorLog.warn('Iterator failed, will restart:', error);
        return decoder.resolveFrame(time);
      });
      if (!frame && this.options.strict) throw new Error('The film has no frames');
      return frame;
    } catch (cause) {
      if (isReleased()) return null;
      editorLog.warn('Failed to seek video:', cause);
      if (this.options.strict) throw new Error('视频画面解码失败，文件可能已损坏', { cause });
      return null;
    }
  }
}

/** The preview's. Exports and snapshots make their own. */
export const videoFrameCache = new VideoFrameCache();
