import { type SyntheticEvent, useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import { platformHost } from '@/platform/platformHost';
import { toDisplayMediaUrl } from '../displayUrl';

const log = createLog('VideoPlayer');

interface Trouble {
  address: string;
  stage: 'healing' | 'failed';
  /** The address of the file's bytes, once they have been read. */
  objectUrl?: string;
  reason?: string;
}

async function readWhole(address: string, signal: AbortSignal): Promise<Blob> {
  const response = await fetch(address, { signal });
  if (!response.ok) throw new Error(`fetch ${response.status}`);
  return response.blob();
}

/**
 * The address that a video or audio element plays. A local file that it refuses as a stream is tried once more, whole:
 * players also remember the old bytes of a file that has been mended.
 */
export function useVideoSource(stored: string) {
  const address = toDisplayMediaUrl(stored);
  const [trouble, setTrouble] = useState<Trouble>();
  const [attempt, setAttempt] = useState(0);
  if (trouble && trouble.address !== address) setTrouble(undefined);
  const isHealing = trouble?.address === address && trouble.stage !== 'failed';

  useEffect(() => {
    if (!isHealing) return;
    const reading = new AbortController();
    let objectUrl: string | undefined;
    readWhole(address, reading.signal).then(
      blob => {
        if (reading.signal.aborted) return;
        objectUrl = URL.createObjectURL(blob);
        setTrouble({ address, stage: 'healing', objectUrl });
      },
      error => {
        if (reading.signal.aborted) return;
        log.error(`视频 Blob 兜底失败: ${errorMessage(error)} src=${address}`);
        setTrouble({ address, stage: 'failed', reason: errorMessage(error, '视频加载失败') });
      },
    );
    return () => {
      reading.abort();
      if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
  }, [isHealing, address]);

  function handleError({ currentTarget: video }: Pick<SyntheticEvent<HTMLMediaElement>, 'currentTarget'>) {
    const { code, message } = video.error ?? {};
    if (code === MediaError.MEDIA_ERR_ABORTED) return;
    const isRefused =
      code === MediaError.MEDIA_ERR_NETWORK || code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
    if (isRefused && !trouble && platformHost.capabilities.localFiles && address.startsWith('asset://')) {
      log.info(`asset:// 播放失败(code=${code})，尝试 Blob 兜底自愈`);
      return setTrouble({ address, stage: 'healing' });
    }
    log.error(
      `视频无法播放(code=${code}) msg=${message} net=${video.networkState} src=${redactUrl(address)}`,
    );
    setTrouble({ address, stage: 'failed', reason: `视频无法播放${code ? `(code=${code})` : ''}` });
  }

  function reload() {
    setTrouble(undefined);
    setAttempt(attempt + 1);
  }

  const failed = trouble?.stage === 'failed';
  return {
    effectiveSrc: trouble?.objectUrl ?? address,
    handleError,
    failed,
    /** Why it failed, for the user. */
    error: failed ? trouble.reason : undefined,
    reload,
    /** The element's key, for those who reload: it would play what it remembers. */
    attempt,
  };
}
