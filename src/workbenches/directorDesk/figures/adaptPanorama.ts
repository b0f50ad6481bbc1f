/*
 * Fits a picture of another shape onto a panorama canvas, blends its edges and answers it as a
 * JPEG.
 */
import { blendPanoramaEdges, isEquirectangular, panoramaCanvasSize } from './panoramaPixels';

/** The picture as a backdrop; nothing when it is a full sphere already. */
export async function adaptPanoramaImage(picture: Blob): Promise<Blob | undefined> {
  const image = await createImageBitmap(picture).catch(() => {
    throw new Error('无法读取全景图尺寸，请重新选择图片');
  });
  try {
    if (isEquirectangular(image.width, image.height)) return undefined;
    const { width, height } = panoramaCanvasSize(image.width, image.height);
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('当前环境无法生成全景图，请稍后重试');
    // The larger ratio covers the whole canvas and cuts the overhang evenly: 1000 × 1000 on 2048 ×
    // 1024 is drawn 2048 × 2048, from y = −512.
    const scale = Math.max(width / image.width, height / image.height);
    const [shownWidth, shownHeight] = [image.width * scale, image.height * scale];
    // JPEG has no transparency, so see-through parts show this colour.
    context.fillStyle = '#06080D';
    context.fillRect(0, 0, width, height);
    context.drawImage(image, (width - shownWidth) / 2, (height - shownHeight) / 2, shownWidth, shownHeight);
    const { data } = context.getImageData(0, 0, width, height);
    context.putImageData(new ImageData(blendPanoramaEdges(data, width, height), width, height), 0, 0);
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  } finally {
    // Frees the decoded pixels, also after the early return or an error.
    image.close();
  }
}
