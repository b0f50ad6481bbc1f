import { isRecord } from '@/common/isRecord';
import { readAccountId } from '@/platform/identity';
import { getPageInstallId } from '@/platform/installId';

/**
 * A task that was ordered and may be charged, as whoever waits for it keeps it. It is stored before the wait begins, and
 * whoever finds one asks for it before ordering again.
 */
export interface StoredTask {
  /** Usually "<scope>:<id>". */
  taskId: string;
  /** Milliseconds. */
  startedAt: number;
  /** The account that pays. No other account's key can see the task. */
  accountId?: string;
  /** The installation that started the task. */
  originDeviceId?: string;
}

/** The account and the device to which a task belongs that begins now. */
export const taskOwner = (): Pick<StoredTask, 'accountId' | 'originDeviceId'> => ({
  accountId: readAccountId() || undefined,
  originDeviceId: getPageInstallId(),
});

/** The account is the one that has ordered it: another may be logged in when the answer comes. */
export const storeTask = (taskId: string, accountId: string | undefined): StoredTask => ({
  taskId,
  startedAt: Date.now(),
  ...taskOwner(),
  accountId,
});

export const isStoredTask = (value: unknown): value is StoredTask =>
  isRecord(value) && typeof value.taskId === 'string' && typeof value.startedAt === 'number';

/** A task without an account was stored by an earlier version, or by somebody who has only a key. */
export const isOfOtherAccount = ({ accountId }: Pick<StoredTask, 'accountId'>): boolean =>
  Boolean(accountId) && accountId !== readAccountId();

/**
 * Whether this page is to ask for a stored task. Another device's task is left to that device, unless it has evidently
 * given up; another account's waits for that account.
 */
export function shouldAdoptTask(
  task: Omit<StoredTask, 'taskId'>,
  {
    budgetMs,
    now = Date.now(),
    deviceId = getPageInstallId(),
  }: { budgetMs: number; now?: number; deviceId?: string },
): boolean {
  if (isOfOtherAccount(task)) return false;
  return !task.originDeviceId || task.originDeviceId === deviceId || now - task.startedAt > budgetMs;
}
