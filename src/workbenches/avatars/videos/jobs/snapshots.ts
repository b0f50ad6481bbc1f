import { kouboStageFingerprint } from '../../../koubo/model/fingerprint';
import { spokenOf, withDone, withSpoken } from '../../../koubo/model/spoken';
import { changedKoubo } from '../../../koubo/model/state';
import { titleOfScript } from '../../../koubo/model/title';
import type { KouboOutputs, KouboState } from '../../../koubo/records';
import type { AvatarVideoAsset, VideoJobAsset, VoiceAsset, VoiceSnapshot } from './records';

/** The words with their voice; nothing while either is missing. */
export function voiceSnapshotOf(state: KouboState): VoiceSnapshot | undefined {
  const spoken = spokenOf(state);
  return spoken?.script && { ...spoken, script: spoken.script };
}

/** The state with this voice. Stages that were made with another one are outdated. */
export const withVoiceSnapshot = (state: KouboState, snapshot: VoiceSnapshot): KouboState =>
  changedKoubo(withSpoken(state, snapshot), {});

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

/** The newest voice with the same text, spoken in the same way. */
export function sameVoice(assets: readonly VideoJobAsset[], state: KouboState): VoiceAsset | undefined {
  if (state.params.voice.origin === 'upload') return undefined;
  const fingerprint = kouboStageFingerprint(state, 'voice');
  return assets.filter(isVoice).find(asset => asset.fingerprint === fingerprint);
}

/** The asset whose very sound the state has. */
export const currentVoice = (assets: readonly VideoJobAsset[], { stages }: KouboState) =>
  assets.filter(isVoice).find(({ snapshot }) => snapshot.voice.audioUrl === stages.voice.output?.audioUrl);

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
