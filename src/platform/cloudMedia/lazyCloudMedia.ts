/*
 * Stands in for the desktop cloud media and imports the real one on first use. All methods go
 * through one shared loading promise, so there is a single instance, and a flag remembers whether
 * the uploads should run while the code is still on its way.
 */
import type { CloudMediaApi } from './cloudMedia';
import type { DesktopCloudMedia } from './facet';

/** The home needs none of the uploader's code: it loads with the first call. Calls keep their order. */
export function lazyCloudMedia(api: CloudMediaApi): DesktopCloudMedia {
  let loading: Promise<DesktopCloudMedia> | undefined;
  /** Uploads whose code couldn't be loaded begin with the next call. */
  let isStarted = false;
  function load() {
    loading ??= import('./desktopCloudMedia').then(
      ({ createDesktopCloudMedia }) => {
        const media = createDesktopCloudMedia(api);
        // After a first start() this runs and then start()'s own callback does, so `media.start`
        // has to bear a second call.
        if (isStarted) media.start();
        return media;
      },
      error => {
        // Without this the failed import would be kept, and every later call would fail with it.
        loading = undefined;
        throw error;
      },
    );
    return loading;
  }
  return {
    ensureUploaded: async medium => (await load()).ensureUploaded(medium),
    isInCloud: async hash => (await load()).isInCloud(hash),
    inCloud: async hashes => (await load()).inCloud(hashes),
    download: async hash => (await load()).download(hash),
    pendingCount: async (...asked) => (await load()).pendingCount(...asked),
    uploadFailed: async hash => (await load()).uploadFailed(hash),
    locate: async hash => (await load()).locate(hash),
    hashForPath: async path => (await load()).hashForPath(path),
    requeue: async items => (await load()).requeue(items),
    drainOnce: async () => (await load()).drainOnce(),
    start() {
      isStarted = true;
      load().then(
        media => media.start(),
        () => {},
      );
    },
    stop() {
      isStarted = false;
      // Loads nothing just to stop it. If the code is still loading after a start(), this callback
      // was added later and runs last, so the uploads end up stopped.
      loading?.then(
        media => media.stop(),
        () => {},
      );
    },
  };
}
