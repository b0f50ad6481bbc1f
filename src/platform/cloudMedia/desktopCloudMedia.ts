/*
 * Wires the cloud media to the signed-in identity, the shared sync database and the page's window
 * events.
 */
import { sendWindowEvent } from '@/common/windowEvents';
import { readIdentity } from '../identity';
import { recoverIdentityOnce } from '../tokenRecoverer';
import { type CloudMediaApi, createCloudMedia } from './cloudMedia';
import { getSyncDb } from './syncDb';

function identity() {
  try {
    return readIdentity();
  } catch {
    // The uploader takes null for "signed out", while readIdentity throws when it has no identity
    // to give.
    return null;
  }
}

export const createDesktopCloudMedia = (api: CloudMediaApi) =>
  createCloudMedia({
    api,
    db: getSyncDb,
    identity,
    recoverIdentity: recoverIdentityOnce,
    onQuotaExceeded: () => sendWindowEvent('tavrel:cloud-quota-exceeded'),
    onGivenUp: hash => sendWindowEvent('tavrel:uploads-given-up', { hashes: [hash] }),
  });
