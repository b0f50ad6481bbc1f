/*
 * Extracts small JPEG pictures of films in the background and hands them out by time. A request
 * notes the missing times for its view and restarts a short delay, after which one loop per film
 * decodes them in ascending order and stores their addresses. Readers don't wait: they peek, get
 * null for what isn't there yet, and look again after a notice. Clearing a film removes its strip
 * from the map, which a running loop takes as its sign to stop.
 */
import type { CanvasSink, Input } from 'mediabunny';
import { LruMap } from '@/common/lruMap';
import { Notifier } from '../../core/notifier';
import { editorLog } from '../../log';
import { loadMediaLibrary } from '../mediaInput';
import { openVideo } from './openVideo';

export const FILMSTRIP_DEBOUNCE_MS = 120;
export const FILMSTRIP_MAX_FRAMES = 600;
export const FILMSTRIP_FRAME_HEIGHT = 96;

export function filmstripTimeKey(seconds: number): number {
  // Whole milliseconds let nearly equal times share a picture: 1.2341 and 1.2339 both give 1234.
  // Negative times become 0.
  return Math.max(0, Math.round(seconds * 1000));
}

interface Strip {
  opening: Promise<{ input: Input; sink: CanvasSink; firstTime: number } | null>;
  /** Image addresses by time key. */
  frames: LruMap<number, string>;
  /** Time keys still to extract, by who asked. */
  wanted: Map<string, number[]>;
  debounce?: ReturnType<typeof setTimeout>;
  isRunning: boolean;
}

async function openStrip(file: Blob): Strip['opening'] {
  try {
    const { CanvasSink } = await loadMediaLibrary();
    const { input, track } = await openVideo(file);
    // The single canvas is painted again for every frame, so each must become an address before
    // the next is asked for.
    const sink = new CanvasSink(track, { height: FILMSTRIP_FRAME_HEIGHT, poolSize: 1 });
    return { input, sink, firstTime: await track.getFirstTimestamp() };
  } catch (error) {
    editorLog.warn('[filmstrip] 打不开视频，胶片条退回单张缩略图', error);
    // The strip keeps this null, so a file that failed isn't opened again until its film is
    // cleared.
    return null;
  }
}

/** A data address: a tile that still shows it can't lose it when the store forgets the frame. */
function canvasToImageUrl(canvas: HTMLCanvasElement | OffscreenCanvas): string | null {
  return canvas instanceof HTMLCanvasElement ? canvas.toDataURL('image/jpeg', 0.7) : null;
}

/** The small frames in the timeline's clips, extracted in the background. */
export class FilmstripStore extends Notifier {
  private readonly media = new Map<string, Strip>();
  private isNoticeScheduled = false;

  readonly getVersion = this.getRevision;

  /**
   * Times are seconds of the source. They replace what the same `viewId` still waits for, so the pieces of one
   * film each give their own.
   */
  request({
    mediaId,
    file,
    times,
    viewId = '',
  }: {
    mediaId: string;
    file: Blob;
    times: readonly number[];
    viewId?: string;
  }): void {
    const strip: Strip = this.media.get(mediaId) ?? {
      opening: openStrip(file),
      frames: new LruMap(FILMSTRIP_MAX_FRAMES),
      wanted: new Map(),
      isRunning: false,
    };
    this.media.set(mediaId, strip);
    const missing = times.map(filmstripTimeKey).filter(key => !strip.frames.has(key));
    // This comes before the early return, so a view whose frames are all there, or that asks for
    // no times, also withdraws its older wishes.
    strip.wanted.delete(viewId);
    if (missing.length === 0) return;
    strip.wanted.set(viewId, missing);
    clearTimeout(strip.debounce);
    strip.debounce = setTimeout(() => void this.extract(mediaId, strip), FILMSTRIP_DEBOUNCE_MS);
  }

  peek({ mediaId, times }: { mediaId: string; times: readonly number[] }): (string | null)[] {
    const frames = this.media.get(mediaId)?.frames;
    return times.map(time => frames?.get(filmstripTimeKey(time)) ?? null);
  }

  clear({ mediaId }: { mediaId: string }): void {
    const strip = this.media.get(mediaId);
    if (!strip) return;
    this.media.delete(mediaId);
    clearTimeout(strip.debounce);
    // The film may still be opening, so the input is disposed of once that has settled.
    // `openStrip` turns failures into null, so this promise doesn't reject.
    void strip.opening.then(opened => opened?.input.dispose());
  }

  private async extract(mediaId: string, strip: Strip): Promise<void> {
    // The running loop looks at `wanted` again after each batch, and so finds what was asked
    // meanwhile.
    if (strip.isRunning) return;
    strip.isRunning = true;
    // Compares the strip itself, because a film that was cleared and requested again has a new
    // strip under the same id.
    const isCleared = () => this.media.get(mediaId) !== strip;
    try {
      const opened = await strip.opening;
      while (opened && strip.wanted.size > 0 && !isCleared()) {
        const wanted = new Set([...strip.wanted.values()].flat());
        const keys = [...wanted].filter(key => !strip.frames.has(key)).sort((a, b) => a - b);
        // Emptied before decoding starts, so that wishes arriving during the batch stay for the
        // next round.
        strip.wanted.clear();
        // With a first frame at 0.04 s, key 0 is decoded at 0.04 but stored under 0, where `peek`
        // looks for it.
        const times = keys.map(key => Math.max(opened.firstTime, key / 1000));
        for await (const frame of opened.sink.canvasesAtTimestamps(times)) {
          // The sink gives one result per time, null included, so a key is taken off for each, or
          // later pictures would land under the wrong times.
          const key = keys.shift();
          if (isCleared()) return;
          const url = frame && canvasToImageUrl(frame.canvas);
          if (!url || key === undefined) continue;
          strip.frames.set(key, url);
          this.scheduleNotice();
        }
      }
    } catch (error) {
      if (!isCleared()) editorLog.warn('[filmstrip] Failed to extract frames:', error);
    } finally {
      strip.isRunning = false;
    }
  }

  private scheduleNotice(): void {
    // All frames stored before the next repaint share one notice.
    if (this.isNoticeScheduled) return;
    this.isNoticeScheduled = true;
    requestAnimationFrame(() => {
      this.isNoticeScheduled = false;
      this.notify();
    });
  }
}

export const filmstripStore = new FilmstripStore();
