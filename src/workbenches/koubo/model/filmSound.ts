import type { KouboOutputs, KouboState } from '../records';

interface FilmSound {
  voice?: KouboOutputs['voice'];
  subtitle?: KouboOutputs['subtitle'];
}

/**
 * The voice that is heard in the presenter's film, with its captions. The production may say something else by now. Films
 * that don't tell are taken to have the present voice.
 */
export function filmSound({
  stages,
  avatarHistory,
}: Pick<KouboState, 'stages' | 'avatarHistory'>): FilmSound {
  const { videoUrl, spoken } = stages.avatar.output ?? {};
  const [voice, subtitle] = [stages.voice.output, stages.subtitle.output];
  if (!spoken || spoken.voice.audioUrl === voice?.audioUrl) return { voice, subtitle };
  if (subtitle?.asrAudioUrl === spoken.voice.audioUrl) return { voice: spoken.voice, subtitle };
  return avatarHistory?.find(film => film.videoUrl === videoUrl)?.spoken ?? spoken;
}
