import { node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { useAuthState } from '@/account/authState';
import type { AccountUser } from '@/account/records';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { exportWork } from '../exports/exportWork';
import { createPageQueue, queueOfEachComic } from '../pages/queue/pageQueue';
import { createComicProject } from './comicProject';
import { comicParts, findComicRun, goOnWithComic, startComicRun } from './runs';

const open = (id: string) => useOpenProject.setState({ project: { id } as ProjectListEntry });

test('what was left half-done is gone on with in its own project alone: another may have the same nodes', async () => {
  const part = comicParts.sheet('a');
  const goOn = () => goOnWithComic({ projectId: 'p', nodeId: 'n' }, [part]);
  open('p');
  const late = goOn();
  open('copy');
  await late;
  open('p');
  expect(findComicRun('n', part)).toBeUndefined();
  await goOn();
  expect(findComicRun('n', part)).toBeDefined();
  findComicRun('n', part)?.stop();
});

test('what waits is neither begun nor paid for by whoever logs in next', async () => {
  open('p');
  installCanvas({ nodes: [node('n', { nodeKind: 'comic', comic: createComicProject() })] });
  const logIn = (apiId: number) => useAuthState.setState({ currentUser: { apiId } as AccountUser });
  const begun: number[] = [];
  async function run(next?: number) {
    const started = startComicRun(exportWork, { nodeId: 'n', part: 'x' }, async ({ whenPresent }) => {
      await whenPresent();
      begun.push(next ?? 0);
    });
    if (next) logIn(next);
    await started?.ended;
  }
  logIn(1);
  await run();
  await run(2);
  await run();
  expect(begun).toEqual([0, 0]);

  logIn(1);
  const draw = vi.fn(() => new Promise<boolean>(() => {}));
  const queue = queueOfEachComic(() =>
    createPageQueue({ draw, concurrency: () => 1, onStart() {}, onEnd() {} }),
  )('n');
  queue.enqueue(['a', 'b', 'c']);
  logIn(2);
  expect(queue.state.getState()).toMatchObject({ inFlight: ['a'], queued: [] });
});
