/*
 * Runs `useDraft` in a real browser through a small form, while the place, the account and the
 * answer to sending change between mounts.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { settingsKeys, writeSetting } from '@/common/settings';
import { useDraft } from './drafts';

function Form({ place, onSend }: { place: string; onSend?(): Promise<void> }) {
  const [{ title }, change, settle] = useDraft(place, { title: 'old', note: '' });
  // `settle` runs only after a send that succeeded; a refused one is swallowed here and leaves the
  // draft alone.
  const send = () => onSend?.().then(settle, () => {});
  return (
    <>
      <input
        aria-label="title"
        value={title}
        onChange={event => change({ title: event.target.value, note: '' })}
      />
      <button type="button" onClick={send}>
        send
      </button>
    </>
  );
}

test('a draft is there again for its own account, until it was accepted', async () => {
  writeSetting(settingsKeys.accountId, '1');
  let isUp = false;
  const send = () => (isUp ? Promise.resolve() : Promise.reject(new Error('down')));
  const title = page.getByLabelText('title');
  const first = await render(<Form place="work/1" />);
  await userEvent.fill(title, 'new');
  // The text outlives the component, because `drafts` holds it outside React.
  await first.unmount();

  const { rerender, unmount } = await render(<Form place="work/2" />);
  await expect.element(title).toHaveValue('old');
  // The same mounted form gets another place, so the hook must read anew without a remount.
  await rerender(<Form place="work/1" onSend={send} />);
  await expect.element(title).toHaveValue('new');
  await page.getByText('send').click();
  await expect.element(title).toHaveValue('new');
  await unmount();

  // The account id is part of the draft's key, so the same place finds nothing under account 2.
  writeSetting(settingsKeys.accountId, '2');
  const other = await render(<Form place="work/1" />);
  await expect.element(title).toHaveValue('old');
  await other.unmount();

  writeSetting(settingsKeys.accountId, '1');
  isUp = true;
  await render(<Form place="work/1" onSend={send} />);
  await expect.element(title).toHaveValue('new');
  await page.getByText('send').click();
  // Settling puts the form back to its `empty` value, whose title is "old".
  await expect.element(title).toHaveValue('old');
});
