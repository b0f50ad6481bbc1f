import { useEffect, useState } from 'react';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { toast } from '@/kit/dialogs/toast';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { createVideoFrameGrabber } from '@/storage/media/frameGrabber';

interface FilmStrip {
  /** Each in its own place as soon as it is drawn; the places of the others are empty. */
  pictures: readonly string[];
  /** 0 until it is known. */
  duration: number;
}

/** Small pictures from all of a film or from a piece of it, and the length of the film. */
export function useFilmStrip(
  videoUrl: string,
  count: number,
  { width = 80, piece }: { width?: number; piece?: TimeRange } = {},
): FilmStrip {
  const [strip, setStrip] = useState<FilmStrip & { videoUrl: string }>();
  const { start: from, end: to } = piece ?? {};
  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    async function draw() {
      const grabber = await createVideoFrameGrabber(toDisplayMediaUrl(videoUrl));
      const show = (pictures: string[]) =>
        signal.aborted || setStrip({ videoUrl, duration: grabber.durationSec, pictures });
      show([]);
      const pictures = new Array<string>(count).fill('');
      const onFrame = (picture: string, index: number) => {
        pictures[index] = picture;
        show([...pictures]);
      };
      await grabber.strip(count, { width, from, to, signal, onFrame }).finally(grabber.close);
    }
    draw().catch(error => signal.aborted || toast.failure('抽帧失败', error));
    return () => leaving.abort();
  }, [videoUrl, count, width, from, to]);
  return strip?.videoUrl === videoUrl ? strip : { pictures: [], duration: 0 };
}
