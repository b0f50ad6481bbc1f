import { answerWorkerJobs } from '@/common/workerJob';
import { type FractionRect, toPixelRect } from '@/storage/media/pixels/geometry';
import { type LentPicture, takePicture } from '@/storage/media/pixels/lentPicture';
import { openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import { type ElementMove, moveElements } from './moveElements';

const annotationRed = '#ff3b30';

export interface EditPictureRequest {
  picture: LentPicture;
  moves: ElementMove[];
  boxes: { rect: FractionRect; label: string }[];
}

function drawBoxes(context: OffscreenCanvasRenderingContext2D, boxes: EditPictureRequest['boxes']) {
  const { canvas } = context;
  const unit = Math.max(1, Math.round(Math.min(canvas.width, canvas.height) / 400));
  const padding = 3 * unit;
  const tagHeight = 14 * unit + padding;
  context.lineWidth = 2 * unit;
  context.strokeStyle = annotationRed;
  context.font = `bold ${12 * unit}px sans-serif`;
  context.textBaseline = 'top';
  for (const { rect, label } of boxes) {
    const { x, y, width, height } = toPixelRect(rect, canvas);
    context.strokeRect(x, y, width, height);
    const tagWidth = context.measureText(label).width + 2 * padding;
    const [left, top] = [Math.max(0, Math.min(x, canvas.width - tagWidth)), Math.max(0, y - tagHeight)];
    context.fillStyle = annotationRed;
    context.fillRect(left, top, tagWidth, tagHeight);
    context.fillStyle = '#ffffff';
    context.fillText(label, left + padding, top + padding / 2);
  }
}

/** Draws the picture for the model: with moved elements, and numbered boxes for the requested changes. */
answerWorkerJobs<EditPictureRequest, Blob>(async ({ picture: lent, moves, boxes }) => {
  const picture = await takePicture(lent);
  const context = openPixelCanvas(picture);
  const { width, height } = context.canvas;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  context.drawImage(picture, 0, 0);
  picture.close();
  if (moves.length > 0) {
    const { data } = context.getImageData(0, 0, width, height);
    const { pixels } = moveElements({ width, height, data }, moves);
    context.putImageData(new ImageData(pixels.data, width, height), 0, 0);
  }
  drawBoxes(context, boxes);
  return { result: await context.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 }) };
});
