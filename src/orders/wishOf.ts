import { fnv1a } from '@/common/fnv1a';

/** The wish of an order from all that is asked for. It is stored with the order, so it never changes. */
export const wishOf = (wanted: unknown): string => fnv1a(JSON.stringify(wanted)).toString(36);
