/*
 * Looks after the package files in the profile folder that record and configure the user's
 * plugins. `preparePluginWorkspace` creates what is lacking and merges the runtime's list of
 * allowed builds into the settings through `addAllowBuilds`, which edits the YAML as text so that
 * the user's other lines survive. `rememberPackageFiles` has to be called before anything changes
 * these files, since the function it returns puts back what it read.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { profileFolder, type RuntimePaths } from '../runtime/home';
import { allowedBuildsFile } from '../runtimeTable';

const settingsFile = (homeDir: string) => join(profileFolder(homeDir), 'pnpm-workspace.yaml');
const manifestFile = (homeDir: string) => join(profileFolder(homeDir), 'package.json');

/** Adds packages that may run build steps to the package manager's settings. Null when all stand there. */
export function addAllowBuilds(text: string, names: readonly string[]): string | null {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const lines = text.split(/\r?\n/);
  const start = lines.findIndex(line => /^allowBuilds:\s*$/.test(line));
  if (start < 0) {
    if (names.length === 0) return null;
    const gap = text === '' || text.endsWith('\n') ? '' : lineEnd;
    const added = ['allowBuilds:', ...names.map(name => `  ${JSON.stringify(name)}: true`)];
    return text + gap + added.map(line => line + lineEnd).join('');
  }
  const after = lines.slice(start + 1);
  // The block ends at the first line that is blank or not indented; -1 means that it runs to the
  // end of the text.
  const length = after.findIndex(line => !/^\s+\S/.test(line));
  const block = length < 0 ? after : after.slice(0, length);
  // A name is recognised whether it's written as `'a'`, `"a"` or bare `a`. The value isn't looked
  // at, so an entry that is set to false stays false.
  const known = new Set(
    block.map(line => {
      const [, single, double, bare] = /^\s+(?:'([^']*)'|"([^"]*)"|([^:]*))/.exec(line) ?? [];
      return (single ?? double ?? bare ?? '').trim();
    }),
  );
  const missing = names.filter(name => !known.has(name));
  if (missing.length === 0) return null;
  // Siblings in a YAML mapping need the same indentation, so that of the first entry is copied.
  const indent = /^\s+/.exec(block[0] ?? '')?.[0] ?? '  ';
  const added = missing.map(name => `${indent}${JSON.stringify(name)}: true`);
  // With `allowBuilds:` at index 2 and a block of three lines, the new entries go in at 2 + 1 + 3
  // = 6, right behind the block.
  return lines.toSpliced(start + 1 + block.length, 0, ...added).join(lineEnd);
}

/** The folder in which the runtime's package manager keeps the user's plugins. */
export async function preparePluginWorkspace(homeDir: string, { runtimeDir }: RuntimePaths): Promise<void> {
  await mkdir(profileFolder(homeDir), { recursive: true });
  // `wx` fails when the file exists, which leaves the plugins recorded in it alone.
  await writeFile(manifestFile(homeDir), JSON.stringify({ private: true, dependencies: {} }, null, 2), {
    flag: 'wx',
  }).catch(() => {});
  const list = await readFile(join(runtimeDir, 'harness', allowedBuildsFile), 'utf8').catch(() => '[]');
  const path = settingsFile(homeDir);
  const text = await readFile(path, 'utf8').catch(() => '');
  const added = addAllowBuilds(text, z.array(z.string()).parse(JSON.parse(list)));
  if (added !== null) await writeFile(path, added);
}

const dependencies = z.object({ dependencies: z.record(z.string(), z.string()) });

export async function readInstalledPlugins(homeDir: string): Promise<Record<string, string>> {
  const manifest = await readFile(manifestFile(homeDir), 'utf8')
    .then(JSON.parse)
    .catch(() => undefined);
  // A missing file, bad JSON or an unexpected shape all read as no plugins.
  return dependencies.safeParse(manifest).data?.dependencies ?? {};
}

/** Keeps what says which plugins are installed. Answers how to put it back; files that were made since go. */
export async function rememberPackageFiles(homeDir: string): Promise<() => Promise<void>> {
  const paths = ['package.json', 'pnpm-lock.yaml', 'pnpm-workspace.yaml'].map(name =>
    join(profileFolder(homeDir), name),
  );
  const contents = await Promise.all(paths.map(path => readFile(path).catch(() => undefined)));
  return async () => {
    await Promise.all(
      paths.map((path, index) => {
        const content = contents[index];
        // A Buffer is truthy even with no bytes in it, so an empty file is written back too;
        // undefined means that nothing could be read before.
        return content ? writeFile(path, content) : rm(path, { force: true });
      }),
    );
  };
}
