/*
 * Drives the close handshake by a clock that the tests set by hand, through both ways to close:
 * the page's confirmation, and its silence.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createCloseHandshake } from './closeHandshake';

const ask = vi.fn();
const close = vi.fn();
let time = 0;
let handshake: ReturnType<typeof createCloseHandshake>;

beforeEach(() => {
  vi.clearAllMocks();
  time = 0;
  handshake = createCloseHandshake({ ask, close, now: () => time });
});

test('the window closes only when the page confirms', () => {
  handshake.requestCloseConfirm();
  handshake.ack();
  // Far beyond the 5000 ms of patience, but the acknowledgement has cleared the mark, so the next
  // request counts from here.
  time = 60_000;
  // The user has the question before them and presses the button once more.
  handshake.requestCloseConfirm();
  handshake.cancel();
  expect(close).not.toHaveBeenCalled();
  handshake.requestCloseConfirm();
  handshake.confirm();
  expect(close).toHaveBeenCalledOnce();
});

test('a page that doesn’t acknowledge can’t keep the window open, also when it has heard an earlier question', () => {
  handshake.requestCloseConfirm();
  handshake.ack();
  handshake.requestCloseConfirm();
  // The second question was asked at 0: 3000 is still within the patience, 6000 is past it.
  time = 3000;
  handshake.requestCloseConfirm();
  expect(close).not.toHaveBeenCalled();
  time = 6000;
  handshake.requestCloseConfirm();
  expect(close).toHaveBeenCalledOnce();
});
