import { create } from 'zustand';
import type { GroupRunOption, GroupRunProgress, GroupRunScope } from './records';

export interface GroupRunQuestion {
  groupId: string;
  options: GroupRunOption[];
}

interface GroupRun extends GroupRunProgress {
  nodeIds: readonly string[];
  /** The number of nodes that haven't started. */
  waiting: number;
}

interface GroupRunState {
  /** The runs that are under way, by group id. */
  runs: Readonly<Record<string, GroupRun>>;
  /** The question in the confirm dialog; nothing while that is closed. */
  question: GroupRunQuestion | undefined;
}

/** For views: `useGroupRuns(state => state.runs[groupId])`. */
export const useGroupRuns = create<GroupRunState>(() => ({ runs: {}, question: undefined }));

let handleRequest: ((groupId: string) => void) | undefined;
let answerQuestion: ((scope: GroupRunScope | undefined) => void) | undefined;

const runs = () => useGroupRuns.getState().runs;

function changeRun(groupId: string, change: (run: GroupRun) => Partial<GroupRun>) {
  const run = runs()[groupId];
  if (run) useGroupRuns.setState({ runs: { ...runs(), [groupId]: { ...run, ...change(run) } } });
}

function resolveConfirm(scope?: GroupRunScope | null): void {
  const answer = answerQuestion;
  answerQuestion = undefined;
  useGroupRuns.setState({ question: undefined });
  answer?.(scope ?? undefined);
}

const stop = (groupId: string): void => changeRun(groupId, () => ({ stopping: true }));

/** Where a group's toolbar, the confirm dialog and the runner meet. */
export const groupRunStore = {
  request: (groupId: string): void => handleRequest?.(groupId),
  setRequestHandler(handler: typeof handleRequest): void {
    handleRequest = handler;
  },

  /** A question that is still open counts as declined. */
  openConfirm(question: GroupRunQuestion): Promise<GroupRunScope | undefined> {
    resolveConfirm();
    return new Promise(resolve => {
      answerQuestion = resolve;
      useGroupRuns.setState({ question });
    });
  },
  resolveConfirm,

  start(groupId: string, nodeIds: readonly string[]): void {
    const { length: total } = nodeIds;
    const run = { nodeIds, total, waiting: total, finished: 0, stopping: false };
    useGroupRuns.setState({ runs: { ...runs(), [groupId]: run } });
  },
  begin: (groupId: string): void => changeRun(groupId, ({ waiting }) => ({ waiting: waiting - 1 })),
  tick: (groupId: string): void => changeRun(groupId, ({ finished }) => ({ finished: finished + 1 })),
  stop,
  /** Answers whether nodes were still to start. */
  stopAll(): boolean {
    const isCutShort = Object.values(runs()).some(({ waiting, stopping }) => waiting > 0 && !stopping);
    for (const groupId of Object.keys(runs())) stop(groupId);
    return isCutShort;
  },
  finish(groupId: string): void {
    const { [groupId]: _, ...others } = runs();
    useGroupRuns.setState({ runs: others });
  },

  getProgress: (groupId: string): GroupRunProgress | undefined => runs()[groupId],
  busyNodeIds: (): ReadonlySet<string> => new Set(Object.values(runs()).flatMap(run => run.nodeIds)),
  subscribe: (listener: () => void): (() => void) => useGroupRuns.subscribe(listener),
};
