declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_open_element_edit: { nodeId: string };
  }
}
