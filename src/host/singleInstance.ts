import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { createLog } from '@/common/log';

const log = createLog('main');

function socketPath(userData: string): string {
  if (process.platform !== 'win32') return join(userData, 'host.sock');
  return `\\\\.\\pipe\\tavrel-${createHash('sha256').update(userData).digest('hex').slice(0, 32)}`;
}

function listen(server: Server, path: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(path, resolve);
  });
}

function isAnswered(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(path, () => {
      socket.end();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

/**
 * Claims the user-data folder for this process. When another one has it, that one hears of the second start, and the
 * answer is false: two hosts would overwrite each other's files.
 */
export async function claimUserData(userData: string, onSecondStart: () => void): Promise<boolean> {
  const path = socketPath(userData);
  const server = createServer(socket => {
    socket.on('error', () => {});
    socket.end();
    onSecondStart();
  });
  server.unref();
  try {
    await listen(server, path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') {
      log.warn('A second start of the studio will not be noticed:', error);
      return true;
    }
    if (await isAnswered(path)) return false;
    // Left by a host that was killed.
    rmSync(path, { force: true });
    await listen(server, path);
  }
  return true;
}
