/*
 * Claims folders for real, through sockets on the disk, with both rivals living in this one
 * process. Claims are not given back, so later expectations build on earlier ones.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { hostSockets } from './openHost.mjs';
import { claimUserData } from './singleInstance';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-'));
/**
 * Forty of these characters take 120 bytes in UTF-8, and the two paths differ only after them, so
 * a path cut short would make them collide.
 */
const deepFolders = ['a', 'b'].map(name => join(folder, '影'.repeat(40), name));
afterAll(() => {
  for (const path of [folder, ...deepFolders.flatMap(hostSockets)])
    rmSync(path, { recursive: true, force: true });
});

test('the second host of a folder is refused, and the first hears of it', async () => {
  // What a host that was killed leaves behind.
  if (process.platform !== 'win32') writeFileSync(join(folder, 'host.sock'), '');
  const onSecondStart = vi.fn();
  // Two that start at once find the same leftover.
  const claims = await Promise.all([1, 2].map(() => claimUserData(folder, onSecondStart)));
  // Either claim may win; sorting puts false first.
  expect(claims.map(Boolean).sort()).toEqual([false, true]);
  await vi.waitFor(() => expect(onSecondStart).toHaveBeenCalled(), 10_000);
  expect(await claimUserData(folder, () => {})).toBeUndefined();
});

test('folders whose paths are too long for a socket are told apart', async () => {
  // The first round claims both folders, the second finds both taken.
  for (const isFree of [true, false])
    for (const deep of deepFolders) expect(Boolean(await claimUserData(deep, () => {}))).toBe(isFree);
});
