import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { onWindowEvents } from '@/common/windowEvents';
import './events';

const pipeline = () => import('./stages/pipeline');

/** Hears what the workbench asks for while a canvas shows. The stages load with the first request. Answers how to stop. */
export const listenForRequests = (): (() => void) =>
  onWindowEvents({
    async 'koubo-run-stage'({ nodeId, stage, request }) {
      if (!isCanvasReadonly()) (await pipeline()).startKouboStage(nodeId, stage, { request });
    },
    async 'koubo-identify-faces'({ nodeId }) {
      if (!isCanvasReadonly()) (await import('./stages/avatar/faces')).identifyFaces(nodeId);
    },
    async 'koubo-cancel-stage'({ nodeId, stage }) {
      (await pipeline()).cancelKouboStage(nodeId, stage);
    },
    async 'koubo-export-to-canvas'(detail) {
      await (await import('./canvasExport/exportProduct')).exportToCanvas(detail);
    },
  });
