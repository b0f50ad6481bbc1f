import { replaceSpoken } from '../../model/spoken';
import { type KouboPatch, withStage } from '../../model/state';
import type { KouboAvatarHistoryEntry, KouboState } from '../../records';

const keptFilms = 10;

/** The films of the presenter with the present one, the newest first. */
export function withAvatarInHistory({
  stages: { avatar },
  avatarHistory,
}: Pick<KouboState, 'stages' | 'avatarHistory'>): KouboAvatarHistoryEntry[] | undefined {
  const { output, status, fingerprint, updatedAt } = avatar;
  const isKept = avatarHistory?.some(({ videoUrl }) => videoUrl === output?.videoUrl);
  if (!output?.videoUrl || isKept || (status !== 'done' && status !== 'stale')) return avatarHistory;
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
  const entry = { ...output, id: `avatar-${updatedAt}-${random}`, fingerprint, createdAt: updatedAt };
  return [entry, ...(avatarHistory ?? [])].slice(0, keptFilms);
}

/** A restored film brings script, voice and captions along, which can't be replaced while they are being made. */
export const canRestoreAvatar = ({ stages }: Pick<KouboState, 'stages'>): boolean =>
  (['script', 'voice', 'avatar', 'subtitle'] as const).every(name => stages[name].status !== 'running');

/**
 * The patch that shows an earlier film again, with its script, voice and captions; nothing while another is being made.
 * If its other inputs have changed since, it turns stale.
 */
export function restoreAvatarFromHistory(
  state: KouboState,
  entryId: string,
  now = Date.now(),
): KouboPatch | undefined {
  const entry = state.avatarHistory?.find(({ id }) => id === entryId);
  if (!entry || !canRestoreAvatar(state)) return undefined;
  const { id: _id, fingerprint, createdAt: _createdAt, ...output } = entry;
  const { spoken } = output;
  const isSaid = !spoken || spoken.voice.audioUrl === state.stages.voice.output?.audioUrl;
  const said = isSaid ? state : replaceSpoken(state, spoken);
  const { materials, params, stages, avatarHistory, spokenAside } = said;
  const { lipsync } = params.avatar ?? {};
  const faces = lipsync && output.faceId ? { ...lipsync, faceId: output.faceId } : lipsync;
  return {
    materials,
    avatarHistory,
    spokenAside,
    params: { ...params, avatar: { ...params.avatar, route: output.kind, lipsync: faces } },
    stages: withStage(stages, 'avatar', {
      status: 'done',
      fingerprint,
      error: undefined,
      // Another take that is paid for keeps its task, and can still be had.
      ...(fingerprint !== stages.avatar.fingerprint && { taskId: undefined }),
      updatedAt: now,
      output,
    }),
  };
}
