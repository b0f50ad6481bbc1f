import { expect, test } from 'vitest';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { comicParts, findComicRun, goOnWithComic } from './runs';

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
