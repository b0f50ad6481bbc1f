import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { historiesAfter } from '../model/history';
import type { KouboPatch } from '../model/state';
import type {
  KouboFaces,
  KouboSegment,
  KouboSegmentLedger,
  KouboStage,
  KouboStageName,
  KouboState,
} from '../records';

/** Fields of a record with their new values; null takes one away, and survives being stored. */
type Changes<Fields> = { [Field in keyof Fields]?: Fields[Field] | null };

/**
 * A run's message to its production: plain data, since it may land days later. Only the fields that it names change,
 * so that stages that run at the same time don't undo each other.
 */
export interface KouboOutcome<Name extends KouboStageName = KouboStageName> {
  stage?: Name;
  write?: Changes<KouboStage<Name>>;
  /** One piece of a long voice, in the ledger that was made for that voice. */
  segment?: Pick<KouboSegment, 'index'> & Changes<Omit<KouboSegment, 'index'>>;
  /** Faces of a presenter's film. */
  faces?: KouboFaces;
  /** The search for faces that the lip-sync doesn't know any more: they have to be looked for anew. */
  expiredSession?: string;
}

const changed = <Fields extends { taskId?: string }>(fields: Fields, changes: Changes<Fields>): Fields =>
  withoutUndefined({
    ...fields,
    ...('taskId' in changes && { lastTaskId: fields.taskId }),
    ...Object.fromEntries(Object.entries(changes).map(([field, value]) => [field, value ?? undefined])),
  });

const withSegment = (
  ledger: KouboSegmentLedger,
  { index, ...changes }: NonNullable<KouboOutcome['segment']>,
): KouboSegmentLedger => ({
  ...ledger,
  segments: mapList(ledger.segments, segment =>
    segment.index === index ? changed(segment, changes) : segment,
  ),
});

/** The changes that an outcome makes to the production as it is by then. */
export function mergeKouboOutcome(
  state: KouboState,
  { stage, write, segment, faces, expiredSession }: KouboOutcome,
): KouboPatch {
  const patch: KouboPatch = {};
  if (faces && faces.identifiedFor === state.materials.sourceVideo) {
    patch.params = { ...state.params, avatar: { ...state.params.avatar, lipsync: faces } };
  }
  if (expiredSession && state.params.avatar?.lipsync?.sessionId === expiredSession) {
    patch.params = { ...state.params, avatar: { ...state.params.avatar, lipsync: undefined } };
  }
  if (!stage) return patch;
  const before = state.stages[stage];
  let after = changed(before, write ?? {}) as KouboStage;
  if (segment && after.segments) after = { ...after, segments: withSegment(after.segments, segment) };
  patch.stages = { ...state.stages, [stage]: after };
  return write?.output ? { ...patch, ...historiesAfter(state, patch.stages, stage) } : patch;
}
