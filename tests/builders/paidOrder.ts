import type { PaidOrder } from '@/models/transport/paidOrder';

/** For tests of what is sent, which ask no book. */
export const order = { leaves: async () => {} } as PaidOrder;
