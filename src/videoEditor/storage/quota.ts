import { formatBytes } from '@/common/formatBytes';

/** Kept free of media, so that the cut itself and the studio's projects can still be saved. */
export const STORAGE_RESERVE_BYTES = 50 * 1024 ** 2;

/** A browser that keeps the disk's size from pages reports exactly this much room, however much more there is. */
export const CONCEALED_HEADROOM_BYTES = 10 * 1024 ** 3;

/** Null where the runtime doesn't tell. */
export interface StorageQuotaStatus {
  quotaBytes: number | null;
  usageBytes: number | null;
  headroomBytes: number | null;
  availableBytes: number | null;
}

function toByteCount(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : null;
}

export async function estimateStorageQuota(): Promise<StorageQuotaStatus> {
  const estimate = await globalThis.navigator?.storage?.estimate?.();
  const quotaBytes = toByteCount(estimate?.quota);
  const usageBytes = toByteCount(estimate?.usage);
  if (quotaBytes === null || usageBytes === null)
    return { quotaBytes, usageBytes, headroomBytes: null, availableBytes: null };
  const headroomBytes = Math.max(quotaBytes - usageBytes, 0);
  const availableBytes = Math.max(headroomBytes - STORAGE_RESERVE_BYTES, 0);
  return { quotaBytes, usageBytes, headroomBytes, availableBytes };
}

export class StorageQuotaError extends Error {
  override readonly name = 'StorageQuotaError';
  readonly requiredBytes: number;

  constructor({ requiredBytes }: { requiredBytes: number }) {
    super(`保存这个文件需要 ${formatBytes(requiredBytes)}，请释放一些空间后重试。`);
    this.requiredBytes = requiredBytes;
  }
}

export function isQuotaExceededError({ error }: { error: unknown }): boolean {
  return (
    error instanceof StorageQuotaError || (error instanceof Error && error.name === 'QuotaExceededError')
  );
}
