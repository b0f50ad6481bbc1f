import { isAssetReference } from '@/common/assetUrl';
import { withTimeout } from '@/common/async';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { errorMessage } from '@/common/errors';
import { fnv1a } from '@/common/fnv1a';
import { collectDrawn } from '@/generation/panels/drawPicture';
import type { GenerationTaskState } from '@/generation/records';
import { accessForTask } from '@/generation/runner/modelAccess';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import type { OrderKind } from '@/orders/records';
import { NotOrderedHereError, type OrderRun } from '@/orders/run';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { readAddressBlob } from '@/storage/media/assetBytes';
import type { NativeLayer } from '../stack/records';
import { LostPictureError } from './layerWork';

/** The longest wait for a picture: connections may die silently. */
const timeoutMs = 60_000;

/** Stores a picture and answers its asset address. */
export const storePicture = async (picture: Blob): Promise<string> =>
  (await persistMediaBytes(await picture.arrayBuffer(), 'image', picture.type || 'image/png')).url;

async function keepPicture(address: string): Promise<string> {
  // The host has stored the picture already.
  if (isAssetReference(address)) return address;
  return storePicture(
    await withTimeout(readAddressBlob(address, 'image/png'), timeoutMs, '图层图片下载超时'),
  );
}

/** The order of a split. Its answer is the list of layers; their pictures are fetched one by one. */
export const layerAnswer: OrderKind<never, NativeLayer[]> = { name: 'layers.answer' };

/** A picture that an answer links to. The link is enough to fetch it again. */
export const layerPicture: OrderKind<string, string> = {
  name: 'layers.picture',
  keep: keepPicture,
};

/** The order of a painted picture. */
export const layerPainting: OrderKind<GenerationTaskState, string> = {
  name: 'layers.painting',
  collect: async (task, access) => (await collectDrawn(task, { ...access, ...accessForTask(task) })).url,
  keep: keepPicture,
};

const hash = (text: string) => (fnv1a(text) >>> 0).toString(36);

/**
 * A mark of a request. Equal pictures and words have the same mark, by which the book of orders knows a repeated order.
 */
export const wishOf = async (picture: Blob | string, ...words: (string | undefined)[]): Promise<string> =>
  [
    hash(typeof picture === 'string' ? picture : await blobToDataUrl(picture)),
    hash(JSON.stringify(words)),
  ].join('-');

/** Fetches a picture of a paid answer, also if another device has ordered that. Answers the stored file's address. */
export const bringPicture = (orders: OrderRun, link: string): Promise<string> =>
  orders
    .order(layerPicture, {
      wish: hash(link),
      known: link,
      send: () => Promise.reject(new NotOrderedHereError()),
    })
    .catch(error => {
      throw hasTaskFailed(error) ? new LostPictureError(errorMessage(error)) : error;
    });
