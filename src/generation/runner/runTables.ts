import { resolveActualResultId } from './resultIds';

/** Notes which run owns a node. Only the newest run may write to it; a superseded token never counts again. */
function createRunEpochs() {
  const owners = new Map<string, number>();
  let latest = 0;
  return {
    begin(nodeId: string): number {
      owners.set(nodeId, ++latest);
      return latest;
    },
    current: (nodeId: string): number | undefined => owners.get(nodeId),
    isCurrent: (nodeId: string, token: number | undefined): boolean => owners.get(nodeId) === token,
    end(nodeId: string, token: number): void {
      if (owners.get(nodeId) === token) owners.delete(nodeId);
    },
  };
}

/** The tables are the page's, so that the runner, resuming and the guard of reruns agree on what is under way. */
export const nodeRunEpochs = createRunEpochs();

/** The result ids that run now. */
export const runningTasks = new Set<string>();

/** The result ids whose stored task is being asked for again. */
export const resumingTasks = new Set<string>();

const holdsResultOf = (resultIds: ReadonlySet<string>, nodeId: string) =>
  [...resultIds].some(resultId => resolveActualResultId(resultId) === nodeId);

/** Whether the node or one of its slots runs. */
export const hasRunningTask = (nodeId: string): boolean => holdsResultOf(runningTasks, nodeId);

export const hasResumingTask = (nodeId: string): boolean => holdsResultOf(resumingTasks, nodeId);

export const duplicateRunErrorCode = 'DUPLICATE_RUN';
