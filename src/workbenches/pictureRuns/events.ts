import type { ElementEditRequest } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_element_edit_request: ElementEditRequest;
  }
}
