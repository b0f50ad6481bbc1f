/*
 * Draws one moment of a cut on a canvas of the project's size, using a painter opened for this
 * call, and returns it as a PNG blob with a file name.
 */
import type { MediaTime } from '../../model/time';
import { formatTimecode } from '../../model/timecode';
import { type Cut, openPainter } from './pictures/painter';

/** The picture as an export would show it, whatever the preview's quality. */
export async function takeSnapshot({ cut, name, time }: { cut: Cut; name: string; time: MediaTime }) {
  const { canvasSize, fps } = cut.settings;
  const canvas = new OffscreenCanvas(canvasSize.width, canvasSize.height);
  const painter = openPainter(cut);
  try {
    // Copied to a canvas of our own, since closing the painter disposes the compositor that drew
    // it.
    canvas.getContext('2d')?.drawImage(await painter.paint(await painter.sceneAt(time)), 0, 0);
  } finally {
    painter.close();
  }
  const blob = await canvas.convertToBlob({ type: 'image/png' }).catch(cause => {
    throw new Error('创建图片失败', { cause });
  });
  // "a/b: c" becomes "a-b- c"; a blank name becomes "snapshot".
  const safeName = name.replace(/[<>:"/\\|?*]/g, '-').trim() || 'snapshot';
  return { blob, filename: `${safeName}-${formatTimecode({ time, rate: fps }).replaceAll(':', '-')}.png` };
}
