import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { create } from 'tar';

/** What the practice page and tests can have offered. */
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

let interpreter: Promise<Archive> | undefined;

/** The interpreter of every release: the one that runs these services. */
export function packInterpreter(): Promise<Archive> {
  const { execPath, platform } = process;
  interpreter ??= pack(dirname(execPath), [basename(execPath)], platform === 'win32' ? undefined : 'bin');
  return interpreter;
}

/** Each kind of release has one fault, or none. */
export async function packHarness(kind: ReleaseKind): Promise<Archive> {
  // Only the bundler can put scripts into a module as texts, and benchmarks run without it.
  const { harnessFiles } = await import('./standIn/release');
  const files = harnessFiles();
  const profile = files['profile.json'] ?? '';
  if (kind === 'renamed')
    files['profile.json'] = profile.replace('{"id":"tool-bash"}', '{"id":"tool-shell"}');
  if (kind === 'deaf') files['profile.json'] = profile.replace('[', '[{"id":"deaf"},');
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-harness-'));
  try {
    for (const [path, text] of Object.entries(files)) {
      await mkdir(dirname(join(folder, path)), { recursive: true });
      await writeFile(join(folder, path), text, { mode: 0o755 });
    }
    const archive = await pack(folder, ['.']);
    if (kind === 'damaged') archive.bytes.fill(0, archive.bytes.length >> 1);
    return archive;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
