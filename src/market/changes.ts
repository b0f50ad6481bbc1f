import { createListeners } from '@/common/listeners';

/** Something that is the user's on the marketplace has changed: a work, a bid, an order. */
export const marketChanges = createListeners();
/** Something that the user keeps of those whom they invited may have changed. */
export const referralChanges = createListeners();
