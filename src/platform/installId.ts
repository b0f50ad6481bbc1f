import { readSetting, settingsKeys, writeSetting } from '@/common/settings';

let unstored: string | undefined;

/** Tells this installation from the user's others. It says nothing about the user or the machine. */
export function getPageInstallId(): string {
  const stored = readSetting(settingsKeys.installId);
  if (stored) return stored;
  unstored ??= crypto.randomUUID();
  writeSetting(settingsKeys.installId, unstored);
  return unstored;
}
