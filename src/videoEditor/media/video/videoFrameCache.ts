import { editorLog } from '../../log';
import { type DecodedFrame, FrameDecoder, MAX_ADVANCE_SECONDS } from './FrameDecoder';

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
  /** The time of the last request. */
  time: number;
  isReleased: boolean;
}

/** How many decoders rest beside those in use, and for how long: whoever goes over a cut often comes back. */
const MAX_RESTING = 3;
const REST_MS = 8000;

/** The second decoder of a key, which waits where the first would have to jump to. */
const standbyKey = (key: string) => `${key}#standby`;

/** How many seconds of film an entry has to decode to get to a time. Infinite where it would seek. */
function wayTo(time: number, entry: Entry | undefined): number {
  const way = entry ? time - entry.time : -1;
  return way >= 0 && way < MAX_ADVANCE_SECONDS ? way : Number.POSITIVE_INFINITY;
}

/** The frames of films, with one decoder for each key. */
export class VideoFrameCache {
  private readonly entries = new Map<string, Entry>();
  private readonly warmFailed = new Set<string>();
  private decodeMaxWidth: number | null = null;
  private restTimer?: ReturnType<typeof setTimeout>;

  /**
   * Rejects when the file can't be opened. Null for a frame that can't be decoded, and undefined where none is at hand for
   * a request that was overtaken or whose decoder was released.
   */
  getFrameAt({ mediaId: key, file, time }: FrameRequest): Promise<DecodedFrame | null | undefined> {
    this.takeStandbyIfNearer(key, time);
    const entry = this.entries.get(key) ?? this.open(key, file);
    entry.time = time;
    entry.waiting++;
    const frame = entry.tail.then(async () => {
      try {
        const decoder = await entry.opening;
        const isOvertaken = entry.waiting > 1;
        if (isOvertaken || entry.isReleased) return decoder.currentFrame ?? undefined;
        return await this.decode(decoder, time, () => entry.isReleased);
      } finally {
        entry.waiting--;
        entry.usedAt = performance.now();
      }
    });
    entry.tail = frame.catch(() => {});
    return frame;
  }

  /**
   * Decodes up to a frame before it is needed, which from a key frame can take a second. A key that is open stays where
   * it is, and gets a standby. A file that failed once isn't tried again this way.
   */
  warm({ mediaId: key, file, time }: FrameRequest): void {
    if (this.warmFailed.has(key)) return;
    const ready = [key, standbyKey(key)]
      .map(each => this.entries.get(each))
      .find(each => each?.time === time);
    if (ready) {
      ready.usedAt = performance.now();
      return;
    }
    const mediaId = this.entries.has(key) ? standbyKey(key) : key;
    this.getFrameAt({ mediaId, file, time }).catch(() => this.warmFailed.add(key));
  }

  setDecodeMaxWidth({ maxWidth }: { maxWidth: number | null }): void {
    if (maxWidth === this.decodeMaxWidth) return;
    this.decodeMaxWidth = maxWidth;
    this.clearAll();
  }

  releaseSink({ key }: { key: string }): void {
    const entry = this.entries.get(key);
    if (!entry) return;
    this.entries.delete(key);
    entry.isReleased = true;
    entry.opening.then(
      decoder => decoder.close(),
      () => {},
    );
  }

  /** Releases the decoders that nobody has asked since a reading of `performance.now()`. */
  releaseIdle({ since }: { since: number }): void {
    for (const key of this.idleKeys(since)) this.releaseSink({ key });
  }

  /** As `releaseIdle`, but the last few are kept until there has been no such call for a while. */
  releaseIdleSoon({ since }: { since: number }): void {
    for (const key of this.idleKeys(since).slice(MAX_RESTING)) this.releaseSink({ key });
    clearTimeout(this.restTimer);
    this.restTimer = setTimeout(() => this.releaseIdle({ since }), REST_MS);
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

  /** The one that was used last comes first. */
  private idleKeys(since: number): string[] {
    return [...this.entries]
      .filter(([, { waiting, usedAt }]) => waiting === 0 && usedAt < since)
      .sort(([, a], [, b]) => b.usedAt - a.usedAt)
      .map(([key]) => key);
  }

  private takeStandbyIfNearer(key: string, time: number): void {
    const [current, standby] = [this.entries.get(key), this.entries.get(standbyKey(key))];
    if (!standby || wayTo(time, standby) >= wayTo(time, current)) return;
    this.entries.set(key, standby);
    if (current) this.entries.set(standbyKey(key), current);
    else this.entries.delete(standbyKey(key));
  }

  private clearKeys(matches: (key: string) => boolean): void {
    for (const key of [...this.entries.keys(), ...this.warmFailed].filter(matches)) {
      this.releaseSink({ key });
      this.warmFailed.delete(key);
    }
  }

  private open(key: string, file: Blob): Entry {
    const opening = FrameDecoder.open({ file, maxWidth: this.decodeMaxWidth });
    const entry: Entry = {
      opening,
      decoder: null,
      tail: Promise.resolve(),
      waiting: 0,
      usedAt: 0,
      time: 0,
      isReleased: false,
    };
    this.entries.set(key, entry);
    opening.then(
      decoder => {
        entry.decoder = decoder;
      },
      error => {
        editorLog.error(`Failed to initialize video sink for ${key}:`, error);
        // The entry may have changed places with its standby since.
        for (const [held, other] of this.entries) if (other === entry) this.entries.delete(held);
      },
    );
    return entry;
  }

  private async decode(decoder: FrameDecoder, time: number, isReleased: () => boolean) {
    try {
      return await decoder.resolveFrame(time).catch(error => {
        if (isReleased()) throw error;
        // The browser takes back a decoder that has rested for long. Seeking gets a new one.
        editorLog.warn('Iterator failed, will restart:', error);
        return decoder.resolveFrame(time);
      });
    } catch (cause) {
      if (isReleased()) return undefined;
      editorLog.warn('Failed to seek video:', cause);
      return null;
    }
  }
}

/** The preview's. Exports and snapshots have decoders of their own. */
export const videoFrameCache = new VideoFrameCache();
