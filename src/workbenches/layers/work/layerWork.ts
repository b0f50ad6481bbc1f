import { withoutUndefined } from '@/canvas/model/nodeData';
import { onCanvasInstalled } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { toast } from '@/kit/dialogs/toast';
import { describeUnknownOutcome } from '@/models/transport/failure';
import {
  changeWorkbench,
  findNodeWork,
  type NodeWorkKind,
  type RunningNodeWork,
  startNodeWork,
} from '@/projects/nodeWork';
import { LatePictureError } from '../split/pictures';
import { layerStackOf } from '../stack/changeLayers';
import { layerHistoryStore } from '../stack/history';
import type { LayerStack } from '../stack/records';
import { addStackError, awaitsPictures, closeStack, layersNodeData, readLayerStack } from '../stack/stack';
import { type LayerEdit, readLayerEdit, workOn } from './layerEdit';
import { endedNodeData, type LayerOutcome, landOutcome } from './outcomes';

/** A node is split or edited by one run at a time. */
const part = 'run';

/** What each node held when its run began, by the run's id. A run is one step of the node's history. */
const stacksBefore = new Map<string, LayerStack>();

/** What becomes of the node's record of an edit. */
function nextEdit(data: CanvasNodeData, outcome: LayerOutcome): { layerEdit?: LayerEdit } {
  const edit = readLayerEdit(data);
  if (outcome.step === 'painted' && edit) return { layerEdit: { ...edit, paintedImage: outcome.image } };
  if (outcome.step === 'editFailed' && outcome.keepsPainting && edit?.paintedImage)
    return { layerEdit: withoutUndefined({ ...edit, atWork: undefined }) };
  return outcome.step === 'edit' || outcome.step === 'editFailed' ? { layerEdit: undefined } : {};
}

const tellInterrupted = ({ name, paintedImage }: LayerEdit) =>
  toast.warning(
    paintedImage
      ? `${name}在抠图时被中断。画好的图已保存，再次提交会接着做`
      : describeUnknownOutcome(`${name}被中断，没有收到结果`),
    10_000,
  );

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
    if (edit?.atWork) {
      if (edit.atWork === workOn(nodeId)) tellInterrupted(edit);
      return { layerEdit: edit.paintedImage ? withoutUndefined({ ...edit, atWork: undefined }) : undefined };
    }
    if (awaitsPictures(stack)) {
      if (!putOff.has(nodeId)) fetchAgain(nodeId);
      return undefined;
    }
    if (stack.status !== 'splitting') return undefined;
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
      if (!(error instanceof LatePictureError)) await run.land({ step: 'lost' });
    }
    if (awaitsPictures(stack)) putOff.add(nodeId);
    await run.land({ step: 'end', runId: id });
    await onEnd?.(run);
  });
}

/** Nodes whose pictures didn't come: they are asked for when the network is back, or the project is opened again. */
const putOff = new Set<string>();
onCanvasInstalled(() => putOff.clear());

/** Fetches what is paid for and isn't there: the studio was closed meanwhile, or the network failed. */
export function fetchAgain(nodeId: string): void {
  const stack = layerStackOf(nodeId);
  if (!stack || isLayerNodeBusy(nodeId)) return;
  startLayerRun(nodeId, {
    stack,
    async work(run) {
      if (stack.status !== 'splitting') await run.land({ step: 'again' });
      await (await import('../split/receive')).receiveAnswer(run);
    },
  });
}

/** Answers how to stop. */
export function fetchWhenOnline(): () => void {
  function fetchAll() {
    for (const nodeId of putOff) fetchAgain(nodeId);
    putOff.clear();
  }
  window.addEventListener('online', fetchAll);
  return () => window.removeEventListener('online', fetchAll);
}

/**
 * Starts the edit of one layer, which leaves the stack's status alone. As long as it runs, the node holds its record, so
 * that the user hears of one that was cut off.
 */
export function startLayerEditRun(
  nodeId: string,
  edit: LayerEdit,
  work: (land: (outcome: LayerOutcome) => Promise<void>) => Promise<void>,
): RunningNodeWork | undefined {
  if (!changeWorkbench(nodeId, () => ({ layerEdit: { ...edit, atWork: workOn(nodeId) } }))) return undefined;
  return startNodeWork(layerWork, { nodeId, part }, ({ land }) => work(land));
}
