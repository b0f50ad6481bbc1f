import { canonicalJson } from '@/common/canonicalJson';
import { fnv1a } from '@/common/fnv1a';
import type { KouboInputs, KouboStageName, KouboState } from '../records';
import { filmSound } from './filmSound';
import { kouboAvatarRoute } from './predicates';

function inputsOf(state: KouboState, stage: KouboStageName): KouboInputs[KouboStageName] {
  const { materials, params, stages } = state;
  const audioUrl = stages.voice.output?.audioUrl ?? null;
  switch (stage) {
    case 'script':
      return null;
    case 'voice': {
      const { origin, voiceId, speed, volume, emotion } = params.voice;
      return origin === 'upload'
        ? { origin, uploadedAudio: materials.uploadedAudio }
        : { origin, text: stages.script.output?.text ?? null, voiceId, speed, volume, emotion };
    }
    case 'avatar': {
      const route = kouboAvatarRoute(state);
      const isFilm = route === 'lipsync';
      return {
        audioUrl,
        portraitImage: route === 'infinitetalk' ? materials.portraitImage : null,
        sourceVideo: isFilm ? materials.sourceVideo : null,
        faceId: isFilm ? params.avatar?.lipsync?.faceId : undefined,
      };
    }
    case 'subtitle':
      return { audioUrl, scriptText: stages.script.output?.text ?? null };
    case 'final':
      return {
        videoUrl: stages.avatar.output?.videoUrl ?? null,
        srt: filmSound(state).subtitle?.srt ?? null,
        overlays: materials.overlays,
        params: params.final,
      };
    case 'cover':
      return { title: stages.script.output?.title ?? null, ...params.cover };
    default:
      throw new Error(`未处理的格子: ${stage satisfies never}`);
  }
}

/** All that a stage is made from. */
export const kouboInputs = <Name extends KouboStageName>(state: KouboState, stage: Name) =>
  inputsOf(state, stage) as KouboInputs[Name];

/** Eight digits that change with whatever the stage is made from. */
export function kouboStageFingerprint(state: KouboState, stage: KouboStageName): string {
  // As storing leaves the inputs: a field that holds nothing is none, or a film would be outdated once it was reopened.
  const stored: unknown = JSON.parse(JSON.stringify(inputsOf(state, stage)));
  return (fnv1a(canonicalJson(stored)) >>> 0).toString(16).padStart(8, '0');
}
