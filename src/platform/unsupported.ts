import type { HostResult } from '@/common/results';

export const unsupportedText = (feature: string) => `当前平台不支持：${feature}`;

/** Thrown where a feature is missing in this edition and the caller expects no result record. */
export class PlatformUnsupportedError extends Error {
  override name = 'PlatformUnsupportedError';
  readonly code = 'PLATFORM_UNSUPPORTED';

  constructor(readonly feature: string) {
    super(unsupportedText(feature));
  }
}

export type UnsupportedResult = HostResult & { success: false; code: string; error: string };

export function unsupportedResult(feature: string): UnsupportedResult {
  return { success: false, code: 'PLATFORM_UNSUPPORTED', error: unsupportedText(feature) };
}
