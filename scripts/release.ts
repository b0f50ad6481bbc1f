// Writes the release of what is built, for this system and processor, with its feed. `npm run release` builds first.
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { isBuiltin } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { feedPath } from '@/host/update/feed';
import { name, version } from '../package.json';
import { packRelease } from './packRelease';

const project = join(import.meta.dirname, '..');
const feed = join(resolve(process.argv[2] ?? join(project, 'release')), feedPath);

/** The packages that the built host imports: all else is in the bundles. */
function importedPackages(): string[] {
  const host = join(project, 'dist', 'host');
  const imports = /^import (?:.* from )?"([^".][^"]*)";$|\bimport\("([^".][^"]*)"\)/gm;
  return readdirSync(host)
    .filter(file => file.endsWith('.js'))
    .flatMap(file => [...readFileSync(join(host, file), 'utf8').matchAll(imports)])
    .map(([, statically, lazily]) => statically ?? lazily ?? '')
    .filter(specifier => !isBuiltin(specifier))
    .map(specifier => specifier.split('/', specifier.startsWith('@') ? 2 : 1).join('/'));
}

/** Their folders and those of all that they need, as Node finds them. Packages for other systems aren't there. */
function packageFolders(names: string[], from = '.', found = new Set<string>()): Set<string> {
  for (const name of names) {
    let owner = from;
    const isAt = (folder: string) => existsSync(join(project, folder, 'node_modules', name));
    while (!isAt(owner) && owner !== '.') owner = dirname(owner);
    const folder = join(owner, 'node_modules', name);
    if (!isAt(owner) || found.has(folder)) continue;
    found.add(folder);
    const manifest = JSON.parse(readFileSync(join(project, folder, 'package.json'), 'utf8'));
    packageFolders(
      Object.keys({ ...manifest.dependencies, ...manifest.optionalDependencies }),
      folder,
      found,
    );
  }
  return found;
}

function layOut(folder: string) {
  const filter = (path: string) => !/\.(map|d\.[cm]?ts)$/.test(path);
  for (const path of ['dist', ...packageFolders(importedPackages())]) {
    cpSync(join(project, path), join(folder, 'app', path), { recursive: true, filter });
  }
  const externals = join(project, 'build', 'externals');
  if (existsSync(externals)) cpSync(externals, join(folder, 'externals'), { recursive: true });
  writeFileSync(join(folder, 'app', 'package.json'), JSON.stringify({ name, version, type: 'module' }));
  if (process.platform === 'win32') {
    writeFileSync(join(folder, 'Tavrel.cmd'), '@node "%~dp0app\\dist\\host\\launcher.js" %*\r\n');
  } else {
    const script = '#!/bin/sh\nexec node "$(dirname "$0")/app/dist/host/launcher.js" "$@"\n';
    writeFileSync(join(folder, 'tavrel'), script, { mode: 0o755 });
  }
}

const folder = mkdtempSync(join(tmpdir(), 'tavrel-release-'));
try {
  layOut(folder);
  const { archive, entry } = await packRelease(folder, version);
  mkdirSync(dirname(feed), { recursive: true });
  writeFileSync(join(dirname(feed), entry.file), archive);
  writeFileSync(feed, `${JSON.stringify(entry, null, 2)}\n`);
  console.log(join(dirname(feed), entry.file));
} finally {
  rmSync(folder, { recursive: true, force: true });
}
