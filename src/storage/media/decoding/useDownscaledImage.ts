import { useEffect, useState } from 'react';
import { acquireDownscaledImage, type DownscaledImage } from './downscaledImages';

/** A picture whose long edge is at most `maxEdge` pixels; nothing while it is being made. */
export function useDownscaledImage(
  src: string | null | undefined,
  maxEdge: number | undefined,
): DownscaledImage | undefined {
  const [made, setMade] = useState<{ src: string; maxEdge: number; image: DownscaledImage }>();
  useEffect(() => {
    if (!src || !maxEdge) return;
    let isCurrent = true;
    const held = acquireDownscaledImage(src, maxEdge);
    void held.image.then(image => isCurrent && setMade({ src, maxEdge, image }));
    return () => {
      isCurrent = false;
      setMade(undefined);
      held.release();
    };
  }, [src, maxEdge]);
  return made && made.src === src && made.maxEdge === maxEdge ? made.image : undefined;
}
