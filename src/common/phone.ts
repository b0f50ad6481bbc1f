/** Mainland mobile numbers, the only ones that receive codes. */
export const isMobileNumber = (text: unknown): text is string =>
  typeof text === 'string' && /^1[3-9]\d{9}$/.test(text);

/** A code from a text message. */
export const isSmsCode = (text: unknown): text is string => typeof text === 'string' && /^\d{6}$/.test(text);
