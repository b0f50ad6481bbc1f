/*
 * Checks which prompt changes are marked for the sync, how often the list is written, and that two
 * tabs build on each other's changes. Each `openTab` makes a manager of its own over the same
 * stubbed settings and collects its marks as `put <id>` or `delete <id>`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { stubSettingsStore } from '../../../tests/builders/settingsStore';
import { createPromptLibraryManager } from './promptLibrary';

afterEach(() => vi.unstubAllGlobals());

function openTab() {
  const marks: string[] = [];
  const prompts = createPromptLibraryManager({ markDirty: (_, id, op) => marks.push(`${op} ${id}`) });
  return { prompts, marks };
}

test('only what the user changed is marked for the sync', () => {
  // Stored content that isn't a list reads as an empty one.
  stubSettingsStore().set(settingsKeys.promptLibrary, '{"not":"a list"}');
  const { prompts, marks } = openTab();
  expect(prompts.list()).toEqual([]);
  const shared = prompts.create(7);
  prompts.create(7);
  const favorite = { template_id: 't', title: '', prompt: '' };
  const { entry } = prompts.importFavorite(favorite, 7);
  expect(prompts.importFavorite(favorite, 8)).toEqual({ entry, created: false });
  // Sharing again under the same template adds no second mark, and an unknown id does nothing.
  for (const id of [shared.id, shared.id, 'unknown']) prompts.markShared(id, 'mine');
  prompts.putFromCloud([{ id: 'far', title: '远', body: '', createdAt: 1, updatedAt: 1 }]);
  prompts.removeBlank();
  expect(prompts.list().map(({ id }) => id)).toEqual([shared.id, entry.id, 'far']);
  expect(marks).toEqual([entry, shared].map(({ id }) => `put ${id}`));
});

test('prompts from the cloud are written once for all of them, and not when they are there', () => {
  const settings = stubSettingsStore();
  const write = vi.spyOn(localStorage, 'setItem');
  const { prompts } = openTab();
  const pulled = ['a', 'b'].map(id => ({ id, title: id, body: '', createdAt: 1, updatedAt: 1 }));
  prompts.putFromCloud(pulled);
  // The copies are new objects with equal content, and content is what decides whether a write is
  // needed.
  for (const entry of pulled) prompts.putFromCloud([{ ...entry }]);
  expect(write.mock.calls.filter(([key]) => key === settingsKeys.promptLibrary)).toHaveLength(1);
  expect(JSON.parse(settings.get(settingsKeys.promptLibrary) ?? '')).toEqual(pulled);
});

test("one tab doesn't write over another's prompts", () => {
  stubSettingsStore();
  const [first, second] = [openTab().prompts, openTab().prompts];
  // Created just now, so only the tab that made an entry may clear it away as blank. `other`
  // therefore survives the first tab's `removeBlank`.
  const own = first.create(Date.now());
  const other = second.create(Date.now());
  first.removeBlank();
  first.remove(own.id);
  first.edit(other.id, { title: '雨夜' }, 8);
  second.edit(other.id, { body: '霓虹' }, 9);
  // The first tab still holds the list from its own edit. The second is up to date, as it wrote
  // last.
  first.reload();
  const edited = { ...other, title: '雨夜', body: '霓虹', updatedAt: 9 };
  expect([first.list(), second.list()]).toEqual([[edited], [edited]]);
});
