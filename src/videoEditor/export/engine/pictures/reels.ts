import type { VideoSample } from 'mediabunny';
import { editorLog } from '../../../log';
import { blameMedium } from '../../../media/MediaError';
import { FrameDecoder } from '../../../media/video/FrameDecoder';
import { inBackground } from '../../../render/tree/pictures';

export interface FilmPlace {
  file: Blob;
  /** In seconds of the film. */
  time: number;
}

/** A decoder, and where it stands or is on its way to. */
interface Reel extends FilmPlace {
  decoder: Promise<FrameDecoder>;
  sample: Promise<VideoSample>;
  isClosed: boolean;
}

/** A decoder that runs this close before a place gets there by itself. */
const NEAR_SECONDS = 1.5;

async function decode(opening: Promise<FrameDecoder>, time: number): Promise<VideoSample> {
  const decoder = await opening;
  try {
    const sample = await decoder.resolveSample(time);
    if (!sample) throw new Error('The film has no frames');
    return sample;
  } catch (cause) {
    throw new Error('视频画面解码失败，文件可能已损坏', { cause });
  }
}

function openReel({ file, time }: FilmPlace): Reel {
  const decoder = FrameDecoder.open({ file, maxWidth: null });
  return { file, time, decoder, sample: decode(decoder, time), isClosed: false };
}

function closeReel(reel: Reel): void {
  reel.isClosed = true;
  inBackground(reel.decoder.then(decoder => decoder.close()));
}

function windTo(reel: Reel, time: number): void {
  reel.time = time;
  reel.sample = reel.sample
    .then(() => decode(reel.decoder, time))
    .catch(error => {
      if (reel.isClosed) throw error;
      // The browser takes back a decoder that has rested for long.
      editorLog.warn('[export] Opening a film again:', error);
      closeReel(reel);
      return Object.assign(reel, openReel(reel)).sample;
    });
}

/**
 * The decoders of an export. They belong to no clip: a place is served by the one that stands closest before it, so
 * a film runs on through a split and into a transition. Starting from a key frame is what costs.
 */
export function createReels() {
  let reels: Reel[] = [];

  function take({ file, time }: FilmPlace): Reel {
    const [reel] = reels.filter(one => one.file === file && one.time <= time).sort((a, b) => b.time - a.time);
    if (!reel) return openReel({ file, time });
    reels = reels.filter(other => other !== reel);
    windTo(reel, time);
    return reel;
  }

  /** The decoder that waits at a place; none where that of a shown film is about to get there. */
  function prepare({ file, time }: FilmPlace, shown: readonly FilmPlace[]): Reel[] {
    const waiting = reels.find(reel => reel.file === file && reel.time === time);
    if (waiting) return [waiting];
    if (shown.some(one => one.file === file && one.time <= time && time - one.time <= NEAR_SECONDS))
      return [];
    const reel = openReel({ file, time });
    inBackground(reel.sample);
    return [reel];
  }

  function keepOnly(kept: Reel[]): void {
    for (const reel of reels) if (!kept.includes(reel)) closeReel(reel);
    reels = kept;
  }

  return {
    /** The frames are borrowed until the next call. `next` is where a film will soon be needed. */
    read(shown: readonly FilmPlace[], next?: FilmPlace): Promise<VideoSample[]> {
      const running = shown.map(take);
      keepOnly([...running, ...(next ? prepare(next, shown) : [])]);
      return Promise.all(running.map(({ sample, file }) => sample.catch(blameMedium(file))));
    },
    close: () => keepOnly([]),
  };
}
