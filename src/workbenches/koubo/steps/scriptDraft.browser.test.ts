import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { KouboOutputs } from '../records';
import { useScriptDraft } from './ScriptStep';

test('own words stay to be had however often they are rewritten, and so do those that were corrected', async () => {
  const script = (text: string, isRewritten?: true) =>
    ({ text, title: '茶', isRewritten }) as KouboOutputs['script'];
  const shown = await renderHook((output?: KouboOutputs['script']) => useScriptDraft('rewritten', output), {
    initialProps: script('自己写的'),
  });
  const [replaced] = [() => shown.result.current[2]];
  await shown.rerender(script('改写一', true));
  await shown.rerender(script('改写二', true));
  expect(replaced()).toBe('自己写的');
  await shown.act(() => shown.result.current[1]({ text: '改写二，改过' }));
  await shown.rerender(script('改写三', true));
  expect(replaced()).toBe('改写二，改过');
  // What was brought from a link isn't a rewriting.
  await shown.rerender(script('提取的'));
  await shown.rerender(script('改写四', true));
  expect(replaced()).toBe('提取的');
});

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
