import type { TaskFault } from './faults';
import { fingerprint } from './router';

/** A task that was accepted, and would have been charged. */
export interface SandboxTask {
  id: string;
  /** The path of its submission. */
  path: string;
  /** The same for submissions with the same body, so that tests see when one wish was sent twice. */
  wish: string;
  body: unknown;
  at: number;
  /** The address of the medium that it makes. */
  url: string;
  /** Of a task that will fail, or never end. */
  fault?: TaskFault;
}

export interface TaskState {
  task: SandboxTask;
  phase: 'queued' | 'running' | 'succeeded' | 'failed';
  /** 0 to 100. */
  progress: number;
  failure?: string;
}

/** Video tasks take some seconds and report how far they are. Each route tells it in its own words. */
export function createTaskBook(seconds: number, takeFault: (path: string) => TaskFault | undefined) {
  const tasks = new Map<string, SandboxTask>();
  const earlierTasks = new Map<string, SandboxTask>();
  const failureListeners = new Map<string, () => void>();
  return {
    start(path: string, body: unknown, url: string, prefix = 'task-'): SandboxTask {
      const task: SandboxTask = {
        id: `${prefix}${tasks.size + 1}-${fingerprint(path, body, tasks.size).slice(0, 12)}`,
        path,
        wish: fingerprint(body),
        body,
        at: Date.now(),
        url,
        fault: takeFault(path),
      };
      tasks.set(task.id, task);
      return task;
    },
    /** A task of an earlier start can be asked about, but isn't listed: it was counted then. */
    resume: (task: SandboxTask) => void earlierTasks.set(task.id, task),
    look(id: string): TaskState | undefined {
      const task = tasks.get(id) ?? earlierTasks.get(id);
      if (!task) return undefined;
      const share = Math.min(1, (Date.now() - task.at) / 1000 / seconds);
      const progress = Math.floor(share * 100);
      if (task.fault?.kind === 'task-never-ends')
        return { task, phase: 'running', progress: Math.min(progress, 99) };
      if (share < 1) return { task, phase: share < 0.1 ? 'queued' : 'running', progress };
      if (!task.fault) return { task, phase: 'succeeded', progress: 100 };
      failureListeners.get(id)?.();
      failureListeners.delete(id);
      return { task, phase: 'failed', progress, failure: task.fault.message ?? 'sandbox fault' };
    },
    /** Calls once, when the task is first seen to have failed. */
    whenFailed: (id: string, listener: () => void) => void failureListeners.set(id, listener),
    list: () => [...tasks.values()],
  };
}

export type TaskBook = ReturnType<typeof createTaskBook>;
