import { type PromptEntry, promptLibraryManager } from '../../library/promptLibrary';
import { resolveCloudRef } from '../media/cloudRefs';
import { adapterFor, type CollectionAdapter, numberOf, type ResolveRef } from './collection';
import { createFoldersAdapter, createLibraryAdapter } from './library';
import { createMyVoicesAdapter, createVoiceFavoritesAdapter, createVoiceRolesAdapter } from './voices';

type PromptBody = Omit<PromptEntry, 'id'>;

const createPromptsAdapter = () =>
  adapterFor({
    store: 'prompts',
    list: promptLibraryManager.list,
    keyOf: ({ id }) => id,
    bodyOf: ({ id: _, ...body }) => body,
    applyFromCloud: (id, body, guarded) =>
      guarded(() => promptLibraryManager.applyFromCloud(id, body as PromptBody | null)),
    writeRaw: (id, entry) => promptLibraryManager.applyFromCloud(id, entry),
    notifyChanged: promptLibraryManager.reload,
    updatedAtOf: body => numberOf(body.updatedAt),
  });

/** One for each synced store, in their order. */
export const createAdapters = (resolveRef: ResolveRef = resolveCloudRef): CollectionAdapter[] => [
  createFoldersAdapter(),
  createLibraryAdapter(resolveRef),
  createPromptsAdapter(),
  createVoiceRolesAdapter(resolveRef),
  createMyVoicesAdapter(resolveRef),
  createVoiceFavoritesAdapter(),
];
