import type { ResultImage } from '@/canvas/view/results/derivedImages';
import type { ElementEditRequest, RetouchRequest } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_retouch_request: RetouchRequest;
    orvex_element_edit_request: ElementEditRequest;
    /** Shows a result on the canvas that has been a draft so far. */
    orvex_retouch_insert_draft: { nodeId: string; sourceNodeId: string };
    /** Puts a picture on the canvas that the retouch panel has made of a photo. */
    orvex_retouch_insert_image: { sourceNodeId: string; image: ResultImage };
  }
}
