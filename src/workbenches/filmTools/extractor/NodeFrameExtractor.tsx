/*
 * Ties the frame dialog to a canvas node: the node's id is split off the request, the rest becomes
 * the film's props, and the answer of `addCapturedFrame` decides whether the dialog closes.
 */
import { addCapturedFrame } from '@/canvas/view/results/derivedImages';
import type { WindowEvents } from '@/common/windowEvents';
import type { OverlayProps } from '../../frame/records';
import { FrameExtractor } from './FrameExtractor';

/** Opened from the menu of a film's node. */
export function NodeFrameExtractor({
  request: { nodeId, ...film },
  onClose,
}: OverlayProps<WindowEvents['orvex_open_frame_extractor_at']>) {
  return (
    <FrameExtractor
      {...film}
      onClose={onClose}
      onExtractFrame={(frameData, timestamp) => addCapturedFrame(nodeId, frameData, timestamp)}
    />
  );
}
