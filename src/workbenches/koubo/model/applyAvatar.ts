import type { KouboState } from '../records';

/** The fields that a production takes over from a digital human of the library. */
export interface KouboPresenter {
  id: string;
  name: string;
  imageUrl: string;
  voiceId: string;
  sourceKind: 'image' | 'video';
  videoUrl?: string;
  videoSec?: number;
}

/**
 * The patch that lets a digital human speak. A voice of the user's own choice stays once it is made, and so does the other
 * route's material, for whoever goes back to it.
 */
export function applyAvatarToKoubo(
  { materials, params, stages, avatarRef }: KouboState,
  { id, name, imageUrl, voiceId, sourceKind, videoUrl, videoSec }: KouboPresenter,
): Pick<KouboState, 'materials' | 'params' | 'avatarRef'> {
  const isFilm = sourceKind === 'video' && Boolean(videoUrl);
  const { voiceId: present } = params.voice;
  const isMade = stages.voice.output || stages.voice.status === 'running';
  const keepsVoice = isMade && present && present !== avatarRef?.voiceId;
  return {
    avatarRef: { avatarId: id, name, coverUrl: imageUrl, voiceId },
    materials: isFilm
      ? { ...materials, sourceVideo: videoUrl, sourceVideoSec: videoSec }
      : { ...materials, portraitImage: imageUrl },
    params: {
      ...params,
      ...(!keepsVoice && { voice: { ...params.voice, voiceId } }),
      avatar: { ...params.avatar, route: isFilm ? 'lipsync' : 'infinitetalk' },
    },
  };
}
