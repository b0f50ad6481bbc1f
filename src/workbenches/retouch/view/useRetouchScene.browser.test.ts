import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { leaveWorkbenches } from '@/projects/leaving/leaveGuards';
import { useRetouchScene } from './useRetouchScene';

test('a text that is being written on a photo stays when the window closes', async () => {
  const stage = document.body.appendChild(document.createElement('div'));
  stage.style.cssText = 'position: fixed; inset: 0; width: 600px; height: 400px';
  onTestFinished(() => stage.remove());
  const photo = Object.assign(document.createElement('canvas'), { width: 300, height: 200 });
  const onMarks = vi.fn();
  const request = {
    imageUrl: photo.toDataURL(),
    isBoard: false,
    kept: undefined,
    marks: undefined,
    onMarks,
    onKeep() {},
  };
  const { result } = await renderHook(() => useRetouchScene({ current: stage }, request));
  await expect.poll(() => result.current.scene).toBeDefined();
  result.current.scene?.setTool('text');
  await userEvent.click(stage, { position: { x: 300, y: 200 } });
  await userEvent.keyboard('oak door');
  await leaveWorkbenches();
  expect(JSON.stringify(onMarks.mock.lastCall)).toContain('oak door');
});
