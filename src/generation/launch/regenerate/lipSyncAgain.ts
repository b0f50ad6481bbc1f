import { facesLastMs } from '@/models/video/relays/klingLipSync';
import type { RunReferences } from '../../plan/record';
import type { RunNodeData } from '../../records';
import { isMadeFrom } from '../../results/isMadeFrom';

/** The face and the cut of a run, for its film and sound as they are now. */
export function lipSyncOf(
  { lipSync: choice, refVideos = [], refAudios = [] }: RunNodeData,
  { videos, audios }: RunReferences,
): { choice?: RunNodeData['lipSync']; lack?: string } {
  if (!choice) return {};
  const isSameFilm = isMadeFrom(refVideos[0], videos[0]?.url);
  const isKnown = Date.now() - (choice.foundAt ?? 0) < facesLastMs;
  if (!isSameFilm || !isKnown) return { choice, lack: '请重新识别人脸' };
  // Another sound is heard whole.
  const isSameSound = isMadeFrom(refAudios[0], audios[0]?.url);
  return { choice: isSameSound ? choice : { ...choice, soundStartTime: 0, soundEndTime: undefined } };
}
