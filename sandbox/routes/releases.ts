/*
 * Offers the release held in the site state to a studio that runs a lower version, and serves the
 * manifest and the archive for it. The check only compares versions and builds addresses; packing
 * waits for the first request to the feed.
 */
import type { UpdateCheckAnswer } from '@/common/bridge/updateApi';
import { compareVersions } from '@/common/versions';
import type { SandboxContext } from '../context';
import { json } from '../router';
import type { OfferedRelease } from '../site/state';

function answerFor(running: string, release: OfferedRelease | undefined, origin: string): UpdateCheckAnswer {
  // An equal version gets no offer either, so a studio that has installed the release isn't asked
  // to install it again.
  if (!release || compareVersions(release.version, running) <= 0) {
    return { hasUpdate: false, currentVersion: running };
  }
  const { version, kind } = release;
  const downloadUrl = `${origin}/releases/any/Tavrel-${version}.zip`;
  return {
    hasUpdate: true,
    version,
    currentVersion: running,
    changelog: '这是练习环境发布的版本。\n它和正在运行的版本只有版本号不同。',
    downloadUrl,
    feedBaseUrl: `${origin}/releases`,
    upgradeMethods: { inApp: true, tencentDownload: true, silent: kind === 'silent' },
    ...(kind === 'forced' && {
      mandatory: true,
      forceUpgrade: { required: true, minVersion: version },
      strategies: [{ mirrors: [{ name: '备用下载', url: downloadUrl }] }],
    }),
  };
}

/** The release service and its feed. What it offers is an installed studio's own files under a higher number. */
export function addReleaseRoutes({ router, site }: SandboxContext): void {
  // The packing script is imported only when a folder is known. Without one the result is
  // undefined, and the feed answers 404.
  const pack = async ({ version, folder = process.env.TAVREL_RESOURCES }: OfferedRelease) =>
    folder ? (await import('../../scripts/packRelease')).packRelease(folder, version) : undefined;
  // Keyed by the release object itself: a new object is packed anew, while a version changed in
  // place would still get the earlier pack.
  const packed = new WeakMap<OfferedRelease, ReturnType<typeof pack>>();

  router.on('GET /api/update/check', ({ query, origin }) =>
    json(answerFor(query.get('version') ?? '', site.release, origin)),
  );
  router.on('GET /api/update/latest', () =>
    json({ success: true, data: { version: site.release?.version } }),
  );

  router.on('GET /releases/:system/:file', async ({ params }) => {
    const { release } = site;
    // The promise is stored before it is awaited, so requests that arrive during packing share one
    // run.
    if (release && !packed.has(release)) packed.set(release, pack(release));
    const files = release && (await packed.get(release));
    if (files && params.file === 'latest.json') return json(files.entry);
    if (!files || params.file !== files.entry.file) return json({ success: false }, 404);
    // A damaged release has bytes 100 to 199 zeroed, while its manifest entry is served unchanged.
    const body = release?.kind === 'damaged' ? files.archive.slice().fill(0, 100, 200) : files.archive;
    return { headers: { 'content-type': 'application/zip' }, body };
  });
}
