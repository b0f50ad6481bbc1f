import { renameSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { createLog } from '@/common/log';
import { hostSockets, isAnswered } from './openHost.mjs';
import { hasCode } from './storage/collection/files';

const log = createLog('main');

function listen(server: Server, path: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(path, () => {
      server.off('error', reject);
      resolve();
    });
  });
}

/** Answers false when another host listens there. What one left that was killed gives way. */
async function claim(server: Server, path: string): Promise<boolean> {
  for (;;) {
    try {
      await listen(server, path);
      return true;
    } catch (error) {
      if (!hasCode(error, 'EADDRINUSE')) throw error;
    }
    if (await isAnswered(path)) return false;
    // Taken aside first: a third host may have replaced it since it was asked.
    const left = `${path}.${process.pid}`;
    try {
      renameSync(path, left);
    } catch (error) {
      if (hasCode(error, 'ENOENT')) continue;
      throw error;
    }
    if (await isAnswered(left)) {
      renameSync(left, path);
      return false;
    }
    rmSync(left, { force: true });
  }
}

/**
 * Claims the user-data folder for this process, and answers how to give it back. When another one has it, that one
 * hears of the second start, and the answer is nothing: two hosts would overwrite each other's files.
 */
export async function claimUserData(
  userData: string,
  onSecondStart: () => void,
): Promise<(() => void) | undefined> {
  const server = createServer(socket => {
    socket.on('error', () => {});
    socket.end();
    onSecondStart();
  });
  server.unref();
  for (const path of hostSockets(userData)) {
    try {
      return (await claim(server, path)) ? () => void server.close() : undefined;
    } catch (error) {
      log.warn(`A second start of the studio will not be noticed at ${path}:`, error);
    }
  }
  return () => {};
}
