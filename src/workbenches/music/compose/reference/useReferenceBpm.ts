import { useEffect, useEffectEvent, useState } from 'react';
import { createLog } from '@/common/log';
import { analyzeAudio } from '../../media/tempo/analyzeAudio';
import type { MusicWork } from '../../model/musicWork';
import { musicSongStore } from '../../model/songs';
import { isExternalSongId } from '../../model/sources';

const log = createLog('music');

/** Measures that run, by the reference's id: one is enough, however often its form opens. */
const running = new Map<string, ReturnType<typeof analyzeAudio>>();

function analyzeOnce({ id }: MusicWork, audio: NonNullable<MusicWork['audio']>) {
  const analysis = running.get(id) ?? analyzeAudio(audio).finally(() => running.delete(id));
  running.set(id, analysis);
  return analysis;
}

/** Measures the tempo of a reference that has none yet. Answers whether that has failed. */
export function useReferenceBpm(
  source: MusicWork | undefined,
  patchExternal: (id: string, facts: Partial<MusicWork>) => void,
): boolean {
  const [failedId, setFailedId] = useState<string>();
  const wanted = source?.audio && source.bpm === undefined && source.id !== failedId ? source.id : undefined;

  const analyze = useEffectEvent(async () => {
    if (!source?.audio) return;
    const { id } = source;
    try {
      const { bpm, durationSec } = await analyzeOnce(source, source.audio);
      const facts = {
        ...(bpm !== undefined && { bpm }),
        ...(durationSec && !source.durationSec && { durationSec }),
      };
      if (isExternalSongId(id)) patchExternal(id, facts);
      else await musicSongStore.patch(id, facts);
      if (bpm === undefined) setFailedId(id);
    } catch (error) {
      log.warn('参考音乐 BPM 分析失败', error);
      setFailedId(id);
    }
  });
  useEffect(() => {
    if (wanted) void analyze();
  }, [wanted]);

  return source !== undefined && source.id === failedId;
}
