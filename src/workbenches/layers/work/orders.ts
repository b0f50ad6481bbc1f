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

/** A connection that has died without a word. */
const timeoutMs = 60_000;

/** Answers the file's asset address. */
export const storePicture = async (picture: Blob): Promise<string> =>
  (await persistMediaBytes(await picture.arrayBuffer(), 'image', picture.type || 'image/png')).url;

async function keepPicture(address: string): Promise<string> {
  // The host has stored it already.
  if (isAssetReference(address)) return address;
  return storePicture(
    await withTimeout(readAddressBlob(address, 'image/png'), timeoutMs, '图层图片下载超时'),
  );
}

/** The model answers with the layers themselves. Each of their pictures is fetched for itself. */
export const layerAnswer: OrderKind<never, NativeLayer[]> = { name: 'layers.answer' };

/** A picture of an answer: its link is all that one must know of it. */
export const layerPicture: OrderKind<string, string> = {
  name: 'layers.picture',
  keep: keepPicture,
};

/** A picture that was painted anew. */
export const layerPainting: OrderKind<GenerationTaskState, string> = {
  name: 'layers.painting',
  collect: async (task, access) => (await collectDrawn(task, { ...access, ...accessForTask(task) })).url,
  keep: keepPicture,
};

const hash = (text: string) => (fnv1a(text) >>> 0).toString(36);

/** The same for the same picture and the same words: then it is the same order. */
export const wishOf = async (picture: Blob | string, ...words: (string | undefined)[]): Promise<string> =>
  [
    hash(typeof picture === 'string' ? picture : await blobToDataUrl(picture)),
    hash(JSON.stringify(words)),
  ].join('-');

/** Brings a picture home that came with a paid answer, whoever has ordered that. Answers its file. */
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
