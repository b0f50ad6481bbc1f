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

/** A node is split or edited by one run at a time. */
const part = 'run';

/** What each node held when its run began, by the run's id. A run is one step of the node's history. */
const stacksBefore = new Map<string, LayerStack>();

/** What becomes of the node's record of an edit. One that has failed says so until the user puts it away. */
function nextEdit(data: CanvasNodeData, outcome: LayerOutcome): { layerEdit?: LayerEdit } {
  const edit = readLayerEdit(data);
  if (outcome.step === 'painted' && edit) return { layerEdit: { ...edit, paintedImage: outcome.image } };
  if (outcome.step === 'edit') return { layerEdit: undefined };
  return outcome.step === 'editFailed' ? failedEdit(data, outcome) : {};
}

/** Without a reason the user has nothing to read, or has read it. */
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
    // A copy has nothing to do with it.
    if (edit?.atWork && edit.atWork !== workOn(nodeId)) return failedEdit(data, { keepsPainting: true });
    if (edit?.atWork || stack.status === 'splitting' || awaitsPictures(stack))
      void import('../goOn').then(({ goOnWithLayers }) => goOnWithLayers(nodeId));
    return undefined;
  },
};

/** A run as its steps see it: also while its project is closed, `stack` is what the node holds or will hold. */
export interface LayerRun {
  readonly id: string;
  readonly nodeId: string;
  readonly projectId: string;
  readonly stack: LayerStack;
  readonly orders: OrderRun;
  land(outcome: LayerOutcome): Promise<void>;
}

export const isLayerNodeBusy = (nodeId: string) => findNodeWork(layerWork, { nodeId, part }) !== undefined;

/** What was made is there and of no use: whoever tries again orders anew. */
export class UselessAnswerError extends Error {}

/** The answer's links lead nowhere any more. What it was made from is as good as before. */
export class LostPictureError extends UselessAnswerError {}

/** Pays for what a run makes. An answer that is of no use is used up, and after any other failure it is there to go on with. */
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
  /** For the node's history: what undo brings back. */
  before?: LayerStack;
  isOwnKey?: boolean;
  isResumed?: boolean;
  /** A failure ends in the stack's errors. */
  work(run: LayerRun): Promise<void>;
  onEnd?(run: Omit<LayerRun, 'orders'>): void | Promise<void>;
}

/** Starts a split: whatever becomes of it, the node ends with a final status. */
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
 * Starts the edit of one layer, which leaves the stack's status alone. As long as it runs, the node holds its record: a
 * studio that was closed meanwhile goes on from that.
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
