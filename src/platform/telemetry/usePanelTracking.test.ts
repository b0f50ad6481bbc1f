/*
 * Runs the panel reporter without React and notes what it would track.
 */
import { expect, it } from 'vitest';
import { createPanelReporter } from './usePanelTracking';

it('reports a panel once however often it is drawn, and closes one before it opens the next', async () => {
  const told: string[] = [];
  const show = createPanelReporter((name, { feature_key } = {}) => told.push(`${name} ${feature_key}`));
  show('relight')();
  show('relight')();
  const hide = show('adjust');
  // Both queued closes run here, find a panel shown and leave `adjust` open.
  await Promise.resolve();
  expect(told).toEqual(['panel.open relight', 'panel.close relight', 'panel.open adjust']);
  hide();
  await Promise.resolve();
  expect(told.slice(3)).toEqual(['panel.close adjust']);
});
