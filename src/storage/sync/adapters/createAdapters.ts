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
    prepare: items =>
      promptLibraryManager.putFromCloud(items.map(({ id, body }) => ({ ...(body as PromptBody), id }))),
    applyFromCloud: (id, body, guarded) =>
      guarded(() =>
        body
          ? promptLibraryManager.putFromCloud([{ ...(body as PromptBody), id }])
          : promptLibraryManager.dropFromCloud(id),
      ),
    writeRaw: (_, entry) => promptLibraryManager.putFromCloud([entry]),
    notifyChanged: promptLibraryManager.reload,
    updatedAtOf: body => numberOf(body.updatedAt),
  });

/** An adapter for each synced store, in the stores' order. */
export const createAdapters = (resolveRef: ResolveRef = resolveCloudRef): CollectionAdapter[] => [
  createFoldersAdapter(),
  createLibraryAdapter(resolveRef),
  createPromptsAdapter(),
  createVoiceRolesAdapter(resolveRef),
  createMyVoicesAdapter(resolveRef),
  createVoiceFavoritesAdapter(),
];
