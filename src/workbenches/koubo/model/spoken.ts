import { mapList } from '@/canvas/model/lists';
import type {
  KouboAvatarHistoryEntry,
  KouboOutputs,
  KouboSpoken,
  KouboStageName,
  KouboState,
} from '../records';
import { kouboStageFingerprint } from './fingerprint';
import { createKouboState, withStage } from './state';

/** The state with a stage done by this output, as if it had just made it. */
export function withDone<Name extends KouboStageName>(
  state: KouboState,
  stage: Name,
  output: KouboOutputs[Name],
): KouboState {
  const fingerprint = kouboStageFingerprint(state, stage);
  const done = { status: 'done', fingerprint, updatedAt: Date.now(), output } as const;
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
    ...(stages.voice.status !== 'done' && { isOutdated: true }),
    ...(subtitle?.asrAudioUrl === voice.audioUrl && { subtitle }),
  };
}

/** Lets the production say these words again. Captions of another voice go. */
export function withSpoken(
  state: KouboState,
  { script, voice, voiceParams, subtitle, isOutdated }: KouboSpoken,
): KouboState {
  let next: KouboState = { ...state, params: { ...state.params, voice: voiceParams } };
  if (voice.origin === 'upload' && !isOutdated)
    next = { ...next, materials: { ...next.materials, uploadedAudio: voice.audioUrl } };
  if (script) next = withDone(next, 'script', script);
  next = withDone(next, 'voice', voice);
  if (isOutdated)
    next = { ...next, stages: withStage(next.stages, 'voice', { status: 'stale', fingerprint: '' }) };
  if (subtitle) return withDone(next, 'subtitle', subtitle);
  const isForeign = next.stages.subtitle.output?.asrAudioUrl !== voice.audioUrl;
  const { subtitle: none } = createKouboState().stages;
  return isForeign ? { ...next, stages: { ...next.stages, subtitle: none } } : next;
}

const says = ({ spoken }: KouboAvatarHistoryEntry, audioUrl: string | undefined) =>
  audioUrl !== undefined && spoken?.voice.audioUrl === audioUrl;

/** The films with the present captions, for those that say the same: these may be corrected or replaced since. */
export function withCaptionsInHistory({
  stages,
  avatarHistory,
}: Pick<KouboState, 'stages' | 'avatarHistory'>) {
  const subtitle = stages.subtitle.output;
  return (
    avatarHistory &&
    mapList(avatarHistory, entry =>
      entry.spoken && subtitle && says(entry, subtitle.asrAudioUrl)
        ? { ...entry, spoken: { ...entry.spoken, subtitle } }
        : entry,
    )
  );
}

/** Lets an earlier film's words take the place of the present ones. Those stay with their film, or are put aside. */
export function replaceSpoken(state: KouboState, spoken: KouboSpoken): KouboState {
  const present = spokenOf(state);
  const avatarHistory = withCaptionsInHistory(state);
  const isKept = avatarHistory?.some(
    entry => says(entry, present?.voice.audioUrl) && entry.spoken?.script?.text === present?.script?.text,
  );
  const spokenAside = present && !isKept ? present : state.spokenAside;
  return withSpoken({ ...state, avatarHistory, spokenAside }, spoken);
}
