import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { readAddressBlob } from '@/storage/media/assetBytes';

/** No node is drawn much wider in the overview. */
const width = 64;
const mostAtOnce = 3;

/** The overview's pictures: 16 KB each, made a few at a time and only while the hand rests. */
export function createTinyPictures(onMade: () => void) {
  /** Null while one is being made, and for what can't be read. */
  const pictures = new Map<string, ImageBitmap | null>();
  const wanted = new Set<string>();
  let running = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let isClosed = false;

  async function make(source: string) {
    pictures.set(source, null);
    running++;
    try {
      const blob = await readAddressBlob(source, 'image/png');
      const picture = await createImageBitmap(blob, { resizeWidth: width, resizeQuality: 'medium' });
      if (isClosed) return picture.close();
      pictures.set(source, picture);
      onMade();
    } catch {
      // The node stays a plain box here; from nearer it tells what is wrong.
    }
    running--;
    makeWanted();
  }

  function makeWanted() {
    clearTimeout(retry);
    if (renderQualityStore.isGestureActive()) {
      retry = setTimeout(makeWanted, 200);
      return;
    }
    for (const source of wanted) {
      if (running >= mostAtOnce) return;
      wanted.delete(source);
      void make(source);
    }
  }

  return {
    /** The tiny picture of a source; nothing until it is made. */
    get(source: string): ImageBitmap | undefined {
      const picture = pictures.get(source);
      if (picture === undefined) wanted.add(source);
      return picture ?? undefined;
    },
    /** Runs a painting, and then makes what that has asked for in vain. */
    during(paint: () => void) {
      wanted.clear();
      paint();
      makeWanted();
    },
    close() {
      isClosed = true;
      wanted.clear();
      clearTimeout(retry);
      for (const picture of pictures.values()) picture?.close();
    },
  };
}
