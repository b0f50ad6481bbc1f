import type { DocumentStore } from '@/canvas/model/documentStore';
import type { NodeWork } from '@/projects/work/createNodeWork';
import type { UpdateNodeData } from '../records';
import { createNodeFiles } from '../results/nodeFiles';
import { createResultHandler } from '../results/resultHandler';
import { createNodeMediaSaver } from '../results/saveNodeMedia';
import { type GenerationSuccess, settleGenerationSuccess } from '../results/settlement';
import type { DispatchGeneration } from './dispatchContract';
import { createFanOut } from './fanOut';
import { createResumer } from './resume';
import { createRunNodes } from './runNodes';
import { createTaskRunner, type RunnerCollaborators } from './taskRunner';
import { createTaskStates } from './taskState';
import { giveUpOverdueNodes } from './watchdog';

export interface RuntimeCollaborators {
  document: Pick<DocumentStore, 'node' | 'nodes' | 'subscribeNode'>;
  isReadonly(): boolean;
  /** The id of the open project. */
  projectId(): string | undefined;
  updateNodeData: UpdateNodeData;
  work: Pick<NodeWork, 'landOutcome' | 'isUpToDate' | 'projectNow'>;
  dispatch: DispatchGeneration;
  orders: RunnerCollaborators['orders'];
  holdLock(name: string): () => void;
  /** Has the open project saved in a moment. May answer when it is. */
  saveSoon(): unknown;
  pageLoadedAt: number;
}

/** Puts running, storing, resuming and watching together over one document. */
export function createRuntime({
  document,
  isReadonly,
  projectId,
  updateNodeData,
  work,
  dispatch,
  orders,
  holdLock,
  saveSoon,
  pageLoadedAt,
}: RuntimeCollaborators) {
  const nodes = createRunNodes({ document, isReadonly, projectId, updateNodeData, work, holdLock });
  const common = {
    nodes,
    orders,
    saveSoon,
    ...createTaskStates(nodes, saveSoon),
  };
  const files = createNodeFiles({ nodes, work, saveSoon });
  const results = createResultHandler({ ...common, files });
  const settleSuccess = (success: Omit<GenerationSuccess, 'getNodes'>) =>
    settleGenerationSuccess({ ...success, getNodes: () => document.nodes });
  const runApiTask = createTaskRunner({ ...common, ...results, dispatch, settleSuccess });

  return {
    runApiTask,
    dispatchBatchRuns: createFanOut({ ...common, runApiTask }),
    persistAudioToNode: results.persistAudioToNode,
    saveNodeMediaLocally: createNodeMediaSaver({ nodes, files, saveSoon }),
    shownFile: files.shownFile,
    ...createResumer({ ...common, ...results, settleSuccess, document, isReadonly, pageLoadedAt }),
    watchLoadingNodes(): void {
      if (!isReadonly()) giveUpOverdueNodes(document.nodes, nodes.write);
    },
  };
}
