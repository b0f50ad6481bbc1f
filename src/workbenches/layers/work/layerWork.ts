import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { toast } from '@/kit/dialogs/toast';
import { describeUnknownOutcome } from '@/models/transport/deliveryOutcome';
import {
  changeWorkbench,
  findNodeWork,
  type NodeWorkKind,
  type RunningNodeWork,
  startNodeWork,
} from '@/projects/nodeWork';
import { layerHistoryStore } from '../stack/history';
import type { LayerStack } from '../stack/records';
import { addStackError, closeStack, layersNodeData, readLayerStack } from '../stack/stack';
import { endedNodeData, type LayerOutcome, landOutcome } from './outcomes';

/** A node is split or edited by one run at a time. */
const part = 'run';

/** What each node held when its run began, by the run's id. A run is one step of the node's history. */
const stacksBefore = new Map<string, LayerStack>();

export const layerWork: NodeWorkKind<LayerOutcome> = {
  name: 'layers',

  merge(data, outcome) {
    const stack = readLayerStack(data);
    if (!stack) return undefined;
    const next = landOutcome(stack, outcome);
    if (outcome.step === 'end') return endedNodeData(next);
    const endsEdit = outcome.step === 'edit' || outcome.step === 'editFailed';
    return { ...layersNodeData(next), ...(endsEdit && { layerEdit: undefined }) };
  },

  onLanded(nodeId, data, outcome) {
    if (outcome.step === 'edit') {
      const before = readLayerStack(data);
      if (before) layerHistoryStore.push(nodeId, before);
    }
    if (outcome.step !== 'end') return;
    const before = stacksBefore.get(outcome.runId);
    stacksBefore.delete(outcome.runId);
    if (before && before.layers !== readLayerStack(data)?.layers) layerHistoryStore.push(nodeId, before);
  },

  settle(data, { nodeId, isRunning }) {
    const stack = readLayerStack(data);
    if (!stack || isRunning(part)) return undefined;
    if (typeof data.layerEdit === 'string') {
      toast.warning(describeUnknownOutcome(`${data.layerEdit}被中断，没有收到结果`), 10_000);
      return { layerEdit: undefined };
    }
    if (stack.status !== 'splitting') return undefined;
    if (stack.arrival) {
      resumeArrival(nodeId, stack);
      return undefined;
    }
    return endedNodeData(
      closeStack(addStackError(stack, describeUnknownOutcome('拆分被中断，没有收到结果'))),
    );
  },
};

/** A run as its steps see it: also while its project is closed, `stack` is what the node holds or will hold. */
export interface LayerRun {
  readonly id: string;
  readonly nodeId: string;
  readonly projectId: string;
  readonly stack: LayerStack;
  land(outcome: LayerOutcome): Promise<void>;
}

export const isLayerNodeBusy = (nodeId: string) => findNodeWork(layerWork, { nodeId, part }) !== undefined;

interface RunOptions {
  stack: LayerStack;
  /** For the node's history: what undo brings back. */
  before?: LayerStack;
  /** A failure ends in the stack's errors. */
  work(run: LayerRun): Promise<void>;
  onEnd?(run: LayerRun): void | Promise<void>;
}

/** Starts a split: whatever becomes of it, the node ends with a final status. */
export function startLayerRun(
  nodeId: string,
  { stack: start, before, work, onEnd }: RunOptions,
): RunningNodeWork {
  return startNodeWork(layerWork, { nodeId, part }, async tools => {
    let stack = start;
    const id = crypto.randomUUID();
    if (before) stacksBefore.set(id, before);
    const run: LayerRun = {
      id,
      nodeId,
      projectId: tools.projectId,
      get stack() {
        return stack;
      },
      land(outcome) {
        stack = landOutcome(stack, outcome);
        return tools.land(outcome);
      },
    };
    try {
      await work(run);
    } catch (error) {
      await run.land({ step: 'failure', text: maskSecrets(errorMessage(error)) });
    }
    await run.land({ step: 'end', runId: id });
    await onEnd?.(run);
  });
}

/** The studio was closed while a paid answer came in: the rest is fetched now. */
function resumeArrival(nodeId: string, stack: LayerStack) {
  startLayerRun(nodeId, {
    stack,
    work: async run => (await import('../split/receive')).receiveAnswer(run),
  });
}

/**
 * Starts the edit of one layer, which leaves the stack's status alone. As long as it runs, the node names it in the
 * user's words, so that he hears of one that was cut off.
 */
export function startLayerEditRun(
  nodeId: string,
  name: string,
  work: (land: (outcome: LayerOutcome) => Promise<void>) => Promise<void>,
): RunningNodeWork | undefined {
  if (!changeWorkbench(nodeId, () => ({ layerEdit: name }))) return undefined;
  return startNodeWork(layerWork, { nodeId, part }, ({ land }) => work(land));
}
