import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { useRetouchWork } from './useRetouchWork';

test('a prompt that was polished for a panel that was closed shows in the one that is open by then', async () => {
  installCanvas({ nodes: [node('photo', { image: 'asset://a' })] });
  const visit = () => renderHook(() => useRetouchWork('photo', 'asset://a'));
  const first = await visit();
  const { polished } = first.result.current;
  await first.unmount();
  const second = await visit();
  await second.act(() => polished('把窗户换成木门'));
  expect(second.result.current.prompt).toBe('把窗户换成木门');
});
