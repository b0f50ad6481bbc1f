// `npm run dev`: the studio with pages that change as you save them. What runs in the host needs a new start.
import { prepareStudio } from './prepare.mjs';

await prepareStudio();

const { createServer } = await import('vite');
const place = { host: '127.0.0.1', port: 5173 };
const server = await createServer({ server: { ...place, strictPort: true, hmr: place } });
await server.listen();
process.env.TAVREL_DEV_SERVER = server.resolvedUrls?.local[0];
await import(new URL('../dist/host/main.js', import.meta.url).href);
