import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { ComicWorkbenchContext } from '../../editor/comicState';
import { createComicProject } from '../../project/comicProject';
import { currentComic } from '../../project/patch';
import { AssetDialog } from './AssetDialog';

test('what is written of a character stays in its dialog while another window has the project', async () => {
  onTestFinished(() => setProjectReadonly(false));
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [node('a', { nodeKind: 'comic', comic: createComicProject() })] });
  const onClose = vi.fn();
  await render(
    <ComicWorkbenchContext value={{ nodeId: 'a', step: 'setup', goTo: () => {} }}>
      <AssetDialog openStyleMenu={() => {}} onClose={onClose} />
    </ComicWorkbenchContext>,
  );
  await userEvent.fill(page.getByLabelText('名称'), '船长');
  const add = page.getByText('只添加，自己选图');
  setProjectReadonly(true);
  await add.click();
  expect(onClose).not.toHaveBeenCalled();
  setProjectReadonly(false);
  await add.click();
  expect(onClose).toHaveBeenCalledOnce();
  expect(currentComic('a').assets.map(({ name }) => name)).toEqual(['船长']);
});
