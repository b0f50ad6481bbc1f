import type { TaskFault } from './faults';
import type { Journal } from './journal';
import { fingerprint } from './router';
import type { Receipt } from './site/billing';

/** A task that was accepted, and would have been charged. */
export interface SandboxTask {
  id: string;
  /** The path of its submission. */
  path: string;
  /** A fingerprint of the submission's body, so that tests see when one wish was sent twice. */
  wish: string;
  /** The submission's body. Tasks of earlier starts have lost it, since it may hold whole media. */
  body: unknown;
  at: number;
  /** The address of the medium that it makes. */
  url: string;
  /** The route's answer beside that address, once the task is done. */
  outcome?: unknown;
  /** The fault of a task that will fail, or never end. */
  fault?: TaskFault;
  receipt?: Receipt;
}

export interface TaskState {
  task: SandboxTask;
  phase: 'queued' | 'running' | 'succeeded' | 'failed';
  /** 0 to 100. */
  progress: number;
  failure?: string;
}

type KeptTask = Omit<SandboxTask, 'body'>;

interface TaskBookOptions {
  /** How long a task takes. */
  seconds: number;
  takeFault(path: string): TaskFault | undefined;
  journal: Journal<KeptTask>;
  /** Gives the money back. May be called again for the same task. */
  onFailed(task: SandboxTask): void;
}

/** Tasks take some seconds and report how far they are. Each route tells it in its own words. */
export function createTaskBook({ seconds, takeFault, journal, onFailed }: TaskBookOptions) {
  const tasks = new Map<string, SandboxTask>();
  /** Tasks of earlier starts. They can be asked about, but aren't listed, since they were counted then. */
  const earlierTasks = new Map<string, SandboxTask>();
  for (const task of journal.earlier) earlierTasks.set(task.id, { ...task, body: {} });
  const keep = ({ body: _, ...task }: SandboxTask) => journal.add(task);

  return {
    start(
      path: string,
      body: unknown,
      url: string,
      { idPrefix = 'task-', outcome }: { idPrefix?: string; outcome?: unknown } = {},
    ): SandboxTask {
      const number = earlierTasks.size + tasks.size + 1;
      const task: SandboxTask = {
        id: `${idPrefix}${number}-${fingerprint(path, body, number).slice(0, 12)}`,
        path,
        wish: fingerprint(body),
        body,
        at: Date.now(),
        url,
        outcome,
        fault: takeFault(path),
      };
      tasks.set(task.id, task);
      keep(task);
      return task;
    },
    /** Notes the payment for a task, to be given back when the task fails. */
    setReceipt(task: SandboxTask, receipt: Receipt) {
      task.receipt = receipt;
      keep(task);
    },
    look(id: string): TaskState | undefined {
      const task = tasks.get(id) ?? earlierTasks.get(id);
      if (!task) return undefined;
      const share = Math.min(1, (Date.now() - task.at) / 1000 / seconds);
      const progress = Math.floor(share * 100);
      if (task.fault?.kind === 'task-never-ends')
        return { task, phase: 'running', progress: Math.min(progress, 99) };
      if (share < 1) return { task, phase: share < 0.1 ? 'queued' : 'running', progress };
      if (!task.fault) return { task, phase: 'succeeded', progress: 100 };
      onFailed(task);
      return { task, phase: 'failed', progress, failure: task.fault.message ?? 'sandbox fault' };
    },
    /** How often the same wish was ordered before. */
    countOf: (wish: string) =>
      [...earlierTasks.values(), ...tasks.values()].filter(task => task.wish === wish).length,
    /** The outcomes of all tasks, the newest last. */
    outcomes: () => [...earlierTasks.values(), ...tasks.values()].map(({ outcome }) => outcome),
    list: () => [...tasks.values()],
  };
}

export type TaskBook = ReturnType<typeof createTaskBook>;
