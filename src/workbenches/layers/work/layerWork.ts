import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import type { OrderRun } from '@/orders/run';
import { orderBook } from '@/orders/services';
import {
  changeWorkbench,
  findNodeWork,
  type NodeWorkKind,
  type NodeWorkTools,
  type RunningNodeWork,
  startNodeWork,
} from '@/projects/nodeWork';
import { layerHistoryStore } from '../stack/history';
import type { LayerStack } from '../stack/records';
import { awaitsPictures, layersNodeData, readLayerStack } from '../stack/stack';
import { type LayerEdit, readLayerEdit, workOn } from './layerEdit';
import { endedNodeData, type LayerOutcome, landOutcome } from './outcomes';

/** All runs of a node share this part, so that it is split or edited by one at a time. */
const part = 'run';

/** Each node's layers from before its run, by the run's id: a run is one step of the node's history. */
const stacksBefore = new Map<string, LayerStack>();

/** The node's record of its edit after an outcome. A failed edit stays there until the user dismisses the message. */
function nextEdit(data: CanvasNodeData, outcome: LayerOutcome): { layerEdit?: LayerEdit } {
  const edit = readLayerEdit(data);
  if (outcome.step === 'painted' && edit) return { layerEdit: { ...edit, paintedImage: outcome.image } };
  if (outcome.step === 'edit') return { layerEdit: undefined };
  return outcome.step === 'editFailed' ? failedEdit(data, outcome) : {};
}

/** The record of a failed edit. Without a reason there is no message, or the user has dismissed it. */
export function failedEdit(
  data: CanvasNodeData,
  { keepsPainting, reason: failure }: Omit<Extract<LayerOutcome, { step: 'editFailed' }>, 'step'>,
): { layerEdit?: LayerEdit } {
  const edit = readLayerEdit(data);
  const paintedImage = keepsPainting ? edit?.paintedImage : undefined;
  if (!edit || (!failure && !paintedImage)) return { layerEdit: undefined };
  return { layerEdit: withoutUndefined({ ...edit, paintedImage, failure, atWork: undefined }) };
}

export const layerWork: NodeWorkKind<LayerOutcome> = {
  name: 'layers',

  merge(data, outcome) {
    const stack = readLayerStack(data);
    if (!stack) return undefined;
    const next = landOutcome(stack, outcome);
    if (outcome.step === 'end') return endedNodeData(next);
    return { ...layersNodeData(next), ...nextEdit(data, outcome) };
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
    const edit = readLayerEdit(data);
    // The edit belongs to the node that this one was copied from.
    if (edit?.atWork && edit.atWork !== workOn(nodeId)) return failedEdit(data, { keepsPainting: true });
    if (edit?.atWork || stack.status === 'splitting' || awaitsPictures(stack))
      void import('../goOn').then(({ goOnWithLayers }) => goOnWithLayers(nodeId));
    return undefined;
  },
};

/**
 * A run as its steps see it. `stack` is the node's content including the run's outcomes, also while the project is
 * closed and they wait.
 */
export interface LayerRun {
  readonly id: string;
  readonly nodeId: string;
  readonly projectId: string;
  readonly stack: LayerStack;
  readonly orders: OrderRun;
  land(outcome: LayerOutcome): Promise<void>;
}

export const isLayerNodeBusy = (nodeId: string) => findNodeWork(layerWork, { nodeId, part }) !== undefined;

/** Thrown for an answer that has arrived but is of no use: the next attempt orders anew. */
export class UselessAnswerError extends Error {}

/** Thrown when an answer's links have expired. The painting that it was made from is still usable. */
export class LostPictureError extends UselessAnswerError {}

/**
 * Does a run's paid work. An answer of no use counts as used up; after any other failure the orders stay, to go on
 * with.
 */
async function payFor(
  { projectId, nodeId, signal }: NodeWorkTools<LayerOutcome>,
  { what, isOwnKey, isResumed }: { what: string; isOwnKey?: boolean; isResumed?: boolean },
  work: (orders: OrderRun) => Promise<void>,
): Promise<void> {
  const place = { projectId, id: nodeId, part: what };
  const useless = await orderBook.during(place, { signal, isOwnKey, isResumed }, orders =>
    work(orders).catch(error => {
      if (error instanceof UselessAnswerError) return error;
      throw error;
    }),
  );
  if (useless) throw useless;
}

export const splitPart = 'split';
export const editPart = (layerId: string) => `edit:${layerId}`;

interface RunOptions {
  stack: LayerStack;
  /** The layers that an undo of this run brings back. */
  before?: LayerStack;
  isOwnKey?: boolean;
  isResumed?: boolean;
  /** Does the work. Its failure is added to the stack's errors. */
  work(run: LayerRun): Promise<void>;
  onEnd?(run: Omit<LayerRun, 'orders'>): void | Promise<void>;
}

/** Starts a split. The node gets a final status in any case. */
export function startLayerRun(
  nodeId: string,
  { stack: start, before, work, onEnd, ...payment }: RunOptions,
): RunningNodeWork {
  return startNodeWork(layerWork, { nodeId, part }, async tools => {
    let stack = start;
    const id = crypto.randomUUID();
    if (before) stacksBefore.set(id, before);
    const { projectId } = tools;
    function land(outcome: LayerOutcome) {
      stack = landOutcome(stack, outcome);
      return tools.land(outcome);
    }
    const runWith = (orders: OrderRun): LayerRun => ({
      id,
      nodeId,
      projectId,
      orders,
      get stack() {
        return stack;
      },
      land,
    });
    try {
      await payFor(tools, { what: splitPart, ...payment }, orders => work(runWith(orders)));
    } catch (error) {
      await land({ step: 'failure', text: maskSecrets(errorMessage(error)) });
      await land({ step: 'lost' });
    }
    await land({ step: 'end', runId: id });
    await onEnd?.({ id, nodeId, projectId, stack, land });
  });
}

/**
 * Starts the edit of one layer. The node keeps a record of the edit while it runs, from which a restarted studio goes
 * on. The stack's status stays.
 */
export function startLayerEditRun(
  nodeId: string,
  edit: LayerEdit,
  payment: Pick<RunOptions, 'isOwnKey' | 'isResumed'>,
  work: (
    land: LayerRun['land'],
    pay: (body: (orders: OrderRun) => Promise<void>) => Promise<void>,
  ) => Promise<void>,
): RunningNodeWork | undefined {
  if (!changeWorkbench(nodeId, () => ({ layerEdit: { ...edit, atWork: workOn(nodeId) } }))) return undefined;
  return startNodeWork(layerWork, { nodeId, part }, tools =>
    work(tools.land, body => payFor(tools, { what: editPart(edit.layerId), ...payment }, body)),
  );
}
