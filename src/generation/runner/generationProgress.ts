import { createListeners } from '@/common/listeners';
import type { GenerationPhase } from '@/models/contract/generationParams';
import { expectedDuration, formatRemainingEstimate, noteDuration } from './modelDurations';
import { resolveActualResultId } from './resultIds';

/** The progress that a node's loading view shows. */
export interface NodeProgress {
  /** 0 to 100, whole. It never goes back. */
  pct: number;
  /** The present step, when there is more to tell than the plain wait. */
  label?: string;
  /** The remaining time; left out until the model has finished once on this machine. */
  eta?: string;
}

type ProgressKind = 'image' | 'video' | 'audio' | 'text';

interface Entry {
  kind: ProgressKind;
  model?: string;
  startedAt: number;
  /** A task that was started earlier tells nothing about how long its model takes. */
  isResumed: boolean;
  stage: 'preparing' | 'sent' | 'accepted' | 'done';
  phase?: GenerationPhase;
  serverPct: number;
  label?: string;
}

const usualMs: Record<ProgressKind, number> = { image: 30_000, video: 180_000, audio: 30_000, text: 10_000 };
const tickMs = 1000;

/** Most upstreams report little or nothing, so time counts too: 80 % at the expected end, and never more than 95 %. */
function percentOf({ kind, model, startedAt, stage, serverPct }: Entry, now: number): number {
  if (stage === 'done') return 100;
  const expected = (model && expectedDuration(model)) || usualMs[kind];
  const byTime = 95 * (1 - Math.exp((-1.85 * Math.max(0, now - startedAt)) / expected));
  return Math.min(99, Math.max(byTime, serverPct));
}

function labelOf({ label, phase, stage }: Entry): string | undefined {
  if (stage === 'done') return '正在保存';
  if (label) return label;
  if (phase?.kind === 'review') return '素材审核中';
  if (phase && phase.done < phase.total) return `上传参考素材 ${phase.done}/${phase.total}`;
  return stage === 'preparing' ? '准备中' : undefined;
}

/** The progress of running generations, by result id. It stays out of the document: it changes often and is never saved. */
export function createProgressTracker(now = Date.now) {
  const nodes = new Map<string, { entries: Map<string, Entry>; shown?: NodeProgress }>();
  const listeners = createListeners();
  let _timer: ReturnType<typeof setTimeout> | undefined;

  /** Listeners hear of changes, and of the time that has passed, in one steady beat. */
  function keepTicking() {
    if (listeners.isEmpty()) return;
    _timer ??= setTimeout(() => {
      _timer = undefined;
      listeners.call();
      if (nodes.size > 0) keepTicking();
    }, tickMs);
  }

  const entryOf = (id: string) => nodes.get(resolveActualResultId(id))?.entries.get(id);

  function change(id: string, fields: Partial<Entry>) {
    const entry = entryOf(id);
    if (entry && entry.stage !== 'done') Object.assign(entry, fields);
  }

  function readNode(nodeId: string): NodeProgress | undefined {
    const node = nodes.get(nodeId);
    const entries = [...(node?.entries.values() ?? [])];
    const leading = entries.find(({ stage }) => stage !== 'done') ?? entries[0];
    if (!node || !leading) return undefined;
    const time = now();
    const mean = entries.reduce((sum, entry) => sum + percentOf(entry, time), 0) / entries.length;
    const { shown } = node;
    const pct = Math.max(Math.floor(mean), shown?.pct ?? 0);
    const label = labelOf(leading);
    const { model, stage, startedAt } = leading;
    const eta = model && stage !== 'done' ? formatRemainingEstimate(model, time - startedAt) : undefined;
    if (shown?.pct !== pct || shown.label !== label || shown.eta !== eta) node.shown = { pct, label, eta };
    return node.shown;
  }

  return {
    begin(
      id: string,
      kind: ProgressKind,
      { model, startedAt }: { model?: string; startedAt?: number } = {},
    ): void {
      const nodeId = resolveActualResultId(id);
      const entries = nodes.get(nodeId)?.entries ?? new Map<string, Entry>();
      const start = startedAt ?? now();
      const isResumed = now() - start > 5000;
      entries.set(id, { kind, model, startedAt: start, isResumed, stage: 'preparing', serverPct: 0 });
      nodes.set(nodeId, { entries });
      keepTicking();
    },
    /** The request has left. */
    markSent: (id: string): void => change(id, { stage: 'sent' }),
    /** The upstream has accepted a task. */
    markAsync: (id: string): void => change(id, { stage: 'accepted', phase: undefined }),
    setPhase: (id: string, phase: GenerationPhase): void => change(id, { phase }),
    noteServerPct(id: string, percent: number): void {
      if (percent > (entryOf(id)?.serverPct ?? 0)) change(id, { serverPct: percent, phase: undefined });
    },
    setLabel: (id: string, label: string): void => change(id, { label }),
    /** Without a model nothing is estimated, and the run's time isn't remembered. */
    setModel: (id: string, model?: string): void => change(id, { model }),
    markDone(id: string): void {
      const entry = entryOf(id);
      if (entry?.model && entry.stage !== 'done' && !entry.isResumed) {
        noteDuration(entry.model, now() - entry.startedAt);
      }
      change(id, { stage: 'done' });
    },
    drop(id: string): void {
      const nodeId = resolveActualResultId(id);
      const entries = nodes.get(nodeId)?.entries;
      if (entries?.delete(id) && entries.size === 0) nodes.delete(nodeId);
    },
    clearNode: (nodeId: string): void => void nodes.delete(nodeId),
    /** A node's progress: the same object as long as no value in it changes, and nothing for a node without a run. */
    readNode,
    subscribe(listener: () => void): () => void {
      const stop = listeners.add(listener);
      keepTicking();
      return stop;
    },
  };
}

export const generationProgress = createProgressTracker();
