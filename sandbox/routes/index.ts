import type { SandboxContext } from '../server';

/** Every group of routes; each service that the studio calls has its own module beside this one. */
export const routes: readonly ((context: SandboxContext) => void)[] = [];
