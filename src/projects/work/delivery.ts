import type { DocumentStore } from '@/canvas/model/documentStore';
import { noteOwnWrite } from '@/canvas/model/history/ownWrites';
import { mapList } from '@/canvas/model/lists';
import { withData } from '@/canvas/model/nodeData';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { createSerialQueue, withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import type { OutcomeStore, WaitingOutcome } from './outcomeStore';
import type { NodePatch, NodeWorkKind } from './records';

const log = createLog('nodeWork');

/** A node that was deleted for good never takes its outcomes. */
const keptWithoutNodeMs = 30 * 24 * 60 * 60 * 1000;
const keptMarks = 10;
/** How long a read may take: a database that hangs must not hold up the open project's runs, which write through here. */
const readMs = 10_000;

interface Collaborators {
  document: Pick<DocumentStore, 'node' | 'setNodes'>;
  /** The project whose canvas the document holds. */
  projectId(): string | undefined;
  isReadonly(): boolean;
  kindOf(name: string): NodeWorkKind<unknown> | undefined;
  store: OutcomeStore;
  /** Something has reached a node that must not wait for the next change to be saved. */
  saveSoon(): void;
}

const landedIn = ({ landedWork }: CanvasNodeData): string[] => (Array.isArray(landedWork) ? landedWork : []);

/**
 * Brings outcomes to their nodes. Each is stored first and leaves the store when its project has been saved with it. A
 * node names the outcomes that it holds, so that after a crash in between none comes twice.
 */
export function createDelivery({ document, projectId, isReadonly, kindOf, store, saveSoon }: Collaborators) {
  /** Whose outcomes are at hand. The open project may be another one for a moment. */
  let loadedId: string | undefined;
  let isLoaded = false;
  let waiting = new Map<string, WaitingOutcome>();
  /** A read of the store that was under way must not bring these back. */
  const done = new Set<string>();
  let lastAt = 0;

  /** The node, if it may be written now. */
  function writable(nodeId: string): CanvasNode | undefined {
    const node = isReadonly() || !projectId() ? undefined : document.node(nodeId);
    return node?.type === 'group' ? undefined : node;
  }

  /** Writes to a node; a patch that changes nothing leaves it as it is. */
  function write(node: CanvasNode, patch: NodePatch): void {
    if (Object.entries(patch).every(([field, value]) => Object.is(node.data[field], value))) return;
    const { data } = withData(node, patch);
    noteOwnWrite(node.id, node.data, data);
    document.setNodes(nodes =>
      mapList(nodes, item => (item.id === node.id ? ({ ...item, data } as CanvasNode) : item)),
    );
  }

  const isLent = ({ projectId: owner }: WaitingOutcome) => owner !== '' && owner !== loadedId;

  /** Whether an outcome is for the project that is loaded, or for a copy of its own. */
  const concerns = (entry: WaitingOutcome) =>
    !isLent(entry) ||
    (kindOf(entry.kind)?.reachesCopies !== undefined && document.node(entry.nodeId) !== undefined);

  function finish(outcomes: readonly WaitingOutcome[]) {
    // Outcomes that a copy was lent stay for the project that they are meant for.
    const own = outcomes.filter(entry => !isLent(entry));
    if (own.length === 0) return;
    for (const { id } of own) {
      waiting.delete(id);
      done.add(id);
    }
    store
      .remove(own.map(({ id }) => id))
      .catch(error => log.warn('已送达的结果未能从等待列表移除，下次打开时再试', error));
  }

  /** True when the node holds it now and hasn't before. */
  function deliverOne(entry: WaitingOutcome): boolean {
    const node = writable(entry.nodeId);
    const kind = kindOf(entry.kind);
    if (!node || !kind) return false;
    const data = node.data as CanvasNodeData;
    const landed = landedIn(data);
    if (landed.includes(entry.id)) return false;
    if (isLent(entry) && !kind.reachesCopies?.(data, entry.outcome)) return false;
    const patch = kind.merge(data, entry.outcome);
    if (!patch) {
      finish([entry]);
      return false;
    }
    // Another window may still be removing the latest outcomes, so their marks stay.
    const named = landed.filter((id, index) => waiting.has(id) || index >= landed.length - keptMarks);
    write(node, { ...patch, landedWork: [...named, entry.id] });
    kind.onLanded?.(entry.nodeId, data, entry.outcome);
    return true;
  }

  function deliver(): void {
    if (!isLoaded || loadedId !== projectId() || waiting.size === 0) return;
    let hasChanged = false;
    for (const entry of [...waiting.values()].sort((a, b) => a.at - b.at)) {
      try {
        hasChanged = deliverOne(entry) || hasChanged;
      } catch (error) {
        log.error(`结果未能写入节点（${entry.kind}）`, error);
      }
    }
    if (hasChanged) saveSoon();
  }

  async function read(): Promise<void> {
    const id = projectId();
    if (id !== loadedId) {
      loadedId = id;
      isLoaded = false;
      waiting = new Map();
    }
    if (!id) return;
    const known = new Set(waiting.keys());
    let found: WaitingOutcome[];
    try {
      found = (await withTimeout(store.all(), readMs, '数据库没有回应', () => void refresh())).filter(
        concerns,
      );
    } catch (error) {
      log.error('等待中的结果读取失败', error);
      found = [...waiting.values()];
    }
    if (loadedId !== id || projectId() !== id) return;
    // Another window may have delivered some outcomes; others have come during the read.
    const fresh = [...waiting.values()].filter(entry => !known.has(entry.id));
    waiting = new Map(
      [...found, ...fresh].filter(entry => !done.has(entry.id)).map(entry => [entry.id, entry]),
    );
    isLoaded = true;
    deliver();
    const oldest = Date.now() - keptWithoutNodeMs;
    if (!isReadonly()) finish(found.filter(({ nodeId, at }) => at < oldest && !document.node(nodeId)));
  }

  const inTurn = createSerialQueue();
  /** Reads what waits for the open project: when it opens, and when another window has something for it. */
  const refresh = (): Promise<void> => inTurn('refresh', read);

  return {
    writable,
    write,
    deliver,

    refresh,

    /** Whether all that waits for the open project is at hand. */
    isReady: () => isLoaded && loadedId === projectId(),

    /** Whether the node has all that has come for it. */
    isUpToDate(nodeId: string): boolean {
      if (!projectId()) return true;
      if (!isLoaded || loadedId !== projectId()) return false;
      const data = document.node(nodeId)?.data as CanvasNodeData | undefined;
      const landed = new Set(data && landedIn(data));
      return ![...waiting.values()].some(
        entry => entry.nodeId === nodeId && !isLent(entry) && !landed.has(entry.id),
      );
    },

    /**
     * Answers when a crash can't lose the outcome any more. An earlier one that says no more than this one may go: its id
     * is `replaces`.
     */
    async land(
      place: { projectId: string; nodeId: string },
      kind: string,
      outcome: unknown,
      { id = crypto.randomUUID() as string, replaces = '' } = {},
    ): Promise<void> {
      // Several may come within a millisecond.
      lastAt = Math.max(Date.now(), lastAt + 0.001);
      const { nodeId } = place;
      const entry: WaitingOutcome = {
        id,
        projectId: place.projectId,
        nodeId,
        kind,
        outcome,
        at: lastAt,
      };
      const stored = store.put(entry);
      if (replaces) {
        waiting.delete(replaces);
        done.add(replaces);
      }
      if (concerns(entry)) {
        waiting.set(entry.id, entry);
        deliver();
      }
      await stored;
      if (replaces) await store.remove([replaces]).catch(error => log.warn('旧的结果未能移除', error));
    },

    /** A project has been stored with these nodes. */
    confirm(savedId: string, nodes: readonly CanvasNode[]): void {
      if (savedId !== loadedId || waiting.size === 0) return;
      const held = new Set(nodes.flatMap(node => landedIn(node.data as CanvasNodeData)));
      finish([...waiting.values()].filter(({ id }) => held.has(id)));
    },
  };
}
