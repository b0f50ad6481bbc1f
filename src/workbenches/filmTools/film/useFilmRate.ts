import { useEffect, useState } from 'react';
import { readFilmFacts } from '@/canvas/nodes/files/mediaFacts';
import { isLocalAssetUrl } from '@/common/assetUrl';
import { sanitizeFps } from '../logic/times';

/** The frames a second of a film; the usual ones until its file has been read, and where it can't be. */
export function useFilmRate(videoUrl: string): number {
  const [fps, setFps] = useState(() => sanitizeFps(undefined));
  useEffect(() => {
    let isLeft = false;
    if (isLocalAssetUrl(videoUrl))
      void readFilmFacts(videoUrl).then(film => isLeft || setFps(sanitizeFps(film.fps)));
    return () => {
      isLeft = true;
    };
  }, [videoUrl]);
  return fps;
}
