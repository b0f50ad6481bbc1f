import { createHash, randomBytes } from 'node:crypto';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { create } from 'tar';
import { harnessFiles, writeFiles } from './standIn/release';

/** The releases that the practice page and tests can have offered, by their faults. */
export const agentReleases = {
  newer: '新版本',
  damaged: '下载后损坏',
  renamed: '启动自检不通过',
  deaf: '不理会退出请求',
};
export type ReleaseKind = keyof typeof agentReleases;

export interface Archive {
  bytes: Buffer;
  sha256: string;
}

const archiveOf = (bytes: Buffer): Archive => ({
  bytes,
  sha256: createHash('sha256').update(bytes).digest('hex'),
});

const pack = async (cwd: string, names: string[], prefix?: string) =>
  archiveOf(await buffer(create({ cwd, prefix, gzip: { level: 1 }, portable: true }, names)));

/** Packs what `write` puts into a folder. */
async function packFolder(write: (folder: string) => Promise<void>): Promise<Archive> {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-archive-'));
  try {
    await write(folder);
    return await pack(folder, ['.']);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

const { execPath, platform } = process;
let interpreter: Promise<Archive> | undefined;

/** The interpreter of every release: the one that runs these services. */
export function packInterpreter(): Promise<Archive> {
  interpreter ??= pack(dirname(execPath), [basename(execPath)], platform === 'win32' ? undefined : 'bin');
  return interpreter;
}

/** Packs a script that calls the interpreter, for tests that install many releases. Not for Windows. */
export const packInterpreterCall = (): Promise<Archive> =>
  packFolder(async folder => {
    await mkdir(join(folder, 'bin'));
    const filling = randomBytes(100_000).toString('hex');
    await writeFile(join(folder, 'bin', 'node'), `#!/bin/sh\nexec "${execPath}" "$@"\n# ${filling}\n`);
  });

/** Packs a release. Each kind has one fault, or none. */
export async function packHarness(kind: ReleaseKind): Promise<Archive> {
  const files = harnessFiles();
  const profile = files['profile.json'] ?? '';
  if (kind === 'renamed')
    files['profile.json'] = profile.replace('{"id":"tool-bash"}', '{"id":"tool-shell"}');
  if (kind === 'deaf') files['profile.json'] = profile.replace('[', '[{"id":"deaf"},');
  const archive = await packFolder(folder => writeFiles(folder, files));
  if (kind === 'damaged') archive.bytes.fill(0, archive.bytes.length >> 1);
  return archive;
}
