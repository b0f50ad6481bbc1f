import { vectorRoadPath } from '../bridge/roads';
import { runWorkerJob } from '../workerJob';

/** The longest side in pixels. */
export const bitmapSide = 2048;
const timeoutMs = 20_000;

const isVector = ({ type }: Blob) => /^image\/svg/i.test(type);

const drawInWorker = (picture: Blob) =>
  runWorkerJob<Blob, Blob>(
    () => new Worker(new URL('./vector.worker.ts', import.meta.url), { type: 'module' }),
    picture,
    { timeoutMs },
  );

/** The host has the system's fonts. Nothing in the browser edition, which has no host. */
async function drawByHost(picture: Blob): Promise<Blob | undefined> {
  const answer = await fetch(vectorRoadPath, { method: 'POST', body: picture }).catch(() => undefined);
  if (answer?.status === 415) throw new Error('矢量图无法绘制');
  return answer?.headers.get('Content-Type') === 'image/png' ? answer.blob() : undefined;
}

/**
 * A picture that the page may draw. A few lines of a vector picture can keep a page busy for good, and anybody can send
 * them, so each becomes a bitmap where it comes in: by somebody who can be stopped. Other pictures stay as they are.
 */
export const toBitmap = async (picture: Blob): Promise<Blob> =>
  isVector(picture) ? ((await drawByHost(picture)) ?? drawInWorker(picture)) : picture;

/** As `toBitmap`, for a file that the user has chosen. */
export async function toBitmapFile(file: File): Promise<File> {
  if (!isVector(file)) return file;
  const bitmap = await toBitmap(file);
  return new File([bitmap], file.name.replace(/(\.svg)?$/i, '.png'), { type: bitmap.type });
}

/** From now on no vector picture gets an address that this page would draw: a browser knows them by their type alone. */
export function refuseVectorAddresses(): void {
  const { createObjectURL } = URL;
  URL.createObjectURL = content =>
    createObjectURL.call(
      URL,
      content instanceof Blob && isVector(content)
        ? new Blob([content], { type: 'application/octet-stream' })
        : content,
    );
}
