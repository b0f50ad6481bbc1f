/*
 * Checks that a close callback kept from an earlier opening of an overlay leaves a later opening
 * alone.
 */
import { expect, onTestFinished, test } from 'vitest';
import { sendWindowEvent } from '@/common/windowEvents';
import { hostedOverlay } from './hostedOverlay';

test('what an overlay has begun closes no other that was opened since', () => {
  const overlay = hostedOverlay({
    opensOn: 'orvex_open_collage_editor',
    load: async () => () => null,
    closesWith: 'project',
  });
  onTestFinished(overlay.listen());
  const open = (nodeId: string) => {
    sendWindowEvent('orvex_open_collage_editor', { nodeId });
    return overlay.state.getState();
  };
  const first = open('a');
  first?.onClose();
  const second = open('b');
  // The first opening had turn 1 and the open one has turn 2, so this late call changes nothing.
  first?.onClose();
  expect(overlay.state.getState()).toBe(second);
  second?.onClose();
  expect(overlay.state.getState()).toBeNull();
});
