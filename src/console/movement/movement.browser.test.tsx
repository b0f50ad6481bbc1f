import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { create } from 'zustand';
import { applyMovementSelection } from '@/generation/shots/movementSelection';
import type { StoryboardShot } from '@/generation/shots/records';
import { createStoryboardShot } from '@/generation/shots/storyboard';
import { CameraMovementDesigner } from './CameraMovementDesigner';
import { replaceMovementText } from './movementRules';

test.each([
  ['推', '摇', '摇'],
  ['猫，推', '', '猫'],
  ['推, 猫，', '摇', '猫, 摇'],
  ['猫, 推, 狗', '摇', '猫, 推, 狗, 摇'],
])('in %j the movement 推 gives way to %j', (prompt, next, expected) => {
  expect(replaceMovementText(prompt, '推', next)).toBe(expected);
});

const useHost = create(() => ({
  prompt: '猫, 缓慢推进（slow push in）',
  shot: applyMovementSelection(createStoryboardShot(0), { presetId: 'slow_push' }) as StoryboardShot | null,
}));

const Host = () => (
  <CameraMovementDesigner
    visible
    {...useHost()}
    onChange={shot => useHost.setState({ shot })}
    onPromptSync={prompt => useHost.setState({ prompt })}
  />
);

test('a reused movement leaves the prompt when another one is applied, and stays with it when none is', async () => {
  useHost.setState(useHost.getInitialState());
  await render(<Host />);
  const press = async (...names: (string | RegExp)[]) => {
    for (const name of names) await page.getByRole('button', { name }).click();
  };

  await press(/^运镜/, /^环绕观察/, '关闭');
  expect(useHost.getState()).toEqual(useHost.getInitialState());
  await press(/^运镜/, /^环绕观察/, '完成');
  expect(useHost.getState().prompt).toBe('猫, 环绕观察（slow orbit shot）');

  await press(/^运镜/, '长曝光', '星光效果', '渐变光影');
  expect(useHost.getState().shot?.movementOptics).toEqual(['long_exposure', 'starburst']);
  await press('清空选中');
  expect(useHost.getState()).toEqual({ prompt: '猫', shot: null });
});
