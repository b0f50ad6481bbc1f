import { appendFileSync, mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { userDataFolder } from './openHost.mjs';

function logFile(): string {
  try {
    const folder = userDataFolder();
    mkdirSync(folder, { recursive: true });
    return join(folder, 'boot-crash.log');
  } catch {
    return join(tmpdir(), 'boot-crash.log');
  }
}

/** Imported before everything else, so that also a failure while modules load leaves a trace. */
process.on('uncaughtException', error => {
  try {
    const text = error?.stack ?? String(error);
    appendFileSync(logFile(), `[${new Date().toISOString()}] [early-crash] pid=${process.pid} ${text}\n`);
  } catch {
    // Nothing is left that could report a failed write.
  }
  // Once the host has its own handlers, they decide.
  if (process.listenerCount('uncaughtException') > 1) return;
  console.error(error);
  process.exit(1);
});
