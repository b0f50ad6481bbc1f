import { syncExperts } from './experts';
import type { SyncOptions, SyncOutcome } from './publishedList';
import { syncSkills } from './skills';

/** Keeps the published skills and experts in the agent's home. Two runs at once would delete each other's folders. */
export function createContentSync(options: Omit<SyncOptions, 'baseUrl'> & { baseUrl: string | undefined }) {
  const { baseUrl } = options;
  let running: Promise<SyncOutcome> | undefined;

  async function run(): Promise<SyncOutcome> {
    if (!baseUrl) return { changed: false };
    const outcomes = await Promise.all([syncSkills, syncExperts].map(sync => sync({ ...options, baseUrl })));
    return outcomes.find(({ reason }) => reason) ?? { changed: outcomes.some(({ changed }) => changed) };
  }

  return {
    sync(): Promise<SyncOutcome> {
      running ??= run().finally(() => {
        running = undefined;
      });
      return running;
    },
    async untilOver(): Promise<void> {
      await running?.catch(() => {});
    },
  };
}
