// The stand-in's package manager. It brings its packages along, and reports as a real one does.
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const profile = join(process.env.QEL_HOME ?? '.', 'profiles', 'web');
const manifestFile = join(profile, 'package.json');

/** @type {Record<string, { isPlugin: boolean, code: string, seconds?: number, isOld?: boolean }>} */
const packages = {
  'practice-plugin': { isPlugin: true, code: 'qelRequire("react");' },
  'practice-plain': { isPlugin: false, code: '' },
  'practice-broken': { isPlugin: true, code: 'qelRequire("react"); qelRequire("practice-lost");' },
  'practice-old': { isPlugin: true, code: 'qelRequire("react");', isOld: true },
  'practice-slow': { isPlugin: true, code: 'qelRequire("react");', seconds: 30 },
};

/** @returns {{ dependencies: Record<string, string> }} */
const readManifest = () => ({
  dependencies: {},
  ...(existsSync(manifestFile) && JSON.parse(readFileSync(manifestFile, 'utf8'))),
});

export const installedPlugins = () =>
  Object.keys(readManifest().dependencies).filter(name => packages[name]?.isPlugin);

/** Made for another version of the runtime. @param {string} name */
export const isOldPlugin = name => packages[name]?.isOld === true;

/** @param {string} id */
export const pluginCode = id => packages[id]?.code ?? 'qelRequire("react");';

/** @param {object} record */
const report = record => console.log(JSON.stringify(record));

/** @param {string | undefined} operation @param {string} target */
export async function changePlugins(operation, target) {
  const name = target.replace(/(?!^)@.*$/, '');
  const found = packages[name];
  const manifest = readManifest();
  const folder = join(profile, 'node_modules', name);
  if (operation === 'remove') {
    rmSync(folder, { recursive: true, force: true });
    delete manifest.dependencies[name];
  } else if (found) {
    for (const status of ['resolved', 'fetched', 'imported']) {
      report({ name: 'pnpm:progress', status, packageId: `registry/${name}/1.0.0` });
      await wait(((found.seconds ?? 0.3) * 1000) / 3);
    }
    mkdirSync(folder, { recursive: true });
    const qel = found.isPlugin ? { qel: { bundle: 'client.js' } } : {};
    writeFileSync(join(folder, 'package.json'), JSON.stringify({ name, version: '1.0.0', ...qel }));
    writeFileSync(join(folder, 'client.js'), found.code);
    manifest.dependencies[name] = '1.0.0';
  } else {
    console.error(`ERR_PNPM_FETCH_404  ${name} is not in the registry`);
    process.exit(1);
  }
  mkdirSync(profile, { recursive: true });
  writeFileSync(manifestFile, JSON.stringify(manifest, null, 2));
  report({ name: 'pnpm:summary', level: 'info', message: '完成' });
}
