/*
 * Reads and writes the user's keybindings in the settings, together with the version of their
 * format. A stored value must pass the schema; older ones are then brought up to date by the
 * migrations, one after another. The result of a migration isn't written back on reading, so it is
 * computed again until the next `writeKeybindings` stores it under the current version.
 */
import { z } from 'zod';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';

/**
 * One more than the version of the last migration. A migration from 7 needs 8 here, or else it
 * would run again on keys that were already stored in the new form.
 */
const VERSION = 7;

/** Actions by key string, as they were stored. They need not exist. */
type Bindings = Record<string, string>;

const storedSchema = z.object({
  version: z.number().optional(),
  state: z.object({ keybindings: z.record(z.string(), z.string()), isCustomized: z.boolean() }),
});

type Stored = z.infer<typeof storedSchema>;

const isStored = (value: unknown): value is Stored => storedSchema.safeParse(value).success;

/**
 * Changes the actions and leaves the keys as they are. A name that isn't listed stays.
 */
function renameActions(names: Record<string, string>): (bindings: Bindings) => Bindings {
  const renamed = new Map(Object.entries(names));
  return bindings =>
    Object.fromEntries(Object.entries(bindings).map(([key, action]) => [key, renamed.get(action) ?? action]));
}

/** Migrations by the version that they lead away from. */
const migrations: [from: number, migrate: (bindings: Bindings) => Bindings][] = [
  [
    2,
    renameActions({
      'split-selected': 'split',
      'split-selected-left': 'split-left',
      'split-selected-right': 'split-right',
    }),
  ],
  [3, renameActions({ 'paste-selected': 'paste-copied' })],
  [4, bindings => ({ ...bindings, escape: bindings.escape ?? 'deselect-all' })],
  [
    5,
    bindings =>
      bindings.escape === 'deselect-all' ? { ...bindings, escape: 'cancel-interaction' } : bindings,
  ],
  [6, renameActions({ 'split-element': 'split' })],
];

/** Null unless the user has changed a key: everyone else always gets the current defaults. */
export function readCustomKeybindings(): Bindings | null {
  const stored = readJsonSetting<Stored | null>(settingsKeys.cutKeybindings, isStored, null);
  if (!stored?.state.isCustomized) return null;
  // The order of the list matters, as each step works on the result of the one before. Keys stored
  // at version 4 without Escape first get 'deselect-all', which the next step turns into
  // 'cancel-interaction'. Without a stored version, every migration runs.
  return migrations
    .filter(([from]) => from >= (stored.version ?? 0))
    .reduce((bindings, [, migrate]) => migrate(bindings), stored.state.keybindings);
}

export function writeKeybindings(state: Stored['state']): void {
  writeJsonSetting(settingsKeys.cutKeybindings, { state, version: VERSION } satisfies Stored);
}
