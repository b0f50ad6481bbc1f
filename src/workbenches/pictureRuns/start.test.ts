import { expect, it, onTestFinished } from 'vitest';
import { specialRetryOf } from '@/canvas/nodes/run/waysOut';
import { startPictureRuns } from './start';

it("a preset that has a tool's name doesn't make its runs a tool's", () => {
  onTestFinished(startPictureRuns());
  const ofTool = { viewModeName: '多角度' };
  expect(specialRetryOf('n', ofTool)).toBeDefined();
  expect(specialRetryOf('n', { ...ofTool, viewMode: 'custom-preset-1' })).toBeUndefined();
});
