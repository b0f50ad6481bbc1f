export {};

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** The user chose another API provider; `current_api_provider` holds it. */
    orvex_api_provider_changed: undefined;
  }
}
