import { interruptedPromptReverse, promptReverseViewMode } from '@/canvas/model/promptReverse';
import type { CanvasNodeData } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import type { NodeWorkKind } from '@/projects/nodeWork';
import { addKeyframes, type FilmKeyframes } from './keyframeNodes';

export const isReverseResult = ({ mode, viewModeName }: CanvasNodeData): boolean =>
  mode === 'TEXT' && viewModeName === promptReverseViewMode;

/** What a run has for the node that waits for it. */
export interface ReverseOutcome {
  patch: CanvasNodeData;
  /** They stand beside it. */
  keyframes?: FilmKeyframes;
}

/** Goes on while its project is closed, and ends when the user deletes the node that waits for it. */
export const reverseWork: NodeWorkKind<ReverseOutcome> = {
  name: 'promptReverse',
  endsWith: 'node',
  merge: (_, { patch }) => ({ ...(patch.status === 'success' && clearedErrorFields), ...patch }),
  onLanded: (nodeId, _, { keyframes }) => keyframes && addKeyframes(nodeId, keyframes),
  settle(data, { isRunning }) {
    if (!isReverseResult(data)) return undefined;
    // Loading a project takes all that is half-done for interrupted.
    const { status } = data;
    if (status === 'error' && isRunning()) return { ...clearedErrorFields, status: 'loading' };
    if (status !== 'loading' || isRunning()) return undefined;
    const errorMessage = interruptedPromptReverse(data);
    return { status: 'error', errorMessage, loadingLabel: undefined, telemetryTaskUids: undefined };
  },
};
