declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_open_comic_workbench: { nodeId: string };
  }
}
