declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** The models that the user has hidden in the settings; without a list they are read from the store. */
    'orvex:model-visibility-change': string[] | undefined;
  }
}
