import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import type { Size } from '@/canvas/model/records';
import { addDerivedImageResult, keepDerivedImage, type ResultImage, writeSketch } from './derivedImages';

const editFeatures = { annotate: '标注', rotate: '旋转', resize: '改尺寸', compress: '压缩' };

export type ImageEditKind = keyof typeof editFeatures | 'sketch';

/** A picture that a tool has made. Without `pixels`, the new node takes the shape of its source. */
interface Made {
  sourceNodeId: string;
  pixels?: Size;
}

const named = (word: string, baseName: string) => ({ suffix: word, feature: word, baseName });

const sizeFor = (pixels: Size | undefined) => pixels && fitMediaNodeSize(pixels.width, pixels.height);

export const handleExtractImage = ({
  sourceNodeId,
  imageIndex,
  image,
  pixels,
}: Made & { imageIndex: number; image: string }) =>
  addDerivedImageResult({
    sourceNodeId,
    image,
    ...named('提取', 'extract'),
    suffix: String(imageIndex + 1),
    size: sizeFor(pixels),
  });

export const handleMergeSlices = ({
  sourceNodeId,
  mergedUrl: image,
  lineageSourceIds,
  pixels,
}: Made & { mergedUrl: ResultImage; lineageSourceIds?: string[] }) =>
  addDerivedImageResult({
    sourceNodeId,
    image,
    lineageSourceIds,
    size: sizeFor(pixels),
    ...named('合成', 'merged'),
  });

/** False when the source is gone. */
export function handleImageAdjustResult({
  sourceNodeId,
  src: image,
  params,
}: Made & { src: ResultImage; params?: object }): boolean {
  const data = params && { adjustParams: params };
  return addDerivedImageResult({ sourceNodeId, image, data, ...named('调色', 'adjust') }) !== undefined;
}

/** Answers whether the picture is kept: until then only its editor has what was done. */
export async function handleImageEditResult({
  sourceNodeId,
  src: image,
  kind,
  nameSuffix: suffix = '',
  pixels,
}: Made & { src: ResultImage; kind: ImageEditKind; nameSuffix?: string }): Promise<boolean> {
  if (kind === 'sketch') return writeSketch(sourceNodeId, image);
  if (!(kind in editFeatures)) return false;
  return keepDerivedImage({
    sourceNodeId,
    image,
    ...named(editFeatures[kind], kind),
    suffix,
    size: sizeFor(pixels),
  });
}
