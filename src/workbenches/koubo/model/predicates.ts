import { facesLastMs } from '@/models/video/relays/klingLipSync';
import type { KouboFace, KouboFaces, KouboRoute, KouboState } from '../records';

/** Seconds of voice that one lip-sync takes. */
export const longestSegmentSec = 58;
/** Eight lip-syncs: what users are told is 7 minutes. */
export const longestVoiceSec = 464;
/** A film may be this much shorter than its voice, three frames: its own sound as an MP3 is longer than the film. */
const loopTolerance = 0.1;

type Production = Pick<KouboState, 'materials' | 'params' | 'stages'>;

/** The route that the user has chosen; before he has, the one for which there is material. */
export const kouboChosenRoute = ({
  materials,
  params,
}: {
  materials: Pick<KouboState['materials'], 'sourceVideo' | 'portraitImage'>;
  params: { avatar?: { route?: KouboRoute } };
}): KouboRoute =>
  params.avatar?.route ?? (materials.sourceVideo && !materials.portraitImage ? 'lipsync' : 'infinitetalk');

export const hasAvatarMaterial = (state: Omit<Production, 'stages'>): boolean =>
  Boolean(
    kouboChosenRoute(state) === 'lipsync' ? state.materials.sourceVideo : state.materials.portraitImage,
  );

/** The route that a run would take. The other route's material never stands in: nobody has asked for that film. */
export const kouboAvatarRoute = (state: Omit<Production, 'stages'>): KouboRoute | undefined =>
  hasAvatarMaterial(state) ? kouboChosenRoute(state) : undefined;

/** Whether the voice is lip-synced in pieces. */
export const isLongVoice = (seconds: number): boolean => seconds > longestSegmentSec;

/** Whether the presenter's film is repeated to the voice's length. */
export const needsSourceLoop = (filmSeconds: number, voiceSeconds: number): boolean =>
  filmSeconds > 0 && filmSeconds < voiceSeconds - loopTolerance;

/** A film that is repeated gets its face found anew, so nobody needs to choose one. */
export function willAutoIdentifyFaces({ materials, stages }: Production): boolean {
  const seconds = stages.voice.output?.durationSec ?? 0;
  return isLongVoice(seconds) || needsSourceLoop(materials.sourceVideoSec ?? 0, seconds);
}

/** The faces that were found in the present film, as long as the lip-sync knows them. */
export function knownFaces({ materials, params }: Omit<Production, 'stages'>): KouboFaces | undefined {
  const found = params.avatar?.lipsync;
  if (!found || found.identifiedFor !== materials.sourceVideo) return undefined;
  return Date.now() - found.identifiedAt < facesLastMs ? found : undefined;
}

/** The one that is to speak. */
export function chosenFace(state: Omit<Production, 'stages'>): KouboFace | undefined {
  const found = knownFaces(state);
  return found?.faces.find(({ faceId }) => faceId === found.faceId);
}

export const isFaceChosen = (state: Omit<Production, 'stages'>): boolean => chosenFace(state) !== undefined;

/** Why a voice can't be lip-synced even in pieces. */
export function checkLongVoiceLength(seconds: number): string | undefined {
  if (seconds <= longestVoiceSec) return undefined;
  const shown = `${Math.floor(seconds / 60)} 分 ${Math.floor(seconds % 60)} 秒`;
  return `这段配音长 ${shown}，超过了 7 分钟的上限。请缩短文案，或分成几条来做。`;
}
