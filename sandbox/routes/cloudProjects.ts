/*
 * Keeps a record with a revision for each cloud project, and its body as a separate object in the
 * private bucket. A device either asks prepare for a key, uploads the body there and commits it,
 * or sends the whole project by PUT, which stores the body itself and then goes through the same
 * commit. Commit compares revisions, checks that the object has arrived, and only then replaces
 * the record. Changes to records are followed by cloud.save().
 */
import { randomUUID } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import { z } from 'zod';
import { storagePrefixOf } from '@/common/storageCredential';
import { findMedium } from '../cloud/media';
import type { SandboxContext } from '../context';
import type { SandboxReply, SandboxRequest } from '../router';
import { refuse, succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';
import { privateBucket } from '../storage/grants';

const maxBytes = 64 * 1024 * 1024;

const hash = z.string().regex(/^[a-f0-9]{64}$/);
/**
 * A baseRev of 0 stands for a project that the cloud doesn't have, or has only as deleted.
 */
const version = z.object({ name: z.string(), baseRev: z.int().min(0), thumbnailHash: hash.nullish() });
const commitBody = version.extend({ key: z.string(), hashes: z.array(hash).default([]) });
const wholeBody = version.extend({ data: z.record(z.string(), z.unknown()) });

/** A project id of an account. */
interface Place {
  userId: number;
  id: string;
}

const invalid = () => adminFailure(400, 'INVALID_PARAMS', '参数不完整或格式不正确');
const notFound = () => adminFailure(404, 'PROJECT_NOT_FOUND', '云端没有这个项目');
const tooLarge = () => adminFailure(413, 'PROJECT_BODY_TOO_LARGE', '项目本体超过上限');

const folderOf = ({ userId, id }: Place) => `${storagePrefixOf(String(userId))}projects/${id}/`;
/** Each version has an object of its own: a device that is reading the old one is not disturbed. */
const newBodyKey = (place: Place) => `${folderOf(place)}${randomUUID()}.json.gz`;

/** An account's projects: a record with a revision each, whose body lies in the object storage. */
export function addCloudProjectRoutes(context: SandboxContext): void {
  const { router, site, cloud, objects } = context;
  const { forAccount } = createAdminAccess(site);
  // Also finds deleted records, whose revision commit still needs; find hides them from the
  // routes.
  const recordAt = ({ userId, id }: Place) => cloud.of(userId).projects.find(project => project.id === id);
  function find(place: Place) {
    const project = recordAt(place);
    return project?.isDeleted ? undefined : project;
  }

  const on = (route: string, handler: (place: Place, request: SandboxRequest) => SandboxReply) =>
    router.on(
      route,
      forAccount((user, request) => {
        const id = request.params.id ?? '';
        // The id becomes part of a storage key, so slashes and dots must not get in.
        return /^[\w-]{1,128}$/.test(id) ? handler({ userId: user.id, id }, request) : invalid();
      }),
    );

  function commit(place: Place, { key, name, baseRev, thumbnailHash, hashes }: z.output<typeof commitBody>) {
    const current = find(place);
    const rev = current?.rev ?? 0;
    // The writer must have seen the current revision; the conflict reply carries it so that the
    // device can catch up.
    if (baseRev !== rev) return refuse('云端已有更新的版本', 409, { code: 'REV_CONFLICT', rev });
    // The key must lie in this project's own folder, or a commit could adopt the body of another
    // project or account.
    const body = key.startsWith(folderOf(place)) && objects.get(`${privateBucket}/${key}`);
    if (!body) return adminFailure(400, 'OBJECT_MISSING', '云端没有收到项目本体');
    if (body.bytes.length > maxBytes) return tooLarge();

    // The revision goes on counting across a deletion: deleted at 4, a project is committed again
    // with baseRev 0 and becomes 5, so a device that still holds 4 gets a conflict. A thumbnail
    // that isn't given is taken over from the current record.
    const project = {
      id: place.id,
      name,
      rev: (recordAt(place)?.rev ?? 0) + 1,
      bodyKey: key,
      thumbnailHash: thumbnailHash ?? current?.thumbnailHash,
      updatedAt: new Date().toISOString(),
      sizeBytes: body.bytes.length,
    };
    const account = cloud.of(place.userId);
    account.projects = [project, ...account.projects.filter(({ id }) => id !== place.id)];
    cloud.save();
    const named = new Set(thumbnailHash ? [...hashes, thumbnailHash] : hashes);
    // Missing media don't stop the commit; the reply names them, each once, for the device to
    // upload.
    const missingHashes = [...named].filter(medium => !findMedium(context, place.userId, medium));
    return succeed({ ...project, missingHashes });
  }

  router.on(
    'GET /api/storage/projects',
    forAccount(({ id }) => succeed({ items: cloud.of(id).projects.filter(project => !project.isDeleted) })),
  );
  on('GET /api/storage/projects/:id', place => {
    const project = find(place);
    return project ? succeed(project) : notFound();
  });
  on('DELETE /api/storage/projects/:id', place => {
    const project = find(place);
    if (!project) return notFound();
    // The record stays as a mark, because its revision is needed if the project comes back.
    project.isDeleted = true;
    cloud.save();
    return succeed({ id: project.id });
  });
  on('POST /api/storage/projects/:id/prepare', place => succeed({ key: newBodyKey(place), maxBytes }));
  on('POST /api/storage/projects/:id/commit', (place, request) => {
    const { data } = commitBody.safeParse(request.json());
    return data ? commit(place, data) : invalid();
  });
  on('PUT /api/storage/projects/:id', (place, request) => {
    const { data: given } = wholeBody.safeParse(request.json());
    if (!given) return invalid();
    const key = newBodyKey(place);
    const text = JSON.stringify(given.data);
    // Stored before commit, which looks the object up. The key is new, so a refused commit leaves
    // the current body as it was.
    objects.set(`${privateBucket}/${key}`, { bytes: gzipSync(text), type: 'application/gzip' });
    return commit(place, { ...given, key, hashes: text.match(/(?<=asset:\/\/)[a-f0-9]{64}/g) ?? [] });
  });
}
