import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { ComicWorkbenchContext } from '../../editor/comicState';
import { createComicProject } from '../../project/comicProject';
import { RewritePanel } from './RewritePanel';

test('what was pasted for one comic is still there after a visit to another', async () => {
  const data = { nodeKind: 'comic', comic: createComicProject() } as const;
  installCanvas({ nodes: [node('a', data), node('b', data)] });
  const link = page.getByLabelText(/^提取公开短视频文案/);
  async function visit(nodeId: string) {
    const { unmount } = await render(
      <ComicWorkbenchContext value={{ nodeId, step: 'setup', goTo: () => {} }}>
        <RewritePanel />
      </ComicWorkbenchContext>,
    );
    await page.getByText('AI改文').click();
    return unmount;
  }
  const leave = await visit('a');
  await link.fill('https://example.test/1');
  await leave();
  const leaveOther = await visit('b');
  await expect.element(link).toHaveValue('');
  await leaveOther();
  await visit('a');
  await expect.element(link).toHaveValue('https://example.test/1');
});
