import { kouboStageFingerprint } from '../../../koubo/model/fingerprint';
import { changedKoubo } from '../../../koubo/model/state';
import { titleOfScript } from '../../../koubo/model/title';
import type { KouboOutputs, KouboStageName, KouboState } from '../../../koubo/records';
import type { AvatarVideoAsset, VideoJobAsset, VoiceAsset, VoiceSnapshot } from './records';

/** The state with a stage done by this output, as if it had just made it. */
function withDone<Name extends KouboStageName>(
  state: KouboState,
  stage: Name,
  output: KouboOutputs[Name],
): KouboState {
  const fingerprint = kouboStageFingerprint(state, stage);
  const done = { status: 'done', fingerprint, updatedAt: Date.now(), output } as const;
  // Nothing of an earlier run: neither how long it took nor what it had ordered.
  return { ...state, stages: { ...state.stages, [stage]: done } };
}

/** Nothing without a script and a voice. */
export function voiceSnapshotOf({ params, stages }: KouboState): VoiceSnapshot | undefined {
  const [script, voice, subtitle] = [stages.script.output, stages.voice.output, stages.subtitle.output];
  if (!script || !voice) return undefined;
  return {
    script,
    voice,
    voiceParams: params.voice,
    ...(subtitle?.asrAudioUrl === voice.audioUrl && { subtitle }),
  };
}

export function withVoiceSnapshot(
  state: KouboState,
  { script, voice, voiceParams, subtitle }: VoiceSnapshot,
): KouboState {
  const { materials, params } = state;
  let next: KouboState = { ...state, materials, params: { ...params, voice: voiceParams } };
  next = withDone(withDone(next, 'script', script), 'voice', voice);
  if (subtitle) next = withDone(next, 'subtitle', subtitle);
  // What was made with another voice is outdated.
  return changedKoubo(next, {});
}

/** A film that the presenter has spoken before, with what it was made from. */
export function withAvatarVideo(state: KouboState, asset: AvatarVideoAsset): KouboState {
  const next: KouboState = {
    ...state,
    materials: { ...state.materials, ...asset.materials },
    params: { ...state.params, avatar: asset.avatarParams },
    avatarRef: asset.avatarRef,
  };
  return changedKoubo(withDone(next, 'avatar', asset.output), {});
}

const isVoice = (asset: VideoJobAsset): asset is VoiceAsset => asset.kind === 'voice';

/** The same text, spoken in the same way. */
export function sameVoice(assets: readonly VideoJobAsset[], state: KouboState): VoiceAsset | undefined {
  if (state.params.voice.origin === 'upload') return undefined;
  const fingerprint = kouboStageFingerprint(state, 'voice');
  return assets.filter(isVoice).find(asset => asset.fingerprint === fingerprint);
}

/** The asset whose very sound the state has. */
export function currentVoice(assets: readonly VideoJobAsset[], state: KouboState): VoiceAsset | undefined {
  const same = sameVoice(assets, state);
  return same?.snapshot.voice.audioUrl === state.stages.voice.output?.audioUrl ? same : undefined;
}

/** The same voice, spoken by the same presenter. */
export function sameAvatarVideo(
  assets: readonly VideoJobAsset[],
  state: KouboState,
): AvatarVideoAsset | undefined {
  const fingerprint = kouboStageFingerprint(state, 'avatar');
  return assets.find(
    (asset): asset is AvatarVideoAsset => asset.kind === 'avatarVideo' && asset.fingerprint === fingerprint,
  );
}

export const displayTitle = (script: KouboOutputs['script'] | undefined): string =>
  script?.title.trim() || titleOfScript(script?.text ?? '');

/** A typed title stays; an empty one follows the text. */
export const titled = (text: string, title: string) =>
  title.trim() ? { title: title.trim(), titleAuto: false } : { title: titleOfScript(text), titleAuto: true };
