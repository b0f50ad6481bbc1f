/** Whether a text is an address on the network. */
export const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text);
