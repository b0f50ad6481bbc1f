import { interruptedPromptReverse, promptReverseViewMode } from '@/canvas/model/promptReverse';
import type { CanvasNodeData } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import type { NodeWorkKind } from '@/projects/nodeWork';
import { addKeyframes, type FilmKeyframes } from './keyframeNodes';

export const isReverseResult = ({ mode, viewModeName }: CanvasNodeData): boolean =>
  mode === 'TEXT' && viewModeName === promptReverseViewMode;

/** A run's results for the node that waits for them. */
export interface ReverseOutcome {
  patch: CanvasNodeData;
  /** The key frames, which are placed beside the node. */
  keyframes?: FilmKeyframes;
}

/** The work of a run. It goes on while the project is closed, and ends when the user deletes the waiting node. */
export const reverseWork: NodeWorkKind<ReverseOutcome> = {
  name: 'promptReverse',
  endsWith: 'node',
  merge: (_, { patch }) => ({ ...(patch.status === 'success' && clearedErrorFields), ...patch }),
  onLanded: (nodeId, _, { keyframes }) => keyframes && addKeyframes(nodeId, keyframes),
  settle(data, { isRunning }) {
    if (!isReverseResult(data)) return undefined;
    // Loading a project marks unfinished nodes as interrupted, also those whose run still goes on.
    const { status } = data;
    if (status === 'error' && isRunning()) return { ...clearedErrorFields, status: 'loading' };
    if (status !== 'loading' || isRunning()) return undefined;
    const errorMessage = interruptedPromptReverse(data);
    return { status: 'error', errorMessage, loadingLabel: undefined, telemetryTaskUids: undefined };
  },
};
