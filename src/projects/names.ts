import { clockText, dayText } from '@/common/timeTexts';

const shortTime = (date: Date) => `${dayText(date)} ${clockText(date)}`;

export { newDatedId as newProjectId } from '@/common/recordId';

/** What the user typed; without that, a name that tells the project from the others. */
export function defaultProjectName(requested: string, now: number): string {
  return requested.trim() || `未命名项目 ${shortTime(new Date(now))}`;
}

/** For the copy of a project that gives way to its cloud version. */
export function backupCopyName(name: string, date: Date): string {
  return `${name || '未命名项目'}（本机备份 ${shortTime(date)}）`;
}

/** For the copy of a cloud version that gives way to this device's. */
export const cloudBackupName = (name: string, date: Date): string => `${name}（云端备份 ${shortTime(date)}）`;
