import { createListeners } from '@/common/listeners';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';

/** With Ctrl or Cmd a marquee adds to the selection; with Shift it replaces it. */
export type MarqueeModifier = 'mod' | 'shift';

const listeners = createListeners();
let modifier: MarqueeModifier = readSetting(settingsKeys.canvasMarqueeModifier) === 'shift' ? 'shift' : 'mod';

export const marqueeModifierStore = {
  subscribe: listeners.add,
  getSnapshot: () => modifier,
  set(next: MarqueeModifier): void {
    modifier = next;
    writeSetting(settingsKeys.canvasMarqueeModifier, next);
    listeners.call();
  },
};
