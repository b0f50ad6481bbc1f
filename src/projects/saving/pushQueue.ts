import { createLog } from '@/common/log';
import type { StudioProject } from '../records';

const log = createLog('saveCurrentProject');

interface Waiting {
  record: StudioProject;
  waiters: ((isPushed: boolean) => void)[];
}

/** Sends projects to the cloud one after the other; of each project only the newest record that waits. */
export function createPushQueue(push: (projectId: string, record: StudioProject) => Promise<boolean>) {
  const queue = new Map<string, Waiting>();
  let isRunning = false;

  function take(projectId: string): Waiting['waiters'] {
    const { waiters = [] } = queue.get(projectId) ?? {};
    queue.delete(projectId);
    return waiters;
  }

  async function run() {
    for (let next = queue.entries().next().value; next; next = queue.entries().next().value) {
      const [projectId, { record }] = next;
      const waiters = take(projectId);
      const isPushed = await push(projectId, record).catch(error => {
        log.error('上云处理失败', projectId, error);
        return false;
      });
      for (const settle of waiters) settle(isPushed);
    }
    isRunning = false;
  }

  return {
    /** Answers whether the cloud has this record or a newer one. */
    add(projectId: string, record: StudioProject): Promise<boolean> {
      return new Promise(resolve => {
        const waiters = [...(queue.get(projectId)?.waiters ?? []), resolve];
        queue.set(projectId, { record, waiters });
        if (isRunning) return;
        isRunning = true;
        void run();
      });
    },
    /** Gives up what waits of a project. */
    drop(projectId: string): void {
      for (const settle of take(projectId)) settle(false);
    },
  };
}
