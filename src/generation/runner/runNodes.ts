import type { DocumentStore } from '@/canvas/model/documentStore';
import { patchData } from '@/canvas/model/patchData';
import { settlePreviousResult } from '@/canvas/model/previousResult';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { NodeWork } from '@/projects/work/createNodeWork';
import { heldMedia, nodeWrites } from '@/projects/work/nodeWrites';
import { lockOf } from '@/projects/work/soleWork';
import type { NodePatch, UpdateNodeData } from '../records';

/** The kind of work under which ordinary runs hold their nodes, and of what they order. */
export const runKind = 'node.run';

export interface NodeCollaborators {
  document: Pick<DocumentStore, 'node' | 'subscribeNode'>;
  isReadonly(): boolean;
  /** The id of the open project. */
  projectId(): string | undefined;
  updateNodeData: UpdateNodeData;
  work: Pick<NodeWork, 'landOutcome' | 'isUpToDate' | 'projectNow'>;
  /** Holds a lock that all windows see, until it is let go. */
  holdLock(name: string): () => void;
}

interface FollowedNode {
  /** The project in which the run was started. Copies of a project share their node ids. */
  projectId: string | undefined;
  /** The node's data as last seen, with everything that was written since. */
  data: CanvasNodeData;
  /** The fields that runs have written. */
  written: Set<string>;
  /** The id of the latest outcome that was written while the node was away. */
  landedId?: string;
  followers: number;
  stop(): void;
}

/**
 * The nodes as runs see them. A run outlives its project: while the node is away, what the run writes (a task id, a
 * failure, a stored file) waits for it as any outcome of paid work does, and can be read back here.
 */
export function createRunNodes({
  document,
  isReadonly,
  projectId,
  updateNodeData,
  work,
  holdLock,
}: NodeCollaborators) {
  const followed = new Map<string, FollowedNode>();

  const shownData = (nodeId: string) => document.node(nodeId)?.data as CanvasNodeData | undefined;

  /** The project to which results for the node belong. */
  function projectOf(nodeId: string): string | undefined {
    const owner = followed.get(nodeId)?.projectId;
    return owner === undefined ? projectId() : work.projectNow(owner, nodeId);
  }

  /** The node on the canvas, if it is the one that its runs write to, with all that they have written. */
  function presentData(nodeId: string): CanvasNodeData | undefined {
    const node = followed.get(nodeId);
    const isOwn = !node || (projectOf(nodeId) === projectId() && work.isUpToDate(nodeId));
    return isOwn ? shownData(nodeId) : undefined;
  }

  /** A node's data, with all that runs wrote while it was away. */
  function read(nodeId: string): CanvasNodeData | undefined {
    const node = followed.get(nodeId);
    const data = presentData(nodeId);
    if (node && data) node.data = data;
    return node?.data ?? data;
  }

  function startFollowing(nodeId: string): FollowedNode {
    const stopFollowing = document.subscribeNode(nodeId, () => void read(nodeId));
    // Another window that opens the project must not take the run for one that was left behind.
    const letGo = holdLock(lockOf(projectId() ?? '', nodeId, runKind));
    const node: FollowedNode = {
      projectId: projectId(),
      data: shownData(nodeId) ?? {},
      written: new Set(),
      followers: 0,
      // Following keeps `data` up to date with the user's changes until he leaves the project.
      stop() {
        stopFollowing();
        letGo();
      },
    };
    followed.set(nodeId, node);
    return node;
  }

  /** A copy's own run, while a file is still on its way to the node of the original. */
  function isOtherRun({ data }: FollowedNode, nodeId: string): boolean {
    const startedAt = shownData(nodeId)?.loadingStartedAt ?? 0;
    return projectOf(nodeId) !== projectId() && startedAt > (data.loadingStartedAt ?? 0);
  }

  /** Lands all that the run has written, each time: a project that was killed may be older than its node was here. */
  function writeAway(nodeId: string, node: FollowedNode, patch: NodePatch) {
    const before = node.data;
    node.data = patchData(before, patch);
    // Saving may have closed up the slots: the choice belongs to the list that it was made in.
    if (node.written.has('images')) node.written.add('selectedImageIndex');
    const fields = Object.fromEntries([...node.written].map(field => [field, node.data[field]]));
    const { loadingStartedAt: startedAt = 0 } = before;
    const id = crypto.randomUUID();
    const replaces = node.landedId;
    node.landedId = id;
    const outcome = { patch: fields, startedAt, held: heldMedia(before, fields) };
    const place = { projectId: node.projectId ?? '', nodeId };
    void work.landOutcome(nodeWrites, place, outcome, { id, replaces });
  }

  return {
    read,
    projectOf,
    isFollowed: (nodeId: string): boolean => followed.has(nodeId),
    /** A patch that changes nothing wakes nobody. */
    write(nodeId: string, written: NodePatch): void {
      const before = read(nodeId);
      const patch = settlePreviousResult(before, written);
      const changes = Object.keys(patch).filter(key => key.includes('.') || patch[key] !== before?.[key]);
      if (changes.length === 0) return;
      const node = followed.get(nodeId);
      for (const key of changes) node?.written.add(key.replace(/\..*/s, ''));
      if (node && (isReadonly() || !presentData(nodeId))) writeAway(nodeId, node, patch);
      else updateNodeData(nodeId, patch);
    },
    /** Keeps track of a node for as long as the work takes. The work starts at once. */
    async during<Result>(nodeId: string, run: () => Promise<Result>): Promise<Result> {
      const known = followed.get(nodeId);
      if (known && isOtherRun(known, nodeId)) known.stop();
      const node = known && !isOtherRun(known, nodeId) ? known : startFollowing(nodeId);
      node.followers++;
      try {
        return await run();
      } finally {
        node.followers--;
        if (node.followers === 0) {
          node.stop();
          if (followed.get(nodeId) === node) followed.delete(nodeId);
        }
      }
    },
  };
}

export type RunNodes = ReturnType<typeof createRunNodes>;
