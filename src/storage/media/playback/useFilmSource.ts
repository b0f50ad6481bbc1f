import type { SyntheticEvent } from 'react';
import { assetHashOf } from '@/common/assetUrl';
import { toDisplayMediaUrl } from '../displayUrl';
import { useSyncedMediaSource } from '../sync/useSyncedMediaSource';
import { useStreamLinkRenewal } from './useStreamLinkRenewal';
import { useVideoSource } from './useVideoSource';

/** The address that a video element plays for any stored film. In the browser edition it leads straight to the cloud. */
export function useFilmSource(stored: string) {
  const { src, state } = useSyncedMediaSource(toDisplayMediaUrl(stored));
  // A film without a hash will never come from the cloud, and is left to fail.
  const isOnItsWay = state !== 'ready' && assetHashOf(src) !== undefined;
  const link = useStreamLinkRenewal(isOnItsWay ? '' : src, stored);
  const { effectiveSrc, handleError, ...source } = useVideoSource(link.src);
  return {
    ...source,
    effectiveSrc: effectiveSrc || undefined,
    handleError(event: SyntheticEvent<HTMLVideoElement>) {
      const { currentTarget } = event;
      const fail = () => handleError({ currentTarget });
      // A new link that fails too isn't to blame.
      if (link.handleStreamError(event, fail) !== 'renewing') fail();
    },
  };
}
