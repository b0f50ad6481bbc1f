import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { addLogSink, type LogLevel, writeLogLine } from '@/common/log';

const largestLog = 5 * 1024 * 1024;

/** One line of the host's log, whose tag may be a page's. */
export function mainLog(level: LogLevel, tag: string, message: string): void {
  writeLogLine(level, tag, message);
}

export function logFolder(userData: string): string {
  return join(userData, 'logs');
}

/** Adds a line to a log. A full file becomes an ".old.log", in the place of the one before. */
export function appendToLog(file: string, line: string): void {
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  if (size + line.length > largestLog) renameSync(file, file.replace(/log$/, 'old.log'));
  appendFileSync(file, `${line}\n`);
}

/**
 * Writes every log line of this process to `logs/renderer.log` as well.
 * Lines are written at once: what happened right before a crash is what support needs. Answers how to stop.
 */
export function writeLogsTo(userData: string, now = () => new Date()): () => void {
  const file = join(logFolder(userData), 'renderer.log');
  mkdirSync(logFolder(userData), { recursive: true });
  return addLogSink((level, tag, message) =>
    appendToLog(file, `${now().toISOString()} ${level} [${tag}] ${message}`),
  );
}
