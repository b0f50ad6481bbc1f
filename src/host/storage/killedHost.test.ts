/*
 * Starts real host processes that keep writing, kills them at random moments and reads what is
 * left on the disk. A file passes when it parses as JSON and its first and last marks belong to
 * the same round.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test } from 'vitest';

const writer = join(import.meta.dirname, '../../../tests/fixtures/writeWithoutEnd.ts');

/** Kills the host at a moment of which it knows nothing, somewhere in its writing. */
async function writeAndKill(folder: string) {
  // The fixture is TypeScript, which the child can run only with the `tsx` loader.
  const host = spawn(process.execPath, ['--import', 'tsx', writer, folder]);
  // Listening starts before any output is read, so that an early exit isn't missed.
  const ended = once(host, 'exit');
  // From 2 up to 10. With 4.3, the kill is set off once five rounds are counted, and comes up to
  // 20 ms later.
  const moment = 2 + Math.random() * 8;
  let rounds = 0;
  host.stdout.on('data', output => {
    // It also prints its log.
    rounds += String(output).match(/^\d+$/gm)?.length ?? 0;
    if (rounds > moment) setTimeout(() => host.kill('SIGKILL'), Math.random() * 20);
  });
  const errors = await host.stderr.toArray();
  // A writer that failed by itself would have an exit code instead of the signal; its error output
  // then becomes the message.
  expect(await ended, String(errors)).toEqual([null, 'SIGKILL']);
}

test('a host that is killed while it writes leaves every file with its old or its new content, whole', async () => {
  const { folder } = await openHostFiles();
  const machines = ['a', 'b', 'c', 'd'].map(name => join(folder, name));
  // The folders stay the same, so the second and third hosts start from what a killed one left.
  for (let kill = 0; kill < 3; kill++) {
    await Promise.all(machines.map(writeAndKill));
    for (const machine of machines) {
      const names = (await readdir(machine, { recursive: true }))
        .filter(name => name.endsWith('.json'))
        .sort();
      // Every root that it chose has copies of its projects.
      expect(names.filter(name => !name.startsWith('root'))).toEqual([
        join('conversations', 'chat-1.json'),
        join('projects', 'film.json'),
        join('projects', 'projects.index.json'),
        'storage-config.json',
      ]);
      for (const name of names) {
        // A file that was cut short already fails here, in parsing.
        const content = JSON.parse(await readFile(join(machine, name), 'utf8'));
        expect(content.end).toBe(content.round);
      }
    }
  }
}, 120_000);
