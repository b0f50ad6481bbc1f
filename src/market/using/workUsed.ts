import { createListeners } from '@/common/listeners';

/** A work of the plaza has gone onto the canvas. */
export const workUsed = createListeners();
