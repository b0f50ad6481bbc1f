import { clearedFields, primaryMediaFields } from '@/canvas/model/nodeFields';
import { patchData } from '@/canvas/model/patchData';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { NodePatch, NodeWorkKind } from './records';

/** What a run, an import or an edit has written to a node that wasn't there for it, or was read-only. */
export interface NodeWrite {
  /** Node data to set. A key with dots reaches into a field, and a field given as undefined is removed. */
  patch: Readonly<Record<string, unknown>>;
  /** When its run or import was started; for anything else, when it came. A node that was started later doesn't take it. */
  startedAt: number;
  /**
   * The media that it stands in for. A node that shows its result already takes a better one, a file in place of a link
   * for example, only while it still holds these.
   */
  held?: HeldMedia;
}

type HeldMedia = Readonly<Record<string, unknown>>;

const mediaFields = [...primaryMediaFields, 'images'];

/** The media in those fields that a patch sets. */
export const heldMedia = (data: CanvasNodeData, patch: NodeWrite['patch']): HeldMedia =>
  Object.fromEntries(mediaFields.filter(field => field in patch).map(field => [field, data[field]]));

/** Saving closes up the empty slots of a list. */
const mediumText = (value: unknown) =>
  Array.isArray(value) ? value.filter(Boolean).join('\n') : (value ?? '');

const isHeld = (data: CanvasNodeData, held: HeldMedia) =>
  Object.entries(held).every(([field, value]) => mediumText(data[field]) === mediumText(value));

/** Whether a node still waits for what was started, or has come, at this time. */
export function isMissedWriteTarget(data: CanvasNodeData, startedAt: number): boolean {
  const { status, slotsPending = false, loadingStartedAt = 0 } = data;
  return (status === 'loading' || status === 'error' || slotsPending) && loadingStartedAt <= startedAt;
}

const doneFields = clearedFields('working', 'error');

/** Whatever is written to nodes without a workbench of its own: the results of runs above all. */
export const nodeWrites: NodeWorkKind<NodeWrite> = {
  name: 'node.write',
  reachesCopies: ({ loadingStartedAt = 0 }, { startedAt }) => loadingStartedAt === startedAt,
  merge(data, { patch, startedAt, held }): NodePatch | undefined {
    const isSameRun = (data.loadingStartedAt ?? 0) === startedAt;
    const takesIt = isMissedWriteTarget(data, startedAt) || (held && isSameRun && isHeld(data, held));
    if (!takesIt) return undefined;
    const whole = { ...(patch.status === 'success' && doneFields), ...patch };
    const merged = patchData(data, whole);
    const fields = new Set(Object.keys(whole).map(key => key.replace(/\..*/s, '')));
    return Object.fromEntries([...fields].map(field => [field, merged[field]]));
  },
};
