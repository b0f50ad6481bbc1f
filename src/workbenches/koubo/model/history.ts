import { mapList } from '@/canvas/model/lists';
import type {
  KouboAvatarHistoryEntry,
  KouboCoverHistoryEntry,
  KouboOutputs,
  KouboSpoken,
  KouboStageName,
  KouboState,
  KouboVersion,
  KouboVoiceHistoryEntry,
} from '../records';
import { spokenOf, withDone, withSpoken } from './spoken';
import { type KouboPatch, withStage } from './state';
import { titleOfScript } from './title';

/** So many products of a stage can come back. */
export const keptVersions = 10;

/** The last versions, with this one in front: also one that is there already, which may have been restored since. */
function withVersion<Version extends KouboVersion>(
  versions: readonly Version[] = [],
  isSame: (version: Version) => boolean,
  product: Omit<Version, keyof KouboVersion>,
  createdAt = Date.now(),
): Version[] {
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
  const known = versions.find(isSame) ?? { id: `${createdAt}-${random}`, createdAt };
  const version = { ...known, ...product } as Version;
  return [version, ...versions.filter(other => !isSame(other))].slice(0, keptVersions);
}

/** The films of the presenter with the present one. */
function withAvatarInHistory({
  stages: { avatar },
  avatarHistory,
}: Pick<KouboState, 'stages' | 'avatarHistory'>): KouboAvatarHistoryEntry[] | undefined {
  const { output, status, fingerprint, updatedAt } = avatar;
  const isShown = ({ videoUrl }: KouboAvatarHistoryEntry) => videoUrl === output?.videoUrl;
  const known = avatarHistory?.find(isShown);
  if (!output?.videoUrl || (!known && status !== 'done' && status !== 'stale')) return avatarHistory;
  // One that is known has newer captions.
  const film = known ? { madeFrom: output.madeFrom, ...known } : { ...output, fingerprint };
  return withVersion(avatarHistory, isShown, film, updatedAt);
}

const saysSame = (a: KouboSpoken, b: KouboSpoken | undefined) =>
  a.voice.audioUrl === b?.voice.audioUrl && a.script?.text === b.script?.text;

/** The voices with this one and its captions. */
const withVoiceInHistory = (voices: KouboVoiceHistoryEntry[] | undefined, spoken: KouboSpoken | undefined) =>
  spoken ? withVersion(voices, voice => saysSame(voice.spoken, spoken), { spoken }) : voices;

/** The covers with the present one. */
const withCoverInHistory = (
  covers: KouboCoverHistoryEntry[] | undefined,
  { cover: { output } }: KouboState['stages'],
) => (output ? withVersion(covers, ({ image }) => image === output.image, output) : covers);

/** The present voice with the words that it says and as they were to be spoken, whatever was changed since. */
function asSpoken(state: KouboState): KouboSpoken | undefined {
  const spoken = spokenOf(state);
  if (!spoken?.voice.madeFrom) return spoken;
  const { text, uploadedAudio: _recording, ...voiceParams } = spoken.voice.madeFrom;
  const { script } = spoken;
  const isRewritten = script && text && text !== script.text;
  const title = script?.titleAuto && text ? titleOfScript(text) : script?.title;
  return {
    ...spoken,
    voiceParams: { ...spoken.voiceParams, emotion: undefined, ...voiceParams },
    ...(isRewritten && { script: { ...script, text, title: title ?? '' } }),
  };
}

function withCaptions<Entry extends { spoken?: KouboSpoken }>(
  entries: Entry[] | undefined,
  subtitle: KouboOutputs['subtitle'] | undefined,
) {
  const isHeard = ({ spoken }: Entry) => subtitle && spoken?.voice.audioUrl === subtitle.asrAudioUrl;
  return (
    entries &&
    mapList(entries, entry =>
      isHeard(entry) ? { ...entry, spoken: { ...entry.spoken, subtitle } as KouboSpoken } : entry,
    )
  );
}

/** The production with its present captions beside each version that says the same: they may be corrected since. */
function withCaptionsKept(state: KouboState): KouboState {
  const { output } = state.stages.subtitle;
  return {
    ...state,
    avatarHistory: withCaptions(state.avatarHistory, output),
    voiceHistory: withCaptions(state.voiceHistory, output),
  };
}

/** The histories once a stage has made something. They keep what is replaced, and also the new one. */
export function historiesAfter(
  before: KouboState,
  stages: KouboState['stages'],
  stage: KouboStageName,
): KouboPatch {
  const after = { ...before, stages };
  const { voiceHistory, coverHistory } = before;
  switch (stage) {
    case 'subtitle': {
      const { avatarHistory, voiceHistory: voices } = withCaptionsKept(before);
      return { avatarHistory, voiceHistory: voices };
    }
    case 'avatar':
      return { avatarHistory: withAvatarInHistory({ stages, avatarHistory: withAvatarInHistory(before) }) };
    case 'voice':
      return {
        voiceHistory: withVoiceInHistory(withVoiceInHistory(voiceHistory, asSpoken(before)), asSpoken(after)),
      };
    case 'cover':
      return { coverHistory: withCoverInHistory(withCoverInHistory(coverHistory, before.stages), stages) };
    default:
      return {};
  }
}

/** Whether nothing is being made that would come back with an earlier film or voice. */
export const canRestoreSpoken = ({ stages }: Pick<KouboState, 'stages'>): boolean =>
  (['script', 'voice', 'avatar', 'subtitle'] as const).every(name => stages[name].status !== 'running');

/** Lets earlier words take the place of the present ones, which can come back as well. */
function replaceSpoken(state: KouboState, spoken: KouboSpoken): KouboState {
  const voiceHistory = withVoiceInHistory(state.voiceHistory, spokenOf(state));
  return withSpoken({ ...state, voiceHistory }, spoken);
}

/** The voices that the production doesn't say now. */
export const earlierVoices = (state: KouboState): KouboVoiceHistoryEntry[] =>
  (state.voiceHistory ?? []).filter(({ spoken }) => !saysSame(spoken, spokenOf(state)));

export function restoreVoice(now: KouboState, id: string): KouboPatch | undefined {
  const state = withCaptionsKept(now);
  const voice = state.voiceHistory?.find(version => version.id === id);
  return voice && canRestoreSpoken(state) ? replaceSpoken(state, voice.spoken) : undefined;
}

export function restoreCover(state: KouboState, id: string): KouboPatch | undefined {
  const cover = state.coverHistory?.find(version => version.id === id);
  if (!cover || state.stages.cover.status === 'running') return undefined;
  const { image, madeFrom = { title: null, styleId: '' } } = cover;
  const { styleId, modelId } = madeFrom;
  const params = { ...state.params, cover: { styleId, modelId } };
  return withDone({ ...state, params }, 'cover', { image, madeFrom });
}

/** An earlier film's presenter, as far as he is known. */
function withPresenter(state: KouboState, film: KouboOutputs['avatar']): KouboState {
  const { kind, madeFrom, avatarRef, faceId } = film;
  const { lipsync } = state.params.avatar ?? {};
  const faces = film.faces ?? (lipsync && faceId ? { ...lipsync, faceId } : lipsync);
  const params = { ...state.params, avatar: { ...state.params.avatar, route: kind, lipsync: faces } };
  if (!madeFrom) return { ...state, params };
  const { portraitImage, sourceVideo } = madeFrom;
  const isOther = sourceVideo && sourceVideo !== state.materials.sourceVideo;
  const materials = {
    ...state.materials,
    ...(portraitImage && { portraitImage }),
    ...(isOther && { sourceVideo, sourceVideoSec: undefined }),
  };
  return { ...state, params, materials, avatarRef };
}

/**
 * The patch that shows an earlier film again, with its presenter, script, voice and captions; nothing while another is
 * being made.
 */
export function restoreAvatarFromHistory(now: KouboState, entryId: string): KouboPatch | undefined {
  const state = withCaptionsKept(now);
  const entry = state.avatarHistory?.find(({ id }) => id === entryId);
  if (!entry || !canRestoreSpoken(state)) return undefined;
  const { id: _id, fingerprint, createdAt: _createdAt, ...output } = entry;
  const { spoken } = output;
  const isSaid = !spoken || spoken.voice.audioUrl === state.stages.voice.output?.audioUrl;
  const said = withPresenter(isSaid ? state : replaceSpoken(state, spoken), output);
  return {
    ...said,
    stages: withStage(said.stages, 'avatar', {
      status: 'done',
      fingerprint,
      error: undefined,
      // Another take that is paid for keeps its task, and can still be had.
      ...(fingerprint !== said.stages.avatar.fingerprint && { taskId: undefined }),
      updatedAt: Date.now(),
      output,
    }),
  };
}
