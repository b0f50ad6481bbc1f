import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ComicWorkbenchContext } from '../../editor/comicState';
import type { ComicPage } from '../../records';
import { StoryboardEdit } from './StoryboardEdit';

test('words that weren’t saved are there after a reload, until the user gives them up, and in no copy', async () => {
  const comicPage: ComicPage = {
    id: 'page',
    pageNo: 1,
    status: 'draft',
    history: [],
    storyboard: { scene: '海边' },
  };
  const scene = page.getByLabelText('场景');
  const narration = page.getByLabelText('旁白');
  const warning = page.getByText('上次的改动未保存');
  async function open(nodeId = 'comic') {
    const onClose = vi.fn();
    const { unmount } = await render(
      <ComicWorkbenchContext value={{ nodeId, step: 'pages', goTo: () => {} }}>
        <StoryboardEdit page={comicPage} onClose={onClose} />
      </ComicWorkbenchContext>,
    );
    return { unmount, onClose };
  }
  const first = await open();
  await userEvent.fill(scene, '山上');
  await userEvent.fill(narration, '风');
  await userEvent.clear(narration);
  await expect.element(warning).not.toBeInTheDocument();
  await first.unmount();

  const copy = await open('copy');
  await expect.element(scene).toHaveValue('海边');
  await copy.unmount();

  comicPage.storyboard = { scene: '海边', narration: '小满改了名' };
  const second = await open();
  await expect.element(scene).toHaveValue('山上');
  await expect.element(narration).toHaveValue('小满改了名');
  await expect.element(warning).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(second.onClose).toHaveBeenCalled());
  await second.unmount();

  const third = await open();
  await expect.element(scene).toHaveValue('山上');
  await userEvent.click(page.getByRole('button', { name: '取消' }));
  await third.unmount();

  await open();
  await expect.element(scene).toHaveValue('海边');
});
