/*
 * Serves a practice release of the agent's runtime along with lists of skills and experts. The
 * manifest and the downloads read the same current release, so sizes and checksums match the bytes
 * sent. A control route replaces that release, and archives are packed only when first asked for.
 */
import type { SandboxContext } from '../context';
import { serveFile } from '../largeFile';
import { json, type SandboxReply, type SandboxRequest } from '../router';
import { done } from '../site/pageParts';
import {
  type Archive,
  agentReleases,
  packHarness,
  packInterpreter,
  packInterpreterCall,
  type ReleaseKind,
} from './archives';
import { cover, experts, listSkills, packSkill } from './content';

/** A list that hasn't changed since the caller got it isn't sent again. */
function publish({ headers }: SandboxRequest, etag: string, list: object): SandboxReply {
  // The tags are fixed strings, so a changed list needs a new tag, or callers with the old one go
  // on getting a 304. The tag travels in the body, without the quotes that the header has.
  return headers['if-none-match'] === `"${etag}"` ? { status: 304 } : json({ etag, ...list });
}

/** Publishes the agent's runtime with its skills and experts. */
export function addAgentRoutes({ router, address }: SandboxContext): void {
  // The harness is packed once for each release and kept with it, so replacing the release drops
  // the archive too.
  let release: { kind: ReleaseKind; version: string; harness?: Promise<Archive> } = {
    kind: 'newer',
    version: '1.0.0',
  };
  // Once set, the light interpreter stays for all later releases.
  let node: Promise<Archive> | undefined;
  const archives = {
    node: () => node ?? packInterpreter(),
    harness: () => {
      release.harness ??= packHarness(release.kind);
      return release.harness;
    },
  };
  const kinds = ['node', 'harness'] as const;

  router.on('GET /agent/api/qel/runtime/manifest', async () => {
    const { version } = release;
    const artifacts = await Promise.all(
      kinds.map(async kind => {
        const { bytes, sha256 } = await archives[kind]();
        const url = `${address}/agent/releases/${version}/${kind}.tar.gz`;
        return { kind, url, sha256, sizeBytes: bytes.length };
      }),
    );
    return json({
      available: true,
      releaseVersion: version,
      harnessVersion: version,
      nodeVersion: process.versions.node,
      totalBytes: artifacts.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0),
      artifacts,
    });
  });
  // Only the current version can be fetched. A link from an older manifest answers 404 instead of
  // bytes that don't fit its checksum.
  for (const kind of kinds)
    router.on(`GET /agent/releases/:version/${kind}.tar.gz`, async request =>
      request.params.version === release.version
        ? serveFile((await archives[kind]()).bytes, request)
        : json({ message: 'no such release' }, 404),
    );
  router.on('POST /_sandbox/agent', request => {
    const kind = request.query.get('release') ?? '';
    // Looks at own keys only, so a name such as "toString" is refused, as is a missing one.
    if (!Object.hasOwn(agentReleases, kind)) return json({ success: false }, 400);
    if (request.query.has('light')) node ??= packInterpreterCall();
    // Each call raises the last number, 1.0.0 to 1.0.1 for example, even for the same kind, so the
    // manifest shows a new version.
    release = { kind: kind as ReleaseKind, version: `1.0.${Number(release.version.split('.').at(-1)) + 1}` };
    return done(request);
  });

  router.on('GET /agent/api/qel/skills', async request =>
    publish(request, 'skills-1', { skills: await listSkills(address) }),
  );
  router.on('GET /agent/skills/storyboard.zip', async () => ({ body: await packSkill() }));
  router.on('GET /agent/skills/storyboard.png', () => ({
    headers: { 'content-type': 'image/png' },
    body: cover,
  }));
  router.on('GET /agent/api/qel/experts', request => publish(request, 'experts-1', { experts }));
}
