import { type SyntheticEvent, useRef, useState } from 'react';
import { assetHashOf, isAssetReference } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { platformHost } from '@/platform/platformHost';
import { resolveCanvasSafeUrl } from '../streamUrl';

const log = createLog('VideoPlayer');

const pauseMs = 30_000;

/** A stored medium has a web address only where the back end has signed one. */
const isSignedDirectLink = isWebAddress;

/** The browser edition plays stored films from links that expire: gets a new one, and goes on where playback stopped. */
export function useStreamLinkRenewal(address: string, streamRef = '') {
  const [replacement, setReplacement] = useState<{ of: string; url: string }>();
  const renewedAt = useRef(0);
  const applies =
    !platformHost.capabilities.localFiles && Boolean(assetHashOf(streamRef)) && isSignedDirectLink(address);
  const src = replacement?.of === address ? replacement.url : address;

  async function renew(video: HTMLVideoElement, onFailed?: () => void) {
    const { currentTime } = video;
    const { url, error } = await resolveCanvasSafeUrl(streamRef, { fresh: true });
    if (isAssetReference(url) || url === src) {
      log.warn(`视频直链续签失败：${error ?? '地址未变'}`);
      renewedAt.current = 0;
      return onFailed?.();
    }
    const resume = () => {
      video.currentTime = currentTime;
    };
    if (currentTime > 0) video.addEventListener('loadedmetadata', resume, { once: true });
    setReplacement({ of: address, url });
  }

  /** Answers false for an error that isn't the link's, else whether there will be a new one. */
  function handleStreamError(
    { currentTarget: video }: SyntheticEvent<HTMLVideoElement>,
    onFailed?: () => void,
  ) {
    if (!applies || !isSignedDirectLink(src)) return false;
    if (Date.now() - renewedAt.current < pauseMs) {
      log.warn(`视频直链刚续签过仍播放失败(code=${video.error?.code ?? '?'})`);
      return 'renewed-before';
    }
    renewedAt.current = Date.now();
    void renew(video, onFailed);
    return 'renewing';
  }

  return { src, handleStreamError };
}
