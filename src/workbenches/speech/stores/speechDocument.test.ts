import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSpeechDocument } from './speechDocument';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start() {
  const document = createSpeechDocument({
    page: 'speech',
    initial: () => ({ text: '', rate: 1, mode: 'flash', selected: 0 }),
    fields: {
      text: { group: 'text', label: '编辑文案' },
      rate: { group: 'rate', label: '调整语速' },
      mode: { group: 'mode', label: '切换模式', lock: true, labelOf: (_, mode) => `切换到 ${mode}` },
    },
  });
  vi.advanceTimersByTime(1);
  const { change, history } = document;
  const undoAll = () => {
    const labels = [];
    for (let step = history.summary.getState(); step.canUndo; step = history.summary.getState()) {
      labels.push(step.undoLabel);
      history.undo();
    }
    return labels.reverse();
  };
  const after = (ms: number, patch: Parameters<typeof change>[0]) => {
    vi.advanceTimersByTime(ms);
    change(patch);
  };
  return { document, after, undoAll, ...history };
}

test.each<[string, (at: ReturnType<typeof start>) => void, string[]]>([
  [
    'one field, until the user pauses',
    ({ after }) => {
      after(0, { text: 'a' });
      after(499, { text: 'ab' });
      after(500, { text: 'abc' });
    },
    ['编辑文案', '编辑文案'],
  ],
  [
    'another field begins another step',
    ({ after }) => {
      after(0, { rate: 2 });
      after(100, { text: 'a' });
    },
    ['调整语速', '编辑文案'],
  ],
  [
    'what changes together is one step',
    ({ after }) => {
      after(0, { rate: 2 });
      after(10, { text: 'a' });
    },
    ['调整语速'],
  ],
  [
    'a locked field takes in what follows',
    ({ after }) => {
      after(0, { mode: 'clone' });
      after(100, { text: 'a' });
    },
    ['切换到 clone'],
  ],
  [
    'a named step stands alone',
    ({ document, after }) => {
      after(0, { text: 'a' });
      vi.advanceTimersByTime(10);
      document.step('载入模板', () => document.change({ text: 'b', rate: 2 }));
    },
    ['编辑文案', '载入模板'],
  ],
  [
    'an edit taken back by hand is none, nor is a field without an undo',
    ({ after }) => {
      after(0, { text: 'a' });
      after(100, { text: '' });
      after(600, { selected: 3 });
    },
    [],
  ],
])('steps: %s', (_, edit, labels) => {
  const at = start();
  edit(at);
  vi.advanceTimersByTime(1000);
  expect(at.undoAll()).toEqual(labels);
  expect(at.document.read()).toMatchObject({ text: '', rate: 1, mode: 'flash' });
});

test('undo before the pause offers a redo, which the next edit ends', () => {
  const { document, after, undo, redo, summary } = start();
  after(0, { text: 'a' });
  undo();
  expect([document.read().text, summary.getState().redoLabel]).toEqual(['', '编辑文案']);
  redo();
  expect(document.read().text).toBe('a');
  undo();
  after(0, { rate: 2 });
  expect(summary.getState()).toMatchObject({ canRedo: false, undoLabel: '调整语速' });
});
