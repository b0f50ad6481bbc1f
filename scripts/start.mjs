// `npm start`: installs what lacks, builds what changed, opens the studio. Arguments go on to the host.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildStudio, installPackages, projectRoot } from './prepare.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

ensureSystemPrograms();
installPackages();
buildStudio();

const host = spawn(process.execPath, [join(projectRoot, 'dist/host/main.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
  process.on(signal, () => host.kill(signal));
}
host.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
