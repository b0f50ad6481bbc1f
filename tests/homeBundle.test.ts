/*
 * Builds the app in memory with Vite and looks at the entry chunk and the chunks it imports
 * statically: together they must hold exactly the listed packages and no module of the later rooms
 * or screens.
 */
import { build, type Rolldown } from 'vite';
import { expect, test } from 'vitest';

/** One careless import brings a whole room into every start. */
const laterRooms =
  /\/src\/(generation|console|library|market|workbenches(?!.*\/nodeKinds?\.ts)|videoEditor|canvas\/(view|fold|nodes))\//;
const laterScreens =
  /\/src\/account\/(hub|wallet|security|sharing|announcements|notifications)\/(?!balance\/credits)/;
const homePackages = ['idb', 'lucide-react', 'react', 'react-dom', 'scheduler', 'zustand'];

test('what the home does not show loads later', async () => {
  const { output } = (await build({
    logLevel: 'silent',
    build: { write: false },
  })) as Rolldown.RolldownOutput;
  const chunks = output.filter(file => file.type === 'chunk');
  const entry = chunks.find(file => file.isEntry);
  const modules = chunks
    .filter(file => file === entry || entry?.imports.includes(file.fileName))
    .flatMap(file => file.moduleIds);
  // The greedy start of the pattern runs to the last node_modules in a path, so a nested package
  // counts under its own name. App modules give an empty array, which flatMap drops.
  const packages = modules.flatMap(id => /.*\/node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1] ?? []);
  expect([...new Set(packages)].sort()).toEqual(homePackages);
  expect(modules.filter(id => laterRooms.test(id) || laterScreens.test(id))).toEqual([]);
  // Without them, a package that the home makes would lack the media of workbenches.
  expect(modules).toContainEqual(expect.stringMatching(/\/comic\/nodeKind\.ts$/));
}, 120_000);
