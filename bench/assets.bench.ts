import { type ChildProcess, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort } from '@tests/journeys/freePort';
import { wait } from '@/common/async';
import { assetRoadPath } from '@/common/bridge/roads';
import { findOnPath } from '@/host/systemPrograms.mjs';
import { installSystemPackages } from '../scripts/system-programs.mjs';
import { measureInTurns, printVerdict } from './measure';

const megabyte = 1024 ** 2;
const fileSize = 1024 * megabyte;

async function writeLargeFile(path: string) {
  const file = await open(path, 'w');
  const block = randomBytes(16 * megabyte);
  for (let written = 0; written < fileSize; written += block.length) await file.write(block);
  await file.close();
}

async function startNginx(folder: string): Promise<{ port: number; process: ChildProcess }> {
  const port = await freePort();
  const config = join(folder, 'nginx.conf');
  await writeFile(
    config,
    `daemon off; master_process off; pid ${folder}/pid; error_log ${folder}/errors;
    events {}
    http {
      access_log off; sendfile on; tcp_nopush on;
      server { listen 127.0.0.1:${port}; root ${folder}; }
    }`,
  );
  const process = spawn('nginx', ['-p', folder, '-e', join(folder, 'errors'), '-c', config], {
    stdio: 'inherit',
  });
  for (let tries = 0; tries < 100; tries++) {
    const socket = connect(port, '127.0.0.1');
    const isOpen = await once(socket, 'connect').then(
      () => true,
      () => false,
    );
    socket.destroy();
    if (isOpen) return { port, process };
    await wait(50);
  }
  throw new Error('nginx did not start');
}

async function startStudioServer(): Promise<{ port: number; process: ChildProcess }> {
  const script = join(import.meta.dirname, 'assets.server.ts');
  const server = spawn(process.execPath, ['--import', 'tsx', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [port] = await once(server.stdout, 'data');
  return { port: Number(port), process: server };
}

/** Seconds until the last byte has come. The bytes are dropped as they arrive, so that the server sets the pace. */
async function timeDownload(port: number, path: string): Promise<number> {
  const started = performance.now();
  let received = 0;
  const callback = (length: number) => {
    received += length;
    return true;
  };
  const socket = connect({ port, host: '127.0.0.1', onread: { buffer: Buffer.alloc(megabyte), callback } });
  socket.write(`GET ${path} HTTP/1.1\r\nHost: 127.0.0.1\r\nConnection: close\r\n\r\n`);
  await once(socket, 'close');
  if (received < fileSize) throw new Error(`only ${received} bytes of ${path} arrived`);
  return (performance.now() - started) / 1000;
}

if (!findOnPath('nginx') && !installSystemPackages(['nginx'])) process.exit(1);
const folder = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
const servers: ChildProcess[] = [];
try {
  const film = join(folder, 'film.mp4');
  await writeLargeFile(film);
  const nginx = await startNginx(folder);
  servers.push(nginx.process);
  const studio = await startStudioServer();
  servers.push(studio.process);

  const { ours, theirs, ratio } = await measureInTurns(
    () => timeDownload(studio.port, assetRoadPath + film),
    () => timeDownload(nginx.port, '/film.mp4'),
  );
  const speed = (seconds: number) => `${(fileSize / 1e9 / seconds).toFixed(1)} GB/s`;
  printVerdict(
    `assets: serving a 1 GB film reaches ${(1 / ratio).toFixed(2)} of nginx's speed ` +
      `(limit 0.5; ${speed(ours)}, nginx: ${speed(theirs)})`,
    1 / ratio >= 0.5,
  );
} finally {
  for (const server of servers) server.kill();
  await rm(folder, { recursive: true });
}
