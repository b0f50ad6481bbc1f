export {};

declare module '@/common/windowEvents' {
  /** Requests to the console. */
  interface WindowEvents {
    /** The backup pool becomes this one node. */
    orvex_add_backup_candidate: { nodeId: string };
    orvex_clear_candidate_pool: undefined;
    /** A prompt card of the chat: its prompt replaces the console's, and runs. */
    orvex_chat_generate_node: { prompt: string };
  }
}
