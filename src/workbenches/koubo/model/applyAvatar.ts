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

/** The patch that lets a digital human speak. The other route's material stays, for whoever goes back to it. */
export function applyAvatarToKoubo(
  { materials, params }: KouboState,
  { id, name, imageUrl, voiceId, sourceKind, videoUrl, videoSec }: KouboPresenter,
): Pick<KouboState, 'materials' | 'params' | 'avatarRef'> {
  const isFilm = sourceKind === 'video' && Boolean(videoUrl);
  return {
    avatarRef: { avatarId: id, name, coverUrl: imageUrl },
    materials: isFilm
      ? { ...materials, sourceVideo: videoUrl, sourceVideoSec: videoSec }
      : { ...materials, portraitImage: imageUrl },
    params: {
      ...params,
      voice: { ...params.voice, voiceId },
      avatar: { ...params.avatar, route: isFilm ? 'lipsync' : 'infinitetalk' },
    },
  };
}
