declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Something that is the user's on the marketplace has changed: a work, a bid, an order. */
    orvex_market_changed: undefined;
  }
}

export {};
