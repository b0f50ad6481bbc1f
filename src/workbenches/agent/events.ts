declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** An install, update or repair of the agent's runtime has ended, however it did. */
    orvex_qel_runtime_install_settled: undefined;
    /** Shows the agent's workspace. The user has agreed to the risk notice, just now or earlier. */
    orvex_open_qel_workspace: { reason: 'ok' | 'risk-confirmed' };
  }
}
