import type { ElementEditRequest } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_element_edit_request: ElementEditRequest;
    /** A result has arrived that carries out what was prepared on this node. */
    orvex_element_edit_done: { nodeId: string };
  }
}
