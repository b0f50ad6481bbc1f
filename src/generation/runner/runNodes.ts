import type { DocumentStore } from '@/canvas/model/documentStore';
import { isFinishedResult } from '@/canvas/model/nodeUpdates';
import { patchData } from '@/canvas/model/patchData';
import { settlePreviousResult } from '@/canvas/model/previousResult';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { MissedWriteJournal } from '@/storage/missedWrites/missedWriteJournal';
import type { NodePatch, UpdateNodeData } from '../records';

interface Collaborators {
  document: Pick<DocumentStore, 'node' | 'subscribeNode'>;
  isReadonly(): boolean;
  projectId(): string | undefined;
  /** Writes into the open document. For any other node it keeps a finished result until the next start. */
  updateNodeData: UpdateNodeData;
  journal: Pick<MissedWriteJournal, 'recordMissedWrite'>;
  /** Something has reached a node that must not wait for the next change to be saved. */
  saveSoon(): void;
}

interface FollowedNode {
  /** Where its last run was started. */
  projectId: string | undefined;
  /** As last seen, with everything that was written since. */
  data: CanvasNodeData;
  /** The fields that runs have written. */
  written: Set<string>;
  /** The node has left the canvas, with its project or by deletion, and has not had these fields since. */
  isBehind: boolean;
  followers: number;
  stop(): void;
}

const isEmbedded = (value: unknown) => typeof value === 'string' && value.startsWith('data:');

/** The journal lies in the settings store, which has no room for pictures. They follow once they are files. */
function withoutEmbeddedMedia(fields: NodePatch): NodePatch {
  const entries = Object.entries(fields).filter(([, value]) => !isEmbedded(value));
  const slots = (value: unknown) =>
    Array.isArray(value) ? value.map(item => (isEmbedded(item) ? '' : item)) : value;
  return Object.fromEntries(entries.map(([field, value]) => [field, slots(value)]));
}

/**
 * The nodes as runs see them. A run outlives its project: while the node is away, what the run writes (a task id, a
 * failure, a stored file) is kept here and can be read back, and the node gets it when it returns.
 */
export function createRunNodes({
  document,
  isReadonly,
  projectId,
  updateNodeData,
  journal,
  saveSoon,
}: Collaborators) {
  const followed = new Map<string, FollowedNode>();

  const shownData = (nodeId: string) => document.node(nodeId)?.data as CanvasNodeData | undefined;
  /** Copies of a project share their node ids. One that waits for this run, or for a later one, takes the node's place. */
  function showsNamesake(nodeId: string): boolean {
    const [node, shown] = [followed.get(nodeId), shownData(nodeId)];
    if (!node || !shown || node.projectId === projectId()) return false;
    return shown.status !== 'loading' || (shown.loadingStartedAt ?? 0) < (node.data.loadingStartedAt ?? 0);
  }
  const writable = (nodeId: string) =>
    isReadonly() || showsNamesake(nodeId) ? undefined : shownData(nodeId);
  const writtenFields = ({ data, written }: FollowedNode) =>
    Object.fromEntries([...written].map(field => [field, data[field]]));

  /** Brings a node and its record up to date with each other. */
  function sync(nodeId: string) {
    const node = followed.get(nodeId);
    if (!node) return;
    const shown = writable(nodeId);
    if (!shown) node.isBehind = node.written.size > 0;
    else if (node.isBehind) {
      node.isBehind = false;
      const wasStartedAgain = (shown.loadingStartedAt ?? 0) > (node.data.loadingStartedAt ?? Infinity);
      // Saving may have closed up the slots: the choice belongs to the list that it was made in.
      if (node.written.has('images')) node.written.add('selectedImageIndex');
      if (wasStartedAgain) node.written.clear();
      else updateNodeData(nodeId, writtenFields(node));
      saveSoon();
    }
    if (shown) Object.assign(node, { data: shownData(nodeId), projectId: projectId() });
    if (node.followers > 0 || node.isBehind) return;
    node.stop();
    followed.delete(nodeId);
  }

  function startFollowing(nodeId: string): FollowedNode {
    // A node returns in the middle of a change of the document, which is no moment to make another one.
    const onChange = () => (node.isBehind ? queueMicrotask(() => sync(nodeId)) : sync(nodeId));
    const data = shownData(nodeId) ?? {};
    const stop = document.subscribeNode(nodeId, onChange);
    const node: FollowedNode = {
      projectId: projectId(),
      data,
      written: new Set(),
      isBehind: false,
      followers: 0,
      stop,
    };
    followed.set(nodeId, node);
    return node;
  }

  function read(nodeId: string): CanvasNodeData | undefined {
    sync(nodeId);
    return followed.get(nodeId)?.data ?? shownData(nodeId);
  }

  function write(nodeId: string, written: NodePatch): void {
    const before = read(nodeId);
    const patch = settlePreviousResult(before, written);
    const changes = Object.keys(patch).filter(key => key.includes('.') || patch[key] !== before?.[key]);
    if (changes.length === 0) return;
    const node = followed.get(nodeId);
    for (const key of changes) node?.written.add(key.replace(/\..*/s, ''));
    if (!node || writable(nodeId)) {
      updateNodeData(nodeId, patch);
      return;
    }
    node.data = patchData(node.data, patch);
    node.isBehind = true;
    // A finished result is to outlive this page too.
    const result = { ...withoutEmbeddedMedia(writtenFields(node)), status: node.data.status };
    if (isFinishedResult(result)) journal.recordMissedWrite(nodeId, result, node.projectId);
  }

  return {
    read,
    /** What is written to the node now doesn't reach its project. */
    isAway: (nodeId: string): boolean => !writable(nodeId),
    /** A patch that changes nothing wakes nobody. */
    write,
    /** Keeps track of a node for as long as the work takes. The work starts at once. */
    async during<Result>(nodeId: string, work: () => Promise<Result>): Promise<Result> {
      const node = followed.get(nodeId) ?? startFollowing(nodeId);
      node.followers++;
      try {
        return await work();
      } finally {
        node.followers--;
        sync(nodeId);
      }
    },
    /** For when a project has been opened, or may be written again. */
    catchUp(): void {
      for (const nodeId of [...followed.keys()]) sync(nodeId);
    },
  };
}

export type RunNodes = ReturnType<typeof createRunNodes>;
