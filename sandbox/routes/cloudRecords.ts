/*
 * Serves the per-account record stores: reading changes since a point, writing a batch, and
 * writing or deleting a single record. The shared wrapper checks the store's name, creates the
 * store on first use and saves the account after any request but a GET. Each write passes faultOf
 * before writeRecord applies it, whether it comes alone or in a batch.
 */
import { z } from 'zod';
import {
  newRecordStore,
  pullRecords,
  type RecordStore,
  type RecordWrite,
  writeRecord,
} from '../cloud/records';
import type { SandboxContext } from '../context';
import type { SandboxReply, SandboxRequest } from '../router';
import { succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';

const kib = 1024;

/** The stores, each with the size that one of its records may have. */
const maxBytes = new Map([
  ...['libraryFolders', 'library', 'prompts', 'voiceRoles', 'voices', 'voiceFavorites'].map(
    store => [store, 256 * kib] as const,
  ),
  ['projectsIndex', 4096 * kib],
]);

const id = z.string().min(1).max(200);
const clientUpdatedAt = z.number().positive();
const body = z.record(z.string(), z.unknown());
/**
 * A write either deletes or carries a body, and needs a positive time in both cases.
 */
const stampedWrite = z.union([
  z.object({ id, clientUpdatedAt, delete: z.literal(true) }),
  z.object({ id, clientUpdatedAt, body }),
]);
/**
 * Index entries need no time but always a body, so a delete in projectsIndex is refused as
 * INVALID_PARAMS.
 */
const indexWrite = z.object({ id, body });

/**
 * Returns the code of the first fault, or undefined if the write may be applied. Shape comes
 * first, as the later checks rely on it.
 */
function faultOf(storeName: string, write: unknown): string | undefined {
  const shape = storeName === 'projectsIndex' ? indexWrite : stampedWrite;
  if (!shape.safeParse(write).success) return 'INVALID_PARAMS';
  const text = JSON.stringify((write as RecordWrite).body ?? {});
  // Counts UTF-8 bytes, not characters: a Chinese character usually takes 3. A delete has no body
  // and counts as "{}", 2 bytes.
  if (Buffer.byteLength(text) > (maxBytes.get(storeName) ?? 0)) return 'STORE_ITEM_TOO_LARGE';
  // Matches a member whose string value begins with a base64 data URL. JSON.stringify puts no
  // space after the colon, and quotes inside a text are escaped, so a text that merely quotes such
  // JSON doesn't match.
  const hasInlineMedium = storeName !== 'projectsIndex' && /":"data:[\w/+.-]+;base64,/.test(text);
  return hasInlineMedium ? 'INLINE_MEDIA_NOT_ALLOWED' : undefined;
}

/** The small records that an account's devices keep in step, and the index of its projects. */
export function addCloudRecordRoutes({ router, site, cloud }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);

  const on = (
    route: string,
    handler: (store: RecordStore, name: string, request: SandboxRequest) => SandboxReply,
  ) =>
    router.on(
      route,
      forAccount((user, request) => {
        const name = request.params.store ?? '';
        if (!maxBytes.has(name)) return adminFailure(404, 'STORE_NOT_FOUND', `没有这个集合：${name}`);
        const { stores } = cloud.of(user.id);
        stores[name] ??= newRecordStore();
        const reply = handler(stores[name], name, request);
        if (request.method !== 'GET') cloud.save();
        return reply;
      }),
    );

  function writeOne(store: RecordStore, name: string, write: RecordWrite) {
    const fault = faultOf(name, write);
    if (!fault) return succeed(writeRecord(store, write));
    return adminFailure(fault === 'STORE_ITEM_TOO_LARGE' ? 413 : 400, fault, '这条记录不能保存');
  }

  // A missing or unreadable "since" means from the start; a limit that is missing or 0 becomes
  // 500.
  on('GET /api/storage/store/:store', (store, _, { query }) =>
    succeed(pullRecords(store, Number(query.get('since')) || 0, Number(query.get('limit')) || 500)),
  );
  on('PUT /api/storage/store/:store', (store, name, request) => {
    const { items } = request.json<{ items?: RecordWrite[] }>();
    if (!Array.isArray(items) || items.length > 200) {
      return adminFailure(400, 'INVALID_PARAMS', '一批最多 200 条记录');
    }
    // Each write is judged by itself: a faulty one is reported in its place in the results, and
    // the others still apply.
    const results = items.map(write => {
      const error = faultOf(name, write);
      return error ? { id: write.id, applied: false, error } : writeRecord(store, write);
    });
    return succeed({ results });
  });
  on('PUT /api/storage/store/:store/:id', (store, name, request) => {
    const { body, clientUpdatedAt } = request.json<RecordWrite>();
    // The id comes from the path, whatever the body says, and a "delete" in the body is not passed
    // on.
    return writeOne(store, name, { id: request.params.id ?? '', body, clientUpdatedAt });
  });
  // Without clientUpdatedAt in the query, Number(null) gives 0, which the schema refuses.
  on('DELETE /api/storage/store/:store/:id', (store, name, { params, query }) =>
    writeOne(store, name, {
      id: params.id ?? '',
      delete: true,
      clientUpdatedAt: Number(query.get('clientUpdatedAt')),
    }),
  );
}
