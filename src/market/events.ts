declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Opens the dialog that offers a node's result on the plaza. */
    orvex_publish_node: { nodeId: string; kind: 'sale' | 'share' };
  }
}
