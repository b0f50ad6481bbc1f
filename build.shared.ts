import { fileURLToPath } from 'node:url';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The import names that every build and every test understands. tsconfig.json repeats them for the types. */
export const alias = {
  '@sandbox': here('./sandbox'),
  '@tests': here('./tests'),
  '@': here('./src'),
};
