/*
 * Runs ensureCommandShims on real temporary files and compares the Windows script it writes, byte
 * for byte.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { ensureCommandShims } from './home';

test('on Windows the agent’s commands name no path that the system would misread', async () => {
  const folder = await mkdtemp(join(tmpdir(), '王小明-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const runtime = join(folder, 'runtime', '1.0.0');
  for (const file of ['node/node.exe', 'harness/node_modules/pnpm/bin/pnpm.mjs']) {
    await mkdir(dirname(join(runtime, file)), { recursive: true });
    // Empty files suffice, since the targets are only looked up and never run.
    await writeFile(join(runtime, file), '');
  }
  // Naming the platform takes the Windows branch on every system. The script lies in home\bin,
  // hence the two steps up.
  expect(await ensureCommandShims(join(folder, 'home'), runtime, 'win32')).toBeNull();
  expect(await readFile(join(folder, 'home', 'bin', 'pnpm.cmd'), 'utf8')).toBe(
    '@echo off\r\n"%~dp0..\\..\\runtime\\1.0.0\\node\\node.exe" "%~dp0..\\..\\runtime\\1.0.0\\harness\\node_modules\\pnpm\\bin\\pnpm.mjs" %*\r\n',
  );
});
