import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import chat from './chat.mjs?raw';
import packages from './packages.mjs?raw';
import page from './page.html?raw';
import { presets, profile } from './profile';
import runtime from './qel.mjs?raw';

/** The plugin for the studio that releases bring along. */
const consolePlugin = {
  entryId: 'tavrel-console',
  packageName: 'tavrel-console',
  label: 'Tavrel 控制台',
  frame: true,
  settings: true,
  experts: true,
};

/** The harness of a release: its files by their paths. */
export const harnessFiles = (): Record<string, string> => ({
  'qel.mjs': runtime,
  'chat.mjs': chat,
  'page.html': page,
  'packages.mjs': packages,
  'profile.json': JSON.stringify(profile),
  'bundled-plugins.json': JSON.stringify([consolePlugin]),
  ...Object.fromEntries(
    presets.map(preset => [`presets/${preset.id.replace('preset-', '')}.yml`, JSON.stringify([preset])]),
  ),
  'node_modules/qelmarket/package.json': JSON.stringify({ name: 'qelmarket', version: '1.0.0' }),
  'node_modules/tavrel-console/package.json': JSON.stringify({ name: 'tavrel-console', version: '1.0.0' }),
  'node_modules/.bin/pnpm': '#!/usr/bin/env node\n',
});

export async function writeFiles(folder: string, files: Record<string, string>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    // The mode lets `node_modules/.bin/pnpm` be run directly; it takes effect only when the file
    // is created.
    await writeFile(join(folder, path), text, { mode: 0o755 });
  }
}

/** An unpacked release, as a developer would have it. It runs with this process's interpreter. */
export async function writeRelease(folder: string, files = harnessFiles()): Promise<void> {
  await writeFiles(join(folder, 'harness'), files);
  await mkdir(join(folder, 'node', 'bin'), { recursive: true });
  // The link fails if it already exists, so each release needs a folder without one.
  await symlink(process.execPath, join(folder, 'node', 'bin', 'node'));
}
