import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Runs ffmpeg in a folder of its own and answers the bytes of `output`. `inputs` are files that it reads there. */
export async function runFfmpeg(
  args: readonly string[],
  output: string,
  inputs: Record<string, Uint8Array> = {},
): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-sandbox-'));
  try {
    for (const [name, bytes] of Object.entries(inputs)) await writeFile(join(folder, name), bytes);
    await run('ffmpeg', ['-v', 'error', '-y', ...args, output], { cwd: folder });
    return await readFile(join(folder, output));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
