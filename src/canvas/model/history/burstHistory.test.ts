import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startBurstHistory, type UndoStacks } from './burstHistory';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start(stacks?: UndoStacks<{ text: string }>) {
  const state = { text: '' };
  const set = (text: string, pauseMs = 0) => {
    state.text = text;
    history.notice();
    vi.advanceTimersByTime(pauseMs);
  };
  const history = startBurstHistory({ read: () => ({ ...state }), apply: ({ text }) => set(text), stacks });
  const steps = (direction: 'undo' | 'redo') => {
    const texts = [];
    while (direction === 'undo' ? history.canUndo : history.canRedo) {
      history[direction]();
      texts.push(state.text);
    }
    return texts;
  };
  return { history, set, steps };
}

test('a burst is one step, also while it is open; what settles at the start is none', () => {
  const { set, steps } = start();
  set('restored', 600);
  set('a', 499);
  set('ab', 500);
  set('abx', 100);
  set('ab', 500);
  set('abc');
  expect(steps('undo')).toEqual(['ab', 'restored']);
  expect(steps('redo')).toEqual(['ab', 'abc']);
});

test('a new edit ends the old future, even when it is undone at once', () => {
  const { history, set, steps } = start();
  set('', 600);
  set('a', 500);
  history.undo();
  set('b');
  history.undo();
  expect(steps('redo')).toEqual(['b']);
});

test('the stacks outlive the history with its open burst, and drop their oldest steps', () => {
  const stacks: UndoStacks<{ text: string }> = { past: [], future: [] };
  const { history, set } = start(stacks);
  set('', 600);
  for (let step = 1; step <= 80; step++) set(`${step}`, 500);
  set('open');
  history.stop();
  const texts = stacks.past.map(({ snapshot }) => snapshot.text);
  expect([texts.length, texts[0], texts.at(-1)]).toEqual([80, '1', '80']);
});
