import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { orderBook } from '@/orders/services';
import { currentProject, useOpenProject } from '@/projects/open/openProject';
import { nodeWork, saveSoon, updateNodeData } from '@/projects/services';
import { holdLock } from '@/storage/jobLock';
import { dispatchGenerationByMode } from './launch/dispatch/dispatchGeneration';
import { createRuntime } from './runner/runtime';

/** The page's one runner. Its runs go on whichever project is open, and while the home shows. */
export const runtime = createRuntime({
  document: openDocument,
  // While a project is loaded anew its canvas is about to be replaced.
  isReadonly: () => peekCanvasReadonly() || useOpenProject.getState().isOpening,
  projectId: () => currentProject()?.id,
  updateNodeData,
  work: nodeWork,
  dispatch: dispatchGenerationByMode,
  orders: orderBook,
  holdLock,
  saveSoon,
  pageLoadedAt: performance.timeOrigin,
});

export const { reconnectTask, dispatchBatchRuns, runApiTask, persistAudioToNode, saveNodeMediaLocally } =
  runtime;
