import { vi } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { createSerialQueue } from '@/common/async';
import { createCloudEncoder } from '@/projects/cloud/body/encode';
import { createProjectCloudLinks } from '@/projects/cloud/links';
import { createProjectSync } from '@/projects/cloud/projectSync';
import {
  type CloudChoice,
  type CloudProjectView,
  failure,
  type StorageFailure,
} from '@/projects/cloud/records';
import type { LocalProjects } from '@/projects/cloud/session';
import type { ProjectPush, ProjectStorageClient } from '@/projects/cloud/storageClient';
import { coverOf } from '@/projects/lists/projectCover';
import { newProjectId } from '@/projects/names';
import type { ProjectContent, StudioProject } from '@/projects/records';
import type { ConflictChoice } from '@/projects/saving/conflictChoice';
import type { ProjectListEntry, ProjectsIndex } from '@/storage/projects/records';
import { createProjectSyncMarks } from '@/storage/projects/syncMarks';
import { node } from './canvas';

export const id = newProjectId();
export const answering = (choice: CloudChoice) => async () => choice;

export function createCloud() {
  const views = new Map<string, CloudProjectView>();
  const ok = <Data>(data: Data) => ({ ok: true as const, data });
  const refusals: StorageFailure[] = [];
  const losses: StorageFailure[] = [];
  let index: ProjectsIndex | undefined;
  const push = vi.fn(async (cloudId: string, sent: ProjectPush) => {
    const { json, baseRev, name, hashes, beforeCommit } = sent;
    const refusal = refusals.shift();
    if (refusal) return refusal;
    const bodyKey = new TextDecoder().decode(json);
    await beforeCommit(bodyKey);
    if (baseRev !== (views.get(cloudId)?.rev ?? 0)) return failure('REV_CONFLICT', 409);
    // Who names no cover leaves the one that there is.
    const thumbnailHash = sent.thumbnailHash ?? views.get(cloudId)?.thumbnailHash;
    const rev = baseRev + 1;
    const view = { id: cloudId, name, rev, bodyKey, thumbnailHash, updatedAt: '', sizeBytes: 1 };
    views.set(cloudId, view);
    return losses.shift() ?? ok({ ...view, missingHashes: [...hashes] });
  });
  const transport: ProjectStorageClient = {
    push,
    list: async () => ok({ items: [...views.values()] }),
    async get(cloudId) {
      const view = views.get(cloudId);
      return view ? ok(view) : failure('NOT_FOUND', 404);
    },
    readBody: async bodyKey => ok(bodyKey),
    getIndex: async () => ok({ items: index ? [{ id: 'index', body: index }] : [] }),
    putIndex: vi.fn(async (next: ProjectsIndex) => {
      index = next;
      return ok({});
    }),
  };
  return { views, refusals, losses, push, transport, media: new Set<string>() };
}

export function createDevice({ transport, media: uploaded }: ReturnType<typeof createCloud>) {
  const bodies = new Map<string, StudioProject>();
  const entries = new Map<string, ProjectListEntry>();
  /** The media on its disk, by their hashes. */
  const files = new Set<string>();
  const state = {
    shown: undefined as ProjectContent | undefined,
    isLockedElsewhere: false,
    isFull: false,
    isOpen: false,
    isCovered: false,
    choice: 'defer' as ConflictChoice,
  };
  const oneByOne = createSerialQueue();
  const local: LocalProjects = {
    list: () => [...entries.values()],
    entry: key => entries.get(key),
    isTrashed: () => false,
    load: async key => bodies.get(key) ?? null,
    async write(key, content) {
      if (state.isFull && key !== id) throw new Error('full');
      bodies.set(key, { ...content, version: '2.0', timestamp: Date.now() });
    },
    upsert(fields) {
      const entry = {
        name: '片',
        lastModified: 0,
        nodeCount: 1,
        systemId: '',
        ...entries.get(fields.id),
        ...fields,
      };
      entries.set(fields.id, entry);
      return entry;
    },
    withLock: async (key, work) => (state.isLockedElsewhere ? undefined : oneByOne(key, work)),
    inTurn: (_, work) => work(),
  };
  let table: unknown = null;
  let statuses = new Map() as ReadonlyMap<string, unknown>;
  const toast = { info: vi.fn(), success: vi.fn(), warning: vi.fn(), error: vi.fn(), failure: vi.fn() };
  const choose = vi.fn(async () => state.choice);
  const sync = createProjectSync({
    owner: '1',
    transport,
    local,
    toast,
    choose,
    links: createProjectCloudLinks(async () => ({
      getPartition: async () => table as never,
      async updatePartition(_, change) {
        table = change(table as never) ?? table;
      },
    })),
    encoder: createCloudEncoder({
      toCloudRef: async url => ({ url }),
      persistMedia: async () => null as never,
    }),
    editor: {
      canvasOf: key => (state.isOpen ? bodies.get(key) : undefined),
      shownCanvasOf: () => state.shown,
      takeCutForCopy: async () => ({ onCopied() {} }),
      openProject: (key): Promise<boolean> => sync.beforeOpen(key, true).then(() => true),
      async covered(work) {
        state.isCovered = true;
        return work().finally(() => {
          state.isCovered = false;
        });
      },
    },
    media: {
      locate: async hash => (files.has(hash) ? hash : null),
      async download(hash) {
        if (!uploaded.has(hash)) throw new Error('not uploaded');
        files.add(hash);
      },
      background() {},
      async requeue() {},
      pendingUploads: async () => 0,
      inCloud: async () => new Set(),
      uploadFailed: async () => 'FILE_TOO_LARGE',
    },
    marks: createProjectSyncMarks(),
    recoverIdentity: async () => false,
    onStatuses(next) {
      statuses = next;
    },
  });
  return Object.assign(state, {
    sync,
    local,
    toast,
    choose,
    rename(name: string) {
      local.upsert({ id, name, metaAt: Date.now() + 1 });
      sync.onLocalSaved(id);
    },
    name: () => entries.get(id)?.name,
    /** Answers how to bring today's list back. */
    keepList() {
      const kept = [...entries];
      return () => kept.forEach(([key, entry]) => void entries.set(key, entry));
    },
    status: () => statuses.get(id),
    /** What each of its projects says. */
    texts: () => [...entries.keys()].map(key => bodies.get(key)?.nodes[0]?.id),
    /** What a save of the studio stores: one more picture, which is the cover unless the user has chosen one. */
    async addPicture(key: string, hash: string, at: number) {
      const nodes = [...(bodies.get(key)?.nodes ?? []), node(hash, { image: toAssetUrl(hash) })];
      files.add(hash);
      bodies.set(key, { nodes, connections: [], projectName: key, version: '2.0', timestamp: at });
      const { name = key, coverPinned, thumbnail } = entries.get(key) ?? {};
      local.upsert({ id: key, name, lastModified: at, thumbnail: coverPinned ? thumbnail : coverOf(nodes) });
      sync.onLocalSaved(key);
    },
    upload: () => files.forEach(hash => void uploaded.add(hash)),
    picturesOf: (key: string) => bodies.get(key)?.nodes.map(made => made.id),
    async save(text: string, image?: string) {
      await local.write(id, { nodes: [node(text, { image })], connections: [], projectName: '片' });
      local.upsert({ id, lastModified: (entries.get(id)?.lastModified ?? 0) + 1 });
      sync.onLocalSaved(id);
    },
  });
}
