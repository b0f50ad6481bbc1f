import { afterEach, expect, test, vi } from 'vitest';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { createLevelOfDetailStore } from '../../modes/levelOfDetail';
import { describeRun, freshRun, pollRun } from '../loading/loadRun';
import { setGesture, startInteractionFlags, useCanvasInteractionFlags } from './interactionFlags';

afterEach(() => void vi.useRealTimers());

const isInteracting = () => document.body.classList.contains('canvas-interacting');

test('gestures in quick succession count as one, and leaving the canvas ends them at once', () => {
  vi.useFakeTimers();
  const stop = startInteractionFlags();
  setGesture('move', true);
  setGesture('move', false);
  vi.advanceTimersByTime(90);
  setGesture('nodeDrag', true);
  vi.advanceTimersByTime(90);
  expect(isInteracting()).toBe(true);
  setGesture('nodeDrag', false);
  vi.advanceTimersByTime(150);
  expect([isInteracting(), useCanvasInteractionFlags.getState().miniMapSuspended]).toEqual([false, true]);

  setGesture('move', true);
  stop();
  expect([isInteracting(), renderQualityStore.isGestureActive()]).toEqual([false, false]);
});

test('low detail begins sooner while the view moves, and ends later than it begins', () => {
  const store = createLevelOfDetailStore();
  const told: string[] = [];
  store.subscribe(() => told.push(store.getDetailSnapshot()));
  store.applyZoom(0.4);
  store.setGestureActive(true);
  store.setGestureActive(true);
  store.applyZoom(0.25);
  store.setGestureActive(false);
  store.applyZoom(0.33);
  expect([told, store.getGestureEpoch()]).toEqual([['gesture', 'static'], 1]);
  store.applyZoom(0.4);
  expect(store.getSnapshot()).toBe(false);
});

test.each([
  [1200, 'info', '画布加载完成 total=1000ms | nodes=9 | staged=0 | active=yes'],
  [0, 'info', '画布加载完成 total=0ms | nodes=9 | staged=0 | active=no'],
  [Infinity, 'warn', '画布加载完成 total=30000ms | nodes=9 | staged=0 | active=yes | timeout=yes'],
])('a load that is busy for %d ms', (busyMs, level, message) => {
  let run = freshRun;
  for (let now = 250; !run.doneBy; now += 250) run = pollRun(run, now, now < busyMs);
  expect(describeRun(run, 9, 0)).toMatchObject({ level, message });
});
