import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { KouboOutputs } from '../records';
import { useScriptDraft } from './ScriptStep';

test('a script that comes back with its film stands there as it was saved, without what was typed over it', async () => {
  const script = (text: string) => ({ text, title: '茶' }) as KouboOutputs['script'];
  const shown = await renderHook((output?: KouboOutputs['script']) => useScriptDraft('film', output), {
    initialProps: script('第一稿'),
  });
  await shown.act(() => shown.result.current[1]({ text: '第二稿' }));
  expect(shown.result.current[0].text).toBe('第二稿');
  await shown.rerender(script('第二稿'));
  await shown.rerender(script('第一稿'));
  expect(shown.result.current[0].text).toBe('第一稿');
  // What wasn't saved can be had again.
  await shown.act(() => shown.result.current[1]({ text: '没有保存' }));
  await shown.rerender(script('第二稿'));
  expect(shown.result.current[2]).toBe('没有保存');
});
