/*
 * Has a picked picture adapted into a backdrop and stores the result, or stores the picture
 * unchanged when the adaption yields nothing. Whether there is a backdrop decides both the stored
 * extension and the projection mode, so the two can't disagree.
 */
import { createLog } from '@/common/log';
import { runWorkerJob } from '@/common/workerJob';
import { storeFile } from '@/storage/assets/storeFile';
import type { ImportedAsset } from '../scene/assets';
import { adaptPanoramaImage } from './adaptPanorama';

const log = createLog('DirectorDesk');

export const panoramaFileEndings = ['.jpg', '.jpeg', '.png', '.webp'] as const;

const adaptInWorker = (picture: Blob) =>
  runWorkerJob<Blob, Blob | undefined>(
    () => new Worker(new URL('./panorama.worker.ts', import.meta.url), { type: 'module' }),
    picture,
  );

/** Stores a picture as a backdrop. The answer is for `director.addImportedAsset`. */
export async function importPanoramaFile(file: File): Promise<ImportedAsset> {
  const extension = /\.(jpe?g|png|webp)$/i.exec(file.name)?.[1]?.toLowerCase();
  if (!extension) throw new Error('当前全景图仅支持 JPG / PNG / WEBP');
  // A failed worker only costs speed: the same work is then done here. If that fails too, the
  // import fails.
  const backdrop = await adaptInWorker(file).catch(error => {
    log.warn('全景适配 Worker 失败，回退主线程:', error);
    return adaptPanoramaImage(file);
  });
  const { url } = await storeFile(backdrop ?? file, backdrop ? 'jpg' : extension.replace('jpeg', 'jpg'));
  return {
    kind: 'panorama',
    fileName: file.name,
    name: file.name,
    projectionMode: backdrop ? 'backdrop' : 'equirectangular',
    url,
  };
}
