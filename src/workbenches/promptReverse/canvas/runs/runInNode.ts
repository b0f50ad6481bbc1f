import type { CanvasNodeData } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { buildNodeErrorState } from '@/generation/results/errors';
import { toast } from '@/kit/dialogs/toast';
import { settleTaskTelemetry, startTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { updateNodeData } from '@/projects/services';
import { reverseFailureText } from '../../asking/reverseError';
import { openRun } from './liveRuns';

export interface NodeRun {
  /** Waits for the result. */
  nodeId: string;
  /** The node whose medium is reversed. */
  sourceId: string;
  modelId: string;
  /** Where the user has started it. */
  entry: string;
  /** Answers what the finished node holds. */
  work(run: { signal: AbortSignal; showLabel(label: string): void }): Promise<CanvasNodeData>;
  /** What stands on the failed node; the user's text of the failure when missing. */
  describeFailure?(text: string): string;
}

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

/** Runs until the node holds a result or a failure. Never rejects: the user reads of a failure here. */
export async function runInNode(run: NodeRun): Promise<void> {
  const { nodeId, sourceId, modelId, entry, work, describeFailure = text => text } = run;
  const { signal, close } = openRun(nodeId, sourceId);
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
  let label: string | undefined;
  /** Many steps report the same one. */
  function showLabel(next: string) {
    if (next === label) return;
    label = next;
    writeResult(nodeId, { loadingLabel: next });
  }
  try {
    const data = await work({ signal, showLabel });
    if (signal.aborted) return settleTaskTelemetry(uid, deleted);
    writeResult(nodeId, { ...data, ...ended, status: 'success' });
    settleTaskTelemetry(uid, { status: 'success' });
  } catch (error) {
    if (signal.aborted) return settleTaskTelemetry(uid, deleted);
    const text = reverseFailureText(error);
    writeResult(nodeId, {
      ...buildNodeErrorState(error, text, { nodeId }),
      ...ended,
      errorMessage: describeFailure(text),
    });
    toast.error(text);
  } finally {
    close();
  }
}
