import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import chat from './chat.mjs?raw';
import packages from './packages.mjs?raw';
import page from './page.html?raw';
import { presets, profile } from './profile';
import runtime from './qel.mjs?raw';

/** The harness of a release: its files by their paths. */
export const harnessFiles = (): Record<string, string> => ({
  'qel.mjs': runtime,
  'chat.mjs': chat,
  'page.html': page,
  'packages.mjs': packages,
  'profile.json': JSON.stringify(profile),
  'bundled-plugins.json': '[]',
  ...Object.fromEntries(
    presets.map(preset => [`presets/${preset.id.replace('preset-', '')}.yml`, JSON.stringify([preset])]),
  ),
  'node_modules/qelmarket/package.json': JSON.stringify({ name: 'qelmarket', version: '1.0.0' }),
  'node_modules/.bin/pnpm': '#!/usr/bin/env node\n',
});

/** An unpacked release, as a developer would have it. It runs with this process's interpreter. */
export async function writeRelease(folder: string, files = harnessFiles()): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    const file = join(folder, 'harness', path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, text, { mode: 0o755 });
  }
  await mkdir(join(folder, 'node', 'bin'), { recursive: true });
  await symlink(process.execPath, join(folder, 'node', 'bin', 'node'));
}
