/*
 * Plays touches on a button and a text field under fake timers and counts the menus that
 * `startLongPress` opens.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startLongPress } from './longPress';

test('a finger that rests opens the menu, and lifting it leaves it open; one that moves or writes opens none', () => {
  vi.useFakeTimers();
  // Without this answer `startLongPress` returns before it listens to anything.
  vi.spyOn(CSS, 'supports').mockReturnValue(true);
  document.body.innerHTML = '<button>图</button><input>';
  const opened = vi.fn();
  document.addEventListener('contextmenu', opened);
  const stop = startLongPress();
  onTestFinished(() => {
    stop();
    document.removeEventListener('contextmenu', opened);
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  const [button, field] = [...document.body.children] as [Element, Element];
  const send = (name: string, target: Element, clientX = 5) => {
    const touch = new Touch({ identifier: 1, target, clientX, clientY: 5 });
    const touches = name === 'touchend' ? [] : [touch];
    target.dispatchEvent(new TouchEvent(name, { bubbles: true, touches, changedTouches: [touch] }));
  };
  // By default the finger moves from 5 to 8, which is 3 pixels and within the slack of 10; a move
  // to 40 is 35 and ends the press. The 600 ms outlast the 500 that a press needs.
  const rest = (target: Element, movedTo = 8) => {
    send('touchstart', target);
    send('touchmove', target, movedTo);
    vi.advanceTimersByTime(600);
    send('touchend', target);
  };
  const lifted = vi.fn();
  button.addEventListener('touchend', lifted);
  rest(button, 40);
  rest(field);
  expect(opened).not.toHaveBeenCalled();
  expect(lifted).toHaveBeenCalledOnce();
  rest(button);
  // Still one call, from the press that moved: once a menu is open, `touchend` is stopped at the
  // window and doesn't reach the button.
  expect(lifted).toHaveBeenCalledOnce();
  expect(opened).toHaveBeenCalledOnce();
  expect(opened.mock.calls[0]?.[0]).toMatchObject({ clientX: 5, target: button });
});
