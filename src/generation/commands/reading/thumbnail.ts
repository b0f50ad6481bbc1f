import { getNodeMedia } from '@/canvas/model/nodeMedia';
import { LruMap } from '@/common/lruMap';
import { drawJpeg, scaleToFit } from '@/storage/media/drawing';
import { grabVideoFrame } from '@/storage/media/frameGrabber';
import { canvasSafeImageSource } from '@/storage/media/images';
import { invalid, readShownNode } from '../args';
import { CanvasCommandError, type CommandHandler } from '../records';

const quality = 0.7;

/** Thumbnails by edge and whole source address: files of one folder share the start of their addresses. */
const thumbnailCache = new LruMap<string, Promise<string>>(64);

async function rasterImage(url: string, edge: number): Promise<string> {
  const { source, width, height, release } = await canvasSafeImageSource(url);
  try {
    const scale = scaleToFit(width, height, edge);
    const dataUrl = drawJpeg(source, width * scale, height * scale, quality);
    if (!dataUrl) throw new Error('画布不可用');
    return dataUrl;
  } finally {
    release();
  }
}

const rasterVideo = async (url: string, maxEdge: number) =>
  (await grabVideoFrame(url, 'first', { mime: 'image/jpeg', quality, maxEdge })).frameData;

export const thumbnail: CommandHandler = async args => {
  const { video, image } = getNodeMedia((await readShownNode(args)).data);
  const { maxEdge = 96 } = args;
  if (typeof maxEdge !== 'number' || !Number.isFinite(maxEdge)) throw invalid('maxEdge 必须是数字');
  const source = video ?? image;
  if (!source) throw new CanvasCommandError('NODE_NOT_FOUND', '该节点没有可缩略的媒体');
  const edge = Math.min(256, Math.max(32, Math.round(maxEdge)));
  const key = `${edge}|${source}`;
  const work = thumbnailCache.get(key) ?? (video ? rasterVideo : rasterImage)(source, edge);
  thumbnailCache.set(key, work);
  try {
    return { dataUrl: await work };
  } catch (error) {
    if (thumbnailCache.get(key) === work) thumbnailCache.delete(key);
    throw error;
  }
};
