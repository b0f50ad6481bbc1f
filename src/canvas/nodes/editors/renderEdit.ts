import type { Size } from '@/canvas/model/records';
import { fitOutputSize, type ImageOutputJob, type ImagePlanInfo } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { drawAnnotation } from './drawing/annotations';
import type { ImageEditState } from './editState';
import { turnedBounds, turningMatrix, wholePicture } from './rotation/turning';

/** Marks and turns keep every pixel, as far as a canvas can. Sketches and compressed pictures are smaller. */
const smallerEdge = 8192;

/** A photograph stays a JPEG, which keeps it small enough for models. Whatever may be transparent becomes a PNG. */
const formatLike = ({ type }: ImagePlanInfo) =>
  type === 'image/jpeg' ? { type, quality: 0.95 } : { type: 'image/png' };

const stretched = (source: Size, { width, height }: Size) => ({
  width,
  height,
  matrix: { a: width / source.width, d: height / source.height },
});

const fitted = (source: Size, maxEdge?: number) =>
  stretched(source, fitOutputSize(source.width, source.height, maxEdge));

function rotationJob(edit: ImageEditState, source: ImagePlanInfo): ImageOutputJob {
  const content = edit.contentRect ?? wholePicture(source);
  const bounds = turnedBounds(content, edit.angle);
  const output = fitOutputSize(bounds.width, bounds.height);
  const hasEmptyCorners = edit.angle % 90 !== 0;
  return {
    width: output.width,
    height: output.height,
    matrix: turningMatrix(content, edit, output),
    ...(hasEmptyCorners ? { type: 'image/png' } : formatLike(source)),
  };
}

function jobOf(edit: ImageEditState, source: ImagePlanInfo): ImageOutputJob {
  switch (edit.editMode) {
    case 'sketch':
      return { ...fitted(source, smallerEdge), type: 'image/png', background: 'white' };
    case 'annotate':
      return { ...fitted(source), ...formatLike(source) };
    case 'rotate':
      return rotationJob(edit, source);
    case 'resize':
      return { ...stretched(source, edit.targetSize), ...formatLike(source) };
    case 'compress':
      return {
        ...fitted(source, smallerEdge),
        type: 'image/jpeg',
        quality: edit.quality / 100,
        background: 'white',
      };
  }
}

/** The marks have a layer of their own, so that the eraser never reaches the picture. */
function markLayer({ annotations, displayedWidth }: ImageEditState, { width, height }: Size) {
  if (annotations.length === 0) return undefined;
  const layer = new OffscreenCanvas(width, height);
  const context = layer.getContext('2d');
  if (!context) throw new Error('画布不可用');
  for (const mark of annotations) drawAnnotation(context, mark, width / displayedWidth);
  return layer.transferToImageBitmap();
}

/** The picture that an editor stands for, made of the stored original. */
export function renderEdit(edit: ImageEditState): Promise<Blob> {
  return renderImagePlan(edit.source, {
    plan: source => jobOf(edit, source),
    overlay: job => markLayer(edit, job),
  });
}

export function nameSuffixOf({ editMode, angle, flipH, flipV, targetSize }: ImageEditState): string {
  if (editMode === 'resize') return `${targetSize.width}×${targetSize.height}`;
  if (editMode === 'rotate') return angle === 0 && (flipH || flipV) ? '镜像' : '旋转';
  return { annotate: '标注', compress: '压缩', sketch: '草图' }[editMode];
}
