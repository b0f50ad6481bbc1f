import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname } from 'node:path';

const open = (server: Server, port: number) =>
  new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject);
      resolve();
    });
  });

function read(file: string | undefined): number {
  try {
    return Number(file && readFileSync(file, 'utf8')) || 0;
  } catch {
    return 0;
  }
}

/**
 * Opens a server on this port, or on any. What users have uploaded is known by its address, so the port that is kept in
 * the file changes only when somebody else has taken it.
 */
export async function openPort(server: Server, port: number, file?: string): Promise<number> {
  const kept = port || read(file);
  try {
    await open(server, kept);
  } catch (error) {
    if (port || !kept) throw error;
    await open(server, 0);
  }
  const { port: actual } = server.address() as AddressInfo;
  if (file && actual !== kept) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, String(actual));
  }
  return actual;
}
