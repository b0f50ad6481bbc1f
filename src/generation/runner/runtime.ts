import type { DocumentStore } from '@/canvas/model/documentStore';
import { createNodeFiles } from '../results/nodeFiles';
import { createResultHandler } from '../results/resultHandler';
import { createNodeMediaSaver } from '../results/saveNodeMedia';
import { type GenerationSuccess, settleGenerationSuccess } from '../results/settlement';
import type { DispatchGeneration } from './dispatchContract';
import { createFanOut } from './fanOut';
import { createResumer } from './resume';
import { createRunNodes, type NodeCollaborators } from './runNodes';
import { createTaskRunner, type RunnerCollaborators } from './taskRunner';
import { createTaskStates } from './taskState';
import { giveUpOverdueNodes } from './watchdog';

interface Collaborators extends NodeCollaborators {
  document: NodeCollaborators['document'] & Pick<DocumentStore, 'nodes'>;
  dispatch: DispatchGeneration;
  orders: RunnerCollaborators['orders'];
  /** Has the open project saved in a moment. May answer when it is. */
  saveSoon(): unknown;
  pageLoadedAt: number;
}

/** Puts running, storing, resuming and watching together over one document. */
export function createRuntime(collaborators: Collaborators) {
  const { document, isReadonly, work, dispatch, orders, saveSoon, pageLoadedAt } = collaborators;
  const nodes = createRunNodes(collaborators);
  const common = { nodes, orders, saveSoon, ...createTaskStates(nodes, saveSoon) };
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
