/**
 * Types the window event that names the desk's node.
 */
declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_open_director_desk: { nodeId: string };
  }
}
