import { answerWorkerJobs } from '@/common/workerJob';
import type { PixelSize } from '@/storage/media/naturalSize';
import { openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import type { TextLayerStyle } from '../../stack/records';
import { drawText } from './textLayout';

export interface TextRequest {
  style: TextLayerStyle;
  size: PixelSize;
}

answerWorkerJobs<TextRequest, Blob>(async ({ style, size }) => {
  const context = openPixelCanvas(size);
  drawText(context, style);
  return { result: await context.canvas.convertToBlob({ type: 'image/png' }) };
});
