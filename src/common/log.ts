import { errorMessage } from './errors';
import { maskSecrets } from './redact';

export type LogLevel = 'info' | 'warn' | 'error' | 'console';

export type LogSink = (level: LogLevel, tag: string, message: string) => void;

let isConsoleQuiet = false;

/** Leaves only errors on the console, for a process that people start in a terminal. */
export function quietenConsole(): void {
  isConsoleQuiet = true;
}

const writeToConsole: LogSink = (level, tag, message) => {
  if (isConsoleQuiet && level !== 'error') return;
  const write = level === 'error' ? console.error : level === 'warn' ? console.warn : console.info;
  write(`[${tag}] ${message}`);
};

let sinks: LogSink[] = [writeToConsole];

/** Sends every later log line to one more place; answers how to stop that. */
export function addLogSink(sink: LogSink): () => void {
  sinks = [...sinks, sink];
  return () => {
    sinks = sinks.filter(other => other !== sink);
  };
}

function loggedText(part: unknown): string {
  if (typeof part === 'string') return part;
  if (part instanceof Error) return errorMessage(part, part.name);
  try {
    return JSON.stringify(part) ?? String(part);
  } catch {
    return String(part);
  }
}

/** One masked line. Components use `createLog`; this is for lines whose tag comes from elsewhere. */
export function writeLogLine(level: LogLevel, tag: string, ...parts: unknown[]): void {
  const message = maskSecrets(parts.map(loggedText).join(' '));
  for (const sink of sinks) {
    try {
      sink(level, tag, message);
    } catch {
      // A log that can't be written must not fail what it reports on.
    }
  }
}

export interface Log {
  info(...parts: unknown[]): void;
  warn(...parts: unknown[]): void;
  error(...parts: unknown[]): void;
}

/** Writes masked lines for one component. Each begins with its tag in brackets. */
export function createLog(tag: string): Log {
  return {
    info: (...parts) => writeLogLine('info', tag, ...parts),
    warn: (...parts) => writeLogLine('warn', tag, ...parts),
    error: (...parts) => writeLogLine('error', tag, ...parts),
  };
}
