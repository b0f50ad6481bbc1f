import type { KouboExportFeedback, KouboProduct } from './canvasExport/exportProduct';
import type { KouboStageName } from './records';
import type { KouboScriptRequest } from './stages/scriptStage';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_open_koubo_workbench: { nodeId: string };
    /** Starts a stage, unless it is running. A script says where it comes from. */
    'koubo-run-stage': { nodeId: string; stage: KouboStageName; request?: KouboScriptRequest };
    'koubo-identify-faces': { nodeId: string };
    /** Puts a product on the canvas as a node of its own. */
    'koubo-export-to-canvas': {
      sourceNodeId: string;
      kind: KouboProduct;
      reply?(feedback: KouboExportFeedback): void;
    };
    'koubo-cancel-stage': { nodeId: string; stage: KouboStageName };
  }
}
