import type { IdMap } from '@/canvas/model/copies/remapReferences';
import type { DocumentStore } from '@/canvas/model/documentStore';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { together } from '@/common/together';
import { createDelivery } from './delivery';
import type { OutcomeStore } from './outcomeStore';
import type { NodePatch, NodePlace, NodeWorkKind, NodeWorkTools, RunningNodeWork } from './records';
import { heldLocks, lockOf, runSolely, untilFree, type WorkLocks, workOfLock } from './soleWork';

const log = createLog('nodeWork');

interface Collaborators {
  document: Pick<DocumentStore, 'node' | 'nodeIds' | 'setNodes' | 'subscribe'>;
  projectId(): string | undefined;
  isReadonly(): boolean;
  /** As `isReadonly`, for a change that the user has asked for: he reads why it can't be made. */
  refusesEdits(): boolean;
  /** Hears after a project was put onto the canvas or taken off it, and when it may be written again. */
  onProjectChange(listener: () => void): () => void;
  /** Hears when another window has stored outcomes of a project. */
  onNews(listener: (projectId: string) => void): () => void;
  store: OutcomeStore;
  saveSoon(): void;
  locks?: WorkLocks;
  /** Windows tell each other on it which nodes have another project now: each may be at work for them. */
  moves?: Pick<BroadcastChannel, 'postMessage' | 'addEventListener' | 'removeEventListener'>;
}

interface Move {
  nodeIds: readonly string[];
  from: string;
  to: string;
}

interface Piece extends RunningNodeWork {
  /** In the project in which it began. */
  lock: string;
  projectId: string;
  nodeId: string;
  endsWith: NodeWorkKind<unknown>['endsWith'];
  readonly isStopped: boolean;
  /** Whether the work's node has been on the canvas. */
  wasPresent: boolean;
}

interface Waiter {
  projectId: string;
  nodeId: string;
  resolve(data: CanvasNodeData): void;
}

export function createNodeWork(collaborators: Collaborators) {
  const { document, projectId, isReadonly, refusesEdits, onProjectChange, onNews, locks, moves } =
    collaborators;
  const kinds = new Map<string, NodeWorkKind<unknown>>();
  /** This window's work. */
  const running = new Set<Piece>();
  const waiters = new Set<Waiter>();
  /** Where nodes are by now that were moved out of a project while something was on its way to them. */
  const moved = new Map<string, string>();
  const placeKey = (id: string, nodeId: string) => JSON.stringify([id, nodeId]);

  /** The project of a node that was in this one when its work began. */
  function projectNow(id: string, nodeId: string): string {
    const next = moved.get(placeKey(id, nodeId));
    return next === undefined ? id : projectNow(next, nodeId);
  }

  /** The lock of the same work in another project. */
  function lockIn(projectId: string, lock: string): string {
    const { nodeId = '', kind = '', part } = workOfLock(lock) ?? {};
    return lockOf(projectId, nodeId, kind, part);
  }
  const lockNow = ({ lock, projectId, nodeId }: Piece) => lockIn(projectNow(projectId, nodeId), lock);
  const findRunning = (lock: string) => [...running].findLast(piece => lockNow(piece) === lock);

  /** Leads this window's work for moved nodes to their new project. */
  function followMove({ nodeIds, from, to }: Move) {
    for (const nodeId of nodeIds) {
      moved.set(placeKey(from, nodeId), to);
      moved.delete(placeKey(to, nodeId));
    }
  }
  const hearMove = ({ data }: MessageEvent<Move>) => followMove(data);

  const delivery = createDelivery({ ...collaborators, kindOf: name => kinds.get(name) });

  /** The nodes that have been looked at since their project came onto the canvas. */
  let settled = new Set<string>();
  /** Other windows' locks whose end this one waits for. */
  const followed = new Set<string>();

  function wakeWaiters() {
    for (const waiter of [...waiters]) {
      const isOpen = projectNow(waiter.projectId, waiter.nodeId) === projectId();
      const node = isOpen ? delivery.writable(waiter.nodeId) : undefined;
      if (!node) continue;
      waiters.delete(waiter);
      waiter.resolve(node.data as CanvasNodeData);
    }
  }

  function settleNode(id: string, nodeId: string, held: readonly string[]) {
    const isLocked = (isMeant: (lock: string) => boolean) =>
      held.some(isMeant) || [...running].map(lockNow).some(isMeant);
    for (const kind of kinds.values()) {
      const node = delivery.writable(nodeId);
      if (!node || !kind.settle) continue;
      const isRunning = (part?: string) =>
        part === undefined
          ? isLocked(lock => {
              const work = workOfLock(lock);
              return work?.projectId === id && work.nodeId === nodeId && work.kind === kind.name;
            })
          : isLocked(lock => lock === lockOf(id, nodeId, kind.name, part));
      try {
        const patch = kind.settle(node.data as CanvasNodeData, { projectId: id, nodeId, isRunning });
        if (patch) delivery.write(node, patch);
      } catch (error) {
        log.error(`${kind.name}: 中断的工作未能收尾`, error);
      }
    }
  }

  /** Ends what these nodes show half-done and nobody works on, in this window or in another. */
  async function settle(nodeIds: readonly string[]): Promise<void> {
    const id = projectId();
    if (!id || kinds.size === 0 || nodeIds.length === 0) return;
    // In this order: work that has ended by now has stored all that it made.
    const held = await heldLocks(locks).catch((): string[] => []);
    await delivery.refresh();
    if (projectId() !== id || isReadonly()) return;
    for (const nodeId of nodeIds) settleNode(id, nodeId, held);
    for (const lock of held) if (workOfLock(lock)?.projectId === id) void follow(lock);
  }

  /** Waits for another window's work for the open project, which ends there, maybe with that window. */
  async function follow(lock: string) {
    const work = workOfLock(lock);
    if (!work || !locks || findRunning(lock) || followed.has(lock)) return;
    followed.add(lock);
    await untilFree(locks, lock).catch(() => {});
    followed.delete(lock);
    if (projectId() === work.projectId) await settle([work.nodeId]);
  }

  /** Looks which nodes have come and gone. */
  function look() {
    isLookDue = false;
    const id = projectId();
    const present = new Set(document.nodeIds);
    const come = document.nodeIds.filter(nodeId => !settled.has(nodeId));
    // An undo has brought them back: what is made for them comes here again, also from other windows.
    // A canvas that is only looked at may still be as it was before the move.
    const back = isReadonly() ? [] : come.filter(nodeId => id && moved.delete(placeKey(id, nodeId)));
    if (back.length > 0) moves?.postMessage({ nodeIds: back, from: id, to: id });
    for (const piece of running) {
      const isOpen = projectNow(piece.projectId, piece.nodeId) === id;
      const isThere = isOpen && present.has(piece.nodeId);
      const isDeleted = isOpen && piece.wasPresent && !isThere;
      piece.wasPresent ||= isThere;
      if ((piece.endsWith && isDeleted) || (piece.endsWith === 'project' && !isOpen)) piece.stop();
    }
    settled = present;
    delivery.deliver();
    wakeWaiters();
    void settle(come);
  }

  /**
   * Not at once: the change may be half made, and whoever adds a node for its work starts that in the same turn.
   */
  let isLookDue = false;
  function lookSoon() {
    if (!isLookDue) setTimeout(look);
    isLookDue = true;
  }

  function lookAtAll() {
    settled = new Set();
    lookSoon();
  }

  function startNodeWork<Outcome>(
    kind: NodeWorkKind<Outcome>,
    place: NodePlace,
    run: (tools: NodeWorkTools<Outcome>) => Promise<unknown>,
  ): RunningNodeWork {
    const owner = place.projectId ?? projectId();
    if (!owner) throw new Error('no project is open');
    const { nodeId, part } = place;
    const lock = lockOf(owner, nodeId, kind.name, part);
    const earlier = findRunning(lock);
    if (earlier && !earlier.isStopped) return earlier;

    const controller = new AbortController();
    const { signal } = controller;
    const landings: Promise<void>[] = [];

    const tools: NodeWorkTools<Outcome> = {
      projectId: owner,
      nodeId,
      signal,
      land(outcome) {
        const landing = delivery.land({ projectId: projectNow(owner, nodeId), nodeId }, kind.name, outcome);
        landings.push(landing);
        return landing;
      },
      whenPresent: () =>
        new Promise((resolve, reject) => {
          signal.throwIfAborted();
          const waiter = { projectId: owner, nodeId, resolve };
          waiters.add(waiter);
          signal.addEventListener('abort', () => {
            waiters.delete(waiter);
            reject(signal.reason);
          });
          wakeWaiters();
        }),
    };

    async function work() {
      // Earlier work that was stopped may take a moment to end.
      await earlier?.ended;
      await runSolely(locks, lock, async () => {
        try {
          signal.throwIfAborted();
          await run(tools);
        } catch (error) {
          if (!signal.aborted) log.error(`${kind.name} 失败`, error);
        }
        // All outcomes are in the store before the work counts as ended.
        await Promise.all(landings);
      });
    }

    const piece: Piece = {
      lock,
      projectId: owner,
      nodeId,
      endsWith: kind.endsWith,
      get isStopped() {
        return signal.aborted;
      },
      wasPresent: owner === projectId() && document.node(nodeId) !== undefined,
      stop: () => controller.abort(),
      ended: Promise.resolve(),
    };
    running.add(piece);
    piece.ended = work()
      .catch(error => log.error(`${kind.name} 失败`, error))
      .then(() => {
        running.delete(piece);
        if (projectId() === projectNow(owner, nodeId)) void settle([nodeId]);
      });
    return piece;
  }

  return {
    startNodeWork,

    /** The work that this window does, if it does any: for a button that stops it. */
    findNodeWork<Outcome>(kind: NodeWorkKind<Outcome>, place: NodePlace): RunningNodeWork | undefined {
      const owner = place.projectId ?? projectId();
      const piece = owner ? findRunning(lockOf(owner, place.nodeId, kind.name, place.part)) : undefined;
      return piece && !piece.isStopped ? piece : undefined;
    },

    /**
     * What the user changes in a workbench: a function of all that the node holds by then. It is no step of the canvas's
     * history. False when the node is gone, or when the project is read-only, which the user then reads.
     */
    changeWorkbench(nodeId: string, change: (data: CanvasNodeData) => NodePatch | undefined): boolean {
      const node = refusesEdits() ? undefined : delivery.writable(nodeId);
      if (!node) return false;
      const patch = change(node.data as CanvasNodeData);
      if (patch) delivery.write(node, patch);
      return true;
    },

    /** From now on outcomes of this kind reach their nodes. Answers how to withdraw it. */
    registerNodeWork<Outcome>(kind: NodeWorkKind<Outcome>): () => void {
      kinds.set(kind.name, kind as NodeWorkKind<unknown>);
      // A project may have been opened before.
      lookAtAll();
      return () => void kinds.delete(kind.name);
    },

    /** For work that is run elsewhere. Each outcome reaches its node as those of `startNodeWork` do. */
    landOutcome: <Outcome>(
      kind: NodeWorkKind<Outcome>,
      { projectId: id, nodeId }: { projectId: string; nodeId: string },
      outcome: Outcome,
      options?: { id?: string; replaces?: string },
    ): Promise<void> =>
      delivery.land({ projectId: projectNow(id, nodeId), nodeId }, kind.name, outcome, options),

    projectNow,

    /**
     * These nodes are in another project now, under these ids: what is made for them follows, and what waits. Who has got
     * another id had nothing under way.
     */
    async moveNodes(ids: IdMap, from: string, to: string): Promise<void> {
      const nodeIds = [...ids.keys()].filter(id => ids.get(id) === id);
      const move = { nodeIds, from, to };
      followMove(move);
      moves?.postMessage(move);
      for (const lock of locks ? await heldLocks(locks) : []) {
        const work = workOfLock(lock);
        if (work?.projectId !== from || !nodeIds.includes(work.nodeId)) continue;
        // A window that opens the other project must not take this for work that was left behind.
        void locks?.request(lockIn(to, lock), { mode: 'shared' }, () => untilFree(locks, lock));
      }
      for (const entry of await collaborators.store.all()) {
        const nodeId = entry.projectId === from && ids.get(entry.nodeId);
        if (nodeId) await collaborators.store.put({ ...entry, projectId: to, nodeId });
      }
      await delivery.refresh();
    },

    isUpToDate: delivery.isUpToDate,

    /** Looks anew at what the nodes show half-done. */
    lookAgain: lookAtAll,

    /** Answers when the open project has all that waited for it. */
    async whenDelivered(): Promise<void> {
      do await delivery.refresh();
      while (projectId() && !delivery.isReady());
    },

    /** A project was deleted for good: its work ends, and what waits for it goes. */
    async forgetProject(id: string): Promise<void> {
      for (const piece of running) if (projectNow(piece.projectId, piece.nodeId) === id) piece.stop();
      const waiting = await collaborators.store.all();
      await collaborators.store.remove(
        waiting.filter(({ projectId: owner }) => owner === id).map(entry => entry.id),
      );
    },

    /** For whoever stores projects: this one has been stored with these nodes. */
    confirmSaved: (savedId: string, nodes: readonly CanvasNode[]) => delivery.confirm(savedId, nodes),

    /** Answers how to stop. */
    start(): () => void {
      const reopen = () => {
        void delivery.refresh();
        lookAtAll();
      };
      reopen();
      moves?.addEventListener('message', hearMove);
      return together(
        () => moves?.removeEventListener('message', hearMove),
        document.subscribe('nodeIds', lookSoon),
        onProjectChange(reopen),
        onNews(id => {
          if (id === projectId()) void delivery.refresh();
        }),
      );
    },
  };
}

export type NodeWork = ReturnType<typeof createNodeWork>;
