import { blobToDataUrl } from '@/common/blobToDataUrl';
import { sha256Hex } from '@/common/contentHash';
import { withoutMetadata } from '@/common/metadata/withoutMetadata';
import type { PixelRect } from '@/storage/media/output/imagePlan';
import { cropImage } from './cropImage';
import { toModelPicture } from './modelPicture';
import { type ScaleRequest, scaleImage } from './scaleImage';

/** Work on whole files, which takes a page's thread for long: it is done in a worker, and on the page only without one. */
export const mediaJobs = {
  async scale(request: ScaleRequest): Promise<{ result: Blob | undefined; transfer?: Transferable[] }> {
    return { result: await scaleImage(request) };
  },
  async crop(request: {
    image: Blob;
    rect: PixelRect;
  }): Promise<{ result: Blob; transfer?: Transferable[] }> {
    return { result: await cropImage(request) };
  },
  /** The bytes as others may have them, with their SHA-256 where it can be had. */
  async read(file: Blob) {
    const data = await withoutMetadata(new Uint8Array(await file.arrayBuffer()));
    const hash = await sha256Hex(data).catch(() => undefined);
    return { result: { data, hash }, transfer: [data.buffer] };
  },
  async picture(file: Blob): Promise<{ result: Blob; transfer?: Transferable[] }> {
    return { result: await toModelPicture(file) };
  },
  async dataUrl(file: Blob): Promise<{ result: string; transfer?: Transferable[] }> {
    return { result: await blobToDataUrl(file) };
  },
};

export type MediaJob = keyof typeof mediaJobs;
export type MediaJobInput<Job extends MediaJob> = Parameters<(typeof mediaJobs)[Job]>[0];
export type MediaJobResult<Job extends MediaJob> = Awaited<ReturnType<(typeof mediaJobs)[Job]>>['result'];
