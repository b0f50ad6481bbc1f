declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** An install, update or repair of the agent's runtime has ended, however it did. */
    orvex_qel_runtime_install_settled: undefined;
  }
}

export {};
