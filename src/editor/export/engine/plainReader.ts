import type { VideoSample } from 'mediabunny';
import { FrameDecoder } from '../../media/video/FrameDecoder';
import type { CanvasSize } from '../../model/project';
import { type MediaTime, mediaTimeToSeconds, TICKS_PER_SECOND } from '../../model/time';
import type { VideoParams } from '../../render/tree/nodes';
import { inBackground, sourceTimeAt } from '../../render/tree/pictures';
import { isShown } from '../../render/tree/resolveVisual';
import { isPlainSample } from './plainCut';

/** A frame proved not to be plain, or didn't decode. */
export class NeedsPainting extends Error {}

/** How long before its clip a decoder starts: it has to work its way there from a key frame. */
const DECODER_LEAD: MediaTime = TICKS_PER_SECOND;

const secondsInFilm = (clip: VideoParams, time: MediaTime) =>
  mediaTimeToSeconds({ time: sourceTimeAt(clip, time) });

async function openAtStart(clip: VideoParams): Promise<FrameDecoder> {
  const decoder = await FrameDecoder.open({ file: clip.file, maxWidth: null });
  try {
    await decoder.resolveSample(secondsInFilm(clip, clip.timeOffset));
    return decoder;
  } catch (error) {
    decoder.close();
    throw error;
  }
}

/** Stands in for the painter of a plain cut. It holds two decoders at most: the shown clip's and the next one's. */
export function openPlainReader(clips: readonly VideoParams[], size: CanvasSize) {
  const decoders = new Map<VideoParams, Promise<FrameDecoder>>();

  function decoderOf(clip: VideoParams): Promise<FrameDecoder> {
    const decoder = decoders.get(clip) ?? openAtStart(clip);
    decoders.set(clip, decoder);
    return decoder;
  }

  function closeAllBut(...kept: (VideoParams | undefined)[]): void {
    for (const [clip, opening] of decoders) {
      if (kept.includes(clip)) continue;
      decoders.delete(clip);
      inBackground(opening.then(decoder => decoder.close()));
    }
  }

  async function read(time: MediaTime): Promise<VideoSample | null> {
    const index = clips.findIndex(clip => isShown(clip, time));
    const [clip, next] = [clips[index], clips[index + 1]];
    if (!clip) return null;
    closeAllBut(clip, next);
    const opening = decoderOf(clip);
    if (next && next.timeOffset - time <= DECODER_LEAD) inBackground(decoderOf(next));
    return (await opening).resolveSample(secondsInFilm(clip, time));
  }

  return {
    async paint(time: MediaTime): Promise<VideoSample> {
      const sample = await read(time).catch(cause => {
        throw new NeedsPainting('A frame was not decoded', { cause });
      });
      if (!sample || !isPlainSample(sample, size)) throw new NeedsPainting('A frame is not plain');
      return sample;
    },
    close: () => closeAllBut(),
  };
}
