import { useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import { loadWaveformPeaks, peekWaveformPeaks } from '@/storage/media/playback/waveformPeaks';

const log = createLog('NodeWaveformPlayer');

/** With "error" the sound may still play: only its bars are unknown. */
export type WaveformStatus = 'loading' | 'ready' | 'error';

/** Loads a sound's waveform. `src` never changes: with another address, the player is made anew. */
export function useWaveform(src: string) {
  const [waveform, setWaveform] = useState(() => peekWaveformPeaks(src));
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    if (waveform) return;
    const loading = new AbortController();
    loadWaveformPeaks(src, loading.signal).then(setWaveform, error => {
      if (loading.signal.aborted) return;
      const source = redactUrl(src).slice(0, 160);
      log.error(`音频波形加载失败 feature=audio-node-waveform src=${source} error=${errorMessage(error)}`);
      setFailed(true);
    });
    return () => loading.abort();
  }, [src, waveform]);
  const status: WaveformStatus = waveform ? 'ready' : hasFailed ? 'error' : 'loading';
  return { status, peaks: waveform?.peaks[0], duration: waveform?.duration };
}
