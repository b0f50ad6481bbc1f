/*
 * Checks how a movement's text is exchanged inside a prompt, first by the bare function and then
 * through the chip and the dialog in a browser, with a small store as the owner of the prompt.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { create } from 'zustand';
import { CameraMovementDesigner } from './CameraMovementDesigner';
import { replaceMovementText } from './movementRules';

// The comma before the movement goes with it, or else the one after it: in 猫。推, 狗 none stands
// before, so 猫。狗 remains.
test.each([
  ['推', '摇', '摇'],
  ['猫，推', '', '猫'],
  ['推, 猫，', '摇', '猫, 摇'],
  ['猫, 推，狗', '摇', '猫，狗, 摇'],
  ['猫。推, 狗', '', '猫。狗'],
])('in %j the movement 推 gives way to %j', (prompt, next, expected) => {
  expect(replaceMovementText(prompt, '推', next)).toBe(expected);
});

const useHost = create(() => ({ prompt: '猫, 缓慢推进（slow push in）' }));

const Host = () => (
  <CameraMovementDesigner {...useHost()} onPromptSync={prompt => useHost.setState({ prompt })} />
);

test('a movement gives way to another one, and is gone with its text', async () => {
  useHost.setState(useHost.getInitialState());
  await render(<Host />);
  const press = async (...names: (string | RegExp)[]) => {
    for (const name of names) await page.getByRole('button', { name }).click();
  };

  // Closing drops the chosen preset, so the prompt stays as it was.
  await press(/^运镜/, /^环绕观察/, '关闭');
  expect(useHost.getState()).toEqual(useHost.getInitialState());
  await press(/^运镜/, /^环绕观察/, '完成');
  expect(useHost.getState().prompt).toBe('猫, 环绕观察（slow orbit shot）');

  // The third effect exceeds the limit of two, so the text must end with the second.
  await press(/^运镜/, '长曝光', '星光效果', '渐变光影');
  await press('完成');
  expect(useHost.getState().prompt).toMatch(/长曝光（long exposure），星光效果（starburst）$/);
  useHost.setState({ prompt: '镜头固定不动，教室' });
  await expect.element(page.getByRole('button', { name: '运镜' })).toHaveAttribute('aria-pressed', 'false');
});
