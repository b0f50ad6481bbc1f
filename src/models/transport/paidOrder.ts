declare const booked: unique symbol;

/**
 * The permit without which no request that costs money can be sent. Only the book of orders makes one, so every payment
 * has been noted before: see `orders`.
 */
export interface PaidOrder {
  readonly [booked]: true;
  /**
   * The request leaves now, and may be charged from here on. Fails when that can't be noted; then nothing may be sent.
   */
  leaves(): Promise<void>;
}

/** The order of requests that are only written for a quote: they can't be sent. */
export const neverSent = {
  leaves: () => Promise.reject(new Error('This request was written for a quote')),
} as PaidOrder;
