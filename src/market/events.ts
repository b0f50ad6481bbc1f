declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Something that is the user's on the marketplace has changed: a work, a bid, an order. */
    orvex_market_changed: undefined;
    /** Opens the dialog that offers a node's result on the plaza. */
    orvex_publish_node: { nodeId: string; kind: 'sale' | 'share' };
  }
}
