/*
 * Renders the inner dialog in a browser, with the plaza's requests mocked, and checks how a user's
 * draft and an earlier submission come together in the form.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { MktWorkDetail } from '../records';
import { fetchWorkDetail } from '../requests/browse';
import { PublishWorkDialog } from './PublishDialog';
import type { PublishedWork } from './useSubmission';

vi.mock('../requests/browse');

/**
 * The earlier templateId, not marked as transferred, is what makes the dialog read the work from
 * the plaza.
 */
const work: PublishedWork = {
  place: 'p/a',
  earlier: { templateId: 'w', reviewStatus: 'approved', kind: 'share', at: 0 },
  nodes: [],
  chain: { version: 1, mode: 'IMAGE', rootNodeId: 'a', nodes: [], connections: [], assets: [] },
  onSubmitted() {},
};

test('a dialog that was closed keeps what the user wrote, and not what the plaza had then', async () => {
  // Each call stands for a later visit: the plaza's answer is replaced, while work and kind, and
  // with them the draft's key, stay the same.
  const open = async (plaza: Partial<MktWorkDetail>) => {
    vi.mocked(fetchWorkDetail).mockResolvedValue(plaza as MktWorkDetail);
    const { unmount } = await render(
      <PublishWorkDialog work={work} kind="share" onClose={() => unmount()} />,
    );
  };
  const title = page.getByLabelText('标题');
  const note = page.getByLabelText('作者寄语');

  await open({ title: '旧标题', author_note: '旧寄语' });
  await expect.element(title).toHaveValue('旧标题');
  // Emptying a field is an edit too. The '' must win over the new note below, whereas the
  // untouched title must follow the plaza.
  await note.fill('');
  // Escape, not the cancel button: that one settles the draft.
  await userEvent.keyboard('{Escape}');
  await expect.element(title).not.toBeInTheDocument();

  await open({ title: '新标题', author_note: '新寄语' });
  await expect.element(title).toHaveValue('新标题');
  await expect.element(note).toHaveValue('');
});

test('what was handed in before is read once more when that has failed', async () => {
  vi.mocked(fetchWorkDetail)
    .mockRejectedValueOnce(new Error('网络连接失败'))
    .mockResolvedValue({ intro: '雨夜 #街景' } as MktWorkDetail);
  // Another place gives another draft key, which keeps the first test's draft out of this one.
  await render(<PublishWorkDialog work={{ ...work, place: 'p/b' }} kind="share" onClose={() => {}} />);
  await expect.element(page.getByText('重新提交会覆盖它：网络连接失败')).toBeInTheDocument();
  await page.getByRole('button', { name: '重试' }).click();
  await expect.element(page.getByLabelText('项目介绍')).toHaveTextContent('雨夜 #街景');
});
