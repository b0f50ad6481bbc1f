declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Something that the user keeps of those whom they invited may have changed. */
    orvex_referral_changed: undefined;
  }
}
