import type { Point } from '@/canvas/model/records';

export interface ToolboxPasteRequest {
  toolboxId: string;
  /** Where its top left corner goes. Without one it lands in the middle of the view. */
  flowPoint?: Point;
}

declare module '@/common/windowEvents' {
  interface WindowEvents {
    'toolbox-paste': ToolboxPasteRequest;
  }
}
