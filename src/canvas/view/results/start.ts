import { onWindowEvents } from '@/common/windowEvents';
import { addCapturedFrame } from './derivedImages';
import { handleAddSliceGridToCanvas } from './slices';

/** Answers the agent's requests, also while no editor is open: the agent's work may end after its project was left. */
export const answerAgentRequests = () =>
  onWindowEvents({
    orvex_add_slice_grid_to_canvas: handleAddSliceGridToCanvas,
    orvex_extract_single_frame: ({ nodeId, frameData, timestamp }) =>
      addCapturedFrame(nodeId, frameData, timestamp),
  });
