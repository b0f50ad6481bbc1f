// `npm start`: installs what lacks, builds what changed, opens the studio. Arguments go on to the host.
import { buildStudio, installPackages } from './prepare.mjs';
import { ensureSystemPrograms } from './system-programs.mjs';

ensureSystemPrograms();
installPackages();
buildStudio();

// In this process, so that whoever ends it ends the studio.
await import(new URL('../dist/host/main.js', import.meta.url).href);
