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
import { errorMessage } from '@/common/errors';
import { subtitleFontFile } from '@/host/media/koubo/assSubtitles';
import { feedPath } from '@/host/update/feed';
import { name, version } from '../package.json';
import { packRelease } from './packRelease';
import { addPrograms } from './releasePrograms';

const project = join(import.meta.dirname, '..');
/**
 * The first argument names another folder for the release; a relative one starts from the working
 * directory.
 */
const feed = join(resolve(process.argv[2] ?? join(project, 'release')), feedPath);

/** The packages that the built host imports: all else is in the bundles. */
function importedPackages(): string[] {
  const host = join(project, 'dist', 'host');
  // Matches only double-quoted specifiers that don't begin with a dot, so imports between the
  // bundles are passed over.
  const imports = /^import (?:.* from )?"([^".][^"]*)";$|\bimport\("([^".][^"]*)"\)/gm;
  return readdirSync(host)
    .filter(file => file.endsWith('.js'))
    .flatMap(file => [...readFileSync(join(host, file), 'utf8').matchAll(imports)])
    .map(([, statically, lazily]) => statically ?? lazily ?? '')
    .filter(specifier => !isBuiltin(specifier))
    .map(specifier => specifier.split('/', specifier.startsWith('@') ? 2 : 1).join('/'));
}

/** The folders of packages and of all that they need, as Node finds them. Packages for other systems aren't there. */
function packageFolders(names: string[], from = '.', found = new Set<string>()): Set<string> {
  for (const name of names) {
    let owner = from;
    const isAt = (folder: string) => existsSync(join(project, folder, 'node_modules', name));
    // Climbs as Node does: for `b`, needed by `node_modules/a`, it looks inside `a` first and ends
    // at the project's own `node_modules/b`.
    while (!isAt(owner) && owner !== '.') owner = dirname(owner);
    const folder = join(owner, 'node_modules', name);
    if (!isAt(owner) || found.has(folder)) continue;
    // Added before its dependencies are followed, so packages that need each other don't recurse
    // forever.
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
  // Paths under `app` stay as they are in the project, so nested packages are still found by the
  // same climb.
  for (const path of ['dist', subtitleFontFile, ...packageFolders(importedPackages())]) {
    cpSync(join(project, path), join(folder, 'app', path), { recursive: true, filter });
  }
  writeFileSync(join(folder, 'app', 'package.json'), JSON.stringify({ name, version, type: 'module' }));
  const { platform, arch, execPath: node } = process;
  addPrograms(folder, { platform, arch, node, externals: join(project, 'build', 'externals') });
}

const folder = mkdtempSync(join(tmpdir(), 'tavrel-release-'));
try {
  layOut(folder);
  const { archive, entry } = await packRelease(folder, version);
  mkdirSync(dirname(feed), { recursive: true });
  // The archive is written before the feed, so a new feed doesn't name a file that isn't there
  // yet.
  writeFileSync(join(dirname(feed), entry.file), archive);
  writeFileSync(feed, `${JSON.stringify(entry, null, 2)}\n`);
  console.log(join(dirname(feed), entry.file));
} catch (error) {
  console.error(`No release was made: ${errorMessage(error)}`);
  // Sets the code instead of calling `process.exit`, which would end the process before `finally`
  // removes the temporary folder.
  process.exitCode = 1;
} finally {
  rmSync(folder, { recursive: true, force: true });
}
