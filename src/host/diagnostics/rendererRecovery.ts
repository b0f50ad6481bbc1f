import { maskSecrets } from '@/common/redact';
import { mainLog } from '../mainLog';
import type { CrashRecorder } from './crashRecorder';
import { isSoftwareRendering } from './gpu';
import type { ConsoleMessage, WatchedWindow } from './records';

const recoverableReasons = ['crashed', 'oom', 'killed', 'abnormal-exit'];

export interface RecoveryQuestion {
  reason: string;
  nowMs: number;
  recentReloadTimestamps: readonly number[];
  /** The graphics process has failed, and the browser has given up on it until its next start. */
  softwareRenderFallback: boolean;
  relaunchAllowed: boolean;
  windowMs?: number;
  maxReloads?: number;
}

export interface RecoveryDecision {
  action: 'reload' | 'relaunch' | 'none';
  shouldReload: boolean;
  nextReloadTimestamps: number[];
}

export function decideRendererRecovery(question: RecoveryQuestion): RecoveryDecision {
  const { reason, nowMs, windowMs = 120_000, maxReloads = 3 } = question;
  const kept = question.recentReloadTimestamps.filter(time => nowMs - time < windowMs);
  const none: RecoveryDecision = { action: 'none', shouldReload: false, nextReloadTimestamps: kept };
  if (!recoverableReasons.includes(reason)) return none;
  if (question.softwareRenderFallback && question.relaunchAllowed) return { ...none, action: 'relaunch' };
  if (kept.length >= maxReloads) return none;
  return { action: 'reload', shouldReload: true, nextReloadTimestamps: [...kept, nowMs] };
}

const consoleTags = ['log', 'warn', 'error', 'info'];
const consoleNoise = /^\[vite\]|React DevTools|ResizeObserver loop/;

function logConsoleMessage({ level, text, source, line }: ConsoleMessage): void {
  if (level < 1 || consoleNoise.test(text)) return;
  const message = maskSecrets(text).slice(0, 2000);
  mainLog('console', consoleTags[level] ?? `lvl${level}`, `${message} (${source}:${line})`);
}

/** Logs what goes wrong in the page, and brings it back when its process dies. */
export function watchRendererProcess(
  { events, reload, lastGpu }: Pick<WatchedWindow, 'events' | 'reload' | 'lastGpu'>,
  recorder: Pick<CrashRecorder, 'notePageGone' | 'gpuCrashes'>,
  /** Undefined where the studio can't start itself anew, or may not again. */
  relaunch: (() => void) | undefined,
): void {
  const log = (level: 'warn' | 'error', line: string) => mainLog(level, 'render-process-gone', line);
  let reloads: number[] = [];

  events.on('console', logConsoleMessage);
  events.on('loadFailed', address => mainLog('error', 'did-fail-load', `无法加载 @ ${address}`));
  events.on('startupScriptFailed', (path, stack) =>
    mainLog('error', 'startup-script-error', `${path}: ${stack}`),
  );
  events.on('pageGone', departure => {
    const { reason, exitCode } = departure;
    mainLog('console', 'Main', `渲染进程消失: ${reason} ${JSON.stringify(departure)}`);
    log('error', `${reason} (exitCode=${exitCode})`);
    const { action, nextReloadTimestamps } = decideRendererRecovery({
      reason,
      nowMs: Date.now(),
      recentReloadTimestamps: reloads,
      softwareRenderFallback:
        recorder.gpuCrashes() > 0 && isSoftwareRendering(lastGpu()?.featureStatus ?? {}),
      relaunchAllowed: relaunch !== undefined,
    });
    reloads = nextReloadTimestamps;
    recorder.notePageGone(departure, action !== 'none');

    if (action === 'relaunch') {
      log('warn', `渲染进程 ${reason} 且硬件加速已禁用 → 整应用 relaunch 恢复硬件加速`);
      relaunch?.();
    } else if (action === 'reload') {
      log('warn', `渲染进程 ${reason} → 自愈重载(窗口内第 ${reloads.length} 次)`);
      reload();
    } else {
      log('error', `渲染进程 ${reason} 未自愈(不可恢复原因或窗口内重载已达上限),窗口保持`);
    }
  });
}
