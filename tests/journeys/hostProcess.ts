import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { withTimeout } from '@/common/async';

const hostScript = join(import.meta.dirname, '../../dist/host/main.js');

export interface HostProcess {
  pid: number;
  /** Everything that it has printed. */
  output: string[];
  ended: Promise<void>;
  /** Ends it as the system would, and waits until it has gone. */
  stop(signal?: NodeJS.Signals): Promise<void>;
  /** The first printed line that fits. Fails when the host ends before. */
  waitForLine(pattern: RegExp): Promise<string>;
  /** Of a host without a window: under which it lets a browser in. */
  address(): Promise<string>;
}

/** Runs the built host, or a release's launcher. It prints to us only, and its user's documents lie beside its own data. */
export function startHost(
  args: string[],
  environment: Record<string, string>,
  launcher?: string,
): HostProcess {
  const child = spawn(
    launcher ?? process.execPath,
    [...(launcher ? [] : [hostScript]), '--verbose', ...args],
    {
      env: {
        ...process.env,
        TAVREL_CREDENTIALS: 'file',
        HOME: environment.TAVREL_USER_DATA,
        ...environment,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  );
  const output: string[] = [];
  const listeners = new Set<() => void>();
  for (const stream of [child.stdout, child.stderr]) {
    createInterface(stream).on('line', line => {
      output.push(line);
      for (const listener of listeners) listener();
    });
  }
  let hasEnded = false;
  const ended = new Promise<void>(resolve => {
    child.on('exit', () => {
      hasEnded = true;
      for (const listener of listeners) listener();
      resolve();
    });
  });

  const host: HostProcess = {
    pid: child.pid ?? 0,
    output,
    ended,
    async stop(signal = 'SIGTERM') {
      child.kill(signal);
      await ended;
    },
    waitForLine(pattern) {
      const found = new Promise<string>((resolve, reject) => {
        const look = () => {
          const line = output.find(text => pattern.test(text));
          if (line !== undefined) resolve(line);
          else if (hasEnded) reject(new Error(`The host ended:\n${output.join('\n')}`));
        };
        listeners.add(look);
        look();
      });
      return withTimeout(found, 60_000, `The host did not print ${pattern}:\n${output.join('\n')}`);
    },
    address: async () => (await host.waitForLine(/^Open the studio/)).replace(/^.*: /, ''),
  };
  return host;
}
