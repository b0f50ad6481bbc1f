// `npm start`: installs what lacks, builds what changed, opens the studio. Arguments go on to the host.
import { prepareStudio } from './prepare.mjs';

await prepareStudio();

// In this process, so that whoever ends it ends the studio.
await import(new URL('../dist/host/main.js', import.meta.url).href);
