import { createLog } from '@/common/log';
import { cropImageRect, gridSliceRects } from '../../media/gridSlices';
import { mediaUrlToBlob } from '../../media/loadMedia';
import { runMediaJob } from '../../media/runMediaJob';

const log = createLog('Midjourney imagine');

async function cut(gridUrl: string): Promise<string[]> {
  const grid = await mediaUrlToBlob(gridUrl);
  const bitmap = await createImageBitmap(grid);
  const cells = gridSliceRects(bitmap.width, bitmap.height, 2, 2);
  bitmap.close();
  return Promise.all(cells.map(async cell => runMediaJob('dataUrl', await cropImageRect(grid, cell))));
}

/** The four images of a task that answered with one picture of them all; that picture when it can't be cut. */
export async function splitMidjourneyGrid(gridUrl: string, taskId: string): Promise<string[]> {
  try {
    return await cut(gridUrl);
  } catch (error) {
    log.warn(`宫格图切分失败，退回整张宫格图（任务 ${taskId}）:`, error);
    return [gridUrl];
  }
}
