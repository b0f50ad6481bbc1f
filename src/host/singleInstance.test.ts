import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { claimUserData } from './singleInstance';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('the second host of a folder is refused, and the first hears of it', async () => {
  // What a host that was killed leaves behind.
  if (process.platform !== 'win32') writeFileSync(join(folder, 'host.sock'), '');
  const onSecondStart = vi.fn();
  expect(await claimUserData(folder, onSecondStart)).toBe(true);
  expect(onSecondStart).not.toHaveBeenCalled();
  expect(await claimUserData(folder, () => {})).toBe(false);
  await vi.waitFor(() => expect(onSecondStart).toHaveBeenCalledOnce(), 10_000);
});
