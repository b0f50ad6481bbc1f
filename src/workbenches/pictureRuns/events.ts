import type { ResultImage } from '@/canvas/view/results/derivedImages';
import type { ElementEditRequest, RetouchRequest } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_retouch_request: RetouchRequest;
    orvex_element_edit_request: ElementEditRequest;
    /** Shows a draft on the canvas. */
    orvex_retouch_insert_draft: { nodeId: string; sourceNodeId: string };
    /** Adds a picture of the retouch panel to the canvas. */
    orvex_retouch_insert_image: { sourceNodeId: string; image: ResultImage };
  }
}
