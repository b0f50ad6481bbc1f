import type { Point } from '@/canvas/model/records';

export interface ToolboxPasteRequest {
  toolboxId: string;
  /** The place of the toolbox's top left corner. Left out, it lands in the middle of the view. */
  flowPoint?: Point;
}

declare module '@/common/windowEvents' {
  interface WindowEvents {
    'toolbox-paste': ToolboxPasteRequest;
  }
}
