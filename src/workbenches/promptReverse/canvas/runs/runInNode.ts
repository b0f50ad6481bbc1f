import type { CanvasNodeData } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { buildNodeErrorState } from '@/generation/results/errors';
import { toast } from '@/kit/dialogs/toast';
import { orderBook } from '@/orders/services';
import { settleTaskTelemetry, startTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { startNodeWork } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { updateNodeData } from '@/projects/services';
import type { Orders } from '../../asking/orderAnswer';
import { reverseFailureText } from '../../asking/reverseError';
import { type ReverseOutcome, reverseWork } from './reverseWork';

export interface RunTools {
  projectId: string;
  signal: AbortSignal;
  showLabel(label: string): void;
  /** Shows results so far. They stay when the run fails. */
  keep(outcome: ReverseOutcome): void;
  /**
   * Pays for questions about a medium or an analysis, and writes the answered outcome into the node. After a failure,
   * the next run for the same subject gets the answers that were paid for, whichever node it is for.
   */
  pay(subject: string, body: (orders: Orders) => Promise<ReverseOutcome>): Promise<void>;
}

export interface NodeRun {
  /** The node that waits for the result. */
  nodeId: string;
  /** The node whose medium is analysed. */
  sourceId: string;
  modelId: string;
  /** The place where the user has started the run. */
  entry: string;
  work(run: RunTools): Promise<void>;
  /** The failed node's message; the error's own text by default. */
  describeFailure?(text: string): string;
}

/** The nodes whose media are being analysed, in all projects. */
const sources = new Set<string>();
const runKey = (sourceId: string) => `${currentProject()?.id} ${sourceId}`;

export const isBeingReversed = (sourceId: string): boolean => sources.has(runKey(sourceId));

/** Writes into the node while it is there. */
export function writeResult(nodeId: string, data: CanvasNodeData): void {
  if (contentNode(nodeId)) updateNodeData(nodeId, data);
}

const deleted = {
  status: 'failed',
  errorCode: 'USER_CANCELED',
  errorClass: 'UNKNOWN',
  errorText: '用户删除了反推节点',
} as const;

/** Runs until the node has a result or a failure. Never rejects: the node shows the failure to the user. */
export async function runInNode(run: NodeRun): Promise<void> {
  const { nodeId, sourceId, modelId, entry, work, describeFailure = text => text } = run;
  const uid = startTaskTelemetry({
    nodeId,
    featureKey: 'tool.prompt-reverse',
    entry,
    mode: 'TEXT',
    modelId,
    provider: 'parlo',
  });
  writeResult(nodeId, { telemetryTaskUids: [uid] });
  const ended = { loadingLabel: undefined, telemetryTaskUids: undefined };
  const source = runKey(sourceId);
  sources.add(source);
  const { ended: whenEnded } = startNodeWork(reverseWork, { nodeId }, async ({ projectId, signal, land }) => {
    const kept: CanvasNodeData = {};
    let label: string | undefined;
    const tools: RunTools = {
      projectId,
      signal,
      /** Many steps report the same label, so only changes are written. */
      showLabel(next) {
        if (next === label || leftOriginProject(projectId)) return;
        label = next;
        writeResult(nodeId, { loadingLabel: next });
      },
      keep({ patch, keyframes }) {
        Object.assign(kept, patch);
        // While the project is closed, interim results would pile up.
        if (keyframes || !leftOriginProject(projectId)) void land({ patch, keyframes });
      },
      pay: (subject, body) =>
        orderBook.during({ id: `promptReverse:${subject}` }, { signal }, async orders => {
          const { patch, keyframes } = await body(orders);
          signal.throwIfAborted();
          await land({ patch: { ...patch, ...ended, status: 'success' }, keyframes });
        }),
    };
    try {
      await work(tools);
      settleTaskTelemetry(uid, { status: 'success' });
    } catch (error) {
      if (signal.aborted) return settleTaskTelemetry(uid, deleted);
      const text = reverseFailureText(error);
      const failure = buildNodeErrorState(error, text, { nodeId });
      await land({ patch: { ...kept, ...failure, ...ended, errorMessage: describeFailure(text) } });
      if (!leftOriginProject(projectId)) toast.error(text);
    }
  });
  await whenEnded;
  sources.delete(source);
}
