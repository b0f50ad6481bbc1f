export {};

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_open_topup: undefined;
  }
}
