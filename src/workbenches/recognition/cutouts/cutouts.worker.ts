/*
 * Answers cutout jobs in a worker: it takes the lent picture, cuts out an element in each search
 * window, and sends back the distinct results. A window's mask is small, so it is enlarged to the
 * picture's size for the result, while the outline and the thumbnail are made from the small one.
 * The library is loaded once and shared by the jobs, and its matrices have to be freed by hand.
 */
import { answerWorkerJobs } from '@/common/workerJob';
import type { PixelSize } from '@/storage/media/naturalSize';
import { encodeCanvas } from '@/storage/media/pixels/encodeCanvas';
import { type PixelBounds, toPixelRect } from '@/storage/media/pixels/geometry';
import { takePicture } from '@/storage/media/pixels/lentPicture';
import { type Mask, maskBoundsFraction } from '@/storage/media/pixels/masks';
import { openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import { cutOut, type WindowMask } from './cutOut';
import { keepDistinct } from './keepDistinct';
import { loadOpenCv, type OpenCv } from './openCv';
import type { Cutout, CutoutRequest, SentCutoutRequest } from './records';
import { searchWindows } from './windows';

const thumbSide = 48;
/** The most that a guessed element may run over the edge of its box. With more it is a surface, not an element. */
const mostSpill = 0.3;

/**
 * Holds the promise rather than the library, so that jobs arriving during the load wait for the
 * same one.
 */
let library: ReturnType<typeof loadOpenCv> | undefined;

/** Loads the library once. After a failure the next click tries again. */
function openCv() {
  library ??= loadOpenCv().catch(error => {
    library = undefined;
    throw error;
  });
  return library;
}
// Starts loading with the worker, before the first job. The empty catch only keeps a failure here
// from being an unhandled rejection; a job calls again and gets its own error.
openCv().catch(() => {});

/**
 * Puts the mask into the alpha channel and leaves the colours at zero, as the callers use only the
 * coverage.
 */
const asCanvas = ({ width, height, mask }: WindowMask) => {
  const context = openPixelCanvas({ width, height });
  const pixels = new ImageData(width, height);
  for (let index = 0; index < mask.length; index++) pixels.data[index * 4 + 3] = mask[index] ?? 0;
  context.putImageData(pixels, 0, 0);
  return context.canvas;
};

/**
 * The weights of neighbouring pixels for smoothing a mask. The canvas's own blur would do the same, but Safari has
 * none.
 */
const smoothing = [
  [-1, 0.21],
  [0, 0.58],
  [1, 0.21],
] as const;

/** Enlarges a window's mask to one of the whole picture, and smooths its steps. */
function enlarge(found: WindowMask, window: PixelBounds, size: PixelSize): Mask {
  const context = openPixelCanvas(window);
  const [steps, step] = [asCanvas(found), window.width / found.width];
  // Adds up the nine copies, each shifted by up to one mask pixel, instead of laying them over
  // each other. The weights sum to 1, so the inside of an element stays opaque. Beyond a straight
  // edge, a neighbouring mask pixel gets about 0.21 × 255 = 54, which is under the limit of 128
  // below.
  context.globalCompositeOperation = 'lighter';
  for (const [x, across] of smoothing) {
    for (const [y, down] of smoothing) {
      context.globalAlpha = across * down;
      context.drawImage(steps, x * step, y * step, window.width, window.height);
    }
  }
  const { data } = context.getImageData(0, 0, window.width, window.height);
  const mask = new Uint8Array(size.width * size.height);
  for (let y = 0; y < window.height; y++) {
    const row = (window.y + y) * size.width + window.x;
    for (let x = 0; x < window.width; x++) {
      if ((data[(y * window.width + x) * 4 + 3] ?? 0) >= 128) mask[row + x] = 255;
    }
  }
  return mask;
}

function traceOutline(cv: OpenCv, found: WindowMask, window: PixelBounds, size: PixelSize): string {
  const mask = new cv.Mat(found.height, found.width, cv.CV_8UC1);
  const contours = new cv.MatVector();
  const hierarchy = new cv.Mat();
  // Gives a position in thousandths of the picture's side, with one decimal. With a window that
  // starts at 100 and is 200 long, the middle in a picture of 800 is (100 + 0.5 × 200) / 800, so
  // 250.
  const thousandth = (start: number, offset: number, length: number, side: number) =>
    Math.round(((start + offset * length) / side) * 10_000) / 10;
  try {
    mask.data.set(found.mask);
    cv.findContours(mask, contours, hierarchy, cv.RETR_EXTERNAL, cv.CHAIN_APPROX_SIMPLE);
    return Array.from({ length: contours.size() }, (_, index) => {
      const contour = contours.get(index);
      const simpler = new cv.Mat();
      cv.approxPolyDP(contour, simpler, 0.8, true);
      const points: string[] = [];
      // The points lie in one flat array, x and y in turn. The half added below moves each to the
      // middle of its mask pixel.
      for (let at = 0; at < simpler.data32S.length; at += 2) {
        const [x = 0, y = 0] = simpler.data32S.subarray(at, at + 2);
        const across = thousandth(window.x, (x + 0.5) / found.width, window.width, size.width);
        points.push(
          `${across} ${thousandth(window.y, (y + 0.5) / found.height, window.height, size.height)}`,
        );
      }
      contour.delete();
      simpler.delete();
      // Fewer than three points enclose no area, so such a contour adds nothing to the path.
      return points.length > 2 ? `M${points.join('L')}Z` : '';
    }).join('');
  } finally {
    for (const each of [mask, contours, hierarchy]) each.delete();
  }
}

function drawThumb(picture: ImageBitmap, found: WindowMask, window: PixelBounds, box: PixelBounds) {
  const scale = Math.min(1, thumbSide / Math.max(box.width, box.height));
  const context = openPixelCanvas({ width: box.width * scale, height: box.height * scale });
  // Moves the box's corner to the origin, so that the mask and the picture can both be drawn in
  // the picture's coordinates. A box of 96 × 24 gets a scale of 0.5 and a thumbnail of 48 × 12.
  context.setTransform(scale, 0, 0, scale, -box.x * scale, -box.y * scale);
  context.drawImage(asCanvas(found), window.x, window.y, window.width, window.height);
  // From here on, drawing keeps the picture only where the mask already is, so the mask must come
  // first.
  context.globalCompositeOperation = 'source-in';
  context.drawImage(picture, 0, 0);
  return encodeCanvas(context.canvas);
}

/** Finds all plausible readings of a prompt, in the order of the windows. */
async function findCutouts({ picture, prompt, objects, guess }: CutoutRequest): Promise<Cutout[]> {
  const { cv } = await openCv();
  const size = { width: picture.width, height: picture.height };
  const cutouts: Cutout[] = [];
  const windows = searchWindows(prompt, objects, size);
  // A given guess picks a single window by its index; an index past the end finds nothing.
  for (const search of guess === undefined ? windows : windows.slice(guess, guess + 1)) {
    const found = cutOut(cv, picture, search);
    if (!found || (!search.isKnown && found.spill > mostSpill)) continue;
    const mask = enlarge(found, search.window, size);
    const bbox = maskBoundsFraction(mask, size);
    if (!bbox) continue;
    // A known element scores at least 0.7, even if it fills the picture. A guess gets at most 0.6,
    // and 0.42 at the greatest spill let through above.
    cutouts.push({
      mask,
      bbox,
      isGuess: !search.isKnown,
      // Known elements rank before guesses, and smaller ones before those around them.
      score: search.isKnown ? 1 - 0.3 * bbox.width * bbox.height : 0.6 * (1 - found.spill),
      outline: traceOutline(cv, found, search.window, size),
      thumb: await drawThumb(picture, found, search.window, toPixelRect(bbox, size)),
    });
  }
  return cutouts;
}

answerWorkerJobs<SentCutoutRequest, Cutout[]>(async sent => {
  const request = { ...sent, picture: await takePicture(sent.picture) };
  try {
    const result = keepDistinct(await findCutouts(request), request);
    // Moves the masks to the caller without copying them, which leaves them empty here. This has
    // to come after the comparison in keepDistinct, which reads them.
    return { result, transfer: result.map(({ mask }) => mask.buffer) };
  } finally {
    request.picture.close();
  }
});
