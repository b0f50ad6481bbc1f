import { pathToFileURL } from 'node:url';
import { startSandbox } from './server';

export { startSandbox };

// Run by itself, the sandbox serves until it is ended; the studio imports it instead.
if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const sandbox = await startSandbox({ port: Number(process.env.TAVREL_SANDBOX_PORT) || 0 });
  console.log(`The sandbox answers at ${sandbox.address}/`);
}
