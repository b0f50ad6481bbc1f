import type { KouboOutputs, KouboSpoken, KouboStageName, KouboState } from '../records';
import { kouboInputs, kouboStageFingerprint } from './fingerprint';
import { createKouboState } from './state';

/** The state with a stage done by this output: made from the present inputs, unless it says otherwise. */
export function withDone<Name extends KouboStageName>(
  state: KouboState,
  stage: Name,
  output: KouboOutputs[Name],
): KouboState {
  const fingerprint = kouboStageFingerprint(state, stage);
  const made = { madeFrom: kouboInputs(state, stage), ...output };
  const done = { status: 'done', fingerprint, updatedAt: Date.now(), output: made } as const;
  // The stage keeps nothing of an earlier run: neither how long it took nor its order.
  return { ...state, stages: { ...state.stages, [stage]: done } };
}

/** The script, voice and captions of a production; nothing without a voice. */
export function spokenOf({ params, stages }: KouboState): KouboSpoken | undefined {
  const [script, voice, subtitle] = [stages.script.output, stages.voice.output, stages.subtitle.output];
  if (!voice) return undefined;
  return {
    ...(script && { script }),
    voice,
    voiceParams: params.voice,
    ...(subtitle?.asrAudioUrl === voice.audioUrl && { subtitle }),
  };
}

/** Lets the production say these words again. Captions of another voice go. */
export function withSpoken(
  state: KouboState,
  { script, voice, voiceParams, subtitle, isOutdated }: KouboSpoken,
): KouboState {
  let next: KouboState = { ...state, params: { ...state.params, voice: voiceParams } };
  if (voice.origin === 'upload') {
    const { uploadedAudio = voice.audioUrl } = voice.madeFrom ?? {};
    next = { ...next, materials: { ...next.materials, uploadedAudio } };
  }
  if (script) next = withDone(next, 'script', script);
  next = withDone(next, 'voice', isOutdated ? { madeFrom: {}, ...voice } : voice);
  if (subtitle) return withDone(next, 'subtitle', subtitle);
  const isForeign = next.stages.subtitle.output?.asrAudioUrl !== voice.audioUrl;
  const { subtitle: none } = createKouboState().stages;
  return isForeign ? { ...next, stages: { ...next.stages, subtitle: none } } : next;
}
