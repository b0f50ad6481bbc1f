/*
 * Drives the page's toasts, questions and modal dialogs in a real browser, and checks what a user
 * would see and click. Toast tests mount the host before they send a message, and fake the timers
 * where its time matters. Questions are asked without awaiting them at once, since their promises
 * settle only by a later click or key.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { coversCanvas } from '../covers/covers';
import { connectKitNeighbours } from '../neighbours';
import { measureBottomBarOffset } from './bottomBarOffset';
import { chooseDialog, confirmDialog } from './confirmDialog';
import { GlobalConfirmHost } from './GlobalConfirmHost';
import { GlobalModal } from './GlobalModal';
import { GlobalToastHost } from './GlobalToastHost';
import { onceSeen } from './onceSeen';
import { toast } from './toast';

test('who works inside a frame has seen the good news, too', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  await render(<iframe title="editor" srcDoc="<button>cut</button>" />);
  const leave = vi.fn();
  onceSeen(leave);
  vi.advanceTimersByTime(60_000);
  expect(leave).not.toHaveBeenCalled();
  // The click lands in the frame's own document, whose events don't bubble out into the page.
  await page.frameLocator(page.getByTitle('editor')).getByRole('button').click();
  vi.advanceTimersByTime(16_000);
  expect(leave).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test('a new toast takes the place of the old one, and has its own time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await render(<GlobalToastHost />);
  toast.info('first', 1000);
  await expect.element(page.getByText('first')).toBeVisible();
  vi.advanceTimersByTime(900);
  toast.error('second', 1000);
  await expect.element(page.getByText('second')).toBeVisible();
  await expect.element(page.getByText('first')).not.toBeInTheDocument();
  // 1800 ms have passed since the first toast, whose timer went with it. The second has used only
  // 900 of its 1000.
  vi.advanceTimersByTime(900);
  await expect.element(page.getByRole('status')).toHaveClass('is-open');
  vi.advanceTimersByTime(100);
  await expect.element(page.getByRole('status')).toHaveClass('is-exiting');
  vi.advanceTimersByTime(120);
  await expect.element(page.getByRole('status')).not.toBeInTheDocument();
  vi.useRealTimers();
});

test('an error keeps its time beside a lesser message; running work stands until its outcome', async () => {
  // Date is faked, too: the host takes the age of running work from Date.now(), which has to
  // advance with the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  await render(<GlobalToastHost />);
  // Toasts that are leaving don't count here. The order is that in which their places were first
  // taken.
  const shown = () => [...document.querySelectorAll('.gtoast.is-open')].map(({ textContent }) => textContent);
  toast.info('uploading', { id: 'upload' });
  toast.error('disk full', 1000);
  // A lesser message takes its own place and leaves the error's timer alone.
  toast.success('copied', 500);
  await expect.poll(shown).toEqual(['uploading', 'disk full', 'copied']);
  vi.advanceTimersByTime(500);
  await expect.poll(shown).toEqual(['uploading', 'disk full']);
  vi.advanceTimersByTime(5000);
  await expect.poll(shown).toEqual(['uploading']);
  // The work took 5500 ms, less than the 10 seconds after which an outcome stands, so this one has
  // the usual 3000 ms.
  toast.success('uploaded', { id: 'upload' });
  await expect.poll(shown).toEqual(['uploaded']);
  vi.advanceTimersByTime(3000);
  await expect.poll(shown).toEqual([]);

  // After long work the user may look elsewhere.
  toast.info('joining', { id: 'join' });
  vi.advanceTimersByTime(60_000);
  // After 60 seconds of work the outcome gets an infinite duration, and an error then goes only by
  // a click.
  toast.error('failed', { id: 'join' });
  await expect.poll(shown).toEqual(['failed']);
  vi.advanceTimersByTime(60_000);
  await expect.poll(shown).toEqual(['failed']);
  await page.getByText('failed').click();
  await expect.poll(shown).toEqual([]);

  // Good news goes once he has worked on for a while.
  toast.info('cutting', { id: 'cut' });
  vi.advanceTimersByTime(60_000);
  toast.success('cut', { id: 'cut' });
  await expect.poll(shown).toEqual(['cut']);
  vi.advanceTimersByTime(60_000);
  await expect.poll(shown).toEqual(['cut']);
  // The idle minute didn't count. Time runs from this key press: the toast is still there after 9
  // seconds and gone after 10.
  await userEvent.keyboard('a');
  vi.advanceTimersByTime(9000);
  await expect.poll(shown).toEqual(['cut']);
  vi.advanceTimersByTime(1000);
  await expect.poll(shown).toEqual([]);

  // What ended long ago makes the next work no longer.
  for (const ms of [60_000, 1000]) {
    toast.info('leaving', { id: 'leave' });
    vi.advanceTimersByTime(ms);
    toast.info(`left after ${ms}`, { id: 'leave', duration: 3000 });
    await expect.poll(shown).toEqual([`left after ${ms}`]);
  }
  vi.advanceTimersByTime(3000);
  await expect.poll(shown).toEqual([]);
  vi.useRealTimers();
});

test('a failure stands while it may have cost money, and leads to where it can be mended', async () => {
  const go = vi.fn();
  const disconnect = connectKitNeighbours({
    wordFailure: error => ({ text: String(error), mayBeCharged: true, wayOut: { label: '消费记录', go } }),
  });
  await render(<GlobalToastHost />);
  toast.failure('润色失败', '网络中断');
  await expect.element(page.getByText('润色失败：网络中断')).toBeVisible();
  // The button closes the toast before it calls `go`, so one click does both.
  await page.getByRole('button', { name: '消费记录' }).click();
  expect(go).toHaveBeenCalledOnce();
  await expect.element(page.getByRole('status')).not.toBeInTheDocument();
  disconnect();
});

test('messages stand clear of the bottom bar', async () => {
  const bar = (isPutAway: boolean) => (
    <div
      ref={coversCanvas('console')}
      inert={isPutAway}
      style={{ position: 'fixed', bottom: 0, width: 200, height: 80 }}
    />
  );
  // An inert bar covers nothing, which leaves the fallback of 96.
  const { rerender } = await render(bar(true));
  expect(measureBottomBarOffset()).toBe(96);
  // The ref stays the same, so it is the change of `inert` that makes covers measure again. The
  // bar's top is 80 px above the window's bottom, and 12 px of space make 92.
  await rerender(bar(false));
  expect(measureBottomBarOffset()).toBe(92);
});

describe('questions', () => {
  // Once a first host has been there, questions no longer wait for one, so each test mounts its
  // own before it asks.
  beforeEach(async () => {
    await render(<GlobalConfirmHost />);
  });
  const dialog = page.getByRole('dialog');

  test('asked together come one after the other', async () => {
    const answers = [
      confirmDialog({ title: 'one', message: 'really?' }),
      chooseDialog({ title: 'two', message: 'which?', altLabel: 'both' }),
      confirmDialog({ title: 'three', message: 'sure?' }),
    ];
    await expect.element(dialog).toHaveAccessibleName('one');
    await page.getByRole('button', { name: '确定' }).click();
    await expect.element(dialog).toHaveAccessibleName('two');
    await page.getByRole('button', { name: 'both' }).click();
    await expect.element(dialog).toHaveAccessibleName('three');
    // Escape counts as 'cancel', which confirmDialog turns into false.
    await userEvent.keyboard('{Escape}');
    await expect(Promise.all(answers)).resolves.toEqual([true, 'alt', false]);
    await expect.element(dialog).not.toBeInTheDocument();
  });

  test('a double click answers only the one that the user has read', async () => {
    const answered = vi.fn();
    void confirmDialog({ title: 'one', message: 'really?' }).then(answered);
    void confirmDialog({ title: 'two', message: 'really?' }).then(answered);
    // The second click has a `detail` of 2 and is refused, though the next question may be under
    // the pointer by then.
    await page.getByRole('button', { name: '确定' }).dblClick();
    await expect.element(dialog).toHaveAccessibleName('two');
    expect(answered.mock.calls).toEqual([[true]]);
    await page.getByRole('button', { name: '取消' }).click();
  });
});

test('a question lies over whatever is open, also when the asker knows nothing of it', async () => {
  await render(
    <GlobalModal open onClose={() => {}} title="closing" sub>
      text
    </GlobalModal>,
  );
  await render(<GlobalConfirmHost />);
  const answer = confirmDialog({ title: 'really?', message: 'really?' });
  // The click goes through only if no other layer covers the button.
  await page.getByRole('button', { name: '确定' }).click();
  await expect(answer).resolves.toBe(true);
});

test('content closes its dialog by a mark', async () => {
  const onClose = vi.fn();
  await render(
    <GlobalModal open onClose={onClose} title="news">
      <span data-gclose>
        <button type="button">done</button>
      </span>
    </GlobalModal>,
  );
  await page.getByText('news').click();
  expect(onClose).not.toHaveBeenCalled();
  // The mark is on the span around the button, and a click inside it is enough.
  await page.getByText('done').click();
  expect(onClose).toHaveBeenCalledOnce();
});
