/*
 * Follows an install across a restart. An attempt is counted in the pending record and logged
 * before the install; at a later start the recorded version is compared with the running one. If
 * they differ and the attempt is recent, a diagnosis is scheduled.
 */
import { installFolder } from '../folders';
import { diagnoseFailedInstall } from './diagnosis';
import type { PendingUpdateStore } from './pendingUpdate';
import type { UpdateLog } from './updateLog';

export interface InstallHistoryParts {
  pending: PendingUpdateStore;
  runningVersion: string;
  releasesFolder: string;
  updateLog: UpdateLog;
}

const ways = { restart: '点了立即重启', quit: '退出时静默安装' };
export type InstallMode = keyof typeof ways;

/** Older attempts have left no traces worth looking for. */
const recentMs = 24 * 60 * 60 * 1000;

export function recordInstallAttempt(mode: InstallMode, parts: InstallHistoryParts): void {
  const { pending, runningVersion, updateLog } = parts;
  // Without a pending record the count is 0 and the target below shows as "?"; the attempt is
  // logged all the same.
  const attempt = pending.markInstallAttempt(Date.now());
  const target = pending.read()?.version ?? '?';
  updateLog(
    'install',
    `开始安装 ${runningVersion} → ${target}（第 ${attempt} 次，${ways[mode]}）安装目录 ${installFolder}`,
  );
  const megabytes = Math.round(process.memoryUsage.rss() / 1024 / 1024);
  updateLog(
    'install',
    `进程快照 pid=${process.pid} rss=${megabytes}MB uptime=${Math.round(process.uptime())}s`,
  );
}

/** Notes at the start whether the last install took effect. */
export function checkLastInstall(parts: InstallHistoryParts, delayMs = 8000): void {
  const { pending, runningVersion, releasesFolder, updateLog } = parts;
  const record = pending.read();
  // A version that was downloaded but never attempted leaves nothing to judge.
  if (!record || record.installAttempts <= 0) return;
  const { version, installAttempts } = record;
  // The record isn't cleared here, so this line is logged again at each check while the record
  // remains.
  if (version === runningVersion) {
    updateLog('install', `上次安装已生效：当前 ${runningVersion}（共尝试 ${installAttempts} 次）`);
    return;
  }
  updateLog(
    'install',
    `上次安装未生效：目标 ${version}，当前仍是 ${runningVersion}（已尝试 ${installAttempts} 次）`,
  );
  // A lastAttemptAt of 0 means the time is unknown; it is taken as now, so the diagnosis still
  // runs.
  const attemptAt = record.lastAttemptAt || Date.now();
  if (Date.now() - attemptAt > recentMs) return;
  // Unreferenced, the timer doesn't keep the process alive; if the studio ends sooner, the
  // diagnosis is dropped.
  setTimeout(() => diagnoseFailedInstall(attemptAt, releasesFolder, updateLog), delayMs).unref();
}
