// Turning a frame into RGB and back takes longer than decoding and encoding it together. So each frame is judged by
// itself: untouched films stay as they were decoded, and only what lies over them is painted, once while it stays.
import type { VideoSample } from 'mediabunny';
import type { CanvasSize } from '../../../model/project';
import type { MediaTime } from '../../../model/time';
import { laySheet, rgbToYuv, type Sheet, toSheet } from './conversions';
import { type Layers, type Scene, sceneKey, takeApart } from './layers';
import { type Cut, openPainter } from './painter';
import { copySample, needsNoCopy } from './samples';
import { createYuvPicture, mixInto, toSample } from './yuv';

/** `size` is the encoder's. The caller gives each picture its time, and closes it. */
export function openExportPictures(cut: Cut, size: CanvasSize) {
  const { width, height } = cut.settings.canvasSize;
  const painter = openPainter(cut);
  const [picture, spare] = [createYuvPicture(size), createYuvPicture(size)];
  const pixels = new Int32Array(width * height);
  /** The key of the scene in `picture`; null when it wasn't painted whole. */
  let paintedKey: string | null = null;
  let sheet: (Sheet & { key: string }) | undefined;

  async function readCanvas(canvas: HTMLCanvasElement | OffscreenCanvas): Promise<void> {
    paintedKey = null;
    // Unlike a context, a frame reads every kind of canvas, and into memory that is at hand.
    const frame = new VideoFrame(canvas, { timestamp: 0 });
    await frame.copyTo(pixels, { format: 'RGBX' }).finally(() => frame.close());
    rgbToYuv({ pixels, width }, picture);
  }

  async function paintWhole(scene: Scene): Promise<void> {
    const key = sceneKey(scene);
    if (key !== paintedKey) await readCanvas(await painter.paint(scene));
    paintedKey = key;
  }

  async function sheetOf(scene: Scene): Promise<Sheet> {
    const key = sceneKey(scene);
    if (key === sheet?.key) return sheet;
    const image = (await painter.paintSheet(scene)).getContext('2d')?.getImageData(0, 0, width, height);
    if (!image) throw new Error('无法获取合成器的 2D 上下文');
    sheet = { key, ...toSheet({ pixels: new Int32Array(image.data.buffer), width }) };
    return sheet;
  }

  async function stack({ base, mixed, above }: Layers): Promise<void> {
    paintedKey = null;
    await copySample(base, picture);
    for (const { sample, opacity } of mixed) {
      await copySample(sample, spare);
      mixInto(picture, spare, opacity);
    }
    if (above) laySheet(await sheetOf(above), picture);
  }

  return {
    async at(time: MediaTime): Promise<VideoSample> {
      const scene = await painter.sceneAt(time);
      const layers = takeApart(scene, size);
      if (layers?.mixed.length === 0 && !layers.above && needsNoCopy(layers.base)) return layers.base.clone();
      await (layers ? stack(layers) : paintWhole(scene));
      return toSample(picture);
    },
    /** Takes a canvas of the cut's size. */
    async ofCanvas(canvas: HTMLCanvasElement | OffscreenCanvas): Promise<VideoSample> {
      await readCanvas(canvas);
      return toSample(picture);
    },
    close: painter.close,
  };
}
